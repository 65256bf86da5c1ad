// The language: every key reaches its object and comes back, and odd values and places do no harm.
#include <random>

#include "layout/drivers/data_driver.h"
#include "tests/layout/documents/document_test.h"
#include "tests/layout/video_in_use.h"
#include "tests/support/random_texts.h"

namespace mv {

using Keys = DocumentTest;

// The sample document, or what a jq filter makes of it, in compact form and without a line feed at
// its end. with_extreme_numbers relies on there being no space between a key's colon and its
// number.
static std::string everything(const std::string& filter = ".") {
    return host("jq -cj '" + filter + "' " + source_path("tests/layout/documents/everything.json"));
}

TEST_F(Keys, AllAreWrittenOutAsTheyWereRead) {
    run([] {
        EXPECT_EQ(load(everything()), 0) << errors;
        pass();
        const std::string first = layout_text();
        // Reads both documents as a pair and lists the paths of plain values in the input that
        // came back different or not at all. Keys that only the output has, such as written
        // defaults, are not reported: {"x":1} against {"x":1,"y":0} gives [].
        const char* const changed =
            "jq -cjs '. as [$in, $out] | $in | [paths(type | . != \"object\" and . != \"array\")"
            " | select(. as $p | ($in | getpath($p)) != ($out | getpath($p)))]'";
        EXPECT_EQ(host(changed, everything() + first), "[]");

        // What was written out must be a fixed point: read again, it gives the same text byte for
        // byte.
        EXPECT_EQ(load(first), 0);
        EXPECT_EQ(layout_text(), first);

        // The same windows are now built with nothing but type and children, and get their other
        // keys through update and background. The text must equal the first one, so a key that
        // only load understands would show here.
        load("{'windows': " +
             everything(".windows | def bare: map_values({type, children: (.children // {} | bare)}); bare") +
             "}");
        for (u32 id = 1; id <= 6; ++id)
            EXPECT_EQ(update(id, everything(".windows[\"" + std::to_string(id) + "\"]")), 0);
        background(everything(".background"));
        EXPECT_EQ(layout_text(), first);
    });
}

TEST_F(Keys, OddValuesAndPlaces) {
    // Each row has the members of window 1, a jq question and its answer, with ' for " as ask
    // returns it. The load must still give 0: odd values are no errors but are limited, replaced
    // or left out. Of two equal keys the later counts, and its 65539 comes back as 3, which is
    // 65539 - 65536. Texts are cut at whole characters: 29 digits and one € make 32 bytes, so the
    // second € goes.
    static constexpr const char* cases[][3] = {
        {"'type': 'video', 'width': 64, 'height': 36, 'tavinput': 3, 'highlight': 'true', 'x': '7', 'y': "
         "true",
         "[.src, .highlight, .x, .y]", "[3,null,0,1]"},
        {"'type': 'video', 'src': -5, 'props': {'crop': [1]}, 'aspect_ratio': [4, 3, 2]",
         "[.src, .props.crop, .aspect_ratio]", "[0,[1,0,10000,10000],[4,3]]"},
        {"'type': 'rect', 'X': 1, 'props': {'x': 2, 'aspect_ratio': [4, 3]}, 'more': {'x': 3, 'theme': {}}, "
         "'theme': [{'radius': 1}], 'data': {'minor': {'type': 'none'}}",
         "[.x, .aspect_ratio, .theme, .data]", "[0,null,null,null]"},
        {"'type': 'rect', 'theme': {'minor': {'bg_colour': 'FF0000FF', 'text_colour': '80', 'radius': "
         "99999}}",
         ".theme", "{'minor':{'bg_colour':'FF000080','radius':32767}}"},
        {"'type': 'label', 'class': 'x', 'props': {'horz_align': 'x', 'vert_align': 'x', 'scroll_mode': 'x'}",
         "[.class, .props]",
         "['label',{'font_size':0,'horz_align':'center','vert_align':'middle','orientation':'horz'}]"},
        {"'type': 'label', 'name': '123456789012345678901234567890€', 'props': {'text': "
         "'12345678901234567890123456789€€'}",
         "[.name, .props.text]", "['123456789012345678901234567890','12345678901234567890123456789€']"},
        {"'type': 'label', 'data': {'type': 'umd_data', 'seg_id': 7, 'prot_id_idx': 0}",
         ".data | [.seg_id, .prot_id_idx]", "[3,1]"},
        {"'type': 'label', 'data': {'type': 'sntp_time', 'time_offset': '1:00:00'}", ".data.time_offset",
         "00:00:00"},
        {"'type': 'label', 'data': {'type': 'status', 'status_mode': 'x'}", ".data.status_mode", ""},
        {"'type': 'rect', 'data': {'type': 'trigger', 'minor': {'trig_mode': 'AND', 'faults': [{'index': 3}, "
         "{'index': 'x'}]}}",
         ".data.minor | [.trig_mode, .faults[].index]", "['or','vid_black','vid_loss']"},
        {"'type': 'lvl_bar', 'data': {'type': 'lvl_bar_wsr', 'channels': [1, 2], 'channels': [65539], "
         "'labels': ['äöüäöüäöü']}",
         ".data | [.channels, .labels]", "[[3],['äöüäöüäö']]"},
        {"'type': 'table', 'data': {'type': 'dolby_metadata', 'dolby_fields': ['dial_norm', 'x', 'program']}",
         ".data.dolby_fields", "['program','dial_norm']"},
        {"'type': 'gpo', 'props': {'gpo': 2, 'vgpo': 3}", ".props", "{'vgpo':3}"},
    };
    run([] {
        for (const auto& [members, question, answer] : cases) {
            EXPECT_EQ(load_windows("'1': {" + std::string(members) + "}"), 0) << members;
            EXPECT_EQ(ask("window(1) | " + std::string(question)), answer) << members;
        }
    });
}

// An update without a text keeps the old one, but one without data removes the driver.
TEST_F(Keys, AReplacementKeepsALabelsTextAndChangesItsDriver) {
    run([] {
        create(1, "{'type': 'label', 'props': {'text': 'stays'}, 'data': {'type': 'status'}}");
        update(1, "{'type': 'label', 'data': {'type': 'ltc_time'}}");
        EXPECT_EQ(ask("window(1) | [.props.text, .data.type]"), "['stays','ltc_time']");
        update(1, "{'type': 'label'}");
        EXPECT_EQ(ask("window(1).data"), "null");
    });
}

// ---- Random texts

// Few changes of characters leave a text correct, so the samples themselves get odd values.
static std::string with_extreme_numbers(std::string text, u32 seed) {
    static constexpr const char* EXTREMES[] = {"0",     "1",          "-1",        "3",     "17",
                                               "61",    "256",        "10001",     "32767", "-32768",
                                               "65536", "2147483647", "2147483648"};
    std::minstd_rand random(seed);
    // Starts at 2 because the test for a value looks two characters back.
    for (size_t at = 2; at < text.size(); ++at) {
        const size_t digits = std::strspn(&text[at], "0123456789");
        // Only digits right after [ or , or a key's colon count as a value, so window ids, which
        // are keys in quotes, stay as they are. After a replacement the scan goes on inside the
        // new number, whose other digits follow a digit or a minus and are not replaced again.
        const bool value = std::strchr("[,", text[at - 1]) || text.compare(at - 2, 2, "\":") == 0;
        if (digits && value && random() % 8 == 0)
            text.replace(at, digits, EXTREMES[random() % std::size(EXTREMES)]);
    }
    return text;
}

class RandomTexts : public DocumentTest {
  public:
    static constexpr unsigned SLOWNESS = 5;  // each text is drawn

    // Shows that nothing leaked: after an empty layout no driver is in use, and every object type
    // can be filled to its capacity. It leaves the pools full, so it has to be the last step of a
    // test.
    static void expect_all_free() {
        EXPECT_EQ(load("{}"), 0);
        EXPECT_EQ(in_use(), NOTHING);
        for (u32 type = 0; type < NUM_DRIVERS; ++type)
            EXPECT_EQ(DataDriverMgr::findDriver(type)->getCount(), 0u) << type;
        // The id runs on across the types, as a repeated one would be refused as a duplicate and
        // look like a leak.
        for (u32 type = OBJECT_VIDEO, id = 1; type <= OBJECT_GPO; ++type)
            for (u32 n = 0; n < LayoutMgr::typeCapacity(type); ++n, ++id)
                ASSERT_TRUE(LayoutMgr::createObject(type, id, n % MAX_DISPLAYS, nullptr)) << type << " " << n;
    }
};

TEST_F(RandomTexts, Layouts) {
    run([] {
        std::vector<std::string> samples;
        // A whole layout, a window and a window with a parent, 500 variants of each. The number of
        // samples so far is the seed, so a run can be repeated with the same texts.
        for (const char* part : {".", ".windows[\"1\"]", ".windows[\"3\"] + {parent: 1}"}) {
            const std::string text = everything(part);
            for (u32 n = 0; n < 500; ++n) samples.push_back(with_extreme_numbers(text, samples.size()));
        }
        u32 n = 0;
        read_random_texts(
            samples,
            [&](const char* text, unsigned length) {
                // Goes round 2, 3, 1, so creations soon meet ids that exist and turn into updates.
                // Whole layouts in between take n % 3 as their scale mode.
                const u32 id = 1 + ++n % 3;
                if (std::string_view(text, length).find("windows") != std::string_view::npos)
                    LayoutMgr::setLayout(0, text, length, n % 3, errors, sizeof errors);
                else if (LayoutMgr::createWindow(0, id, text, length, errors, sizeof errors) ==
                         LAYOUT_DUPLICATE_ID)
                    LayoutMgr::updateWindow(0, id, text, length, errors, sizeof errors);
                pass();
                clear_console();
            },
            SLOWNESS);
        expect_all_free();
    });
}

TEST_F(RandomTexts, Themes) {
    run([] {
        // The windows get no themes of their own, which leaves their looks to the theme that is
        // set below.
        load(everything("del(.. | .theme?)"));
        // Merges all themes of the sample into one object, in which the last of equal keys wins.
        // Each section below gets the whole of it, and so also keys that are not meant for it.
        const std::string every_key = everything("[.. | .theme? // empty] | add");
        std::vector samples = {written(LayoutTheme::writeDefault)};
        for (const std::string section :
             {"video", "rect", "fault", "analog_clock", "lvl_bar", "sur_sound", "table"})
            samples.push_back("{\"" + section + "\":" + every_key + "}");
        read_random_texts(
            samples,
            [](const char* text, unsigned length) {
                LayoutTheme::setFromJson(0, length, text, sizeof errors, errors);
                pass();
                clear_console();
            },
            SLOWNESS);
        expect_all_free();
    });
}

}  // namespace mv
