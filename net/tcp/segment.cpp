#include "net/tcp/segment.h"

#include <cstring>

#include "net/ip/ip.h"

namespace mv {

enum : u32 {
    SOURCE_PORT = 0,
    DESTINATION_PORT = 2,
    SEQUENCE = 4,
    ACKNOWLEDGEMENT = 8,
    DATA_OFFSET = 12,  // in words, in the upper half
    FLAGS = 13,
    WINDOW = 14,
    CHECKSUM = 16,
    URGENT = 18,
    HEADER_SIZE = 20,
};
enum : u8 { OPTION_END = 0, OPTION_NOTHING = 1, OPTION_MSS = 2, OPTION_SCALE = 3, OPTION_TIMESTAMP = 8 };
enum : u8 { MSS_SIZE = 4, SCALE_SIZE = 3, TIMESTAMP_SIZE = 10 };

// With the addresses, the protocol and the length: 0xFFFF when it is sound.
static u16 sum(u32 source, u32 destination, const u8* tcp, u32 length) {
    u8 words[14] = {0, PROTOCOL_TCP};
    store_be16(words + 2, u16(length));
    store_be32(words + 4, source);
    store_be32(words + 8, destination);
    store_be16(words + 12, in_cksum(tcp, length));
    return in_cksum(words, sizeof words);
}

// ---- Reading

static void read_syn_options(const u8* option, const u8* end, tcp_segment* s) {
    while (option < end && option[0] != OPTION_END) {
        if (option[0] == OPTION_NOTHING) {
            ++option;
            continue;
        }
        const u8 size = end - option >= 2 ? option[1] : 0;
        if (size < 2 || size > end - option) return;
        if (option[0] == OPTION_MSS && size == MSS_SIZE) {
            s->has_mss = true;
            s->mss = load_be16(option + 2);
        } else if (option[0] == OPTION_SCALE && size == SCALE_SIZE) {
            s->has_scale = true;
            s->scale = option[2];
        }
        option += size;
    }
}

static void read_timestamp(const u8* options, const u8* end, tcp_segment* s) {
    constexpr u8 START[] = {OPTION_NOTHING, OPTION_NOTHING, OPTION_TIMESTAMP, TIMESTAMP_SIZE};
    constexpr s32 SIZE = 2 + TIMESTAMP_SIZE;
    const bool alone = end - options == SIZE || (end - options > SIZE && options[SIZE] == OPTION_END);
    if (!alone || std::memcmp(options, START, sizeof START)) return;
    s->has_timestamp = true;
    s->timestamp = load_be32(options + 4);
    s->echo = load_be32(options + 8);
}

bool tcp_parse(mbuf* datagram, tcp_segment* s) {
    if (ip_header_length(mtod(datagram)) > IP_HEADER_SIZE) ip_stripoptions(datagram);
    if (u32(datagram->m_len) < IP_HEADER_SIZE + HEADER_SIZE) return false;
    const u8* const ip = mtod(datagram);
    const u8* const tcp = ip + IP_HEADER_SIZE;
    const u32 total = u32(datagram->m_len) - IP_HEADER_SIZE, header = (tcp[DATA_OFFSET] >> 4) * 4u;
    if (sum(ip_source(ip), ip_destination(ip), tcp, total) != 0xFFFF) return false;
    if (header < HEADER_SIZE || header > total) return false;

    *s = {};
    static_cast<tcp_header&>(*s) = {.source = ip_source(ip),
                                    .destination = ip_destination(ip),
                                    .source_port = load_be16(tcp + SOURCE_PORT),
                                    .destination_port = load_be16(tcp + DESTINATION_PORT),
                                    .seq = load_be32(tcp + SEQUENCE),
                                    .ack = load_be32(tcp + ACKNOWLEDGEMENT),
                                    .flags = tcp[FLAGS],
                                    .window = load_be16(tcp + WINDOW),
                                    .urgent = load_be16(tcp + URGENT)};
    s->data = tcp + header;
    s->length = total - header;
    (s->has(FLAG_SYN) ? read_syn_options : read_timestamp)(tcp + HEADER_SIZE, s->data, s);
    return true;
}

// ---- Writing

void tcp_clear_buffer(mbuf* m) {
    m->m_data = m->m_area + LINK_HEADER_RESERVE + IP_HEADER_SIZE + HEADER_SIZE + MSS_SIZE;
    m->m_len = 0;
    m->mh_if = nullptr;
}

mbuf* tcp_get_buffer() {
    mbuf* const m = m_get();
    if (m) tcp_clear_buffer(m);
    return m;
}

int tcp_send(mbuf* m, const tcp_header& header, u16 mss) {
    const u32 size = HEADER_SIZE + (mss ? MSS_SIZE : 0);
    u8* const tcp = m_prepend(m, size);
    store_be16(tcp + SOURCE_PORT, header.source_port);
    store_be16(tcp + DESTINATION_PORT, header.destination_port);
    store_be32(tcp + SEQUENCE, header.seq);
    store_be32(tcp + ACKNOWLEDGEMENT, header.ack);
    tcp[DATA_OFFSET] = u8(size / 4 << 4);
    tcp[FLAGS] = header.flags;
    store_be16(tcp + WINDOW, header.window);
    store_be16(tcp + CHECKSUM, 0);
    store_be16(tcp + URGENT, header.urgent);
    if (mss) store_be32(tcp + HEADER_SIZE, u32(OPTION_MSS << 24 | MSS_SIZE << 16 | mss));
    store_be16(tcp + CHECKSUM, u16(~sum(header.source, header.destination, tcp, u32(m->m_len))));
    m_prepend(m, IP_HEADER_SIZE);
    ip_fill_header(m, PROTOCOL_TCP, header.source, header.destination);
    return ip_output(m);
}

}  // namespace mv
