#include "libmv/protocols/readers/tsl.h"

#include <algorithm>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

template <class Update>
static Update first_line_update(s32 justification) {
    Update update = {};
    umd_update_init(&update);
    update.line_select[0] = 1;
    update.justification[0] = justification;
    return update;
}

// A display's three tallies, as 4.0 and 5.0 pack them.
static void take_tallies(u32 bits, s32& left, s32& text_color, s32& right) {
    left = umd_tsl_tally_code(bits >> 4 & 3);
    text_color = umd_tsl_color_byte(bits >> 2 & 3);
    right = umd_tsl_tally_code(bits & 3);
}

template <class Update>
static int text_from_record(u32 id, Update* update) {
    UmdRecord record;
    if (const int result = umd_record_get(id, &record, true)) return result;
    std::copy_n(record.umd_line0, UMD_LINE_CELLS, update->text);
    update->text_length = record.line_length;
    return 0;
}

int umd_tsl_text_from_record(u32 id, UmdUpdate* update) { return text_from_record(id, update); }
int umd_tsl5_text_from_record(u32 id, UmdUpdateUtf32* update) { return text_from_record(id, update); }

// ---- 3.1 and 4.0

enum : u32 { AT_ADDRESS = 0, AT_CONTROL = 1, AT_TEXT = 2, AT_DISPLAY_L = 20, AT_DISPLAY_R = 21 };
constexpr s32 TSL_JUSTIFICATION = 1;

void umd_tsl_text_filter(const u8* characters, UmdUpdate* update) {
    for (u32 i = 0; i < TSL_TEXT_LENGTH; ++i)
        update->text[i] = characters[i] > ' ' && characters[i] <= 0x7F ? char(characters[i]) : ' ';
    update->text_length = TSL_TEXT_LENGTH;
}

static void apply_with_text(UmdUpdate& update, const u8* message) {
    umd_tsl_text_filter(message + AT_TEXT, &update);
    umd_apply_update_one(&update, u8(message[AT_ADDRESS] + 0x80));
}

void umd_tsl31_process(TslReader*, const u8* message) {
    auto update = first_line_update<UmdUpdate>(TSL_JUSTIFICATION);
    update.tally[0] = umd_tsl_tally_code(message[AT_CONTROL] & 1);
    update.tally[1] = umd_tsl_tally_code(message[AT_CONTROL] >> 1 & 1);
    apply_with_text(update, message);
}

void umd_tsl40_process(TslReader*, const u8* message) {
    auto update = first_line_update<UmdUpdate>(TSL_JUSTIFICATION);
    take_tallies(message[AT_DISPLAY_L], update.tally[0], update.color, update.tally[1]);
    take_tallies(message[AT_DISPLAY_R], update.tally[2], update.color2, update.tally[3]);
    apply_with_text(update, message);
}

// ---- 5.0

enum : u32 { AT_VERSION = 2, AT_FLAGS = 3, PACKET_HEADER_BYTES = 6 };
enum : u32 { DMSG_INDEX = 0, DMSG_CONTROL = 2, DMSG_LENGTH = 4, DMSG_TEXT = 6 };  // a display message
constexpr u32 FLAG_UTF16 = 1, BROADCAST = 0xFFFF;
constexpr s32 TSL5_JUSTIFICATION = 4;

void umd_tsl5_init(Tsl5Reader* reader, u32 index) {
    reader->index = index;
    puts("Ready to accept TSL Protocol 5.0");
}

static void apply_display_message(const u8* message, u32 characters, bool utf16) {
    auto update = first_line_update<UmdUpdateUtf32>(TSL5_JUSTIFICATION);
    take_tallies(load_le16(message + DMSG_CONTROL), update.tally[0], update.color, update.tally[1]);
    const u8* text = message + DMSG_TEXT;
    update.text_length = min(characters, UMD_LINE_CELLS);
    for (u32 i = 0; i < update.text_length; ++i) update.text[i] = utf16 ? load_le16(text + 2 * i) : text[i];

    const u32 index = load_le16(message + DMSG_INDEX);
    if (index != BROADCAST) return umd_apply_update_utf32_one(&update, index);
    for (u32 id = 0; id < UMD_IDS; ++id) umd_apply_update_utf32_one(&update, id);
}

void umd_tsl5_process(Tsl5Reader*, u32 length, const u8* packet) {
    if (length < PACKET_HEADER_BYTES) return;
    if (packet[AT_VERSION] != 0) {
        kprintf("Error: TSL 5.0 version of '%d' expecting '0'\n", packet[AT_VERSION]);
        return;
    }
    const bool utf16 = packet[AT_FLAGS] & FLAG_UTF16;
    const u32 character_bytes = utf16 ? 2 : 1;
    for (u32 at = PACKET_HEADER_BYTES; length - at >= DMSG_TEXT;) {
        const u32 text_bytes = load_le16(packet + at + DMSG_LENGTH);
        if (text_bytes > length - at - DMSG_TEXT) return;
        const u32 characters = text_bytes / character_bytes;
        apply_display_message(packet + at, characters, utf16);
        at += DMSG_TEXT + characters * character_bytes;  // an odd byte begins the next message
    }
}

}  // namespace mv
