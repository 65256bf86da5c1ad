// Channel 8 as the way to the engineers' pages: requests from the other core, served one at a time. The
// thumbnail service has the same channel, so on a card that has started normally this one does not open.
#pragma once
#include "mpi/channel.h"

namespace mv {

void menu_shm_init();
u32 menu_shm_thread_func(void* client);
int menu_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel);

}  // namespace mv
