/*
 * Boots a card with chosen environment and stored settings, starts its network and gives tests the
 * means to talk to it over the wire. run_network() builds on run_before_network() and
 * start_network(), and the latter records the free buffer count that later checks compare with.
 * Traffic goes out through `neighbours` and is collected there while the card sleeps. The mutation
 * helpers send damaged frames and then check that the card still answers and has leaked nothing.
 */
#include "tests/support/net/net_test.h"

#include <algorithm>

#include "net/mbuf.h"
#include "net/netproc.h"
#include "tests/support/host.h"
#include "tests/support/storage/card_flash.h"
#include "zyk/clock.h"
#include "zyk/kernel.h"

namespace mv {

net_settings_t NetTest::fixed_address(u32 address, u32 mask, u32 gateway) {
    return {{}, address, mask, gateway, address | ~mask, 0};
}

void NetTest::run_before_network(Body body) {
    run([&] {
        std::vector<std::string> variables;
        for (const auto& [name, value] : environment) variables.push_back(name + "=" + value);
        boot_envp = board::card_low_copy(variables);
        open_settings();
        for (const auto& [port, settings] : stored) net_settings_store(&settings, port);
        clear_console();
        body();
    });
}

void NetTest::start_network() {
    netproc_init(NET_PRIORITY, INTERRUPT_PRIORITY, options.keep_alive, options.bootp, options.first_unit);
    sleep_ms(600);  // the first slow tick
    // Counted after the start-up has taken its buffers, so that expect_all_buffers_back() sees
    // only what the test itself has used. Call start_network() before that check.
    _free_at_start = mbuf_free_count();
}

void NetTest::run_network(Body body) {
    run_before_network([&] {
        start_network();
        neighbours.heard();
        clear_console();
        body();
    });
}

// The result also holds frames heard before the call and not yet collected, so call
// neighbours.heard() first where the number matters.
Frames NetTest::answers_to(const Frames& frames, u32 ms) {
    neighbours.send(frames);
    sleep_ms(ms);
    return neighbours.heard();
}

void NetTest::expect_all_buffers_back() { EXPECT_EQ(mbuf_free_count(), _free_at_start); }

void NetTest::send_mutations(const std::function<Frames()>& sound, unsigned count, size_t focus,
                             Body between) {
    // Only mutated frames count, and a batch is always finished, so slightly more than `count` may
    // be sent. A batch of one frame is always mutated.
    for (unsigned sent = 0; sent < count;) {
        Frames frames = sound();
        for (Frame& frame : frames) {
            if (frames.size() > 1 && _random() % 4 == 0) continue;  // sound ones give the others a context
            frame = mutated(frame, _random, focus);
            ++sent;
        }
        for (const Frame& answer : answers_to(frames)) IpPacket::in(answer);
        if (between) between();
        clear_console();
    }
}

void NetTest::expect_unharmed(u32 longest_timer_s) {
    // A server left in on_frame would take the replies, and heard() would stay empty.
    neighbours.on_frame = nullptr;
    answers_to({arp_frame(1, HOST_ADDRESS, CARD_ADDRESS)});  // its entry may have been spoilt
    const auto is_reply = [](const Frame& frame) {
        const auto ip = IpPacket::in(frame);
        return ip && frame.starts_with(mac_of(HOST_ADDRESS)) &&
               ip->payload == icmp_message(0, "still there?");
    };
    EXPECT_EQ(std::ranges::count_if(answers_to({echo_request("still there?").frame()}), is_reply), 1);
    // Buffers held by connections or fragments that wait for a timeout come back only when their
    // timers have run out.
    sleep_s(longest_timer_s);
    expect_all_buffers_back();
}

void LinuxNetTest::SetUp() {
    // Without namespaces the wire stays with `neighbours`, and the reason is passed on.
    if (!linux_host.refusal().empty()) return pass_over(linux_host.refusal());
    wire.connect(linux_host);
}

// ---- The card's endpoints

CardPort::CardPort(u16 port, u32 address) {
    const sockaddr_in wanted = socket_address(address, port);
    // Attach comes before bind. The result of the bind isn't checked here; a test asks bound().
    udp_attach(this);
    udp_bind(this, &wanted, sizeof wanted);
}

int CardPort::send(const Bytes& data, u32 address, u16 port) {
    const sockaddr_in to = socket_address(address, port);
    return udp_sendto(this, data.data(), u32(data.size()), 0, &to, sizeof to);
}

std::vector<Bytes> CardPort::received() {
    std::vector<Bytes> all;
    for (u32 length = sizeof sender; rcv_wait.count > 0;) {
        // Each datagram gets a buffer of 0x4000 bytes, cut to the length that was received.
        // `sender` is overwritten every time and so ends as that of the last one.
        Bytes& data = all.emplace_back(0x4000, 0);
        data.resize(size_t(udp_recvfrom(this, data.data(), u32(data.size()), 0, &sender, &length)));
    }
    return all;
}

}  // namespace mv
