#include "tools/peer.h"

#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstring>

namespace tools {

// clang-format off
enum : uint32_t {
    LOCK_WORDS   = 0xD0000000,  // word n at + 4 n: 0 is free, all ones is held
    CONTROL_AREA = 0xD0100000,

    // in the control area
    INITED       = 0x000,
    REGIONS      = 0x00C,       // entries in the table
    OPEN_LIST    = 0x018,       // address of the first entry in use
    REGION_TABLE = 0x020,

    // in an entry of the table of regions
    LENGTH       = 0x10,
    MEMORY       = 0x14,        // address of its bytes
    NEXT         = 0x1C,
    NAME         = 0x20,        // 32 characters
    OPENED_BY    = 0x40,        // bit c: core c
    WRITTEN_BY   = 0x44,        // bit c: core c, until the other has read it
    VALID_LENGTH = 0x48,
    OFFSET       = 0x4C,
    ENTRY_BYTES  = 96,

    // lock words
    TABLE_LOCK   = 500,
    CHANNEL_LOCK = 530,         // of channel 0; the others follow
};
// clang-format on
constexpr uint32_t FIRMWARE = 1 << 0, OWN = 1 << 1;     // the cores' bits
constexpr unsigned TO_FIRMWARE = 0, FROM_FIRMWARE = 1;  // message registers
constexpr unsigned PATIENCE_MS = 5000;

// What a client notes beside the window, for the next: NOBODY is here, or one without or amid an exchange.
// The upper bits tell the channel.
enum Note : uint32_t { NOBODY, HERE, ASKED, ANSWERED };
static uint32_t note(Note stage, unsigned channel) { return channel << 8 | stage; }

Peer::Peer(board::CoreLink& link, std::function<void()> pause) : _link(link), _pause(std::move(pause)) {
    if (!wait_for(PATIENCE_MS, [this] { return read(CONTROL_AREA + INITED) == 1; }))
        throw LinkError("The firmware has not set the shared memory up.");
}

template <class Condition>
bool Peer::wait_for(unsigned patience_ms, Condition condition) {
    for (unsigned quiet_ms = 0;;) {
        const uint32_t seen = _link.changes();
        if (condition()) return true;
        if (quiet_ms >= patience_ms) return false;
        _link.free_left_locks();  // the client before may still have been ending when this one came
        _pause ? _pause() : _link.wait_for_change(seen, 1000);
        quiet_ms += _link.changes() == seen;
    }
}

// ---- The shared memory

uint8_t* Peer::at(uint32_t address, uint32_t bytes) {
    const uint32_t offset = address - board::CoreLink::ADDRESS;
    if (offset > board::CoreLink::BYTES || bytes > board::CoreLink::BYTES - offset)
        throw LinkError("The shared memory names an address outside of itself.");
    return _link.memory() + offset;
}
uint32_t Peer::read(uint32_t address) {
    return __builtin_bswap32(__atomic_load_n(reinterpret_cast<uint32_t*>(at(address, 4)), __ATOMIC_ACQUIRE));
}
void Peer::write(uint32_t address, uint32_t value) {
    __atomic_store_n(reinterpret_cast<uint32_t*>(at(address, 4)), __builtin_bswap32(value), __ATOMIC_RELEASE);
}

// A signal that ends this process waits until it has given the word back, and SIGKILL finds it noted: from
// before it is taken, and until after it is free. The firmware holds these words for moments only, so that
// the next client hardly ever frees one of its.
class Peer::Lock {
  public:
    Lock(Peer& peer, unsigned number)
        : _link(peer._link),
          _number(number),
          _word(reinterpret_cast<uint32_t*>(peer.at(LOCK_WORDS + 4 * number, 4))) {
        if (!peer.wait_for(PATIENCE_MS, [this] { return take(); }))
            throw LinkError("The firmware holds lock word " + std::to_string(number) + ".");
    }
    ~Lock() {
        __atomic_store_n(_word, 0, __ATOMIC_RELEASE);
        _link.strike_held(_number);
        sigprocmask(SIG_SETMASK, &_signals, nullptr);
    }
    Lock(const Lock&) = delete;

  private:
    bool take() {
        sigset_t all;
        sigfillset(&all);
        sigprocmask(SIG_BLOCK, &all, &_signals);
        _link.note_held(_number);
        uint32_t free = 0;
        if (__atomic_compare_exchange_n(_word, &free, ~0u, false, __ATOMIC_ACQUIRE, __ATOMIC_RELAXED))
            return true;
        _link.strike_held(_number);
        sigprocmask(SIG_SETMASK, &_signals, nullptr);
        return false;
    }

    board::CoreLink& _link;
    const unsigned _number;
    uint32_t* const _word;
    sigset_t _signals;
};

// ---- Regions

Peer::Region Peer::region(uint32_t entry) {
    const auto* name = reinterpret_cast<const char*>(at(entry + NAME, 32));
    const uint32_t handle = (entry - read(CONTROL_AREA + REGION_TABLE)) / ENTRY_BYTES;
    return {entry,
            handle,
            {name, strnlen(name, 32)},
            read(entry + LENGTH),
            read(entry + MEMORY),
            read(entry + OPENED_BY),
            read(entry + WRITTEN_BY)};
}

std::vector<Peer::Region> Peer::regions() {
    const Lock lock(*this, TABLE_LOCK);
    return listed();
}

std::vector<Peer::Region> Peer::listed() {
    std::vector<Region> found;
    const uint32_t most = read(CONTROL_AREA + REGIONS);
    for (uint32_t entry = read(CONTROL_AREA + OPEN_LIST); entry && found.size() < most;
         entry = read(entry + NEXT))
        found.push_back(region(entry));
    return found;
}

// The firmware's services create the regions; this side finds them.
const Peer::Region& Peer::open(const std::string& name) {
    const auto look = [&] {
        const Lock lock(*this, TABLE_LOCK);
        for (const Region& found : listed()) {
            if (found.name != name) continue;
            if (!_link.has_room(at(found.memory, found.length), found.length))
                throw LinkError("No space for the card's shared memory.");
            write(found.entry + OPENED_BY, found.opened_by | OWN);
            _opened.emplace(name, found);
            return true;
        }
        return false;
    };
    if (!_opened.contains(name) && !wait_for(PATIENCE_MS, look))
        throw LinkError("The card has not opened " + name +
                        ": it is still starting, waits in its loader, or is in safe mode.");
    return _opened.at(name);
}

// ---- Messages

static std::string region_to_firmware(unsigned channel) {
    return channel ? "_mpi_channel_" + std::to_string(channel) + "_down" : "mpi_default_channel_up";
}
static std::string region_from_firmware(unsigned channel) {
    return channel ? "_mpi_channel_" + std::to_string(channel) + "_up" : "mpi_default_channel_down";
}
const Peer::Region& Peer::open_to_firmware(unsigned channel) { return open(region_to_firmware(channel)); }
const Peer::Region& Peer::open_from_firmware(unsigned channel) { return open(region_from_firmware(channel)); }

bool Peer::has_channel(unsigned channel) {
    return std::ranges::any_of(regions(),
                               [&](const Region& r) { return r.name == region_to_firmware(channel); });
}

void Peer::rest(unsigned ms) {
    wait_for(ms, [] { return false; });
}

void Peer::wait_until_read(unsigned channel) {
    const uint32_t written_by = open_to_firmware(channel).entry + WRITTEN_BY;
    const auto is_read = [&] {
        return !(_link.message_status() >> TO_FIRMWARE & 1) && !(read(written_by) & OWN);
    };
    if (!wait_for(PATIENCE_MS, is_read)) throw LinkError("The firmware does not read its messages.");
}

void Peer::write_message(unsigned channel, std::string_view message, bool asks) {
    const Region& to = open_to_firmware(channel);
    if (message.size() > to.length) throw std::runtime_error("The message is too long for its channel.");
    wait_until_read(channel);
    {
        const Lock lock(*this, CHANNEL_LOCK + channel);
        const auto length = uint32_t(message.size());
        std::memcpy(at(to.memory, length), message.data(), length);
        write(to.entry + VALID_LENGTH, length);
        write(to.entry + OFFSET, 0);
        write(to.entry + WRITTEN_BY, read(to.entry + WRITTEN_BY) | OWN);
        if (asks) _link.exchange() = note(ASKED, channel);
    }
    announce(to);
}
void Peer::send(unsigned channel, std::string_view message) { write_message(channel, message, false); }

void Peer::announce(const Region& to) {
    // Another channel's message may have been announced while this one waited for its lock.
    wait_for(PATIENCE_MS, [this] { return !(_link.message_status() >> TO_FIRMWARE & 1); });
    _link.message_write(TO_FIRMWARE, to.handle);
}

void Peer::take_message() {
    if (!(_link.message_status() >> FROM_FIRMWARE & 1)) return;
    const uint32_t handle = _link.message_read(FROM_FIRMWARE);
    const std::string name = region(read(CONTROL_AREA + REGION_TABLE) + handle * ENTRY_BYTES).name;
    unsigned channel = 0;
    if (name != region_from_firmware(0) && std::sscanf(name.c_str(), "_mpi_channel_%u_up", &channel) != 1)
        throw LinkError("The firmware announces a message in \"" + name + "\".");
    take_message_of(channel);
}

void Peer::take_message_of(unsigned channel) {
    const Region& from = open_from_firmware(channel);
    const Lock lock(*this, CHANNEL_LOCK + channel);
    const uint32_t length = std::min(read(from.entry + VALID_LENGTH), from.length);
    const auto* bytes = reinterpret_cast<const char*>(at(from.memory + read(from.entry + OFFSET), length));
    if (length) {  // else it was read with the one before it
        _received[channel].emplace_back(bytes, length);
        if (_link.exchange() == note(ASKED, channel)) _link.exchange() = note(ANSWERED, channel);
    }
    write(from.entry + VALID_LENGTH, 0);
    write(from.entry + OFFSET, 0);
    write(from.entry + WRITTEN_BY, read(from.entry + WRITTEN_BY) & ~FIRMWARE);
}

std::optional<std::string> Peer::receive(unsigned channel, unsigned patience_ms) {
    std::deque<std::string>& waiting = _received[channel];
    const auto has_arrived = [&] {
        take_message();
        return !waiting.empty();
    };
    if (!wait_for(patience_ms, has_arrived)) return std::nullopt;
    std::string message = std::move(waiting.front());
    waiting.pop_front();
    return message;
}

std::string Peer::exchange(unsigned channel, std::string_view message) {
    write_message(channel, message, true);
    if (auto answer = receive(channel, PATIENCE_MS)) return *std::move(answer);
    throw LinkError("The firmware does not answer on channel " + std::to_string(channel) + ".");
}

std::string Peer::ask(unsigned channel, std::string_view message) {
    std::string answer = exchange(channel, message);
    _link.exchange() = HERE;
    return answer;
}

// ---- Chunks: type, flags, the number of bytes (16 bits), the bytes

enum : uint8_t { ANOTHER_MESSAGE = 1, MORE_CHUNKS = 2 };
constexpr size_t HEADER = 4, CHUNK = 65531;
static const std::string acknowledgement(HEADER, '\0');

// ---- Clients that follow each other

void Peer::leave() { _link.exchange() = NOBODY; }

void Peer::take_over() {
    constexpr unsigned CHANNELS = 9;
    constexpr char FILES = 1, CLOSE_DIRECTORY = 1, CLOSE_FILE = 4;
    if (_link.exchange() != NOBODY) {
        for (unsigned channel = 0; channel < CHANNELS; ++channel)
            if (has_channel(channel)) end_exchange(channel);
        _link.exchange() = HERE;
        if (has_channel(PACKET_CHANNEL))
            for (const char close : {CLOSE_FILE, CLOSE_DIRECTORY})
                ask(PACKET_CHANNEL, std::string{FILES, close, 0, 0});
    }
    _link.exchange() = HERE;
}

void Peer::end_exchange(unsigned channel) {
    constexpr unsigned READING_MS = 20;
    const Region& to = open_to_firmware(channel);
    const auto is_read = [&] { return !(read(to.entry + WRITTEN_BY) & OWN); };
    const auto is_announced = [this] { return _link.message_status() >> TO_FIRMWARE & 1; };
    if (channel && !is_read()) _link.exchange() = note(ASKED, channel);  // which he may not have come to
    if (!wait_for(READING_MS, is_read) && !is_announced()) announce(to);
    if (!channel) return;  // texts have no answer, and a loader may leave them unread
    wait_until_read(channel);

    const Region& from = open_from_firmware(channel);
    std::deque<std::string>& answers = _received[channel];
    const auto is_answered = [&] {
        take_message();
        if (read(from.entry + WRITTEN_BY) & FIRMWARE) take_message_of(channel);
        return !answers.empty();
    };
    const uint32_t left = _link.exchange();
    wait_for(left == note(ASKED, channel) ? PATIENCE_MS : 0, is_answered);
    const auto goes_on = [](const std::string& answer) { return answer.size() > HEADER && answer[1]; };
    const bool is_amid = left >> 8 == channel || (!answers.empty() && goes_on(answers.back()));
    answers.clear();
    if (!is_amid || (channel != RPC_CHANNEL && channel != THUMBNAIL_CHANNEL)) return;

    // For the firmware any message is an acknowledgement, or the end of a request in chunks. Amid nothing it
    // is a request that gets a short answer.
    while (goes_on(exchange(channel, acknowledgement))) {
    }
}

std::vector<Peer::Message> Peer::ask_in_chunks(unsigned channel, const Message& request) {
    std::string answer;
    for (size_t sent = 0, more = 1; more;) {
        const std::string data = request.data.substr(sent, CHUNK);
        sent += data.size();
        more = sent < request.data.size();
        const char header[HEADER] = {char(request.type), char(more ? MORE_CHUNKS : 0), char(data.size() >> 8),
                                     char(data.size())};
        answer = exchange(channel, std::string(header, HEADER) + data);
    }

    std::vector<Message> messages(1);
    for (bool first = true;; answer = exchange(channel, acknowledgement)) {
        if (answer.size() < HEADER ||
            answer.size() - HEADER != size_t(uint8_t(answer[2]) << 8 | uint8_t(answer[3])))
            throw LinkError("The firmware's answer is not as long as it says.");
        if (first) messages.back().type = uint8_t(answer[0]);
        messages.back().data += answer.substr(HEADER);
        const uint8_t flags = uint8_t(answer[1]);
        first = !(flags & MORE_CHUNKS);
        if (first && !(flags & ANOTHER_MESSAGE)) {
            _link.exchange() = HERE;
            return messages;
        }
        if (first) messages.emplace_back();
    }
}

}  // namespace tools
