#include "tools/peer.h"

#include <algorithm>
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

class Peer::Lock {
  public:
    Lock(Peer& peer, unsigned number)
        : _word(reinterpret_cast<uint32_t*>(peer.at(LOCK_WORDS + 4 * number, 4))) {
        const auto take = [this] {
            uint32_t free = 0;
            return __atomic_compare_exchange_n(_word, &free, ~0u, false, __ATOMIC_ACQUIRE, __ATOMIC_RELAXED);
        };
        if (!peer.wait_for(PATIENCE_MS, take))
            throw LinkError("The firmware holds lock word " + std::to_string(number) + ".");
    }
    ~Lock() { __atomic_store_n(_word, 0, __ATOMIC_RELEASE); }

  private:
    uint32_t* _word;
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
const Peer::Region& Peer::open_to_firmware(unsigned channel) { return open(region_to_firmware(channel)); }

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

void Peer::send(unsigned channel, std::string_view message) {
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
    }
    // Another channel's message may have been announced while this one waited for its lock.
    wait_for(PATIENCE_MS, [this] { return !(_link.message_status() >> TO_FIRMWARE & 1); });
    _link.message_write(TO_FIRMWARE, to.handle);
}

void Peer::take_message() {
    if (!(_link.message_status() >> FROM_FIRMWARE & 1)) return;
    const uint32_t handle = _link.message_read(FROM_FIRMWARE);
    const std::string name = region(read(CONTROL_AREA + REGION_TABLE) + handle * ENTRY_BYTES).name;
    unsigned channel = 0;
    if (name != "mpi_default_channel_down" && std::sscanf(name.c_str(), "_mpi_channel_%u_up", &channel) != 1)
        throw LinkError("The firmware announces a message in \"" + name + "\".");

    const Region& from = open(name);
    const Lock lock(*this, CHANNEL_LOCK + channel);
    const uint32_t length = std::min(read(from.entry + VALID_LENGTH), from.length);
    const auto* bytes = reinterpret_cast<const char*>(at(from.memory + read(from.entry + OFFSET), length));
    if (length) _received[channel].emplace_back(bytes, length);  // else it was read with the one before it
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

std::string Peer::ask(unsigned channel, std::string_view message) {
    send(channel, message);
    if (auto answer = receive(channel, PATIENCE_MS)) return *std::move(answer);
    throw LinkError("The firmware does not answer on channel " + std::to_string(channel) + ".");
}

// ---- Chunks: type, flags, the number of bytes (16 bits), the bytes

enum : uint8_t { ANOTHER_MESSAGE = 1, MORE_CHUNKS = 2 };
constexpr size_t HEADER = 4, CHUNK = 65531;
static const std::string acknowledgement(HEADER, '\0');

void Peer::drop_unread() {
    for (const unsigned channel : {RPC_CHANNEL, THUMBNAIL_CHANNEL}) {
        for (auto left = receive(channel, 0); left && left->size() > HEADER && left->at(1);) {
            send(channel, acknowledgement);
            left = receive(channel);
        }
    }
    _received.clear();
}

std::vector<Peer::Message> Peer::ask_in_chunks(unsigned channel, const Message& request) {
    std::string answer;
    for (size_t sent = 0, more = 1; more;) {
        const std::string data = request.data.substr(sent, CHUNK);
        sent += data.size();
        more = sent < request.data.size();
        const char header[HEADER] = {char(request.type), char(more ? MORE_CHUNKS : 0), char(data.size() >> 8),
                                     char(data.size())};
        answer = ask(channel, std::string(header, HEADER) + data);
    }

    std::vector<Message> messages(1);
    for (bool first = true;; answer = ask(channel, acknowledgement)) {
        if (answer.size() < HEADER ||
            answer.size() - HEADER != size_t(uint8_t(answer[2]) << 8 | uint8_t(answer[3])))
            throw LinkError("The firmware's answer is not as long as it says.");
        if (first) messages.back().type = uint8_t(answer[0]);
        messages.back().data += answer.substr(HEADER);
        const uint8_t flags = uint8_t(answer[1]);
        first = !(flags & MORE_CHUNKS);
        if (first && !(flags & ANOTHER_MESSAGE)) return messages;
        if (first) messages.emplace_back();
    }
}

}  // namespace tools
