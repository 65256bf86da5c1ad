// A started card of which one input has a signal, with nothing beside its picture but what a test sends.
#pragma once
#include "board/fpga/ancillary/input_data.h"
#include "tests/captions/grid_text.h"
#include "tests/support/started_card.h"
#include "tests/support/video/fault_log.h"
#include "zyk/clock.h"

namespace mv {

// ---- Some captions of each kind. The bits choose a channel of line 21: 8 the second of its field.
inline Bytes painted(u8 channel_bits, const std::string& text) {
    return with_parity(line21_control(0x14 | channel_bits, 0x29) + line21_control(0x11 | channel_bits, 0x42) +
                       line21_text(text));
}
inline Bytes service(u32 number, const std::string& text) {
    return dtv_block(number, Bytes{0x98, 0x20, 10, 20, 0, 20, 0} + bytes_of(text));
}
inline Bytes subtitle(u32 page, const std::string& text, u32 option = 0) {
    return teletext_header(page, TELETEXT_ERASE | TELETEXT_SUBTITLE | option << 12) +
           teletext_row(page, 22, "\15\13\13" + text);
}

template <u32 NUMBER>
class TestOfInput : public StartedCard {
  protected:
    static constexpr u32 INPUT = NUMBER;

    static void set_signal(const std::string& words) {
        ASSERT_TRUE(input_signal_set(std::to_string(INPUT + 1) + " " + words));
    }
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

using AvmTest = TestOfInput<20>;  // of the second bank

}  // namespace mv
