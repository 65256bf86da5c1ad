// The way of the pictures: inputs, their streams, the scalers and the windows.
#include "lib/scale/tav_scaler_container.h"
#include "lib/scale/uc_scaler.h"
#include "lib/util/number.h"
#include "libvisin/video_input.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/windows/video_cmd_buf.h"
#include "libvisout/windows/video_win_mgr.h"
#include "sw/cardinfo.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/menu.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/visin_counts.h"
#include "sw/sources/video_stream.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The configuration

static void print_inputs() {
    puts("\n  Video Detection Inputs");
    puts("  SRC PRS FORMAT           VPID");
    puts("  --- --- ---------------- --------");
    // Inputs for which the table holds no object get no line, so the numbers shown can have gaps.
    for (u32 input = 0; input < visinit_num_inputs(); ++input)
        if (const visin::VideoInput* video = visin_input_table()->get(input))
            kprintf("  %-3d  %c  %-8.16s %08x\n", input, video->isVideoPresent() ? 'Y' : 'N',
                    video->getFormat().name, video->getPayloadId());
}

// Copies, since the output interrupt must not wait for the console.
static u32 copy_streams(VideoStream (&copies)[MAX_VID_STREAMS]) {
    StreamManager& streams = ms_stream_mgr();
    // Held until the return, so the walk along the list and the copying are one locked step.
    // Nothing is printed in here.
    const mutex_guard guard(&streams.mutex);
    u32 count = 0;
    for (plist_elem* e = streams.activeList(); e; e = plistElemNext(e))
        copies[count++] = *streams.streamOf(e);
    // Only this many entries at the front of the array are filled, in the order of the active
    // list.
    return count;
}

// Works on a copy and takes no stream lock. The input's size and crop are looked up at print time,
// so they can be newer than the stream's own values.
static void print_stream(const VideoStream& s) {
    // The zeros are what is printed when the stream's input has no object in the table.
    u32 width = 0, height = 0, crop[4] = {};
    if (const visin::VideoInput* video = visin_input_table()->get(s.input)) {
        vidStdGetActiveSize(video->getStandard(), &width, &height);
        video->getCropRect(crop);
    }
    // Fractions become whole percents, with a half added ahead of the conversion to round to the
    // nearest: 0.256 gives 25.6 and then 26.1.
    const auto percent = [](double fraction) { return to_integer<s32>(fraction * 100 + 0.5); };
    // XIN and YIN are the active size of the input's standard, XOUT and YOUT the stream's own
    // size. The LSID column is the stream's key, which also looks up the three scaler columns
    // after it.
    kprintf("  %3ld %3u %3u  %c   %4d %08x %2u %2d %4d %4d %4d %4d %3d:%3d:%3d:%3d %3d:%3d:%3d:%3d\n",
            s.index, s.input, s.config, s.active ? 'Y' : 'N', s.key, uc_scaler_get_lsid_scaler_mask(s.key),
            uc_scaler_get_lsid_dp(s.key), uc_scaler_get_lsid_id(s.key), width, height, s.width, s.height,
            crop[0], crop[1], crop[2], crop[3], percent(s.pctcrop.x), percent(s.pctcrop.y),
            percent(s.pctcrop.w), percent(s.pctcrop.h));
}

void video_config_dump() {
    print_inputs();

    puts("\n  STRM SRC CFG ACT LSID    SC    DP ID XIN  YIN  XOUT YOUT CROP (l:t:w:h)   VIS (l:t:w:h) ");
    puts("  ---- --- --- --- ---- -------- -- -- ---- ---- ---- ---- --------------- ---------------");
    VideoStream streams[MAX_VID_STREAMS];
    // The copy is made once, in the loop's initialiser, so the mutex is already free when the
    // first line is printed.
    for (u32 i = 0, count = copy_streams(streams); i < count; ++i) print_stream(streams[i]);

    puts("\n  SC STRM    BW");
    puts("  -- ---- --------");
    // The table above runs by stream, this one by scaler, so the assignment can be compared from
    // both sides.
    for (u32 scaler = 0; scaler < cardinfo_num_scalers(); ++scaler)
        kprintf("  %2u %4u %8u\n", scaler, uc_scaler_get_scaler_stream(scaler),
                uc_scaler_get_scaler_bw(scaler));
}

// ---- Scalers

using Scalers = ScalerContainer_t;

void scalers_reset() {
    for (u32 i = 0; i < Scalers::getNumOutScalers(); ++i) {
        Scalers::getOutScaler(i)->setVrst();
        // The second read port object is touched only on cards with more than one bank.
        if (cardinfo_num_banks() > 1) Scalers::getOutScalerRport(i)->setVrst();
    }
}

static void print_scalers_compact() {
    for (u32 i = 0; i < Scalers::getNumInScalers(); ++i) {
        kprintf("Input Scaler %u ", i);
        Scalers::getInScaler(i)->dumpSharedDebugRegisters(true);
        // Input scalers are shown with pipeline 0 alone, here and in the full listing, while
        // output scalers are shown with several.
        Scalers::getInScaler(i)->dumpPipelineDebugRegisters(0, true);
    }
    for (u32 i = 0; i < Scalers::getNumOutScalers(); ++i) {
        kprintf("Output Scaler %u ", i);
        Scalers::getOutScaler(i)->dumpSharedDebugRegisters(true);
        for (u32 p = 0; p < MVScalerTopConsts::MAX_PIPELINES; ++p) {
            kprintf("Output Scale Index %u ", i);
            Scalers::getOutScaler(i)->dumpPipelineDebugRegisters(p, true);
        }
    }
}

// The part that belongs to a scaler as a whole, printed once ahead of its pipelines. The false
// asks for the long form, as against the true of the compact listing.
static void print_block(MVScalerTop& scaler) {
    scaler.dumpConfiguration();
    scaler.dumpStatus();
    scaler.dumpSharedDebugRegisters(false);
}

// Everything kept per pipeline; p must be a pipeline that the scaler has, as it is handed on
// unchecked.
static void print_pipeline(MVScalerTop& scaler, u32 p) {
    scaler.dumpPipelineDebugRegisters(p, false);
    scaler.dumpCropSettings(p);
    scaler.dumpScalerSettings(p);
    scaler.dumpBorderSettings(p);
    scaler.dumpWritePortSettings(p);
    scaler.dumpReadPortSettings(p);
    scaler.dumpOSDSettings(p);
    scaler.dumpPipelineSettings(p);
    scaler.dumpInputSettings(p);
}

static void print_scalers_of(u32 bank) {
    // The full listing stops at this count, whereas the compact one goes on to MAX_PIPELINES.
    constexpr u32 PIPELINES_SHOWN = 9;
    kprintf("=======================    Bank %u   =======================\n", bank);
    for (u32 i = 0; i < Scalers::getNumInScalers(); ++i) {
        // Each bank walks all the scalers and picks out its own, so the numbers printed are those
        // of the whole card and do not restart in a bank.
        if (Scalers::getBankFromInScaler(i) != bank) continue;
        kprintf("----------------------  In Scaler %2u ----------------------\n", i);
        print_block(*Scalers::getInScaler(i));
        print_pipeline(*Scalers::getInScaler(i), 0);
    }
    for (u32 i = 0; i < Scalers::getNumOutScalers(); ++i) {
        if (Scalers::getBankFromOutScaler(i) != bank) continue;
        kprintf("---------------------- Out Scaler %2u ----------------------\n", i);
        print_block(*Scalers::getOutScaler(i));
        for (u32 p = 0; p < PIPELINES_SHOWN; ++p) {
            kprintf("- - - - - - - - - - -   Pipeline %2u   - - - - - - - - - - -\n", p);
            print_pipeline(*Scalers::getOutScaler(i), p);
        }
    }
}

void scaler_status_show(bool compact) {
    static constexpr char RULE[] = "============================================================";
    // The compact listing replaces the full one and is not grouped by bank.
    if (compact) return print_scalers_compact();
    kprintf("%s\n======================= Scaler Debug =======================\n%s\n", RULE, RULE);
    // The full listing comes bank by bank, in each the input scalers ahead of the output scalers.
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) print_scalers_of(bank);
}
void scaler_status_prompt() { scaler_status_show(menu_prompt_yes_no("Compact Prints")); }

// ---- Windows

void asid_state_dump() { AsidMgr::instance().dump(); }
void window_properties_dump() { VideoWinMgr::instance().dump(); }
void window_commands_dump() { WindowCmdBufs::instance().dump(); }

}  // namespace mv
