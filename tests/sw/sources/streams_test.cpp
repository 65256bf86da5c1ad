/*
 * Tests the table of video streams and the ways into and out of it: scaler packets, the QOSL text
 * description and the record kept in the settings. Streams go in through handle(), read() or
 * direct allocation, and are compared as lists of keys, as one printed line or as the full
 * description. The table is global, so within a test each step builds on the ones before. Later
 * tests cut the power, damage the stored record and let threads compete for the settings.
 */
#include <algorithm>
#include <random>

#include "fs/settings/nvcfg.h"
#include "fs/streams/stream_buf.h"
#include "qosl/parser.h"
#include "qosl/writer.h"
#include "sw/sources/scaler_pkt_handler.h"
#include "sw/sources/source_manager.h"
#include "sw/sources/stream_description.h"
#include "sw/sources/vidcfg.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/storage/power.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using Keys = std::vector<u16>;

StreamManager& streams() { return ms_stream_mgr(); }

Keys keys(const plist_elem* e = streams().activeList()) {
    Keys all;
    for (; e; e = plistElemNext(e)) all.push_back(StreamManager::streamOf(e)->key);
    return all;
}

// Holds the streams' lock during the dispatch. The handler is new each time, so only the stream
// table carries over between packets. Valid inputs are 0 to 35.
int handle(const scaler_pkt_t& packet) {
    const StreamsGuard guard;
    ScalerPktHandler handler;
    handler.setSpigotCount(36);
    return handler.dispatch(&packet);
}

scaler_pkt_t configure(u16 lsid, u8 input, s16 width = 960, s16 height = 540) {
    return {.msg_type = 1, .lsid = lsid, .spigot = input, .config = 3, .final_rect = {0, 0, width, height}};
}

// Writes copies of the active streams into a zeroed buffer. Returning through c_str() ends the
// string at the first zero; otherwise all 64 KiB would be compared.
std::string description() {
    std::string text(1 << 16, 0);
    EMemBuf memory;
    memory.attach(text.data(), u32(text.size()));
    QoslWriter writer;
    writer.setStream(&memory);
    static VideoStream copies[MAX_VID_STREAMS];
    videostream_write_all(videostream_copy_active(streams(), copies), writer);
    return text.c_str();
}

// Returns 0 if the syntax is sound, even when a stream in the text could not be made, and -1
// otherwise.
int read(const std::string& text) {
    EMemBuf memory;
    memory.attach_content(text.data(), u32(text.size()));
    QoslStreamInput input;
    input.attachInput(&memory);
    SemStream handler(streams());
    return QoslParser(&input, &handler).parse();
}

class StreamsTest : public CardTest {
  protected:
    // Gives an empty string for an unknown key. It clears the console, so earlier messages must be
    // checked before the call.
    static std::string shown(u16 lsid) {
        clear_console();
        if (const VideoStream* stream = streams().findStream(lsid)) videostream_print_lsid(*stream);
        return lines();
    }
};

TEST_F(StreamsTest, KeysOfOneHomeLieBehindEachOther) {
    run([] {
        // A key's home is its value modulo 127, in a table of 128 places; if that is taken it goes
        // to the next free one, from the last on to 0. So 253 lies behind 126 at 127, key 127 at 0
        // and 254 at 1, while 380, also at home at 126, ends at 2.
        for (const u16 key : {126, 127, 253, 254, 380}) ASSERT_TRUE(streams().allocateStream(key, 0, 0));
        // Empties place 0, which lies on the way to 254 and 380. Both must still be found, so a
        // search may not stop at a place that was given up.
        EXPECT_EQ(streams().deactivate(127), 0);
        for (const auto& [key, index] : {std::pair{126, 126}, {127, -1}, {253, 127}, {254, 1}, {380, 2}})
            EXPECT_EQ(streams().find(u16(key)), index) << key;

        EXPECT_FALSE(streams().allocateStream(254, 1, 0));
        EXPECT_TRUE(printed("NUM_STREAMS 128 idx 1 strm "));
        EXPECT_FALSE(streams().allocateStream(5, 36, 0));
        EXPECT_FALSE(streams().findStream(0xFFFF)) << "a free record is no stream";
        EXPECT_EQ(keys(streams().iterateBySource(72)), (Keys{126, 253, 254, 380}));
        EXPECT_TRUE(printed("StreamManager::iterateBySource: src 72 out of range!  using 0 instead"));
    });
}

TEST_F(StreamsTest, TableAndListsAgreeThroughRandomUse) {
    run([] {
        std::mt19937 random(1);
        std::vector<std::pair<u16, u8>> model;  // key and input, oldest first
        u32 refused = 0;
        for (int step = 0; step < 2000; ++step) {
            // There are 200 possible keys for 128 places, so the table does fill up.
            const u16 key = u16(random() % 200 * 61);
            const u8 input = u8(random() % 3 * 17);
            const auto known = std::ranges::find(model, key, &std::pair<u16, u8>::first);
            if (random() % 4 == 0) {
                ASSERT_EQ(handle({.msg_type = 2, .lsid = key}), 0);
                if (known != model.end()) model.erase(known);
            } else {
                const bool full = known == model.end() && model.size() == 128;
                // Only a new key can be refused for lack of room. A known one keeps its position
                // in the lists and its first input, even if the packet names another, so the model
                // stays as it is.
                ASSERT_EQ(handle(configure(key, input)), full ? -1 : 0);
                if (known == model.end() && !full) model.emplace_back(key, input);
                refused += full;
            }
            Keys all, of_input;
            for (const auto& [k, i] : model) {
                all.push_back(k);
                if (i == input) of_input.push_back(k);
                ASSERT_EQ(int(streams().findStream(k)->index), streams().find(k));
            }
            ASSERT_EQ(keys(), all);
            ASSERT_EQ(keys(streams().iterateBySource(input)), of_input);
        }
        EXPECT_GT(refused, 0u);
        EXPECT_EQ(handle({.msg_type = 3}), 0);
        EXPECT_EQ(keys(), Keys{});
        EXPECT_EQ(keys(streams().iterateBySource(17)), Keys{});
    });
}

TEST_F(StreamsTest, PacketsPlaceAndCropAStream) {
    run([] {
        EXPECT_EQ(handle({1, 0, 7, 2, 3, 0x81, 0, {10, 20, 110, 70}, {-60, 40, 900, 580}}), 0);
        EXPECT_EQ(
            shown(7),
            "lsid7:index7:src2:cfg3:active1:width960:height540:crop l10t20w100h50:pctcrop l0t0w100h100\n");
        EXPECT_TRUE(streams().findStream(7)->osd);
        // Type 7 gives the second rectangle as shares of the first: left (200 - 100) / 400 = 25%,
        // top 20 / 200 = 10%, width 200 / 400 = 50%, height 150 / 200 = 75%.
        EXPECT_EQ(handle({7, 0, 7, 0, 0, 0, 0, {100, 0, 500, 200}, {200, 20, 400, 170}}), 0);
        const std::string cropped = shown(7);
        EXPECT_TRUE(cropped.ends_with("pctcrop l25t10w50h75\n")) << cropped;

        // Whatever they return, these packets must leave stream 7 and the list of keys alone. An
        // empty window or the removal of an unknown key counts as success. A crop is refused if
        // its first rectangle is empty, the second reaches outside it or the stream does not
        // exist.
        const std::pair<scaler_pkt_t, int> without_effect[] = {
            {configure(7, 36), -1},
            {configure(7, 2, 0, 540), 0},
            {configure(8, 2, 960, 0), 0},
            {configure(0xFFFF, 2), -1},
            {{.msg_type = 2, .lsid = 0xFFFF}, 0},
            {{7, 0, 7, 0, 0, 0, 0, {0, 0, 0, 200}, {0, 0, 0, 100}}, -1},
            {{7, 0, 7, 0, 0, 0, 0, {0, 0, 400, 200}, {-1, 0, 100, 100}}, -1},
            {{7, 0, 7, 0, 0, 0, 0, {0, 0, 400, 200}, {0, 0, 100, 201}}, -1},
            {{7, 0, 8, 0, 0, 0, 0, {0, 0, 400, 200}, {0, 0, 100, 100}}, -1},
            {{.msg_type = 0, .lsid = 7}, -1},
            {{.msg_type = 4, .lsid = 7}, 0},
            {{.msg_type = 6, .lsid = 7}, 0},
            {{.msg_type = 8, .lsid = 7}, -1},
        };
        for (const auto& c : without_effect) {
            SCOPED_TRACE(&c - without_effect);
            EXPECT_EQ(handle(c.first), c.second);
            EXPECT_EQ(shown(7), cropped);
            EXPECT_EQ(keys(), Keys{7});
        }

        // The key gets the same place again, so a crop left in the record would show.
        handle({.msg_type = 2, .lsid = 7});
        handle(configure(7, 1));
        EXPECT_TRUE(shown(7).ends_with("pctcrop l0t0w100h100\n")) << "nothing is left of the one before";
    });
}

TEST_F(StreamsTest, PacketsAreShownOnRequest) {
    run([] {
        const StreamsGuard guard;
        ScalerPktHandler handler;
        handler.setDebug(true);
        clear_console();
        EXPECT_EQ(handler.dispatch(nullptr), -1);
        const scaler_pkt_t packet = {5, 10, 300, 2, 3, 1, 0, {-1, 2, 3, 4}, {5, 6, 7, 8}};
        handler.dispatch(&packet);
        EXPECT_EQ(
            lines(),
            "scaler pkt msg_type 5\n  plink_output      0a\n  lsid              300\n"
            "  spigot            2\n  config            3\n  aux_osd_enable    1\n  audio_enable      0\n"
            "  source_rect       l-1:t2:r3:b4\n  final_rect        l5:t6:r7:b8\n");
    });
}

TEST_F(StreamsTest, OnlyActiveStreamsCountAndAreSaved) {
    run([] {
        const StreamsGuard guard;
        // Allocation alone leaves a stream inactive: counting returns 0 but adds nothing, and the
        // stream is neither saved nor described.
        VideoStream& stream = *streams().allocateStream(9, 0, 0);
        EXPECT_EQ(streams().incrementCounter(9), 0);
        EXPECT_EQ(streams().incrementCounter(10), -1);
        EXPECT_EQ(stream.counter, 0u);
        EXPECT_FALSE(videostream_any_needs_save(streams()));
        EXPECT_EQ(description(), "");

        // The flags are cleared so that only the calls below can ask for a save. Counter, field
        // and page do not; a new size does.
        stream.active = true;
        stream.changed = stream.dirty = false;
        streams().incrementCounter(9);
        EXPECT_EQ(videostream_set_field(streams(), 9, 1), 0);
        EXPECT_EQ(videostream_set_page(streams(), 9, 5), 0);
        EXPECT_EQ((std::vector{stream.counter, stream.field, stream.page}), (std::vector<u32>{1, 1, 5}));
        EXPECT_EQ(videostream_set_size(streams(), 10, 64, 36), -1);
        EXPECT_FALSE(videostream_any_needs_save(streams()));
        EXPECT_EQ(videostream_set_size(streams(), 9, 64, 36), 0);
        EXPECT_TRUE(videostream_any_needs_save(streams()));

        // Shares are written in 65536ths, so 0.5 becomes 32768.
        stream.pctcrop.x = 0.5;
        EXPECT_EQ(description(),
                  "obj VideoStream(9) {\ninput=0\nconfig=0\nwidth=64\nheight=36\nosdenabled=0\n"
                  "obj CropRect() {\ncropl=0\ncropt=0\ncropw=0\ncroph=0\n}\n"
                  "obj PctCropRect() {\npctcropl=32768\npctcropt=0\npctcropw=65536\npctcroph=65536\n}\n}\n");
    });
}

TEST_F(StreamsTest, DescriptionsMakeStreams) {
    run([] {
        const std::string first = "obj VideoStream(1) { input=2 config=3 width=640 } ";
        // A stream needs both input and config, or it is dropped silently; an input inside
        // CropRect does not count. 65538 is 65536 + 2 and must not be cut down to lsid 2. A
        // refused stream leaves the others in place, but a syntax error keeps out even the
        // complete first one.
        const struct {
            const char* text;
            Keys made;
            const char* message;
        } cases[] = {
            {"obj VideoStream(2) { input=2 } obj VideoStream(3) { config=2 }", {1}, ""},
            {"obj VideoStream(65538) { input=2 config=0 }", {1}, ""},
            {"obj Other(2) { input=2 config=0 }", {1}, ""},
            {"obj VideoStream(2) { input=0 config=0 vidchannel=4 obj PctCropRect() { x=1 } }", {1, 2}, ""},
            {"obj VideoStream(2) { input=0 config=0 pctcropl=1 }",
             {1, 2},
             "assign(VideoStream): pctcropl = 1\n"},
            {"obj VideoStream(2) { obj CropRect() { input=0 } config=0 }",
             {1},
             "assign(CropRect): input = 0\n"},
            {"obj VideoStream(1) { input=0 config=0 }", {1}, "failed to allocate stream with lsid 1\n"},
            {"obj VideoStream(2) { input=36 config=0 }", {1}, "failed to allocate stream with lsid 2\n"},
            {"obj VideoStream(2) { input=0 config=0 wid", {}, "Syntax error"},
        };
        for (const auto& c : cases) {
            SCOPED_TRACE(c.text);
            streams().reset();
            clear_console();
            EXPECT_EQ(read(first + c.text), c.made.empty() ? -1 : 0);
            EXPECT_EQ(keys(), c.made);
            EXPECT_TRUE(*c.message ? lines().find(c.message) != std::string::npos : lines().empty())
                << lines();
        }

        // The leading zero means nothing in the lsid, where 010 is 10, but makes a value octal, so
        // input 010 is 8. The quoted 0x10 is read as 16, and the missing width becomes 0.
        read(first +
             "obj VideoStream(010) { input=010 config=\"0x10\" height=9 osdenabled=2 obj CropRect() { "
             "cropl=1 cropt=2 cropw=3 croph=4 } obj PctCropRect() { pctcropw=32768 } }");
        EXPECT_EQ(shown(10),
                  "lsid10:index10:src8:cfg16:active1:width0:height9:crop l1t2w3h4:pctcrop l0t0w100h100\n");
        EXPECT_FALSE(streams().findStream(10)->osd);
    });
}

// The fixed seed makes the same streams for the same count, which the power test relies on. With
// 128 streams the largest key is 127 * 509 = 64643, which fits 16 bits, so no key repeats. Sizes
// start at 1 because an empty window would make no stream.
void make_streams(u32 count) {
    std::mt19937 random(2);
    const auto below = [&](u32 limit) { return s16(random() % limit); };
    for (u32 i = 0; i < count; ++i) {
        scaler_pkt_t packet = configure(u16(i * 509), u8(below(36)), below(2000) + 1, below(1000) + 1);
        packet.config = u8(below(36));
        packet.aux_osd_enable = u8(below(2));
        packet.source_rect = {s16(below(100) - 50), below(100), below(1920), below(1080)};
        ASSERT_EQ(handle(packet), 0);
    }
}

TEST_F(PowerTest, AFullTableOfStreamsOutlastsThePower) {
    start([] {
        open_settings();
        EXPECT_EQ(ms_stream_mgr_save(), 0);
        EXPECT_EQ(ms_stream_mgr_load(), -1) << "there was nothing to save";
        make_streams(128);
        EXPECT_EQ(ms_stream_mgr_save(), 0);
        nvcfg_flush();
    });
    start([] {
        open_settings();
        clear_console();
        EXPECT_EQ(ms_stream_mgr_load(), 0);
        EXPECT_EQ(lines(), "");
        EXPECT_EQ(keys().size(), 128u);
        // Kept as text, because the table is then reset and rebuilt from the same seed to give the
        // expected description.
        const std::string loaded = description();
        streams().reset();
        make_streams(128);
        EXPECT_EQ(loaded, description());
    });
}

TEST_F(StreamsTest, NobodyWaitsForThemWhileTheSettingsAreWritten) {
    run([] {
        open_settings();
        make_streams(1);
        static const u8 record[60'000] = {};
        ASSERT_EQ(nvcfg_store(1, record, sizeof record), 0);
        bool saved = false;
        start_thread("flush", 23, [] { nvcfg_flush(); });  // takes 6 ms
        sleep_ms(1);
        // The save needs the settings, which the flush is busy with. It has to wait without the
        // streams' lock, or everyone who uses the streams would wait too.
        start_thread("save", 22, [&] { saved = ms_stream_mgr_save() == 0; });
        sleep_ms(1);
        EXPECT_FALSE(saved);
        // The loop below also keeps this frame alive until the thread has written to saved.
        EXPECT_FALSE(streams().mutex.owner);
        while (!saved) sleep_ms(1);
    });
}

TEST_F(StreamsTest, ADamagedRecordLeavesTheTableSound) {
    run([] {
        open_settings();
        make_streams(6);
        ASSERT_EQ(ms_stream_mgr_save(), 0);
        std::vector<u8> sound(4096);
        sound.resize(size_t(nvcfg_read(5200, sound.data(), 4096)));

        std::mt19937 random(3);
        int refused = 0;
        for (int round = 0; round < 150; ++round) {
            // Three kinds of damage take turns: a cut to a random length, one flipped bit, and
            // random bytes from some point to the end.
            std::vector<u8> record = sound;
            if (round % 3 == 0) record.resize(1 + random() % record.size());
            if (round % 3 == 1) record[random() % record.size()] ^= u8(1 << random() % 8);
            // With std::ref the generator itself advances; a copy would leave it behind and later
            // draws would repeat these bytes.
            if (round % 3 == 2)
                std::generate(record.begin() + random() % record.size(), record.end(), std::ref(random));
            ASSERT_GE(nvcfg_store(5200, record.data(), int(record.size())), 0);
            streams().reset();
            // A refused record must leave this stream exactly as it is, and an accepted one may
            // only add streams after it. Key 1 is not among the stored multiples of 509.
            handle(configure(1, 4));
            const std::string before = description();
            if (ms_stream_mgr_load() < 0) {
                ++refused;
                EXPECT_EQ(description(), before) << round;
            }
            EXPECT_TRUE(description().starts_with(before)) << round;
        }
        // A cut can fall at the full length and change nothing, so not every round has to be
        // refused.
        EXPECT_GT(refused, 100);
    });
}

TEST_F(StreamsTest, InputsHaveTheirOwnConfiguration) {
    // Only the last call panics, input 36 being one past the end; the checks before it run in the
    // same start.
    expect_panic("abort", [] {
        vidcfg_init(36);
        vidcfg_set_raster_standard(35, 4);
        vidcfg_set_valid_raster_standard(35, 9);
        EXPECT_EQ(vidcfg_get_raster_standard(35), 4u);
        EXPECT_EQ(vidcfg_get_raster_standard(34), 0u);
        vidcfg_init(36);
        EXPECT_EQ(vidcfg_get_valid_raster_standard(35), 0u);
        vidcfg_get_raster_standard(36);
    });
    EXPECT_TRUE(printed("assertion \"src < MAX_VID_INPUTS\" failed"));
}

}  // namespace
}  // namespace mv
