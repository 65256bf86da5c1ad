/*
 * Tests a memory that is reached only through address and data registers. The whole-span tests set
 * both addresses to 0 and then stream words in order, so the device must step its own address
 * after each access. They reach the hardware through virtual functions, which the bank class turns
 * into register accesses and bounded polls. If a busy bit does not clear, the object falls silent:
 * later waits end at once and reads give all ones, so a test still ends.
 */
#include "sw/factory/memtest_fpga.h"

#include <assert.h>

#include <bit>

#include "lib/util/quotient.h"
#include "sw/fpga_reg_if.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The tests

MemTestFPGA::MemTestFPGA(u32 unit, u32 span_k, u32 min_step)
    : _unit(unit), _span_k(span_k), _min_step(min_step) {
    // words() divides by the unit, and a span of 0 would leave the whole-span tests no word to
    // find wrong.
    if (!unit || !span_k) assert(0);
}

u32 MemTestFPGA::log2(u32 v) { return std::bit_width(v | 1) - 1; }

u64 MemTestFPGA::words(u64 divisor) const { return quotient<u64>(u64(_span_k) * 1024, _unit * divisor); }

void MemTestFPGA::writeWord(u64 address, u64 value) {
    setWriteAddress(address);
    writeData(value);
    delay();
}

void MemTestFPGA::rewind() {
    delay();
    setWriteAddress(0);
    setReadAddress(0);
}

u64 MemTestFPGA::addressWalkTest() {
    // `high` is the log2 of the number of words: 0x200000 KiB in units of 8 bytes give 18 + 10 =
    // 28, so the walk ends with address bit 27.
    const u32 low = log2(_min_step), high = log2(_span_k / _unit) + 10;
    for (u32 bit = low; bit < high; ++bit) writeWord(u64(1) << bit, u64(1) << bit);
    writeWord(0, 0);  // a line that is stuck, high or low, makes its word the same as this one
    setWriteAddress(u64(1) << low);
    for (u32 bit = low; bit < high; ++bit) {
        u64 word;
        setReadAddress(u64(1) << bit);
        readData(word);
        delay();
        if (word != u64(1) << bit) return bit + 1;
    }
    return 0;
}

std::optional<u64> MemTestFPGA::ownAddressTest(u64 divisor) {
    const u64 count = words(divisor);
    setWriteAddress(0);
    for (u64 i = 0; i < count; ++i) writeData(i);
    rewind();
    for (u64 i = 0; i < count; ++i) {
        u64 word;
        readData(word);
        if (word != i) return i;
    }
    return {};
}

std::optional<u64> MemTestFPGA::movingInversionTest(u64 pattern, u64& got, u64& expected, u64 divisor) {
    const u64 count = words(divisor);
    setWriteAddress(0);
    for (u64 i = 0; i < count; ++i) writeData(pattern);
    // The first round checks the pattern and writes its inverse behind the read, the second checks
    // the inverse. Both addresses start at 0, so the write replaces the word just read.
    for (const u64 wanted : {pattern, ~pattern}) {
        rewind();
        for (u64 i = 0; i < count; ++i) {
            u64 word;
            readData(word);
            if (word != wanted) {
                got = word;
                expected = wanted;
                return i;
            }
            if (wanted == pattern) writeData(~pattern);
        }
    }
    return {};
}

// ---- A bank's memories. Registers and bits are those of interface 0; the others' follow.

enum : u32 { STATUS = 3, READ_DATA = 7, WRITE_ADDRESS = 8, READ_ADDRESS = 12, WRITE_DATA = 16 };
enum : u32 { WRITE_ADDRESS_BUSY = 0, READ_ADDRESS_BUSY = 8, NO_DATA_YET = 12 };

void MemTestFPGABank::waitWhile(u32 first_busy_bit) {
    constexpr u32 POLLS = 10'000;
    if (_silent) return;
    for (u32 poll = 0; poll < POLLS; ++poll) {
        // Each interface has its own bit: for interface 2, READ_ADDRESS_BUSY is bit 8 + 2 = 10.
        if (!(fpga_read({_bank, STATUS}) >> (first_busy_bit + _interface) & 1)) return;
        cpu_relax();
    }
    _silent = true;
    kprintf("ERROR!\nInterface %lu stays busy!\n", _interface + 1);
}

void MemTestFPGABank::setWriteAddress(u64 address) {
    fpga_write({_bank, WRITE_ADDRESS + _interface}, address);
    waitWhile(WRITE_ADDRESS_BUSY);
}

void MemTestFPGABank::writeData(u64 value) { fpga_write({_bank, WRITE_DATA + _interface}, value); }

void MemTestFPGABank::setReadAddress(u64 address) {
    fpga_write({_bank, READ_ADDRESS + _interface}, address);
    waitWhile(READ_ADDRESS_BUSY);
    _read_pending = true;
}

void MemTestFPGABank::readData(u64& value) {
    // Only the first read after a new address waits. That wait may itself turn the object silent,
    // so `_silent` is looked at afterwards.
    if (_read_pending) waitWhile(NO_DATA_YET);
    _read_pending = false;
    value = _silent ? ~u64(0) : fpga_read({_bank, READ_DATA + _interface});
}

void MemTestFPGABank::delay() { sleep_us(1); }

}  // namespace mv
