// The cues of SCTE 104: a message of several operations, of which three matter.
#include <algorithm>
#include <iterator>
#include <utility>

#include "lib/avm/ancillary/payloads.h"
#include "libvisin/video/ancillary_data.h"

namespace mv {
namespace {

using namespace visin;

// Its five types are events and GPIs in the same order.
void splice_request(ByteReader& data, Scte104Cues& cues) {
    const u32 type = data.byte() - 1u;
    if (type > SCTE104_SPLICE_CANCEL - SCTE104_SPLICE_START) return;
    cues.events |= 1 << (SCTE104_SPLICE_START + type);
    cues.gpis |= 1 << type;
}

void segmentation_descriptor(ByteReader& data, Scte104Cues& cues) {
    static constexpr u8 type_of_event[] = {0x10, 0x11, 0x20, 0x21, 0x30, 0x31,
                                           0x32, 0x33, 0x34, 0x35, 0x22, 0x23};
    data.bytes(4);  // its id
    if (const bool cancelled = data.byte(); cancelled) return;
    data.bytes(3);            // duration, the type of the programme's id
    data.bytes(data.byte());  // that id
    const u8 type = data.byte();
    for (u32 event = 0; event < std::size(type_of_event); ++event)
        if (type == type_of_event[event]) cues.events |= 1 << event;

    data.bytes(3);  // the segment's number, how many there are, frames of the duration
    const bool unrestricted = data.byte(), webAllowed = data.byte(), noBlackout = data.byte();
    if (unrestricted || data.failed()) return;
    if (!webAllowed) cues.events |= 1 << SCTE104_WEB_RESTRICTION;
    if (!noBlackout) cues.events |= 1 << SCTE104_REGIONAL_BLACKOUT;
}

}  // namespace

// A packet doesn't tell its number, but the length that the message gives itself shows a gap.
ByteSpan Scte104Message::add(ByteSpan packet) {
    enum : u8 { IS_FOLLOWED = 2, CONTINUES = 4 };
    if (packet.empty()) return {};
    const u8 flags = packet[0];
    const ByteSpan part = packet.subspan(1);
    if (!(flags & CONTINUES)) drop();
    if (flags & CONTINUES && !_length) return {};  // its beginning is lost
    if (part.size() > sizeof _bytes - _length) {
        drop();
        return {};
    }
    std::ranges::copy(part, _bytes + _length);
    _length += u32(part.size());
    if (flags & IS_FOLLOWED) return {};
    return {_bytes, std::exchange(_length, 0)};
}

Scte104Cues scte104_cues(ByteSpan bytes) {
    constexpr u32 MULTIPLE_OPERATIONS = 0xFFFF, TIME_SIGNAL_GPI = 1 << 5;
    enum Operation : u32 { SPLICE = 0x101, TIME_SIGNAL = 0x104, SEGMENTATION = 0x10B };
    static constexpr u8 time_stamp_bytes[] = {0, 6, 4, 2};

    ByteReader header(bytes);
    if (header.number(2) != MULTIPLE_OPERATIONS) return {};
    ByteReader message(header.bytes(header.number(2) - 4));  // its size counts those two numbers
    message.bytes(6);                                        // versions, sender, number, stream
    const u8 timeType = message.byte();
    if (timeType >= std::size(time_stamp_bytes)) return {};
    message.bytes(time_stamp_bytes[timeType]);

    Scte104Cues cues = {};
    for (u32 operations = message.byte(); operations; --operations) {
        const u32 operation = message.number(2);
        ByteReader data(message.bytes(message.number(2)));
        if (operation == SPLICE) splice_request(data, cues);
        if (operation == TIME_SIGNAL) cues.gpis |= TIME_SIGNAL_GPI;
        if (operation == SEGMENTATION) segmentation_descriptor(data, cues);
    }
    return message.failed() ? Scte104Cues{} : cues;
}

}  // namespace mv
