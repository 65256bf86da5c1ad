#include "mpi/services/trap_shm.h"

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/trace.h"
#include "mpi/channel_client.h"
#include "mpi/precondition.h"
#include "snmp/snmp_object.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 CHANNEL_BYTES = 4096, CODE = 4, ENTRIES = 12;

int trap_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel) {
    return mpi_send_checked(__func__, "int trap_shm_send_data(void*, unsigned int, Mpi_channel*)", pchannel,
                            data, length);
}

static void fill(u32 table, u8* entries, u32 room) {
    const u32* const sizes = snmp_object_info(table)->index.sizes;
    for (u32 k = 0; k < min(room, sizes[0] * sizes[1]); ++k) {
        const s32 index[5] = {3, s32(k % sizes[0]), s32(k / sizes[0]), 1};
        u8 value[4];
        u32 length = sizeof value;
        snmp_object_call(value, &length, SNMP_GET, table, index);
        entries[k] = u8(load_be32(value));
    }
}

u32 trap_shm_thread_func(void* data) {
    constexpr u32 TRACE = 15;
    require(data, "data", "int trap_shm_thread_func(void*)");
    auto& client = *static_cast<Mpi_channel_client*>(data);
    for (;;) {
        const u32 length = min(u32(mpi_channel_client_wait(&client)), CHANNEL_BYTES - 1);
        trace_name(TRACE, "Trap SHM");
        trace_begin(TRACE, 1);
        for (const u32 table : ALARM_TABLES)
            if (length > ENTRIES && table == load_be32(client.buffer + CODE))
                fill(table, client.buffer + ENTRIES, length - ENTRIES);
        trap_shm_send_data(client.buffer, length, client.channel);
        trace_end(TRACE, 1);
    }
}

void trap_shm_init() {
    static Mpi_channel_client client;
    static u8 buffer[CHANNEL_BYTES];
    static kthread_t thread;
    if (mpi_channel_client_open(&client, 7, CHANNEL_BYTES, buffer) == 0)
        kthread_create(&thread, "trap shm", 18, trap_shm_thread_func, &client);
}

}  // namespace mv
