// The codes that protect teletext (ETS 300 706). Decoders add to a count of errors: 1 for one that can't be
// corrected, so that the low 8 bits count those, and 256 for one that was.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 WST_UNCORRECTABLE = 1, WST_CORRECTED = 256;
constexpr bool wst_failed(u32 errors) { return errors % WST_CORRECTED; }

u8 toHamming8(u32 byte);
u32 toHamming24(u32 data);  // the byte that is sent first is the lowest
u8 decodeHamming84(u8 byte, u32* errors);
u32 decodeHamming2418(const u8 bytes[3], u32* errors);  // 0x3FFFF when it can't be corrected
constexpr bool isOddParity(u8 byte) { return __builtin_parity(byte); }

u16 crc16Idl(u16 crc, const u8* data, u32 length);  // of independent data; it starts from 0

}  // namespace mv
