// The management interface to the PHYs: one request at a time, each ended by an interrupt.
#include "net/etsec/etsec_private.h"
#include "zyk/procure.h"

namespace mv {

using namespace etsec;

static void begin(const etsec_softc* port, const mii_request* request) {
    constexpr u32 READ_CYCLE = 1;
    write(port, MIIMADD, request->address);
    request->read ? write(port, MIIMCOM, READ_CYCLE) : write(port, MIIMCON, request->value);
}

void etsec_mii_submit(etsec_softc* first_port, mii_request* request) {
    const mutex_guard guard(&first_port->mii_lock);
    mii_request** link = &first_port->mii_queue;
    while (*link) link = &(*link)->next;
    request->next = nullptr;
    *link = request;
    if (first_port->mii_queue == request) begin(first_port, request);
}

// The request that has ended, or null. The next one begins.
static mii_request* end_request(etsec_softc* port, u16* value) {
    const mutex_guard guard(&port->mii_lock);
    mii_request* const request = port->mii_queue;
    *value = request && request->read ? u16(read(port, MIIMSTAT)) : 0;
    write(port, MIIMCOM, 0);
    if (request) port->mii_queue = request->next;
    if (port->mii_queue) begin(port, port->mii_queue);
    return request;
}

void etsec::mii_interrupt(etsec_softc* port, u32 events) {
    u16 value;
    if (mii_request* const request = end_request(port, &value)) request->done(request, events, value);
}

namespace {
struct awaited_request : mii_request {
    procure_object ended;
    u16 value_read;
};
}  // namespace

static u16 transfer(u32 unit, bool is_read, u16 address, u16 value) {
    const auto done = [](mii_request* request, u32, u16 value_read) {
        awaited_request* const awaited = static_cast<awaited_request*>(request);
        awaited->value_read = value_read;
        procure_signal_one(&awaited->ended);
    };
    awaited_request request = {{nullptr, port_of(unit), is_read, address, value, done}, {}, 0};
    procure_object_init(&request.ended, 0);
    etsec_mii_submit(port_of(0), &request);
    procure_one(&request.ended, "procure");
    return request.value_read;
}

u16 etsec_mii_read(u32 unit, u32 phy, u32 reg) { return transfer(unit, true, mii_address(phy, reg), 0); }
void etsec::mii_write(u32 unit, u32 phy, u32 reg, u16 value) {
    transfer(unit, false, mii_address(phy, reg), value);
}

}  // namespace mv
