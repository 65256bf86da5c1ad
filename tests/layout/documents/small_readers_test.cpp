// The readers of GPO triggers, of the wall's settings and of name sets.
#include "json/json_parser.h"
#include "layout/documents/nameset_parser.h"
#include "libmv/protocols/gpo_mgr.h"
#include "libvisout/wall/display_settings.h"
#include "tests/layout/documents/document_test.h"

namespace mv {

using SmallReaders = DocumentTest;

// Passes the text through json() first, which lets the documents below be written with single
// quotes.
struct JsonStream : TextStream {
    explicit JsonStream(const std::string& text) : TextStream(json(text)) {}
};

// "mode: group/index ..."
static std::string trigger_of(u32 gpo) {
    const GPOEntry* const entry = GPOMgr::getEntry(gpo);
    std::string text = entry->mode == GPO_MODE_AND ? "and:" : "or:";
    // Goes by faultCount, so places of the array behind the count do not show. An entry without
    // faults gives just its mode, as in "and:".
    for (const auto& fault : std::span(entry->faults, entry->faultCount))
        text += " " + std::to_string(fault.group) + "/" + std::to_string(fault.index);
    return text;
}

TEST_F(SmallReaders, GpoTriggersGoIntoTheTable) {
    run([] {
        JsonStream text(R"({'latching_mode': 'true', 'exclusive_mode': 1, 'triggers': [
            {'faults': [{'trig_index': 1}, {'trig_index': 2}, {'trig_grp': 'vgpi', 'trig_index': 47}],
             'gpo': 47, 'trig_mode': 'or', 'latching_mode': false},
            {'gpo': 2, 'gpo': 0, 'trig_mode': 'AND', 'faults': [{'trig_grp': 'gpi', 'trig_grp': 'tally', 'trig_index': 48}]},
            {'gpo': 48, 'trig_mode': 'and', 'faults': [{'trig_grp': 'gpi', 'trig_index': 5}]}]})");
        // Set beforehand, so that the false expected below must come from the load: the number 1
        // does not count as true here, while the string 'true' does. The latching_mode inside the
        // first trigger leaves the global one alone.
        GPOMgr::exclusiveMode = true;
        EXPECT_EQ(GPOMgr::loadConfig(&text, sizeof errors, errors), 0);
        EXPECT_EQ(std::pair(GPOMgr::latchingMode, GPOMgr::exclusiveMode), std::pair(true, false));
        EXPECT_EQ(trigger_of(47), "or: 2/1 6/2 1/47");
        // GPO 2 keeps its trigger although a second 'gpo' follows in the same object. Its bad
        // mode, group and index come out as or, 2 and 0. The trigger for GPO 48, which is out of
        // range, ends up in entry 0.
        EXPECT_EQ(trigger_of(2), "or: 2/0");
        EXPECT_EQ(trigger_of(0), "and: 2/5");
        EXPECT_STREQ(errors, "Invalid GPO index (48) referenced \n");
        for (const char* message :
             {"Invalid trigger mode (AND)\n", "Invalid GPI type (tally) referenced \n",
              "Invalid GPI index (48) referenced \n", "Set mode to OR \nadd gpo reference \n"})
            EXPECT_NE(lines().find(message), std::string::npos) << message;

        // The text ends before its brackets close. The call fails, but what was read until then
        // stays in the table: index 99 became 0, and the empty fault is not counted. It must also
        // do without an error buffer.
        JsonStream broken(
            "{'triggers': [{'gpo': 3, 'faults': [{'trig_index': 99}]}, {'gpo': 4, 'faults': [{}]");
        EXPECT_EQ(GPOMgr::loadConfig(&broken, 0, nullptr), -1);
        EXPECT_EQ(trigger_of(3) + " " + trigger_of(4), "and: 2/0 and:");
    });
}

TEST_F(SmallReaders, StoredDisplaySettingsComeBack) {
    run([] {
        DisplayWallSys& wall = DisplayWallSys::instance();
        const auto settings = [&] {
            sleep_ms(1000);
            return std::tuple(wall.getResolution(0), wall.getResolution(1), wall.getRefreshRate());
        };
        const auto stored = settings();
        EXPECT_EQ(wall.writeJson(), 1);

        // The resolution_id keys stand outside the displays and in a nested object, and there is a
        // fifth display; none of this may leave the wall dirty.
        JsonStream nothing_new(
            "{'resolution_id': 16, 'displays': [{'refresh_rate': 2400, 'more': {'resolution_id': 16}}, {}, "
            "{}, {}, {'refresh_rate': 2500}]}");
        read_display_settings(&nothing_new);
        wall.readJson();
        EXPECT_FALSE(wall.isDirty());

        JsonStream broken_off("{'displays': [{}, {'resolution_id': 16, 'refresh_rate': 2500,");
        read_display_settings(&broken_off);
        // Display 0 had an empty object and keeps its resolution. The values of the second display
        // count although the text breaks off inside it, until readJson brings back what writeJson
        // stored.
        EXPECT_EQ(settings(), std::tuple(std::get<0>(stored), RASTER_1080P, 7u));
        wall.readJson();
        EXPECT_EQ(settings(), stored);
    });
}

TEST_F(SmallReaders, NamesGoToTheirOwnSetAndSource) {
    run([] {
        const std::string text = json(R"({'namesets': [
            {'index': 7, 'name': 'Studio', 'names': [{'name': '1234567890123456789012345678901ü', 'src': 35}, {'name': 'lost'}, {'src': 0}]},
            {'name': 'lost', 'names': [{'src': 1, 'name': 'lost'}]})");
        NamesetParser handler;
        JsonStringInput input(text.data(), text.size());
        JsonParser(&input, &handler).parse();
        EXPECT_TRUE(lines().ends_with("JSON source name parsing error.\n"));
        names_snapshot();
        char name[NAME_LENGTH];
        nameset_get_name(7, name);
        EXPECT_STREQ(name, "Studio");
        // The first name is 31 ASCII characters and a two-byte ü, and is cut before the ü, not
        // within it. Source 0 came without a name and is empty; source 1 was named only in a set
        // without an index, so it shows its default.
        for (const auto& [source, expected] :
             {std::pair(35, "1234567890123456789012345678901"), {0, ""}, {1, "Source 2"}}) {
            nameset_get_source_name(7, source, name);
            EXPECT_STREQ(name, expected);
        }
    });
}

}  // namespace mv
