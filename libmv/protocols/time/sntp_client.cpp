#include "libmv/protocols/time/sntp_client.h"

#include <cstdlib>
#include <initializer_list>
#include <optional>

#include "fs/settings/nvcfg.h"
#include "lib/util/bytes.h"
#include "libmv/protocols/time/daylight_saving.h"
#include "libmv/protocols/time/sntp_time.h"
#include "net/udp.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/kthread.h"

namespace mv {

static u32 active_server, pending_server;
static bool server_changed;
static u16 server_nv_id, rules_nv_id;

u32 sntp_server_address() { return active_server; }
u32 sntp_pending_source() { return pending_server; }
void sntp_set_pending_source(u32 address) { pending_server = address; }
void sntp_reset_pending_source() { pending_server = active_server; }

// ---- Asking

using Packet = u8[48];
enum : u32 { KIND = 0, STRATUM = 1, ORIGINATE = 24, RECEIVE = 32, TRANSMIT = 40 };

static udp_endpoint endpoint;
static std::optional<u64> open_request;  // its timestamp, until it is answered

static void sntp_build_request(Packet& request) {
    constexpr u8 VERSION_4_CLIENT = 0x23;
    critical_section guard;
    open_request = sntp_timestamp();
    request[KIND] = VERSION_4_CLIENT;
    store_be64(request + TRANSMIT, *open_request);
}

static u32 sntp_request_thread(void*) {
    for (;;) {
        Packet request = {};
        sntp_build_request(request);
        if (server_changed) active_server = pending_server;
        server_changed = false;
        const sockaddr_in server = socket_address(active_server, SNTP_PORT);
        if (active_server) udp_sendto(&endpoint, request, sizeof request, 0, &server, sizeof server);
        sleep_s(60 + u32(std::rand()) % 30);
    }
}

static void sntp_process_reply(const Packet& reply) {
    constexpr u32 SERVER = 4;
    const u32 leap = reply[KIND] >> 6, version = reply[KIND] >> 3 & 7, mode = reply[KIND] & 7;
    const u64 asked = load_be64(reply + ORIGINATE), sent = load_be64(reply + TRANSMIT);
    critical_section guard;
    if (mode != SERVER || leap || version < 3 || !reply[STRATUM] || !sent || open_request != asked) return;
    open_request.reset();
    // Halved first: the sum of two long ways would overflow.
    sntp_apply_offset(s64(load_be64(reply + RECEIVE) - asked) / 2 + s64(sent - sntp_timestamp()) / 2);
}

static u32 sntp_process_thread(void*) {
    for (;;) {
        Packet reply;
        sockaddr_in from;
        u32 length = sizeof from;
        if (udp_recvfrom(&endpoint, reply, sizeof reply, 0, &from, &length) == sizeof reply &&
            from.address == active_server)
            sntp_process_reply(reply);
    }
}

// ---- The stored settings, in big-endian words

using RulesRecord = u8[2 * sizeof(DstRule)];

template <class Visit>
static void each_word(DstRule& start, DstRule& end, u8* record, Visit visit) {
    for (DstRule* r : {&start, &end})
        for (u32* word : {&r->mode, &r->hour, &r->day, &r->week, &r->month}) {
            visit(*word, record);
            record += 4;
        }
}

void sntp_save_settings() {
    server_changed = true;
    u8 address[4];
    store_be32(address, pending_server);
    nvcfg_store(server_nv_id, address, sizeof address);

    DstRule start, end;
    sntp_get_dst_start(&start);
    sntp_get_dst_end(&end);
    RulesRecord record;
    each_word(start, end, record, [](u32 word, u8* at) { store_be32(at, word); });
    nvcfg_store(rules_nv_id, record, sizeof record);
}

s32 sntp_init(s32 priority, u16 server_id, u16 rules_id) {
    server_nv_id = server_id;
    rules_nv_id = rules_id;
    u8 address[4];
    const bool stored = nvcfg_read(server_id, address, sizeof address) == sizeof address;
    pending_server = active_server = stored ? load_be32(address) : 0;

    DstRule start = DST_DEFAULT_START, end = DST_DEFAULT_END;
    if (RulesRecord record; nvcfg_read(rules_id, record, sizeof record) == sizeof record)
        each_word(start, end, record, [](u32& word, const u8* at) { word = load_be32(at); });
    sntp_set_dst_start(&start);
    sntp_set_dst_end(&end);

    if (!active_server || udp_attach(&endpoint) < 0) return -1;
    const sockaddr_in local = socket_address(0, SNTP_PORT);
    udp_bind(&endpoint, &local, sizeof local);
    static kthread_t process, request;
    kthread_create(&process, "sntp_process_thread", priority, sntp_process_thread, nullptr);
    kthread_create(&request, "sntp_request_thread", priority, sntp_request_thread, nullptr);
    return 0;
}

}  // namespace mv
