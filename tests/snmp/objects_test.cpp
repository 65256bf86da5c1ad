// Every managed variable, through channel 2.
#include <map>
#include <sstream>

#include "libvisin/visin_init.h"
#include "snmp/fault_handlers.h"
#include "snmp/snmp_object.h"
#include "tests/support/controlled_card.h"
#include "tools/agent.h"

namespace mv {

using namespace tools;
using namespace snmp_facade;

// What the agent knows: how many indexes these VarIDs have, and the sizes of all but the last.
struct Known {
    // The number of indexes. In last_sizes it is not used, and the one entry of sizes there is the
    // size of the last index.
    u32 count;
    std::vector<u32> sizes;
    const char* ids;
};
// clang-format off
static const std::vector<Known> gets = {
    {0, {}, "51-52 55-57 62-64 69 91-92 99 105 118"},
    {1, {}, "53-54 144-148 150 153 155 189-191 193-194 199 307 332-333 517"},
    {2, {12}, "75 80 82-86 88"},
    {2, {4}, "154"},
    {2, {16}, "192"},
    {2, {8}, "248-249"},
    {2, {6}, "479"},
}, sets = {
    {0, {}, "59 61 65 79 96 100 114 162-167 185-186 205 268-269 282-285 400 497-498 590-591"},
    {0, {}, "90 93 103 112-113"},
    {1, {}, "67-68 111 115-117 120-121 130 149 158-161 169-173 175-184 187 195-197 201-204 206 210-212 240-247 255-262 291 293-294 300-302 306 308 311-312 314-316 321-323 325-326 330-331 335-342 345-352 355-361 370-373 421-422 424 428-441 448-478 481-496 516 531-549 571-586"},
    {1, {}, "66 70-72 104 110 151 290 292 420"},
    {2, {2}, "304-305 514"},
    {2, {2}, "303"},
    {2, {3}, "506"},
    {2, {4}, "208-209 271 273-274 276 288-289 296 298 313 317-318 327 442-445 500"},
    {2, {4}, "207 270 272 295 297"},
    {2, {5}, "97"},
    {2, {6}, "480 588"},
    {2, {8}, "213 229-234 280-281 286"},
    {2, {12}, "87 390"},
    {2, {12}, "76-78"},
    {2, {16}, "192 220-227 446-447 510"},
    {2, {32}, "512 518"},
    {2, {36}, "132-134 380 382 392-393"},
    {2, {36}, "131 136-141 381 383-388 391 394-399"},
    {2, {59}, "508"},
    {2, {60}, "504"},
    {2, {1}, "502"},
    {3, {4, 36}, "278-279 362"},
    {3, {4, 36}, "277 363-368"},
}, last_sizes = {
    {1, {2}, "66-68 70-72 75-78 80 82-88 97 104 110-111 117 131-141 207-209 277-279 300-333 362-368 380-399"},
    {1, {3}, "516-517"},
    {1, {4}, "201-204 206 210-213 288-289 295-298 355-361 571-586"},
    {1, {12}, "506-507 514-515"},
    {1, {20}, "53-54"},
    {1, {36}, "0-597"},  // all others
};
// clang-format on

static const Known* find(const std::vector<Known>& table, u32 id) {
    // The first matching row wins, which lets last_sizes end with a row for 0-597 that catches
    // what the rows before it leave. An id in no row gives a null pointer.
    for (const Known& known : table) {
        std::istringstream list(known.ids);
        for (u32 first, last; list >> first;) {
            last = first;
            // A number followed by a dash takes the next number as the end of its range; otherwise
            // the range is that one number. So "51-52 55" gives 51 to 52, then 55 to 55.
            if (list.peek() == '-') list.ignore() >> last;
            if (id >= first && id <= last) return &known;
        }
    }
    return nullptr;
}

struct Card {
    unsigned product, dip;
};
// GoogleTest finds this by argument-dependent lookup, so it has to stay in the namespace of Card.
static void PrintTo(const Card& c, std::ostream* out) {
    *out << "product " << c.product << ", DIP " << c.dip;
}

class Walk : public ControlledCard, public testing::WithParamInterface<Card> {
  protected:
    static int set(u32 id, u32 instance, s64 value) {
        // An id without an object has no info, which is checked first; its value is then sent as a
        // number. Text objects get an address that those expecting one can parse.
        const bool text = snmp_object_info(id) && snmp_object_info(id)->is_text;
        return varid_set(peer(), id, instance, text ? "239.1.2.3" : big_endian(u64(value), 4)).result;
    }

    // Checks one id against the tables above: -1 for an operation the agent does not know, -3 for
    // an instance outside the indexes, -2 for a value outside the range.
    static void visit(u32 id) {
        const Known *const get = find(gets, id), *const put = find(sets, id), *const known = put ? put : get;
        if (!get) {
            EXPECT_EQ(varid_get(peer(), id, 0).result, -1);
        }
        if (!put) {
            EXPECT_EQ(set(id, 0, 1), -1);
        }
        if (!known) return;
        const SnmpObjectInfo& object = *snmp_object_info(id);
        // An assertion that ends the visit, because the sizes compared below are only meaningful
        // if the number of indexes is right.
        ASSERT_EQ(object.index.count, known->count);
        // The instances are the product of all index sizes, or 1 without indexes. Object 504 has
        // 60 and the default 36, so 2160, and its last instance is 2159. The loop multiplies in
        // its increment, after the size has been compared.
        u32 instances = known->count ? find(last_sizes, id)->sizes[0] : 1;
        for (u32 n = 0; n < known->sizes.size(); instances *= known->sizes[n++])
            EXPECT_EQ(object.index.sizes[n], known->sizes[n]);

        // One past the last, the last and the first. An object without indexes accepts an instance
        // of 1 too, hence the 0 expected there.
        for (const u32 instance : {instances, instances - 1, 0u}) {
            const int expected = known->count && instance == instances ? -3 : 0;
            EXPECT_EQ(get ? varid_get(peer(), id, instance).result : set(id, instance, object.most),
                      expected);
        }
        // An id in both tables, such as 192, answers a set with -3, not with the -1 of an id that
        // is missing from sets.
        if (get && put) {
            EXPECT_EQ(set(id, 0, 0), -3);
        }
        if (get || object.is_text) return;
        EXPECT_EQ(set(id, instances - 1, object.least), 0);
        // The 64-bit 1 keeps the step past either end of the range from overflowing before the
        // value is cut to four bytes.
        EXPECT_EQ(set(id, 0, object.least - s64(1)), -2);
        EXPECT_EQ(set(id, 0, object.most + s64(1)), -2);
    }
};

TEST_P(Walk, EveryVariableKeepsToItsIndexesAndItsRange) {
    // The product and the DIP setting have to be in place before the card starts.
    card.product = GetParam().product;
    card.dip = GetParam().dip;
    start([] {
        for (u32 id = 0; id <= NUM_VAR_IDS; ++id) {
            SCOPED_TRACE(id);
            visit(id);
        }
        // What the agent can't ask for is there all the same.
        for (const SnmpObjectInfo& object : SNMP_OBJECTS) {
            // The first element counts those that follow: the indexes and a closing 1. Two indexes
            // of sizes 60 and 36 give 3, 59, 35, 1.
            s32 index[5] = {s32(object.index.count + 1), 1, 1, 1, 1};
            for (u32 n = 0; n < object.index.count; ++n) index[1 + n] = s32(object.index.sizes[n] - 1);
            u8 value[256];
            u32 length = sizeof value;
            EXPECT_EQ(snmp_object_call(value, &length, SNMP_GET, object.id, index), 0) << object.id;
            // Raises one index at a time to its size, which is one too many, and expects -3. The
            // loop's increment puts that index back before the next is tried.
            for (u32 n = 1; n <= object.index.count; --index[n++]) {
                ++index[n];
                EXPECT_EQ(snmp_object_call(value, &length, SNMP_GET, object.id, index), -3) << object.id;
            }
        }
        sleep_s(1);
    });
}
INSTANTIATE_TEST_SUITE_P(, Walk, testing::Values(Card{5, 0}, Card{8, 0}, Card{10, 0}, Card{5, 9}));

TEST_F(ControlledCard, InSafeModeTheEncodersReadZero) {
    card.dip = 9;
    start([] {
        // The set is accepted in safe mode as well, so the zeros below are read although a bit
        // rate was asked for.
        EXPECT_EQ(talk({"set", "outputTSBitRate", "0", "100000"}), "");
        for (const u32 id : {304, 305, 306, 307, 311, 312}) {
            // Objects 304 and 305 have two indexes and the others one, so the closing 1 is the
            // fourth element or the third.
            const s32 index[5] = {id < 306 ? 3 : 2, 0, 1, 1};
            // Starts at 1 so that a call that left the value untouched would be noticed.
            u32 value = 1, length = sizeof value;
            EXPECT_EQ(snmp_object_call(&value, &length, SNMP_GET, id, index), 0);
            EXPECT_EQ(value, 0u) << id;
        }
    });
}

TEST_F(ControlledCard, EachFaultSettingReachesItsFault) {
    static constexpr struct {
        // An object with two indexes can reach several faults, chosen by sub: 446 is fault 76 at
        // sub 0 and fault 91 at sub 15.
        u32 id, fault;
        fault_setting_t setting;
        u32 sub = 0;
    } rows[] = {
        {158, 11, HOLD},        {335, 13, WAIT_AS_IS}, {345, 2, WAIT_AS_IS}, {346, 2, HOLD},
        {347, 13, HOLD},        {348, 9, HOLD},        {442, 18, WAIT},      {443, 18, HOLD},
        {444, 22, WAIT},        {445, 22, HOLD},       {446, 76, WAIT},      {447, 76, HOLD},
        {448, 30, WAIT},        {449, 30, HOLD},       {450, 97, WAIT},      {451, 97, HOLD},
        {452, 98, HOLD},        {456, 27, WAIT},       {457, 27, HOLD},      {458, 17, WAIT},
        {459, 17, HOLD},        {460, 29, HOLD},       {461, 16, WAIT},      {462, 16, HOLD},
        {463, 15, WAIT},        {464, 15, HOLD},       {465, 28, WAIT},      {466, 28, HOLD},
        {467, 31, WAIT},        {468, 31, HOLD},       {469, 26, WAIT},      {470, 26, HOLD},
        {471, 7, WAIT_AS_IS},   {472, 7, HOLD},        {474, 190, WAIT},     {475, 190, HOLD},
        {476, 153, WAIT_AS_IS}, {477, 153, HOLD},      {478, 153, LEVEL},    {480, 191, HOLD},
        {481, 92, WAIT},        {482, 92, HOLD},       {483, 93, WAIT},      {484, 93, HOLD},
        {485, 187, WAIT},       {486, 187, HOLD},      {487, 94, WAIT},      {488, 94, HOLD},
        {489, 95, WAIT},        {490, 95, HOLD},       {491, 188, WAIT},     {492, 188, HOLD},
        {493, 186, WAIT},       {494, 186, HOLD},      {495, 189, WAIT},     {496, 189, HOLD},
        {531, 209, HOLD},       {532, 210, HOLD},      {533, 211, HOLD},     {534, 212, HOLD},
        {535, 213, HOLD},       {536, 214, HOLD},      {537, 215, HOLD},     {538, 216, HOLD},
        {539, 217, HOLD},       {540, 218, HOLD},      {541, 219, HOLD},     {542, 220, HOLD},
        {543, 221, HOLD},       {544, 222, HOLD},      {545, 223, HOLD},     {546, 224, HOLD},
        {547, 225, HOLD},       {548, 226, HOLD},      {549, 227, HOLD},     {588, 202, HOLD},
        {220, 135, LEVEL, 15},  {221, 63, WAIT, 7},    {222, 112, LEVEL, 8}, {224, 104, WAIT, 8},
        {225, 32, HOLD},        {226, 128, HOLD, 8},   {227, 47, HOLD, 7},   {242, 185, LEVEL},
        {243, 170, WAIT},       {244, 171, HOLD},      {245, 169, LEVEL},    {246, 154, WAIT},
        {247, 155, HOLD},       {280, 144, WAIT, 4},   {281, 75, HOLD, 3},   {286, 151, HOLD, 7},
        {336, 13, LEVEL},       {337, 11, WAIT_AS_IS}, {446, 91, WAIT, 15},  {588, 207, HOLD, 5},
    };
    start([] {
        for (const auto& row : rows) {
            const SnmpObjectInfo& object = *snmp_object_info(row.id);
            const s32 value = object.most - 1;
            // The first index runs fastest: input 20 of object 220, which has 16 subs, is at 20 *
            // 16 + 15 = 335 for sub 15.
            const u32 input = 20,
                      instance = object.index.count == 1 ? input : input * object.index.sizes[0] + row.sub;
            const auto setting = [&](u32 of) {
                const FaultMgr& faults = *visinit_get_fault_mgr(of);
                const auto id = visin_fault_id_t(row.fault);
                return row.setting == LEVEL
                           ? faults.getLevel(id)
                           : s32(row.setting == HOLD ? faults.getHold(id) : faults.getWait(id));
            };
            const s32 before = setting(input);
            EXPECT_EQ(varid_set(peer(), row.id, instance, big_endian(u32(value), 4)).result, 0);
            // WAIT and HOLD are stored times 1000, while WAIT_AS_IS and LEVEL are stored as sent.
            EXPECT_EQ(setting(input), value * (row.setting == WAIT || row.setting == HOLD ? 1000 : 1))
                << row.id;
            // The input before must differ, which shows that the set did not reach it as well.
            EXPECT_NE(setting(input - 1), setting(input)) << row.id << ", before " << before;
        }
    });
}

TEST(Dispatcher, KeepsATestedValueForItsCommit) {
    const s32 index[5] = {3, 59, 35, 1}, short_index[5] = {2, 0, 1}, unended[5] = {3, 0, 0, 0};
    // Returns the error if there is one, otherwise the last byte of the value, which is enough for
    // numbers below 256.
    const auto call = [](u32 operation, u32 id, const s32* at, u8 value = 0) {
        u8 bytes[4] = {0, 0, 0, value};
        u32 length = sizeof bytes;
        const int result = snmp_object_call(bytes, &length, operation, id, at);
        return result ? result : bytes[3];
    };
    // A test keeps the value without applying it: the rejected 2 does not replace the kept 1, a
    // get still reads 0, and the commit, which needs no index, makes it 1.
    EXPECT_EQ(call(SNMP_TEST, 504, index, 1), 1);
    EXPECT_EQ(call(SNMP_TEST, 504, index, 2), -2);
    EXPECT_EQ(call(SNMP_GET, 504, index), 0);
    call(SNMP_COMMIT, 504, nullptr);
    EXPECT_EQ(call(SNMP_GET, 504, index), 1);
    // An index that is too short or absent gives -1, while one of the right length without its
    // closing 1 gives -3.
    for (const auto* bad : {short_index, static_cast<const s32*>(nullptr)})
        EXPECT_EQ(call(SNMP_GET, 504, bad), -1);
    EXPECT_EQ(call(SNMP_GET, 504, unended), -3);
    EXPECT_EQ(call(5, 504, index), -1);

    snmp_objects_init({{"", "", "", "", "", "sixteen"}, {}, {"", "", "", "", ""}, 14});
    // The buffer has four bytes, so "sixteen" is cut to "sixt" and the last byte is a t.
    EXPECT_EQ(call(SNMP_GET, 5, nullptr), 't');
    EXPECT_EQ(call(SNMP_GET, 14, nullptr), 14);
    EXPECT_EQ(call(SNMP_SET, 14, nullptr), -3);
}

}  // namespace mv
