/*
 * Feeds the pair meters from audio interrupts and keeps them moving from a thread. audio_isr_start
 * prepares the meters first, then each input's settings and timeout, and arms that input's
 * interrupt last. The handler asks the hardware which input raised the interrupt and has
 * audio_isr_run take in its samples and rearm it, while the thread updates the inputs in rounds
 * with a sleep of 39 ms between them.
 */
#include "libvisin/audio/audio_isr.h"

#include "libvisin/audio/audio_input.h"
#include "libvisin/audio/card_audio_hw.h"
#include "libvisin/input_objects.h"
#include "sw/sdi/input_hardware.h"
#include "sw/sdi/visin_counts.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

static u32 to_skip[MAX_VID_INPUTS];

static void rearm(u32 input) {
    hw_ack_audio_interrupt(input);
    hw_enable_audio_interrupt(input);
}

static u32 audio_lp(void*) {
    for (;;) {
        for (u32 input = 0; input < visinit_num_video_inputs(); ++input)
            audio_hw_instance()->updatePeriod(input);
        audio_hw_instance()->updateSlow();
        sleep_ms(39);
    }
}

void audio_isr_start() {
    constexpr u32 ALL_GROUPS = 15, TIMEOUT = 125;
    const u32 inputs = visinit_num_video_inputs();
    audio_hw_instance()->init(inputs, AUDIO_GROUPS);
    for (u32 input = 0; input < inputs; ++input) {
        visin::AudioInput& audio = audio_input_of(input);
        audio.setSourceType(AUDIO_EMBEDDED);
        audio.setProcGroups(ALL_GROUPS);
        audio.setPpmType(PPM_DIGITAL, AUDIO_EMBEDDED);
        hw_set_audio_irq_timeout(input, TIMEOUT);
        rearm(input);
    }
    // Static, because the thread goes on using it after this call has returned.
    static kthread_t thread;
    kthread_create(&thread, "audio_lp", 12, audio_lp, nullptr);
}

void audio_isr_run(u32 input) {
    hw_read_audio_irq_hi(input);
    hw_read_audio_irq_lo(input);
    // A skipped interrupt still reaches the rearm below, since the count runs down by interrupts
    // alone: after a skip of 3, the fourth one is metered.
    if (to_skip[input]) {
        --to_skip[input];
    } else {
        audio_hw_instance()->ackInterrupt(input);
        audio_hw_instance()->processSamples(input);
    }
    rearm(input);
}

void audio_isr_handler(u32 bank) {
    // A negative source stands for no input, so nothing is rearmed and the bank's status is just
    // logged.
    if (const s32 input = hw_get_audio_interrupt_src(); input >= 0) return audio_isr_run(u32(input));
    const u64 status = hw_get_audio_interrupt_status(bank);
    kprintf("false audio interrupt! %d\n", bank);
    kprintf("%d %08x%08x\n", bank, u32(status >> 32), u32(status));
}

void audio_isr_skip(u32 input, u32 interrupts) {
    if (input < MAX_VID_INPUTS) to_skip[input] = interrupts;
}

}  // namespace mv
