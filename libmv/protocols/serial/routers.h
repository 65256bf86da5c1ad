// Line protocols of video routers on the auxiliary serial port: a destination's under-monitor display shows
// the name of the source that is routed to it. Each main function is a thread's body, and only one may run.
// Whoever starts it attaches aux_uart() first; the start-up does neither.
#pragma once
#include "lib/util/types.h"

namespace mv {

// ---- The router reports by itself. Names are in "cf:router.cfg".

[[noreturn]] void ascii_router_main();
s32 read_router_file();                // 0, or -1 without the file
s32 process_cmd(const char* command);  // 0, or -1 for an input or output that can't exist
void router_set_ack(bool on);          // whether each route is answered; it is stored
bool router_get_ack();

// ---- The card asks. Displays are in "cf:router_dst.cfg", names in "cf:router_src.cfg".
[[noreturn]] void passthrough_main();

// ---- Prints each byte that arrives.
[[noreturn]] void echo_test();

// ---- The line
void router_send(const void* data, s32 length);
void router_send_keepalive();
s32 router_wait_cr();  // drops bytes up to a CR: 0, or -1 after a minute
void router_dump_string(const void* data, s32 length);

}  // namespace mv
