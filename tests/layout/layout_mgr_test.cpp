/*
 * Checks how LayoutMgr creates, finds, lists, locks, deletes and writes out the objects of a
 * display. Objects come from fixed pools and form a tree under the root of their display, so the
 * tests look both at the refusals when something runs out and at what remains in a slot for its
 * next user. The helper create() returns the error code and checks the object on the way. The
 * expected codes and texts are spelled out, so a change to the format or to a pool size has to be
 * made here, too.
 */
#include "layout/documents/window_writer.h"
#include "layout/objects/gpo_obj.h"
#include "layout/objects/image_obj.h"
#include "layout/objects/rect_obj.h"
#include "layout/objects/video/video_display.h"
#include "tests/layout/layout_test.h"

namespace mv {
namespace {

using Objects = LayoutTest;
using Ids = std::vector<u32>;

int create(u32 type, u32 id, u32 display) {
    // Starts at a value that is neither success nor one of the expected codes, so a call that
    // leaves the error unset is noticed.
    int error = 1;
    const GraphicsNode* const object = LayoutMgr::createObject(type, id, display, &error);
    EXPECT_EQ(object != nullptr, error == 0);
    EXPECT_TRUE(!object || (object->getTypeId() == type && LayoutMgr::findObject(display, id) == object));
    return error;
}

// Cuts the list to the count that was returned. A count above the maximum would show up as zeros
// at the end.
Ids ids_of(u32 display, u32 maximum = 100) {
    Ids ids(maximum);
    ids.resize(LayoutMgr::listObjectIds(display, maximum, ids.data()));
    return ids;
}

TEST_F(Objects, AreRefusedWithTheirReason) {
    run([] {
        // An id is taken for its whole display, whatever the type: 7 is refused for a GPO on
        // display 0 (-6) but is free on display 1. Id 0 gives -5, and display 4 gives -2 for
        // creating and deleting alike.
        EXPECT_EQ(create(OBJECT_RECT, 7, 0), 0);
        EXPECT_EQ(create(OBJECT_GPO, 7, 0), -6);
        EXPECT_EQ(create(OBJECT_GPO, 7, 1), 0);
        EXPECT_EQ(create(OBJECT_RECT, 0, 0), -5);
        EXPECT_EQ(create(OBJECT_RECT, 8, 4), -2);
        for (const u32 type : {0u, 10u, ~0u}) EXPECT_EQ(create(type, 8, 0), -4);
        EXPECT_EQ(LayoutMgr::deleteObject(0, 8), -7);
        EXPECT_EQ(LayoutMgr::deleteObject(4, 7), -2);
    });
}

TEST_F(Objects, ComeFromPoolsThatTheDisplaysShare) {
    run([] {
        const std::pair<u32, u32> pools[] = {
            {OBJECT_VIDEO, 120}, {OBJECT_RECT, 256},      {OBJECT_LABEL, 800},
            {OBJECT_IMAGE, 4},   {OBJECT_LEVEL_BAR, 144}, {OBJECT_SUR_SOUND, 32},
            {OBJECT_TABLE, 32},  {OBJECT_GPO, 32},        {OBJECT_ANALOG_CLOCK, 20}};
        // The second round finds the full pools again only if clearDisplay gave back every slot of
        // the first.
        for (u32 round = 0; round < 2; ++round) {
            u32 id = 0;
            for (const auto& [type, size] : pools) {
                EXPECT_EQ(LayoutMgr::typeCapacity(type), size);
                for (u32 i = 0; i < size; ++i) ASSERT_EQ(create(type, ++id, i % 4), 0) << type;
                // The id is a new one, so this refusal comes from the empty pool and not from a
                // duplicate. It has the same code as an unknown type.
                EXPECT_EQ(create(type, id + 1, 0), -4);
                // All the sizes are multiples of 4, so the last object of each type went to
                // display 3. Its slot must then serve display 0.
                EXPECT_EQ(LayoutMgr::deleteObject(3, id), 0);
                EXPECT_EQ(create(type, id, 0), 0);
            }
            for (u32 n = 0; n < MAX_DISPLAYS; ++n) LayoutMgr::clearDisplay(n);
        }
        // A display takes 64 video windows at most, even though the pool has 120. Above, 120 / 4 =
        // 30 for each display stayed below that limit.
        for (u32 id = 1; id <= 65; ++id) EXPECT_EQ(create(OBJECT_VIDEO, id, 2), id <= 64 ? 0 : -4);
        LayoutMgr::deleteObject(2, 1);
        EXPECT_EQ(create(OBJECT_VIDEO, 65, 2), 0);
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Objects, GoWithAllThatIsInsideThem) {
    run([] {
        VideoDisplay::showDebugLabels = true;
        add<GPOObj>(1, {});
        VideoDisplay* const video = add<VideoDisplay>(5, {100, 50, 320, 180});
        video->setName("wide");
        // Positions count from the parent, but the dump gives them on the display: 100 + 10 and 50
        // + 10 make 110 60, and the rects inside come to 111 62.
        RectObj* const panel = add<RectObj>(9, {10, 10, 40, 30}, video);
        pass();  // the debug label comes between the children
        for (const u32 id : {10, 11}) add<RectObj>(id, {1, 2, 3, 4}, panel);
        add<GPOObj>(12, {}, video);
        add<GPOObj>(2, {});
        LayoutMgr::dumpDisplay(0);
        EXPECT_EQ(lines(),
                  "GPO 1  [0 0 0 0]\nVideo 5 wide [100 50 320 180]\n  Rect 9  [110 60 40 30]\n"
                  "    Rect 10  [111 62 3 4]\n    Rect 11  [111 62 3 4]\n  GPO 12  [100 50 0 0]\nGPO 2  [0 0 "
                  "0 0]\n");
        // The maximum cuts the list in the order of the tree: GPO 2 was added last, so it is left
        // out although its id is smaller than 5. The full list below comes in ascending order.
        EXPECT_EQ(ids_of(0, 2), (Ids{1, 5}));

        EXPECT_EQ(LayoutMgr::deleteObject(0, 1), 0);
        EXPECT_EQ(ids_of(0), (Ids{2, 5, 9, 10, 11, 12}));
        EXPECT_EQ(LayoutMgr::deleteObject(0, 5), 0);
        EXPECT_EQ(ids_of(0), Ids{2});
        // Only GPO 2 is left, so the debug label, which none of the lists show, has gone with its
        // window.
        EXPECT_EQ(LayoutMgr::getDisplayRoot(0)->children->count, 1);
        pass();
        EXPECT_EQ(drawn(120, 70), Colour::BLUE);
    });
}

// A lock that was left taken would be a panic at the next call.
TEST_F(Objects, AreFoundWithTheirDisplayLocked) {
    run([] {
        GraphicsNode* const root = LayoutMgr::getDisplayRoot(1);
        add<RectObj>(1, {0, 0, 50, 50}, root);
        VideoDisplay* const video = add<VideoDisplay>(2, {40, 40, 50, 50}, root);
        video->setAudio(3);
        // No object has id 0 or 3, object 2 is on another display, and display 4 doesn't exist.
        // None of these calls may keep the lock.
        for (const auto& [id, display] : {std::pair{0u, 1u}, {3u, 1u}, {2u, 0u}, {2u, 4u}})
            EXPECT_EQ(LayoutMgr::lockObject(display, id), nullptr);
        // The window covers 40 to 89, so its far corner at 90 is already outside. At 45 both
        // objects overlap, and the one added later is found.
        EXPECT_EQ(LayoutMgr::lockObjectAt({90, 90}, 1), nullptr);
        EXPECT_EQ(LayoutMgr::lockObjectAt({45, 45}, 1), video);
        LayoutMgr::unlockObject(video);
        EXPECT_EQ(LayoutMgr::lockObject(1, 2), video);
        // Searching by audio happens under the lock that lockObject took, so one unlock is enough
        // for all three calls.
        EXPECT_EQ(LayoutMgr::findVideoWindowByAudio(1, 3), video);
        EXPECT_EQ(LayoutMgr::findVideoWindowByAudio(1, 1), nullptr);
        LayoutMgr::unlockObject(video);
        pass();
    });
}

struct SomeBinding final : DataBinding, DataProps {
    u32 getTypeId() const override { return 0; }
    const DataProps* getProps() override { return this; }
    void writeJson(JsonWriter& writer) const override { writer.writeString("type", "some"); }
};

TEST_F(Objects, AreWrittenOutWithWhatTheirLayoutGave) {
    run([] {
        const u8 digest[32] = {0xab};
        Styles styles;
        // All levels get the same keys below, but only these two are enabled and may appear in the
        // text. Each type also picks its keys: blink_type is written for the video window's normal
        // level alone, and text_colour for neither type.
        styles[LEVEL_NORMAL].enabled = styles[LEVEL_MAJOR].enabled = true;
        for (Style& style : styles) {
            style.set(KEY_BLINK_TYPE, BLINK_THROB);
            style.set(KEY_TEXT_COLOUR, Colour::RED);
            style.set(KEY_BDR_SHAPE, 2);
            style.set(KEY_BG_COLOUR, Colour(0x0A0B0C40));
        }
        VideoDisplay::showDebugLabels = true;
        LayoutMgr::getDisplayRoot(0)->setModeOverride(true, BACKGROUND_TILED);
        // Too large for a signed 32-bit number, so an id written as signed would come out
        // negative.
        VideoDisplay* const video = add<VideoDisplay>(4000000000, {100, 50, 320, 180});
        video->setName("Cam \"1\"");
        video->setAspectRatio({16, 9});
        video->setZOrder(-1);
        // Sources count from 0 here but from 1 in the text, so 4 is written as "src": 5, and 0
        // there means no source. The upstream source and the audio are written as they are.
        video->setSource(4, false);
        video->setUpstreamSource(77);
        video->setAudio(2);
        video->setHighlight(true);
        video->setCrop(true, {1, 2, 3000, 4000});
        video->setGraticules({.lines = true, .safe80 = true, .aspect = GRAT_4X3});
        video->setBlockContent(true);
        video->setStyles(styles);
        RectObj* const box = add<RectObj>(2, {-3, 4, 5, 6}, video);
        box->setStyles(styles);
        add<ImageObj>(3, {1, 1, 1, 1}, box)->setImage(digest);
        GPOObj* const gpo = add<GPOObj>(4, {});
        gpo->isVirtual = true;
        gpo->gpoIndex = 2;
        // Lives on the stack of this body, so the object must let go of it before the body ends.
        SomeBinding binding;
        gpo->setBinding(&binding);
        // Creates the debug label, which must not turn up among the children in the text.
        pass();

        const std::string gpo_text = R"({"type": "gpo", "name": "", "x": 0, "y": 0, "width": 0, "height": 0,
            "z_order": 0, "props": {"vgpo": 3}, "data": {"type": "some"}})";
        const std::string expected =
            compact(R"({"width": 1280, "height": 720, "background": {"bg_mode": "tiled"},
            "windows": {"4000000000": {"type": "video", "name": "Cam \"1\"", "x": 100, "y": 50, "width": 320,
                "height": 180, "z_order": -1, "aspect_ratio": [16, 9], "src": 5, "source": 77, "audio": 2,
                "highlight": true, "props": {"crop": [1, 2, 3000, 4000], "grat_lines": true,
                    "grat_safe_zone_80": true, "grat_aspect_ratio": "force_4x3", "show_captions": false,
                    "block_content": true},
                "theme": {"bg_colour": "0A0B0C40", "bdr_shape": "bevel", "blink_type": "throb",
                    "major": {"bg_colour": "0A0B0C40", "bdr_shape": "bevel"}},
                "children": {"2": {"type": "rect", "name": "", "x": -3, "y": 4, "width": 5, "height": 6,
                    "z_order": 0, "theme": {"bg_colour": "0A0B0C40", "bdr_shape": "bevel",
                        "major": {"bg_colour": "0A0B0C40", "bdr_shape": "bevel"}},
                    "children": {"3": {"type": "image", "name": "", "x": 1, "y": 1, "width": 1, "height": 1,
                        "z_order": 0, "props": {"image": "ab)" +
                    std::string(62, '0') + R"("}}}}}},
                "4": )" +
                    gpo_text + "}}");
        // A buffer that is too small gets the beginning of the text, and the returned count must
        // not exceed it: the full length would pad the 100 characters with zeros.
        for (const u32 size : {4096u, 100u}) {
            std::string text(size, 0);
            text.resize(LayoutMgr::layoutToText(0, text.data(), size));
            EXPECT_EQ(text, expected.substr(0, size));
        }
        EXPECT_EQ(written([=](JsonWriter& w) { writeWindowInline(w, collectWindowProperties(gpo)); }),
                  compact(gpo_text));

        // The next user of a slot finds nothing of this.
        gpo->setBinding(nullptr);
        LayoutMgr::clearDisplay(0);
        // Getting the same address again is what gives the next check its meaning, since a fresh
        // slot would be empty anyway.
        ASSERT_EQ(add<VideoDisplay>(1, {}), video);
        EXPECT_EQ(written([=](JsonWriter& w) { video->getProperties()->writeJson(w); }),
                  R"({"src":0,"props":{"show_captions":false,"block_content":false}})");
        ASSERT_EQ(add<RectObj>(2, {}), box);
        EXPECT_EQ(written([=](JsonWriter& w) { box->getProperties()->writeJson(w); }), "{}");
    });
}

}  // namespace
}  // namespace mv
