// ICMP: the answer to an echo request, made in the request's buffer.
#include "net/ifmgr.h"
#include "net/ip/ip.h"
#include "zyk/kprintf.h"

namespace mv {

enum : u32 { TYPE = 0, CHECKSUM = 2, ICMP_HEADER_SIZE = 8 };
enum : u8 { ECHO_REPLY = 0, ECHO_REQUEST = 8 };

static bool is_echo_request(const u8* message, u32 length) {
    if (length < ICMP_HEADER_SIZE) {
        kprintf("icmp_input: too short\n");
        return false;
    }
    if (in_cksum(message, length) != 0xFFFF) {
        kprintf("icmp_input: checksum error\n");
        return false;
    }
    return message[TYPE] == ECHO_REQUEST;
}

void icmp_input(mbuf* m, u32 header_length) {
    u8* const message = mtod(m) + header_length;
    const u32 length = u32(m->m_len) - header_length;
    if (!is_echo_request(message, length)) return m_freem(m);
    message[TYPE] = ECHO_REPLY;
    in_cksum_store(message, length, CHECKSUM);

    ip_stripoptions(m);
    u8* const ip = mtod(m);
    u32 self = ip_destination(ip);
    const bool to_all = m->mh_if && !Ifmgr::instance().Is_local_addr(self);
    if (to_all) self = m->mh_if->if_softc->address;
    store_be32(ip + IPH_DESTINATION, ip_source(ip));
    store_be32(ip + IPH_SOURCE, self);
    ip_output(m);
}

}  // namespace mv
