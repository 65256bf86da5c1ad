#include "board/cpld.h"

namespace board {

Device& cpld() {
    static uint8_t bytes[0x8000];
    static auto* chip = [] {
        auto* words = new PlainRegisters(bytes, sizeof bytes);
        words->write(4 * 7, 4, 0xA);  // by which the firmware knows it
        return words;
    }();
    return *chip;
}

}  // namespace board
