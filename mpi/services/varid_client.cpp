#include "mpi/services/varid_client.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/trace.h"
#include "mpi/channel_client.h"
#include "mpi/precondition.h"
#include "snmp/snmp_object.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

// A request, and its reply of HEADER + VALUE_BYTES.
struct VaridRequest {
    enum : u32 { KIND, RESULT, TAG, VAR_ID, INSTANCE = 5, LENGTH = 7, HEADER = 9, VALUE_BYTES = 512 };
    enum : u8 { GET, SET };
};
using R = VaridRequest;

constexpr u32 CHANNEL_BYTES = 4096;
static Mpi_channel_client client;

int varid_client_send_data(const void* data, u32 length, Mpi_channel* pchannel) {
    return mpi_send_checked(__func__, "int varid_client_send_data(void*, unsigned int, Mpi_channel*)",
                            pchannel, data, length);
}
int varid_client_send_string(const char* text) {
    return varid_client_send_data(text, u32(std::strlen(text)) + 1, client.channel);
}

// The first index runs fastest, and the last takes what is left of the instance.
static int call_object(const SnmpObjectInfo& object, u32 operation, u32 instance, u8* value, u32* length) {
    const IndexForm& form = object.index;
    s32 index[5] = {s32(form.count + 1)};
    for (u32 n = 0; n < form.count; instance /= form.sizes[n++])
        index[1 + n] = s32(n + 1 < form.count ? instance % form.sizes[n] : instance);
    index[1 + form.count] = 1;
    return snmp_object_call(value, length, operation, object.id, index);
}

static int serve(const u8* request, u32 received, u8* value, u32* length) {
    if (received < R::HEADER) return SNMP_NO_SUCH;
    const u32 id = load_be16(request + R::VAR_ID), instance = load_be16(request + R::INSTANCE);
    const u32 stated = load_be16(request + R::LENGTH), brought = received - R::HEADER;
    const SnmpObjectInfo* const object = snmp_object_info(id);
    const bool set = request[R::KIND] == R::SET;
    *length = min(stated, R::VALUE_BYTES - 1);
    if (set) std::memcpy(value, request + R::HEADER, min(*length, brought));
    if (!object || !(set ? object->agent_sets() : object->agent_gets())) {
        kprintf("This %s VarID:%d is missing match in varid_client...!\n", set ? "Read/Write" : "Read Only",
                id);
        return SNMP_NO_SUCH;
    }
    if (set && stated > brought) return SNMP_BAD_VALUE;
    return call_object(*object, set ? SNMP_SET : SNMP_GET, instance, value, length);
}

static void answer(const u8* request, u32 received) {
    if (request[R::KIND] > R::SET) return (void)varid_client_send_data(request, received, client.channel);
    u8 reply[R::HEADER + R::VALUE_BYTES] = {};
    u32 length = 0;
    std::memcpy(reply, request, min<u32>(received, R::LENGTH));
    reply[R::RESULT] = u8(serve(request, received, reply + R::HEADER, &length));
    store_be16(reply + R::LENGTH, u16(length + 1));
    varid_client_send_data(reply, sizeof reply, client.channel);
}

u32 varid_client_thread_func(void* data) {
    constexpr u32 TRACE = 9;
    require(data, "data", "int varid_client_thread_func(void*)");
    for (;;) {
        const u32 received = min(u32(mpi_channel_client_wait(&client)), CHANNEL_BYTES - 1);
        trace_name(TRACE, "VarID");
        trace_begin(TRACE, 1);
        answer(client.buffer, received);
        trace_end(TRACE, 1);
    }
}

void varid_client_init() {
    static u8 buffer[CHANNEL_BYTES];
    static kthread_t thread;
    if (mpi_channel_client_open(&client, 2, CHANNEL_BYTES, buffer) == 0)
        kthread_create(&thread, "varid client", 18, varid_client_thread_func, &client);
}

}  // namespace mv
