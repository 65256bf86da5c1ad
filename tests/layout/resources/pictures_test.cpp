/*
 * Fills a card's CompactFlash with bitmaps and digest files, starts the firmware and checks which
 * pictures it lists, finds and draws. A picture is a .bmp with a .sha256 beside it, and layout
 * objects ask for it by digest and not by file name. Files put on the card before the start are
 * taken up by the start itself, while those written later need an explicit reload and an event.
 * The drawing tests compare pixels after a rendering pass; the language icons are checked through
 * their own lookup.
 */
#include "board/fpga/inputs/input_signal.h"
#include "layout/objects/image_obj.h"
#include "layout/objects/video/video_display.h"
#include "layout/resources/image_manifest.h"
#include "layout/resources/lang_icons.h"
#include "tests/layout/resources/resource_test.h"

namespace mv {
namespace {

using Manifest = ImageManifest;
using Pictures = ResourceTest;

TEST_F(Pictures, AreListedWithTheirDigestAlsoIfTheyCannotBeDecoded) {
    // The first bitmap has exactly the permitted 640 * 480 = 307200 pixels, and one more column is
    // already too much.
    const std::string own = sha256sum(get("image_1.bmp")), small = bitmap(8, 8);
    const struct {
        std::string file;
        const char* message;  // null: it is decoded
    } cases[] = {
        {bitmap(640, 480), nullptr},
        {bitmap(641, 480), "Bitmap size exceeds maximum size, w:641 h:480 max:307200\r"},
        {overflowing_bitmap(), "Bitmap size exceeds maximum size, w:65537 h:65536 max:307200\r"},
        {small.substr(0, small.size() - 1), "cf:image_5.bmp: could not load bitmap"},
        {small.substr(0, 20), ""},
        {host("pbmmake 8 8 | ppmtobmp -quiet"), "not a 24/32bit bitmap"},
    };
    // Four numberings run side by side: case i is the file image_(i + 2), has manifest index i + 1
    // and a digest made of the digit '2' + i. Case 3 is image_5, index 4, digest 5555 and so on.
    // Index 0 is the image_1 that the card already holds.
    for (u32 i = 0; i < std::size(cases); ++i)
        put_picture("image_" + std::to_string(i + 2), cases[i].file, '2' + i);
    // A sound bitmap with the digest of image_3, which is too large to decode. findImage must
    // still return null for that digest, so this file must not step in for it.
    put_picture("image_8", small, '3');
    put_picture("video_loss_8", "", 'a');
    // A bitmap without a digest, and on the next line a digest without a bitmap.
    put("video_loss_1.bmp", small);
    put("video_loss_2.sha256", digest('b').text());
    // Two backgrounds share a digest, and the lower number is expected below. Their files are
    // empty, since getBackgroundPath only names a file and does not need a picture in it.
    put_picture("background_3", "", 'c');
    put_picture("background_5", "", 'c');

    switch_on([&] {
        Digest found;
        EXPECT_TRUE(Manifest::getImageInfo(0, found) && Manifest::findImage(found));
        EXPECT_EQ(found.text(), own);
        for (u32 i = 0; i < std::size(cases); ++i) {
            const char* const message = cases[i].message;
            EXPECT_TRUE(Manifest::getImageInfo(i + 1, found) && found.text() == digest('2' + i).text()) << i;
            EXPECT_EQ(Manifest::findImage(found) == nullptr, message != nullptr) << i;
            EXPECT_TRUE(!message || printed(message)) << i;
            EXPECT_EQ(
                printed("Image Manifest: failed to load image 'cf:image_" + std::to_string(i + 2) + ".bmp'"),
                message != nullptr);
            // Being listed at the start does not count as a change.
            EXPECT_FALSE(Manifest::takeImageChanged(i + 1));
        }
        EXPECT_TRUE(printed("Image Manifest: failed to load video loss image 'cf:video_loss_8.bmp'"));
        EXPECT_FALSE(Manifest::findVideoLossImage(digest('2'))) << "it is of another set";
        // videoLossExists looks for the bitmap alone, getVideoLossInfo needs the digest too. Slots
        // count from 0, so 0 is video_loss_1 and 8 lies beyond video_loss_8.
        EXPECT_TRUE(Manifest::videoLossExists(0) && !Manifest::videoLossExists(1));
        for (const u32 slot : {0, 1, 8}) EXPECT_FALSE(Manifest::getVideoLossInfo(slot, found));

        char path[BACKGROUND_PATH_SIZE];
        EXPECT_FALSE(Manifest::getBackgroundPath(Digest(), path));
        EXPECT_TRUE(Manifest::getBackgroundPath(digest('c'), path));
        EXPECT_STREQ(path, "cf:background_3.bmp");
    });
}

TEST_F(Pictures, AreShownByImageObjectsAndFollowAReload) {
    const std::string green = translucent_green();
    put_picture("image_2", bitmap(40, 30), '2');
    run([&] {
        const auto reload = [] {
            // The event carries the digest from before and after the reload, so the first must be
            // fetched before reloadImage replaces it. Index 1 is image_2.
            LayoutEvent event = {LayoutEvent::IMAGE, 1, {}, {}};
            Manifest::getImageInfo(1, event.before);
            Manifest::reloadImage(1);
            Manifest::getImageInfo(1, event.after);
            LayoutMgr::broadcastEvent(event);
            EXPECT_TRUE(Manifest::takeImageChanged(1));
            // Asking takes the flag away, so a second call without a new reload returns false.
            EXPECT_FALSE(Manifest::takeImageChanged(1));
        };
        constexpr Rect SAME = {0, 0, 40, 30}, STRETCHED = {50, 0, 100, 90}, LATER = {160, 0, 20, 20};
        set_theme(R"({"background": {"bg_colour": "0000FF80"}})");
        add<ImageObj>(1, SAME)->setImage(digest('2'));
        add<ImageObj>(2, STRETCHED)->setImage(digest('2'));
        add<ImageObj>(3, LATER)->setImage(digest('3'));
        board::Picture picture = shown();
        EXPECT_EQ(difference(picture, SAME, Colour::RED) + difference(picture, STRETCHED, Colour::RED), "");
        // No picture has this digest yet. The object's area is then black, not the blue of the
        // background.
        EXPECT_EQ(difference(picture, LATER, Colour::BLACK), "");

        write("image_2.bmp", green);
        // The file now has the digest that the third object has been waiting for, and the one that
        // the first two ask for is gone.
        write("image_2.sha256", digest('3').text());
        reload();
        picture = shown();
        EXPECT_EQ(difference(picture, STRETCHED, Colour::BLACK), "");
        // Green at half opacity over the opaque blue background leaves about half of each.
        EXPECT_EQ(difference(picture, LATER, Colour(0, 127, 127, A_MAX)), "");

        erase("image_2.bmp");
        reload();
        // The .sha256 is still on the card, but without its bitmap the entry does not count.
        EXPECT_FALSE(Manifest::getImageInfo(1, Digest()));
        EXPECT_EQ(difference(shown(), LATER, Colour::BLACK), "");
    });
}

// Only the part above the window is drawn again when that comes.
TEST_F(Pictures, BlendTheSameWayWhetherOrNotVideoLiesUnderAPartOfThem) {
    put_picture("image_2", translucent_green(), '2');
    run([] {
        set_theme(R"({"background": {"bg_colour": "FF000040"}})");
        ImageObj* const image = add<ImageObj>(1, {0, 0, 200, 100});
        image->setImage(digest('2'));
        // Puts the image above the video window, which is added later and overlaps it from x = 100
        // to 199.
        image->setZOrder(1);
        pass();
        add<VideoDisplay>(2, {100, 0, 320, 180})->setSource(0, false);
        pass();
        // x = 20 lies left of the window, so this pixel dates from before the window came. After
        // invalidateAll it is blended anew, and any difference between the two ways of drawing
        // would show here.
        const Colour kept = drawn(20, 50);
        LayoutMgr::invalidateAll(true);
        pass();
        EXPECT_EQ(drawn(20, 50), kept);
    });
}

TEST_F(Pictures, StandInForVideoThatIsLost) {
    put_picture("video_loss_4", bitmap(16, 9, "cyan"), '4');
    run([] {
        set_theme(R"({"video": {"vidloss_mode": "image", "vidloss_image": ")" + digest('4').text() + "\"}}");
        add<VideoDisplay>(1, {0, 0, 320, 180})->setSource(0, false);
        pass();
        pass();
        // While there is a signal, the canvas is transparent in the middle of the window, so that
        // the video can show through.
        EXPECT_EQ(drawn(160, 90), Colour::TRANSPARENT);
        board::input_signal_set("1 off");
        sleep_ms(1000);
        // The area stays 20 pixels inside the window on each side, so a border cannot disturb the
        // comparison.
        EXPECT_EQ(difference(shown(), {20, 20, 280, 140}, Colour::CYAN), "");
    });
}

TEST_F(Pictures, OfLanguagesComeFromTheirList) {
    std::string list = R"(object Icon("english") { file = "red.bmp" }
                          object Other("xxx") { file = "red.bmp" }
                          object Icon("non") { }
                          object Icon("big") { file = "big.bmp" })";
    // The numbers continue the count of Icon objects: english, non and big are the first three, so
    // "4" is the fourth and "33" the first beyond the limit of 32. The object of class Other takes
    // no place.
    for (u32 n = 4; n <= 33; ++n)
        list += "object Icon(\"" + std::to_string(n) + "\") { file = \"red.bmp\" }\n";
    mtools("mmd", "::lang_icons");
    put("lang_icons/red.bmp", bitmap(64, 16));
    put("lang_icons/big.bmp", bitmap(40, 40));
    run([&] {
        const auto is = [](const char* code, Size size, Colour colour) {
            const surface_t& icon = *LangIcons::find(code);
            // Pixel 1023 is the last one of both expected sizes, as 64 * 16 and 32 * 32 are 1024.
            // That is also the limit which the 40 * 40 icon exceeds.
            return Size{icon.width, icon.height} == size && static_cast<Colour*>(icon.pixels)[1023] == colour;
        };
        LangIcons::load();
        EXPECT_EQ(lines(), "Could not open \"lang_icons.qosl\"\n");
        EXPECT_TRUE(is("", {32, 32}, Colour::WHITE));

        write("lang_icons/lang_icons.qosl", list);
        LangIcons::load();
        // "eng" and "engl" both lead to "english", but "en" below does not: the first three
        // characters decide.
        for (const char* code : {"eng", "engl", "4", "32"})
            EXPECT_TRUE(is(code, {64, 16}, Colour::RED)) << code;
        for (const char* code : {"en", "xxx", "33"}) EXPECT_TRUE(is(code, {32, 32}, Colour::WHITE)) << code;
        // An entry whose picture is missing or refused is still found, with width 0, and does not
        // fall back to the white icon.
        for (const char* code : {"non", "big"}) EXPECT_EQ(LangIcons::find(code)->width, 0) << code;
        EXPECT_TRUE(
            lines().ends_with("Bitmap size exceeds maximum size, w:40 h:40 max:1024\n"
                              "Could not load language icon [big.bmp]\n"
                              "Already loaded maximum number of language icons!\n"));
    });
}

}  // namespace
}  // namespace mv
