#include "mpeg2/mpeg2_ts_mgr.h"

#include <assert.h>

#include <bit>
#include <cstring>
#include <utility>

#include "lib/j2k/encoder/j2k_format.h"
#include "libvisout/wall/wall_calls.h"
#include "sw/cardinfo.h"
#include "sw/sdi/encoders.h"
#include "sw/standards/raster_std.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/timebase.h"

namespace mv {

MPEG2TSMgr& MPEG2TSMgr::getInstance() {
    static constinit MPEG2TSMgr manager;
    return manager;
}

MPEG2TSMgr::Output& MPEG2TSMgr::at(u32 output) {
    assert(output < MAX_J2K_ENCODERS);
    return _outputs[output];
}

MPEG2Stream* MPEG2TSMgr::getOutputStream(u32 output) {
    return output < MAX_J2K_ENCODERS ? &_outputs[output].stream : nullptr;
}

u32 ts_mon_thread(void*) {
    for (u32 turn = 0;; ++turn, sleep_ms(10))
        if (const u32 encoders = cardinfo_num_encoders())
            MPEG2TSMgr::getInstance().updateOutputStream(turn % encoders);
}

void MPEG2TSMgr::init() {
    for (u32 e = 0; e < cardinfo_num_encoders(); ++e) {
        MPEG2Stream& stream = (at(e) = {}).stream;
        hw_enc_set_vanc_pts(e, 1000);
        hw_enc_ts_pgm_pts_offset(e, 169);
        stream.initialize(u16(e));
        stream.addProgram(u16(e + 1), 100);
        stream.addJ2KElementaryStream(101, {.lines = {720, 0}, .width = 1280, .frameRate = 5994, .tiles = 1});
        stream.addVANCElementaryStream(300);
        hw_enc_set_psi_interval(e, 300);
    }
    static kthread_t thread;
    kthread_create(&thread, "ts_mon", 26, ts_mon_thread, nullptr);
}

// ---- Settings

void MPEG2TSMgr::setPID(u32 output, Setting setting, void (MPEG2Stream::*update)(u16), u32 pid) {
    Output& o = at(output);
    if (!o.stream.isInitialized()) return;
    (o.stream.*update)(u16(pid));
    o.psiChanged = true;
    o.settingsMade |= setting;
}

static u32 pid_of(const MPEG2ElementaryStream* stream) { return stream ? stream->getPID() : 0; }

u32 MPEG2TSMgr::getOutputPMTPID(u32 output) { return program(output) ? program(output)->getPMTPID() : 0; }
u32 MPEG2TSMgr::getOutputPCRPID(u32 output) { return program(output) ? program(output)->getPCRPID() : 0; }
u32 MPEG2TSMgr::getOutputVideoPID(u32 output) {
    return program(output) ? pid_of(program(output)->getVideoES()) : 0;
}
u32 MPEG2TSMgr::getOutputVANCPID(u32 output) {
    return program(output) ? pid_of(program(output)->getVANCES(0)) : 0;
}
u32 MPEG2TSMgr::getOutputAudioPID(u32 output, u32 index) {
    return program(output) ? pid_of(program(output)->getAudioES(index)) : 0;
}

void MPEG2TSMgr::setOutputAudioSourceSelect(u32 output, u32 source) {
    at(output).audioSource = source;
    at(output).settingsMade |= AUDIO_SOURCE;
}

u32 MPEG2TSMgr::getOutputAudioAssignmentMode(u32 output) {
    at(output);
    return 0;
}

void MPEG2TSMgr::updateOutputJ2KDescriptor(u32 output, u32 tiles) {
    const J2KFormat* const format = j2k_format_of(wall_resolution(output));
    if (!program(output) || !format) return;
    at(output).stream.addJ2KElementaryStream(u16(getOutputVideoPID(output)),
                                             {.lines = {format->alpf[0], format->alpf[1]},
                                              .width = format->appl,
                                              .frameRate = frame_rate_value(wall_refresh_rate()),
                                              .tiles = tiles});
    at(output).psiChanged = true;
}

// ---- Packets for the encoder

enum packet_memory : u32 { TABLES, ANCILLARY };

static bool write_packet(u32 enc, packet_memory memory, u32 slot, const u8* packet, u32 size) {
    constexpr u32 PATIENCE_MS = 1000;
    assert(size == MPEG2_CONST_BYTES_PER_PACKET);
    for (const u32 start = tb_now_ms32(); !hw_enc_ts_pgm_ready(enc, memory); sleep_us(1)) {
        if (tb_now_ms32() - start < PATIENCE_MS) continue;
        kprintf("Encoder[%u] takes no packets\n", enc);
        return false;
    }
    for (u32 i = 0; i < size; ++i) hw_enc_ts_pgm_write(enc, slot, i, packet[i], memory);
    return true;
}

void MPEG2TSMgr::updateOutputStream(u32 output) {
    Output& o = at(output);
    if (o.settingsMade != ALL || !program(output)) return;
    if (!std::exchange(o.psiChanged, false) && !o.psiUnsent) return;  // first: a change meanwhile counts
    hw_enc_set_video_pid(output, getOutputVideoPID(output) & MPEG2_NULL_PID,
                         getOutputPCRPID(output) & MPEG2_NULL_PID);
    o.psiUnsent |= o.stream.updatePAT();
    o.psiUnsent |= o.stream.updatePMTs();
    if (!o.psiUnsent || !write_packet(output, TABLES, 0, o.stream.getPATBuffer(), o.stream.getPATSize()) ||
        !write_packet(output, TABLES, 1, o.stream.getPMTBuffer(0), o.stream.getPMTSize(0)))
        return;
    o.psiUnsent = false;
    kprintf("%s: PAT/PMT Written [%u]!\n", __func__, output);
    hw_enc_ts_pgm_done(output, TABLES);
}

u32 vanc_parity8(u32 value) { return std::popcount(u8(value)) & 1; }

constexpr u32 VPID_BYTES = 14;

// The payload identifier as an ancillary packet of ST 2038.
static void pack_vpid(u8* payload, u32 vpid, u32 line, u32 hoffset) {
    u32 at = 0, sum = 0;
    const auto put = [&](u32 value, u32 bits) {
        for (; bits-- > 0; ++at)
            if (!(value >> bits & 1)) payload[at / 8] &= u8(~(0x80 >> at % 8));
    };
    const auto put_word = [&](u32 nine_bits) { put((nine_bits & 0x1FF) | (~nine_bits & 0x100) << 1, 10); };
    std::memset(payload, 0xFF, VPID_BYTES);
    put(0, 7);  // in the luma samples
    put(line, 11);
    put(hoffset, 12);
    for (const u8 byte :
         {u8(0x41), u8(0x01), u8(4), u8(vpid), u8(vpid >> 8), u8(vpid >> 16), u8(vpid >> 24)}) {
        const u32 word = vanc_parity8(byte) << 8 | byte;
        put_word(word);
        sum += word;
    }
    put_word(sum);
}

void MPEG2TSMgr::updateOutputVPID(u32 output, u32 vpid, u32 line1, u32 line2, u32 hoffset) {
    constexpr u8 PRIVATE_STREAM_1 = 0xBD, WITH_PTS = 2;
    const u32 pid = getOutputVANCPID(output);
    if (pid < 16 || pid >= MPEG2_NULL_PID)
        return (void)kprintf("%s: Bad VANC PID [%u, %u]!\n", __func__, output, pid);
    u8 packet[MPEG2_CONST_BYTES_PER_PACKET];
    u8* const payload =
        packet + MPEG2Composer::composePESPacket(packet, sizeof packet,
                                                 {u16(pid), PRIVATE_STREAM_1, WITH_PTS, VPID_BYTES});
    pack_vpid(payload, vpid, line1, hoffset);
    if (!write_packet(output, ANCILLARY, 0, packet, sizeof packet)) return;
    if (line2 == line1)
        MPEG2Composer::composeNullPacket(packet, sizeof packet);
    else
        pack_vpid(payload, vpid, line2, hoffset);
    if (write_packet(output, ANCILLARY, 1, packet, sizeof packet)) hw_enc_ts_pgm_done(output, ANCILLARY);
}

}  // namespace mv
