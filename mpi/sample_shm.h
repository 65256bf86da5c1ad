// The smallest service on a channel: sends every message back. Nothing starts it.
#pragma once
#include "mpi/channel.h"

namespace mv {

void sample_shm_init();
u32 sample_shm_thread_func(void* object);
int sample_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel);
int sample_shm_send_message(const char* text);

}  // namespace mv
