// Whatever is typed, and whatever the card lacks, it goes on running.
#include <set>

#include "board/fpga/inputs/input_signal.h"
#include "sw/menus/engineering/actions.h"
#include "tests/sw/menus/engineering/engineering_test.h"

namespace mv {
namespace {

// The ways through all prompts, with answers that are taken. None writes to an output: its register 0, which
// an odd answer finds, times the frames.
constexpr const char* WAYS[] = {
    "1//",          "2/0/0/100/1/",  "2/0/2/60/0/1/", "2/0/3/60/0/0/", "2/2/100/0/1/", "3/0/0/9/",
    "3/0/1/all/0/", "3/0/2/0/all/",  "3/0/3/0/0/",    "3/0/4/all/0/",  "3/0/7/0/0/",   "3/2/0/0/",
    "15/1/n/",      "15/2/0/0/0/",   "15/4/1/",       "16/2/n/",       "18/1/1/",      "18/2/1/",
    "18/3/1/1/",    "18/4/1/",       "18/5/1/0/",     "18/6/1/",       "18/7/n/",      "19/1/1/",
    "19/2/1/",      "19/3/1/0/",     "19/4/1/0/",     "19/5/1/0/0/",   "19/6/1/",      "19/7/1/",
    "19/8/1/",      "19/9/1/",       "23/3/0/",       "25/4/1/",       "26/1/y/",      "26/2/0/0/",
    "26/4/0/0/",    "26/6/0/0/",     "27/1/n/",       "27/2/n/",       "27/3/n/",      "27/4/n/",
    "28/0/",        "29/0/2/",       "30/1/0/",       "30/2/1/",       "30/3/1/",      "30/4/1/",
    "30/5/1/",      "30/6/1/n/",     "30/7/1/",       "30/8/1/",       "30/9/1/",      "30/10/1/0/0/",
    "32/128/",      "34/1/0/1/1/2/", "36/1/0/7/",     "36/2/0/",       "37/4/y/99/",   "37/4/n/",
    "39/n/",
};
// An empty line, letters, and a number too long for 64 bits. They replace the good answers one at
// a time.
constexpr const char* ODD_ANSWERS[] = {"", "abc", "999999999999999999999999"};

// The product is the parameter. The tests declared with TEST_F set the card themselves and must
// not call GetParam(), which has no value there.
class PromptsTest : public EngineeringTest, public testing::WithParamInterface<unsigned> {
  protected:
    // Spoils each answer in turn with each odd one while the others stay good. Of the way
    // 2/2/100/0/1/, find() takes the first 2 and leaves four answers, so that entry runs 4 x 3 =
    // 12 times.
    static void try_odd_answers(const MenuItem& entry, const Answers& good) {
        for (size_t i = 0; i < good.size(); ++i) {
            for (const char* odd : ODD_ANSWERS) {
                Answers answers = good;
                answers[i] = odd;
                // Answers left over do no harm, as use() reads on to its end mark. With too few, a
                // prompt would take the mark and use() would wait for ever.
                answers.insert(answers.end(), {"2", "0", "0"});  // leaves a loop, or another way that it took
                SCOPED_TRACE(std::string(entry.label) + ", answer " + std::to_string(i) + ": " + odd);
                use(entry, answers);
            }
        }
    }

    // Goes down through the submenus and runs the entries that are neither null nor in the set.
    // The set holds addresses, so an entry is known by its object and not by its label.
    static void open_all(const MenuItem& menu, const std::set<const MenuItem*>& but = {}) {
        for (const MenuItem* item : menu.children) {
            if (!item || but.contains(item)) continue;
            SCOPED_TRACE(item->label);
            // Six answers have to cover all that an entry asks, or use() would not return. As 2 is
            // not a yes, an entry that wants one before it acts is declined.
            if (item->kind == MenuItem::SUB_MENU)
                open_all(*item, but);
            else  // a yes only for the short form of the scalers' page
                use(*item, Answers(6, item == engineering_menu.children[7] ? "y" : "2"));
        }
    }
};

TEST_P(PromptsTest, TakeEmptyLinesLettersAndLargeNumbers) {
    card.product = GetParam();
    start([] {
        board::input_signal_set("all off");
        // Entries reached by WAYS are collected here, so that open_all() below runs just the rest.
        std::set<const MenuItem*> tried;
        for (const char* way : WAYS) {
            Answers answers = split(way);
            const MenuItem& entry = find(answers);
            try_odd_answers(entry, answers);
            tried.insert(&entry);
        }
        open_all(engineering_menu, tried);

        constexpr auto subscribe = [] { return ip_subscribe_write(true); };
        const std::pair<const MenuItem&, const char*> without_entry[] = {
            {entry_for<frzblk_test>, "0/2/1/1/1/"},    {entry_for<audio_presence_test>, "0/"},
            {entry_for<audio_silence_test>, "0/"},     {entry_for<flash_peek>, "0/1/"},
            {entry_for<subscribe>, "10.0.0.1/1/1/y/"}, {entry_for<retimer_write_prompt>, "1/7b/0/"},
            {entry_for<retimer_read_prompt>, "1/7b/"}, {entry_for<retimer_dump_prompt>, "1/4/"},
            {entry_for<window_z_prompt>, "0/0/"},
        };
        for (const auto& [entry, way] : without_entry) try_odd_answers(entry, split(way));
        // Besides each entry having returned, the card must still put out a picture after all the
        // odd answers.
        EXPECT_GT(wall().width, 0u);
    });
}
// Each product becomes a test of its own, with its number as the last part of the name.
INSTANTIATE_TEST_SUITE_P(Products, PromptsTest, testing::Values(5, 8, 10), testing::PrintToStringParamName());

TEST_F(PromptsTest, SafeModeRefusesWhatItHasNotStarted) {
    card.dip = 9;
    start([] {
        // No set is passed, so the whole menu is run, and each entry has to return even where its
        // devices were not started. The cases then check two refusals and that the version is
        // still shown.
        open_all(engineering_menu);
        expect_pages({{"8/", "Not available in safe mode\n"},
                      {"2/0/", "0\nDevice not available\n"},
                      {"1//", "Version: 1.0.0"}});
    });
}

TEST_F(PromptsTest, WhatTheCardLacksIsRefused) {
    card.product = 10;  // one bank, 16 inputs, two outputs, no data ports
    start([] {
        // Several limits are tried at the first number past the end: with 16 inputs, index 15 is
        // taken and 16 refused, and register 1024 is refused where 1023 is the last. Negative
        // numbers are refused as typed and do not turn into large unsigned ones. Where a case ends
        // with the refused answer, the entry must not ask again, or it would take the end mark of
        // use().
        expect_pages({
            {"3/3/", "3\nDevice not available\n"},
            {"3/1/", "1\nDevice not available\n"},
            {"3/0/5/", "5\nInterface not available\n"},
            {"3/0/1/2/", "2\nIndex not available\n"},
            {"3/0/2/16/", "16\nIndex not available\n"},
            {"3/0/2/15/1024/", "1024\nRegister not available\n"},
            {"3/0/3/1/", "1\nIndex not available\n"},
            {"3/0/4/all/", "all\nIndex not available\n"},
            {"3/2/1024/0/", "0\nRegister not available\n"},
            {"2/0/2/0/16/", "16\nIndex not available\n"},
            {"2/0/1/16384/0/", "0\nRegister not available\n"},
            {"15/2/2/0/0/", "Invalid display.\n"},
            {"15/4/0/", "Failed to load glyph \"\"\n"},
            {"15/4/65537/", "Failed to load glyph \"\"\n"},
            {"18/1/5/", "Error: invalid output!\n"},
            {"18/3/1/77/", "Object does not exist!\n"},
            {"18/4/14/", "14\nInvalid choice!\n"},
            {"19/3/5/", "5\nInvalid display.\n"},
            {"19/3/1/4/", "4\nError: invalid state!\n"},
            {"19/5/1/5/", "5\nError: invalid state!\n"},
            {"23/17/", "17\nInvalid Entry\n"},
            {"23/1/2/", "2\nInvalid Entry\n"},
            {"23/3/0/", "0\nRetimer not available\n"},
            {"25/4/5/", "Error: invalid global timer index!\n"},
            {"26/2/4096/1/", "Vgpi 4096 out of range\n"},
            {"26/4/-1/1/", "GPO -1 out of range\n"},
            {"3/0/0/-1/", "-1\nRegister not available\n"},
            {"3/0/2/-2/", "-2\nIndex not available\n"},
            {"26/4/32/1/", "GPO 32 out of range\n"},
            {"29/16/", "16\nIndex not available\n"},
            {"30/3/3/", "3\nOutput out of range ...\n"},
            {"34/1/1/2/", "2\nInvalid Mode choice\n"},
            {"36/1/2/", "2\nKay.. Bye ..\n"},
            {"36/1/1/7/", "7\nKay.. Bye ..\n"},
        });
    });
}

}  // namespace
}  // namespace mv
