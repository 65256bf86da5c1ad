/*
 * Drives the link handling of four outputs against simulated sinks. A test body, handed to
 * run_linked, changes what a sink does (unplugs it, drops its lock, scripts its answers to AUX
 * requests), sleeps so that the card's own thread can react, and then looks at the video, the
 * console text, the registers and the count of converter resets. The sleeps are therefore part of
 * the checks: they are the time within which the link has to recover. Registers are addressed as
 * block << 16 | register, with output 1 in block 0x30 of module 1 and output 3 in block 0x31 of
 * the same module.
 */
#include <algorithm>
#include <utility>

#include "board/fpga/outputs/dp_converter.h"
#include "tests/lib/dp/dp_test.h"
#include "tests/support/threads.h"

namespace mv {
namespace {

using Patterns = std::vector<unsigned>;
using Link = DpTest;

// The console text is compared whole at the end, so an additional training or a repeated event
// message fails the test just as a missing one does.
TEST_F(Link, ComesBackAfterAPulledCableAndALostLock) {
    run_linked([] {
        for (u32 output = 0; output < 4; ++output) EXPECT_TRUE(dp_sink(output).gets_video()) << output;
        DpSink& sink = dp_sink(3);
        sink.plug(false);
        sleep_ms(1000);
        EXPECT_EQ(board::fpga_modules(1).written(0x31 << 16), 0xC2880087u) << "the idle pattern";
        sink.plug(true);
        sleep_ms(150);
        EXPECT_TRUE(sink.gets_video());
        sink.pulse();
        sleep_ms(150);
        sink.drop_link();
        sleep_ms(1000);
        EXPECT_TRUE(sink.gets_video());
        EXPECT_EQ(lines(),
                  "UnPlug event detected! [3]\nLink Training [3] successful\n"
                  "HPD Interrupt detected! [3]\nLink Training [3] successful\n");
    });
}

// show_link_info runs right after the plug, before the test sleeps again. If that look used up the
// plug event, nothing would train the link afterwards.
TEST_F(Link, ComesBackWhenTheConsoleHasSeenThePlugFirst) {
    run_linked([] {
        dp_sink(2).plug(false);
        sleep_ms(150);
        dp_sink(2).plug(true);
        dp(2).show_link_info();
        sleep_ms(150);
        EXPECT_TRUE(dp_sink(2).gets_video());
    });
}

// The pulse follows the plug without a pause, so the interrupt can be all that is noticed. The
// long sleep leaves room for the case in which the converter is still booting.
TEST_F(Link, ComesUpWhenAnInterruptHidesThePlug) {
    run_linked([] {
        const struct {
            const char* what;
            void (*before_plug)();
            void (*after_pulse)();
        } cases[] = {{"an idle link", [] {}, [] {}},
                     {"a converter that boots", [] { dp(1).reset_converter(); }, [] {}},
                     {"a look at the registers", [] {}, [] { dp(1).dump_registers(); }}};
        for (const auto& c : cases) {
            SCOPED_TRACE(c.what);
            // Each round has to start from an unplug that has been noticed, since the round before
            // it ended with a working link.
            dp_sink(1).plug(false);
            sleep_ms(150);
            c.before_plug();
            dp_sink(1).plug(true);
            dp_sink(1).pulse();
            c.after_pulse();
            sleep_ms(1000);
            EXPECT_TRUE(dp_sink(1).gets_video());
        }
    });
}

// A reset may take the hot-plug line away, for a shorter or a longer time than the card waits for the
// converter.
TEST_F(Link, ResetsAConverterOnceMoreAfterTenSeconds) {
    run_linked([] {
        DpSink& sink = dp_sink(1);
        board::DpConverter& converter = board::dp_converter(1);
        // The rounds cover a hot-plug line that stays up during a reset, one that drops briefly
        // and one that drops for 900 ms.
        for (const u32 unplugged_ms : {0, 300, 900}) {
            SCOPED_TRACE(unplugged_ms);
            const unsigned before = converter.resets;
            unsigned seen = before;
            // Lets time pass in steps of 10 ms and plays the converter's part: whenever the reset
            // count has moved, the sink is unplugged for unplugged_ms and plugged in again. The
            // end is fixed beforehand, so these outages count towards the given seconds.
            const auto live = [&](u32 seconds) {
                for (const u64 end = uptime_ms() + 1000 * seconds; uptime_ms() < end; sleep_ms(10)) {
                    // exchange stores the new count and returns the old one. Equal values mean no
                    // new reset; after a reset from 4 to 5 it returns 4, and the outage follows.
                    // With unplugged_ms at 0 the line never moves.
                    if (std::exchange(seen, converter.resets) == converter.resets || !unplugged_ms) continue;
                    sink.plug(false);
                    sleep_ms(unplugged_ms);
                    sink.plug(true);
                }
            };
            // The sink defers until the second reset of this round. The function refers to before,
            // a local of the round, so it has to be replaced before the round ends, as happens
            // below.
            sink.answer = [&](u32) { return converter.resets - before < 2 ? DpSink::DEFER : DpSink::ACK; };
            // The sink was not unplugged first; this plug alone starts a new training, which the
            // deferring sink lets fail.
            sink.plug(true);
            live(30);
            EXPECT_TRUE(sink.gets_video()) << "two resets have woken it up";

            sink.answer = [](u32) { return DpSink::DEFER; };
            sink.drop_link();
            live(60);
            // Two resets woke the sink above and two more belong to the second failure. Sixty
            // seconds would be enough for a third one to show itself, so this also proves that the
            // resets stop.
            EXPECT_EQ(converter.resets - before, 2u + 2u) << "it sleeps on";
            sink.answer = nullptr;
            live(3);
            EXPECT_TRUE(sink.gets_video());
            live(10);
        }
    });
}

TEST_F(Link, WaitsForAConverterThatBoots) {
    run_linked([] {
        // Reads back register 46 of output 1's block. Each round clears it first, so the expected
        // value can only come from a write made after the reset.
        const auto msa_colour = [] { return board::fpga_modules(1).written(0x30 << 16 | 46); };
        for (const u32 boot_ms : {20, 120, 690}) {
            SCOPED_TRACE(boot_ms);
            board::DpConverter& converter = board::dp_converter(1);
            converter.boot_ticks = boot_ms * board::TICKS_PER_MS;
            board::fpga_modules(1).store(0x30 << 16 | 46, 0);
            const unsigned resets = converter.resets;
            clear_console();
            dp(1).reset_converter();
            sleep_ms(1000);
            EXPECT_TRUE(dp_sink(1).gets_video());
            // The one reset is the test's own. A second would mean that the slow boot had been
            // taken for a failed link.
            EXPECT_EQ(converter.resets - resets, 1u);
            EXPECT_EQ(msa_colour(), 0x2001u) << "it was identified again";
            EXPECT_EQ(lines(), "Link Training [1] successful\n");
        }
        // The converter still has the 690 ms boot time of the last round, and here nothing sleeps
        // between reset and training, so train_link itself has to wait for it.
        dp(1).reset_converter();
        EXPECT_EQ(dp(1).train_link(), LINK_TRAINED);
    });
}

TEST_F(Link, IdentifiesAConverterThatWasSilentAtTheStart) {
    // The sink has to be unplugged before run_linked; otherwise the converter would already be
    // identified when the body starts.
    dp_sink(1).plug(false);
    run_linked([] {
        EXPECT_EQ(dp(1).converter().type(), MegaChipConverter::TYPE_UNKNOWN);
        dp_sink(1).plug(true);
        sleep_ms(150);
        EXPECT_EQ(dp(1).converter().type(), MegaChipConverter::TYPE_MC290);
        EXPECT_EQ(board::fpga_modules(1).written(0x30 << 16 | 46), 0x2001u);
        EXPECT_TRUE(dp_sink(1).gets_video());
    });
}

// Only the first failure is told.
TEST_F(Link, ComesBackWhenTheDisplayWakesUpLate) {
    run_linked([] {
        const struct {
            const char* what;
            // The causes capture nothing, which lets them be stored as plain function pointers.
            void (*cause)();
        } cases[] = {{"a plug", [] { dp_sink(1).plug(true); }},
                     {"a lost link", [] { dp_sink(1).drop_link(); }}};
        for (const auto& c : cases) {
            SCOPED_TRACE(c.what);
            dp_sink(1).answer = [](u32) { return DpSink::DEFER; };
            const unsigned resets = board::dp_converter(1).resets;
            clear_console();
            c.cause();
            sleep_ms(300);
            dp_sink(1).plug(true);  // as the reset of a converter may look
            sleep_s(20);
            // The link stays down for twenty seconds and is tried again in that time, yet only one
            // failure may be printed. The limit of fifty lines keeps the other messages from
            // flooding the console.
            EXPECT_EQ(times_printed("Link Training [1] failed"), 1u);
            EXPECT_LT(std::ranges::count(lines(), '\n'), 50);
            // One reset follows the failure and one comes about ten seconds later; the second plug
            // must not start a new series.
            EXPECT_EQ(board::dp_converter(1).resets - resets, 2u);
            dp_sink(1).answer = nullptr;
            clear_console();
            // No event helps the link here: once the sink answers again, a retry of the card's own
            // has to come within 2200 ms.
            sleep_ms(2200);
            EXPECT_TRUE(dp_sink(1).gets_video());
            EXPECT_EQ(lines(), "Link Training [1] successful\n");
        }
    });
}

TEST_F(Link, IsLeftAloneWithoutADisplay) {
    run_linked([] {
        dp_sink(1).plug(false);
        sleep_ms(150);
        EXPECT_EQ(dp(1).train_link(), LINK_FAILED);
        sleep_ms(1000);
        // A marker is laid into the AUX length register of output 1. Any request sent to the
        // absent display would overwrite it, so finding 0x77 after ten seconds shows that the
        // output was not polled. The second before it keeps work left over from the failed
        // train_link out of the measurement.
        constexpr u32 AUX_LENGTH = 0x30 << 16 | 0x104, UNTOUCHED = 0x77;
        board::fpga_modules(1).store(AUX_LENGTH, UNTOUCHED);
        sleep_s(10);
        EXPECT_EQ(board::fpga_modules(1).written(AUX_LENGTH), UNTOUCHED);
        dp_sink(1).plug(true);
        sleep_ms(150);
        EXPECT_TRUE(dp_sink(1).gets_video());
    });
}

TEST_F(Link, TrainsToTheSinksLimits) {
    // static, because the lambda below uses the table without capturing it. patterns is the
    // sequence of training patterns that the sink has to see: a successful one ends with 0, a sink
    // that never equalises sees 1 and 2 in turn without a final 0, and an invalid limit is refused
    // before the first pattern. failure is the start of the expected text, or null for success.
    static const struct {
        u8 rate, lanes, wanted_levels;
        bool equalises;
        Patterns patterns;
        const char* failure;
    } cases[] = {
        {0x14, 0x84, 0x11, true, {1, 3, 0}, nullptr},
        {0x0A, 0x02, 0x96, true, {1, 1, 2, 0}, nullptr},
        {0x1E, 0xC1, 0x96, true, {1, 2, 0}, nullptr},
        {0x06, 0x04, 0x96, false, {1, 2, 1, 2, 1}, "Link Training failed...\n"},
        {0x14, 0x03, 0x96, true, {}, "Invalid MAX_LANE_COUNT [03] read from DP sink\nUnable to successfully"},
        {0x0B, 0x04, 0x96, true, {}, "Invalid MAX_LINK_RATE [0B] read from DP sink\nUnable to successfully"},
    };
    run_linked([] {
        DpSink& sink = dp_sink(1);
        for (const auto& c : cases) {
            SCOPED_TRACE(&c - cases);
            sink.plug(false);
            sleep_s(10);  // the last failure has reset the converter
            clear_console();
            sink.dpcd[1] = c.rate;
            sink.dpcd[2] = c.lanes;
            // Each of the two bytes holds the levels for two lanes, one nibble per lane. 0x96 thus
            // makes neighbouring lanes ask for different levels, while 0x11 asks for the same on
            // all.
            sink.dpcd[0x206] = sink.dpcd[0x207] = c.wanted_levels;
            sink.equalises = c.equalises;
            sink.patterns.clear();
            const unsigned resets = board::dp_converter(1).resets;
            // Everything above was set while the sink was unplugged, so the training that this
            // plug starts reads the new limits.
            sink.plug(true);
            sleep_ms(500);
            EXPECT_EQ(sink.patterns, c.patterns);
            EXPECT_EQ(sink.gets_video(), !c.failure);
            EXPECT_EQ(board::dp_converter(1).resets - resets, c.failure ? 1u : 0u);
            EXPECT_TRUE(lines().starts_with(c.failure ? c.failure : "Link Training [1] successful"))
                << lines();
            if (c.failure) continue;
            EXPECT_EQ(sink.dpcd[0x100], c.rate);
            // The low five bits are the lane count and the top bit is set regardless of the sink's
            // other flags: 0x02 becomes 0x82 and 0xC1 becomes 0x81.
            EXPECT_EQ(sink.dpcd[0x101], 0x80 | (c.lanes & 0x1F));
        }
    });
}

TEST_F(Link, WaitsAsLongAsTheSinkWants) {
    run_linked([] {
        dp_sink(0).dpcd[0x00E] = 0x82;
        dp(0).trained = false;
        const u64 start = uptime_ms();
        EXPECT_EQ(dp(0).link_train(), LINK_TRAINED);
        // The low seven bits of 0x82 are 2, in units of 4 ms, so each wait takes 8 ms. Three waits
        // and about 2 ms for the rest make 26 ms, and 24 to 28 pass.
        EXPECT_NEAR(uptime_ms() - start, 3 * 8 + 2, 2);
    });
}

TEST_F(Link, RetriesAnAuxRequestWithinItsLimits) {
    // The sink gives the first answer as often as times says and acknowledges after that; asked is
    // the number of requests it should then have seen. 99 deferrals lead to success with request
    // 100, whereas ten refusals end the read at request 10 without another try.
    static const struct {
        DpSink::Answer first;
        u32 times, asked;
        bool done;
        const char* text;
    } cases[] = {
        {DpSink::DEFER, 99, 100, true, "AUX DEFER received, trying again\n"},
        {DpSink::NACK, 9, 10, true, "AUX NACK received, exiting\n"},
        {DpSink::NACK, 10, 10, false, "exiting\nError: AUX not responding after 10 attempts!!\n"},
        {DpSink::SILENCE, 999, 1000, true, ""},
        {DpSink::SILENCE, 1000, 1000, false, "Error: AUX not responding after 10 attempts!!\n"},
    };
    run_linked([] {
        // The counts below are exact, so nothing else may send requests on this output meanwhile;
        // that is why the link is marked as untrained first.
        dp(2).trained = false;
        u8 block[16] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
        ASSERT_TRUE(dp(2).aux_write(0xABCDE, 16, block));
        EXPECT_EQ(dp_sink(2).dpcd[0xABCDE + 15], 16);
        // A request carries at most 16 bytes; a longer one is refused.
        EXPECT_FALSE(dp(2).aux_read(0, 17, block));
        for (const auto& c : cases) {
            SCOPED_TRACE(&c - cases);
            u32 asked = 0;
            dp_sink(2).answer = [&](u32) { return asked++ < c.times ? c.first : DpSink::ACK; };
            clear_console();
            // Two bytes are read into three. The last one has to stay 0, and after a failure all
            // of them do.
            u8 bytes[3] = {};
            EXPECT_EQ(dp(2).aux_read(0xABCDF, 2, bytes), c.done);
            EXPECT_EQ(std::vector(bytes, bytes + 3),
                      (c.done ? std::vector<u8>{2, 3, 0} : std::vector<u8>(3)));
            EXPECT_EQ(asked, c.asked);
            EXPECT_TRUE(lines().ends_with(c.text)) << lines();
        }
    });
}

TEST_F(Link, GivesUpOnATransmitterThatHangs) {
    run_linked([] {
        dp(0).trained = false;
        // Adds a fixed value for one register of output 0 and trains. Nothing here takes a value
        // away again, so later cases run with the earlier ones added.
        const auto train_with = [](u32 reg, u32 stuck_at) {
            board::fpga_modules(0).add({{0x30 << 16 | reg, stuck_at}});
            clear_console();
            EXPECT_EQ(dp(0).link_train(), LINK_FAILED);
            return lines();
        };
        EXPECT_EQ(train_with(0x14, 1u << 31), "Link Training failed...\n");
        EXPECT_TRUE(train_with(0x100, 0xC0000012).starts_with("Error: Maximum AUX reply length exceeded!\n"));
        EXPECT_TRUE(train_with(0x100, 0).starts_with(
            "Error: AUX Interface not available! Resetting Interface...\nUnable"));
    });
}

TEST_F(Link, TakesNoUnansweredReadForALockedLane) {
    run_linked([] {
        dp(0).trained = false;
        for (const u32 silent : {0x202, 0x203, 0x204}) {
            dp_sink(0).answer = [=](u32 address) {
                return address == silent ? DpSink::SILENCE : DpSink::ACK;
            };
            // 0x77 is what two fully locked lanes report. Left in the buffer, it would pass for
            // the answer to a status read that was never answered.
            dp(0).aux_buf[0] = 0x77;
            EXPECT_EQ(dp(0).link_train(), LINK_FAILED) << silent;
        }
    });
}

TEST_F(Link, IsNotHeldUpByAnotherOutputsSink) {
    // The faults of output 0, from a sink that is silent to one that trains and then loses its
    // lock with the next request.
    static const std::function<DpSink::Answer(u32)> faults[] = {
        [](u32) { return DpSink::SILENCE; },
        [](u32) { return DpSink::DEFER; },
        [](u32) { return DpSink::NACK; },
        [](u32) {  // it trains, and loses the lock at once
            if (dp_sink(0).linked()) dp_sink(0).drop_link();
            return DpSink::ACK;
        },
    };
    run_linked([] {
        for (const auto& fault : faults) {
            dp_sink(0).answer = fault;
            for (u32 round = 0; round < 3; ++round) {
                dp_sink(1).drop_link();
                // Output 1 gets 250 ms to recover, whatever output 0 is waiting for. Retries of
                // output 0 that blocked the shared work for longer would show here.
                sleep_ms(250);
                EXPECT_TRUE(dp_sink(1).gets_video()) << &fault - faults;
            }
        }
        dp_sink(0).answer = nullptr;
        sleep_ms(2500);
        EXPECT_TRUE(dp_sink(0).gets_video());
    });
}

TEST_F(Link, TrainsWhileSettingsChange) {
    run_linked([] {
        dp_sink(0).plug(true);
        // Each of these calls sends the link through the idle pattern and back. Mixed into a
        // training that runs at the same time, that would spoil it or cause a second one, which
        // the exact text below would reveal.
        for (u32 ms = 0; ms < 150; ++ms, sleep_us(1)) dp(0).dp_hdr_metadata_config(HDR_EOTF, 2);
        EXPECT_EQ(lines(), "Link Training [0] successful\n");
        EXPECT_TRUE(dp_sink(0).gets_video());
    });
}

TEST_F(Link, KeepsDisabledVideoIdle) {
    run_linked([] {
        dp(0).disable_video(true);
        // Changing a setting and training both end by turning the video on; neither may do so
        // while it is disabled.
        dp(0).dp_hdr_metadata_config(HDR_EOTF, 2);
        EXPECT_FALSE(dp_sink(0).gets_video());
        EXPECT_EQ(dp(0).train_link(), LINK_TRAINED);
        EXPECT_FALSE(dp_sink(0).gets_video());
        dp(0).disable_video(false);
        EXPECT_TRUE(dp_sink(0).gets_video());
    });
}

TEST_F(Link, ChangesItsStandardThroughTheIdlePattern) {
    run_linked([] {
        dp(0).requested_std = 7;
        // A requested standard alone changes nothing; poll acts on it only after
        // std_change_enabled is set.
        EXPECT_EQ(dp(0).poll(), LINK_QUIET);
        EXPECT_EQ(dp(0).current_std, 2u);
        dp(0).std_change_enabled = true;
        const std::string written = writes([] { dp(0).poll(); });
        // Compares positions in the log of writes. A missing idle pattern gives npos and fails; a
        // missing second value would pass here, but is caught by the register check below.
        EXPECT_LT(written.find("=0xc2880087"), written.find("=0xc2880080")) << written;
        EXPECT_EQ(lines(), "Changing Video Standard to 7\n");
        EXPECT_EQ(board::fpga_modules(0).written(0x30 << 16), 0xC2880080u);
    });
}

TEST_F(Link, HasOneThreadAfterASecondStart) {
    run_linked([] {
        dp_init(16);
        sleep_ms(1000);
        u32 threads = 0;
        // Counts by name in the list of all threads. A second thread would also train the four
        // outputs again and print more than four successes.
        for (const kthread_t* t = all_threads_head; t; t = t->next)
            threads += std::string("dptx_hpd") == t->name;
        EXPECT_EQ(threads, 1u);
        EXPECT_EQ(times_printed("successful"), 4u);
    });
}

}  // namespace
}  // namespace mv
