// Channel 4: short texts from the other core that concern the whole card, such as "REBOOT". Any other message
// has the time of day taken from the clock chip. It is served in safe mode too.
#pragma once
#include "mpi/channel.h"

namespace mv {

void rbt_shm_init();
u32 rbt_shm_thread_func(void* client);
int rbt_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel);

}  // namespace mv
