#include "fs/media/ioxpt.h"

#include "board/door.h"
#include "lib/util/bytes.h"

namespace mv {

enum : u32 { PREPARED = 1, COMPLETE = 2 };  // ioxpt_req::flags
constexpr u32 BUSES = 16;

static kmutex_t registry_lock;  // of what follows, and of every bus's `present`
static ioxpt_bus* buses[BUSES];
static ioxpt_notify* listeners;

// ---- The registry

void ioxpt_init() {
    mutex_init(&registry_lock);
    listeners = nullptr;
}

static ioxpt_bus* find(u32 bus) {
    mutex_guard guard(&registry_lock);
    return bus < BUSES ? buses[bus] : nullptr;
}

int ioxpt_attach(ioxpt_bus* bus, void* context) {
    mutex_guard guard(&registry_lock);
    for (u32 i = 0; i < BUSES; ++i) {
        if (buses[i]) continue;
        buses[i] = bus;
        bus->context = context;
        bus->present[0] = 0;
        return int(i);
    }
    return -1;
}

int ioxpt_bus_exists(u32 bus) { return find(bus) ? 0 : -1; }
void ioxpt_set_known_bad(u32 bus, bool bad) {
    if (ioxpt_bus* const b = find(bus)) b->known_bad = bad;
}

int ioxpt_unit_status(u32 bus, u32 unit, u32 lun, ioxpt_status* status) {
    const ioxpt_bus* b = find(bus);
    if (!b) return -1;
    const u32 present = lun == 0 && unit < sizeof b->present ? b->present[unit] : 0;
    *status = {present, present};
    return 0;
}

void ioxpt_notify_register(ioxpt_notify* listener) {
    mutex_guard guard(&registry_lock);
    listener->next = listeners;
    listeners = listener;
}

static void set_present(ioxpt_bus* bus, u32 unit, u8 present) {
    mutex_guard guard(&registry_lock);
    bus->present[unit] = present;
    for (const ioxpt_notify* n = listeners; n; n = n->next) procure_signal_one(n->event);
}
void ioxpt_unit_attached(ioxpt_bus* bus, u32 unit) { set_present(bus, unit, 1); }
void ioxpt_unit_detached(ioxpt_bus* bus, u32 unit) { set_present(bus, unit, 0); }

// ---- Requests. Whoever comes second, the completion or the wait's preparation, gives the signal.

int ioxpt_submit(ioxpt_req* req) {
    mutex_init(&req->lock);
    const ioxpt_bus* bus = find(req->bus);
    if (!bus) return -1;
    req->flags = 0;
    return bus->ops->start(bus->context, req);
}

procure_object* ioxpt_wait_prepare(ioxpt_req* req) {
    procure_object_init(&req->done, 0);
    mutex_guard guard(&req->lock);
    req->flags |= PREPARED;
    if (req->flags & COMPLETE) procure_signal_one(&req->done);
    return &req->done;
}

void ioxpt_complete(ioxpt_req* req) {
    mutex_guard guard(&req->lock);
    req->flags |= COMPLETE;
    if (req->flags & PREPARED) procure_signal_one(&req->done);
}

static u32 flags_of(ioxpt_req* req) {
    mutex_guard guard(&req->lock);
    return req->flags;
}

int ioxpt_wait(ioxpt_req* req) {
    if (flags_of(req) == PREPARED) procure_one(&req->done, "procure");
    return flags_of(req) & COMPLETE ? 0 : -1;
}

int ioxpt_wait_consume(ioxpt_req* req) {
    if (flags_of(req) == (PREPARED | COMPLETE)) procure_one(&req->done, "procure");
    return 0;
}

io_result ioxpt_execute(u32 bus, u8 command, u32 sector, u32 count, void* buffer, u32 bytes) {
    u8 cdb[IO_COMMAND_BYTES] = {command};
    store_be32(cdb + 2, sector);
    store_be16(cdb + 7, u16(count));
    io_segment segment{to_address(buffer), bytes};
    io_scb scb{cdb, sizeof cdb, &segment, 1, 0, 0};
    ioxpt_req req{};
    req.bus = u8(bus);
    req.scb = &scb;
    if (ioxpt_submit(&req) < 0) return {IOXPT_NO_DEVICE, 0, 0};
    ioxpt_wait_prepare(&req);
    ioxpt_wait(&req);
    return {req.status, scb.status, scb.actual};
}

}  // namespace mv
