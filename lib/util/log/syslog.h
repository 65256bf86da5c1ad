// A syslog client over UDP. A message goes out as one datagram, and only after a server was set and
// syslog_open succeeded; what the network loses is lost.
#pragma once
#include "lib/util/format.h"

namespace mv {

// Both return the address. A text that is none leaves no server; the number 0 changes nothing.
u32 syslog_set_server_text(const char* dotted);
u32 syslog_set_server_ip(u32 address);
const char* syslog_get_server_text();
u32 syslog_get_server_ip();  // 0: no server is set
void syslog_set_port(u16 port);
u16 syslog_get_port();
void syslog_set_hostname(const char* name);  // up to its first space; without one the address stands there

enum syslog_option : u32 { SYSLOG_THREAD_NAME = 1, SYSLOG_ATTACH = 8 };
constexpr u32 SYSLOG_FACILITIES = 0x3F8;
// Facility 0 keeps the one before. Returns 0, or -1.
int syslog_open(const char* ident, u32 options, u32 facility);
void syslog_close();
const char* syslog_ident();
u32 syslog_set_mask(u32 mask);  // bit p lets priority p through; returns the mask before, 0 only asks

// The tag takes the place of the identity; null: none. `%m` is left out of the format.
void vsyslog(const char* tag, u32 priority, const char* f, format_args args);
template <class... A>
void syslog(const char* tag, u32 priority, format_text<A...> f, A... a) {
    FORMAT_FORWARD(vsyslog, tag, priority);
}

}  // namespace mv
