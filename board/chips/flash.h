// The boot flash: a pair of 16-bit chips side by side. What the firmware reads in place is always the array;
// through the door it gives commands to both chips at once and sees their answers.
#pragma once
#include <functional>

#include "board/processor/device.h"

namespace board {

Device& flash();
uint8_t* flash_bytes();

struct FlashChips {
    uint16_t maker, device;
    uint32_t bytes;                          // of the pair, as all sizes here
    uint32_t small_block, small_end, block;  // blocks are smaller up to `small_end`
    uint32_t buffer = 0;                     // 0: none
    bool swapped = false;                    // the byte lanes of each chip
};
constexpr FlashChips P30_128M{0x89, 0x8961, 0x08000000, 0x10000, 0x40000, 0x40000, 128};
constexpr FlashChips P30_16M{0x89, 0x8820, 0x01000000, 0x10000, 0x40000, 0x40000, 128};
constexpr FlashChips C3_16M{0x89, 0x88CD, 0x01000000, 0x4000, 0x20000, 0x20000};
void flash_fit(const FlashChips& chips);  // P30_128M is fitted from the start

// Asked before each erase or program step changes the array; it answers with the error bits of both chips
// that the step ends with, 0 when it succeeds. It may copy the array, or cut the power with card_end.
enum class FlashStep { ERASE, PROGRAM };
enum : uint32_t {
    FLASH_LOCKED = 0x00020002,
    FLASH_PROGRAM_FAILED = 0x00100010,
    FLASH_ERASE_FAILED = 0x00200020,
    FLASH_STUCK = 0xFFFFFFFF,  // the chips stay busy for good
};
void flash_on_step(std::function<uint32_t(FlashStep step, uint32_t offset)> hook);

}  // namespace board
