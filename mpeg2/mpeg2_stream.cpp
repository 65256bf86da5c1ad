#include "mpeg2/mpeg2_stream.h"

#include <cstring>
#include <utility>

#include "lib/util/bytes.h"
#include "lib/util/fraction.h"
#include "zyk/kprintf.h"

namespace mv {

void MPEG2Stream::initialize(u16 transportStreamId) {
    *this = {};
    _id = transportStreamId;
    _initialized = true;
}

void MPEG2Stream::addProgram(u16 number, u16 pmtPid) {
    _program = {};
    _program._number = number;
    _hasProgram = true;
    updatePMTPID(pmtPid);
}

void MPEG2Stream::changeInPMT(u16& setting, u16 value) {
    setting = value;
    _pmt.changed = true;
}

void MPEG2Stream::updatePMTPID(u16 pid) {
    changeInPMT(_program._pmtPid, pid);
    _pat.changed = true;
}

void MPEG2Stream::addJ2KElementaryStream(u16 pid, const J2KVideoInfo& info) {
    if (std::exchange(_program._video._present, true))
        kprintf("%s: Removing existing video elementary stream [%u]\n", __func__, _program._video._pid);
    _videoInfo = info;
    updateVideoPID(pid);
}

void MPEG2Stream::addVANCElementaryStream(u16 pid) {
    _program._vanc._present = true;
    updateVANCPID(pid);
}

// ---- Tables

enum : u8 { PAT = 0, PMT = 2 };
enum : u8 { PRIVATE_STREAM = 0x06, J2K_STREAM = 0x21 };
enum : u8 { REGISTRATION_DESCRIPTOR = 0x05, J2K_DESCRIPTOR = 0x32, J2K_DESCRIPTOR_BYTES = 24 };

static void store_pid(u8* to, u16 pid) { store_be16(to, 0xE000 | pid); }

// Begins a stream's entry, which has one descriptor; returns the place of that one's content.
static u8* add_entry(u8*& end, u8 type, u16 pid, u8 descriptor, u8 length) {
    u8* const entry = std::exchange(end, end + 7 + length);
    entry[0] = type;
    store_pid(entry + 1, pid);
    store_be16(entry + 3, u16(0xF000 | (2 + length)));
    entry[5] = descriptor;
    entry[6] = length;
    return entry + 7;
}

static void describe_video(u8* to, const J2KVideoInfo& video) {
    constexpr u8 BT709 = 3, INTERLACED = 0x40, RESERVED = 0x3F;
    const bool interlaced = video.lines[1], is_3g = video.lines[0] > 720;
    const fraction_t<u64> fields((video.frameRate + 50) / 100 * 1000, video.frameRate % 100 ? 1001 : 1000);
    const fraction_t<u64> rate = interlaced ? fields / 2 : fields;
    store_be16(to, is_3g ? 0x0104 : 0x0102);  // the broadcast profile, and its level
    store_be32(to + 2, video.width);
    store_be32(to + 6, video.lines[0]);
    store_be32(to + 10, is_3g ? 400'000'000 : 200'000'000);  // that level's bit rate
    store_be32(to + 14, is_3g ? 2500 : 1250);                // and its buffer, in kB
    store_be16(to + 18, u16(rate.den()));
    store_be16(to + 20, u16(rate.num()));
    to[22] = BT709;
    to[23] = (interlaced ? INTERLACED : 0) | RESERVED;
}

bool MPEG2Stream::updatePAT() {
    if (!_hasProgram || !std::exchange(_pat.changed, false)) return false;
    u8 body[4];
    store_be16(body, _program._number);
    store_pid(body + 2, _program._pmtPid);
    MPEG2Composer::composeTablePacket(_pat.packet, 0, PAT, _id, _pat.version++, body, sizeof body);
    return true;
}

bool MPEG2Stream::updatePMTs() {
    if (!_hasProgram || !std::exchange(_pmt.changed, false)) return false;
    u8 body[64], *end = body + 4;
    store_pid(body, _program._pcrPid);
    store_be16(body + 2, 0xF000);  // the program has no descriptors
    if (const auto* video = _program.getVideoES())
        describe_video(add_entry(end, J2K_STREAM, video->_pid, J2K_DESCRIPTOR, J2K_DESCRIPTOR_BYTES),
                       _videoInfo);
    if (const auto* vanc = _program.getVANCES(0))
        std::memcpy(add_entry(end, PRIVATE_STREAM, vanc->_pid, REGISTRATION_DESCRIPTOR, 4), "VANC", 4);
    MPEG2Composer::composeTablePacket(_pmt.packet, _program._pmtPid, PMT, _program._number, _pmt.version++,
                                      body, u32(end - body));
    return true;
}

void MPEG2Stream::dump() const {
    if (!_initialized) return (void)puts("Transport stream not initialized");
    kprintf("Transport Stream ID: %u\n", _id);
    if (!_hasProgram) return;
    kprintf("Program %u: PMT PID %u, PCR PID %u\n", _program._number, _program._pmtPid, _program._pcrPid);
    if (const auto* video = _program.getVideoES()) kprintf("  J2K Video: PID %u\n", video->_pid);
    if (const auto* vanc = _program.getVANCES(0)) kprintf("  VANC Data: PID %u\n", vanc->_pid);
}

bool MPEG2StreamMgr::getJ2KVideoInfo(const MPEG2Stream* stream, J2KVideoInfo* info) {
    if (!stream || !stream->getProgram(0) || !stream->getProgram(0)->getVideoES()) return false;
    *info = stream->videoInfo();
    return true;
}

}  // namespace mv
