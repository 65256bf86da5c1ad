// What the signals carry beside their pictures. What is queued for an input goes out with its next fields,
// once its receiver is locked: in the lines of an SD signal where they can carry it, else in packets. The
// words of input_signal.h queue fixed things whenever their queue is empty.
//     input_queue_line21(4, 0, with_parity(line21_control(0x14, 0x29) + line21_text("Hello")));
#pragma once
#include "board/fpga/ancillary/formats.h"
#include "board/fpga/inputs/input_signal.h"

namespace board {

// As many at once as the receiver's buffer holds.
void input_queue_packet(unsigned input, const AncPacket& packet);
void input_queue_line21(unsigned input, unsigned field, const Bytes& pairs);  // one a field; field 0 or 1
void input_queue_dtv(unsigned input, const Bytes& packet);                    // of digital captions
void input_queue_dtv_padding(unsigned input, unsigned pairs);                 // eight a field
void input_queue_teletext(unsigned input, const Bytes& packets);              // three a field
bool input_queues_empty(unsigned input);

// ---- For the receiver
struct FieldData {
    std::vector<AncPacket> packets;
    bool captions = false, time_code = false;
    // Of the lines of standard definition
    Bytes line21, teletext;
    uint64_t time_code_bits = 0;
    uint16_t video_index = 0;
};
constexpr unsigned ANC_BUFFER_WORDS = 512 * 6;
FieldData input_next_field(unsigned input, uint64_t field);  // which counts from power-up

}  // namespace board
