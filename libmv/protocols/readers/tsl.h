// The TSL protocols 3.1, 4.0 and 5.0. A message writes the first line and the tallies of the display that it
// addresses. The other core has framed it, so no checksum or byte count is looked at.
#pragma once
#include "libmv/protocols/umd_store.h"

namespace mv {

// A TSL tally has two bits.
constexpr s32 umd_tsl_tally_code(u32 tally) { return tally < 4 ? s32(tally + 1) : 1; }
constexpr s32 umd_tsl5_tally_code(u32 tally) { return umd_tsl_tally_code(tally); }
constexpr s32 umd_tsl_color_byte(u32 tally) { return tally < 4 ? s32(tally * 0x55) : 0; }

// ---- 3.1 and 4.0
constexpr u32 TSL31_BYTES = 18, TSL40_BYTES = 22, TSL_TEXT_LENGTH = 16;

struct TslReader {
    u32 protocol = 0, index = 0;
};

inline void umd_tsl_init(TslReader* reader, u32 protocol, u32 index) { *reader = {protocol, index}; }
void umd_tsl31_process(TslReader* reader, const u8* message);  // which must be whole
void umd_tsl40_process(TslReader* reader, const u8* message);
void umd_tsl_text_filter(const u8* characters, UmdUpdate* update);  // what can't be printed becomes a space

// ---- 5.0
struct Tsl5Reader {
    u32 index = 0;
};

void umd_tsl5_init(Tsl5Reader* reader, u32 index);
void umd_tsl5_process(Tsl5Reader* reader, u32 length, const u8* packet);  // as far as its messages are whole

// Give an update the text that the first line has now. They return as umd_record_get does.
int umd_tsl_text_from_record(u32 id, UmdUpdate* update);
int umd_tsl5_text_from_record(u32 id, UmdUpdateUtf32* update);

}  // namespace mv
