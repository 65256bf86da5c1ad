// The way from block media to the buses that hold them: a command block in a request for one of up to 16
// buses. A request belongs to its submitter, who keeps it until ioxpt_wait has returned.
#pragma once
#include "zyk/kmutex.h"
#include "zyk/procure.h"

namespace mv {

enum : u8 { IO_READ_CAPACITY = 0x25, IO_READ = 0x28, IO_WRITE = 0x2A };  // first byte of a command
constexpr u32 IO_COMMAND_BYTES = 10;   // 2 to 5: first sector, 7 and 8: number of sectors, both big-endian
constexpr u32 IO_CAPACITY_BYTES = 20;  // the answer: last sector, sector size, cylinders, heads, sectors

struct io_segment {  // of data
    u64 address;
    u64 length;
};

struct io_scb {
    const u8* cdb;  // command bytes
    u32 cdb_len;
    io_segment* vector;
    u32 nvector;
    s32 status;  // 0: the command succeeded
    u32 actual;  // what it moved: sectors, for a capacity bytes
};

struct ioxpt_req {
    u8 bus, target, lun, reserved;
    io_scb* scb;
    s32 status;  // 0, or an ioxpt_error
    u32 flags;
    kmutex_t lock;  // of the flags
    procure_object done;
    ioxpt_req* next;  // for the bus
};
enum ioxpt_error : s32 { IOXPT_NO_DEVICE = -1, IOXPT_UNKNOWN_COMMAND = -2 };

// ---- For users of media
struct ioxpt_status {  // both are 1 while the unit has a device
    u32 present, ready;
};
struct ioxpt_notify {
    ioxpt_notify* next;
    procure_object* event;
};

void ioxpt_init();
int ioxpt_bus_exists(u32 bus);                // 0, or -1
void ioxpt_set_known_bad(u32 bus, bool bad);  // the bus keeps its medium's errors to itself
int ioxpt_unit_status(u32 bus, u32 unit, u32 lun, ioxpt_status* status);
void ioxpt_notify_register(ioxpt_notify* listener);  // signalled whenever a unit gains or loses its device

// In this order: submit (-1: there is no such bus, don't wait), prepare, wait. The event that prepare returns
// can be waited for together with others.
int ioxpt_submit(ioxpt_req* req);
procure_object* ioxpt_wait_prepare(ioxpt_req* req);
int ioxpt_wait(ioxpt_req* req);  // 0 when the request is complete
int ioxpt_wait_consume(ioxpt_req* req);
inline s32 ioxpt_req_status(const ioxpt_req* req) { return req->status; }

// All of it for a command with one buffer.
struct io_result {
    s32 request, command;  // both 0 after success
    u32 actual;
};
io_result ioxpt_execute(u32 bus, u8 command, u32 sector, u32 count, void* buffer, u32 bytes);

// ---- For drivers of buses
struct ioxpt_bus_ops {
    int (*start)(void* context, ioxpt_req* req);  // takes the request and may complete it at once
};
struct ioxpt_bus {
    const ioxpt_bus_ops* ops;
    void* context;
    u8 present[4];  // by unit
    bool known_bad = false;
};

int ioxpt_attach(ioxpt_bus* bus, void* context);  // for good; the bus's index, or -1 when there are 16
void ioxpt_complete(ioxpt_req* req);
void ioxpt_unit_attached(ioxpt_bus* bus, u32 unit);
void ioxpt_unit_detached(ioxpt_bus* bus, u32 unit);

}  // namespace mv
