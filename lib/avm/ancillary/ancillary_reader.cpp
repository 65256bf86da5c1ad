#include "lib/avm/ancillary/ancillary_reader.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "lib/avm/ancillary/payloads.h"
#include "lib/util/bytes.h"
#include "libvisin/audio/audio_metadata_store.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/visin/ancillary.h"

namespace mv {

// In the order of the filter's slots.
const AncillaryReader::PacketKind AncillaryReader::KINDS[visin::ANC_FILTER_SLOTS] = {
    {0x61, 0x01, &AncillaryReader::takeCaptions},        // ST 334-2
    {0x60, 0x60, &AncillaryReader::takeTimeCodePacket},  // ST 12-2
    {0x45, 0x01, &AncillaryReader::takeDolbyMetadata},   // ST 2020
    {0x41, 0x07, &AncillaryReader::takeCues},            // ST 2010
    {0x53, 0x40, &AncillaryReader::takeClip},            // a playout server's own
    {0x41, 0x05, &AncillaryReader::takeAfd},             // ST 2016-3
    {0x41, 0x01, &AncillaryReader::takePayloadId},       // ST 352
    {0x43, 0x02, &AncillaryReader::takeSubtitles},       // OP-47
};

void AncillaryReader::registerPackets() {
    for (u32 slot = 0; slot < std::size(KINDS); ++slot)
        visin::hw_set_anc_did_filter(KINDS[slot].did, KINDS[slot].sdid, slot);
}

void AncillaryReader::readField() {
    if (_flags.otherSignal.exchange(false)) forgetSignal();
    _captions.begin();
    if (_video.getFormat().picture.standardDefinition) {
        readSdWords();
        readTeletextQueue();
    } else {
        _video.signalFlags().vitcWaveform = false;
        setVideoIndex(0);
    }
    readPackets();
    _captions.end();
    dropLapsed();
}

void AncillaryReader::videoLost() {
    emptyTeletextQueue();
    forgetSignal();
    dropLapsed();
    _captions.restartWaits();
}

void AncillaryReader::forgetSignal() {
    _captions.forgetSignal();
    for (Presence* thing : {&_afd, &_payloadId, &_timeCode, &_sourceId, &_clip, &_cueParts}) thing->forget();
    _cues.drop();
    _videoIndex = 0;
    *_video.ancillary() = {};
}

// What has not come for a while is not shown any longer.
void AncillaryReader::dropLapsed() {
    if (_afd.lapsed()) _video.ancillary()->afd = 0;
    if (_payloadId.lapsed()) _video.ancillary()->payloadId = 0;
    if (_timeCode.lapsed()) std::ranges::fill(_video.ancillary()->vitcText, 0);
    if (_sourceId.lapsed()) std::ranges::fill(_video.ancillary()->sourceIdText, 0);
    if (_clip.lapsed()) _video.ancillary()->clip = {};
    if (_cueParts.lapsed()) _cues.drop();
    _video.signalFlags().vitc = _timeCode.present();
    _video.signalFlags().sourceId = _sourceId.present();
}

// ---- From the receiver

// ST 291: nine bits of the sum, and the ninth once more, inverted.
static u16 checksum_of(std::span<const u16> words) {
    u32 sum = 0;
    for (const u16 word : words) sum += word;
    return u16((sum & 0x1FF) | (~sum & 0x100) << 1);
}

// Packets lie one after the other: DID, SDID, count, data, checksum.
void AncillaryReader::readPackets() {
    constexpr u32 HEADER = 3;
    static u16 buffer[PROG_ANC_BUF_DEPTH * PROG_ANC_WORDS_PER_READ];
    u32 filled = std::size(buffer);
    if (!hw_get_prog_anc_data(_video.getInputNumber(), false, buffer, filled)) return;

    for (std::span<const u16> rest(buffer, filled); rest.size() > HEADER && rest[0];) {
        const u32 count = u8(rest[2]), checked = HEADER + count;
        if (checked >= rest.size()) return;
        if (rest[checked] == checksum_of(rest.first(checked))) {
            u8 bytes[255];
            std::ranges::copy(rest.subspan(HEADER, count), bytes);
            for (const PacketKind& kind : KINDS)
                if (kind.did == u8(rest[0]) && kind.sdid == u8(rest[1])) (this->*kind.take)({bytes, count});
        }
        rest = rest.subspan(checked + 1);
    }
}

void AncillaryReader::readSdWords() {
    enum Word : u32 { LINE_21, TIME_CODE, VIDEO_INDEX = TIME_CODE + 3, WORDS = 16 };
    constexpr u32 HAS_PAIR = 1 << 16, FIELD_2 = 1 << 17;
    const u32 input = _video.getInputNumber();
    u32 words[WORDS] = {};
    if (!visin::hw_dma_read_ancillary_sd(input, words, WORDS)) return;

    const u32 line21 = words[LINE_21];
    if (line21 & HAS_PAIR) _captions.takeLine21(line21 & FIELD_2 ? 1 : 0, u8(line21 >> 8), u8(line21));
    setVideoIndex(words[VIDEO_INDEX]);
    if ((_video.signalFlags().vitcWaveform = visin::hw_is_vitc_present(input)))
        takeTimeCode(u64(words[TIME_CODE + 2]) << 48 | u64(words[TIME_CODE + 1]) << 24 | words[TIME_CODE]);
}

// Else the next signal would begin with the last one's subtitles.
void AncillaryReader::emptyTeletextQueue() {
    constexpr u32 MOST_BYTES = 1024;
    for (u32 n = 0; n < MOST_BYTES; ++n)
        if (visin::hw_read_vbi_fifo(_video.getInputNumber()) & visin::VBI_FIFO_EMPTY) return;
}

void AncillaryReader::readTeletextQueue() {
    constexpr u32 PACKETS_A_FIELD = 3;
    for (u32 n = 0; n < PACKETS_A_FIELD; ++n) {
        WstPacket packet;
        for (u8& byte : packet) {
            const u32 word = visin::hw_read_vbi_fifo(_video.getInputNumber());
            if (word & visin::VBI_FIFO_EMPTY) return;
            byte = u8(word);
        }
        _captions.takeTeletext(packet);
    }
}

// ---- To the decoders and the input

void AncillaryReader::takeCaptions(ByteSpan bytes) {
    if (const std::optional<ByteSpan> triples = cdp_caption_data(bytes)) _captions.takeCaptionData(*triples);
}

void AncillaryReader::takeSubtitles(ByteSpan bytes) {
    const std::optional<ByteSpan> all = op47_lines(bytes);
    if (!all) return;
    _captions.noteSender(CaptionGrid::TELETEXT);
    for (ByteSpan lines = *all; !lines.empty(); lines = lines.subspan(OP47_LINE_BYTES)) {
        WstPacket packet;
        std::ranges::copy(lines.first(OP47_LINE_BYTES).last(sizeof packet), packet);
        _captions.takeTeletext(packet);
    }
}

void AncillaryReader::takeAfd(ByteSpan bytes) {
    const std::optional<u8> word = afd_word(bytes);
    if (!word) return;
    _video.ancillary()->afd = *word;
    _afd.seen();
    _flags.afdSeen = true;
    if (_lastAfd && _lastAfd != word) _flags.afdChanged = true;
    _lastAfd = word;
}

void AncillaryReader::takePayloadId(ByteSpan bytes) {
    if (bytes.size() != 4) return;
    _video.ancillary()->payloadId = load_be32(bytes.data());
    _payloadId.seen();
}

void AncillaryReader::takeTimeCodePacket(ByteSpan bytes) {
    if (const std::optional<u64> bits = atc_time_code(bytes)) takeTimeCode(*bits);
}

void AncillaryReader::takeTimeCode(u64 bits) {
    char text[12];
    if (!time_code_text(bits, text)) return;
    const auto data = _video.ancillary();
    std::ranges::copy(text, data->vitcText);
    _timeCode.seen();

    u8 characters[4];
    const u32 user = time_code_user_bits(bits);
    if (!user) return;
    store_be32(characters, user);
    std::ranges::copy(characters, data->sourceIdText);
    _sourceId.seen();
}

void AncillaryReader::takeCues(ByteSpan bytes) {
    _cueParts.seen();
    const Scte104Cues cues = scte104_cues(_cues.add(bytes));
    _video.events().scte104.post(cues.events);
    _video.events().scte104Gpi.post(cues.gpis);
}

void AncillaryReader::takeDolbyMetadata(ByteSpan bytes) {
    AudioMetadataRecord& record = *audio_metadata_record(_video.getInputNumber());
    const mutex_guard guard(&record.lock);
    dolby_metadata_parse(bytes.data(), u32(bytes.size()), &record.metadata);
}

void AncillaryReader::takeClip(ByteSpan bytes) {
    const std::optional<clip_status_t> clip = clip_record(bytes);
    if (!clip) return;
    _video.ancillary()->clip = *clip;
    _clip.seen();
}

void AncillaryReader::setVideoIndex(u32 word) {
    if (std::exchange(_videoIndex, word) != word) _video.ancillary()->videoIndex = word;
}

}  // namespace mv
