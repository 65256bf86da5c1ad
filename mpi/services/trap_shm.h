// Channel 7: the agent asks for a whole alarm table, whose VarID is the message's second word. The message
// comes back as long as it was, with the table's entries from its fourth word on.
#pragma once
#include "mpi/channel.h"

namespace mv {

void trap_shm_init();
u32 trap_shm_thread_func(void* client);
int trap_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel);

}  // namespace mv
