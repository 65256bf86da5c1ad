// From a signal's bytes through registers, DMA and "ivisr_lp" to caption buffer, status and faults.
#include <numeric>

#include "board/fpga/fpga.h"
#include "captions/teletext/wst_codes.h"
#include "lib/avm/ancillary/payloads.h"
#include "lib/avm/avm.h"
#include "lib/util/metadata/metadata_text.h"
#include "libvisin/audio/audio_metadata_store.h"
#include "tests/lib/avm/avm_test.h"
#include "tests/support/random_texts.h"

namespace mv {
namespace {

using Ancillary = AvmTest;
// Runs each of its tests once per named signal, so expectations that differ between standard and
// high definition are chosen inside the test with sd().
class AnySignal : public AvmTest, public testing::WithParamInterface<const char*> {
  protected:
    // Reads the format of the signal that is running, not the test's parameter, so it has a
    // meaning only after start_with() has set the signal.
    static bool sd() { return input_signal(INPUT).format->rate_code == 0; }
};
INSTANTIATE_TEST_SUITE_P(, AnySignal,
                         testing::Values("525i59.94", "625i50", "1080i50", "1080p59.94", "1080p25"));

TEST_P(AnySignal, ShowsTheChosenCaptions) {
    start_with(GetParam(), [] {
        // Queues captions of every kind at once, so that the settings alone decide which of them
        // appear. The first pause gives a changed setting time to act before new data arrives. The
        // result joins text, grid size and kind, which lets one comparison catch a wrong decoder
        // as well as a wrong text.
        const auto shown = [] {
            sleep_ms(50);
            // The first field carries CC1 and CC2 and the second CC3 and CC4; the 8 picks the
            // second channel of a field.
            input_queue_line21(INPUT, 0, painted(0, "CC1") + painted(8, "CC2"));
            input_queue_line21(INPUT, 1, painted(0, "CC3") + painted(8, "CC4"));
            input_queue_dtv(INPUT, dtv_packet(service(1, "Service 1") + service(16, "Service 16")));
            // Option 4 belongs to page 150 alone. With it the codes } and ~ stand for ü and ß,
            // which the later comparison with "Grüße" relies on.
            input_queue_teletext(INPUT, subtitle(0x888, "Page 888") + subtitle(0x150, "Gr}~e", 4));
            wait_until_sent();
            osd_cc_layout_t layout;
            osd_cc_get_layout(osd_cc_buffer_get(INPUT), &layout);
            return captions() + std::to_string(layout.rows) + "x" + std::to_string(layout.columns) +
                   " kind " + std::to_string(osd_cc_get_caption_type(osd_cc_buffer_get(INPUT)));
        };
        // The setting for the other definition gets 1, so a decoder that reads the wrong one shows
        // CC1 instead of the expected text.
        const auto choose = [](u32 channel) {
            const auto settings = video().changeSettings();
            settings->ccChanDecSD = sd() ? channel : 1;
            settings->ccChanDecHD = sd() ? 1 : channel;
        };
        // 0 and 10 are the values that must show nothing, which channel % 5 picks out. 4 comes
        // last because CC4 has to be still chosen when the service is selected below.
        for (const u32 channel : {0, 1, 2, 3, 10, 4}) {
            choose(channel);
            EXPECT_EQ(shown(),
                      (channel % 5 ? "0,0 CC" + std::to_string(channel) + "|" : "") + "15x32 kind 0");
        }
        // The colour comes from the second control pair in painted(), 0x11 0x42, which places the
        // text in the first row and makes it green.
        EXPECT_EQ(osd_cc_buffer_get(INPUT)->grid.cells[0][0].colour, CC_GREEN);
        // Channel 4 is still chosen here. In high definition the service replaces it at once; in
        // standard definition it appears after the channel is set to 0.
        selectDecodeServiceNum(INPUT, 16);
        if (sd()) {  // there the channel goes before the service
            EXPECT_EQ(shown(), "0,0 CC4|15x32 kind 0");
            choose(0);
        }
        // service() anchors its window at 10 down and 20 across. With five units to a cell that is
        // row 2, column 4; in standard definition the text is expected five columns further right.
        EXPECT_EQ(shown(), (sd() ? "2,9" : "2,4") + std::string(" Service 16|15x42 kind 1"));
        EXPECT_FALSE(wst_is_active(INPUT));

        // Service 16 stays selected, so this also shows that teletext goes before it. The text
        // starts in column 3 because subtitle() puts three control characters in front of it, each
        // taking a cell.
        video().changeSettings()->wstDecEnable = 1;
        EXPECT_EQ(shown(), "10,3 Page 888|24x40 kind 0");
        video().setParam(0x150);
        wst_apply_page_number(INPUT);
        EXPECT_EQ(shown(), "10,3 Grüße|24x40 kind 0");
        EXPECT_TRUE(wst_is_active(INPUT));
        EXPECT_EQ(wst_get_national_option(INPUT), 4u);
        // The page number has to reach the hardware too. The register is looked up as a bank and
        // an index, because each bank has its own set of written registers.
        const hw_reg page = hw_in_reg(INPUT, 0x22);
        EXPECT_EQ(fpga_registers(page.bank).written(page.index), 0x150u);

        // Nothing is queued after this, so the old text and the national option have to be cleared
        // by the change of settings itself.
        video().changeSettings()->wstDecEnable = 0;
        selectDecodeServiceNum(INPUT, 0);
        choose(0);
        sleep_ms(50);
        EXPECT_EQ(captions(), "");
        EXPECT_EQ(wst_get_national_option(INPUT), 0u);
        EXPECT_EQ(lines(), "");
    });
}

TEST_P(AnySignal, LosesAndFindsItsData) {
    start_with(GetParam() + std::string(" captions=on teletext=on afd=9 timecode=on"), [] {
        // The order matters: the position in this list decides below which time is expected for a
        // fault. The first seven are counted in at_once before the two slower ones are added.
        std::vector lost = {FAULT_CC_LOSS[0],      FAULT_708_SERVICE_LOSS[0], FAULT_XDS_LOSS,
                            FAULT_RATING_LOSS,     FAULT_TELETEXT_LOSS,       FAULT_AFD_LOSS,
                            FAULT_CC_WAVEFORM_LOSS};
        const u32 at_once = lost.size();  // the others are missed after a second
        lost.insert(lost.end(), {FAULT_VITC_LOSS, FAULT_SOURCE_ID_LOSS});
        settle_faults();
        for (const auto id : lost) {
            // A wait of 1500 ms separates the loss of the data from the rise of its fault, and the
            // reset starts each fault from a known state.
            video().getFaultMgr().setWait(id, 1500);
            video().getFaultMgr().resetFault(id);
        }
        sleep_ms(100);
        // These neighbours of the watched faults are up already, so a quiet FAULT_CC_LOSS[0] means
        // that its data was found and not that nothing is being detected.
        EXPECT_TRUE(video().getFaultState(FAULT_CC_LOSS[1]) && video().getFaultState(FAULT_CC_TEXT_LOSS[0]) &&
                    video().getFaultState(FAULT_708_SERVICE_LOSS[1]));
        // The seconds run on while the test waits, so the comparison ends after the minutes.
        EXPECT_EQ(text(status().vitcText).substr(0, 6), "10:00:");
        // INPUT counts from 0 and the name from 1, so input 20 is called IN21.
        EXPECT_EQ(text(status().sourceIdText), "IN21");
        const char* system;
        vi_system_text(status().videoIndex, &system);
        EXPECT_EQ(system, sd() ? std::string(GetParam(), 3) + " 4:3" : "");

        // The times expected below count from here: the data stops at 2000 ms and returns at 5000
        // ms.
        FaultLog log;
        log.watch_until(2000);
        set_signal("captions=off teletext=off afd=off timecode=off");
        log.watch_until(5000);
        EXPECT_EQ(text(status().vitcText) + text(status().sourceIdText), "");
        EXPECT_EQ(video().ancillary()->afd, 0u);
        set_signal("captions=on teletext=on afd=9 timecode=on");
        log.watch_until(9200);

        std::vector<FaultLog::Expected> expected;
        for (u32 n = 0; n < lost.size(); ++n) {
            // With data gone at 2000 and a wait of 1500, a fault of the first group rises between
            // 3450 and 4100, and one of the second between 4450 and 5100. The rating is sent less
            // often, so its last packet can be up to 800 ms older and its fault may rise from 2650
            // on.
            const u32 missed = n < at_once ? 2000 : 3000, rare = lost[n] == FAULT_RATING_LOSS ? 800 : 0;
            expected.push_back({lost[n], RISES, missed + 1450 - rare, missed + 2100});
            // The data returns at 5000 and a fault is held for three seconds more, hence 8000. The
            // rating may take until 9000, as its next packet can come later.
            expected.push_back({lost[n], FALLS, 8000, lost[n] == FAULT_RATING_LOSS ? 9000u : 8200u});
        }
        // This fault was given no wait of 1500 ms, so it rises as soon as the data stops.
        if (sd()) expected.push_back({FAULT_VITC_WAVEFORM_LOSS, RISES, 2000, 2200});
        if (sd()) expected.push_back({FAULT_VITC_WAVEFORM_LOSS, FALLS, 8000, 8200});
        log.expect(INPUT, expected, {FAULT_RATING_CHANGE, FAULT_AFD_CHANGE, FAULT_VITC_WAVEFORM_LOSS});
    });
}

TEST_P(AnySignal, HasItsXdsItemsInTheStatus) {
    start_with(GetParam(), [] {
        const auto send_xds = [](const Bytes& packets) {
            input_queue_line21(INPUT, 1, with_parity(packets));
            wait_until_sent();
        };
        // Bit 6 marks a number as data, so that small values are not taken for control codes: 30
        // is sent as 0x5E. The numbers are taken by value, which leaves the caller's table
        // unchanged.
        const auto item = [](u8 start, u8 type, Bytes numbers) {
            for (u8& number : numbers) number |= 0x40;
            return xds_packet(start, type, numbers);
        };
        FaultLog log;
        // Numbers go lowest part first: 30, 20, 24, 12 become 20:30 on Dec 24, with 16 added to
        // the month as the T flag. The four parts 4, 3, 2, 1 make the tsid 0x1234. The last item
        // has two parts instead of four and must leave that tsid as it is.
        send_xds(item(1, 1, {30, 20, 24, 12 | 16}) + item(1, 2, {45, 1, 7, 0, 59}) +
                 xds_packet(1, 3, bytes_of("A Show")) + item(1, 5, {0x28, 0x35}) +
                 xds_packet(1, 8, {0x5B, 0x40}) + xds_packet(5, 1, bytes_of("A Network")) +
                 xds_packet(5, 2, bytes_of("WXYZ12")) + item(5, 4, {4, 3, 2, 1}) +
                 item(7, 1, {59, 23 | 32, 31, 10, 7, 35}) + item(7, 4, {32 | 5}) + item(5, 4, {9, 9}));
        const input_status_t s = status();
        char buffer[64];
        // The formatters share one buffer, but each call returns a copy, so two results can be
        // joined in one expression.
        const auto as = [&](auto format, auto... values) {
            format(values..., buffer, 64);
            return std::string(buffer);
        };
        EXPECT_EQ(text(s.programName) + "/" + text(s.networkName) + "/" + text(s.callLetters),
                  "A Show/A Network/WXYZ12");
        EXPECT_EQ(as(xds_time_text, s.programId), "20:30 Dec 24  T");
        EXPECT_EQ(as(format_min_sec, s.programLength) + " " + as(format_hour_min_sec, s.programLength),
                  "1:45 0:07:59");
        EXPECT_EQ(as(cgms_aps_text, s.cgmsA), "No copy: PSP; SB=Off ASB");
        EXPECT_EQ(s.tsid, 0x1234);
        // The year is sent as an offset from 1990, so 35 gives 2025. The weekday comes from its
        // own number, 7, and is not worked out from the date. The 32 added to the hour is the D
        // flag.
        EXPECT_EQ(as(xds_program_id_text, s.timeOfDay), "23:59 Sat Oct 31 2025 D");
        EXPECT_EQ(as(xds_time_zone_text, s.timeOfDay), "5 D");
        // A first rating is not a change, as there was none to differ from.
        EXPECT_FALSE(video().getFaultState(FAULT_RATING_CHANGE));

        // The values stand without the 0x40 that item() adds. The first entry repeats the rating
        // already in the status, so the change begins with the second.
        const std::pair<Bytes, const char*> ratings[] = {
            {{0x28, 0x35}, "TV-14:V S D; US-TV"}, {{0x08, 0x22}, "TV-Y7:FV; US-TV"},
            {{0x03, 0}, "PG-13; MPAA"},           {{0x18, 0x02}, "C8+; CDN-E"},
            {{0x38, 0x03}, "13 ans +; CDN-F"},    {{0x18, 0x0A}, "; UNKNOWN"},
        };
        const u32 first = log.now();
        for (const auto& [bytes, expected] : ratings) {
            send_xds(item(1, 5, bytes));
            const auto [system, level, flags] = status().contentAdvisory;
            EXPECT_EQ(as(rating_full_text, system, level, flags), expected);
            log.watch_until(log.now() + 10);
        }
        const u32 last = log.now();
        log.watch_until(last + 3300);
        // Each new rating keeps the fault up, so one rise and one fall are expected for the whole
        // series. The fall counts from the last change, which comes shortly before "last".
        log.expect(INPUT, {{FAULT_RATING_CHANGE, RISES, first, last},
                           {FAULT_RATING_CHANGE, FALLS, last + 2950, last + 3200}});
    });
}

// ---- Packets

const Bytes TIME_CODE = {
    0x48, 0x40, 0x60, 0x30, 0x60, 0x30, 0xD0, 0x40,   // 24 frames, 56 seconds; VITC; flags are set
    0x40, 0x20, 0xB0, 0x40, 0x20, 0x10, 0xD0, 0x40};  // 34 minutes, 12 hours; "ABC4"
const Bytes DOLBY = {0x09, 0xCF, 0xFC, 0x10, 0, 0, 0, 0, 0, 0, /* segment 2 */ 2, 2, 0x2C, 0xC0, 0x12, 0};

// Numbers rising from 1 to 31 give each field a value that shows which bytes it was read from. Two
// names of 32 bytes surround the first 19 of them; "List" is filled up with 28 zeros to that
// length. With the 12 numbers at the end the record has 95 bytes.
Bytes clip() {
    Bytes numbers(31);
    std::iota(numbers.begin(), numbers.end(), 1);
    const auto playlist = numbers.begin() + 19;
    return Bytes(32, 'c') + Bytes(numbers.begin(), playlist) + bytes_of("List") + Bytes(28, 0) +
           Bytes(playlist, numbers.end());
}

// The high byte goes first: 0x101 becomes 1, 1.
Bytes number(size_t n) { return {u8(n >> 8), u8(n)}; }
// The length counts the data alone, without the four bytes of id and length before it.
Bytes operation(u16 id, const Bytes& data) { return number(id) + number(data.size()) + data; }
Bytes splice(u8 type) { return operation(0x101, Bytes{type} + Bytes(13, 0)); }
// The length byte follows the id's size, so an id may have at most 255 characters. With the
// defaults the data has 9 + 3 + 4 + 3 = 19 bytes. Empty restrictions simply end the data early,
// which a test below uses.
Bytes segment(u8 type, const Bytes& restrictions = {1, 0, 0}, u8 cancelled = 0,
              const std::string& id = "abc") {
    return operation(0x10B, Bytes{0, 0, 0, 7, cancelled, 0, 30, 1, u8(id.size())} + bytes_of(id) +
                                Bytes{type, 1, 1, 0} + restrictions);
}
// The size counts everything after the first byte: 11 fixed bytes, the time and the operations.
// For one splice(), which takes 18 bytes, it is 11 + 1 + 18 = 30. The count is passed separately,
// so that a test can announce more operations than there are.
Bytes message(const Bytes& operations, u8 count = 1, const Bytes& time = {0}) {
    return Bytes{8, 0xFF, 0xFF} + number(11 + time.size() + operations.size()) + Bytes{0, 0, 1, 0, 0, 0} +
           time + Bytes{count} + operations;
}
// As the packets that it takes.
std::vector<Bytes> long_message(const Bytes& types) {
    // One byte of flags and 254 of the message fill the 255 bytes that a packet can hold.
    constexpr size_t MOST = 254;
    constexpr u8 VERSION = 8, CONTINUES = 4, IS_FOLLOWED = 2;
    Bytes cues;
    for (const u8 type : types) cues = cues + segment(type, {1, 0, 0}, 0, std::string(200, 'x'));
    const Bytes whole = message(cues, u8(types.size()));
    std::vector<Bytes> packets;
    // Starts at 1 because each packet gets its own flags in place of the message's first byte.
    // Three cues of 220 bytes leave 672 bytes to send, cut into 254, 254 and 164 with the flags
    // 10, 14 and 12.
    for (size_t from = 1; from < whole.size(); from += MOST) {
        const size_t to = std::min(from + MOST, whole.size());
        const u8 flags = VERSION | (from > 1 ? CONTINUES : 0) | (to < whole.size() ? IS_FOLLOWED : 0);
        packets.push_back(Bytes{flags} + Bytes(whole.begin() + s64(from), whole.begin() + s64(to)));
    }
    return packets;
}

TEST_F(Ancillary, PacketsReachTheStatus) {
    start_with("1080i59.94", [] {
        video().setAspectSource(visin::ASPECT_SOURCE_AFD);
        for (const AncPacket& packet :
             {anc_packet(0x41, 0x05, afd_data(9, true)), anc_packet(0x60, 0x60, TIME_CODE),
              anc_packet(0x50, 0x01, {1}), anc_packet(0x41, 0x01, {0x85, 0x06, 0x20, 0x01}),
              anc_packet(0x45, 0x01, DOLBY), anc_packet(0x53, 0x40, clip())})
            input_queue_packet(INPUT, packet);
        wait_until_sent();
        const input_status_t s = status();
        EXPECT_STREQ(afd_text(s.wssAfd[0]), "4:3 plbox centre");
        EXPECT_EQ(text(s.vitcText) + " " + text(s.sourceIdText), "12:34:56:24 ABC4");
        EXPECT_EQ(video().getPayloadId(), 0x85062001u);
        EXPECT_EQ(audio_metadata_record(INPUT)->metadata.blocks[0].segments[0].config.programConfig, 11);
        const clip_status_t& c = s.clip;
        EXPECT_EQ(text(c.clipName) + text(c.playlistName), std::string(32, 'c') + "List");
        // The values follow the numbering in clip(): the clip's id is bytes 1 to 4, and the
        // remaining time starts at 20, or 0x14, the first number after the playlist's name.
        EXPECT_EQ((std::vector<u32>{c.clipId, c.countDown, c.timeOfDay, c.timeCode, u32(c.playStatus),
                                    c.controlStatus, c.timeRemaining, c.clipNumber, c.clipCount}),
                  (std::vector<u32>{0x01020304, 0x05060708, 0x090A0B0C, 0x0D0E0F10, 0x1112, 0x13, 0x14151617,
                                    0x1A1B, 0x1E1F}));

        // One second of time codes without a source id. The time must follow the packets while the
        // "ABC4" from before runs out.
        for (u32 frame = 0; frame < 25; ++frame) {
            send(0x60, 0x60, time_code_data(time_code(1, 2, 3, frame)));
            sleep_ms(40);
        }
        EXPECT_EQ(text(status().vitcText) + " " + text(status().sourceIdText), "01:02:03:24 ");
        EXPECT_TRUE(video().signalFlags().vitc && !video().signalFlags().sourceId);
        // Linear time code must not be shown as VITC. The 1.2 seconds are also long enough for the
        // previous VITC to expire, and the payload id with it.
        for (u32 frame = 0; frame < 30; ++frame) {
            send(0x60, 0x60, time_code_data(time_code(9, 8, 7, frame % 25), LINEAR_TIME_CODE));
            EXPECT_NE(text(status().vitcText).substr(0, 8), "09:08:07");
            sleep_ms(40);
        }
        EXPECT_EQ(text(status().vitcText), "");
        EXPECT_FALSE(video().signalFlags().vitc);
        EXPECT_EQ(video().getPayloadId(), 0u);

        FaultLog log;
        set_signal("afd=10");
        log.watch_until(3300);
        log.expect(INPUT, {{FAULT_AFD_CHANGE, RISES, 0, 70}, {FAULT_AFD_CHANGE, FALLS, 3030, 3150}});
    });
}

// Tests of cues share one pattern: packets go in, and within a short time exactly the named faults
// rise and fall again.
class Cues : public AvmTest {
  protected:
    using Ids = std::vector<u32>;

    // Hides the base's start_with() to collect the cue faults and shorten their hold to 10 ms once
    // the card runs. Without that a fault would outlast the 170 ms that expect_faults() watches.
    void start_with(const std::string& words, Body body) {
        AvmTest::start_with(words, [&] {
            for (const fault_group& group : {FAULT_SCTE104_GPI, FAULT_SCTE104_EVENT})
                for (u32 n = 0; n < group.size; ++n) {
                    _all.push_back(group[n]);
                    video().getFaultMgr().setHold(group[n], 10);
                }
            body();
        });
    }
    // Each id must both rise and fall within the window. With no ids given, the check is that none
    // of the collected faults moves.
    void expect_faults(const std::vector<Bytes>& packets, const Ids& ids) {
        FaultLog log;
        for (const Bytes& packet : packets) input_queue_packet(INPUT, anc_packet(0x41, 0x07, packet));
        log.watch_until(170);
        std::vector<FaultLog::Expected> expected;
        for (const bool state : {RISES, FALLS})
            for (const u32 id : ids) expected.push_back({visin_fault_id_t(id), state, 0, 170});
        log.expect(INPUT, expected, _all);
    }

  private:
    std::vector<visin_fault_id_t> _all;
};

TEST_F(Cues, RaiseTheirOwnFaultOnce) {
    start_with("720p50", [&] {
        // Besides valid cues these cover the edges: a cancelled segment, a count of 2 with one
        // operation, and splice types 0 and 6, just outside 1 to 5, raise nothing. A segment
        // without its restrictions still counts, as do cues next to unrelated operations or after
        // a longer time field.
        std::vector<std::pair<Bytes, Ids>> cases = {
            {message(segment(0x01, {0, 0, 1})), {219}},
            {message(segment(0x01, {0, 1, 0})), {220}},
            {message(segment(0x10, {})), {209}},
            {message(segment(0x10, {0, 0, 0}, 1)), {}},
            {message(operation(0x104, {0, 0}) + operation(0x109, {1, 2, 3}) + segment(0x34), 3,
                     {1, 0, 0, 0, 0, 0, 0}),
             {196, 217}},
            {message(splice(1), 1, {2, 10, 0, 0, 0}), {191, 221}},
            {message(splice(1), 2), {}},
            {message(splice(0) + splice(6), 2), {}},
        };
        const u8 types[] = {0x10, 0x11, 0x20, 0x21, 0x30, 0x31, 0x32, 0x33, 0x34, 0x35, 0x22, 0x23};
        // The first ten types have the ids 209 to 218 in order. The last two continue at 226 and
        // 227, since 219 to 225 belong to the restrictions and the splices.
        for (u32 n = 0; n < 12; ++n)
            cases.push_back({message(segment(types[n])), {n < 10 ? 209 + n : 216 + n}});
        // A splice raises two faults, one from each of two rows: type 1 gives 191 and 221, type 5
        // gives 195 and 225.
        for (u32 n = 0; n < 5; ++n) cases.push_back({message(splice(n + 1)), {191 + n, 221 + n}});

        for (const auto& [packet, ids] : cases) {
            SCOPED_TRACE(testing::PrintToString(packet));
            expect_faults({packet}, ids);
        }
    });
}

TEST_F(Cues, OfSeveralPacketsAreTakenTogetherOrNotAtAll) {
    start_with("1080i50", [&] {
        // The second message takes 27 packets for its 30 cues, each packet valid in itself, and
        // must be dropped as a whole.
        const std::vector<Bytes> cues = long_message({0x10, 0x34, 0x22}),
                                 too_many = long_message(Bytes(30, 0x10));
        const Bytes single = message(splice(1));
        ASSERT_EQ(cues.size(), 3u);
        const struct {
            const char* name;
            std::vector<Bytes> packets;
            Ids ids;
        } cases[] = {
            {"whole", cues, {209, 217, 226}},
            {"without its middle", {cues[0], cues[2]}, {}},
            {"without its end", {cues[0], cues[1], single}, {191, 221}},
            {"without its beginning", {cues[1], cues[2]}, {}},
            {"begun twice", {cues[0], cues[0], cues[1], cues[2]}, {209, 217, 226}},
            {"longer than any", too_many, {}},
        };
        for (const auto& [name, packets, ids] : cases) {
            SCOPED_TRACE(name);
            expect_faults(packets, ids);
        }
        // Two ways to forget a begun message: the signal goes away for 100 ms, or it stays and the
        // rest is over a second late. The third packet would complete the message if the first two
        // were still kept.
        for (const char* pause : {"off", "on"}) {
            SCOPED_TRACE(pause);
            expect_faults({cues[0], cues[1]}, {});
            set_signal(pause);
            sleep_ms(pause == std::string("off") ? 100 : 1000);
            set_signal("on");
            sleep_ms(300);
            expect_faults({cues[2]}, {});
        }
    });
}

// The contacts 1 to 6 are bits 0 to 5.
Bytes closed_contacts(u8 bits) {
    // A Hamming code carries four bits, so the contacts are split in two: 0x22 is sent as 2 and 2,
    // which closes contacts 2 and 6.
    Bytes packet = teletext_packet(8, 31, hamming_8_4({4, 0, 0, u8(bits & 15), u8(bits >> 4)}));
    // The checksum covers bytes 4 to 41, its own place included, so that place has to be zero
    // before it is worked out. The low byte is stored first.
    packet[40] = packet[41] = 0;
    const u16 crc = crc16Idl(0, &packet[4], 38);
    packet[40] = u8(crc);
    packet[41] = u8(crc >> 8);
    return packet;
}

TEST_F(Ancillary, ContactsInTeletextStandBetweenTheirPackets) {
    start_with("1080i50", [] {
        settle_faults();
        const std::vector<visin_fault_id_t> all = {FAULT_TIMECODE_GPI[0], FAULT_TIMECODE_GPI[2],
                                                   FAULT_TIMECODE_GPI[3], FAULT_TIMECODE_GPI[4]};
        // Even at 900 ms between packets a contact must keep its state, without falling and rising
        // again in the gaps.
        for (const u32 interval : {20, 80, 100, 900}) {
            SCOPED_TRACE(interval);
            FaultLog log;
            for (u32 time = 0; time < 3600; time += interval) {
                // Contact 6 opens halfway, while contact 2 stays closed until the packets end.
                input_queue_teletext(INPUT, closed_contacts(time < 1800 ? 0x22 : 0x02));
                log.watch_until(time + interval);
            }
            log.watch_until(8200);  // without another packet the second one falls as well
            // The first packet at or after 1800 opens contact 6, and the last one is sent before
            // 3600. For an interval of 80 these are 1840 and 3520. Contact 6 falls after a hold of
            // three seconds; contact 2 needs one second more, in which the missing packets are
            // noticed.
            const u32 opened = (1800 + interval - 1) / interval * interval,
                      last = (3600 - 1) / interval * interval;
            log.expect(INPUT,
                       {{FAULT_TIMECODE_GPI[1], RISES, 0, 150},
                        {FAULT_TIMECODE_GPI[5], RISES, 0, 150},
                        {FAULT_TIMECODE_GPI[5], FALLS, opened + 3000, opened + 3200},
                        {FAULT_TIMECODE_GPI[1], FALLS, last + 4000, last + 4200}},
                       all);
        }
    });
}

// One valid payload with the two ids under which its packet is sent.
struct Sample {
    u8 did, sdid;
    Bytes data;
};
std::vector<Sample> samples() {
    Bytes triples;
    const Bytes digital =
                    dtv_packet(service(1, "Tex\r\x92\1\1\x10\x90\2xx\x88\2\x99\x20\x45\x60\x42\x10.ab")),
                line21 =
                    painted(0, "ab") + with_parity(line21_control(0x14, 0x26) + line21_control(0x14, 0x2D));
    const Bytes xds = with_parity(xds_packet(1, 3, bytes_of("Name")));
    // Sorts the pairs by type in the low bits: 0xFC and 0xFD for the two fields, 0xFE for digital
    // captions, with 0xFF on the first digital pair to mark the start of a packet. Each source
    // must have an even length, as two bytes are read at a time.
    for (const auto& [type, pairs] : {std::pair{0, line21}, {1, xds}, {2, digital}})
        for (u32 n = 0; n < pairs.size(); n += 2)
            triples = triples + Bytes{u8(0xFC | type | (type == 2 && !n)), pairs[n], pairs[n + 1]};
    const Bytes teletext = subtitle(0x888, "Text") + teletext_packet(8, 26, hamming_8_4({0})) +
                           teletext_packet(8, 27, hamming_8_4(Bytes(37, 0))) +
                           teletext_packet(8, 31, hamming_8_4(Bytes(20, 15)));
    return {{0x61, 0x01, caption_distribution_data(triples)},
            {0x43, 0x02, subtitling_distribution_data(teletext)},
            {0x41, 0x05, afd_data(10, false)},
            {0x41, 0x01, {1, 2, 3, 4}},
            {0x60, 0x60, TIME_CODE},
            {0x41, 0x07, message(splice(1) + segment(0x10), 2)},
            {0x45, 0x01, DOLBY},
            {0x53, 0x40, clip()}};
}

TEST_F(Ancillary, ADamagedPacketChangesNothing) {
    start_with("1080p50", [] {
        selectDecodeServiceNum(INPUT, 1);
        settle_faults();
        // Puts everything that a sample could alter into one string, so that a single comparison
        // covers captions, faults and status. It waits first, so that late effects are included.
        const auto all_that_is_known = [] {
            sleep_ms(100);
            const input_status_t s = status();
            return testing::PrintToString(std::tuple(
                captions(), s.faults, text(s.vitcText), text(s.clip.clipName), u32(video().ancillary()->afd),
                video().getPayloadId(), audio_metadata_record(INPUT)->metadata.blocks[0].segmentCount));
        };
        video().getFaultMgr().setHold(FAULT_TELETEXT_LOSS, 0);
        for (const auto& [did, sdid, data] : samples()) {
            SCOPED_TRACE(testing::Message() << std::hex << +did << " " << +sdid);
            const std::string before = all_that_is_known();
            const AncPacket good = anc_packet(did, sdid, data);
            // These spoil the checksum, the parity of the first id and the last word of the
            // packet's opening mark, in that order.
            std::vector<AncPacket> damaged(3, good);
            damaged[0].back() ^= 1;
            damaged[1][3] ^= 0x100;
            damaged[2][2] = 0x2FF;
            // Here the packet itself is valid and its content is one byte short, so the decoder of
            // the content has to reject it.
            if (did != 0x45) damaged.push_back(anc_packet(did, sdid, {data.begin(), data.end() - 1}));
            if (did == 0x61 || did == 0x43)
                damaged.push_back(
                    anc_packet(did, sdid, Bytes(data.begin(), data.end() - 1) + Bytes{u8(data.back() + 1)}));
            for (const AncPacket& packet : damaged) {
                // Sent twice, like the good packet below, so that a fault which needs two looks
                // would have its chance to fall.
                for (u32 n = 0; n < 2; ++n) {
                    input_queue_packet(INPUT, packet);
                    wait_until_sent();
                }
                EXPECT_EQ(all_that_is_known(), before);
            }
            video().getFaultMgr().setWait(FAULT_TELETEXT_LOSS, 1000);
            for (u32 n = 0; n < 2; ++n) {
                input_queue_packet(INPUT, damaged[0]);  // the next one is still found
                send(did, sdid, data);
                sleep_ms(50);  // a fault falls with the second look that finds its data, one in 33 ms
            }
            EXPECT_NE(all_that_is_known(), before);
            selectDecodeServiceNum(INPUT, 0);
            // Longer than the hold of three seconds, so that the next sample's "before" is not
            // disturbed by a fault that is still falling.
            sleep_ms(3300);  // until what it has caused is over
        }
    });
}

TEST_F(Ancillary, RandomTextsInPacketsDoNoHarm) {
    start_with("1080p60", [] {
        u32 turn = 0;
        for (const Sample& sample : samples()) {
            read_random_texts(
                {{sample.data.begin(), sample.data.end()}}, [&](const char* text, unsigned length) {
                    // A packet counts its data in one byte, which limits the text to 255.
                    Bytes data(text, text + std::min(length, 255u));
                    const bool distribution = sample.did == 0x61 || sample.did == 0x43;
                    // Seven turns in eight get a correct length, footer mark and checksum. The
                    // checksum comes last because it covers the other two: it is set so that all
                    // bytes add up to 0 modulo 256. Seven bytes are the least for which these
                    // positions are tried.
                    if (distribution && data.size() >= 7 && turn % 8) {  // mended, to get further in
                        data[2] = data.size();
                        data.end()[-4] = 0x74;
                        data.back() -= std::accumulate(data.begin(), data.end(), 0);
                    }
                    // Here the sanitizer knows where the bytes end.
                    cdp_caption_data(data);
                    op47_lines(data);
                    // The first byte holds the packet's flags and is not part of the cues. The
                    // test for empty data keeps subspan() within its range.
                    scte104_cues(ByteSpan(data).subspan(data.empty() ? 0 : 1));
                    clip_record(data);
                    // Every text goes through the parsers above, but of the plain samples one in
                    // 16 is also sent. turn rises once per text on either path, as the other
                    // increment is reached by the distribution samples alone.
                    if (!distribution && ++turn % 16) return;
                    input_queue_packet(INPUT, anc_packet(sample.did, sample.sdid, data));
                    // Distribution packets are all sent; after every 500 the settings change and
                    // the queue is drained. The service then alternates between 1 and 0.
                    if (distribution && ++turn % 500) return;
                    video().changeSettings()->wstDecEnable = sample.did == 0x43;
                    video().changeSettings()->ccChanDecHD = 1;
                    selectDecodeServiceNum(INPUT, turn / 500 % 2);
                    if (distribution) wait_until_sent();
                });
            wait_until_sent();
        }
        // After all the random data a good packet must still be read, which shows that the input
        // has not got stuck.
        send(0x41, 0x01, {4, 3, 2, 1});
        EXPECT_EQ(video().getPayloadId(), 0x04030201u);
    });
}

}  // namespace
}  // namespace mv
