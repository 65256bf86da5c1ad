#include "libvisin/nielsen/nielsen_shm_handler.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "libvisin/nielsen/nielsen_decoder.h"
#include "zyk/kprintf.h"

namespace mv {

void NielsenShmHandler::resetAll() {
    NielsenDecoder& decoder = nielsen_decoder();
    for (u32 input = 1; input <= MAX_VID_INPUTS; ++input) {
        decoder.setSourceAddress(input, 0);
        decoder.setAudioChannel(input, 1);
        decoder.setCodeType(input, NielsenDecoder::AUDIO_CODES);
    }
    decoder.clearSequences();
}

u8 NielsenShmHandler::receive(u8 type, u16 length, const u8* message, u16& replyLength, bool debug) {
    constexpr u32 HEADER = 6, MAX_DATA = 256;
    if (!message) {
        puts("Nielsen packet is null ");
        return 1;
    }
    u8 copy[HEADER + MAX_DATA] = {};
    memcpy(copy, message, min<u32>(length, sizeof copy));
    u8* const data = copy + HEADER;

    const u32 held = length > HEADER ? length - HEADER : 0;
    u32 count = min<u32>(load_be16(copy + 4), MAX_DATA);
    if (count > held) {
        kprintf("Nielsen packet adjusting size: in_len:%u data_len:%u \n", length, count);
        count = held;
    }
    if (debug) {
        kprintf("Nielsen RECV pkt type:%u size:%u (data_len:%u)\n", type, length, count);
        for (u32 i = 0; i < count; ++i) kprintf("%02x ", data[i]);
        putchar('\n');
    }
    replyLength = 0;
    nielsen_decoder().handlePacket(data, count, load_be32(copy));
    return 0;
}

}  // namespace mv
