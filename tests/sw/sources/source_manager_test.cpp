/*
 * Exercises how windows on displays are given scaled streams: which lsid a request gets, when
 * displays share one, when it is refused, and how crops become stream fields. The fixture
 * initialises the source manager inside the running system and wraps its calls in short forms.
 * Results are checked by the returned lsid or error and by the record that the stream manager then
 * holds. That state is global, so the lsid a request gets depends on the calls before it.
 */
#include "sw/sources/source_manager.h"

#include "sw/sources/video_stream.h"
#include "tests/support/hardware_test.h"

namespace mv {
namespace {

constexpr u32 NONE = SourceManager::NO_LSID;
// Source crops count in ten-thousandths, so this one takes the whole picture.
constexpr Rect ALL = {0, 0, 10000, 10000};

class Sources : public HardwareTest {
  protected:
    void with_manager(Body body) {
        run_ready([&] {
            SourceManager::init();
            clear_console();
            body();
        });
    }
    // The whole window is shown, so the stream has the window's size and a different width is
    // enough to get a different stream.
    u32 allocate(u32 display, u32 input, s32 width, s32 height = 100) {
        return SourceManager::allocateStream(display, input, width, height, ALL, {0, 0, width, height}, false,
                                             &error);
    }
    u32 reallocate(u32 display, u32 lsid, u32 input, s32 width) {
        return SourceManager::reallocateStream(display, lsid, input, width, 100, ALL, {0, 0, width, 100},
                                               false, &error);
    }
    static const VideoStream* stream(u32 lsid) { return ms_stream_mgr().findStream(u16(lsid)); }
    static u32 streams() {
        u32 count = 0;
        for (auto* e = ms_stream_mgr().activeList(); e; e = plistElemNext(e)) ++count;
        return count;
    }

    // Success sets 0, so a call that leaves the error unset cannot pass for one.
    int error = -1;
};

TEST_F(Sources, EqualRequestsOfABankShareAStream) {
    with_manager([&] {
        EXPECT_EQ(allocate(0, 7, 640), 0u);
        EXPECT_EQ(error, 0);
        // Displays 0 and 2 belong to one bank and share lsid 0; display 1 is in the other, whose
        // lsids begin at 64.
        EXPECT_EQ(allocate(2, 7, 640), 0u);
        EXPECT_EQ(allocate(1, 7, 640), 64u);
        EXPECT_EQ(SourceManager::allocateStream(0, 7, 640, 100, ALL, {0, 0, 640, 100}, true, &error), 1u);
        EXPECT_TRUE(stream(1)->osd);

        SourceManager::releaseLsid(0, NONE);
        SourceManager::releaseLsid(1, 0);  // not that bank's
        // Display 2 still holds lsid 0, so the stream goes only with the second release. Lsids 1
        // and 64 remain.
        SourceManager::releaseLsid(0, 0);
        EXPECT_TRUE(stream(0));
        SourceManager::releaseLsid(2, 0);
        EXPECT_FALSE(stream(0));
        EXPECT_EQ(streams(), 2u);
    });
}

TEST_F(Sources, RefusesWhatCannotBeShown) {
    with_manager([&] {
        // The second case is both empty and too high; the empty window is what gets reported.
        const struct {
            u32 input;
            s32 width, height;
            const char* text;
        } cases[] = {{36, 100, 100, "Invalid window"},
                     {0, 0, 1201, "Invalid window"},
                     {0, 100, 0, "Invalid window"},
                     {0, 2049, 100, "Window too big"},
                     {0, 100, 1201, "Window too big"}};
        for (const auto& c : cases) {
            EXPECT_EQ(allocate(0, c.input, c.width, c.height), NONE);
            EXPECT_STREQ(srcmgr_error_text(error), c.text);
        }
        // Differing sizes prevent sharing, so these 36 requests take lsids 0 to 35. From then on
        // the input's lack of scalers is reported before the bank's lack of lsids.
        EXPECT_EQ(allocate(0, 35, 2048, 1200), 0u);
        for (s32 n = 1; n < 36; ++n) EXPECT_EQ(allocate(0, 35, n), u32(n));
        EXPECT_EQ(allocate(0, 35, 500), NONE);
        EXPECT_STREQ(srcmgr_error_text(error), "Scalers exhausted");
        EXPECT_EQ(allocate(0, 1, 500), NONE);
        EXPECT_STREQ(srcmgr_error_text(error), "Lsid's exhausted");
        EXPECT_EQ(reallocate(0, 5, 1, 500), 5u);  // its own is free for it
        EXPECT_EQ(stream(5)->input, 1u);
        EXPECT_STREQ(srcmgr_error_text(error), "unknown");

        // A refused reallocation returns the old lsid all the same; only the error tells of it.
        EXPECT_EQ(reallocate(0, 6, 1, 3000), 6u);
        EXPECT_EQ(error, SRCMGR_WINDOW_TOO_BIG);
        EXPECT_EQ(allocate(0, 2, 500), NONE) << "it is still held";
        SourceManager::releaseLsid(0, 6);
        EXPECT_FALSE(stream(6));
    });
}

TEST_F(Sources, TheStreamIsTheVisiblePartOfTheCrop) {
    with_manager([&] {
        // In the third case the window shows its right half and the middle half of its height: x =
        // 0.1 + 0.4 * 0.5 = 0.3, y = 0.2 + 0.6 * 0.25 = 0.35. In the fourth, x is raised from -0.1
        // to 0 with the width kept, and the height is cut to 1 - 0.8.
        const struct {
            Rect in, out;  // of a window of 800 by 400
            VideoStream::pctcrop_t crop;
        } cases[] = {
            {ALL, {0, 0, 800, 400}, {0, 0, 1, 1}},
            {ALL, {200, 0, 600, 100}, {0.25, 0, 0.75, 0.25}},
            {{1000, 2000, 4000, 6000}, {400, 100, 400, 200}, {0.3, 0.35, 0.2, 0.3}},
            {{-1000, 8000, 5000, 5000}, {0, 0, 800, 400}, {0, 0.8, 0.5, 0.2}},
        };
        for (const auto& c : cases) {
            const VideoStream& s =
                *stream(SourceManager::allocateStream(0, 0, 800, 400, c.in, c.out, false, &error));
            EXPECT_EQ(std::pair(s32(s.width), s32(s.height)), std::pair(c.out.w, c.out.h));
            for (const auto side : {&VideoStream::pctcrop_t::x, &VideoStream::pctcrop_t::y,
                                    &VideoStream::pctcrop_t::w, &VideoStream::pctcrop_t::h})
                EXPECT_NEAR(s.pctcrop.*side, c.crop.*side, 1e-12) << &c - cases;
        }
    });
}

TEST_F(Sources, OnlyWhatChangedIsConfigured) {
    with_manager([&] {
        allocate(0, 0, 100);
        allocate(0, 0, 200);
        // Cleared by hand, as if both streams had been configured already.
        for (u16 lsid : {0, 1}) ms_stream_mgr().findStream(lsid)->changed = false;
        allocate(0, 0, 100);
        EXPECT_EQ(reallocate(0, 1, 0, 300), 1u);
        EXPECT_FALSE(stream(0)->changed);
        EXPECT_TRUE(stream(1)->changed);
        EXPECT_EQ(stream(1)->width, 300);
    });
}

TEST_F(Sources, AMoveToALowerLsidLeavesNoStreamBehind) {
    with_manager([&] {
        allocate(0, 3, 100);
        allocate(0, 4, 100);
        // With lsid 0 free, the move takes it instead of staying at 1, so the record under lsid 1
        // has to go.
        SourceManager::releaseLsid(0, 0);
        EXPECT_EQ(reallocate(0, 1, 4, 200), 0u);
        EXPECT_FALSE(stream(1));
        EXPECT_EQ(stream(allocate(0, 5, 100))->input, 5u);
    });
}

TEST_F(Sources, Dumps) {
    card.product = 7;
    with_manager([&] {
        // Inputs count from 0 but spigots from 1, so input 1 is listed under Spigot 2.
        SourceManager::allocateStream(1, 1, 640, 360, {1, 2, 3, 4}, {5, 6, 7, 8}, true, &error);
        srcmgr_dump();
        EXPECT_TRUE(
            lines().starts_with("Source Manager\nDisplay 1/3\n  Spigot 1\n  Spigot 2\n"
                                "    Cfg 1 size:(640x360) in_crop[1,2,3,4] out_crop[5,6,7,8] osd:1\n  Spigot "
                                "3\n  Spigot 4\nDisplay 2/4\n"));
        char text[200], small[20];
        srcmgr_dump_text(text, sizeof text);
        EXPECT_STREQ(
            text,
            "Source Manager  Spigot 1\n  Spigot 2\n    Config 1 size:640x360\n  Spigot 3\n  Spigot 4\n");
        // Twenty bytes hold 19 characters and the terminating zero.
        srcmgr_dump_text(small, sizeof small);
        EXPECT_STREQ(small, "Source Manager  Spi");
        EXPECT_TRUE(printed("Returning from dump"));
    });
}

}  // namespace
}  // namespace mv
