// The test itself as the card's TCP peer, segment by segment. Sequence numbers count from each side's SYN;
// the peer's go round after 256 bytes. What the card sends reads "FLAGS seq+length ack", like "PA 1+100 1".
#pragma once
#include "net/netutil.h"
#include "net/tcp/socket.h"
#include "net/tcp/tcpcb.h"
#include "tests/support/net/net_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {

constexpr u16 PORT = 80;

// The error of a socket call, or 0.
#define ERROR_OF(call, ...)      \
    [&] {                        \
        int err = 0;             \
        call(__VA_ARGS__, &err); \
        return err;              \
    }()

struct Segment {
    std::string flags;
    u32 seq = 1, ack = 1;
    Bytes data = {};
    u16 window = 30000;
    Bytes options = {};
    u16 urgent = 0;
};

class TcpTest : public NetTest {
  protected:
    static constexpr char FLAG_LETTERS[] = "FSRPAU";
    static Bytes mss_option(u16 size) { return "\2\4" + be16(size); }

    u32 peer_address = HOST_ADDRESS, peer_iss = 0xFFFFFF00, card_iss = 0;
    u16 peer_port = 5000, card_port = PORT;
    std::vector<Segment> last;  // what was heard

    IpPacket packet(const Segment& s) const {
        char bits = 0;
        for (const char letter : s.flags) bits |= char(1 << std::string(FLAG_LETTERS).find(letter));
        return {.from = peer_address,
                .protocol = 6,
                .payload = be16(peer_port) + be16(card_port) + be32(peer_iss + s.seq) +
                           be32(card_iss + s.ack) + char((20 + s.options.size()) * 4) + bits +
                           be16(s.window) + be16(0) + be16(s.urgent) + s.options + s.data};
    }

    std::string heard(u32 ms = 2) {
        sleep_ms(ms);
        std::string text;
        last.clear();
        for (const Frame& frame : neighbours.heard()) {
            EXPECT_EQ(frame, with_checksums(frame));
            const Segment& s = last.emplace_back(read(IpPacket::in(frame)->payload));
            text += (text.empty() ? "" : ", ") + s.flags + " " + std::to_string(s32(s.seq));
            if (!s.data.empty()) text += "+" + std::to_string(s.data.size());
            if (s.flags.ends_with("A")) text += " " + std::to_string(s32(s.ack));
        }
        return text;
    }
    std::string say(const Segment& s) {
        neighbours.send(packet(s).frame());
        return heard();
    }
    // The seconds until the card next sends something, which is `last` then.
    double seconds_of_silence() {
        const u64 start = uptime_ms();
        while (heard(100).empty()) {
        }
        return double(uptime_ms() - start) / 1000;
    }

    static int bound(u16 port, u32 address = 0) {
        const int fd = socket(0, 0, 0, nullptr);
        const sockaddr_in local = socket_address(address, port);
        EXPECT_EQ(ERROR_OF(bind, fd, &local, 16), 0);
        return fd;
    }
    void start_listening() {
        if (listener < 0) listen(listener = bound(PORT), 5, nullptr);
    }
    void shake_hands(u16 window = 30000) {
        start_listening();
        EXPECT_EQ(say({"S", 0, 0, "", window, mss_option(1000)}), "SA 0 1");
        EXPECT_EQ(say({"A", 1, 1, "", window}), "");
    }
    // A new connection with segments of 1000 bytes, from a new port.
    void establish(u16 window = 30000) {
        ++peer_port;
        shake_hands(window);
        fd = accept(listener, nullptr, nullptr, nullptr);
    }
    int listener = -1, fd = -1;

    int write(const Bytes& data) { return send(fd, data.data(), s32(data.size()), 0, nullptr); }
    Bytes read_all() {
        Bytes data(0x4000, 0);
        const procure_object* const event = recv_begin(fd);
        const bool readable = event && event->count > 0;
        if (event) recv_cancel(fd);
        data.resize(readable ? size_t(recv(fd, data.data(), 0x4000, 0, nullptr)) : 0);
        return data;
    }
    static void set(int socket, u32 option, socket_linger value = {1, 0}) {
        EXPECT_EQ(ERROR_OF(setsockopt, socket, SOCKET_LEVEL, option, &value, sizeof value), 0);
    }
    tcpcb* connection() const {  // null: there is none with the peer's port
        const inpcb* const inp = in_pcblookup(&tcb, peer_address, peer_port, CARD_ADDRESS, card_port, false);
        return inp ? inp->inp_ppcb : nullptr;
    }
    static bool all_records_are_free() {
        socket_dump_pool();
        return printed("Free: 512 ") && tcb.inp_next == &tcb;
    }

  private:
    Segment read(const Bytes& tcp) {
        std::string flags;
        for (int bit = 0; bit < 6; ++bit)
            if (tcp[13] >> bit & 1) flags += FLAG_LETTERS[bit];
        if (flags.starts_with("S")) {
            card_iss = number_at(tcp, 4, 4);
            card_port = u16(number_at(tcp, 0, 2));
        }
        const size_t header = number_at(tcp, 12, 1) / 4;
        return {flags,
                number_at(tcp, 4, 4) - card_iss,
                number_at(tcp, 8, 4) - peer_iss,
                tcp.substr(header),
                u16(number_at(tcp, 14, 2)),
                tcp.substr(20, header - 20)};
    }
};

}  // namespace mv
