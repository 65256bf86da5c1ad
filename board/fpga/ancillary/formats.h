// Data beside the picture as its senders write it, for the card's own signals and for tests.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

namespace board {

using Bytes = std::vector<uint8_t>;
Bytes operator+(Bytes a, const Bytes& b);
Bytes bytes_of(const std::string& text);
Bytes with_parity(Bytes bytes);  // odd, in bit 7

// ---- ST 291: DID, SDID, count, data and checksum, as words of 10 bits
using AncPacket = std::vector<uint16_t>;
AncPacket anc_packet(uint8_t did, uint8_t sdid, const Bytes& data);

// ---- Captions. Line 21's bytes are without parity and make whole pairs.
Bytes line21_text(const std::string& text);
Bytes line21_control(uint8_t first, uint8_t second);  // twice
Bytes xds_packet(uint8_t start_code, uint8_t type, const Bytes& data);
Bytes dtv_block(unsigned service, const Bytes& data);
Bytes dtv_packet(const Bytes& blocks);
Bytes caption_distribution_data(const Bytes& triples);  // ST 334-2

// ---- Teletext, in packets of 42 bytes. A page is 0x100 to 0x8FF.
enum : unsigned { TELETEXT_ERASE = 1 << 4, TELETEXT_SUBTITLE = 1 << 6, TELETEXT_SERIAL = 1 << 11 };  // C4 ...
Bytes hamming_8_4(Bytes nibbles);
Bytes teletext_packet(unsigned magazine, unsigned row, const Bytes& rest);  // filled up with spaces
Bytes teletext_header(unsigned page, unsigned control_bits = 0, unsigned subcode = 0);
Bytes teletext_row(unsigned page, unsigned row, const std::string& text);
Bytes subtitling_distribution_data(const Bytes& packets);  // OP-47, of five at most

// ---- Time code: the 64 bits of ST 12-1, the first one lowest
uint64_t time_code(unsigned hours, unsigned minutes, unsigned seconds, unsigned frames,
                   uint32_t user_bits = 0);
enum TimeCodeKind : uint8_t { LINEAR_TIME_CODE, VITC_OF_FIELD_1, VITC_OF_FIELD_2 };
Bytes time_code_data(uint64_t bits, TimeCodeKind kind = VITC_OF_FIELD_1);  // ST 12-2

Bytes afd_data(unsigned code, bool wide_frame);  // ST 2016-3

}  // namespace board
