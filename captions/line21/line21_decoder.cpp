/*
 * Each pair is sorted by its first byte: control codes go to control(), XDS pairs of the second
 * field to the assembler, and the rest to the screen as characters. Characters don't say whose
 * they are, so they belong to the channel that the field's last control code named. note() records
 * what came and lets through only captions of the selected channel.
 */
#include "captions/line21/line21_decoder.h"

#include <utility>

#include "captions/teletext/wst_codes.h"

namespace mv {

void Line21Decoder::selectChannel(u32 channel) {
    _selected = channel;
    _screen = {};
}

void Line21Decoder::eraseDisplayed() { _screen.control({0x14, Line21Control::ERASE_DISPLAYED_MEMORY}); }

Line21Decoder::Seen Line21Decoder::takeSeen() { return std::exchange(_seen, {}); }

// True: it is for the screen.
bool Line21Decoder::note(u32 channel, bool text) {
    if (!channel) return false;
    (text ? _seen.text : _seen.captions) |= u8(1 << (channel - 1));
    return !text && channel == _selected;
}

void Line21Decoder::control(u32 field, u8 first, u8 second) {
    using enum Line21Control::Command;
    constexpr u8 SECOND_CHANNEL = 8;
    // 0x1C in field 1 makes 2 * 1 + 2, channel 4.
    const u32 channel = _fields[field].channel = 2 * field + (first & SECOND_CHANNEL ? 2 : 1);
    const Line21Control code = {u8(first & ~SECOND_CHANNEL), second};
    const Line21Control::Command command = code.command();

    if (command == TEXT_RESTART || command == RESUME_TEXT_DISPLAY) _inText[channel] = true;
    if (command == RESUME_CAPTION_LOADING || command == RESUME_DIRECT_CAPTIONING ||
        command == END_OF_CAPTION || (command >= ROLL_UP_2 && command <= ROLL_UP_4))
        _inText[channel] = false;
    // Erasing acts on the captions even while the channel sends text, and doesn't end that text.
    const bool erases = command == ERASE_DISPLAYED_MEMORY || command == ERASE_NON_DISPLAYED_MEMORY;
    if (note(channel, _inText[channel] && !erases)) _screen.control(code);
}

void Line21Decoder::addPair(u32 field, u8 first, u8 second) {
    constexpr u8 SPOILED = 0x7F;  // shows as a block
    Field& state = _fields[field];
    const u8 a = first & 0x7F, b = second & 0x7F;
    const bool good = isOddParity(first) && isOddParity(second);
    // Cleared by each pair, so a code sent three times in a row runs, is skipped, and runs again.
    const u16 pair = u16(a << 8 | b), before = std::exchange(state.repeatable, 0);
    if (!pair) return;

    if (a > XDS_END && a < ' ') {
        state.inXds = false;
        if (!good || b < ' ' || pair == before) return;
        state.repeatable = pair;
        return control(field, a, b);
    }
    // Once XDS has begun, printable pairs belong to it until its end code or a control code.
    if (field == 1 && (state.inXds || (a && a <= XDS_END))) {
        state.inXds = a != XDS_END;
        _seen.xds |= good;
        if (good) _xds.addBytePair(a, b);
        return;
    }
    for (const u8 byte : {first, second})
        if ((byte & 0x7F) >= ' ' && note(state.channel, _inText[state.channel]))
            _screen.character(isOddParity(byte) ? byte & 0x7F : SPOILED);
}

}  // namespace mv
