// What the network stack and many others share: addresses as text, error codes with their texts and a
// slot allocator. An IPv4 address is a plain number, its first octet on top; it is
// turned into bytes only where a packet begins.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct tod_time;

// The dotted text, in one of eight buffers that take turns.
const char* inet_ntoa(u32 address);
// Up to four decimal fields with any one character between them. Unchecked: a field above 255 carries.
u32 inet_addr(const char* text);
// 1 and the address, or 0 when the text doesn't begin with a sound one.
int inet_aton(const char* text, u32* address);
// 0 and the six bytes of "00:11:22:aa:bb:cc", else -1.
int ether_aton(const char* text, u8* address);
// 1 and `count` bytes (at most 6) written as numbers in `base` with a separator between them, else 0.
int parse_fields(const char* text, u8* output, u32 count, char separator, u32 base);

enum net_error : s32 {
    NET_TIMEOUT = 1,
    NET_NO_BUFFERS,
    NET_HOST_UNREACHABLE,
    NET_HOST_DOWN,
    NET_DOWN,
    NET_UNREACHABLE,
    NET_CONNECTION_REFUSED,
    NET_CONNECTION_RESET,
    NET_IS_CONNECTED,
    NET_NOT_CONNECTED,
    NET_ALREADY,
    NET_INVALID_PARAMETER,
    NET_BROKEN_PIPE,
    NET_CONNECTION_ABORTED,
    NET_ADDRESS_IN_USE,
    NET_ADDRESS_NOT_AVAILABLE,
    NET_WOULD_BLOCK,
    NET_NO_PROTOCOL_OPTION,
    NET_MESSAGE_SIZE,
    NET_FAMILY_NOT_SUPPORTED,
    NET_TOO_MANY_FILES,
    NET_IN_PROGRESS,
    NET_AGAIN,
    NET_IO_ERROR,
    NET_NO_DEVICE,
    NET_NO_SPACE,
    NET_NO_FILE,
    NET_NOT_A_DIRECTORY,
    NET_IS_A_DIRECTORY,
    NET_FILE_EXISTS,
    NET_NAME_TOO_LONG,
    NET_BUSY,
};
const char* strerror(int code);

// Hands out the next free slot from the last one (`cursor`) on, or -1. `used` has `max` words, 0 where free.
int slot_alloc(u32 max, u32* used, u32* count, u32* cursor);
void slot_free(u32 slot, u32* used, u32* count);

int get_timeofday(tod_time* time, void* unused = nullptr);

}  // namespace mv
