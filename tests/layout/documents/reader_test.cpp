// The four operations: what they build, what they refuse, and what they leave behind.
#include "sw/display_audio.h"
#include "tests/layout/documents/document_test.h"
#include "tests/layout/video_in_use.h"
#include "tests/support/video/shown_input.h"
#include "zyk/kthread.h"

namespace mv {

using Reader = DocumentTest;
using Ids = std::vector<u32>;

// The smallest window: without a size it is 0 x 0. It takes its id as text so that list can call
// it for a run of ids.
static std::string box(std::string id) { return "'" + id + "': {'type': 'rect'}"; }

TEST_F(Reader, BuildsATreeInPlaceOfTheOldOne) {
    run([] {
        // Window 9 is there only to be gone after the next load.
        load_windows(box("9"));
        EXPECT_EQ(load(R"({'windows': {'1': {
            'children': {'2': {'type': 'video', 'x': 20, 'y': 10, 'width': 320, 'height': 180, 'src': 3}},
            'type': 'rect', 'x': 100, 'y': 50, 'width': 400, 'height': 300, 'theme': {'bg_colour': 'FF000080'}}},
            'background': {'bg_colour': '00FF0040'}})"),
                  0);
        EXPECT_EQ(ids(), (Ids{1, 2}));
        const board::Picture picture = shown();
        // The child's place counts from its parent, so 100 + 20 and 50 + 10 give 120, 60. The
        // document numbers sources from 1, so src 3 is input 2.
        EXPECT_TRUE(shows_input(picture, {120, 60, 320, 180}, 2));
        EXPECT_EQ(picture.at(110, 300), rgb(Colour::RED));
        // The text asks for an alpha of 40, but a background is drawn opaque.
        EXPECT_EQ(drawn(0, 0), Colour(0, 255, 0, A_MAX));
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Reader, ASyntaxErrorChangesNothing) {
    run([] {
        // The layout has a background, a parent and a child, so that each of the four operations
        // below has something it could spoil.
        load("{'background': {'bg_mode': 'tiled'}, 'windows': {'1': {'type': 'rect', 'children': {" +
             box("2") + "}}}}");
        const std::string before = layout_text();
        // The last brace is missing, so the error comes only after two good children. An operation
        // that built while it read would already have moved window 2 and made window 3 by then.
        const std::string children =
            "{'type': 'rect', 'children': {'2': {'type': 'rect', 'x': 5}, " + box("3") + "}";
        // Here a brace too many follows a complete document, which must be refused as well.
        EXPECT_EQ(load("{'windows': {" + box("3") + "}} }"), -1);
        EXPECT_EQ(background("{'bg_mode': 'centered',"), -1);
        EXPECT_EQ(create(4, children), -1);
        clear_console();
        EXPECT_EQ(update(1, children), -8);
        EXPECT_TRUE(std::string(errors).starts_with("Line 1:")) << errors;
        EXPECT_EQ(lines(), errors + std::string("JSON layout parsing error.\n"));
        EXPECT_EQ(layout_text(), before);
        EXPECT_EQ(ids(), (Ids{1, 2}));
    });
}

TEST_F(Reader, AnErrorSkipsOneWindowOrItsExcess) {
    run([] {
        // The type can be chosen because two cases need another one: 'Rect' shows that capitals
        // count, and 'image' is a type that takes no children.
        const auto nested = [](std::string id, std::string children, std::string type = "rect") {
            return "'" + id + "': {'type': '" + type + "', 'children': {" + children + "}}";
        };
        const auto data = [](std::string members) {
            return "'1': {'type': 'rect', 'data': {" + members + "}}";
        };
        const auto same = [](std::string n) { return n; };
        // Here built is the number of windows that remain, not counting 900. Excess is dropped and
        // the rest kept: of 70 children 64 fit, with their parent 65, and of six levels four are
        // built. Where only data, a source or a list is at fault, the window itself stays.
        // 4294967297 is 2^32 + 1, so kept in 32 bits it would pass for window 1.
        const struct {
            std::string windows, message;
            size_t built;
        } cases[] = {
            {"'1': {'type': 'root'}", "Invalid object type 'root'. (window 1)\n", 0},
            {"'1': {'type': 'unknown'}", "Invalid object type 'unknown'. (window 1)\n", 0},
            {nested("1", box("2"), "Rect"), "Invalid object type 'Rect'. (window 1)\n", 0},
            {data("'type': 'clock'"), "Invalid driver type 'clock'. (window 1)\n", 0},
            {box("1") + ", '1': {'type': 'video'}", "Duplicate object id(1).\n", 1},
            {box("first"), "Could not create object(-5). (window first: an id is a number above 0)\n", 0},
            {box("6x"), "Could not create object(-5). (window 6x: an id is a number above 0)\n", 0},
            {box("-3"), "Could not create object(-5). (window -3: an id is a number above 0)\n", 0},
            {box("4294967297"),
             "Could not create object(-5). (window 4294967297: an id is a number above 0)\n", 0},
            {list(1, 5, [](auto n) { return "'" + n + "': {'type': 'image'}"; }),
             "Max 'Graphic' windows reached of 4. (window 5)\n", 4},
            {list(1, 33, [](auto n) { return "'" + n + "': {'type': 'gpo'}"; }),
             "Max 'gpo' windows reached of 32. (window 33)\n", 32},
            {nested("1", nested("2", nested("3", nested("4", nested("5", box("6")))))),
             "Too many levels in window 4.\n", 4},
            {nested("1", list(2, 70, box)), "Too many children in window 1.\n", 65},
            {nested("1", box("2"), "image"),
             "No room for window 2 in window 1: type 'image' takes 0 children.\n", 1},
            {list(1, 33,
                  [](auto n) { return "'" + n + "': {'type': 'rect', 'data': {'type': 'dolby_metadata'}}"; }),
             "No data in window 33: all 'dolby_metadata' are in use.\n", 33},
            {"'1': {'type': 'video', 'width': 64, 'height': 36, 'src': 37}",
             "No picture in window 1: invalid.\n", 1},
            {data("'channels': [" + list(0, 40, same) + "]"), "Too many channels in window 1.\n", 1},
            {data("'labels': [" + list(0, 40, same) + "]"), "Too many labels in window 1.\n", 1},
            {data("'critical': {'faults': [" + list(0, 99, [](auto n) { return "{'index': " + n + "}"; }) +
                  "]}"),
             "Too many faults in window 1.\n", 1},
        };
        for (const auto& c : cases) {
            clear_console();
            // Window 900 follows the faulty one and must still be built, which shows that reading
            // goes on after the error although the result is -1.
            EXPECT_EQ(load_windows(c.windows + ", " + box("900")), -1) << c.message;
            EXPECT_EQ(errors, c.message);
            EXPECT_EQ(lines(), "Layout Error: " + c.message);
            EXPECT_EQ(ids().size(), c.built + 1) << c.message;
            EXPECT_TRUE(LayoutMgr::getDisplayRoot(0)->findChildById(900)) << c.message;
        }
    });
}

TEST_F(Reader, MessagesGatherAsFarAsTheyFit) {
    run([] {
        const std::string text = json("{'windows': {'1': {}, '2': {'type': 'x'}}}");
        // Filled with question marks, so the comparison also shows that a terminator is written.
        // The 33 bytes hold 32 characters of the first message and the terminator, and nothing of
        // the second message.
        std::vector<char> few(33, '?');
        EXPECT_EQ(LayoutMgr::setLayout(0, text.data(), text.size(), 0, few.data(), few.size()), -1);
        EXPECT_STREQ(few.data(), "Invalid object type ''. (window ");
        const std::string sharp = json("{'windows': {'1': {'type': 'xé'}}}");
        // The text up to x takes 22 bytes. With the two bytes of é and the terminator it would
        // need 25, so é is left out whole, although half of it would fit.
        std::vector<char> fewer(24, '?');
        EXPECT_EQ(LayoutMgr::setLayout(0, sharp.data(), sharp.size(), 0, fewer.data(), fewer.size()), -1);
        EXPECT_STREQ(fewer.data(), "Invalid object type 'x") << "only whole characters";
        // A caller that wants no messages may pass no buffer, and still gets the result.
        EXPECT_EQ(LayoutMgr::setLayout(0, text.data(), text.size(), 0, nullptr, 0), -1);
        // A success empties the buffer, so no message of an earlier call is left in it.
        EXPECT_EQ(LayoutMgr::setLayout(0, "{}", 2, 0, few.data(), few.size()), 0);
        EXPECT_STREQ(few.data(), "");
    });
}

TEST_F(Reader, ScalesToTheCanvas) {
    // SCALE_FIT enlarges or shrinks: 480 x 360 is doubled to 960 x 720 and moved right by 160, so
    // x = 10 becomes 180. SCALE_CENTRE only shrinks. An unknown mode or a height of 0 leaves all
    // as it is. In a scaled layout a video's offset in its parent and its width go to multiples of
    // 4, so 3 and 51 become 4 and 52 even at a factor of 1. At a factor of 720 the widths stop at
    // 32767, for the video at 32764.
    static constexpr struct {
        u32 mode;
        s32 width, height;  // on 1280 x 720
        Rect box, video;
    } cases[] = {
        {SCALE_NONE, 640, 360, {10, 10, 101, 50}, {13, 15, 51, 20}},
        {7, 640, 360, {10, 10, 101, 50}, {13, 15, 51, 20}},
        {SCALE_FIT, 640, 0, {10, 10, 101, 50}, {13, 15, 51, 20}},
        {SCALE_FIT, 640, 360, {20, 20, 202, 100}, {24, 30, 100, 40}},
        {SCALE_FIT, 1280, 600, {10, 70, 101, 50}, {14, 75, 52, 20}},
        {SCALE_FIT, 480, 360, {180, 20, 202, 100}, {184, 30, 100, 40}},
        {SCALE_CENTRE, 641, 360, {329, 190, 101, 50}, {333, 195, 52, 20}},
        {SCALE_CENTRE, 2560, 720, {5, 185, 50, 25}, {5, 187, 24, 10}},
        {SCALE_FIT, 1, 1, {7480, 7200, 32767, 32767}, {9640, 10800, 32764, 14400}},
    };
    run([] {
        for (const auto& c : cases) {
            const std::string size =
                "'width': " + std::to_string(c.width) + ", 'height': " + std::to_string(c.height);
            // The canvas size stands after the windows, so their final places can not be known
            // while they are read.
            load(
                R"({'windows': {'1': {'type': 'rect', 'x': 10, 'y': 10, 'width': 101, 'height': 50, 'children': {
                     '2': {'type': 'video', 'x': 3, 'y': 5, 'width': 51, 'height': 20}}}}, )" +
                    size + "}",
                c.mode);
            EXPECT_EQ(rect_of(1), c.box) << c.mode << " " << size;
            EXPECT_EQ(rect_of(2), c.video) << c.mode << " " << size;
        }
        // Values too big for 32 bits must stop at the limits and not wrap round. The lower limit
        // is -32767, not -32768.
        load_windows(
            "'1': {'type': 'rect', 'x': -99999999999, 'y': -7, 'width': 4294967295, 'height': 32768}");
        EXPECT_EQ(rect_of(1), (Rect{-32767, -7, 32767, 32767}));
    });
}

TEST_F(Reader, ASourceIsJudgedAtTheWindowsFinalSize) {
    run([] {
        // Forty videos of one source with heights from 1000 to 1039, so each needs a picture of
        // its own. Unscaled, the first 36 get one and the last four stay with src 0. Fitted to the
        // canvas, all shrink to a tenth, the heights fall together at about 100 to 104, and none
        // is refused. Sources judged before scaling would fail the second load.
        const std::string too_many_sizes =
            "{'width': 12800, 'height': 7200, 'windows': {" +
            list(1000, 40,
                 [](auto n) {
                     return "'" + n + "': {'type': 'video', 'width': 1200, 'height': " + n + ", 'src': 1}";
                 }) +
            "}}";
        EXPECT_EQ(load(too_many_sizes), -1);
        std::string refusals;
        for (const std::string id : {"1036", "1037", "1038", "1039"})
            refusals += "No picture in window " + id + ": unique window limit reached.\n";
        EXPECT_EQ(errors, refusals);
        EXPECT_EQ(ask("[.windows[].src] | [length, unique]"), "[40,[0,1]]");
        EXPECT_EQ(load(too_many_sizes, SCALE_FIT), 0);
        EXPECT_EQ(ask("[.windows[].src] | [length, unique]"), "[40,[1]]");
    });
}

TEST_F(Reader, TheFirstWindowWithAnAudioValueTakesIt) {
    run([] {
        // Window 1 is no video, so its request does not count and window 2 gets the value. Window
        // 3 comes too late, while window 4 asks for another value.
        load_windows(R"('1': {'type': 'rect', 'audio': 1}, '2': {'type': 'video', 'audio': 1},
                        '3': {'type': 'video', 'audio': 1}, '4': {'type': 'video', 'audio': 5})");
        EXPECT_EQ(ask("[.windows[].audio]"), "[null,1,null,5]");
        // Within one document the first wins, but an update takes the value from the window that
        // has it. The update of window 4 names no audio and so gives its value up.
        update(3, "{'type': 'video', 'audio': 1}");
        update(4, "{'type': 'video'}");
        EXPECT_EQ(ask("[.windows[].audio]"), "[null,null,1,null]") << "a later request takes it away";

        load_windows(R"('1': {'type': 'video', 'audio': 1, 'src': 99, 'width': 64, 'height': 36},
                        '2': {'type': 'video', 'audio': 1}, '3': {'type': 'video', 'audio': 1})");
        EXPECT_EQ(ask("[.windows[].audio]"), "[null,1,null]")
            << "one without its picture leaves it to the next";
    });
}

TEST_F(Reader, AReplacementHandsTheSoundOnInAnyOrder) {
    run([] {
        const auto video = [](std::string id, std::string audio) {
            return "'" + id + "': {'type': 'video', 'width': 320, 'height': 180, 'src': " + id +
                   ", 'audio': " + audio + "}";
        };
        // Replaces the children of window 1 and returns the source now heard, or 0 if it did not
        // change. Each video's source equals its id, so the result names the window too.
        const auto heard_with = [](std::string children) {
            EXPECT_EQ(update(1, "{'type': 'rect', 'children': {" + children + "}}"), 0);
            u32 display, source = 0;
            return display_audio_source_changed(&display, &source) ? source : 0;
        };
        load_windows(box("1"));
        EXPECT_EQ(heard_with(video("2", "0") + ", " + video("3", "1")), 3u);
        // Window 2 asks while window 3, which comes later in the text, still has the sound. The
        // release must not depend on the order of the two.
        EXPECT_EQ(heard_with(video("2", "1") + ", " + video("3", "0")), 2u);
        EXPECT_EQ(heard_with(video("4", "1")), 4u);
        // Source 99 gives no picture, hence the -9, and its window must not take the sound from
        // window 4, which keeps it.
        EXPECT_EQ(update(1, "{'type': 'rect', 'width': 640, 'height': 360, 'children': {" + video("4", "1") +
                                ", " + video("99", "1") + "}}"),
                  -9);
        EXPECT_EQ(ask("[(4, 99) as $id | window($id).audio]"), "[1,null]")
            << "one without a picture silences nobody";
    });
}

TEST_F(Reader, ABackgroundGivesAllThreeKeysOrTakesThemBack) {
    run([] {
        const std::string image = "'image':'" + std::string(64, 'a') + "'";
        load("{'background': {'bg_mode': 'tiled', " + image + "}, 'windows': {" + box("1") + "}}");
        EXPECT_EQ(ask(".background"), "{'bg_mode':'tiled'," + image + "}");
        // A background is replaced as a whole: the colour alone takes mode and image back. Windows
        // inside it are ignored, so window 2 is not made. The last two digits of the colour come
        // back as 80.
        EXPECT_EQ(background("{'bg_colour': '10203000', 'windows': {" + box("2") + "}}"), 0);
        EXPECT_EQ(ask(".background"), "{'bg_colour':'10203080'}");
        EXPECT_EQ(ids(), Ids{1});
        // At the top level bg_mode is no background, and a layout without one clears the old.
        load("{'bg_mode': 'tiled'}");
        EXPECT_EQ(ask(".background"), "null");
        EXPECT_EQ(background("{}", 4), -1);
        EXPECT_EQ(load("{}", 0, 4), -1);
    });
}

TEST_F(Reader, CreatesAWindowUnderItsParent) {
    run([] {
        const std::string whole = "'type': 'video', 'width': 1280, 'height': 720";
        EXPECT_EQ(create(1, "{" + whole + ", 'src': 1}"), 0);
        EXPECT_EQ(create(2, "{'type': 'rect', 'x': 2000, 'y': 20}"), 0);
        // A created window gives its place on the screen but is written out relative to its
        // parent: 2030 - 2000 = 30 and 0 - 20 = -20. Its child 4 counts from window 3 right away,
        // and the parent named in the child is ignored.
        EXPECT_EQ(create(3,
                         "{'type': 'rect', 'parent': 2, 'x': 2030, 'children': {'4': {'type': 'gpo', 'x': 1, "
                         "'parent': 1}}}"),
                  0);
        EXPECT_EQ(ask("window(2).children['3'] | [.x, .y, .children['4'].x]"), "[30,-20,1]");

        // A parent that does not exist is no error: the window is made and its id is taken, but it
        // is neither written out nor shown. It would cover the whole screen, yet input 0 is still
        // seen.
        EXPECT_EQ(create(5, "{" + whole + ", 'src': 2, 'z_order': 9, 'parent': 77}"), 0);
        EXPECT_EQ(ask(".windows | keys"), "['1','2']");
        EXPECT_TRUE(shows_input(shown(), 0));

        EXPECT_EQ(create(5, "{"), -6);
        EXPECT_EQ(create(6, "{}", 4), -2);
        EXPECT_EQ(create(0, "{'type': 'rect'}"), -7);
        // 6 is the new window itself and 8 its own grandchild. Either would close a ring of
        // parents, so the whole branch is taken back, as the ids below show.
        for (const std::string parent : {"6", "8"}) {
            EXPECT_EQ(create(6, "{'type': 'rect', 'children': {'7': {'type': 'rect', 'children': {" +
                                    box("8") + "}}}, 'parent': " + parent + "}"),
                      -7);
            EXPECT_STREQ(errors, "Window 6 can not lie inside itself.\n");
        }
        EXPECT_EQ(ids(), (Ids{1, 2, 3, 4, 5}));
    });
}

TEST_F(Reader, ARefusedCreationLeavesNothing) {
    // Unlike a load, a creation is all or nothing: in the first case the good windows 5 and 6 go
    // with the faulty 7. In the second, the sound that window 1 has must stay there, although the
    // refused window asked for it.
    static constexpr const char* cases[][2] = {
        {"'type': 'rect', 'children': {'6': {'type': 'rect'}, '7': {'type': 'labl'}}",
         "Invalid object type 'labl'. (window 7)\n"},
        {"'type': 'video', 'width': 64, 'height': 36, 'src': 99, 'audio': 1",
         "No picture in window 5: invalid.\n"},
        {"'type': 'rect', 'children': {'5': {'type': 'rect'}}", "Duplicate object id(5).\n"},
    };
    run([] {
        load_windows("'1': {'type': 'video', 'width': 64, 'height': 36, 'src': 1, 'audio': 1}");
        const std::string before = layout_text();
        for (const auto& [members, message] : cases) {
            EXPECT_EQ(create(5, std::string("{") + members + "}"), -7);
            EXPECT_STREQ(errors, message);
            EXPECT_EQ(ids(), Ids{1}) << message;
            EXPECT_EQ(layout_text(), before);
        }
    });
}

TEST_F(Reader, TheLongestChainOfParentsIsDrawnAndWrittenOut) {
    run([] {
        // Made one by one, as a single document may not nest so deep. Window 1 names parent 0 and
        // lies at the top, each later one lies in the one before, and deleting window 1 must take
        // all 320 along.
        for (u32 id = 1; id <= 256 + 64; ++id) {
            const std::string type = id <= 256 ? "rect" : "video", size = std::to_string(400 - id);
            ASSERT_EQ(create(id, "{'type': '" + type + "', 'width': 99, 'height': " + size +
                                     ", 'parent': " + std::to_string(id - 1) + "}"),
                      0);
        }
        setRenderPaused(false);
        wait_until_shown();
        EXPECT_NE(layout_text().find("\"320\""), std::string::npos);
        EXPECT_EQ(LayoutMgr::deleteObject(0, 1), 0);
        EXPECT_EQ(ids(), Ids{});
    });
}

TEST_F(Reader, ReplacesAWindowAndTheChildrenThatItNames) {
    run([] {
        load_windows(
            R"('1': {'type': 'video', 'name': 'old', 'width': 320, 'height': 180, 'src': 1, 'highlight': 1,
            'theme': {'radius': 9}, 'children': {'2': {'type': 'rect', 'children': {)" +
            box("5") + "}}, " + list(3, 2, box) + "}}");
        // Children that the update does not name go, so 3 and 4 are lost. Window 2 is named
        // without children and keeps its 5. The type comes after the children here, as the order
        // of keys is free.
        EXPECT_EQ(
            update(1, R"({'children': {'2': {'type': 'rect', 'x': 700}, '6': {'type': 'rect', 'y': 600}},
                               'type': 'video', 'x': 40, 'y': 30, 'width': 640, 'height': 360, 'src': 2})"),
            0);
        EXPECT_EQ(ids(), (Ids{1, 2, 5, 6}));
        // The new place of the parent is used for the children: 40 + 700 and 30 + 0.
        EXPECT_EQ(rect_of(2), (Rect{740, 30, 0, 0}));
        EXPECT_EQ(rect_of(6), (Rect{40, 630, 0, 0}));
        // Keys that the update leaves out go back to their defaults and do not keep their old
        // values.
        EXPECT_EQ(ask("window(1) | [.name, .highlight, .theme]"), "['',null,null]");
        EXPECT_TRUE(shows_input(shown(), {40, 30, 640, 360}, 1));

        // 64 children are the most a window takes, so the second round works only if the first 64
        // make way.
        for (const u32 first : {100, 200})
            EXPECT_EQ(update(2, "{'type': 'rect', 'children': {" + list(first, 64, box) + "}}"), 0);
        EXPECT_EQ(ask("window(2).children | keys | [first, last]"), "['200','263']");
        // A window that does not exist is reported before the text is parsed, else the open brace
        // would give -8.
        EXPECT_EQ(update(9, "{"), -7);
        EXPECT_EQ(update(1, "{}", 4), -2);
    });
}

TEST_F(Reader, AReplacementFindsOnlyItsOwnChildren) {
    const std::string label = "{'type': 'label', 'props': {'text': 'moved'}}";
    // Windows 1 to 4 form the tree: 2 with its child 3, and 4 beside it, while 7 lies outside. A
    // named window is moved from anywhere inside window 1, but 7 is not its own and counts as a
    // duplicate. Only direct children of window 1 go when not named, so 3 stays in a named window
    // 2 even if that lists just 4. That is why 3 is a duplicate after box 2.
    const struct {
        std::string children, message, tree;  // the ids in window 1, and in its window 2
    } cases[] = {
        {"'3': " + label, "", "[['3'],[]]"},
        {"'2': {'type': 'rect', 'children': {'4': " + label + "}}", "", "[['2'],['3','4']]"},
        {box("2") + ", '3': " + label, "Duplicate object id(3).\n", "[['2'],['3']]"},
        {"'5': {'type': 'rect', 'children': {'7': " + label + "}}", "Duplicate object id(7).\n",
         "[['5'],[]]"},
        {"'6': " + label + ", '6': " + label, "Duplicate object id(6).\n", "[['6'],[]]"},
    };
    run([&] {
        for (const auto& c : cases) {
            load_windows("'1': {'type': 'rect', 'children': {'2': {'type': 'rect', 'children': {'3': " +
                         label + "}}, '4': " + label + "}}, '7': " + label);
            EXPECT_EQ(update(1, "{'type': 'rect', 'children': {" + c.children + "}}"),
                      c.message.empty() ? 0 : -9);
            EXPECT_EQ(errors, c.message);
            EXPECT_EQ(ask("window(1).children | [., .['2'].children // {}] | map(keys)"), c.tree)
                << c.children;
        }
    });
}

TEST_F(Reader, AReplacementMayUseAllThatItGivesUp) {
    const auto image = [](std::string id) { return "'" + id + "': {'type': 'image'}"; };
    const auto video = [](std::string id, std::string src, std::string width = "32") {
        return "'" + id + "': {'type': 'video', 'height': 18, 'width': " + width + ", 'src': " + src + "}";
    };
    // Windows 101 to 134 show sources 1 to 34 at a width of 64, which differs from the other
    // videos, so they share no picture with them.
    const auto others = [&](std::string id) { return video(id, std::to_string(std::stoi(id) - 100), "64"); };
    // Those 34 and windows 2 and 3 use all 36 pictures. In the first three cases window 3 gives
    // its one up, by being left out or by taking src 0, and the freed one serves window 1 or 4,
    // even if 4 is named before 3. In the last case both children keep theirs, and a 37th is
    // refused.
    const struct {
        std::string src, children, message;  // of window 1, and what it answers
    } cases[] = {
        {"1", video("2", "35"), ""},
        {"1", video("2", "35") + ", " + video("3", "0"), ""},
        {"0", video("4", "1") + ", " + video("2", "35") + ", " + video("3", "0"), ""},
        {"1", video("2", "35") + ", " + video("3", "36"),
         "No picture in window 1: unique window limit reached.\n"},
    };
    run([&] {
        // Four images are all there can be, so the update fails unless the old four are released
        // before the new ones are made.
        load_windows("'1': {'type': 'rect', 'children': {" + list(2, 4, image) + "}}");
        EXPECT_EQ(update(1, "{'type': 'rect', 'children': {" + list(6, 4, image) + "}}"), 0) << errors;
        EXPECT_EQ(ids(), (Ids{1, 6, 7, 8, 9}));

        const std::string own = "'type': 'video', 'width': 320, 'height': 180, 'src': ";
        for (const auto& c : cases) {
            load_windows(list(101, 34, others) + ", '1': {" + own + "0, 'children': {" + video("4", "0") +
                         ", " + video("2", "35") + ", " + video("3", "36") + "}}");
            update(1, "{" + own + c.src + ", 'children': {" + c.children + "}}");
            EXPECT_EQ(errors, c.message) << c.children;
            EXPECT_EQ(in_use()[0], 36u) << c.children;
        }
    });
}

TEST_F(Reader, AWindowThatComesIntoViewWithoutAPictureGetsItLater) {
    const auto video = [](std::string id, std::string place = "'width': 32, 'height': 18") {
        return "'" + id + "': {'type': 'video', 'src': " + id + ", " + place + "}";
    };
    // Window 80 is 640 wide, and the video in it starts at 320. A panel 320 wide hides the video
    // completely, one of 640 uncovers it.
    const auto panel = [](std::string width, std::string children) {
        return "{'type': 'rect', 'height': 180, 'width': " + width +
               ", 'children': {'80': {'type': 'rect', 'height': 180, 'width': 640, 'children': {" + children +
               "}}}}";
    };
    const auto used_after = [](u32 ms) {
        sleep_ms(ms);
        pass();
        return in_use()[0];
    };
    run([&] {
        const std::string inner = video("1", "'x': 320, 'width': 320, 'height': 180");
        // Windows 2 to 36 and 70 use all 36 pictures, and the load still succeeds because the
        // hidden video in panel 90 needs none.
        load_windows(
            list(2, 35, [&](auto id) { return video(id); }) +
            ", '70': {'type': 'video', 'width': 64, 'height': 36, 'src': 1}, '90': " + panel("320", inner));
        // The second round does not name the video, which stays as a grandchild and must be found
        // to need a picture all the same. A refusal leaves its src at 1, so that it can be served
        // later.
        for (const std::string& named : {inner, std::string()}) {
            EXPECT_EQ(update(90, panel("320", named)), 0);
            EXPECT_EQ(update(90, panel("640", named)), -9);
            EXPECT_STREQ(errors, "No picture in window 1: unique window limit reached.\n");
            EXPECT_EQ(ask("window(1).src"), "1");
        }

        LayoutMgr::deleteObject(0, 70);
        EXPECT_EQ(used_after(500), 35u) << "it may be made anew";
        // Made again within the wait, window 70 gets its picture back before window 1 is served.
        // Once it is deleted for good, the count is 36 again after 1100 ms, as window 1 has taken
        // the free one.
        EXPECT_EQ(create(70, "{'type': 'video', 'width': 64, 'height': 36, 'src': 1}"), 0);
        EXPECT_EQ(used_after(1100), 36u);
        LayoutMgr::deleteObject(0, 70);
        EXPECT_EQ(used_after(1100), 36u);
    });
}

TEST_F(Reader, ARefusedReplacementChangesNothing) {
    // These members come last in the text, after a name and children that are correct. So the
    // refusal must also undo, or never begin, what was read before it.
    static constexpr const char* cases[][2] = {
        {"'type': 'rect'", "Wrong object type. (window 1: video)\n"},
        {"'type': 'vid'", "Invalid object type 'vid'. (window 1)\n"},
        {"'type': 'video', 'width': 320, 'height': 720", "Max pixels per line exceeded (window 1)\n"},
    };
    run([] {
        load_windows("'1': {'type': 'video', 'width': 320, 'height': 180, 'src': 1, 'children': {" +
                     box("2") + "}}");
        for (u32 id = 10; id < 40; ++id)
            create(id, "{'type': 'video', 'y': 600, 'width': 1280, 'height': 99, 'src': 1}");
        const std::string before = layout_text();
        const Ids ids_before = ids();
        for (const auto& [members, message] : cases) {
            EXPECT_EQ(update(1, "{'name': 'New', 'children': {'2': {'type': 'rect', 'x': 9}, " + box("3") +
                                    "}, " + members + "}"),
                      -9);
            EXPECT_STREQ(errors, message);
            EXPECT_EQ(layout_text(), before);
            EXPECT_EQ(ids(), ids_before);
        }
        // Window 7 would hold another window 7, and of this branch nothing may stay, not even 8.
        EXPECT_EQ(update(2, "{'type': 'rect', 'children': {'7': {'type': 'rect', 'children': {" +
                                list(7, 2, box) + "}}}}"),
                  -9);
        EXPECT_EQ(ids(), ids_before);
    });
}

TEST_F(Reader, ChangesWaitForAWriteOut) {
    // The order matters, as each change builds on the one before: window 3 must exist to be
    // updated, and window 1 to be deleted. Each also alters the list of ids, by which the test
    // sees whether it has happened.
    static const std::function<void()> changes[] = {
        [] { load_windows(list(1, 2, box)); },
        [] { create(3, "{'type': 'rect'}"); },
        [] { update(3, "{'type': 'rect', 'children': {" + box("4") + "}}"); },
        [] { LayoutMgr::deleteObject(0, 1); },
    };
    run([] {
        static kthread_t threads[std::size(changes)];
        for (u32 n = 0; n < std::size(changes); ++n) {
            const Ids before = ids();
            // With the lock held, the change must wait in its own thread: after 20 ms the ids are
            // still the old ones. Once it is released, another 20 ms must be enough for the change
            // to finish.
            LayoutTheme::lockDump();
            // The thread function has no captures, so the index travels in the pointer argument,
            // and the changes are static to be reached from there.
            kthread_create(
                &threads[n], "change", 19,
                [](void* at) {
                    changes[uintptr_t(at)]();
                    return 0u;
                },
                (void*)uintptr_t(n));
            sleep_ms(20);
            EXPECT_EQ(ids(), before) << n;
            LayoutTheme::unlockDump();
            sleep_ms(20);
            EXPECT_NE(ids(), before) << n;
        }
    });
}

}  // namespace mv
