// Numbers as bytes in a stated order: for everything that leaves the program or comes into it (flash, files,
// packets, messages to the other core). No alignment is needed.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u16 swap16(u16 v) { return __builtin_bswap16(v); }
constexpr u32 swap32(u32 v) { return __builtin_bswap32(v); }
constexpr u64 swap64(u64 v) { return __builtin_bswap64(v); }

inline u16 load_be16(const void* from) {
    const u8* b = static_cast<const u8*>(from);
    return u16(b[0] << 8 | b[1]);
}
inline u32 load_be32(const void* from) {
    const u8* b = static_cast<const u8*>(from);
    return u32(b[0]) << 24 | u32(b[1]) << 16 | u32(b[2]) << 8 | b[3];
}
inline u64 load_be64(const void* from) {
    const u8* b = static_cast<const u8*>(from);
    return u64(load_be32(b)) << 32 | load_be32(b + 4);
}
inline u16 load_le16(const void* from) { return swap16(load_be16(from)); }
inline u32 load_le32(const void* from) { return swap32(load_be32(from)); }
inline u64 load_le64(const void* from) { return swap64(load_be64(from)); }

inline void store_be16(void* to, u16 v) {
    u8* b = static_cast<u8*>(to);
    b[0] = u8(v >> 8);
    b[1] = u8(v);
}
inline void store_be32(void* to, u32 v) {
    u8* b = static_cast<u8*>(to);
    b[0] = u8(v >> 24);
    b[1] = u8(v >> 16);
    b[2] = u8(v >> 8);
    b[3] = u8(v);
}
inline void store_be64(void* to, u64 v) {
    u8* b = static_cast<u8*>(to);
    store_be32(b, u32(v >> 32));
    store_be32(b + 4, u32(v));
}
inline void store_le16(void* to, u16 v) { store_be16(to, swap16(v)); }
inline void store_le32(void* to, u32 v) { store_be32(to, swap32(v)); }
inline void store_le64(void* to, u64 v) { store_be64(to, swap64(v)); }

}  // namespace mv
