/*
 * Runs entries of the hardware test menu against the board model and judges them by the console
 * text and by what they write to the hardware. Most tests go through choose, which queues the
 * answers, runs the entry's handler in a thread of its own and ends that thread before it returns
 * the console. retimer_writes and expect_pages build on choose, so entries run one after another,
 * and what one leaves in the board's registers is still there for the next. The last test instead
 * reaches the same tree through the menus of a started card, by typing as an operator would.
 */
#include "sw/menus/hardware_test_menu.h"

#include "board/chips/i2c_slaves.h"
#include "board/fpga/fpga.h"
#include "board/fpga/spartan.h"
#include "board/fpga/test_design.h"
#include "sw/sdi/tav_hardware.h"
#include "tests/support/hardware_test.h"
#include "tests/support/serial_test.h"
#include "tests/support/started_card.h"
#include "tests/support/threads.h"
#include "tools/patterns.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// A card without its video threads: the eye scans take hours of its time.
class HardwareMenu : public HardwareTest {
  protected:
    HardwareMenu() { card.time_limit = 0; }

    // The body runs only after the serial ports and hw_init, followed by one second in which what
    // they started can settle. Everything in it relies on that order, since the answers travel
    // through the serial console.
    void run_menu(Body body) {
        run_ready([&] {
            start_serial_ports();
            hw_init();
            sleep_s(1);
            body();
        });
    }

    // Runs an entry, numbered from 1, and gives it these lines ('/' is the return key) as it asks for them;
    // later prompts get "1". A scan is stopped when its second setting has been made, the memory test at its
    // first finding. Returns the console.
    static std::string choose(u32 entry, std::string keys) {
        // Both are static so that action needs no capture and can be passed as a plain function
        // pointer. It also means that one entry can run at a time, hence the kill and the reset of
        // done in every call.
        static kthread_t thread;
        static bool done;
        const MenuItem* item = hardware_test_menu.children[entry - 1];
        // A sub-menu has no test of its own to run here, so its first child takes its place.
        if (item->kind == MenuItem::SUB_MENU) item = item->children[0];
        const auto action = [](void* chosen) -> u32 {
            const auto* self = static_cast<const MenuItem*>(chosen);
            self->handler(self);
            // Set after the handler has returned, so the waiting loop below sees a finished entry
            // and needn't run to a stopping text.
            return done = true;
        };
        std::replace(keys.begin(), keys.end(), '/', '\r');
        clear_console();
        done = false;
        // All answers are queued before the thread exists, and the five extra "1" lines keep an
        // entry with more prompts than keys from waiting for ever. done and the console are reset
        // first, or the last entry's text could end this one at once.
        type(keys + "1\r1\r1\r1\r1\r");
        kthread_create(&thread, "menu", 31, action, const_cast<MenuItem*>(item));
        const auto seen_enough = [] {
            return (printed("Gain = ") && printed("Largest V")) || printed("Address bit");
        };
        // The first look comes after 10 ms, so a short page costs little; a long one is looked at
        // every 250 ms.
        for (sleep_ms(10); !done && !seen_enough();) sleep_ms(250);
        kthread_kill(&thread);  // it holds no lock there, or has ended
        sleep_ms(250);
        // Answers the entry didn't ask for are still queued. They are read off here, as they would
        // otherwise answer the prompts of the next call.
        while (menu_poll_char()) {
        }
        return lines();
    }

    // What it writes to the retimers: "32: ff=7 2d=14" are registers of the one at address 32.
    static std::string retimer_writes(u32 entry, const std::string& keys) {
        const std::string all = writes([&] { choose(entry, keys); });
        std::ostringstream text;
        u32 last = 0;
        // The pattern keeps the words that end in 30 or 32, the two retimer addresses, and leaves
        // out other traffic written to 40.
        for (const std::string& command : tools::found(all, "S:40=(0x[0-9a-f]*3[02])\\b", 1)) {
            // A word holds the address in its low byte, the register in the next and the value
            // above them: 0xa52d32 is device 32, register 2d, value a5, and gives "32: 2d=a5".
            const u32 word = u32(std::stoul(command, nullptr, 0)), device = word & 0xFF;
            // The address is printed when it differs from the word before. As last starts at 0,
            // the first word always prints one, and this also switches the stream to hex for all
            // that follows.
            if (device != std::exchange(last, device)) text << std::hex << device << ':';
            text << ' ' << (word >> 8 & 0xFF) << '=' << (word >> 16);
        }
        return text.str();
    }

    struct Page {
        u32 entry;
        const char *keys, *shown;
    };
    // Looks for the text anywhere in the console, so a page can be checked by a characteristic
    // piece. The entry number is added to a failure, since several pages share the same text.
    static void expect_pages(std::initializer_list<Page> pages) {
        for (const Page& page : pages)
            EXPECT_PRED_FORMAT2(testing::IsSubstring, page.shown, choose(page.entry, page.keys))
                << "entry " << page.entry;
    }
};

// Each answer has to end in the right write of ff ahead of the registers. With "all", entry 14
// goes through ff=4 to ff=7 and writes 2d=17 after each; with "15/" or "3/2/" it must write
// nothing to the retimers.
TEST_F(HardwareMenu, ReachesTheRetimerChannelOfEachSide) {
    const struct {
        u32 entry;
        const char *keys, *writes;
    } cases[] = {
        {11, "0/2/0/2d/a5/", "32: ff=5 2d=a5"},
        {13, "1300/0/1/0/", "32: ff=7 2d=a7"},
        {14, "14/1/all/", "30: ff=4 2d=17 ff=5 2d=17 ff=6 2d=17 ff=7 2d=17"},
        {14, "15/", ""},
        {14, "3/2/", ""},
        {15, "2/1/y/", "30: ff=7 ff=7 31=40 3a=a5 40=0 a=0 a=c a=0"},
        {16, "y/1/1/1/", "32: ff=6 ff=6 1e=10 30=2 30=a d=20 1e=90 9=20"},
        {16, "n/2/1/", "32: ff=4 ff=4 1e=f0 9=0"},
    };
    run_menu([&] {
        for (const auto& c : cases)
            EXPECT_EQ(retimer_writes(c.entry, c.keys), c.writes) << c.entry << ": " << c.keys;
    });
}

TEST_F(HardwareMenu, ShowsItsPages) {
    run_menu([] {
        // A reference into the slave's own register file, so these values are what the pages read:
        // the 0x81 in register 2 comes back as "Register 0x02 = 0x81" from entry 12.
        auto& receivers = static_cast<board::RegisterFile*>(board::i2c_slave(2, 0x30))->bytes;
        receivers[1] = 0x10;
        receivers[2] = 0x81;
        expect_pages({
            {2, "", "Running XGE test.....\nNo XGE ports detected"},
            {5, "3/", "2 = 3G) > 3\nInvalid entry\n"},
            {6, "1/2/4/", "3 = EQ) > 4\nInvalid entry\n"},
            {8, "", "FAILED!\n"},
            {9, "all/", "\nRX 2B\nEOM Voltage Setting"},
            {10, "",
             "Port 1B\n\tTX CDR Loss 0\n\tTX Signal Loss 0\n\tRX CDR Loss 1\n\tRX Signal Loss 0\n\tTX PPM"},
            {10, "", "\tTX Comp LPF Low 0\n\tRX PPM Count Met 1\n\tRX Auto Adapt Complete 0\n"},
            {12, "1/1/0/2/", "Register 0x02 = 0x81\n"},
            {14, "0/2/", "9  = -5.0dB\n10 = -5.6dB\n"},
            {17, "5/", "Gain (0-4)? > 5\nInvalid Entry\n"},
            {17, "4/15/all/", "all\nPort 1A\nPort 1B\nPort 2A\nPort 2B\n"},
            {21, "2/1/", "Port 2B Gain = 4 Eq = 10\n........\n################################63\n"},
            {22, "", "Port 5A Gain = 4 Eq = 15 Vod = 600mV Deemph = 0\n"},
            {23, "", "/128 at H = 0, V = 63\nPort 2B\nTX 2B\nEOM Voltage Setting"},
            {25, "2/1/", "No XGE ports detected"},
            {27, "14/", "Which Icon (1-26)? > 14\nInvalid Entry\n"},
            {29, "2/", "Icon 2 Gain = 4 Eq = 10\n........\n"},
            {31, "", "Up...\nDown...\nFlash...\nFlash...\nDone\n"},
            {33, "0/4/", "Which MCDP2850 (1 - 4): 4\nI2C Addr: "},
            {33, "0/5/", "5\nInvalid selection\n"},
        });
        // Entries 6 and 24 are checked by the values that arrive in the FPGA's registers, as their
        // text alone wouldn't tell whether the choice had any effect.
        choose(6, "1/2/3/");
        EXPECT_EQ(board::fpga_registers(1).written(27), 0x1Du);
        choose(24, "y/2/1/");
        EXPECT_EQ(board::fpga_modules(0).written(8), 20 + 2 * 3u);
        EXPECT_EQ(board::fpga_modules(0).written(12), 1u);
    });
}

TEST_F(HardwareMenu, RunsTheTestsOfAnFpgaAtFullLength) {
    card.product = 10;
    run_menu([] {
        board::fpga_load_test_design();
        board::test_design_faults(0).memories[0].address_lines = 1 << 27;  // the highest
        const std::string pcie = choose(1, "");                            // the I2C bus comes up in between
        EXPECT_TRUE(pcie.starts_with("Running PCIe test.....") && pcie.ends_with("DONE\n")) << pcie;
        EXPECT_EQ(board::fpga_registers(0).written(0), 999'999u);
        expect_pages({
            {3, "", "Running FPGA interlink test.....Only one FPGA installed. This test is not required!\n"},
            {4, "", "memory test.....ERROR!\nAddress walk test for interface 1 failed! Address bit 28\n"},
        });
    });
}

TEST_F(HardwareMenu, SearchesAReferenceForAMinute) {  // every sixth look tries the other input
    run_menu([] {
        const u64 start = uptime_ms();
        const std::string all = writes([] { choose(30, ""); });
        // The measured time includes the polling and the closing wait in choose, so it is only
        // held to a second either way. The count below is exact: 3600 looks, every sixth with a
        // switch, make 600 writes to 16.
        EXPECT_NEAR(double(uptime_ms() - start), 61'000, 1000);
        EXPECT_EQ(tools::found(all, "S:16=").size(), 3600u / 6);
    });
}

TEST_F(HardwareMenu, LightsTheModulesLedsInTurn) {
    card.product = 10;  // four of them: bits 2, 0, 4 and 6
    run_menu([] {
        std::vector<u64> seen;
        start_thread("eye", 10, [&] {
            // Starts 250 ms in and then looks every 500 ms, so each sample falls between two
            // half-second marks and not on a change.
            for (sleep_ms(250);; sleep_ms(500)) seen.push_back(board::spartan().written(50));
        });
        choose(31, "");
        // The watcher goes on until choose returns, so samples beyond the fifteen of the sequence
        // are dropped. Those are four up, four down in the reverse order, and then flashes of two
        // samples each, where 0x55 is bits 0, 2, 4 and 6 together.
        seen.resize(15);
        EXPECT_EQ(seen,
                  (std::vector<u64>{0x40, 0x10, 1, 4, 4, 1, 0x10, 0x40, 0x55, 0x55, 0, 0, 0x55, 0x55, 0}));
    });
}

TEST_F(HardwareMenu, PassesOverWhatTheCardLacks) {
    card.product = 7;  // one bank with four inputs and eight data ports
    run_menu([] {
        EXPECT_TRUE(choose(26, "all/").ends_with("ICON 15\nICON 16\n"));
        const std::string inputs = choose(32, "all/");
        // The last input listed has to be number 4, so nothing follows it. The pages below ask for
        // the first number past the end: input 5, and icon 17 after the 16 that "all" lists.
        EXPECT_EQ(inputs.rfind("SDI-RX "), inputs.find("SDI-RX 4\n"));
        expect_pages({
            {28, "17/", "Invalid Entry\n"},
            {32, "5/", "Invalid Entry\n"},
            {22, "", "Port 1A Gain = 4 Eq = 15 "},
        });
    });
}

class HardwareMenuOf : public HardwareMenu, public testing::WithParamInterface<u32> {};
INSTANTIATE_TEST_SUITE_P(Product, HardwareMenuOf, testing::Values(5, 8, 10),
                         testing::PrintToStringParamName());

// There is nothing to compare here: a product passes when no answer stops the card. Each entry
// runs once with its largest answers, then with one line at a time replaced by an empty line,
// letters, a number beyond 32 bits and a negative one.
TEST_P(HardwareMenuOf, SurvivesAnyAnswer) {
    const struct {
        u32 entry;
        std::string largest;  // that each prompt accepts, a line each
    } entries[] = {
        {5, "2/"},           {6, "1/2/3/"},     {9, "2/1/"},    {11, "1/2/1/ff/ff/"}, {12, "1/2/1/ff/"},
        {13, "1300/1/2/1/"}, {14, "14/1/2/1/"}, {15, "2/1/y/"}, {16, "y/1/2/1/"},     {17, "4/15/2/1/"},
        {18, "2/1/"},        {19, "2/1/"},      {20, "2/1/"},   {21, "2/1/"},         {24, "y/2/1/"},
        {25, "2/1/"},        {26, "26/"},       {27, "13/"},    {28, "26/"},          {29, "13/"},
        {32, "36/"},         {33, "0/4/"},      {35, "n/"},
    };
    card.product = GetParam();
    run_menu([&] {
        for (const auto& [entry, largest] : entries) {
            choose(entry, largest);
            // line is the start of each answer in turn. For "1/2/3/" it takes 0, 2 and 4 and ends
            // at 6, and the odd "-1/" at 2 gives "1/-1/3/". Every string must end in '/':
            // otherwise find returns npos, npos + 1 is 0, and the loop starts over.
            for (size_t line = 0; line < largest.size(); line = largest.find('/', line) + 1)
                for (const char* odd : {"/", "abcdefghijk/", "99999999999/", "-1/"})
                    choose(entry,
                           largest.substr(0, line) + odd + largest.substr(largest.find('/', line) + 1));
        }
        choose(28, "all/");
    });
}

TEST_F(StartedCard, OffersTheHardwareTestsOnceTheyAreAttached) {
    const auto answer = [](const char* keys) {
        clear_console();
        type(keys);
        // Gives up after 80 looks, or 8 seconds, and returns what is there, so that a missing menu
        // shows up as a failed comparison.
        for (int i = 0; i < 80 && !printed("(X) Exit"); ++i) sleep_ms(100);  // the polling may have the bus
        return lines();
    };
    start(
        [&] {
            menu_set_root(&hardware_test_menu);
            // Leaving the root menu prints it again, so this shows the root that has just been
            // set.
            const std::string menu = answer("x\r");
            for (const char* entry :
                 {"(6) Perform SDI Tx Test\n(7) DisplayPort TX Testing\n(8) Perform FPGA Interrupt",
                  "(35) Reboot the Card\n\n(X) Exit"})
                EXPECT_PRED_FORMAT2(testing::IsSubstring, entry, menu);
            // After each of these tests the menu has to come back by itself and take the next
            // keys.
            for (const char* keys : {"3\r", "6\r1\r2\r3\r", "14\r14\r1\rall\r", "24\ry\rall\r"})
                EXPECT_PRED_FORMAT2(testing::IsSubstring, "(X) Exit", answer(keys));
            EXPECT_PRED_FORMAT2(testing::IsSubstring, "Top-Rear  Ambient       41 C\n", answer("34\r"));
            EXPECT_PRED_FORMAT2(testing::IsSubstring, "Hardware Test Menu", answer("35\rn\r"));
            // Declining with "n" just above leads back to the menu. This "y" must reset the card
            // within the five seconds, as start expects the run to end with RESET.
            type("35\ry\r");
            sleep_s(5);
        },
        board::End::RESET);
}

}  // namespace
}  // namespace mv
