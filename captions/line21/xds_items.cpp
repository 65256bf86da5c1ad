/*
 * A packet is looked up by class and type in a table, which gives the lengths it may have and the
 * function that converts its characters into the kept items. item_of() does this both for the
 * check before storing and in store() itself, so the two agree on what is valid. The store also
 * gathers flags for what is new, which takeNews() hands over and clears.
 */
#include "captions/line21/xds_items.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "lib/util/bytes.h"

namespace mv {
namespace {

using visin::XdsData;

// Six bits of each character, the first highest. Those that the packet lacks are 0.
u32 packed(const u8* data, u32 count) {
    u32 value = 0;
    for (u32 n = 0; n < count; ++n) value = value << 6 | (data[n] & 63);
    return value;
}

template <auto text>
void keep_text(XdsData& items, const u8* data) {
    // The whole field is copied. A packet's data is zero past its length, so nothing of a longer
    // old text stays.
    memcpy(items.*text, data, sizeof(items.*text));
}

void keep_program_id(XdsData& items, const u8* data) {
    const u32 start = packed(data, 4);
    items.programId[0] = u8(start >> 16);
    store_be16(items.programId + 1, u16(start));
}

void keep_length(XdsData& items, const u8* data) { items.programLength = packed(data, 5); }
void keep_cgms(XdsData& items, const u8* data) { items.cgmsA = data[0]; }
void keep_time_zone(XdsData& items, const u8* data) { items.timeZone = data[0]; }

void keep_tsid(XdsData& items, const u8* data) {  // it comes lowest digit first
    // Digits 1, 2, 3, 4 in order of arrival make 0x4321.
    items.tsid = u16((data[3] & 15) << 12 | (data[2] & 15) << 8 | (data[1] & 15) << 4 | (data[0] & 15));
}

void keep_time_of_day(XdsData& items, const u8* data) {
    const u32 weekday = data[4] & 7, year = data[5] & 63;
    // The 24 bits of the first four characters, three of the weekday and six of the year follow
    // each other without a gap, so the year's lowest bit falls into the fifth byte: year 35 gives
    // 17 here and 0x80 there.
    store_be32(items.timeOfDay, packed(data, 4) << 8 | weekday << 5 | year >> 1);
    items.timeOfDay[4] = u8(year << 7);
}

// The characters are 1 D a1 a0 r r r and 1 V S L g g g. In Canada, D tells the language and L must be 0.
void keep_rating(XdsData& items, const u8* data) {
    enum System : u8 { MPAA, US_TV, CANADIAN_ENGLISH, CANADIAN_FRENCH };
    constexpr u8 TV_Y7 = 2;  // whose violence is fantasy
    const bool d = data[0] & 0x20, a1 = data[0] & 0x10, a0 = data[0] & 8;
    const bool v = data[1] & 0x20, s = data[1] & 0x10, l = data[1] & 8;
    // MPAA has its level in the first character, the other systems in the second.
    const u8 level = data[a0 ? 1 : 0] & 7;
    const u8 system = !a0 ? MPAA : !a1 ? US_TV : l ? XdsData::NO_RATING_SYSTEM : CANADIAN_ENGLISH + d;
    items.contentAdvisory[0] = system;
    items.contentAdvisory[1] = level;
    // Level 5 with V and L gives 2 | 8, or 10. For TV-Y7 the violence goes into bit 0 instead of
    // bit 1.
    items.contentAdvisory[2] = system == US_TV ? u8(v << (level != TV_Y7) | s << 2 | l << 3 | d << 4) : 0;
}

enum Class : u8 { CURRENT = 1, CHANNEL = 5, MISCELLANEOUS = 7 };

struct Item {
    u8 xdsClass, type;
    u8 shortest, longest;  // with the zero that fills the last pair
    void (*keep)(XdsData& items, const u8* data);
};
// clang-format off
constexpr Item ITEMS[] = {
    {CURRENT,       1, 4,  4, keep_program_id},
    {CURRENT,       2, 2,  6, keep_length},
    {CURRENT,       3, 2, 32, keep_text<&XdsData::programName>},
    {CURRENT,       5, 2,  2, keep_rating},
    {CURRENT,       8, 2,  2, keep_cgms},
    {CHANNEL,       1, 2, 32, keep_text<&XdsData::networkName>},
    {CHANNEL,       2, 4,  6, keep_text<&XdsData::callLetters>},
    {CHANNEL,       4, 4,  4, keep_tsid},
    {MISCELLANEOUS, 1, 6,  6, keep_time_of_day},
    {MISCELLANEOUS, 4, 2,  2, keep_time_zone},
};
// clang-format on

const Item* item_of(const XdsPacket& packet) {
    for (const Item& item : ITEMS)
        if (item.xdsClass == packet.xdsClass && item.type == packet.type)
            return packet.length >= item.shortest && packet.length <= item.longest ? &item : nullptr;
    return nullptr;
}

}  // namespace

u8 XdsPacket::checksum() const {
    // The checksum makes everything add up to 0 modulo 128: class 1, type 5, the end code 0x0F and
    // bytes 0x48, 0x44 give 161, and 95 brings that to 256.
    u32 sum = xdsClass + type + XDS_END;
    for (u32 n = 0; n < length; ++n) sum += data[n];
    return -sum & 0x7F;
}

bool xds_packet_is_valid(const XdsPacket& packet) { return item_of(packet); }

void XdsItemStore::reset() {
    _items = {};
    _news = {.item = true, .rating = false};
}

void XdsItemStore::dropRating() {
    std::ranges::copy(XdsData().contentAdvisory, _items.contentAdvisory);
    _news.item = true;
}

void XdsItemStore::dropAllButRating() {
    const XdsData old = std::exchange(_items, {});
    std::ranges::copy(old.contentAdvisory, _items.contentAdvisory);
    _news.item = true;
}

void XdsItemStore::store(const XdsPacket& packet) {
    const Item* item = item_of(packet);
    if (!item) return;
    item->keep(_items, packet.data);
    // Set even when the packet repeats what was already kept.
    _news.item = true;
    _news.rating |= item->keep == keep_rating;
}

XdsItemStore::News XdsItemStore::takeNews() { return std::exchange(_news, {}); }

}  // namespace mv
