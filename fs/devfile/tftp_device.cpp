#include <cstring>

#include "fs/devfile/devfile.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "net/udp.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

u32 tftp_server_addr = 0xC0A80001;

enum tftp_opcode : u16 { TFTP_READ = 1, TFTP_DATA = 3, TFTP_ACK = 4, TFTP_ERROR = 5 };
constexpr u16 REQUEST_PORT = 69;
constexpr u32 HEADER = 4, BLOCK = 512;

static int tftp_send(tftp_state_t* s, const u8* packet, u32 length) {
    const u16 port = s->port ? s->port : REQUEST_PORT;
    const sockaddr_in to = {sizeof to, 0, port, tftp_server_addr, {}};
    return udp_sendto(&s->endpoint, packet, length, 0, &to, sizeof to);
}

enum tftp_result { TFTP_DONE, TFTP_REFUSED, TFTP_SEND_AGAIN, TFTP_KEEP_WAITING };

// Takes one datagram; the wanted block becomes the current one.
static tftp_result tftp_receive(tftp_state_t* s, u32 wanted) {
    u8 answer[HEADER + BLOCK];  // a longer one is cut
    sockaddr_in from = {};
    u32 from_length = sizeof from;
    const int n = udp_recvfrom_nowait(&s->endpoint, answer, sizeof answer, 0, &from, &from_length);
    if (n < int(HEADER) || from.address != tftp_server_addr) return TFTP_KEEP_WAITING;
    if (s->port && s->port != from.port) return TFTP_KEEP_WAITING;

    const u16 opcode = load_be16(answer), block = load_be16(answer + 2);
    if (opcode == TFTP_ERROR) return TFTP_REFUSED;
    if (opcode != TFTP_DATA) return TFTP_KEEP_WAITING;
    if (block == u16(wanted - 1)) {
        puts("retransmit, reack");
        return TFTP_SEND_AGAIN;
    }
    if (block != u16(wanted)) {
        puts("unexpected, keep waiting");
        return TFTP_KEEP_WAITING;
    }
    s->port = from.port;
    s->block = wanted;
    s->length = u32(n) - HEADER;
    memcpy(s->data, answer + HEADER, s->length);
    return TFTP_DONE;
}

static tftp_result tftp_wait(tftp_state_t* s, u32 wanted) {
    timeout_t limit;
    timeout_in_s(&limit, 10);
    procure_object* events[] = {timeout_event(&limit), udp_recv_waitobj(&s->endpoint)};
    while (procure(2, events, "p1:tftp:recv") == 1) {
        const tftp_result result = tftp_receive(s, wanted);
        if (result == TFTP_KEEP_WAITING) continue;
        timeout_cancel(&limit);
        return result;
    }
    puts("no response, reack");
    timeout_complete(&limit);
    udp_recv_cancel(&s->endpoint);
    return TFTP_SEND_AGAIN;
}

// Sends a packet until the server answers with the wanted block.
static int tftp_xfer(tftp_state_t* s, const u8* packet, u32 length, u32 wanted) {
    for (int attempt = 0; attempt < 10; ++attempt) {
        tftp_send(s, packet, length);
        const tftp_result result = tftp_wait(s, wanted);
        if (result != TFTP_SEND_AGAIN) return result == TFTP_DONE ? 0 : -1;
    }
    puts("timeout");
    return -1;
}

static int tftp_request(tftp_state_t* s) {
    u8 packet[2 + sizeof s->name + sizeof "octet"];
    store_be16(packet, TFTP_READ);
    char* const name = reinterpret_cast<char*>(packet + 2);
    char* const mode = name + strrcpy(name, s->name, sizeof s->name) + 1;
    const u32 length = u32(mode - name) + 2 + strrcpy(mode, "octet", sizeof "octet") + 1;

    if (udp_attach(&s->endpoint) < 0) return -1;
    const sockaddr_in any_port = {sizeof any_port, 0, 0, 0, {}};
    if (udp_bind(&s->endpoint, &any_port, sizeof any_port) == 0 && tftp_xfer(s, packet, length, 1) == 0)
        return 0;
    udp_detach(&s->endpoint);
    return -1;
}

namespace {
// An answer to the current block.
struct tftp_reply {
    u8 bytes[HEADER];
    tftp_reply(tftp_opcode opcode, const tftp_state_t* s) {
        store_be16(bytes, opcode);
        store_be16(bytes + 2, u16(s->block));
    }
};
}  // namespace

static int tftp_next(tftp_state_t* s) {
    return tftp_xfer(s, tftp_reply(TFTP_ACK, s).bytes, HEADER, s->block + 1);
}

// A server that still has blocks to send learns of the end by an error.
static void tftp_end(tftp_state_t* s) {
    tftp_send(s, tftp_reply(s->length < BLOCK ? TFTP_ACK : TFTP_ERROR, s).bytes, HEADER);
    udp_detach(&s->endpoint);
    s->port = 0;
}

static int tftp_open(devfile_private* p, const char* path) {
    p->tftp = {};
    strrcpy(p->tftp.name, path, sizeof p->tftp.name);
    return tftp_request(&p->tftp);
}

// Forwards the file streams through; backwards the transfer begins again.
static int tftp_read(devfile_private* p, u32 offset, void* buffer, u32 count) {
    tftp_state_t* const s = &p->tftp;
    if (!s->port) return -1;
    const u32 wanted = offset / BLOCK + 1;
    if (s->block > wanted) {
        tftp_end(s);
        if (tftp_request(s) < 0) return -1;
    }
    while (s->block < wanted && s->length == BLOCK) {
        if (tftp_next(s) < 0) return -1;
    }
    if (s->block != wanted) return 0;

    u8* const to = static_cast<u8*>(buffer);
    u32 done = 0;
    for (u32 from = offset % BLOCK; from < s->length; from = 0) {
        const u32 run = min(count - done, s->length - from);
        memcpy(to + done, s->data + from, run);
        done += run;
        if (done == count || s->length < BLOCK || tftp_next(s) < 0) break;
    }
    return int(done);
}

static int tftp_close(devfile_private* p) {
    if (!p->tftp.port) return -1;
    tftp_end(&p->tftp);
    p->tftp = {};
    return 0;
}

const devfile_dev_t tftp_device{.name = "tftp", .open = tftp_open, .read = tftp_read, .close = tftp_close};

}  // namespace mv
