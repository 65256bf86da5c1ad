// Channels 3 and 6, which are alike: the other core reads and writes one register of an FPGA bank with each
// message. One that is too short or names no register of this card gets no reply. Nothing starts them.
#pragma once
#include "mpi/channel.h"

namespace mv {

void xfer_shm_init();   // channel 3
void xfer2_shm_init();  // channel 6
u32 xfer_shm_thread_func(void* service);
int xfer_shm_send_data(const void* data, u32 length, Mpi_channel* pchannel);
int xfer_shm_send_text(const char* text);  // on channel 3

}  // namespace mv
