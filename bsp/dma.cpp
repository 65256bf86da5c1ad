/*
 * Runs transfers on the processor's DMA channels, one at a time on each. After dma_channel_init, a
 * caller takes the channel's lock and starts a transfer, which first procures the channel's free
 * object. The interrupt handler transfer_ended records the events and signals that object, and
 * dma_wait procures it in turn to learn the outcome.
 */
#include "bsp/dma.h"

#include <assert.h>

#include "bsp/spartan.h"
#include "lib/util/trace.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"
#include "zyk/procure.h"

namespace mv {

constexpr u32 CONTROLLER = 0xE0021100, CHANNEL_BYTES = 0x80, FIRST_INTERRUPT = 24;
enum : u32 {  // registers of a channel
    MODE = 0x00,
    STATUS = 0x04,
    LINK_HIGH = 0x08,
    LINK = 0x0C,
    SOURCE_HIGH = 0x10,
    SOURCE = 0x14,
    DESTINATION_HIGH = 0x18,
    DESTINATION = 0x1C,
    BYTE_COUNT = 0x20,
};
enum : u32 { START_WITH_DESTINATION = 0x644, START_BY_FPGA = 0x08240140 };          // mode
enum : u32 { TRANSFER_ERROR = 0x80, PROGRAMMING_ERROR = 0x10, ALL_EVENTS = 0x9B };  // status
constexpr u32 SPARTAN_CHAIN_START = 14;

struct dma_channel {
    procure_object free;  // signalled by the end of a transfer
    kmutex_t mutex;
    u32 last_events;
};
static dma_channel channels[DMA_CHANNELS];

static dma_channel& state_of(u32 channel) {
    assert(channel < DMA_CHANNELS);
    return channels[channel];
}

static u32 read(u32 channel, u32 reg) { return io_read32(CONTROLLER + CHANNEL_BYTES * channel + reg); }
static void write(u32 channel, u32 reg, u32 value) {
    io_write32(CONTROLLER + CHANNEL_BYTES * channel + reg, value);
}

static void transfer_ended(void* state) {
    auto* const c = static_cast<dma_channel*>(state);
    // The position in the array is the channel number, so the state pointer is all that the
    // handler needs.
    const u32 channel = u32(c - channels);
    const u32 events = read(channel, STATUS), mode = read(channel, MODE);
    // Writing back just the events that were read acknowledges these and leaves one that arrives
    // in between pending.
    write(channel, STATUS, events);
    if (events & TRANSFER_ERROR)
        kprintf("DMA Transfer error! Chan %u SR: 0x%08x MR: 0x%08x\n", channel, events, mode);
    if (events & PROGRAMMING_ERROR)
        kprintf("DMA Programming error! Chan %u SR: 0x%08x MR: 0x%08x\n", channel, events, mode);
    // Stored before the signal, so that whoever wakes in dma_wait sees the events of this
    // transfer.
    c->last_events = events;
    trace_end(2, channel + 1);
    procure_signal_one(&c->free);
}

void dma_channel_init(u32 channel, int priority) {
    dma_channel& c = state_of(channel);
    // The count of 1 makes the channel free at first. Both objects are ready before the interrupt
    // that uses the state is enabled; channel 2 has interrupt 26.
    procure_object_init(&c.free, 1);
    mutex_init(&c.mutex);
    intr_enable(intr_establish(int(FIRST_INTERRUPT + channel), priority, transfer_ended, &c));
}

void dma_lock(u32 channel) { mutex_lock(&state_of(channel).mutex); }
void dma_unlock(u32 channel) { mutex_unlock(&state_of(channel).mutex); }

void dma_direct(u32 channel, mm_paddr_t source, mm_paddr_t destination, u32 byte_count, dma_mode mode) {
    assert_held(&state_of(channel).mutex);
    procure_one(&state_of(channel).free, "procure");
    write(channel, STATUS, ALL_EVENTS);
    write(channel, SOURCE_HIGH, dma_attributes(source));
    write(channel, DESTINATION_HIGH, dma_attributes(destination));
    write(channel, BYTE_COUNT, byte_count);
    write(channel, MODE, u32(mode) | START_WITH_DESTINATION);
    write(channel, SOURCE, u32(source));
    // In this mode the write of the destination starts the transfer, so everything else has to be
    // set before it.
    write(channel, DESTINATION, u32(destination));
}

void dma_chain_start(u32 channel, mm_paddr_t first_descriptor, u32 fpga) {
    assert_held(&state_of(channel).mutex);
    procure_one(&state_of(channel).free, "procure");
    sync();  // the descriptors are in memory before the controller fetches them
    write(channel, LINK_HIGH, u32(first_descriptor >> 32) & 0xF);
    // Descriptors lie on 32-byte boundaries; the low five bits are dropped. 0x3'00001040 is split
    // into 3 and 0x00001040.
    write(channel, LINK, u32(first_descriptor) & ~31u);
    write(channel, BYTE_COUNT, 0);
    write(channel, MODE, START_BY_FPGA);
    // The channel is armed before the FPGA is told to start it. FPGA 0 is written as 1, FPGA 1 as
    // 3.
    spartan_write(SPARTAN_CHAIN_START, 1 + 2 * fpga);
}

// Keep the channel locked from the start of a transfer until this returns, or the result may be
// that of another's transfer. With nothing running it returns at once with the last outcome, which
// is true before the first transfer.
bool dma_wait(u32 channel) {
    dma_channel& c = state_of(channel);
    procure_one(&c.free, "procure");
    const bool done = !(c.last_events & (TRANSFER_ERROR | PROGRAMMING_ERROR));
    procure_signal_one(&c.free);
    return done;
}

// Reads the register itself, where events are gone once transfer_ended has acknowledged them;
// dma_wait uses the recorded ones.
u32 dma_status(u32 channel) {
    assert(channel < DMA_CHANNELS);
    return read(channel, STATUS);
}

void dmastart() { panic("dma_mpc864x dmastart called"); }
void dmawait() { panic("dma_mpc864x dmawait called"); }

}  // namespace mv
