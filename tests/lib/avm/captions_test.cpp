// Captions as their encoders send them, which never fall silent: null pairs, padding, repeated definitions.
#include "board/fpga/fpga.h"
#include "lib/avm/avm.h"
#include "lib/util/metadata/metadata_text.h"
#include "tests/lib/avm/avm_test.h"

namespace mv {
namespace {

// The helpers that queue data also wait until it has gone out, so an expectation after them sees
// the decoder's answer and a following sleep counts from the last byte sent.
class Captions : public TestOfInput<2> {
  protected:
    Captions() { card.product = 7; }  // few inputs make a minute short

    static void say(const Bytes& pairs) {
        input_queue_line21(INPUT, 0, with_parity(pairs));
        wait_until_sent();
    }
    // Null pairs (0x80 is zero with odd parity) go into both fields for the given time. At a
    // field_rate of 60, 1000 ms make 60 fields: 120 bytes a field number with a rate_code, a pair
    // for each field, else 60 bytes, a pair for every second one. Dividing by 2 and multiplying
    // again keeps the byte count even, so no pair is cut in half.
    static void say_nothing(u32 ms) {
        const SignalFormat& format = *input_signal(INPUT).format;
        const u32 fields = ms * format.field_rate / 1000;
        for (const u32 field : {0, 1})
            input_queue_line21(INPUT, field, Bytes(format.rate_code ? 2 * fields : fields / 2 * 2, 0x80));
        wait_until_sent();
    }
    static void choose_channel(u32 channel) {
        {
            // The braces end the life of what changeSettings() returned before the sleep, as the
            // semicolon does where it is used in a single statement.
            const auto settings = video().changeSettings();
            settings->ccChanDecSD = settings->ccChanDecHD = channel;
        }
        sleep_ms(50);
    }
    static void send_service(const Bytes& text) {
        input_queue_dtv(INPUT, dtv_packet(dtv_block(1, text)));
        wait_until_sent();
    }
    static std::string rating() {
        const auto [system, level, flags] = status().contentAdvisory;
        char text[32];
        rating_text(system, level, flags, text, sizeof text);
        return text;
    }
    static void send_padding(u32 ms) {
        constexpr u32 PAIRS_A_FIELD = 8;
        // At a field_rate of 60, 5000 ms make 300 fields and so 2400 pairs.
        input_queue_dtv_padding(INPUT, ms * input_signal(INPUT).format->field_rate / 1000 * PAIRS_A_FIELD);
        wait_until_sent();
    }
};

TEST_F(Captions, ASilenceTakesDownWhatLine21ShowsAndNoMore) {
    const auto control = [](u8 second) { return line21_control(0x14, second); };
    const Bytes row_1 = line21_control(0x11, 0x40), row_2 = line21_control(0x11, 0x60);
    // Roll-up, pop-on and paint-on captions in turn. No second speech selects its mode again:
    // SECOND needs the remembered roll-up or paint-on mode, and the bare 0x2F shows LOADED, which
    // was waiting in the hidden memory all through the silence.
    const struct {
        Bytes before, after;
        const char *shown, *shownNext;
    } speeches[] = {
        {control(0x25) + control(0x2D) + line21_text("FIRST"), control(0x2D) + line21_text("SECOND"),
         "14,0 FIRST|", "14,0 SECOND|"},
        {control(0x20) + row_1 + line21_text("FIRST") + control(0x2F) + control(0x20) + row_2 +
             line21_text("LOADED"),
         control(0x2F), "0,0 FIRST|", "1,0 LOADED|"},
        {control(0x29) + row_1 + line21_text("FIRST"), row_2 + line21_text("SECOND"), "0,0 FIRST|",
         "1,0 SECOND|"},
    };
    start_with("525i59.94", [&] {
        for (const char* format : {"525i59.94", "1080i59.94"}) {
            set_signal(format);
            sleep_s(2);
            for (const auto& speech : speeches) {
                SCOPED_TRACE(testing::Message() << format << ", " << speech.shown << " " << speech.shownNext);
                choose_channel(1);
                say(speech.before);
                say_nothing(15'500);
                EXPECT_EQ(captions(), speech.shown);
                say_nothing(1000);
                EXPECT_EQ(captions(), "");
                say(speech.after);
                EXPECT_EQ(captions(), speech.shownNext);
                // Leaving the channel and choosing it again separates one speech from the next,
                // which expects nothing but its own words.
                choose_channel(0);
            }
        }
    });
}

// Windows and teletext pages stay while their sender gives any sign of life, and go between 29 and
// 31 s after its last one.
TEST_F(Captions, OthersStayUpAsLongAsTheirSenderIsThere) {
    start_with("1080i59.94", [] {
        // The 1 asks for two rows and the 31 for 32 columns, which leaves a second row for TWO.
        const Bytes window = {0x98, 0x20, 0, 0, 1, 31, 0x09};
        selectDecodeServiceNum(INPUT, 1);
        sleep_ms(50);
        send_service(window + bytes_of("ONE"));
        // Seven rounds make 35 s, longer than the limit. The same window is defined again in each,
        // which must neither erase ONE nor move the pen, as TWO lands in the row below it.
        for (u32 second = 0; second < 35; second += 5) {
            send_padding(5000);
            send_service(window);
        }
        EXPECT_EQ(captions(), "0,0 ONE|");
        send_service(bytes_of("\rTWO"));
        EXPECT_EQ(captions(), "0,0 ONE|1,0 TWO|");
        sleep_s(29);
        EXPECT_EQ(captions(), "0,0 ONE|1,0 TWO|");
        sleep_s(2);
        EXPECT_EQ(captions(), "");

        video().changeSettings()->wstDecEnable = 1;
        sleep_ms(50);
        input_queue_teletext(INPUT, subtitle(0x888, "A long song") + teletext_header(0x8FF));
        // Headers of a page in another magazine are enough to keep the subtitle up. The last one
        // goes out at 35 s, and the 29 s below count from it.
        for (u32 second = 0; second < 35; second += 5) {
            sleep_s(5);
            input_queue_teletext(INPUT, teletext_header(0x100));
        }
        EXPECT_EQ(captions(), "10,3 A long song|");
        sleep_s(29);
        EXPECT_EQ(captions(), "10,3 A long song|");
        sleep_s(2);
        EXPECT_EQ(captions(), "");
    });
}

// Its first piece empties it, and its sender may repeat it without a pause.
TEST_F(Captions, APageOfTeletextIsSeenWhole) {
    start_with("1080i50", [] {
        // Holds each change of the captions once, sampled every millisecond. It starts with the
        // empty string, so the blank screen before the first page adds no entry.
        std::vector<std::string> seen = {""};
        const auto watch = [&](u32 ms) {
            for (; ms; --ms, sleep_ms(1))
                if (const std::string now = captions(); now != seen.back()) seen.push_back(now);
        };
        const auto send_piece = [](const Bytes& packet) {  // in a field of its own
            input_queue_teletext(INPUT, packet + teletext_header(0x100) + teletext_header(0x1FF));
        };
        const Bytes header = teletext_header(0x888, TELETEXT_ERASE | TELETEXT_SUBTITLE);
        // The header and the two rows take three fields, 60 ms at 50 fields a second. The two
        // control codes before the text fill columns 0 and 1, so it is read back at column 2.
        const auto send_page = [&](const std::string& text) {
            send_piece(header);
            for (const u32 row : {20, 22}) send_piece(teletext_row(0x888, row, "\13\13" + text));
        };
        video().changeSettings()->wstDecEnable = 1;
        sleep_ms(50);
        send_page("Once");
        watch(150);
        for (const char* text : {"Again", "and again"}) {
            // Eight pages of three fields are 24 fields of 20 ms, the 480 ms watched next. An
            // empty or half-filled page showing between repeats would add an entry to seen.
            for (u32 n = 0; n < 8; ++n) send_page(text);
            watch(480);
        }
        // A header with no rows after it must still clear the screen in the end, so holding a page
        // back until it is whole may not last for ever.
        send_piece(header);
        watch(100);
        EXPECT_EQ(seen, std::vector<std::string>({"", "9,2 Once|10,2 Once|", "9,2 Again|10,2 Again|",
                                                  "9,2 and again|10,2 and again|", ""}));
    });
}

// Three lifetimes run side by side. The clip name goes between 25 and 35 s after its packet. The
// programme name goes 60 s after the last XDS packet of whatever class: the one sent at 25 s keeps
// it at 84 s but not at 86 s. The rating goes by the wait of its own fault, 110 s from its own
// packet: there at 109 s, gone at 111 s.
TEST_F(Captions, AProgrammeAndAClipAreNamedAsLongAsTheirDataCome) {
    start_with("525i59.94", [] {
        const auto named = [] {
            return text(status().programName) + rating() + text(status().clip.clipName);
        };
        video().getFaultMgr().setWait(FAULT_RATING_LOSS, 110'000);
        EXPECT_EQ(named(), "");
        input_queue_line21(INPUT, 1,
                           with_parity(xds_packet(1, 3, bytes_of("Show")) + xds_packet(1, 5, {0x48, 0x45})));
        send(0x53, 0x40, bytes_of("Clip") + Bytes(91, 0));
        EXPECT_EQ(named(), "ShowTV-14Clip");
        sleep_s(25);
        // A packet of another class, which renews the programme name but not the rating.
        input_queue_line21(INPUT, 1, with_parity(xds_packet(7, 4, {0x45, 0})));
        EXPECT_EQ(named(), "ShowTV-14Clip");
        sleep_s(10);
        EXPECT_EQ(named(), "ShowTV-14");
        sleep_s(49);
        EXPECT_EQ(named(), "ShowTV-14");
        sleep_s(2);
        EXPECT_EQ(named(), "TV-14");
        sleep_s(23);
        EXPECT_EQ(named(), "TV-14");
        sleep_s(2);
        EXPECT_EQ(named(), "");
    });
}

// Else a signal would be shown with the words of the one before it.
TEST_F(Captions, GoWithTheirSignalAndSoDoesAllThatCameWithIt) {
    // Whatever arrived with a signal must be gone 200 ms after the next one is set, long before
    // the timeouts for silence could remove it.
    start_with("1080i59.94", [] {
        // Joins everything into one string, so a single leftover shows. The payload number is
        // printed even when it is 0, which is why "0" is the empty state.
        const auto read = [] {
            const input_status_t s = status();
            return captions() + text(s.programName) + text(s.clip.clipName) + text(s.vitcText) +
                   std::to_string(video().getPayloadId()) + rating();
        };
        choose_channel(1);
        u32 service = 0;
        for (const char* next : {"720p59.94", "1080i59.94", "525i59.94", "off"}) {
            SCOPED_TRACE(next);
            // Goes 1, 0, 1, 0, so both caption decoders meet a change of signal. Both kinds of
            // caption are sent in each round with the same word and place, and the expected text
            // stays the same.
            selectDecodeServiceNum(INPUT, service ^= 1);
            send(0x41, 0x01, {0, 0, 0, 7});
            send(0x53, 0x40, bytes_of("Clip") + Bytes(91, 0));
            input_queue_line21(INPUT, 1, with_parity(xds_packet(1, 3, bytes_of("Show"))));
            send_service(Bytes{0x98, 0x20, 0, 0, 0, 31, 0} + bytes_of("Words"));
            say(line21_control(0x14, 0x29) + line21_control(0x11, 0x40) + line21_text("Words"));
            EXPECT_EQ(read(), "0,0 Words|ShowClip7");
            set_signal(next);
            sleep_ms(200);
            EXPECT_EQ(read(), "0");
            sleep_s(2);
        }
    });
}

// Each outage lasts 2.5 s, longer than the 1.5 s wait, yet no loss of data that comes with the
// signal may be reported. A wait that ran on through the outage would expire in it or soon after.
TEST_F(Captions, AnOutageStartsTheWaitsForItsDataAnew) {
    start_with("525i59.94 captions=on", [] {
        const std::vector<visin_fault_id_t> sent = {FAULT_CC_LOSS[0], FAULT_XDS_LOSS, FAULT_RATING_LOSS};
        settle_faults();
        for (const auto id : sent) video().getFaultMgr().setWait(id, 1500);
        FaultLog log;
        for (u32 outage = 0; outage < 3; ++outage) {
            log.watch_until(6000 * outage + 1000);
            set_signal("off");
            log.watch_until(6000 * outage + 3500);
            set_signal("on");
        }
        log.watch_until(18'000);
        log.expect(INPUT, {}, sent);
        // This channel is not among those expected to stay quiet, and its fault shows that a loss
        // of captions is noticed here.
        EXPECT_TRUE(video().getFaultState(FAULT_CC_LOSS[1]));
    });
}

// The pairs come in line 21, in packets, or in both.
TEST_F(Captions, AreWrittenOnceWhereverTheyCome) {
    start_with("525i59.94", [] {
        // Wraps each pair in a triple, where 0xFC marks a valid pair of the first field. The pairs
        // must have an even length, since two bytes are read at each step.
        const auto send_copy = [](const Bytes& pairs) {
            Bytes triples;
            for (u32 n = 0; n < pairs.size(); n += 2)
                triples = triples + Bytes{0xFC} + with_parity({pairs[n], pairs[n + 1]});
            send(0x61, 0x01, caption_distribution_data(triples));
        };
        const Bytes start = line21_control(0x14, 0x29) + line21_control(0x11, 0x40);
        choose_channel(1);
        say_nothing(500);  // an idle line has no captions
        send_copy(start + line21_text("ab"));
        say_nothing(500);
        const Bytes name = xds_packet(1, 3, bytes_of("A Show"));
        input_queue_line21(INPUT, 1, with_parity(name));  // the other field is apart
        wait_until_sent();
        send_copy(line21_text("cd"));
        EXPECT_EQ(captions(), "0,0 abcd|");

        // A second start with "ef" would merely overwrite the same cells, but "gh" has no row code
        // before it: taken from both sources it would give "efghgh". The 3 s of null pairs between
        // them must not make the decoder take both.
        say(start + line21_text("ef"));
        send_copy(start + line21_text("ef"));
        say_nothing(3000);
        send_copy(line21_text("gh"));
        say(line21_text("gh"));
        EXPECT_EQ(captions(), "0,0 efgh|");
    });
}

// The change clears the page at once, while its fault reports it 900 ms later. A second restart at
// that moment would wipe out "After", which is sent in between.
TEST_F(Captions, AChangeOfStandardRestartsTeletextAndTheReceiverOnce) {
    start_with("1080i50", [] {
        video().getFaultMgr().setWait(FAULT_VIDEO_TYPE_CHANGE, 900);
        video().changeSettings()->wstDecEnable = 1;
        sleep_ms(50);
        input_queue_teletext(INPUT, subtitle(0x888, "Before"));
        sleep_ms(150);
        EXPECT_EQ(captions(), "10,3 Before|");
        set_signal("720p50");
        sleep_ms(100);
        EXPECT_EQ(captions(), "");
        const hw_reg timing = hw_in_reg(INPUT, 0x21);
        // The shift binds tighter than the or: 11 << 9 is 5632, and with 4 the register must hold
        // 5636.
        EXPECT_EQ(fpga_registers(timing.bank).written(timing.index), 4u | 11 << 9);
        input_queue_teletext(INPUT, subtitle(0x888, "After"));
        sleep_s(2);  // the fault is still waiting
        EXPECT_EQ(captions(), "10,3 After|");
    });
}

}  // namespace
}  // namespace mv
