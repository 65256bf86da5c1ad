// The fixtures of tests that need the network: a card whose stack was started by netproc_init, with a wire in
// port 0. State its settings, then run a body. The wire leads to `neighbours`, unless it is connected to a
// SlirpHost; a LinuxNetTest's leads to Linux.
//
//     TEST_F(NetTest, AnswersAnEcho) {
//         run_network([&] { EXPECT_EQ(answers_to({echo_request("hello").frame()}).size(), 1u); });
//     }
#pragma once
#include <map>

#include "net/net_settings.h"
#include "net/udp.h"
#include "tests/support/card_test.h"
#include "tests/support/net/linux_host.h"
#include "tests/support/net/neighbours.h"

namespace mv {

class NetTest : public CardTest {
  protected:
    static constexpr int NET_PRIORITY = 15, INTERRUPT_PRIORITY = 10;  // the test's own is 21
    static net_settings_t fixed_address(u32 address, u32 mask = SUBNET_MASK, u32 gateway = 0);

    std::map<std::string, std::string> environment = {{"NPORTS", "1"}, {"MAC0", "02:00:00:00:00:01"}};
    std::map<u32, net_settings_t> stored = {{0, fixed_address(CARD_ADDRESS)}};  // by port
    struct {
        bool keep_alive = false, bootp = false;
        u32 first_unit = 0;
    } options;
    Neighbours neighbours;
    Wire wire{0, neighbours};

    // The body begins with the link up and the console clear.
    void run_network(Body body);
    // The same in steps: the body begins with the environment and the settings in place.
    void run_before_network(Body body);
    void start_network();  // and waits until the ports with a cable have found it

    Frames answers_to(const Frames& frames, u32 ms = 2);  // what the neighbours hear within that time
    void expect_all_buffers_back();                       // in the pool or a ring, as at the start

    // Sends so many mutations of sound frames from the neighbours. `focus` is where most changes lie;
    // `between` runs after every few, to read what has arrived or to move a connection on.
    void send_mutations(const std::function<Frames()>& sound, unsigned count, size_t focus = 14,
                        Body between = {});
    // After that: the card answers an echo, and has all its buffers once the timers have run out.
    void expect_unharmed(u32 longest_timer_s = 11);

  private:
    u32 _free_at_start = 0;
    std::mt19937 _random;
};

// Skipped where the machine gives it no namespaces; with CI=true that is a failure.
class LinuxNetTest : public NetTest {
  protected:
    void SetUp() override;
    LinuxHost linux_host;
};

// An endpoint of the card, for as long as the object lives.
class CardPort : public udp_endpoint {
  public:
    explicit CardPort(u16 port, u32 address = 0);
    CardPort(const CardPort&) = delete;
    ~CardPort() { udp_detach(this); }

    bool bound() const { return flags & UDP_BOUND; }
    int send(const Bytes& data, u32 address = HOST_ADDRESS, u16 port = 5000);
    std::vector<Bytes> received();  // all that is queued
    sockaddr_in sender = {};        // of the last one
};

}  // namespace mv
