/*
 * Turns what an input sends in a field into register values. fpga_input_contents must run first:
 * it makes one Contents for each input of the bank and hooks the two registers that act on access.
 * After that, show_input_contents refreshes an input's registers field by field, while a write to
 * the burst control or a read of the teletext register updates just that part in between.
 */
#include "board/fpga/ancillary/input_contents.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "board/fpga/ancillary/input_data.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_rules.h"

namespace board {
namespace {

enum Written : uint32_t { DOLBY_CONTROL = 0x1C, BURST_CONTROL = 0x1D, DID_FILTER = 0x1F, SDID_FILTER = 0x20 };
enum Read : uint32_t {
    DOLBY_STATUS = 0x14,
    BURST_STATUS = 0x16,
    BURST_HEADERS = 0x17,
    EDGES = 0x18,
    BLOCKS = 0x19,
    TELETEXT = 0x1B,
    PRESENT = 0x1C,
    LINE_21 = 0x1D,
    TIME_CODE = 0x1E,  // three
    VIDEO_INDEX = 0x21,
    PACKET_BYTES = 0x2D,
    PACKETS = 0x2E,
    DOLBY_METADATA = 0x22E,
};
constexpr uint32_t QUEUE_EMPTY = 1 << 16;

class Contents {
  public:
    Contents(RuleRegisters& bank, unsigned local)
        : _bank(bank), _local(local), _input(bank.number * fpga_design().inputs + local) {}

    void show_field(std::optional<uint64_t> field) {
        _locked = field.has_value();
        const FieldData data = field ? input_next_field(_input, *field) : FieldData();
        show(PRESENT, data.time_code | data.captions << 1);
        show_packets(data.packets);
        show_lines(data, field.value_or(0) & 1);
        show_macroblocks();
        show_bursts();
        show_dolby_metadata();
    }

    // The end marker goes out like a byte. After it the queue is empty, and further calls leave
    // QUEUE_EMPTY in the register.
    void show_next_teletext() {
        if (_teletext.empty()) return;
        show(TELETEXT, _teletext.front());
        _teletext.pop_front();
    }

    // Runs for each field and also on a write to BURST_CONTROL, so that a newly chosen group shows
    // at once. A written 2 is group 1, which is pairs 2 and 3.
    void show_bursts() {
        constexpr uint64_t ENABLED = 0x1C;
        const unsigned group = written(BURST_CONTROL) >> 1 & 3;
        const std::optional<unsigned> first = coded(2 * group), second = coded(2 * group + 1);
        show(BURST_STATUS, ENABLED | first.has_value() | second.has_value() << 1);
        show(BURST_HEADERS, uint64_t(second.value_or(0)) << 32 | first.value_or(0));
    }

  private:
    uint32_t index(uint32_t r) const { return FIRST_INPUT_REGISTER + _local * INPUT_REGISTERS + r; }
    uint64_t written(Written r) { return _bank.written(index(r)); }
    void show(uint32_t r, uint64_t value) { _bank.show(index(r), value); }

    // Nothing when the receiver is not locked, the pair is beyond the list or its entry is empty.
    std::optional<unsigned> coded(unsigned pair) const {
        const auto& types = input_signal(_input).coded;
        return _locked && pair < types.size() ? types[pair] : std::nullopt;
    }

    // The programme is 5.1 and 2, which is configuration 0.
    void show_dolby_metadata() {
        constexpr unsigned DOLBY_E = 28, CHANNELS = 8;
        const bool available = coded(written(DOLBY_CONTROL) >> 2 & 15) == DOLBY_E;
        show(DOLBY_STATUS, available);
        const std::vector<double>& peaks = input_signal(_input).audio;
        // Held at 0 before the cast, as a negative double has no defined uint64_t value: -20 dB
        // gives 747, and from about -90 dB down it is 0.
        const auto word = [](double dB) { return uint64_t(std::max(std::round(960 + dB / 0.094), 0.0)); };
        for (unsigned c = 0; c < CHANNELS && available; ++c) {
            show(DOLBY_METADATA + 1 + c, c < peaks.size() ? word(peaks[c]) : 0);
            show(DOLBY_METADATA + 1 + CHANNELS + c, c < peaks.size() ? word(peaks[c] + RMS_OF_PEAK_DB) : 0);
        }
    }

    bool passes_filter(const AncPacket& packet) {
        const uint64_t dids = written(DID_FILTER), sdids = written(SDID_FILTER);
        // Byte n of both filters makes slot n, eight in all. A slot whose DID is 0 matches
        // nothing, and the casts drop the two upper bits of the packet's words.
        for (unsigned shift = 0; shift < 64 && packet.size() >= 2; shift += 8)
            if (uint8_t(packet[0]) && uint8_t(packet[0]) == uint8_t(dids >> shift) &&
                uint8_t(packet[1]) == uint8_t(sdids >> shift))
                return true;
        return false;
    }

    void show_packets(const std::vector<AncPacket>& packets) {
        constexpr unsigned WORDS_A_REGISTER = 6;
        uint64_t words = 0;
        unsigned count = 0, registers = 0;
        const auto flush = [&] {
            show(PACKETS + registers++, words);
            words = count = 0;
        };
        // Packets follow each other without a gap, even inside a register. The byte count covers
        // whole registers: a single packet of 7 words takes two, so 16 bytes.
        for (const AncPacket& packet : packets) {
            if (!passes_filter(packet)) continue;
            for (const uint64_t word : packet) {
                words |= (word & 0x3FF) << 10 * count;
                if (++count == WORDS_A_REGISTER) flush();
            }
        }
        if (count) flush();
        show(PACKET_BYTES, 8 * registers);
    }

    void show_lines(const FieldData& data, unsigned field) {
        constexpr unsigned HAS_PAIR = 1 << 16, QUEUE_BYTES = 512;
        show(LINE_21,
             field << 17 | (data.line21.size() == 2 ? HAS_PAIR | data.line21[0] << 8 | data.line21[1] : 0));
        for (unsigned n = 0; n < 3; ++n) show(TIME_CODE + n, data.time_code_bits >> 24 * n & 0xFFFFFF);
        show(VIDEO_INDEX, data.video_index);
        // A batch that does not fit is dropped whole, so that no packet is cut. With nothing read,
        // four batches of 126 bytes fit; the end marker counts too.
        if (data.teletext.empty() || _teletext.size() + data.teletext.size() > QUEUE_BYTES) return;
        // The old end marker has to go, or a reader would stop before the new bytes.
        if (!_teletext.empty()) _teletext.pop_back();
        _teletext.insert(_teletext.end(), data.teletext.begin(), data.teletext.end());
        _teletext.push_back(QUEUE_EMPTY);
    }

    void show_macroblocks() {
        constexpr uint64_t ALL_EDGES = 9999, ALL_BLOCKS = 8100, FLAT_BLOCKS = 810;
        const uint64_t on_grid = input_signal(_input).blocky ? 9000 : 1000;
        show(EDGES, _locked ? ALL_EDGES << 42 | on_grid << 21 | on_grid : 0);
        show(BLOCKS, _locked ? FLAT_BLOCKS << 42 | ALL_BLOCKS << 21 | ALL_EDGES : 0);
    }

    RuleRegisters& _bank;
    const unsigned _local, _input;
    bool _locked = false;
    std::deque<uint32_t> _teletext;  // what reads will find; the last is QUEUE_EMPTY, which stays
};

std::vector<Contents>& contents_of(const RuleRegisters& bank) {
    static auto* const banks = new std::vector<Contents>[2];
    return banks[bank.number];
}

// Finds the input from the register's index: 0x1041D is 0x41D past the first, and divided by 0x400
// that gives input 1. Further arguments of the callback are ignored.
template <void (Contents::*action)(), class... Value>
void tell(RuleRegisters& bank, uint32_t index, Value...) {
    (contents_of(bank)[(index - FIRST_INPUT_REGISTER) / INPUT_REGISTERS].*action)();
}

}  // namespace

void show_input_contents(RuleRegisters& bank, unsigned local, std::optional<uint64_t> field) {
    contents_of(bank)[local].show_field(field);
}

void fpga_input_contents(RuleRegisters& bank) {
    // A bank beyond those of the design gets no inputs. The loop has to run upwards from 0,
    // because a Contents is found by its position.
    const unsigned inputs = bank.number < fpga_design().banks ? fpga_design().inputs : 0;
    for (unsigned local = 0; local < inputs; ++local) contents_of(bank).emplace_back(bank, local);
    bank.add(
        {
            {FIRST_INPUT_REGISTER + TELETEXT, QUEUE_EMPTY, nullptr, tell<&Contents::show_next_teletext>},
            {FIRST_INPUT_REGISTER + BURST_CONTROL, 0, tell<&Contents::show_bursts>},
        },
        inputs, INPUT_REGISTERS);
}

}  // namespace board
