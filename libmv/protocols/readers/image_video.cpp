/*
 * Reads a stream of characters one at a time, in which a percent sign, an optional number and a
 * letter form a command and the rest is text. process_char picks the step by the parser's state,
 * run_command carries out a finished command, and take_data gathers the data that some commands
 * announce. Text and attributes collect in update and go to the displays marked in mask when a
 * command applies them. image_video_init must come before image_video_set_variant, which looks at
 * the stored protocol.
 */
#include "libmv/protocols/readers/image_video.h"

#include <cstring>

#include "lib/util/number.h"
#include "libmv/protocols/readers/umd_protocol.h"
#include "zyk/kprintf.h"

namespace mv {

using Reader = ImageVideoReader;

constexpr u32 TEXT_SIZE = sizeof(UmdUpdate::text);
constexpr Reader::TimeFormat PLAIN_TIME = {13, 10, 2}, SEPARATED_TIME = {16, 13, 3};

void image_video_reset(Reader* reader) {
    reader->parser.state = Reader::TEXT;
    reader->parser.command = 0;
    reader->parser.number = 0;
    umd_update_zero(&reader->update);
    // The mask has a byte for each display; none is selected after a reset.
    memset(reader->mask, 0, UMD_IDS);
    for (u32 id = 0; id < UMD_IDS; ++id) {
        umd_mark_serviced(id);
        umd_char_map_default(id);
    }
}

void image_video_init(Reader* reader, u32 protocol, u32 index) {
    reader->protocol = protocol;
    reader->index = index;
    reader->parser = {};
    image_video_reset(reader);
    puts("Ready to accept ImageVideo Protocol");
}

void image_video_set_variant(Reader* reader, u32 variant) {
    reader->time_format = variant == 1 ? SEPARATED_TIME : PLAIN_TIME;
    reader->tilde_mapping = reader->protocol == UMD_PROTOCOL_HARRIS_IMAGE_VIDEO;
}

// ---- Numbers and data

int image_video_parse_number(s32* out, char* buffer, u32 length) {
    // Without digits the output keeps its value, so callers set it beforehand. Otherwise a
    // terminator is written into the buffer, at the given length or at LONGEST_FIELD if that is
    // less.
    if (!length) return 0;
    buffer[min(length, Reader::LONGEST_FIELD)] = 0;
    *out = strtol(buffer, nullptr, 10);
    return 1;
}

// The lowest s32 has no positive counterpart and abs of it would overflow, so it is raised by one
// first.
static s32 magnitude(s32 number) { return abs(max(number, -INT32_MAX)); }

template <u32 DIGITS>
static s32 number_at(const char* data, u32 base = 10) {
    // The extra zero ends the number, as the data runs on without a separator.
    char text[DIGITS + 1] = {};
    memcpy(text, data, DIGITS);
    return strtol(text, nullptr, base);
}

void parse_char_map_cmd_data(const char* data, u32 length, UmdUpdate* update) {
    // Two hex digits make one entry: "4142" gives 0x41 and 0x42. An odd length leaves the old map
    // in place.
    if (length % 2) {
        kprintf("%s - length of parameter is not an even number\n", __func__);
        return;
    }
    update->char_map_count = min(length / 2, UMD_FIELD_CELLS);
    for (u32 i = 0; i < update->char_map_count; ++i) update->char_map[i] = number_at<2>(data + 2 * i, 16);
}

void image_video_time_cmd(const Reader* reader, const char* data, UmdUpdate* update, s32 slot) {
    // Slots count from 1. Slot 0 wraps to the largest u32 and fails the check with the others that
    // are too high.
    const u32 i = u32(slot) - 1;
    if (i >= UMD_TIME_SLOTS) return;
    const s32 type = number_at<1>(data + reader->time_format.type_at);
    update->tm_select[i] = 1;
    update->tm_type[i] = type;
    // These types carry one number of eight digits, type 0 carries none, and the rest have four
    // fields of two digits. A step of 2 reads 12345678 as 12, 34, 56 and 78; a step of 3 skips a
    // character between them.
    if (type == 1 || type == 2 || type == 5 || type == 6) {
        update->tm_value[i] = number_at<8>(data);
    } else if (type != 0) {
        for (s32* field : {update->tm_hour, update->tm_min, update->sec, update->msec}) {
            field[i] = number_at<2>(data);
            data += reader->time_format.field_step;
        }
    }
}

static void begin_data(Reader& r, u32 length) {
    r.parser.state = Reader::PARAMETER;
    r.parser.parameter = {};  // short data is followed by zeros
    r.parser.data_left = length;
}

static void take_data(Reader& r, char c) {
    Reader::Parser& p = r.parser;
    p.parameter.add(c);  // what does not fit is not needed
    // The last character arrives with data_left at 1 and completes the data. Commands other than Q
    // and V have theirs counted off and dropped.
    if (p.data_left > 1) {
        --p.data_left;
        return;
    }
    p.state = Reader::TEXT;
    if (p.command == 'Q') parse_char_map_cmd_data(p.parameter.text, u32(p.number), &r.update);
    if (p.command == 'V') image_video_time_cmd(&r, p.parameter.text, &r.update, p.number);
}

// ---- Commands

static void append(UmdUpdate& update, char c) {
    if (update.text_length < TEXT_SIZE) update.text[update.text_length++] = c;
}

static void apply(Reader& r) { umd_apply_update(&r.update, 0, r.mask); }

static void apply_and_start_anew(Reader& r) {
    apply(r);
    umd_update_clear_flags(&r.update);
    umd_update_init(&r.update);
}

static void select_displays(Reader& r, bool has_number) {
    Reader::Parser& p = r.parser;
    // What was collected belongs to the displays selected so far, so it goes out before the mask
    // changes. "%5D" selects display 5, and "%-6D" after it gives 5 and 6.
    apply_and_start_anew(r);
    if (has_number) {
        if (r.tilde_mapping) umd_record_text_to_update(u32(p.number), 0, &r.update);
        if (p.parameter.text[0] != '-') memset(r.mask, 0, UMD_IDS);  // "-" adds a display
        p.display_id = magnitude(p.number);
    }
    if (!has_number || (p.display_id == 0 && r.tilde_mapping))
        memset(r.mask, 1, UMD_IDS);
    else if (u32(p.display_id) < UMD_IDS)
        umd_select_set(u32(p.display_id), 1, r.mask);
    else
        kprintf("displayId is out of range: %d\n", p.display_id);
}

static void end_message(Reader& r) {
    if (r.tilde_mapping && !r.update.text_length)
        r.update.text_length = umd_record_text_to_update(u32(r.parser.display_id), 0, &r.update);
    apply_and_start_anew(r);
    // Text that follows reaches no display until another is selected.
    memset(r.mask, 0, UMD_IDS);
}

// A bit for each line.
static void select_lines(Reader& r, u32 lines) {
    constexpr u32 VGPI_MODE = 16;
    // Sent before the selection changes, as it was meant for the earlier lines.
    apply(r);
    if (lines == VGPI_MODE) {
        r.parser.state = Reader::VGPI;
        r.parser.vgpi_state = r.parser.vgpi_echo.length = 0;
        return;
    }
    // A number with bits beyond the lines selects none; 5 selects the first and the third.
    if (lines >> UMD_LINES) lines = 0;
    for (u32 line = 0; line < UMD_LINES; ++line) r.update.line_select[line] = lines >> line & 1;
}

static void justify(UmdUpdate& update, s32 value) {
    const u8* selected = update.line_select;
    const bool any = selected[0] || selected[1] || selected[2];
    for (u32 line = 0; line < UMD_LINES; ++line)
        if (any ? selected[line] : line == 0) update.justification[line] = value <= 3 ? value : 0;
}

// The last digit is the colour, those before it are the tally.
static void colour_tally(Reader& r) {
    Reader::Field& digits = r.parser.parameter;
    if (digits.length < 2) return;
    kprintf("got an DRN_TALLY_COLOUR command: parm %s, parmIdx %d\n", digits.text, digits.length);
    // Taken before the parse, which overwrites this digit with the terminator. "12" is tally 1
    // with colour 2, stored as 3 in tally[0].
    const char code = digits.text[digits.length - 1];
    s32 tally = 0;
    image_video_parse_number(&tally, digits.text, digits.length - 1);
    if (u32(tally) - 1 < UMD_TALLIES && digit_value(code) < 4) {
        r.update.tally[tally - 1] = s32(digit_value(code) + 1);
        apply(r);
    }
    kprintf(" tally %u, color_code %c\n", tally, code);
}

// 1 to 5 are the states of the first tally, 6 to 10 those of the second.
static void switch_tally(Reader& r, s32 number) {
    static constexpr s32 CODES[] = {1, 2, 5, 6, 7};
    // Number 7 gives index 6 / 5 = 1 and code CODES[1] = 2. A number out of range changes no
    // tally, but the update is still applied.
    if (number >= 1 && number <= 10) r.update.tally[(number - 1) / 5] = CODES[(number - 1) % 5];
    apply(r);
}

// What the text has before the position stays, be it the display's own.
static void move_to(UmdUpdate& update, u32 position) {
    position = min(position, TEXT_SIZE);
    memset(update.text + position, 0, TEXT_SIZE - position);
    u32 end = 0;
    while (end < position && update.text[end]) ++end;
    // Position 5 turns "AB" into "AB" and three spaces, and cuts "ABCDEFG" to "ABCDE".
    memset(update.text + end, ' ', position - end);
    update.text_length = position;
}

static void run_command(Reader& r, char letter) {
    Reader::Parser& p = r.parser;
    // Must precede the switch, since some commands go on to another state there.
    p.state = Reader::TEXT;
    p.command = letter;
    p.number = 0;
    const bool has_number = image_video_parse_number(&p.number, p.parameter.text, p.parameter.length);
    const s32 n = p.number;
    switch (letter) {
        // clang-format off
        case '%': append(r.update, '%'); break;
        case 'C': r.update.color = min(n, 255); break;
        case 'D': select_displays(r, has_number); break;
        case 'E': colour_tally(r); break;
        case 'F': r.update.flash_period = min(n, 255); break;
        case 'J': justify(r.update, n); break;
        // The data of L is skipped; that of Q is the map, whose length take_data finds in the
        // parser's number.
        case 'L':
        case 'Q': if (n > 0) begin_data(r, u32(n)); break;
        case 'O': if (has_number) switch_tally(r, n); break;
        case 'P': if (r.tilde_mapping && n >= 0) move_to(r.update, u32(n)); break;
        case 'S': select_lines(r, has_number ? u32(n) : 1); break;
        case 'T': r.update.tally_flash_period = min(n, 255); break;
        case 'U': if (n != 0) begin_data(r, u32(magnitude(n))); break;
        // Slot 0 passes so that its data is taken off the stream, though image_video_time_cmd then
        // ignores it. A negative number becomes large and is refused.
        case 'V': if (u32(n) <= UMD_TIME_SLOTS) begin_data(r, r.time_format.length); break;
        case 'Z': end_message(r); break;
            // clang-format on
    }
}

void ImageVideoReader::process_char(char c) {
    if (tilde_mapping) c = c == '~' ? '1' : c == 0x7F ? 'I' : c;
    // In data this abandons what is unfinished. In a command it falls through, so that "%%" yields
    // a percent sign.
    if (c == '%' && (parser.state == TEXT || parser.state == PARAMETER)) {
        parser.state = COMMAND;
        parser.parameter.length = 0;
        return;
    }
    switch (parser.state) {
        case TEXT:
            // A leading space wipes the text recorded from the display, so a later move_to finds
            // nothing of it to keep.
            if (tilde_mapping && c == ' ' && !update.text_length) memset(update.text, 0, TEXT_SIZE);
            return append(update, c);
        case COMMAND: {
            // A sign counts as part of the number just in first place; elsewhere it ends the
            // command as its letter.
            const bool sign = (c == '-' || c == '+') && !parser.parameter.length;
            if (!sign && digit_value(c) >= 10) return run_command(*this, c);
            if (!parser.parameter.add(c)) puts("ERR: msg too long!");
            return;
        }
        case PARAMETER:
            return take_data(*this, c);
        case VGPI:
            return vgpi_process_char(this, c);
    }
    kprintf("ERR: %s is in a wrong state %d\n", __func__, parser.state);
}

}  // namespace mv
