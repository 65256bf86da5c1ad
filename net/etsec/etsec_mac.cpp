// A port's MAC: its start and stop, and the frames in its two rings.
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "net/etsec/etsec_private.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

using namespace etsec;

void etsec::enable_events(etsec_softc* port, u32 events, bool on) {
    const critical_section guard;
    port->interrupt_mask = on ? port->interrupt_mask | events : port->interrupt_mask & ~events;
    write(port, IMASK, port->interrupt_mask);
}

// ---- Rings

enum : u32 { BD_STATUS = 0, BD_LENGTH = 2, BD_ADDRESS = 4 };
enum : u16 {
    BD_OWNED = 0x8000,  // by the controller: ready to be sent, or empty
    BD_PAD = 0x4000,
    BD_WRAP = 0x2000,
    BD_INTERRUPT = 0x1000,
    BD_LAST = 0x0800,
    BD_ADD_CRC = 0x0400,
    BD_RX_ERRORS = 0x003F,
};

template <u32 N>
static void clear(etsec_ring<N>* ring) {
    for (u32 i = 0; i < N; ++i) {
        store_be16(ring->descriptors[i] + BD_STATUS, i == N - 1 ? BD_WRAP : 0);
        store_be16(ring->descriptors[i] + BD_LENGTH, 0);
        store_be32(ring->descriptors[i] + BD_ADDRESS, ALL_BITS);
    }
}

template <u32 N>
static void give(etsec_ring<N>* ring, mbuf* m, u16 status) {
    u8* const descriptor = ring->descriptors[ring->put % N];
    ring->buffers[ring->put++ % N] = m;
    store_be16(descriptor + BD_LENGTH, u16(m->m_len));
    store_be32(descriptor + BD_ADDRESS, to_address(m->m_data));
    eieio();
    store_be16(descriptor + BD_STATUS, (load_be16(descriptor + BD_STATUS) & BD_WRAP) | status | BD_OWNED);
}

// The oldest descriptor, once the controller has finished with it.
template <u32 N>
static const u8* finished(const etsec_ring<N>* ring) {
    const u8* const descriptor = ring->descriptors[ring->done % N];
    return ring->done != ring->put && !(load_be16(descriptor + BD_STATUS) & BD_OWNED) ? descriptor : nullptr;
}

template <u32 N>
static mbuf* take(etsec_ring<N>* ring) {
    return ring->buffers[ring->done++ % N];
}

template <u32 N>
static void free_all(etsec_ring<N>* ring) {
    const mutex_guard guard(&ring->lock);
    while (ring->done != ring->put) m_freem(take(ring));
    ring->done = ring->put = 0;
}

// ---- Sending

void etsec_start(ether_softc* ether) {
    etsec_softc* const port = static_cast<etsec_softc*>(ether);
    const mutex_guard guard(&port->tx.lock);
    while (!port->link_up || port->tx.put - port->tx.done < port->tx.SIZE) {
        mbuf* const m = ether_tx_dequeue(port);
        if (!m) return;
        port->link_up ? give(&port->tx, m, BD_PAD | BD_INTERRUPT | BD_LAST | BD_ADD_CRC) : m_freem(m);
    }
}

void etsec::tx_interrupt(void* argument) {
    etsec_softc* const port = static_cast<etsec_softc*>(argument);
    write(port, IEVENT, TX_EVENTS);
    {
        const mutex_guard guard(&port->tx.lock);
        while (finished(&port->tx)) m_freem(take(&port->tx));
    }
    etsec_start(port);
}

// ---- Receiving

// All rings together take no more than their share of the pool, and never the last buffers: those are for
// sending.
constexpr u32 RINGS_SHARE = MBUF_COUNT * 3 / 4, LEFT_FOR_SENDING = 16;

static void refill(etsec_softc* port) {
    constexpr u32 QHLT = 0x00800000;
    const u32 wanted = min(port->rx.SIZE, RINGS_SHARE / port_count());
    while (port->rx.put - port->rx.done < wanted) {
        mbuf* const m = m_get(LEFT_FOR_SENDING);
        if (!m) {
            kprintf("etsec@%p rx out of mbufs\n", port);
            break;
        }
        give(&port->rx, m, BD_INTERRUPT);
    }
    if (read(port, RSTAT) & QHLT) {
        kprintf("etsec@%p restart rx (%u, %u)\n", port, port->rx.done, port->rx.put);
        write(port, RSTAT, QHLT);
    }
}

void etsec::refill_if_up(etsec_softc* port) {
    const mutex_guard guard(&port->rx.lock);
    if (port->link_up) refill(port);
}

// Hands up what has come, until the port's queue wants a pause.
static void take_frames(etsec_softc* port) {
    constexpr u32 BATCH = 8, CRC_SIZE = 4;
    for (u32 count = 1; !port->rx_paused; ++count) {
        const u8* const descriptor = finished(&port->rx);
        if (!descriptor) return;
        mbuf* const m = take(&port->rx);
        m->m_len = s32(load_be16(descriptor + BD_LENGTH) - CRC_SIZE);
        load_be16(descriptor + BD_STATUS) & BD_RX_ERRORS ? m_freem(m) : ether_rx_enqueue(port, m);
        if (count % BATCH == 0) refill(port);
    }
}

void etsec::rx_interrupt(void* argument) {
    etsec_softc* const port = static_cast<etsec_softc*>(argument);
    const mutex_guard guard(&port->rx.lock);
    if (!port->link_up) return write(port, IEVENT, RX_EVENTS);
    take_frames(port);
    // Through a pause the event stays raised, so that its end fetches the frames that are still in the ring.
    if (!port->rx_paused) write(port, IEVENT, RX_EVENTS);
    take_frames(port);
    refill(port);
}

void etsec_rx_pause(ether_softc* ether, bool pause) {
    etsec_softc* const port = static_cast<etsec_softc*>(ether);
    const critical_section guard;
    if (!port->link_up) return;
    port->rx_paused = pause;
    enable_events(port, RX_EVENTS, !pause);
}

// ---- Start and stop

enum : u32 { SOFT_RESET = 0x80000000, RX_ENABLE = 4, TX_ENABLE = 1 };  // MACCFG1
enum : u32 { SNOOP = 0xC0, GRACEFUL_STOP = 0x18 };                     // DMACTRL; the first in ATTR too

void etsec::mac_reset(etsec_softc* port) {
    write(port, MACCFG1, SOFT_RESET);
    delay_iterations(100);
    write(port, MACCFG1, 0);
}

static void set_ring_base(const etsec_softc* port, u32 base0, const void* descriptors) {
    constexpr u32 QUEUES = 8;
    for (u32 queue = 0; queue < QUEUES; ++queue)
        write(port, base0 + 8 * queue, queue ? 0 : to_address(descriptors));
}

void etsec::mac_start(etsec_softc* port, u32 speed) {
    constexpr u32 BYTE_MODE = 0x7205, NIBBLE_MODE = 0x7105;  // full duplex, with padding and CRC
    constexpr u32 RGMII_1000 = 0x1050, RGMII_100 = 0x1048;
    constexpr u32 RX_BUFFER_SIZE = 1984, TX_QUEUE_0 = 0x8000, RX_QUEUE_0 = 0x80;
    static_assert(RX_BUFFER_SIZE <= MBUF_DATA_SIZE);
    const mutex_guard tx_guard(&port->tx.lock), rx_guard(&port->rx.lock);
    clear(&port->tx);
    clear(&port->rx);
    write(port, MACCFG2, speed < 1000 ? NIBBLE_MODE : BYTE_MODE);
    write(port, ECNTRL, speed < 1000 ? RGMII_100 : RGMII_1000);
    write(port, MACSTNADDR2, u32(load_le16(port->hwaddr)) << 16);
    write(port, MACSTNADDR1, load_le32(port->hwaddr + 2));
    for (const u32 reg : {EDIS, TCTRL, RCTRL}) write(port, reg, 0);
    write(port, MRBLR, RX_BUFFER_SIZE);
    write(port, DMACTRL, SNOOP);
    write(port, ATTR, SNOOP);
    set_ring_base(port, TBASE0, port->tx.descriptors);
    set_ring_base(port, RBASE0, port->rx.descriptors);
    refill(port);
    write(port, TSTAT, ALL_BITS);
    write(port, RSTAT, ALL_BITS);
    write(port, TQUEUE, TX_QUEUE_0);
    write(port, RQUEUE, RX_QUEUE_0);
    write(port, MACCFG1, TX_ENABLE | RX_ENABLE);
    port->rx_paused = false;  // a pause can't end while the link is down
    port->link_up = true;
    enable_events(port, TX_EVENTS | RX_EVENTS, true);
}

void etsec::mac_begin_stop(etsec_softc* port) {
    port->link_up = false;
    write(port, DMACTRL, SNOOP | GRACEFUL_STOP);
    enable_events(port, STOP_EVENTS, true);
}

void etsec::mac_end_stop(etsec_softc* port) {
    mac_reset(port);
    enable_events(port, STOP_EVENTS | TX_EVENTS | RX_EVENTS, false);
    free_all(&port->tx);
    free_all(&port->rx);
    etsec_start(port);  // frees what has waited for a descriptor
}

}  // namespace mv
