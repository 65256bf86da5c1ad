/*
 * Moves data between memory and the FPGAs through the DMA controller in two ways. The block calls
 * end in move_block, which turns a bank and an offset into an address in that FPGA's window, moves
 * the bytes on the channel for that kind of transfer and waits for the end. Displays go another
 * way: descriptors are written into a list kept for each output, and dma0_start hands the list
 * over without waiting. sent_last remembers that list, so that the next change to it waits first.
 * dma_init must come before either, because it fills the windows that both use.
 */
#include "sw/tav_dma.h"

#include <assert.h>

#include "bsp/dma.h"
#include "lib/output/output_calls.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/trace.h"
#include "sw/cardinfo.h"
#include "sw/fpga_windows.h"
#include "zyk/kprintf.h"

namespace mv {

// The job of each channel; the trace marks a transfer by its channel + 1.
enum : u32 { DISPLAYS = 0, REGISTER_WRITES = 1, REGISTER_READS = 2, MEMORY_READS = 3, TRACE = 2 };

// What the controller calls the FPGAs' windows; 0: there is none.
static struct { mm_paddr_t memory, registers; } windows[MAX_FPGAS];

void dma_init(const int (&priorities)[DMA_CHANNELS]) {
    // Banks that the card lacks keep windows of 0, which move_block answers with false.
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank)
        windows[bank] = {FPGA::get_page_local(bank, 0), FPGA::get_reg_local(bank)};
    for (u32 channel = 0; channel < DMA_CHANNELS; ++channel) dma_channel_init(channel, priorities[channel]);
}

// ---- Blocks

static bool move_block(u32 channel, const void* buffer, u32 bank, u64 offset, u32 byte_count) {
    assert(byte_count > 0);
    assert(bank < MAX_FPGAS);
    const mm_paddr_t window = channel == MEMORY_READS ? windows[bank].memory : windows[bank].registers;
    if (!window) return false;
    const mm_paddr_t here = to_address(buffer), there = window + offset;
    // Dirty cache lines of the buffer must reach memory before the controller works there: a write
    // could otherwise send old bytes, and during a read a late write-back could cover what has
    // arrived.
    sync();
    cache_flush(buffer, byte_count);
    sync();

    trace_begin(TRACE, channel + 1);
    const dma_guard guard(channel);
    if (channel == REGISTER_WRITES)
        dma_direct(channel, here, there, byte_count);
    else
        dma_direct(channel, there, here, byte_count);
    return dma_wait(channel);
}

// Registers are 8 bytes wide, so index 0x100 lies at byte offset 0x800.
bool dma0_reg_read(void* destination, hw_reg first, u32 byte_count) {
    return move_block(REGISTER_READS, destination, first.bank, u64(first.index) * 8, byte_count);
}
bool dma0_reg_write(hw_reg first, const void* source, u32 byte_count) {
    return move_block(REGISTER_WRITES, source, first.bank, u64(first.index) * 8, byte_count);
}
bool dma0_read(void* destination, u32 offset, u32 byte_count, u32 bank) {
    return move_block(MEMORY_READS, destination, bank, offset, byte_count);
}

void* dma_align(void* address, u32 step, u32 alignment) {
    auto* at = static_cast<u8*>(address);
    // The count bounds the loop: with step 8 and alignment 32 it moves at most four times, and an
    // address ending in 0x08 needs three to reach 0x20. A step of 0 returns the address as it
    // came.
    for (u32 steps = step ? alignment / step : 0; steps && to_address(at) % alignment; --steps) at += step;
    return at;
}

// ---- Displays

struct display_list {
    alignas(32) u8 descriptors[MAX_DMA_DESCS_PER_OUTPUT][32];  // of big-endian words
    u32 added;                                                 // since the last start
};
static display_list lists[MAX_VID_OUTPUTS];
static const display_list* sent_last;

static display_list& list_of(u32 output_num) {
    assert(output_num < MAX_VID_OUTPUTS);
    return lists[output_num];
}

// A list must not change while the controller reads it.
static display_list& list_to_change(u32 output_num) {
    display_list& list = list_of(output_num);
    if (&list == sent_last) {
        dma_wait(DISPLAYS);
        sent_last = nullptr;
    }
    return list;
}

// In the FPGA's memory each display has 64 MB, in which lines are 16 KB apart; x counts units of 64 bytes.
static mm_paddr_t display_address(u32 output_num, u32 line, u32 x) {
    const u32 display = 0x48000000 + (hw_out_idx_from_out(output_num) << 26);
    return windows[hw_out_to_bank(output_num)].memory | display | line << 14 | x << 6;
}

// Descriptors are aligned to 32 bytes, which leaves the low bit of a link free for END_OF_LIST.
static void link(u8* descriptor, u32 next) {
    store_be32(descriptor + 16, 0);
    store_be32(descriptor + 20, next);
}

void dma0_add_desc(u32 desc_num, u32 output_num, const void* source, u32 line, u32 x, u32 byte_count) {
    display_list& list = list_to_change(output_num);
    assert(desc_num < MAX_DMA_DESCS_PER_OUTPUT);
    u8* const descriptor = list.descriptors[desc_num];
    const mm_paddr_t from = to_address(source), to = display_address(output_num, line, x);
    store_be32(descriptor, dma_attributes(from));
    store_be32(descriptor + 4, u32(from));
    store_be32(descriptor + 8, dma_attributes(to));
    store_be32(descriptor + 12, u32(to));
    // Points at the next descriptor for now, from the last slot back to 0. Writing a descriptor
    // again thus removes its end mark, so dma0_last_desc must come after it.
    link(descriptor, to_address(list.descriptors[(desc_num + 1) % MAX_DMA_DESCS_PER_OUTPUT]));
    store_be32(descriptor + 24, byte_count);
    ++list.added;
}

void dma0_last_desc(u32 desc_num, u32 output_num) {
    constexpr u32 END_OF_LIST = 1;
    display_list& list = list_to_change(output_num);
    if (desc_num >= MAX_DMA_DESCS_PER_OUTPUT) kprintf("desc %d out %d\n", desc_num, output_num);
    assert(desc_num < MAX_DMA_DESCS_PER_OUTPUT);
    link(list.descriptors[desc_num], END_OF_LIST);
}

// The length is rounded up to 16 bytes, 1930 to 1936 for example, so the source must be readable
// that far. A height of 0 leaves the list as it is.
void dma0_desc_gen(const void* source, u32 bytes_per_line, u32 height, u32 output_num) {
    assert(height < MAX_DMA_DESCS_PER_OUTPUT);
    if (!height) return;
    for (u32 line = 0; line < height; ++line)
        dma0_add_desc(line, output_num, source, line, 0, round_up(bytes_per_line, 16));
    dma0_last_desc(height - 1, output_num);
}

void dma0_start(u32 output_num) {
    display_list& list = list_of(output_num);
    if (!list.added) return;
    constexpr u32 ALWAYS_BY_FPGA_1 = 7;  // a product
    trace_name(TRACE, "DMA");
    trace_begin(TRACE, DISPLAYS + 1);
    const dma_guard guard(DISPLAYS);
    dma_chain_start(DISPLAYS, to_address(list.descriptors),
                    cardinfo_board_id() == ALWAYS_BY_FPGA_1 ? 1 : hw_out_to_bank(output_num));
    list.added = 0;
    sent_last = &list;
}

bool any_output_interlaced() {
    for (u32 output = 0; output < cardinfo_num_video_outputs(); ++output)
        if (display_output_is_interlaced(output)) return true;
    return false;
}

}  // namespace mv
