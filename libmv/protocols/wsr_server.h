// Fills the table of wsr_data.h from datagrams. A source describes its records once, in XML, and then sends
// them; a message may come in fragments. The start-up does not start it.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u16 WSR_PORT = 5200;

bool wsr_server(s32 priority, u16 nv_id);  // starts it with an empty table and no sources

// Only these senders are heard. Their order is that of the table.
bool wsr_add_source(u32 address);  // false: there are eight
void wsr_clear_sources();
void wsr_load_sources();
void wsr_save_sources();

void wsr_dump_schema();
void wsr_dump_sources();
void wsr_dump_faults();

}  // namespace mv
