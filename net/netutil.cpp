/*
 * Converts addresses between text and numbers, names error codes and hands out the slots of a
 * table. The strict parsers share parse_fields, which checks every field, while inet_addr takes
 * nearly anything. Only inet_ntoa keeps state of its own; the slot functions work on the caller's
 * table, count and cursor and take no lock.
 */
#include "net/netutil.h"

#include <cstring>

#include "bsp/time/tod.h"
#include "lib/util/bytes.h"
#include "lib/util/format.h"
#include "lib/util/number.h"

namespace mv {

// A text lasts until the eighth call after it, which writes to the same buffer. 16 bytes hold the
// longest one, 15 characters and a null.
const char* inet_ntoa(u32 address) {
    static char ring[8][16];
    static u32 turn;
    char* const text = ring[turn++ % 8];
    u8 octets[4];
    store_be32(octets, address);
    ksnprintf(text, sizeof ring[0], "%u.%u.%u.%u", octets[0], octets[1], octets[2], octets[3]);
    return text;
}

// The first field goes to the top octet and missing ones stay 0: "10.1" gives 0x0A010000. A carry
// looks like this: "1.256" gives 0x02000000.
u32 inet_addr(const char* text) {
    u32 address = 0;
    for (u32 shift = 32; shift && *text;) {
        shift -= 8;
        u32 field = 0;
        for (; digit_value(*text) < 10; ++text) field = field * 10 + digit_value(*text);
        address += field << shift;
        if (*text) ++text;
    }
    return address;
}

int parse_fields(const char* text, u8* output, u32 count, char separator, u32 base) {
    // Collected here first, so the output stays untouched when a later field fails.
    u8 fields[6];
    if (count > sizeof fields) return 0;
    for (u32 i = 0; i < count; ++i) {
        if (i && *text++ != separator) return 0;
        // A field needs at least one digit, so "1..2" fails.
        if (digit_value(*text) >= base) return 0;
        u32 field = 0;
        for (; digit_value(*text) < base; ++text) {
            field = field * base + digit_value(*text);
            // Tested after each digit, so a long row of digits can't overflow the field.
            if (field > 0xFF) return 0;
        }
        fields[i] = u8(field);
    }
    memcpy(output, fields, count);
    return 1;
}

int inet_aton(const char* text, u32* address) {
    u8 octets[4];
    if (!parse_fields(text, octets, 4, '.', 10)) return 0;
    *address = load_be32(octets);
    return 1;
}

int ether_aton(const char* text, u8* address) { return parse_fields(text, address, 6, ':', 16) ? 0 : -1; }

namespace {
struct error_text {
    net_error code;
    const char* text;
};
constexpr error_text error_texts[] = {
    {NET_TIMEOUT, "timeout"},
    {NET_NO_BUFFERS, "no buffers"},
    {NET_HOST_UNREACHABLE, "host unreachable"},
    {NET_HOST_DOWN, "host down"},
    {NET_DOWN, "network down"},
    {NET_UNREACHABLE, "network unreachable"},
    {NET_CONNECTION_REFUSED, "connection refused"},
    {NET_CONNECTION_RESET, "connection reset"},
    {NET_IS_CONNECTED, "is connected"},
    {NET_NOT_CONNECTED, "not connected"},
    {NET_ALREADY, "already"},
    {NET_INVALID_PARAMETER, "invalid parameter"},
    {NET_BROKEN_PIPE, "broken pipe"},
    {NET_CONNECTION_ABORTED, "connection aborted"},
    {NET_ADDRESS_IN_USE, "address in use"},
    {NET_ADDRESS_NOT_AVAILABLE, "address not available"},
    {NET_WOULD_BLOCK, "would block"},
    {NET_NO_PROTOCOL_OPTION, "no protocol option"},
    {NET_MESSAGE_SIZE, "message size"},
    {NET_FAMILY_NOT_SUPPORTED, "address family not supported"},
    {NET_TOO_MANY_FILES, "number of files exceeded"},
    {NET_IN_PROGRESS, "in progress"},
    {NET_AGAIN, "again"},
    {NET_IO_ERROR, "input/output error"},
    {NET_NO_DEVICE, "no such device or address"},
    {NET_NO_SPACE, "no space left on device"},
    {NET_NO_FILE, "no such file or directory"},
    {NET_NOT_A_DIRECTORY, "not a directory"},
    {NET_IS_A_DIRECTORY, "is a directory"},
    {NET_FILE_EXISTS, "file exists"},
    {NET_NAME_TOO_LONG, "file name too long"},
    {NET_BUSY, "resource busy"},
};
}  // namespace

// Codes start at 1, so 0 and -1 both give "unknown".
const char* strerror(int code) {
    for (const error_text& e : error_texts) {
        if (e.code == code) return e.text;
    }
    return "unknown";
}

// The cursor stays on the slot handed out, so the next search starts there and moves on, unless
// that slot has been freed meanwhile. With max 4 and slot 3 just taken, the search wraps to 0. The
// count must match the used words, as it alone decides that the table is full.
int slot_alloc(u32 max, u32* used, u32* count, u32* cursor) {
    if (*count >= max) return -1;
    u32 slot = *cursor;
    for (u32 tries = 0; tries < max; ++tries, ++slot) {
        if (slot >= max) slot = 0;
        if (used[slot]) continue;
        used[slot] = 1;
        ++*count;
        *cursor = slot;
        return int(slot);
    }
    return -1;
}

// Freeing a free slot changes nothing, which keeps the count right. The slot must be below the
// table's size.
void slot_free(u32 slot, u32* used, u32* count) {
    if (!used[slot]) return;
    used[slot] = 0;
    --*count;
}

int get_timeofday(tod_time* time, void*) { return tod_get(time); }

}  // namespace mv
