/*
 * Binds layout objects to data drivers and checks how long a binding lives, which window it
 * follows and what it reports on the console and as JSON. Settings travel in a DriverParams
 * through bind, which also validates, so the window a binding names is settled before the next
 * frame; frame then lets the drivers write into their labels. Window and input numbers are small
 * literals, while objects made by bound are numbered from 1000 in order of creation, and some
 * tests delete or expect them by those numbers. The time parser at the end is tested without the
 * fixture.
 */
#include "layout/objects/rect_obj.h"
#include "libmv/protocols/names.h"
#include "tests/layout/drivers/driver_test.h"

namespace mv {
namespace {

// How many objects are bound to the driver now. The result of findDriver is used unchecked, so the
// driver must be one that exists.
u32 bindings(u32 driver) { return DataDriverMgr::findDriver(driver)->getCount(); }

// Drivers whose bindings can name a window and therefore end with it.
constexpr u32 FOLLOWERS[] = {DRIVER_UMD_DATA, DRIVER_LVL_BAR_PLINK, DRIVER_STATUS,        DRIVER_INPUT_NAME,
                             DRIVER_TRIGGER,  DRIVER_SUR_SOUND,     DRIVER_DOLBY_METADATA};

// Settings for a binding that follows the input of window win. With 0 it names no window and goes
// by the one the object lies in.
DriverParams following(u32 win) {
    DriverParams params;
    params.win = win;
    params.dynamic = true;
    return params;
}

TEST_F(DriverTest, TheConsoleListsDriversAndTheirObjects) {
    run([] {
        std::string names;
        for (u32 i = 0; i < DataDriverMgr::getDriverCount(); ++i)
            (names += DataDriverMgr::getDriverName(i)) += " ";
        EXPECT_EQ(
            names,
            "sys_time global_time umd_data level_bar level_bar_plink status input_name ltc_time trigger "
            "sur_sound level_bar_wsr sntp_time dolby_metadata ");

        for (int n = 0; n < 3; ++n) bound<LabelObj>(DRIVER_SYS_TIME);
        // The first of the three labels goes, which leaves two entries in the driver's list: 1002
        // at index 0 and 1001 at index 1.
        LayoutMgr::deleteObject(0, 1000);
        // The list covers the forms a fault is printed in: a video fault with a key shows key and
        // number, 200 has no key and shows the number alone, and TRIGGER_NONE has an empty type
        // name.
        DriverParams params = following(7);
        params.levels[MAJOR] =
            list_of({fault("vid_black"), {TRIGGER_VIDEO, 200}, vgpi(4), {TRIGGER_NONE, 1}});
        bound<RectObj>(DRIVER_TRIGGER, params);
        bound<LabelObj>(DRIVER_INPUT_NAME, params);

        clear_console();
        DataDriverMgr::dumpDriverObjects(0);
        // Index 2 is past the end since the deletion and must print nothing. The next two calls
        // use positions in the name list above, where 8 is trigger and 6 is input_name.
        DataDriverMgr::dumpDriverObject(0, 2);
        DataDriverMgr::dumpDriverObject(8, 0);
        DataDriverMgr::dumpDriverObject(6, 0);
        // Gives the console output time to arrive before it is compared.
        sleep_ms(100);
        EXPECT_EQ(lines(),
                  " Index | Object\n-------|--------\n     0 | 1002\n     1 | 1001\n"
                  "object:         1003\nvideo:          7\nminor fault:    0\nmajor fault:    4\n"
                  "  [video vid_black(3)]\n  [video (200)]\n  [vgpi 4]\n  [ 1]\ncritical fault: 0\n"
                  "object:     1004\nsource:     7\nminor trig: 0 faults\nmajor trig: 4 faults\n"
                  "crit trig:  0 faults\n");
    });
}

TEST_F(DriverTest, AFullPoolLeavesTheObjectWithoutData) {
    run([] {
        // Fills the 256 places of the pool, so the label after them finds none. It must live on
        // unbound and without text.
        for (int n = 0; n < 256; ++n) bound<LabelObj>(DRIVER_SYS_TIME);
        LabelObj* const last = bound<LabelObj>(DRIVER_SYS_TIME);
        frame();
        EXPECT_EQ(last->binding, nullptr);
        EXPECT_EQ(text(last), "");

        // Gives one place back; 1007 is the eighth label made here. The same object can then be
        // bound after all.
        LayoutMgr::deleteObject(0, 1007);
        bind(last, DRIVER_SYS_TIME);
        frame();
        EXPECT_NE(text(last), "");
    });
}

TEST_F(DriverTest, BindingsGoWithTheirWindowOrDisplay) {
    run([] {
        std::vector<LabelObj*> labels;
        // Makes three labels per driver, so labels[i] follows window 2 exactly when i % 3 is 2.
        // They lie in the display's root and not in the windows, so deleting a window takes their
        // bindings but not the labels.
        for (u32 driver : FOLLOWERS)
            for (u32 win : {1, 1, 2}) labels.push_back(bound<LabelObj>(driver, following(win)));
        // Names window 1 as well, but on display 1. It must survive both the deletion of window 1
        // on display 0 and the clearing of display 0.
        LabelObj* const elsewhere =
            bound<LabelObj>(DRIVER_STATUS, following(1), LayoutMgr::getDisplayRoot(1));
        window(1, 0);
        window(2, 1);  // after those that name them
        DataDriverMgr::validateAll();

        LayoutMgr::deleteObject(0, 1);
        for (u32 i = 0; i < labels.size(); ++i) EXPECT_EQ(labels[i]->binding != nullptr, i % 3 == 2) << i;
        // DRIVER_UMD_DATA is the first follower, so labels[0] to labels[2] are its labels. The
        // third is still bound to window 2, and with the first bound again the count is 2.
        bind(labels[0], DRIVER_UMD_DATA, following(2));
        EXPECT_EQ(bindings(DRIVER_UMD_DATA), 2u);

        LayoutMgr::clearDisplay(0);
        for (u32 driver : FOLLOWERS) EXPECT_EQ(bindings(driver), driver == DRIVER_STATUS) << driver;
        EXPECT_NE(elsewhere->binding, nullptr);
    });
}

TEST_F(DriverTest, ABindingFollowsTheWindowThatItNamesOrLiesIn) {
    run([] {
        input_name_set(0, "around");
        input_name_set(1, "named");
        // The label lies in a plain panel inside window 1, so finding its window takes more than a
        // look at the direct parent.
        RectObj* const panel = add<RectObj>(3, {0, 0, 300, 150}, window(1, 0));
        window(2, 1, {320, 0, 320, 180});
        LabelObj* const label = bound<LabelObj>(DRIVER_INPUT_NAME, {}, panel);
        // Window 0 means the surrounding one and 2 the named one. 99 does not exist and falls back
        // to the surrounding window. 3 exists but is the panel, not a window, so the label keeps
        // its own text.
        for (const auto& [win, name] :
             {std::pair{0, "around"}, {2, "named"}, {99, "around"}, {3, "nothing"}}) {
            label->setTextUtf8("nothing");
            bind(label, DRIVER_INPUT_NAME, following(win));
            EXPECT_EQ(text(label), name) << win;  // at once: the pass that draws it may have begun
        }

        bind(label, DRIVER_INPUT_NAME, following(99));
        // An object that is not a window takes the id 99, which ends the fallback: the label's own
        // text returns. Once that object is deleted, the next frame falls back to window 1 again.
        add<RectObj>(99, {});
        DataDriverMgr::validateAll();
        EXPECT_EQ(text(label), "nothing");
        LayoutMgr::deleteObject(0, 99);
        frame();
        EXPECT_EQ(text(label), "around");
        // The label was bound many times, but a new binding replaces the old one.
        EXPECT_EQ(bindings(DRIVER_INPUT_NAME), 1u);
    });
}

TEST_F(DriverTest, AWindowThatGivesUpItsDriverLeavesItsLabelsBound) {
    run([] {
        VideoDisplay* const video = window(1, 0);
        bind(video, DRIVER_TRIGGER);
        LabelObj* const label = bound<LabelObj>(DRIVER_TRIGGER, {}, video);
        // Window and label hold separate bindings of the same driver, so unbinding the window must
        // not reach its child.
        bind(video, NO_DRIVER);
        EXPECT_EQ(video->binding, nullptr);
        EXPECT_NE(label->binding, nullptr);

        // Changing the driver moves the binding, so the old driver's count drops to 0, which also
        // shows that the window's binding is gone.
        bind(label, DRIVER_STATUS);
        EXPECT_EQ(bindings(DRIVER_TRIGGER), 0u);
        EXPECT_EQ(label->binding->getTypeId(), DRIVER_STATUS);
    });
}

// The sanitizers judge this one.
TEST_F(DriverTest, EveryDriverBearsEveryObjectAndWildNumbers) {
    run([] {
        VideoDisplay* const video = window(1, 0);
        // The window has id 1; the objects get ids from 2 on.
        u32 id = 1;
        // The values run from 0 over small numbers to the largest u32. Channels hold just the low
        // 16 bits, so ~0u becomes 65535 there, and 0 gives an empty channel list.
        for (u32 wild : {0u, 2u, 16u, 300u, ~0u}) {
            DriverParams params = with_channels(std::vector<u16>(wild ? 16 : 0, u16(wild)), following(1));
            params.index = params.timer = params.protId = params.tallyIndex = params.fields = wild;
            params.dataSrc = params.ssMode = params.statusMode = params.timeMode = params.nameMode = wild;
            // One fault of each type, TRIGGER_NONE included, hence the count of TRIGGER_NONE + 1.
            for (u32 type = 0; type <= TRIGGER_NONE; ++type)
                params.levels[MINOR].entries[type] = {type, wild};
            params.levels[MINOR].count = TRIGGER_NONE + 1;
            for (u32 type = OBJECT_VIDEO; type <= OBJECT_GPO; ++type) {
                GraphicsNode* const object = LayoutMgr::createObject(type, ++id, 0, nullptr);
                object->setRect({0, 0, 120, 90});
                video->addRelChild(object);
                for (u32 driver = 0; driver < NUM_DRIVERS; ++driver) {
                    // The binding is dereferenced below, so each driver has to accept each kind of
                    // object, even one it has no use for. The written JSON is dropped; it is
                    // enough that writing it works.
                    bind(object, driver, params);
                    pass();
                    written([&](JsonWriter& writer) { object->binding->getProps()->writeJson(writer); });
                    for (u32 index = 0; index < NUM_DRIVERS; ++index)
                        DataDriverMgr::dumpDriverObject(index, 0);
                }
                EXPECT_EQ(LayoutMgr::deleteObject(0, id), 0);
            }
        }
        // Deleting the objects must have given back their bindings.
        for (u32 driver = 0; driver < NUM_DRIVERS; ++driver) EXPECT_EQ(bindings(driver), 0u) << driver;
    });
}

TEST_F(DriverTest, EachDriverWritesItsOwnSettings) {
    run([] {
        DriverParams p = with_channels({3, 9}, following(7));
        p.index = 1;
        p.timer = 2;
        p.protId = 12;
        p.protIdIdx = 1;
        p.segGiven = true;
        p.tallyIndex = 4;
        p.timeMode = TIME_12_HOUR;
        p.timeOffset = {5, 30, 0};
        p.ahead = true;
        p.startTime = {0, 1, 0};
        p.stopTime = {0, 0, 5};
        p.stopTrig = list_of({vgpi(9)});
        p.nameMode = NAME_DESTINATION;
        p.namesetId[0] = 'x';
        p.statusMode = statusModeFromName("tsid");
        p.dataSrc = DATA_SRC_DOLBY2;
        p.ssMode = ssModeFromName("L+R");
        // The fields are a bit mask, so the order of the names in the JSON does not depend on the
        // order they are combined in here.
        p.fields = 1 << dolbyFieldFromName("dial_norm") | 1 << dolbyFieldFromName("program");
        p.hasLabels = true;
        p.labels[0] = {2, {'L', 0xE9}};
        p.levels[MAJOR] =
            list_of({{TRIGGER_AUDIO, 4}, fault("vid_loss"), {TRIGGER_VIDEO, 200}, {TRIGGER_AUDIO, 0}});
        // timer copies p as it stands and then changes the mode, which makes sntp_time write
        // start, stop and triggers in place of the offset. bare keeps the defaults and has unknown
        // names for two modes, which are written as ''.
        DriverParams timer = p, bare;
        timer.timeMode = TIME_COUNT_DOWN;
        bare.statusMode = statusModeFromName("?");
        bare.ssMode = ssModeFromName("?");

        // A list without faults is written as 'and', while list_of makes 'or' lists unless told
        // otherwise.
        const std::string none = "{'trig_mode':'and','faults':[]}", channels = "'channels':[3,9]";
        const std::string lists = "'minor':" + none +
                                  ",'major':{'trig_mode':'or','faults':[{'type':'audio','index':4},"
                                  "{'type':'video','index':'vid_loss'},{'type':'video','index':200},"
                                  "{'type':'audio','index':0}]},'critical':" +
                                  none;
        const std::string no_lists = "'minor':" + none + ",'major':" + none + ",'critical':" + none;
        // Numbers counted from 0 inside are written from 1: timer 2 gives gbl_timer_index 3, and
        // protIdIdx 1 gives prot_id_idx 2. Members such as win are left out when unset.
        // lvl_bar_plink takes just the two audio faults of the major list and writes them by name.
        const struct {
            const char* type;
            // A reference, so p, timer and bare must outlive the table and stay unchanged while it
            // is used.
            const DriverParams& params;
            std::string members;
        } cases[] = {
            {"sys_time", p, ""},
            {"global_time", p, ",'gbl_timer_index':3"},
            {"ltc_time", p, ",'ltc':1,'index':1"},
            {"sntp_time", p, ",'time_mode':'12hour','time_offset':'05:30:00','ahead':true"},
            {"sntp_time", timer,
             ",'time_mode':'count_down','start_time':'00:01:00','stop_time':'00:00:05','start_trig':" + none +
                 ",'stop_trig':{'trig_mode':'or','faults':[{'type':'vgpi','index':9}]},'reset_trig':" + none +
                 ",'auto_reset':false"},
            {"umd_data", p,
             ",'win':7,'dynamic':true,'prot_id':12,'prot_id_idx':2,'seg_id':1,'tally_index':4," + lists},
            {"umd_data", bare, ",'dynamic':false,'prot_id':0,'prot_id_idx':1,'tally_index':0," + no_lists},
            {"input_name", p, ",'win':7,'name_mode':'destination','nameset_id':'x'," + lists},
            {"input_name", bare, ",'name_mode':'input'," + no_lists},
            {"trigger", p, ",'win':7," + lists},
            {"status", p, ",'win':7,'status_mode':'tsid'"},
            {"status", bare, ",'status_mode':''"},
            {"lvl_bar_demo", p, "," + channels},
            {"lvl_bar_plink", p,
             ",'win':7,'major':{'trig_mode':'or','faults':[{'type':'audio','index':'audioloss'},"
             "{'type':'audio','index':'mono'}]}," +
                 channels + ",'labels':['Lé','']"},
            {"lvl_bar_plink", bare, ",'channels':[]"},
            {"lvl_bar_wsr", p, ",'index':1," + channels + ",'labels':['Lé','']"},
            {"sur_sound", p, ",'win':7,'data_src':'dolby2','ss_mode':'L+R'," + channels},
            {"sur_sound", bare, ",'data_src':'channels','ss_mode':'','channels':[]"},
            {"dolby_metadata", p, ",'win':7,'dolby_fields':['program','dial_norm']"},
            {"dolby_metadata", bare, ""},
        };
        RectObj* const object = add<RectObj>(1, {});
        for (const auto& [type, params, members] : cases) {
            bind(object, valueOfName(DRIVER_TYPE_NAMES, type), params);
            const DataProps* const snapshot = object->binding->getProps();
            // Binds the object again with default settings before the snapshot is written. The
            // JSON must still show the old ones, so getProps has to return something that a later
            // binding does not alter.
            bind(object, object->binding->getTypeId(), {});
            std::string json = written([&](JsonWriter& writer) { snapshot->writeJson(writer); });
            std::ranges::replace(json, '"', '\'');
            EXPECT_EQ(json, "{'type':'" + std::string(type) + "'" + members + "}");
        }
    });
}

TEST(DriverTime, IsReadInOneFormOnly) {
    TimeHms time;
    EXPECT_EQ(DataDriverMgr::parseTime(&time, "99:59:01"), 1);
    // Each part needs exactly two digits with colons between them. A failed call returns 0 and
    // leaves the time as it was, which the last check shows with the value read first.
    for (const char* text : {"", "0:00:00", "00-00-00", "00:00:0a", "00:00:0", "00:00:000"})
        EXPECT_EQ(DataDriverMgr::parseTime(&time, text), 0) << text;
    EXPECT_EQ(time, (TimeHms{99, 59, 1}));
}

}  // namespace
}  // namespace mv
