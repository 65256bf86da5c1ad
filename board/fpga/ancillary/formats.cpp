/*
 * Builds the byte and word sequences of captions, teletext, time code and picture format from the
 * inside out: small helpers pad, add parity or close a sum, the format functions join their
 * results, and anc_packet puts finished data into 10-bit words. Nothing here keeps state or checks
 * a range, so field widths are the caller's to respect.
 */
#include "board/fpga/ancillary/formats.h"

#include <bit>
#include <numeric>

namespace board {

Bytes operator+(Bytes a, const Bytes& b) {
    for (const uint8_t byte : b) a.push_back(byte);
    return a;
}

Bytes bytes_of(const std::string& text) { return {text.begin(), text.end()}; }

static bool odd(unsigned bits) { return std::popcount(bits) & 1; }
static uint8_t negated_sum(const Bytes& bytes) { return -std::accumulate(bytes.begin(), bytes.end(), 0u); }

static Bytes whole_pairs(Bytes bytes) {
    if (bytes.size() % 2) bytes.push_back(0);
    return bytes;
}

Bytes with_parity(Bytes bytes) {
    // Bit 7 flips when the count of ones is even: 0x41 has two and becomes 0xC1, 0x20 has one and
    // stays.
    for (uint8_t& byte : bytes) byte ^= !odd(byte) << 7;
    return bytes;
}

AncPacket anc_packet(uint8_t did, uint8_t sdid, const Bytes& data) {
    // Bit 9 is the inverse of bit 8, which add() sets to make the parity even: 0x61 has three ones
    // and becomes 0x161, 0x60 has two and becomes 0x260.
    const auto word = [](unsigned nine_bits) { return uint16_t(nine_bits | (~nine_bits & 0x100) << 1); };
    AncPacket words;
    words.reserve(data.size() + 4);
    const auto add = [&](uint8_t byte) { words.push_back(word(odd(byte) << 8 | byte)); };
    for (const uint8_t byte : {did, sdid, uint8_t(data.size())}) add(byte);
    for (const uint8_t byte : data) add(byte);
    words.push_back(word(std::accumulate(words.begin(), words.end(), 0u) % 0x200));
    return words;
}

// Identifier, length, body, and a footer whose counter stands still.
static Bytes distribution_data(uint16_t identifier, const Bytes& body) {
    // The length covers three bytes before the body and four after it. The last one brings the sum
    // of the whole to 0 modulo 256.
    Bytes all = Bytes{uint8_t(identifier >> 8), uint8_t(identifier), uint8_t(body.size() + 7)} + body +
                Bytes{0x74, 0, 0};
    all.push_back(negated_sum(all));
    return all;
}

// ---- Captions

Bytes line21_text(const std::string& text) { return whole_pairs(bytes_of(text)); }
Bytes line21_control(uint8_t first, uint8_t second) { return {first, second, first, second}; }

Bytes xds_packet(uint8_t start_code, uint8_t type, const Bytes& data) {
    Bytes all = Bytes{start_code, type} + whole_pairs(data) + Bytes{0x0F};
    all.push_back(negated_sum(all) & 0x7F);
    return all;
}

Bytes dtv_block(unsigned service, const Bytes& data) {
    // The size has five bits: more than 31 bytes would spill into the service number. Services
    // from 7 on put 7 there and their number in a second byte.
    if (service < 7) return Bytes{uint8_t(service << 5 | data.size())} + data;
    return Bytes{uint8_t(7 << 5 | data.size()), uint8_t(service)} + data;
}

Bytes dtv_packet(const Bytes& blocks) {
    return whole_pairs(Bytes{uint8_t((blocks.size() / 2 + 1) % 64)} + blocks);
}

Bytes caption_distribution_data(const Bytes& triples) {
    constexpr uint8_t RATE = 0x4F, HAS_CAPTIONS = 0x43, SECTION = 0x72;
    return distribution_data(
        0x9669, Bytes{RATE, HAS_CAPTIONS, 0, 0, SECTION, uint8_t(0xE0 | triples.size() / 3)} + triples);
}

// ---- Teletext

Bytes hamming_8_4(Bytes nibbles) {
    for (uint8_t& n : nibbles) {
        // Checks go to bits 0, 2 and 4, data to bits 1, 3, 5 and 7, and bit 6 makes the count of
        // ones odd: 0 becomes 0x15, 1 becomes 0x02. The upper half of n is ignored, so callers
        // need not mask it.
        const unsigned checks = (odd(n & 0xD) | odd(n & 0xB) << 2 | odd(n & 0x7) << 4) ^ 0x15;
        n = uint8_t(checks | (n & 1) << 1 | (n & 2) << 2 | (n & 4) << 3 | (n & 8) << 4);
        n |= !odd(n) << 6;
    }
    return nibbles;
}

Bytes teletext_packet(unsigned magazine, unsigned row, const Bytes& rest) {
    Bytes packet = hamming_8_4({uint8_t(magazine % 8 | row << 3), uint8_t(row >> 1)}) + rest;
    packet.resize(42, ' ');
    return packet;
}

Bytes teletext_header(unsigned page, unsigned c, unsigned subcode) {
    const unsigned nibbles[] = {page,         page >> 4,
                                subcode,      (subcode >> 4 & 7) | (c >> 4 & 1) << 3,
                                subcode >> 8, (subcode >> 12 & 3) | (c >> 5 & 3) << 2,
                                c >> 7,       c >> 11};
    return teletext_packet(page >> 8, 0, hamming_8_4({std::begin(nibbles), std::end(nibbles)}));
}

Bytes teletext_row(unsigned page, unsigned row, const std::string& text) {
    return teletext_packet(page >> 8, row, with_parity(bytes_of(text)));
}

Bytes subtitling_distribution_data(const Bytes& packets) {
    constexpr uint8_t TELETEXT = 2, FIRST_LINE = 0x80 | 17;
    Bytes body = {TELETEXT, 0, 0, 0, 0, 0};
    for (unsigned n = 0; n < packets.size() / 42; ++n) {
        const auto packet = packets.begin() + 42 * n;
        // Five bytes after the first hold the packets' lines; a sixth packet would write over the
        // first one's bytes.
        body[1 + n] = uint8_t(FIRST_LINE + n);
        body = std::move(body) + Bytes{0x55, 0x55, 0x27} + Bytes(packet, packet + 42);
    }
    return distribution_data(0x5115, body);
}

// ---- Time and aspect

uint64_t time_code(unsigned hours, unsigned minutes, unsigned seconds, unsigned frames, uint32_t user_bits) {
    uint64_t bits = 0;
    for (const unsigned number : {hours, minutes, seconds, frames}) {
        const unsigned user = (user_bits = std::rotl(user_bits, 8)) & 0xFF;
        // Each number fills 16 bits: from the lowest up, units, user nibble, tens, user nibble.
        // Hours end up highest, with the first byte of the user bits; 59 without user bits is
        // 0x0509.
        bits = bits << 16 | (user >> 4) << 12 | number / 10 << 8 | (user & 15) << 4 | number % 10;
    }
    return bits;
}

Bytes time_code_data(uint64_t bits, TimeCodeKind kind) {
    Bytes data(16);
    // One nibble a byte, lowest first, in the upper half; bit 3 of the first eight bytes carries
    // the kind.
    for (unsigned n = 0; n < 16; ++n) data[n] = uint8_t(bits >> 4 * n << 4);
    for (unsigned n = 0; n < 8; ++n) data[n] |= (kind >> n & 1) << 3;
    return data;
}

Bytes afd_data(unsigned code, bool wide_frame) {
    return {uint8_t(code << 3 | wide_frame << 2), 0, 0, 0, 0, 0, 0, 0};
}

}  // namespace board
