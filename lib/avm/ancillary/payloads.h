// What the bytes of ancillary packets say. They come from outside: one that is damaged gives nothing.
#pragma once
#include <optional>

#include "lib/avm/ancillary/byte_reader.h"
#include "libvisin/input_status.h"

namespace mv {

// Of a caption distribution packet (ST 334-2): three bytes each, a type and a pair.
std::optional<ByteSpan> cdp_caption_data(ByteSpan packet);

// Of a subtitling distribution packet (OP-47): lines of teletext, each with its run-in and framing code.
constexpr u32 OP47_LINE_BYTES = 45;
std::optional<ByteSpan> op47_lines(ByteSpan packet);

std::optional<u8> afd_word(ByteSpan packet);  // ST 2016-3, as AncillaryData keeps it

// The 64 bits of ST 12-1, the first one lowest.
std::optional<u64> atc_time_code(ByteSpan packet);  // ST 12-2, if it is that of the picture (VITC)
bool time_code_text(u64 bits, char (&text)[12]);    // "HH:MM:SS:FF"; false: these are no digits
u32 time_code_user_bits(u64 bits);                  // as four characters, the first is the highest

// Of an SCTE 104 message, as InputEvents takes them.
struct Scte104Cues {
    u32 events, gpis;
};
Scte104Cues scte104_cues(ByteSpan message);

// Joins the packets (ST 2010) of a message that one can't hold. If any is missing, the message is dropped.
class Scte104Message {
  public:
    ByteSpan add(ByteSpan packet);  // returns the message with its last packet, until the next one is added
    void drop() { _length = 0; }

  private:
    u8 _bytes[4096];
    u32 _length = 0;
};

std::optional<clip_status_t> clip_record(ByteSpan packet);  // of a playout server

}  // namespace mv
