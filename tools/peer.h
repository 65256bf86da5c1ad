// Plays the card's other core: what the system there does to talk to the firmware. It knows the layout of the
// shared memory and none of the firmware's code. Channel 0 is the default channel, which carries texts.
#pragma once
#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "board/host/core_link.h"

namespace tools {

enum : unsigned {
    PACKET_CHANNEL = 1,
    VARID_CHANNEL = 2,
    REBOOT_CHANNEL = 4,
    RPC_CHANNEL = 5,
    TRAP_CHANNEL = 7,
    THUMBNAIL_CHANNEL = 8
};

struct LinkError : std::runtime_error {  // the firmware is silent, or breaks the link's rules
    using runtime_error::runtime_error;
};

class Peer {
  public:
    // Waits until the firmware has set the shared memory up. `pause` lets up to 1 ms pass: in the card's own
    // process it lets the card run.
    explicit Peer(board::CoreLink& link, std::function<void()> pause = {});

    // One message at a time: waits until the firmware has read the last one. Throws what goes wrong.
    void send(unsigned channel, std::string_view message);
    void wait_until_read(unsigned channel);
    std::optional<std::string> receive(unsigned channel, unsigned patience_ms = 1000);
    std::string ask(unsigned channel, std::string_view message);  // and returns the answer

    bool has_channel(unsigned channel);
    // Ends what a client before has left, wherever it was stopped: a message that is written and not
    // announced, an answer that is still to come or to be acknowledged, an open file or directory.
    void take_over();
    void leave();  // nothing is left for the next
    void rest(unsigned ms);

    // Messages of any length travel in chunks, each acknowledged. The answer may bring notifications along;
    // on channel 8 each chunk of a picture is a message of its own.
    struct Message {
        uint8_t type;
        std::string data;
    };
    std::vector<Message> ask_in_chunks(unsigned channel, const Message& request);

    struct Region {
        uint32_t entry;  // its address in the table
        uint32_t handle;
        std::string name;
        uint32_t length, memory, opened_by, written_by;
    };
    std::vector<Region> regions();  // those in use

  private:
    class Lock;

    uint8_t* at(uint32_t address, uint32_t bytes);
    uint32_t read(uint32_t address);
    void write(uint32_t address, uint32_t value);
    template <class Condition>
    bool wait_for(unsigned patience_ms, Condition condition);

    Region region(uint32_t entry);
    std::vector<Region> listed();  // the caller holds the table's lock
    const Region& open(const std::string& name);
    const Region& open_to_firmware(unsigned channel);
    const Region& open_from_firmware(unsigned channel);
    void write_message(unsigned channel, std::string_view message, bool asks);
    void announce(const Region& to);
    void take_message();
    void take_message_of(unsigned channel);
    std::string exchange(unsigned channel, std::string_view message);
    void end_exchange(unsigned channel);

    board::CoreLink& _link;
    std::function<void()> _pause;
    std::map<std::string, Region> _opened;
    std::map<unsigned, std::deque<std::string>> _received;
};

}  // namespace tools
