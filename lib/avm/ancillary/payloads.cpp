#include "lib/avm/ancillary/payloads.h"

#include <algorithm>
#include <numeric>

namespace mv {

// ---- Captions and subtitles

// Both kinds of distribution packet have an identifier, their whole length, a body, and a footer with a
// counter and a checksum. Returns the body.
static ByteSpan distribution_body(ByteSpan packet, u16 identifier) {
    constexpr u32 HEADER = 3, FOOTER = 4, FOOTER_ID = 0x74;
    ByteReader header(packet);
    if (header.number(2) != identifier) return {};
    const u32 length = header.byte();
    if (length < HEADER + FOOTER || length > packet.size() || packet[length - FOOTER] != FOOTER_ID) return {};
    if (std::accumulate(packet.begin(), packet.begin() + length, 0u) % 256) return {};
    return packet.subspan(HEADER, length - HEADER - FOOTER);
}

std::optional<ByteSpan> cdp_caption_data(ByteSpan packet) {
    constexpr u8 TIME_CODE_SECTION = 0x71, CAPTION_SECTION = 0x72;
    ByteReader body(distribution_body(packet, 0x9669));
    body.bytes(4);  // frame rate, flags, counter
    u8 section = body.byte();
    if (section == TIME_CODE_SECTION) {
        body.bytes(4);
        section = body.byte();
    }
    const ByteSpan triples = section == CAPTION_SECTION ? body.bytes(3 * (body.byte() & 31)) : ByteSpan();
    if (body.failed()) return {};
    return triples;
}

std::optional<ByteSpan> op47_lines(ByteSpan packet) {
    constexpr u8 TELETEXT = 2;
    ByteReader body(distribution_body(packet, 0x5115));
    if (body.byte() != TELETEXT) return {};
    const ByteSpan places = body.bytes(5);  // in the picture; 0 where there is no line
    const ByteSpan lines =
        body.bytes(OP47_LINE_BYTES * (places.size() - size_t(std::ranges::count(places, 0))));
    if (body.failed()) return {};
    return lines;
}

// ---- Aspect and time

std::optional<u8> afd_word(ByteSpan packet) {
    if (packet.size() != 8) return {};
    return packet[0] >> 2 & 0x1F;
}

std::optional<u64> atc_time_code(ByteSpan packet) {
    enum : u32 { VITC_1 = 1, VITC_2 = 2 };
    if (packet.size() != 16) return {};
    u32 type = 0;
    for (u32 n = 0; n < 8; ++n) type |= (packet[n] >> 3 & 1u) << n;
    if (type != VITC_1 && type != VITC_2) return {};
    u64 bits = 0;
    for (u32 n = 0; n < 16; ++n) bits |= u64(packet[n] >> 4) << 4 * n;
    return bits;
}

// Each byte holds a digit, or tens and flags, in its lower half and user bits in its upper half.
bool time_code_text(u64 bits, char (&text)[12]) {
    static constexpr u8 tens_masks[4] = {3, 7, 7, 3};
    for (u32 n = 0; n < 4; ++n) {
        const u32 group = u32(bits >> 16 * (3 - n)), units = group & 15;
        if (units > 9) return false;
        text[3 * n] = char('0' + (group >> 8 & tens_masks[n]));
        text[3 * n + 1] = char('0' + units);
        text[3 * n + 2] = n < 3 ? ':' : '\0';
    }
    return true;
}

u32 time_code_user_bits(u64 bits) {
    u32 user = 0;
    for (u32 n = 0; n < 8; ++n) user |= u32(bits >> (8 * n + 4) & 15) << 4 * n;
    return user;
}

// ---- The clip record

std::optional<clip_status_t> clip_record(ByteSpan packet) {
    ByteReader in(packet);
    clip_status_t clip = {};
    std::ranges::copy(in.bytes(sizeof clip.clipName), clip.clipName);
    clip.clipId = in.number(4);
    clip.countDown = in.number(4);
    clip.timeOfDay = in.number(4);
    clip.timeCode = in.number(4);
    clip.playStatus = s16(in.number(2));
    clip.controlStatus = in.byte();
    std::ranges::copy(in.bytes(sizeof clip.playlistName), clip.playlistName);
    clip.timeRemaining = in.number(4);
    clip.clipNumber = u16(in.number(4));
    clip.clipCount = u16(in.number(4));
    if (in.failed()) return {};
    return clip;
}

}  // namespace mv
