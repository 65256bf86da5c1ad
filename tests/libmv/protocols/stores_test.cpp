/*
 * Checks the stores behind the displays: text records, bit states, names and output triggers. The
 * tests write through the stores' own functions and compare returned values or console text, with
 * shown and written turning records into text that omits zero words. A record carries a pending
 * mark, which a normal read takes away and a peek leaves. Numbers just past the last valid one
 * recur, and they must change no neighbour.
 */
#include <cstring>

#include "fs/media/cf_file.h"
#include "libmv/protocols/gpo_mgr.h"
#include "libmv/protocols/names.h"
#include "libmv/protocols/umd_render.h"
#include "libmv/protocols/vgpi_store.h"
#include "libmv/protocols/wsr_data.h"
#include "libvisin/faults/fault_names.h"
#include "sw/cardinfo.h"
#include "tests/libmv/protocols/umd_test.h"
#include "tests/support/started_card.h"
#include "tests/support/storage/compact_flash_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using UmdStore = CardTest;
using Stores = CardTest;

const std::string FULL_LINE = "abcdefghijklmnopqrstuvwxyz012345";

// string::copy adds no terminator and stops at the size of update.text, so text_length is the
// number of bytes really copied.
UmdUpdate text_update(u32 line, const std::string& text) {
    UmdUpdate update = {};
    umd_update_init(&update);
    update.line_select[line] = 1;
    update.text_length = u32(text.copy(update.text, sizeof update.text));
    return update;
}

void write(u32 id, u32 line, const std::string& text) {
    const UmdUpdate update = text_update(line, text);
    umd_apply_update_one(&update, id);
}

TEST_F(UmdStore, TextIsDecodedIntoOneLine) {
    // The length belongs to the record, not to a line, so each case starts from the 5 of "other".
    // An empty text and one that fills all 32 cells leave it there. The stray bytes 0x80 and 0xFF
    // are skipped, and the six-byte form starting with FC counts as one character, hence length 3.
    // In the third case C3 lacks its second byte, which ends the text after "ab".
    const std::pair<std::string, std::string> cases[] = {
        {"\xC3\xA9", "line1='é' line2='other' length=1"},
        {"a\x80\xFF\xFC\x84\x80\x80\x80\x80z", "line1='a\xFC\x84\x80\x80\x80\x80z' line2='other' length=3"},
        {"ab\xC3xy", "line1='ab' line2='other' length=2"},
        {"", "line2='other' length=5"},
        {FULL_LINE, "line1='" + FULL_LINE + "' line2='other' length=5"},
        {FULL_LINE + std::string(224, '-'), "line1='" + FULL_LINE + "' line2='other' length=5"},
    };
    run([&] {
        clear_console();
        for (const auto& [text, record] : cases) {
            write(3, 1, "what was there before");
            write(3, 2, "other");
            write(3, 1, text);
            EXPECT_EQ(shown(3), record);
        }
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(UmdStore, UpdateChangesWhatItNamesInTheSelectedRecords) {
    // The pending flag and the visible change are independent: a justification shows without
    // marking the record, while a character map marks it without showing. The colours 300 and -2
    // and the period 300 become 255.
    const struct {
        void (*fill)(UmdUpdate&);
        const char* record;
        bool pending;
    } cases[] = {
        // clang-format off
        {[](UmdUpdate& u) { u.color = u.flash_period = u.justification[1] = 9; }, "", false},
        {[](UmdUpdate& u) { u.justification[0] = 3; }, "just=3", false},
        {[](UmdUpdate& u) {
             u.line_select[2] = 7;
             u.color = 300;
             u.color2 = -2;
             u.flash_period = 300;
         },
         "color=0,0,255 color2=0,0,255 flash=255 tally_flash=255", true},
        {[](UmdUpdate& u) { u.tally[2] = 4; }, "tally=0,0,4", true},
        {[](UmdUpdate& u) { u.tm_select[0] = 2; }, "", false},
        {[](UmdUpdate& u) { u.char_map_count = 500; }, "", true},
        {[](UmdUpdate& u) {
             u.line_select[0] = 1;
             u.text_length = 5000;
         },
         "", true},
        // clang-format on
    };
    run([&] {
        static u8 mask[UMD_IDS];
        // The mask selects the first and the last id. The separate update to UMD_IDS, one past the
        // end, must be ignored.
        umd_select_set(0, 1, mask);
        umd_select_set(4095, 2, mask);
        for (const auto& c : cases) {
            empty_the_store();
            UmdUpdate update = {};
            umd_update_init(&update);
            c.fill(update);
            umd_apply_update(&update, 7, mask);
            umd_apply_update_one(&update, UMD_IDS);
            const std::string record = c.record;
            // shown peeks, so the pending marks are still set when written collects them.
            EXPECT_EQ(shown(4095), record) << "case " << &c - cases;
            EXPECT_EQ(written(), c.pending ? "0: " + record + "\n4095: " + record : "")
                << "case " << &c - cases;
        }
    });
}

TEST_F(UmdStore, ChangeIsReadOnce) {
    run([] {
        UmdRecord record;
        EXPECT_EQ(umd_record_get(5, &record, false), 0);  // all are pending at first
        EXPECT_EQ(umd_record_get(5, &record, false), 1);
        write(5, 0, "x");
        // A peek succeeds and leaves the mark, so the next read returns 0 and the one after it
        // returns 1.
        EXPECT_EQ(umd_record_get(5, &record, true), 0);
        EXPECT_EQ(umd_record_get(5, &record, false), 0);
        EXPECT_EQ(umd_record_get(5, &record, false), 1);
        EXPECT_EQ(umd_record_get(UMD_IDS, &record, true), 1);

        write(6, 0, "before");
        umd_snapshot_counters();
        write(7, 0, "after");
        // With true, changes made before the snapshot are dropped and later ones stay, so record 6
        // is gone and record 7 is still reported.
        umd_mark_serviced_all(true);
        EXPECT_EQ(written(), "7: line0='after' length=5");
    });
}

TEST_F(UmdStore, DumpsThePendingRecords) {
    run([] {
        clear_console();
        empty_the_store();
        static VgpiState reader;
        feed(reader, "%12D%3SCAM%4F%5T%2J%85C%2V3%Z");
        umd_pending_dump();
        umd_record_dump(4096);
        EXPECT_EQ(lines(), R"(--- displayID 12: ---
display_info.umd_line0: CAM
display_info.umd_line1: CAM
display_info.umd_line2: )"
                           R"(
display_info.flash_period: 4
display_info.tally_flash_period: 5
display_info.justification: 2
display_info.color: 85
display_info.tm_hour[1]: 3
display_info.tm_min[1]: 0
display_info.sec[1]: 0
display_info.msec[1]: 0
display_info.tm_type[1]: 3
err: displayID is invalid - 0x1000
)");
    });
}

TEST_F(UmdStore, TalliesChooseAColourByTheMode) {
    // With neither tally, a alone, b alone, both.
    const char* const codes[] = {"1010", "1100", "3210", "3120", "0101", "0011", "0123", "0213", "0000"};
    run([&] {
        UmdUpdate update = text_update(1, "");
        // Each two-bit field holds its own number, 0 in the lowest to 3 in the highest, so a
        // returned digit names the field chosen. In mode 2, "3210" means field 3 with neither
        // tally, 2 for a, 1 for b and 0 for both.
        update.color = 0b11'10'01'00;
        umd_apply_update_one(&update, 9);
        for (u32 mode = 0; mode < std::size(codes); ++mode) {
            std::string found;
            for (u32 on = 0; on < 4; ++on) found += std::to_string(umd_get_color(9, 1, on & 1, on & 2, mode));
            EXPECT_EQ(found, codes[mode]) << "mode " << mode;
        }
    });
}

TEST_F(UmdStore, RenderedLineHasItsFieldsFilledIn) {
    run([] {
        UmdFieldContext context, zeros = {};
        for (u32 i = 0; i < 32; ++i) context[i] = 0x100 + 100 + i;
        // The context words exceed 0x100, yet 100 + i is expected: a field gives the low byte.
        // Code 1 reads word 0 and code 36 reads word 31. For id 1234 the values 12, 123 and 4 are
        // 1234 / 100, 1234 / 10 and 1234 % 10.
        const std::pair<u32, u32> fields[] = {
            {0, ' '},  {1, 100},  {8, 107},  {9, 100},  {10, 101}, {11, 'P'}, {12, 'p'}, {13, 108},
            {36, 131}, {37, 100}, {43, 106}, {44, 108}, {50, 114}, {51, 116}, {57, 122}, {58, 124},
            {64, 130}, {65, 12},  {66, 123}, {67, 4},   {68, 12},  {69, 123}, {70, ' '}};
        for (const auto& [code, character] : fields)
            EXPECT_EQ(umd_field_char(code, context, 1234), character) << code;
        // A zero is not shown alike by all codes: code 1 returns the bare 0, while 9 and 37 return
        // a space.
        const std::pair<u32, u32> empty[] = {{1, 0},    {9, ' '}, {11, 'A'}, {37, ' '},
                                             {64, ' '}, {65, 0},  {69, ' '}};
        for (const auto& [code, character] : empty)
            EXPECT_EQ(umd_field_char(code, zeros, 7), character) << code;

        umd_char_map_default(1234);
        write(1234, 2, "\x01 \x1F€");
        write(1234, 0, FULL_LINE);
        // Each buffer has one cell more than its text for the closing 0. The 9s reveal a cell that
        // was not written.
        std::vector<u32> out(5, 9), full(33, 9);
        EXPECT_EQ(umd_line_render(out.data(), 100, context, 1234, 2), 4);
        EXPECT_EQ(out, (std::vector<u32>{100, ' ', 4, 0x20AC, 0}));
        EXPECT_EQ(umd_line_render(out.data(), 4, context, 1234, 0), 4);
        EXPECT_EQ(umd_line_render(full.data(), 100, context, 1234, 0), 32);
        EXPECT_EQ(umd_line_render(full.data(), 100, context, 1234, 3), -1);
        EXPECT_EQ(full[0] + full[32], 0u);
    });
}

TEST_F(Stores, VgpisAreBitsOfWords) {
    run([] {
        for (const u32 n : {31, 32, 33, 4095}) EXPECT_EQ(vgpi_state_set(n, true), 0);
        vgpi_state_set(32, false);
        EXPECT_EQ(vgpi_state_set(4096, true), -1);
        EXPECT_EQ(vgpi_state_get(4096), -1);
        vgpi_states_word_set(128, ~0u);
        vgpi_state_set_bit(5, 32, true);

        // Number n is bit n % 32 of word n / 32: 31 gives 0x80000000 in word 0, 33 gives 2 in word
        // 1, and 4095 gives the top bit of word 127.
        u32 words[VGPI_WORDS], expected[VGPI_WORDS] = {0x80000000, 2};
        expected[127] = 0x80000000;
        vgpi_states_copy(words);
        EXPECT_EQ(memcmp(words, expected, sizeof words), 0);
        const u16 numbers[] = {30, 31, 32, 4095, 4096};
        // Of these numbers 31 and 4095 are on; 4096 is out of range and counts as off.
        EXPECT_EQ(vgpi_states_count_on(5, numbers), 2u);
        int error = 0;
        EXPECT_EQ(vgpi_states_word_get(128, &error), 0u);
        EXPECT_EQ(error, -1);
    });
}

TEST_F(Stores, LevelsOfOtherEquipmentAreZerosWithoutTheirServer) {
    run([] {
        static WsrTable table;
        // The slot starts with other values, so the zero has to come from wsr_data_copy.
        table[wsr_field_key(7, 255)] = {1, 2, 3};
        wsr_data_copy(table);
        EXPECT_EQ(table[2047].traps, 0);
    });
}

// ---- Names

std::string source_name(u32 set, u32 source) {
    char name[NAME_LENGTH];
    nameset_get_source_name(set, source, name);
    // strnlen bounds the length in case the name fills the array without a terminator.
    return {name, strnlen(name, NAME_LENGTH)};
}

TEST_F(StartedCard, InputsHaveIdsByTheirCountAndKeepTheirNames) {
    start([] {
        const u32 inputs = cardinfo_num_video_inputs();
        names_set_vgpi_id(35, 2, 900);
        names_set_umd_id(34, 3, 901);
        // A default id is input + 1 + column * inputs, so input 35 in column 2 has 36 + 2 *
        // inputs. The 900 replaces it for the VGPI alone. Column 3 and input 36 are out of range
        // and give 0.
        EXPECT_EQ(names_get_umd_id(0, 0), 1);
        EXPECT_EQ(names_get_vgpi_id(0, 1), 1 + inputs);
        EXPECT_EQ(names_get_umd_id(35, 2), 36 + 2 * inputs);
        EXPECT_EQ(names_get_vgpi_id(35, 2), 900);
        EXPECT_EQ(names_get_vgpi_id(34, 0), 35);
        EXPECT_EQ(names_get_umd_id(36, 0) + names_get_umd_id(0, 3), 0);

        u32 length;
        u_int32 name[NAME_LENGTH];
        char text[64];
        EXPECT_FALSE(input_name_set(inputs, "none"));
        EXPECT_FALSE(input_name_get(inputs, &length, name));
        EXPECT_TRUE(input_name_set(1, (FULL_LINE + "and more").c_str()));
        EXPECT_TRUE(input_name_get_utf8(1, sizeof text, text));
        EXPECT_EQ(text, FULL_LINE);
        EXPECT_TRUE(input_name_get_utf8(1, 4, text));
        EXPECT_STREQ(text, "abc");
        input_name_set(1, "Köln");
        EXPECT_TRUE(input_name_get(1, &length, name));
        EXPECT_EQ(std::vector(name, name + length + 1), (std::vector<u32>{'K', 0xF6, 'l', 'n', 0}));
        input_names_dump();
        // Printed numbers start at 1, so the name of input 1 appears as "Input 2".
        EXPECT_NE(lines().find("Input 1: \nInput 2: Köln\nInput 3: \n"), std::string::npos);
    });
}

TEST_F(StartedCard, NamesetsChangeWithTheRenderersNextPass) {
    start([] {
        nameset_set_source_name(7, 34, (FULL_LINE + "and more").c_str());
        nameset_set_source_name(7, 36, "none");
        nameset_set_name(8, "none");
        // A new name cannot be read back at once: the default is still returned here, and the new
        // name after the wait.
        EXPECT_EQ(source_name(7, 34), "Source 35");
        sleep_ms(100);
        EXPECT_EQ(source_name(7, 34), FULL_LINE);
        EXPECT_EQ(source_name(7, 35), "Source 36");
        EXPECT_EQ(source_name(7, 36), "unassigned");
        char name[NAME_LENGTH];
        nameset_get_dest_name(7, 0, name);
        EXPECT_STREQ(name, "Dest. 1");
        nameset_get_name(0, name);
        EXPECT_STREQ(name, "Nameset 1");
    });
}

TEST_F(Stores, FaultsWithoutANameAreNotDumped) {
    run([] {
        clear_console();
        const u_int32 name[] = {'R', 'e', 'd', 0};
        fault_name_set(fault_bit_t(9), name, 3);
        fault_names_dump();
        EXPECT_EQ(lines(), "Red\n");
    });
}

// ---- Outputs

TEST_F(Stores, OutputThatDoesNotExistChangesNoOther) {
    run([] {
        for (const u32 n : {0, 8, 31, 41}) GPOMgr::setGpoBit(n, true);
        // 40 is 32 above bit 8, as 35 is above bit 3, so a shift by the number modulo 32 would
        // clear a bit that must stay. Bits 31 and 8 remain, giving 0x80000100.
        for (const u32 n : {0, 40}) GPOMgr::setGpoBit(n, false);
        GPOMgr::setVgpoBit(3, true);
        GPOMgr::setVgpoBit(35, false);
        EXPECT_EQ(GPOMgr::getGpoBits(), 0x80000100);
        EXPECT_EQ(GPOMgr::getVgpoBits(), 8u);
    });
}

TEST_F(Stores, TriggerKeepsSixteenFaultsAndRemembersThatOneWasActive) {
    run([] {
        clear_console();
        GPOEntry entry = {.mode = GPO_MODE_OR};
        for (u32 index = 1; index <= 17; ++index) GPOMgr::addFault(&entry, index, GPO_GROUP_GPI);
        // dump does more than print: no other call here passes the entry together with 47, yet
        // getEntry(47) later finds its 16 faults.
        GPOMgr::dump(&entry, 47);
        // The inactive report does not undo the active one. The status stays set until
        // clearStatuses, which keeps the faults; resetAll drops those too.
        for (const bool active : {true, false}) GPOMgr::updateGPOCumulativeStatus(47, active);
        GPOMgr::updateGPOCumulativeStatus(48, true);
        EXPECT_TRUE(lines().starts_with(
            "GPO Index Data\n ________________\nfaultCount: 16\ntrigger mode: OR\nfault index: 1\n"));
        EXPECT_TRUE(lines().ends_with(
            "fault index: 16\nGPOMgr::updateGPOCumulativeStatus(): gpo index 48 undefined\n"));
        EXPECT_TRUE(GPOMgr::getStatus(47));
        GPOMgr::clearStatuses();
        EXPECT_FALSE(GPOMgr::getStatus(47));
        EXPECT_EQ(GPOMgr::getEntry(47)->faults[15].index, 16u);
        GPOMgr::resetAll();
        EXPECT_EQ(GPOMgr::getEntry(47)->faultCount, 0u);
    });
}

TEST_F(CompactFlashTest, TriggersOfOutputsThatCannotBeLoadedAreReported) {
    make_volume("", 8192);
    run_mounted([] {
        GPOMgr::init(0, nullptr);
        GPOMgr::dumpStatus();
        EXPECT_TRUE(
            lines().ends_with("Failed to open gpio file for reading. \nGPO: 0000 00000000\n"
                              "Latching Mode: Off   Exclusive Mode: On \n"))
            << lines();

        static fs_handle file;
        // "{]" is not valid JSON, so this init opens the file and fails in loading it, unlike the
        // first.
        ASSERT_GE(cf_test_create_file(&file, "/card1/gpio.json", 0, "{]", 2), 0);
        GPOMgr::init(0, nullptr);
        EXPECT_TRUE(lines().ends_with("Failed to load gpio file \n")) << lines();
    });
}

}  // namespace
}  // namespace mv
