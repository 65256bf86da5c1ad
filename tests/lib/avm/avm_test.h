// A started card of which one input has a signal, with nothing beside its picture but what a test sends.
#pragma once
#include "board/fpga/ancillary/input_data.h"
#include "tests/captions/grid_text.h"
#include "tests/support/started_card.h"
#include "tests/support/video/fault_log.h"
#include "zyk/clock.h"

namespace mv {

class AvmTest : public StartedCard {
  protected:
    static constexpr u32 INPUT = 20;  // of the second bank

    static void set_signal(const std::string& words) { ASSERT_TRUE(input_signal_set("21 " + words)); }
    void start_with(const std::string& words, Body body) {
        input_signal_set("all off moving audio=none timecode=off teletext=off captions=off afd=off");
        set_signal("on " + words);
        start(std::move(body));
    }
    static visin::VideoInput& video() { return video_input(INPUT); }
    static input_status_t status() { return status_of(INPUT); }
    static std::string captions() { return text_of(osd_cc_buffer_get(INPUT)->grid); }

    static void wait_until_sent() {
        while (!input_queues_empty(INPUT)) sleep_ms(5);
        sleep_ms(5);
    }
    static void send(u8 did, u8 sdid, const Bytes& data) {
        input_queue_packet(INPUT, anc_packet(did, sdid, data));
        wait_until_sent();
    }
    template <class Character, size_t N>
    static std::string text(const Character (&characters)[N]) {
        return {characters, std::find(characters, characters + N, 0)};
    }
};

}  // namespace mv
