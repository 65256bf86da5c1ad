// Channel 2: the SNMP agent on the other core gets and sets the managed variables (snmp/objects.inc). It is
// served in safe mode too.
#pragma once
#include "mpi/channel.h"

namespace mv {

void varid_client_init();
u32 varid_client_thread_func(void* client);
int varid_client_send_data(const void* data, u32 length, Mpi_channel* pchannel);
int varid_client_send_string(const char* text);

}  // namespace mv
