#include "libmv/dp/gprobe/gprobe_interface.h"

#include <assert.h>

#include <algorithm>
#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

enum : u32 { LENGTH, COMMAND, DATA };          // places in a message
constexpr u32 FRAMING = 3, MAX_MESSAGE = 255;  // length, command and checksum
constexpr u32 ANY_LENGTH = 255;                // of a reply's data: more than a message holds

GProbeInterface::cmd_params_t GProbeInterface::calculate_command_parameters(u32 cmd, u8* data, u32 capacity,
                                                                            u32 address) {
    // clang-format off
    static constexpr cmd_params_t commands[] = {
        // bytes of     address, payload, reply
        {DEBUG_ON,      0, 0, 0},
        {COMMAND_0A,    0, 0, 0},
        {FLASH_WRITE,   0, 0, 0},
        {FLASH_ERASE,   2, 0, 0},
        {FLASH_CRC,     3, 3, 2},
        {RESET,         0, 1, 0},
        {DEVICE_ID,     0, 1, ANY_LENGTH},
        {GET_INFO,      0, 1, 12},
        {READ_REGISTER, 4, 0, 4},
        {RAM_WRITE,     4, 0, 0},
        {RAM_RUN,       4, 0, 0},
    };
    // clang-format on
    for (cmd_params_t p : commands) {
        if (p.command != cmd) continue;
        if (cmd == RAM_WRITE) p.payload_length = capacity;
        p.data = data;
        p.capacity = capacity;
        p.address = address;
        return p;
    }
    assert(false);
    return {};
}

// ---- Sending

u8 GProbeInterface::send_bytes(const u8* bytes, u32 n, u8 checksum) {
    for (u32 i = 0; i < n; ++i) checksum_add(checksum, send_byte(bytes[i]));
    return checksum;
}

u8 GProbeInterface::send_number(u32 value, u32 bytes, u8 checksum) {
    u8 all[4];
    store_be32(all, value);
    return send_bytes(all + 4 - bytes, bytes, checksum);
}

// A converter may answer as soon as it has the last byte, so what is stale is dropped just before.
bool GProbeInterface::send_message(const cmd_params_t& p) {
    const bool fits = p.data ? max(p.payload_length, p.reply_length) <= p.capacity : p.payload_length == 0;
    if (!fits || p.payload_length > MAX_MESSAGE - FRAMING - p.address_length) return false;
    const u8 head[] = {u8(FRAMING + p.address_length + p.payload_length), u8(p.command)};
    u8 checksum = 0;
    if (!transmit_wrapper_prefix(&checksum, head[LENGTH])) return false;
    checksum = send_bytes(head, sizeof head, checksum);
    checksum = send_number(p.address, p.address_length, checksum);
    checksum = send_bytes(p.data, p.payload_length, checksum);
    flush_receive();
    return send_checksum(checksum);
}

void GProbeInterface::send_data_block(const cmd_params_t& p) {
    const u32 length = p.data ? p.capacity : 0;
    delay_ms(1);
    send_number(p.address, 4);
    send_number(length, 4);
    send_bytes(p.data, length);
    flush_receive();
    send_number(crc16(p.data, length), 4);
}

// ---- Receiving

// Zeros before a message are skipped. 0: none came.
u8 GProbeInterface::wait_for_length(bool slow) {
    const u32 polls = slow ? 10'000 : 2500;
    for (u32 poll = 0, empty = 0; poll < polls; ++poll) {
        if (rx_empty()) {
            delay_ms(1);
            if (++empty % 500 == 0) putchar('.');
        } else if (const u8 length = read_byte()) {
            return length;
        }
    }
    return 0;
}

bool GProbeInterface::wait_for_byte(u32 ms) {
    for (; rx_empty(); --ms) {
        if (ms == 0) return false;
        delay_ms(1);
    }
    return true;
}

bool GProbeInterface::receive_message(bool slow) {
    u8 checksum = 0;
    int announced = 0;
    if (!receive_wrapper_prefix(&checksum, &announced)) return false;
    const u8 length = rx_msg[LENGTH] = wait_for_length(slow);
    if (length == 0) return false;
    u32 got = 1;
    for (; got < length && wait_for_byte(12); ++got) {
        checksum_add(checksum, rx_msg[got - 1]);
        rx_msg[got] = read_byte();
    }
    const bool whole = got == length && length >= FRAMING && (announced == 0 || announced == length);
    if (whole && checksum_ok(rx_msg[length - 1], checksum)) return true;
    kprintf("\nBad response message received, incorrect checksum  ");
    return false;
}

// It may stand behind other messages, such as prints.
bool GProbeInterface::wait_ack(bool slow) {
    static constexpr u8 ack[] = {FRAMING, ACK, 0xF1};
    if (!receive_message(slow)) return false;
    u32 end = rx_msg[LENGTH];
    if (end == FRAMING) return rx_msg[COMMAND] == ACK;
    while (end < sizeof rx_msg && wait_for_byte(1)) rx_msg[end++] = read_byte();
    return std::search(rx_msg, rx_msg + end, ack, ack + sizeof ack) != rx_msg + end;
}

bool GProbeInterface::get_response(const cmd_params_t& p) {
    if (!receive_message(false) || rx_msg[COMMAND] != p.command) return false;
    const u32 echoed = p.command == FLASH_CRC ? 0 : p.address_length,
              length = rx_msg[LENGTH] - FRAMING - echoed;
    if (length != p.reply_length && p.reply_length != ANY_LENGTH) return false;
    u8 address[4];
    store_be32(address, p.address);
    if (std::memcmp(rx_msg + DATA, address + 4 - echoed, echoed) != 0) return false;
    if (p.data) std::memcpy(p.data, rx_msg + DATA + echoed, length);
    return true;
}

// ---- Commands

bool GProbeInterface::send_command(u32 cmd, u8* data, u32 capacity, u32 address) {
    const cmd_params_t p = calculate_command_parameters(cmd, data, capacity, address);
    if (!send_message(p)) return false;
    if (cmd == FLASH_WRITE) send_data_block(p);
    return p.reply_length ? get_response(p) : wait_ack(cmd == FLASH_ERASE);
}

s32 GProbeInterface::FlashCRC(u32 address, u32 length) {
    u8 data[] = {u8(length >> 16), u8(length >> 8), u8(length)};
    return send_command(FLASH_CRC, data, sizeof data, address) ? load_be16(data) : -1;
}
bool GProbeInterface::FlashID() { return FlashCRC(0xFF0000, 0x200000) >= 0; }  // the same command

bool GProbeInterface::ReadRegister(u32 address, u32* value) {
    u8 data[4];
    if (!send_command(READ_REGISTER, data, sizeof data, address)) return false;
    *value = load_be32(data);
    return true;
}

bool GProbeInterface::show_reply(u32 cmd, u8 n, const char* title, bool as_text) {
    u8 data[ANY_LENGTH] = {n};
    const bool done = send_command(cmd, data, calculate_command_parameters(cmd, nullptr, 0, 0).reply_length);
    if (done)
        print_message(title, as_text);
    else
        kprintf("%s failed\n", title);
    return done;
}
bool GProbeInterface::DeviceID(u8 n) { return show_reply(DEVICE_ID, n, "DeviceID", true); }
bool GProbeInterface::GetInfo(u8 n) { return show_reply(GET_INFO, n, "GetInfo", false); }

// ---- Prints

void GProbeInterface::print_message(const char* title, bool as_text) const {
    kprintf("\n*  %s:\t [", title);
    for (u32 i = DATA; i + 1 < rx_msg[LENGTH]; ++i)
        kprintf(runtime_format{as_text ? "%c" : "%02X,"}, rx_msg[i]);
    puts("]");
}

// The message holds a format, its NUL, and then numbers of 16 bits.
bool GProbeInterface::read_print_message(char* text, u32 size) {
    if (size == 0 || !receive_message(false) || rx_msg[COMMAND] != PRINT) return false;
    const u8* const end = rx_msg + rx_msg[LENGTH] - 1;
    const u8* format = rx_msg + DATA;
    const u8* const format_end = std::find(format, end, 0);
    const u8* argument = format_end + 1;
    u32 used = 0;
    while (format < format_end && used + 1 < size) {
        const bool converts = *format == '%';
        if (converts && ++format == format_end) break;
        const char c = char(*format++);
        if (!converts || (c != 'u' && c != 'd' && c != 'i')) {
            text[used++] = c;
        } else if (argument + 2 <= end) {
            const u16 value = load_le16(argument);
            argument += 2;
            const u32 length = ksnprintf(text + used, size - used, "%d", c == 'u' ? s32(value) : s16(value));
            if (length < size - used) used += length;
        }
    }
    text[used] = 0;
    return true;
}

}  // namespace mv
