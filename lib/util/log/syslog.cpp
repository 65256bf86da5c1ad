/*
 * Sends log messages as UDP datagrams to one syslog server. Server, identity, host name, facility
 * and endpoint are shared state that lasts from call to call, so the server has to be set before
 * syslog_open; until both are done, messages are dropped without notice. vsyslog filters by the
 * mask and strips the format, then builds the line under the mutex from priority, origin, sender
 * and text, and sends it. Closing gives up just the endpoint, so a later open goes on with the
 * same server.
 */
#include "lib/util/log/syslog.h"

#include <cstring>

#include "bsp/time/calendar.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "net/net_config.h"
#include "net/netutil.h"
#include "net/udp.h"
#include "zyk/clock.h"
#include "zyk/kmutex.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

constexpr u32 PRIORITY_BITS = 0x3FF;                // what goes out: the facility and three bits
constexpr u32 USER_FACILITY = 8, OWN_ERROR = 0x23;  // an error of the log itself

sockaddr_in server = {sizeof server, 0, 514, 0, {}};  // address 0: none is set
char server_text[20] = "0.0.0.0";
udp_endpoint endpoint;
bool endpoint_open;

char LogTag[128];  // the identity
char hostname[256];
u32 LogStat;  // the options
u32 LogFacility = USER_FACILITY;
u32 LogMask = 0xFF;

// Guards all of these.
kmutex_t* log_mutex() {
    static ready_mutex mutex;
    return &mutex;
}

class Datagram {
  public:
    // `left` counts the terminator too and stays at least 1. A result above what fitted, or a
    // negative one turned unsigned, is held to left - 1, so a full datagram is cut and later calls
    // add nothing.
    void add_v(const char* f, format_args args) {
        const u32 left = sizeof _text - _length;
        _length += min(u32(kvsnprintf(_text + _length, left, f, args)), left - 1);
    }
    template <class... A>
    void add(format_text<A...> f, A... a) {
        FORMAT_FORWARD(add_v);
    }
    void send() { udp_sendto(&endpoint, _text, _length, 0, &server, sizeof server); }

  private:
    char _text[UDP_MAX_PAYLOAD + 1];
    u32 _length = 0;
};

// The stamp is the uptime and not a date, split into months of 30 days with both counts from 0:
// 2678400 s are 31 days, which gives month index 1 and day 1.
void add_origin(Datagram& d) {
    const u64 s = uptime_s();
    const day_time t = day_time_of(s);
    d.add("%3s %2u %02u:%02u:%02u ", month_name(u32(s / 2592000 % 12)), u32(s / 86400 % 30), t.hour, t.minute,
          t.second);
    u32 local = 0;
    if (!hostname[0]) get_address(&local, nullptr, DEFAULT_UNIT);
    d.add("%s ", hostname[0] ? hostname : inet_ntoa(local));
}

void add_sender(Datagram& d, const char* tag) {
    if (tag && *tag) {
        d.add("%s ", tag);
    } else {
        d.add("%s", LogTag);
        if (LogStat & SYSLOG_THREAD_NAME) d.add("[%.16s]", kthread_name(kthread_self()));
    }
    d.add(": ");
}

}  // namespace

void vsyslog(const char* tag, u32 priority, const char* f, format_args args) {
    // The nested call takes the mutex as well, so this has to come before the guard. OWN_ERROR
    // lies within PRIORITY_BITS, so the report doesn't cause another one.
    if (priority & ~PRIORITY_BITS)
        syslog(nullptr, OWN_ERROR, "syslog: unknown facility/priority: %x", priority);
    priority &= PRIORITY_BITS;
    if (!(LogMask >> (priority & 7) & 1)) return;
    // Facility 0 counts as none given: priority 3 goes out as <11> with the facility 8 that holds
    // at start.
    if (!(priority & SYSLOG_FACILITIES)) priority |= LogFacility;

    char plain[1024];
    u32 length = 0;
    // `%m` takes no argument, so without it the other conversions still meet their own.
    for (; *f && length < sizeof plain - 1; ++f) {
        if (f[0] == '%' && f[1] == 'm')
            ++f;
        else
            plain[length++] = *f;
    }
    plain[length] = 0;

    const mutex_guard guard(log_mutex());
    if (!endpoint_open || !server.address) return;
    Datagram d;
    d.add("<%d>", priority);
    add_origin(d);
    add_sender(d, tag);
    d.add_v(plain, args);
    d.send();
}

int syslog_open(const char* ident, u32 options, u32 facility) {
    const mutex_guard guard(log_mutex());
    if (!server.address) return -1;
    strrcpy(LogTag, ident, sizeof LogTag);
    LogStat = options;
    if (facility && !(facility & ~SYSLOG_FACILITIES)) LogFacility = facility;
    // The new identity, options and facility hold by now, even when the endpoint is open already
    // and is kept.
    if (endpoint_open || !(options & SYSLOG_ATTACH)) return 0;

    if (udp_attach(&endpoint) < 0) return -1;
    sockaddr_in local = {sizeof local, 0, 0, 0, {}};
    get_address(&local.address, nullptr, DEFAULT_UNIT);
    endpoint_open = udp_bind(&endpoint, &local, sizeof local) == 0;
    // Detached again, so that a later open can start afresh.
    if (!endpoint_open) udp_detach(&endpoint);
    return endpoint_open ? 0 : -1;
}

void syslog_close() {
    const mutex_guard guard(log_mutex());
    if (endpoint_open) udp_detach(&endpoint);
    endpoint_open = false;
}

u32 syslog_set_server_text(const char* dotted) {
    const mutex_guard guard(log_mutex());
    strrcpy(server_text, dotted, sizeof server_text);
    return server.address = inet_addr(dotted);
}

u32 syslog_set_server_ip(u32 address) { return address ? syslog_set_server_text(inet_ntoa(address)) : 0; }

const char* syslog_get_server_text() { return server_text; }
u32 syslog_get_server_ip() { return server.address; }
u16 syslog_get_port() { return server.port; }
void syslog_set_port(u16 port) {
    if (port) server.port = port;
}

const char* syslog_ident() { return LogTag; }

void syslog_set_hostname(const char* name) {
    const mutex_guard guard(log_mutex());
    strrcpy(hostname, name ? name : "", sizeof hostname);
    // Spaces part the fields of the line, so one within the name would shift what follows.
    hostname[strcspn(hostname, " ")] = 0;
}

u32 syslog_set_mask(u32 mask) {
    const u32 before = LogMask;
    if (mask) LogMask = mask;
    return before;
}

}  // namespace mv
