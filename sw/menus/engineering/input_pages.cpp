// What the detectors and the frame synchronisers of the inputs have found.
#include "libvisin/audio/audio_input.h"
#include "libvisin/faults/fault_mgr.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "libvisin/video_input.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/sdi/input_table.h"
#include "sw/sdi/visin/picture.h"
#include "sw/sdi/visin_counts.h"
#include "zyk/kprintf.h"

namespace mv {

using namespace visin;

// ---- Detectors

static VideoInput* prompt_input() {  // of the first bank
    const u32 input = prompt_decimal("Which input index ? > ", 3);
    VideoInput* const video =
        input < visinit_scaler_inputs_per_bank() ? visin_input_table()->get(input) : nullptr;
    if (!video) puts("Index not available");
    return video;
}

s32 non_pcm_test() {
    const VideoInput* const video = prompt_input();
    if (!video) return -1;
    const AudioInput& audio = *video->getAudioInput();
    for (u32 pair = 0; pair < AUDIO_PAIRS; ++pair) {
        if (!audio.isNonPcmPresent(pair)) continue;
        kprintf(" Non PCM Present \t Type %d \n", audio.getNonPcmType(pair));
        return 0;
    }
    puts(" Non PCM Absent ");
    return 0;
}

s32 macroblock_test() {
    VideoInput* const video = prompt_input();
    if (!video) return -1;
    const u32 choice = prompt_setting("Macroblock detect 1) Set 2) Unset  >", 3);
    if (choice == NO_NUMBER) return -1;
    const bool set = choice == 1;
    kprintf("Current macroblk fault level=%ld\n", video->getFaultMgr().getLevel(FAULT_MACROBLOCKING));
    kprintf("Current macroblk wait duration=%ld\n", video->getFaultMgr().getWait(FAULT_MACROBLOCKING));
    video->setMacroblocking(set);
    puts(set ? "MB Set " : "MB UnSet ");
    return 0;
}

static void frzblk_settings_prompt(u32 input) {
    const u32 threshold = prompt_setting(" Enter the new threshold(max 65,536) > ", 6);
    if (threshold == NO_NUMBER) return;
    hw_set_frzblk_noise_threshold(input, threshold);
    kprintf("\n Frzblk Threshold is set to %d\n", threshold);
    const u32 no_motion = prompt_setting(" Enter new no motion tolerance > ", 4);
    const u32 black = prompt_setting(" Enter new black tolerance > ", 4);
    if (no_motion == NO_NUMBER || black == NO_NUMBER) return;
    hw_set_frzblk_nomo_black_tolerance(input, no_motion, black);
    kprintf("\n Nomotol set to %d and Blacktol set to %d\n", no_motion, black);
}

s32 frzblk_test() {
    const VideoInput* const video = prompt_input();
    if (!video) return -1;
    const u32 input = video->getInputNumber();
    if (prompt_decimal(" Would you like to change frzblk init settings? No : 1, Yes : 2 > ", 2) == 2)
        frzblk_settings_prompt(input);
    if (!video->isVideoPresent()) {
        puts("No Video Input");
        return 0;
    }
    puts(hw_is_video_frozen(input) ? "Oops!! Video is frozen!" : "Video is not frozen :) ");
    puts(hw_is_video_black(input) ? "Oops!! Video screen is Black!" : "Video is not black :) ");
    return 0;
}

s32 audio_presence_test() {
    const VideoInput* const video = prompt_input();
    if (!video) return -1;
    for (u32 channel = 0; channel < AUDIO_CHANNELS; ++channel)
        kprintf("Ch %d %s\n", channel,
                video->getAudioInput()->isAudioPresent(channel) ? "present" : "absent");
    return 0;
}

s32 audio_silence_test() {
    const VideoInput* const video = prompt_input();
    if (!video) return -1;
    const AudioInput& audio = *video->getAudioInput();
    for (u32 n = 0; n < AUDIO_CHANNELS; ++n) {
        audio.isProgramSilent(n) ? kprintf(" Prog %d Silent \t", n) : kprintf("Prog %d NOT Silent \t", n);
        audio.isProgramOver(n) ? kprintf(" Prog %d Over \n", n) : kprintf("Prog %d NOT Over \n", n);
    }
    return 0;
}

// ---- Frame synchronisers

template <class Use>
static void for_each_synchroniser(Use use) {
    for (u32 input = 0; input < visinit_num_inputs(); ++input)
        if (const VideoInput* video = visin_input_table()->get(input)) use(input, video->getPageMgr());
}

void frame_sync_show() {
    puts("\n  SRC Repeat Drop   SRpt   SDrop  CurrDiff   MaxDiff    MinDiff    MaxInput   MinInput");
    puts("  --- ------ ------ ------ ------ ---------- ---------- ---------- ---------- ----------");
    for_each_synchroniser([](u32 input, const VidPgMgr& s) {
        kprintf("  %-3u %6u %6u %6u %6u %10u %10u %10u %10u %10u\n", input, s.getRepeatCount(),
                s.getDropCount(), s.getSafeRepeatCount(), s.getSafeDropCount(), s.getCurrentDifferenceUs(),
                s.getMaxDifferenceUs(), s.getMinDifferenceUs(), s.getMaxInputUs(), s.getMinInputUs());
    });
}

void frame_sync_thresholds_show() {
    puts("\n  SRC Repeat Drop   SRpt   SDrop ");
    puts("  --- ------ ------ ------ ------");
    for_each_synchroniser([](u32 input, const VidPgMgr& s) {
        u32 repeat, drop, safe_repeat, safe_drop;
        s.getThresholds(&repeat, &drop, &safe_repeat, &safe_drop);
        kprintf("  %-3u %6u %6u %6u %6u\n", input, repeat, drop, safe_repeat, safe_drop);
    });
}

void frame_sync_reset() {
    for_each_synchroniser([](u32, VidPgMgr& s) { s.resetStats(); });
}

void frame_sync_debug_prompt() {
    const bool on = menu_prompt_yes_no("Enable Frame Sync Debug?");
    const u32 watched = on ? u32(menu_prompt_int("Which input > ")) : 0;
    for_each_synchroniser([&](u32, VidPgMgr& s) { s.setDebug(on, watched); });
}

}  // namespace mv
