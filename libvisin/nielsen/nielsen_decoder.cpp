/*
 * Takes Nielsen packets from the network and passes their codes to the inputs that are set to the
 * sender's address. A packet is unscrambled, classified and, for AMOL, checked for its order; then
 * each matching input filters it by code type and channel before it reaches that input's
 * NielsenData. The settings live in NV memory as big-endian words and are also what switches the
 * codes on in an input. Address 0 means that an input has no source.
 */
#include "libvisin/nielsen/nielsen_decoder.h"

#include "bsp/boot_env.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "libvisin/video_input.h"
#include "sw/sdi/input_table.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

NielsenDecoder& nielsen_decoder() {
    static constinit NielsenDecoder decoder;
    return decoder;
}

// ---- Settings

void NielsenDecoder::enableCodes(u32 n) {
    visin::VideoInput* video = visin_input_table()->get(n);
    // The settings cover all possible inputs, so there may be no object for this one, and without
    // a source nothing is switched on.
    if (!video || !_settings[n].sourceAddress) return;
    if (_settings[n].codeType & AUDIO_CODES) video->nielsen()->enableAudioCodes();
    if (_settings[n].codeType & VIDEO_CODES) video->nielsen()->enableVideoCodes();
}

// Callers count inputs from 1, the settings and the input table from 0: input 3 is _settings[2].
void NielsenDecoder::setSourceAddress(u32 input, u32 address) {
    if (!has(input)) return;
    _settings[input - 1].sourceAddress = address;
    enableCodes(input - 1);
}

void NielsenDecoder::clearSource(u32 input) {
    if (!has(input)) return;
    // No packet matches 0, as handlePacket turns away source 0 before it compares addresses.
    _settings[input - 1].sourceAddress = 0;
    if (visin::VideoInput* video = visin_input_table()->get(input - 1)) video->nielsen()->disable();
}

void NielsenDecoder::setAudioChannel(u32 input, u32 channel) {
    if (has(input)) _settings[input - 1].audioChannel = channel;
}

void NielsenDecoder::setCodeType(u32 input, u32 type) {
    if (!has(input)) return;
    _settings[input - 1].codeType = type;
    enableCodes(input - 1);
}

void NielsenDecoder::clearSequences() {
    // 0 stands for no packet yet, so the next one of each source is accepted whatever its number.
    for (Settings& settings : _settings) settings.lastSequence = 0;
}

void NielsenDecoder::init(u16 nvId) {
    // Must be set first, since reload reads from it.
    _nvId = nvId;
    reload();
    _debug = false;
}

void NielsenDecoder::reload() {
    // A failed read is only reported; the settings are then taken from the image as it stands.
    if (nvcfg_read(_nvId, _nvImage, sizeof _nvImage) < 0) puts("Failed to retrieve configuration from NV");
    for (u32 n = 0; n < MAX_VID_INPUTS; ++n) {
        // The image is three tables with a word for each input: address, channel, code type. The
        // sequence isn't stored and starts again at 0.
        _settings[n] = {load_be32(_nvImage[0][n]), load_be32(_nvImage[1][n]), load_be32(_nvImage[2][n]), 0};
        enableCodes(n);
    }
}

// Must keep the table order and byte order that reload expects.
void NielsenDecoder::save() {
    for (u32 n = 0; n < MAX_VID_INPUTS; ++n) {
        store_be32(_nvImage[0][n], _settings[n].sourceAddress);
        store_be32(_nvImage[1][n], _settings[n].audioChannel);
        store_be32(_nvImage[2][n], _settings[n].codeType);
    }
    nvcfg_store(_nvId, _nvImage, sizeof _nvImage);
    nvcfg_flush();
}

// ---- Packets

static u32 seed() {
    const char* text = boot_getenv("NIELSEN_SEED");
    // Base 0 accepts decimal, octal and hexadecimal text, so 0x10 gives 16.
    return text ? strtoul(text, nullptr, 0) : 0;
}

// Of no known kind, or of one that should have a code and has none.
static bool is_empty(nielsen_kind_t kind, const u8* data) {
    if (kind == NIELSEN_NAES) return !nielsen_unpack_naes(data).code;
    if (kind == NIELSEN_AMOL) return !nielsen_unpack_amol(data).code;
    if (kind == NIELSEN_WATERMARK) return !nielsen_unpack_watermark(data).code;
    return kind == NIELSEN_UNKNOWN;
}

static bool wants(const NielsenDecoder::Settings& settings, nielsen_kind_t kind, const u8* data) {
    // Packets count channels from 0, the setting from 1: a first byte of 2 belongs to channel 3.
    // The sum isn't cut to a byte, so a setting of 0 matches no channel.
    if (kind == NIELSEN_NAES || kind == NIELSEN_WATERMARK)
        return settings.codeType & NielsenDecoder::AUDIO_CODES && settings.audioChannel == data[0] + 1u;
    if (kind == NIELSEN_AMOL) return settings.codeType & NielsenDecoder::VIDEO_CODES;
    // Traps and syncs concern every input of the source, whatever its code type.
    return kind != NIELSEN_UNKNOWN;
}

static void print_kind(nielsen_kind_t kind, u32 n) {
    // Indexed by the packet kind, so the order must follow nielsen_kind_t. NAES has no text here
    // because it is printed with the input's number.
    static constexpr const char* texts[] = {"NIELSEN UNKNOWN PACKET ", nullptr,
                                            "NIELSEN_AMOL_TYPE ",      "NIELSEN_TRAP_TYPE ",
                                            "NIELSEN_SYNC_TYPE ",      "NIELSEN_WATERMARK_TYPE "};
    kind == NIELSEN_NAES ? kprintf("NIELSEN_NAES_TYPE src:%u \n", n) : puts(texts[kind]);
}

// A byte for each of eight channels' NAES codes, of five AMOL records, and of eight channels' watermarks.
static visin::NielsenData::Mismatches mismatches_of(const u8* flags, u32 channel) {
    constexpr u32 CHANNELS = 8, RECORDS = 5;
    // NAES takes bytes 0 to 7, AMOL 8 to 12 and the watermarks 13 to 20. Channel 3 therefore reads
    // bytes 2 and 15, while any of the five AMOL bytes is enough.
    const u8 *naes = flags, *amol = naes + CHANNELS, *watermark = amol + RECORDS;
    const bool reported = channel >= 1 && channel <= CHANNELS;
    return {reported && naes[channel - 1], load_be32(amol) || amol[4], reported && watermark[channel - 1]};
}

// A loss clears the codes but not the stamp of their source, which still counts as sending.
static void take_trap(const NielsenTrapRecord& trap, u32 channel, visin::NielsenData& codes) {
    if (trap.type == trap.NAES_LOST && trap.payload[0] == channel) codes.clearNaes();
    if (trap.type == trap.AMOL_LOST) codes.clearAmol();
    if (trap.type == trap.WATERMARK_LOST) codes.clearWatermark();
    if (trap.type == trap.MISMATCH) codes.setMismatches(mismatches_of(trap.payload, channel));
}

void NielsenDecoder::deliver(u32 n, nielsen_kind_t kind, const u8* data) {
    visin::VideoInput* video = visin_input_table()->get(n);
    if (!video) return;
    Counters& count = _counters[n];
    // Read before the codes are locked, so another stamp may turn out younger than this time.
    const u32 now = u32(uptime_s());
    const bool empty = is_empty(kind, data);
    const auto codes = video->nielsen();
    if (kind == NIELSEN_NAES) {
        // Stamped even when the packet has no code: the poll tells a silent source from one that
        // sends without codes.
        codes->stampNaes(now);
        ++(empty ? count.naesEmpty : count.naesReceived);
        if (!empty) codes->storeNaes(nielsen_unpack_naes(data), now);
    } else if (kind == NIELSEN_AMOL) {
        const NielsenAmolRecord record = nielsen_unpack_amol(data);
        codes->stampAmol(record.block, now);
        ++(empty ? count.amolEmpty : count.amolReceived);
        if (!empty) codes->storeAmol(record);
    } else if (kind == NIELSEN_WATERMARK) {
        ++(empty ? count.watermarkEmpty : count.watermarkReceived);
        if (!empty) codes->storeWatermark(nielsen_unpack_watermark(data), now);
    } else if (kind == NIELSEN_TRAP) {
        take_trap(nielsen_unpack_trap(data), _settings[n].audioChannel, *codes);
    } else {
        // Only a sync can get here, because `wants` has refused unknown kinds.
        codes->syncAmol(nielsen_unpack_sync(data));
    }
}

// The numbers wrap, so only one that is a little behind the last is old.
bool NielsenDecoder::isInOrder(u8 sequence, u32 source) {
    constexpr u32 MAX_BEHIND = 32;
    for (Settings& settings : _settings) {
        if (settings.sourceAddress != source) continue;
        // The difference wraps like the numbers do. After 5, number 250 is 11 behind and old;
        // after 250, number 3 gives 247 and is new.
        const u8 behind = u8(settings.lastSequence - sequence);
        // A repeated number is 0 behind and passes. One more than 32 behind is accepted too, so a
        // sender that starts again at a distant number isn't shut out.
        if (settings.lastSequence && behind >= 1 && behind <= MAX_BEHIND) return false;
        settings.lastSequence = sequence;
    }
    return true;
}

void NielsenDecoder::handlePacket(u8* data, u32 length, u32 source) {
    // Works in place, so the caller's buffer is changed and all later steps read the plain data.
    nielsen_unscramble(data, length, seed());
    if (!nielsen_is_packet_length(length)) {
        kprintf("Unknown nielsen packet received, len %d\n", length);
        return;
    }
    const nielsen_kind_t kind = nielsen_classify(data, length);
    if (kind == NIELSEN_UNKNOWN) kprintf("Nielsen decoder: unknown packet, len %ld\n", length);
    // Only AMOL has its sequence number in the first byte; for NAES and watermarks that byte is
    // the channel. Source 0 is left out because it would match every input that has no address.
    if (kind == NIELSEN_AMOL && source && !isInOrder(data[0], source)) {
        ++_outOfOrder;
        return;
    }
    if (_debug) kprintf("Valid Nielsen Packet Received. type:%u \n", u32(kind));
    // Only a message: a known packet without a code goes on, as it still has to stamp its source
    // or be counted.
    if (is_empty(kind, data)) kprintf("Nielsen decoder: unknown packet type %02x\n", u32(kind));
    if (!source) {
        ++_noSourcePackets;
        return;
    }
    for (u32 n = 0; n < MAX_VID_INPUTS; ++n) {
        // Counts every packet that has a source, before the address is compared.
        ++_counters[n].packetsOffered;
        // Several inputs may share a source, so the search goes on after a match and each applies
        // its own filter.
        if (_settings[n].sourceAddress != source) continue;
        const bool wanted = wants(_settings[n], kind, data);
        if (_debug) print_kind(wanted ? kind : NIELSEN_UNKNOWN, n);
        if (wanted)
            deliver(n, kind, data);
        else
            ++_counters[n].unknownPackets;
    }
}

}  // namespace mv
