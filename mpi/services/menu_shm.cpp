#include "mpi/services/menu_shm.h"

#include <cstring>

#include "lib/util/number.h"
#include "lib/util/trace.h"
#include "mpi/channel_client.h"
#include "mpi/precondition.h"
#include "sw/menus/remote/menu_calls.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 CHANNEL_BYTES = 65535;

int menu_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel) {
    return mpi_send_checked(__func__, "int menu_shm_send_data(void*, unsigned int, Mpi_channel*)", pchannel,
                            data, length);
}

u32 menu_shm_thread_func(void* data) {
    constexpr u32 TRACE = 21;
    require(data, "data", "int menu_shm_thread_func(void*)");
    auto& client = *static_cast<Mpi_channel_client*>(data);
    static menu_shm_request_state state;
    trace_name(TRACE, "Menu SHM");
    for (;;) {
        client.received = min(mpi_channel_client_wait(&client), s32(CHANNEL_BYTES - 1));
        trace_begin(TRACE, 1);
        std::memset(client.buffer + client.received, 0, CHANNEL_BYTES - u32(client.received));
        menu_shm_request(&state, &client);
        trace_end(TRACE, 1);
    }
}

void menu_shm_init() {
    static Mpi_channel_client client;
    static u8 buffer[CHANNEL_BYTES];
    static kthread_t thread;
    if (!client.channel && mpi_channel_client_open(&client, 8, CHANNEL_BYTES, buffer) == 0)
        kthread_create(&thread, "menu shm", 22, menu_shm_thread_func, &client);
}

}  // namespace mv
