// GProbe, the converters' command protocol, over the transport of a subclass. A message is its length, a
// command, an address, data and a checksum. Hold the transport (acquire, release) around its use; every call
// waits for the reply.
#pragma once
#include "lib/util/types.h"

namespace mv {

class EStreamBuf;

class GProbeInterface {
  public:
    virtual bool acquire(u32 port) = 0;  // false: there is no such converter
    virtual bool release(u32 port) = 0;

    // ---- Commands. `data` holds the payload, and afterwards the reply's data; `capacity` is its size.
    bool send_command(u32 cmd, u8* data = nullptr, u32 capacity = 0, u32 address = 0);
    bool DebugOn() { return send_command(DEBUG_ON); }
    bool Command0A() { return send_command(COMMAND_0A); }
    bool FlashErase(u32 address) { return send_command(FLASH_ERASE, nullptr, 0, address); }
    bool Reset(u8 n) { return send_command(RESET, &n, 1); }
    bool RAMRun(u32 address) { return send_command(RAM_RUN, nullptr, 0, address); }
    bool FlashID();
    s32 FlashCRC(u32 address, u32 length);  // -1: no reply
    bool ReadRegister(u32 address, u32* value);
    bool DeviceID(u8 n);  // these two print the reply
    bool GetInfo(u8 n);

    // ---- Files
    static constexpr u32 MAX_RAM_IMAGE = 0x8000, MAX_FLASH_CHUNK = 4096;
    bool upload_to_ram(const char* file, u32 ram_address, u32 size, bool is_hex);
    bool upload_binary(const char* file, u32 flash_address, u32 size, u32 chunk);

    // ---- The CRC of files and of the flash; a file may end before `count`.
    static bool check_file_crc(const char* path, u32 count, u16 expected, u16* file_crc);
    static u16 crc16_update(u8 byte, u16 crc);
    static u16 crc16(const u8* buffer, u32 length);
    static u16 crc16_stream(EStreamBuf* stream, u32 count);

    // ---- What a converter has to say
    bool read_print_message(char* text, u32 size);  // false: the next message is none of its prints
    void print_message(const char* title, bool as_text) const;  // the data of the last one

    enum command : u32 {
        DEBUG_ON = 0x09,
        COMMAND_0A = 0x0A,
        ACK = 0x0C,
        PRINT = 0x0D,
        FLASH_WRITE = 0x10,
        FLASH_ERASE = 0x19,
        FLASH_CRC = 0x1C,
        RESET = 0x20,
        DEVICE_ID = 0x30,
        GET_INFO = 0x40,
        READ_REGISTER = 0x50,
        RAM_WRITE = 0x53,
        RAM_RUN = 0x54,
    };

  protected:
    ~GProbeInterface() = default;
    virtual void flush_receive() = 0;
    virtual u8 send_byte(u8 b) = 0;  // returns it
    virtual u8 read_byte() = 0;
    virtual bool rx_empty() = 0;
    virtual void delay_ms(u32 ms) = 0;
    // What the transport puts before a message. A `msg_len` of 0: it does not tell the length.
    virtual bool transmit_wrapper_prefix(u8* checksum, int packet_length) = 0;
    virtual bool receive_wrapper_prefix(u8* checksum, int* msg_len) = 0;
    virtual void checksum_add(u8& checksum, u8 b) = 0;
    virtual bool send_checksum(u8 checksum) = 0;
    virtual bool checksum_ok(u8 received, u8 computed) = 0;

  private:
    struct cmd_params_t {
        u32 command;
        u32 address_length, payload_length, reply_length;  // a reply of 0 bytes is an acknowledgement
        u8* data = nullptr;
        u32 capacity = 0, address = 0;
    };
    static cmd_params_t calculate_command_parameters(u32 cmd, u8* data, u32 capacity, u32 address);
    u8 send_bytes(const u8* bytes, u32 n, u8 checksum = 0);  // returns the checksum with them
    u8 send_number(u32 value, u32 bytes, u8 checksum = 0);
    bool send_message(const cmd_params_t& p);
    void send_data_block(const cmd_params_t& p);
    u8 wait_for_length(bool slow);
    bool wait_for_byte(u32 ms);
    bool receive_message(bool slow);
    bool wait_ack(bool slow);
    bool get_response(const cmd_params_t& p);
    bool show_reply(u32 cmd, u8 n, const char* title, bool as_text);
    bool read_ram_image(const char* file, u32 size, bool is_hex);

    u8 rx_msg[500] = {};
    u8 _image[MAX_RAM_IMAGE] = {};  // or a chunk for the flash
};

}  // namespace mv
