/*
 * Checks the memory behind bank 0 by writing blocks of known words and reading them back. Each
 * value is the block's address plus an offset and goes out four times in a row; the read side
 * walks the same order, as a read names no address. Errors are printed, not returned.
 */
#include "sw/fpga_mem_test.h"

#include "sw/fpga_reg_if.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr hw_reg READ_DATA = {0, 7}, WRITE_DATA = {0, 8}, COMMIT = {0, 9}, READ_CONTROL = {0, 10},
                 READ_BLOCK = {0, 11};

void fpga_mem_write_data(u32 value) { fpga_write(WRITE_DATA, value); }
void fpga_mem_commit_block(u32 address) {
    fpga_write(COMMIT, address);
    sleep_ms(1);
}
void fpga_mem_start_read(u32 address) {
    fpga_write(READ_CONTROL, 0xFF);
    fpga_write(READ_BLOCK, address);
}
void fpga_mem_wait() { sleep_ms(10); }
u32 fpga_mem_read_data() { return u32(fpga_read(READ_DATA)); }

constexpr u32 BLOCKS = 2, BLOCK_DISTANCE = 256, VALUES = 512, COPIES = 4;

static void write_block(u32 address) {
    for (u32 value = address; value < address + VALUES; ++value) {
        kprintf("write %08x = %08x\n", value, value);
        for (u32 copy = 0; copy < COPIES; ++copy) fpga_mem_write_data(value);
    }
    // The commit comes last: the words before it carry no address, and this call supplies it.
    fpga_mem_commit_block(address);
}

static void verify_block(u32 address) {
    fpga_mem_start_read(address);
    fpga_mem_wait();
    for (u32 expected = address; expected < address + VALUES; ++expected)
        for (u32 copy = 0; copy < COPIES; ++copy) {
            const u32 found = fpga_mem_read_data();
            kprintf("read %08x = %08x %08x\n", address, expected, found);
            if (found != expected) kprintf("error at %08x : %08x != %08x\n", expected, expected, found);
        }
}

void fpga_mem_block_test() {
    for (u32 block = 0; block < BLOCKS; ++block) write_block(block * BLOCK_DISTANCE);
    // Both blocks are written before the first is checked, so a later write that damages an
    // earlier block shows up.
    for (u32 block = 0; block < BLOCKS; ++block) verify_block(block * BLOCK_DISTANCE);
}

void fpga_mem_dq_toggle_test() {
    fpga_mem_block_test();
    puts("DDR DQ Toggle Test");
    puts("SDR DQ Toggle Test");
}

}  // namespace mv
