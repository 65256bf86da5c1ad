/*
 * Keeps what the firmware hands to the encoders and encapsulators, so that it can be read back as
 * packets and headers. Encoders also produce queue entries, one a frame, reckoned from the clock
 * when the queue is read. Packets arrive a byte at a time and count only once handed over; header
 * words are stored under the index written before them.
 */
#include "board/fpga/outputs/fpga_encoders.h"

#include <array>
#include <map>

#include "board/fpga/fpga_rules.h"
#include "board/fpga/outputs/fpga_outputs.h"
#include "board/processor/clock.h"

namespace board {

// ---- Encoders

constexpr uint32_t ENCODER = 0x28000, ENCODER_STRIDE = 0x1000, MOST_ENCODERS = 2;
enum : uint32_t { QUEUE_STATUS = 516, QUEUE = 536, MEMORY_STATUS = 0x300, STATUS = 0x301, READY = 0x302 };
enum : uint32_t { VIDEO_ON = 0x305, RESET = 0x306, PACKETS = 0x309 };

struct Encoder {
    using Memory = std::array<std::string, 2>;
    // Bytes go into the first; encoder_packet() sees only the second, so never a packet half
    // written.
    Memory filling[2], handed_over[2];
    uint64_t next_frame = UINT64_MAX;  // when the oldest entry that nobody has read is made
    bool stalled = false;
};
static Encoder& encoder_of(unsigned bank, unsigned number) {
    static auto* const encoders = new Encoder[2][MOST_ENCODERS];
    return encoders[bank][number];
}
static Encoder& encoder_at(RuleRegisters& bank, uint32_t index) {
    return encoder_of(bank.number, (index - ENCODER) / ENCODER_STRIDE);
}

// Only 1 turns it on, and the first entry is due a frame later. UINT64_MAX is a time that never
// comes.
static void switch_video(RuleRegisters& bank, uint32_t index, uint64_t on) {
    encoder_at(bank, index).next_frame = on == 1 ? clock_now + fpga_frame_ticks() : UINT64_MAX;
}
static void reset(RuleRegisters& bank, uint32_t index, uint64_t) { encoder_at(bank, index).stalled = false; }
void encoder_stall(unsigned bank, unsigned encoder) { encoder_of(bank, encoder).stalled = true; }

static void take_entry(RuleRegisters& bank, uint32_t index) {
    constexpr uint64_t THERE_WAS_NONE = 1 << 11;
    Encoder& e = encoder_at(bank, index);
    const bool there = !e.stalled && e.next_frame <= clock_now;
    // One frame on, not on from now, so unread entries add up: three frames after the start three
    // reads succeed and the fourth finds none. Those that came due during a stall are still there
    // after a reset.
    if (there) e.next_frame += fpga_frame_ticks();
    bank.show(index - QUEUE + QUEUE_STATUS, there ? 0 : THERE_WAS_NONE);
}

static void take_packet_byte(RuleRegisters& bank, uint32_t index, uint64_t word) {
    constexpr unsigned WRITE = 17, DONE = 19;
    Encoder& e = encoder_at(bank, index);
    for (const unsigned memory : {0, 1}) {
        // Before the write, so a byte in the same word belongs to the next packet. The bytes are
        // copied and not cleared: those not written again stay.
        if (word >> (DONE + memory) & 1) e.handed_over[memory] = e.filling[memory];
        if (!(word >> (WRITE + memory) & 1)) continue;
        // Bits 0 to 7 are the byte, 8 the slot, 9 to 16 the position. 0x20541 puts 0x41 at
        // position 2 of slot 1 in memory 0.
        std::string& packet = e.filling[memory][word >> 8 & 1];
        const size_t at = word >> 9 & 0xFF;
        packet.resize(std::max(packet.size(), at + 1));
        packet[at] = char(word);
    }
}
std::string encoder_packet(unsigned bank, unsigned encoder, unsigned memory, unsigned slot) {
    return encoder_of(bank, encoder).handed_over[memory][slot];
}

// ---- Encapsulators

enum : uint32_t { PORT = 0x20000, PORT_STRIDE = 0x800, MOST_PORTS = 12, WORD_INDEX = 0x100, WORD = 0x101 };

// A word that was never written is created as 0, which makes its channel's header empty.
static uint64_t& header_word(unsigned bank, unsigned port, uint64_t index) {
    static auto* const words = new std::map<std::array<uint64_t, 3>, uint64_t>;
    return (*words)[{bank, port, index}];
}
// The index is not advanced here: WORD_INDEX must be written before each word that goes elsewhere.
static void take_header_word(RuleRegisters& bank, uint32_t index, uint64_t word) {
    header_word(bank.number, (index - PORT) / PORT_STRIDE, bank.written(index - WORD + WORD_INDEX)) = word;
}

// A channel has 32 words. The first tells the header's length: its last 16-bit word.
std::string encapsulator_header(unsigned bank, unsigned port, unsigned channel) {
    const unsigned last = uint8_t(header_word(bank, port, 32 * channel));
    std::string header;
    // Low byte first, from the channel's second word on. A last word of 20 means 2 * 21 = 42
    // bytes, out of words 1 to 6; 0 means no header.
    for (unsigned i = 0; last && i < 2 * (last + 1); ++i)
        header += char(header_word(bank, port, 32 * channel + 1 + i / 8) >> i % 8 * 8);
    return header;
}

void fpga_encoders(RuleRegisters& bank) {
    bank.add(
        {
            {ENCODER | QUEUE_STATUS, 0},
            {ENCODER | QUEUE, 0, nullptr, take_entry},
            {ENCODER | MEMORY_STATUS, 0},
            {ENCODER | STATUS, 0},
            {ENCODER | READY, 3},  // both memories, for a packet
            {ENCODER | VIDEO_ON, 0, switch_video},
            {ENCODER | RESET, 0, reset},
            {ENCODER | PACKETS, 0, take_packet_byte},
        },
        MOST_ENCODERS, ENCODER_STRIDE);
    // Twelve ports end at 0x26000, below the encoders.
    bank.add({{PORT | WORD, 0, take_header_word}}, MOST_PORTS, PORT_STRIDE);
}

}  // namespace board
