// The channel as a bus: its queue of requests, and the thread that serves it and watches the socket.
#include <assert.h>

#include <cstring>

#include "fs/ata/commands.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"
#include "zyk/memory/atomic.h"
#include "zyk/memory/pmem.h"

namespace mv {

constexpr u32 SEARCH_S = 10;  // how often the thread looks for a device
constexpr u32 WATCH_S = 1;    // and, while idle, after the one it has: one that was swapped in the meantime
                              // would get its predecessor's allocation table

static u32 cdb_extract_2(const u8* cdb, u32 at) { return load_be16(cdb + at); }
static u32 cdb_extract_4(const u8* cdb, u32 at) { return load_be32(cdb + at); }

// ---- Requests

static void answer_capacity(const ata_softc* ch, io_scb* scb) {
    u8 answer[IO_CAPACITY_BYTES];
    u8* at = answer;
    // The first word is the number of the last sector, not the count: 1000 sectors answer 999. The
    // five words take 20 bytes, so the answer's buffer may not be smaller than that.
    for (const u32 word :
         {ch->num_sec - 1, ch->sec_size, u32(ch->cylinders), u32(ch->heads), u32(ch->sectors)}) {
        store_be32(at, word);
        at += 4;
    }
    scb->status = 0;
    scb->actual = 0;
    for (u32 i = 0; i < scb->nvector; ++i) {
        // The answer is spread over the caller's pieces in order. Each takes what it has room for,
        // and once the answer is used up the remaining ones get 0 bytes.
        const u32 bytes = u32(min<u64>(scb->vector[i].length, sizeof answer - scb->actual));
        memcpy(to_pointer(u32(scb->vector[i].address)), answer + scb->actual, bytes);
        scb->actual += bytes;
    }
}

// queue_tail points to the link where the next request belongs: the last request's next, or
// queue_head itself when the queue is empty. That is why the empty queue needs no case of its own.
// The signal follows the linking, so the thread finds the request when it wakes.
static void enqueue(ata_softc* ch, ioxpt_req* req) {
    {
        mutex_guard guard(&ch->queue_lock);
        req->next = nullptr;
        *ch->queue_tail = req;
        ch->queue_tail = &req->next;
    }
    procure_signal_one(&ch->work_event);
}

// There must be a request, since the head is followed without a test. Callers ensure that by first
// taking one signal of work_event, of which enqueue gives one for each request.
static ioxpt_req* dequeue(ata_softc* ch) {
    mutex_guard guard(&ch->queue_lock);
    ioxpt_req* const req = ch->queue_head;
    ch->queue_head = req->next;
    // Without this the tail would still point into the request just removed, and the next enqueue
    // would write there and be lost to the queue.
    if (!ch->queue_head) ch->queue_tail = &ch->queue_head;
    return req;
}

static int ata_channel_start_ioxpt(void* context, ioxpt_req* req) {
    auto* const ch = static_cast<ata_softc*>(context);
    const u8 operation = req->scb->cdb[0];
    // Reads and writes are left to the thread, which alone gives the device commands. The rest is
    // completed here, in the caller's context. The return value is 0 in either case; the outcome
    // is in the request's status.
    if (operation == IO_READ || operation == IO_WRITE) {
        enqueue(ch, req);
        return 0;
    }
    if (operation == IO_READ_CAPACITY) {
        answer_capacity(ch, req->scb);
        req->status = 0;
    } else {
        kprintf("%s: operation 0x%02x unrecognised\n", "ata_channel_start_ioxpt", operation);
        req->status = IOXPT_UNKNOWN_COMMAND;
    }
    ioxpt_complete(req);
    return 0;
}

// ---- The thread

static void enable_device(ata_softc* ch, int on) {
    if (ch->ops->device_enable) ch->ops->device_enable(ch, on);
}

static void look_for_device(ata_softc* ch) {
    if (ch->ops->card_present && !ch->ops->card_present(ch)) return;
    enable_device(ch, 1);
    // A device that cannot be brought up is disabled again, and the thread tries anew after its
    // next wait.
    if (ata_attach_device(ch)) return enable_device(ch, 0);
    kprintf("channel_main: ata%u: device attached\n", ch->unit);
    ioxpt_unit_attached(&ch->bus, 0);
}

static u32 transfer(ata_softc* ch, ioxpt_req* req) {
    io_scb* const scb = req->scb;
    const u8* const cdb = scb->cdb;
    // The sector count is the two bytes at offset 7 of the command, the first sector the four
    // bytes at offset 2, both big-endian.
    const u32 count = cdb_extract_2(cdb, 7), lba = cdb_extract_4(cdb, 2);
    const u32 result =
        cdb[0] == IO_READ ? ata_read_sectors(ch, scb, count, lba) : ata_write_sectors(ch, scb, count, lba);
    scb->status = s32(result);
    scb->actual = count;
    assert_in("int ata_channel_main(void*)", count == cdb_extract_2(cdb, 7));  // the submitter still waits
    req->status = 0;
    // The request may be gone once it is completed, so the result was kept in a local for the
    // caller.
    ioxpt_complete(req);
    return result;
}

static u32 probe(ata_softc* ch) {
    // Where the controller can sense the card, asking it spares the device a command each second;
    // otherwise an identify has to do.
    if (ch->ops->card_present) return ch->ops->card_present(ch) ? 0 : ATA_ERR;
    ata_identity id;
    const u32 result = ata_identify(ch, &id);
    if (result) kprintf("%s: ata%u: identify probe failed 0x%x\n", "ata_channel_main", ch->unit, result);
    return result;
}

// By the time that a transfer has failed somebody may have put another card in.
static bool still_there(ata_softc* ch, u32 result) {
    if (ata_socket_empty(ch)) return false;
    // After a timeout or worse the device has to be attached anew, and it stays if that works.
    // After a lesser error an identify is enough, and only a different device counts as gone: a
    // failed transfer alone does not detach it.
    if (result >= ATA_TIMEOUT) return !ata_attach_device(ch);
    ata_identity id;
    return ata_identify(ch, &id) != ATA_OTHER_DEVICE;
}

static void check_device(ata_softc* ch, u32 result) {
    if (still_there(ch, result)) return;
    kprintf("channel_main: ata%u: device detached\n", ch->unit);
    ioxpt_unit_detached(&ch->bus, 0);
    enable_device(ch, 0);
}

// A signal taken here stands for one queued request, so the dequeue cannot find the queue empty.
// At the time limit no signal is taken and nothing is removed.
static ioxpt_req* next_request(ata_softc* ch, u32 limit_s) {  // null: there was none
    timeout_t limit;
    timeout_in_s(&limit, limit_s);
    return procure_until(&ch->work_event, &limit, "procure_one") ? dequeue(ch) : nullptr;
}

static u32 ata_channel_main(void* channel) {
    auto* const ch = static_cast<ata_softc*>(channel);
    // The first round has no request, so the thread looks for a device at once instead of waiting
    // out the first limit. After that each round handles one request or, when none came in time,
    // one check of the device or the socket.
    for (ioxpt_req* req = nullptr;;) {
        if (ch->bus.present[0]) {
            const u32 result = req ? transfer(ch, req) : probe(ch);
            if (result) check_device(ch, result);
        } else if (req) {
            req->status = IOXPT_NO_DEVICE;
            ioxpt_complete(req);
        } else {
            look_for_device(ch);
        }
        req = next_request(ch, ch->bus.present[0] ? WATCH_S : SEARCH_S);
    }
}

// ---- For the controller's driver and others

static const ata_softc* unit_0;
int ata_device_present(u32 unit) { return unit ? -1 : unit_0 && unit_0->bus.present[0]; }

void ata_channel_intr(ata_softc* ch) {
    // The channel is masked first, so that the interrupt does not come again before the thread has
    // dealt with the device. The exchange reads and clears the expectation in one step: a command
    // that waits gets one signal, a stray interrupt none.
    ch->ops->intr_mask(ch);
    if (__atomic_exchange_n(ch->irq_expected, 0, __ATOMIC_ACQ_REL)) procure_signal_one(&ch->irq_event);
}

void ata_channel_init(ata_softc* ch, int prio) {
    static u32 channels;
    ch->unit = channels++;
    if (ch->unit == 0) unit_0 = ch;
    ch->irq_expected = static_cast<u32*>(atomic_alloc_granule());
    ch->prd_table = to_pointer<u8>(pmem_alloc(PAGE_BYTES, 0x10000));
    procure_object_init(&ch->irq_event, 0);
    ch->ops->set_timing(ch, 0, -1, -1);
    ata_soft_reset(ch);

    // Queue, lock and event must be ready before ioxpt_attach, after which requests can arrive.
    // The thread is created last, when all that it uses exists; requests that come earlier stay in
    // the queue.
    ch->queue_head = nullptr;
    ch->queue_tail = &ch->queue_head;
    mutex_init(&ch->queue_lock);
    procure_object_init(&ch->work_event, 0);
    kprintf("ata%u: attaching to ioxpt\n", ch->unit);
    // The bus keeps a pointer to this table, so it has to outlive the call.
    static constexpr ioxpt_bus_ops operations = {ata_channel_start_ioxpt};
    ch->bus.ops = &operations;
    const int bus = ioxpt_attach(&ch->bus, ch);
    kprintf("ata%u: ioxpt bus %u\n", ch->unit, bus);
    kprintf("ata%u: channel initialised\n", ch->unit);
    kthread_create(&ch->thread, "ata_ch", prio, ata_channel_main, ch);
}

}  // namespace mv
