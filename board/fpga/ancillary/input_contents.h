// The registers in which a receiver shows what it has found in a field: ancillary data, coded sound and
// macroblocks.
//
//     0x14          bit 0: the pair written to 0x1c has Dolby E
//     0x16, 0x17    the bursts on the two pairs of the group written to 0x1d; the type in bits 0 to 4
//     0x18, 0x19    counts whose edge ratios are 100 in 1000, or 900 when the picture is blocky
//     0x1b          the teletext queue of an SD signal, a byte with each read; bit 16: it is empty
//     0x1c          bit 0 with time code, bit 1 with captions
//     0x1d          SD: line 21's pair, the first byte in bits 8 to 15; bit 16: there is one; bit 17: field 2
//     0x1e to 0x20  SD: the 64 bits of time code, 24 a register, the first lowest
//     0x21          SD: the video index
//     0x2d          how many bytes are filled of what follows
//     0x2e on       the packets that match a filter slot, six words of ST 291 a register, the first lowest
//     0x22e on      Dolby E's configuration, 8 peaks and 8 RMS values as 960 + dB / 0.094
//
// The bank's register 263 + channel is 2^30 * 10^(RMS / 10) of the input written to its 117.
#pragma once
#include <optional>

#include "board/fpga/rule_registers.h"

namespace board {

constexpr uint32_t FIRST_INPUT_REGISTER = 0x10000, INPUT_REGISTERS = 0x400;  // of a bank; of each input

// Before the field's interrupt. Without a field, the receiver is not locked and finds nothing.
void show_input_contents(RuleRegisters& bank, unsigned local, std::optional<uint64_t> field);

}  // namespace board
