/*
 * Decides what an input sends in a field. The input_queue functions fill the queues of each input;
 * input_next_field refills empty ones when the signal's settings ask for it, takes a field's share
 * from them and adds time code and AFD. Teletext and time code leave as plain data on SD and as
 * ancillary packets otherwise. Each call uses up queued data, so it must come once a field.
 */
#include "board/fpga/ancillary/input_data.h"

#include <algorithm>
#include <deque>
#include <utility>

namespace board {
namespace {

using Queue = std::deque<uint8_t>;

struct Queues {
    std::deque<AncPacket> packets;
    Queue line21[2], teletext;
    Queue dtv;  // as a packet carries it: each pair after its type
    bool repeatsCaptions = false, repeatsTeletext = false;
};
Queues& queues_of(unsigned input) {
    static auto* const all = new std::vector<Queues>(INPUT_SIGNALS);
    return all->at(input);
}

void put(Queue& queue, const Bytes& bytes) { queue.insert(queue.end(), bytes.begin(), bytes.end()); }

Bytes take(Queue& queue, size_t most) {
    const auto end = queue.begin() + std::min(most, queue.size());
    const Bytes bytes(queue.begin(), end);
    queue.erase(queue.begin(), end);
    return bytes;
}

// Bit 2 marks a pair as valid and bits 0 and 1 give its type, so 0xFA is type 2 without the valid
// bit.
constexpr uint8_t VALID_PAIR = 0xFC;  // | 0 or 1: that field of line 21; 2: digital captions, 3: their start
constexpr uint8_t PADDING = 0xFA;     // of digital captions

// ---- What the words of a signal send

std::string name_of(unsigned input) { return "Input " + std::to_string(input + 1); }

// Who stops repeating them takes back what has not gone out.
void follow_words(const InputSignal& signal, Queues& queues) {
    // True only in the field where the setting goes from on to off; while it stays off, bytes
    // queued from elsewhere are left alone.
    if (std::exchange(queues.repeatsCaptions, signal.captions) && !signal.captions)
        for (Queue* queue : {&queues.line21[0], &queues.line21[1], &queues.dtv}) queue->clear();
    if (std::exchange(queues.repeatsTeletext, signal.teletext) && !signal.teletext) queues.teletext.clear();
}

void repeat_captions(unsigned input, const Queues& queues, bool sd) {
    // Each queue is refilled when it has run empty, so a message goes out whole before it starts
    // again, and the three repeat at their own pace.
    if (queues.line21[0].empty()) {
        const Bytes load = line21_control(0x14, 0x20) + line21_control(0x14, 0x2E);
        const Bytes row_15_column_12 = line21_control(0x14, 0x76), show = line21_control(0x14, 0x2F);
        input_queue_line21(input, 0,
                           with_parity(load + row_15_column_12 + line21_text(name_of(input)) + show));
    }
    if (queues.line21[1].empty()) {
        const Bytes tv_pg = {0x48, 0x44};
        input_queue_line21(input, 1,
                           with_parity(xds_packet(1, 3, bytes_of(name_of(input))) + xds_packet(1, 5, tv_pg)));
    }
    if (queues.dtv.empty()) {
        const uint8_t middle = sd ? 60 : 85;  // of 32 or 42 columns, in fifths
        // With a name of seven characters the packet has 18 bytes, which is 9 pairs. A field takes
        // eight, so it needs two fields.
        const Bytes window_in_row_14 = {0x98, 0x20, 70, middle, 0, 7, 0}, form_feed = {0x0C};
        input_queue_dtv(input,
                        dtv_packet(dtv_block(1, window_in_row_14 + form_feed + bytes_of(name_of(input)))));
    }
}

void repeat_teletext(unsigned input) {
    const std::string double_yellow_boxed = "\x0D\x03\x0B\x0B", end_of_box = "\x0A\x0A";
    // Three packets of 42 bytes, just what send_teletext takes in one field. The second header
    // ends the page before it.
    input_queue_teletext(
        input, teletext_header(0x888, TELETEXT_ERASE | TELETEXT_SUBTITLE) +
                   teletext_row(0x888, 22,
                                std::string(12, ' ') + double_yellow_boxed + name_of(input) + end_of_box) +
                   teletext_header(0x8FF));
}

// From 10:00:00:00 at power-up, with "IN01" and so on as its user bits.
// Above 30 a second, frames count in twos.
uint64_t time_code_of(unsigned input, uint64_t field, const SignalFormat& format) {
    const unsigned fields_a_frame = format.field_rate > 30 ? 2 : 1, number = input + 1;
    // At 60 fields a second, field 90 is one second and 30 fields, which are halved to 15 frames:
    // 10:00:01:15.
    const uint64_t seconds = 10 * 3600 + field / format.field_rate;
    return time_code(seconds / 3600 % 24, seconds / 60 % 60, seconds % 60,
                     field % format.field_rate / fields_a_frame,
                     'I' << 24 | 'N' << 16 | ('0' + number / 10) << 8 | ('0' + number % 10));
}

uint16_t video_index_of(const SignalFormat& format, unsigned afd) {
    constexpr unsigned PRESENT = 0x8000, Y_CB_CR_422 = 0x22;
    return uint16_t(PRESENT | (afd & 7) << 11 | (format.total_lines == 525 ? 1 : 2) << 8 | Y_CB_CR_422);
}

// ---- How it travels

void send_captions(Queues& queues, bool sd, unsigned field, FieldData& out) {
    constexpr unsigned DTV_PAIRS = 8;
    Bytes triples;
    if (sd) out.line21 = take(queues.line21[field], 2);
    for (uint8_t n = 0; n < 2 && !sd; ++n)
        if (!queues.line21[n].empty())
            triples = std::move(triples) + Bytes{uint8_t(VALID_PAIR | n)} + take(queues.line21[n], 2);
    triples = std::move(triples) + take(queues.dtv, 3 * DTV_PAIRS);
    if (!triples.empty()) out.packets.push_back(anc_packet(0x61, 0x01, caption_distribution_data(triples)));
    out.captions = !triples.empty() || !out.line21.empty();
}

void send_teletext(Queues& queues, bool sd, FieldData& out) {
    if (queues.teletext.empty()) return;
    const Bytes packets = take(queues.teletext, 3 * 42);
    if (sd)
        out.teletext = packets;
    else
        out.packets.push_back(anc_packet(0x43, 0x02, subtitling_distribution_data(packets)));
}

void send_packets(Queues& queues, FieldData& out) {
    size_t words = 0;
    for (const AncPacket& packet : out.packets) words += packet.size();
    for (; !queues.packets.empty(); queues.packets.pop_front()) {
        // The sum includes what is already in the field. The first packet that does not fit stays
        // queued with those behind it, so that their order holds.
        if ((words += queues.packets.front().size()) > ANC_BUFFER_WORDS) return;
        out.packets.push_back(std::move(queues.packets.front()));
    }
}

}  // namespace

void input_queue_packet(unsigned input, const AncPacket& packet) {
    queues_of(input).packets.push_back(packet);
}
void input_queue_teletext(unsigned input, const Bytes& packets) { put(queues_of(input).teletext, packets); }
void input_queue_line21(unsigned input, unsigned field, const Bytes& pairs) {
    put(queues_of(input).line21[field], pairs);
}
void input_queue_dtv(unsigned input, const Bytes& packet) {
    // The first pair is marked as a start. The bound leaves out an odd last byte, and an empty
    // packet queues nothing.
    for (size_t n = 0; n + 1 < packet.size(); n += 2)
        put(queues_of(input).dtv, {uint8_t(VALID_PAIR | (n ? 2 : 3)), packet[n], packet[n + 1]});
}

void input_queue_dtv_padding(unsigned input, unsigned pairs) {
    // Padding takes up room like data: eight pairs fill a field's share and delay what is queued
    // behind them.
    for (; pairs; --pairs) put(queues_of(input).dtv, {PADDING, 0, 0});
}

bool input_queues_empty(unsigned input) {
    const Queues& q = queues_of(input);
    return q.packets.empty() && q.line21[0].empty() && q.line21[1].empty() && q.teletext.empty() &&
           q.dtv.empty();
}

FieldData input_next_field(unsigned input, uint64_t field) {
    const InputSignal& signal = input_signal(input);
    const bool sd = signal.format->rate_code == 0;
    Queues& queues = queues_of(input);
    // Comes before the refill and the sending, so that a setting just switched off sends nothing
    // more of its queue in this field.
    follow_words(signal, queues);
    if (signal.captions) repeat_captions(input, queues, sd);
    if (signal.teletext && queues.teletext.empty()) repeat_teletext(input);

    FieldData out;
    send_captions(queues, sd, field & 1, out);
    send_teletext(queues, sd, out);
    if ((out.time_code = signal.time_code)) {
        const uint64_t bits = time_code_of(input, field, *signal.format);
        if (sd)
            out.time_code_bits = bits;
        else
            out.packets.push_back(anc_packet(0x60, 0x60, time_code_data(bits)));
    }
    if (signal.afd) out.packets.push_back(anc_packet(0x41, 0x05, afd_data(*signal.afd, !sd)));
    if (signal.afd && sd) out.video_index = video_index_of(*signal.format, *signal.afd);
    // Comes last, because its word limit has to count the packets added above.
    send_packets(queues, out);
    return out;
}

}  // namespace board
