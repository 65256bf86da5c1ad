/*
 * Runs the engineering menu's entries on a started card and compares what they print, or what they
 * leave in registers and on the CompactFlash, with values that the test has set up. Product and
 * switches are chosen before start(), whose function then sets signals or registers, opens entries
 * with page(), or with spare() for an action given directly, and looks for the expected text. What
 * an entry changes stays for the rest of that function, and expect_pages() takes its cases in
 * order, so an early case can prepare a later one.
 */
#include "board/chips/pci/ata_controller.h"
#include "board/chips/pluggable_modules.h"
#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "fs/flash/flash.h"
#include "layout/layout_theme.h"
#include "layout/objects/video/video_display.h"
#include "lib/output/display_output.h"
#include "lib/output/ip/tav_udpip_encap.h"
#include "lib/output/output_capture.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "libvisin/video_input.h"
#include "mpi/sample_shm.h"
#include "sw/app/output_vertical_isr.h"
#include "sw/links/retimers.h"
#include "sw/menus/engineering/actions.h"
#include "sw/sdi/input_table.h"
#include "tests/support/hardware_test.h"
#include "tests/sw/menus/engineering/engineering_test.h"

namespace mv {
namespace {

using board::fpga_registers;

class PagesTest : public EngineeringTest {
  protected:
    // Hands the action all of the keys, whereas page() first uses up those that lead through the
    // menu. Without keys the list of answers is empty.
    template <auto action>
    static std::string spare(const std::string& keys = "") {
        return use(entry_for<action>, split(keys));
    }
    std::string image() const { return path("compactflash"); }
};

// For interface 2, writing asks for the register and then the index, but reading for the index and
// then the register: 700, 3 in the first page and 3, 700 in the case that reads it back.
TEST_F(PagesTest, RegistersAreSetWhereTheyAreRead) {
    start([] {
        page("2/1/2/700/3/0xFEDCBA9876543210/");
        // Interface 2 begins at 0x10000 with 1024 registers to an index, so index 3, register 700
        // is 0x10000 + 0xC00 + 0x2BC = 0x10EBC.
        EXPECT_EQ(fpga_registers(1).written(0x10000 | 3 << 10 | 700), 0xFEDCBA9876543210);
        // The largest 64-bit number is taken. The last case below still finds it after three
        // refused answers, one of them larger by one, so a refusal writes nothing.
        page("2/0/0/100/18446744073709551615/");
        // Device 2 keeps 32 bits: the leading 1 of 0x112345678 is lost and 0x12345678 is read
        // back.
        page("2/2/100/3/0x112345678/");
        fpga_registers(0).show(0x20000 | 11 << 11 | 31, 7);
        expect_pages({
            {"3/1/2/3/700/", "> 700\n0xfedcba9876543210\n"},
            {"3/1/2/all/700/", "\n02 700 0x0000000000000000\n03 700 0xfedcba9876543210\n"},
            {"3/0/4/11/all/", "\n11 30 0x0000000000000000\n11 31 0x0000000000000007\n"},
            {"3/2/100/3/", "\n0x0000000012345678\n"},
            {"2/0/0/100/0x1G/",
             "G is not a valid number for a base of 16\n0x1G is not a valid decimal or hexadecimal number\n"},
            {"2/0/0/100/1.5/", ".5 is not a number, acceptable digits are 0 to 9, A to Z, or a to z\n"},
            {"2/0/0/100/18446744073709551616/", "616 is not a valid decimal or hexadecimal number\n"},
            {"3/0/0/all/", "\n100 0xffffffffffffffff\n"},
        });
    });
}

TEST_F(PagesTest, AnEmptyAnswerChangesNothing) {
    start([] {
        // Each entry first gets 77 and then an empty line, which split() makes of two slashes in a
        // row. If the empty line counted as 0, the values expected below would be gone.
        for (const std::string entry : {"26/2/0/", "26/4/0/", "26/6/0/", "32/", "2/0/0/100/"}) {
            page(entry + "77/");
            page(entry + "/");
        }
        constexpr u32 LAYER_ALPHA = 0x8043;
        EXPECT_EQ(fpga_registers(0).written(LAYER_ALPHA), 77u);
        expect_pages({{"26/1/y/", "VGPI Group  0 = 00000001\n"},
                      {"26/3/", "---X| 01\n"},
                      {"26/5/", "---X| 01\n"},
                      {"3/0/0/100/", "\n0x000000000000004d\n"}});
    });
}

TEST_F(PagesTest, CountersAreShownWhole) {
    start([] {
        // From 0x21 on: the available count, write requests, read requests, write transfers, read
        // transfers. The requests add up to 3,001,000,000, more than a signed 32-bit number holds,
        // and 50,000,000 / 1,000,000 gives the write average of 50.
        const u64 memory[] = {125'000'000, 1'000'000, 3'000'000'000, 50'000'000, 12'512'500};
        for (u32 i = 0; i < 5; ++i) fpga_registers(1).show(0x21 + i, memory[i]);
        fpga_registers(0).show(15, 1 << 3);
        // The page shows eight times the counter: 1,250,000,000 becomes 10,000,000,000 and 1 << 32
        // becomes 34359738368, both beyond 32 bits.
        fpga_registers(1).show(0x20000 | 1 << 11 | 0xC7, 1'250'000'000);
        fpga_registers(1).show(0x20000 | 1 << 11 | 0xCA, 100);
        fpga_registers(1).show(0x20000 | 1 << 11 | 0xD2, u64(1) << 32);
        fpga_registers(1).show(0x10000 | 2 << 10 | 5, 0x30009);
        expect_pages({
            {"10/",
             "\tSDRAM Bank 3\n"
             "\tTotal req     = 3001000000  (read = 3000000000 write = 1000000)\n"
             "\tTotal trans   = 62512500  (read = 12512500 write = 50000000)\n"
             "\tAvg trans/req = 0  (read = 0 write = 50)\n"
             "\tPercent Used        = 0.2500\n"
             "\tPercent Available   = 0.5000 125000000\n\n"},
            {"10/", " Write arbiter command overflow 0\n Write arbiter command underflow 1\n"},
            {"10/", "\nWrite arbiter command overflow 1\n"},
            {"11/",
             "Data Port 7B\n\tTotal Tx     = 10000000000\n\tTotal Rx     = 0\n\n"
             "\tTX Stream 1\t= 800\n\n\tRX Stream 5\t= 34359738368\nData Port 8A\n"},
            {"11/", "Data Port 9A\n\tTotal Rx "},
            {"6/", "\nInput 20 : CRC Errors = 9\n"},
        });
    });
}

TEST_F(PagesTest, TablesShowWhatIsOnTheWall) {
    start([&] {
        board::input_signal_set("all off\n3 on 720p50\n4 on 625i50");
        ASSERT_EQ(talk({"layout", "1", "2x2"}), "");
        ASSERT_EQ(talk({"name", "3", "Studió 從"}), "");
        sleep_ms(1500);
        // Sources count from 0 and inputs from 1, so video 3 shows input 3 but source 2. VGPI 33
        // is set by one case and shown by the next two: 33 = 32 + 1 is the second place from the
        // right in the second row, or 00000002 in group 1.
        expect_pages({
            {"4/", "\n  2    Y  720p/50  "},
            {"4/", "\n  4    N  "},
            {"4/", " 1280  720  560  316   0:  0:  0:  0   0:  0:100:100\n"},
            {"14/1/", "pos/size: 648,388,560,316 "},
            {"18/2/1/", "\nVideo 3 Input 3 [72 388 560 316]\n  Label 301 Name "},
            {"18/3/1/3/", "\nsource:       2\n"},
            {"18/4/7/", "\n     2 | 301\n"},
            {"18/5/7/2/", "> 7\nObject number > 2\nobject:     301\n"},
            {"38/", "*************************\n* INPUT NAMES           *\n*************************\n"},
            {"38/", "Studió 從\n"},
            {"37/2/", "\n  3    20000  44000  22000  42000\n"},
            {"26/2/33/-3/", ""},
            {"26/1/n/", "\n0064 |---- ---- ---- ---- ---- ---- ---- --X-| 0033\n"},
            {"26/1/y/", "\nVGPI Group  1 = 00000002\n"},
            {"26/6/31/7/", ""},
            {"26/5/", "32 |X--- ---- ---- ---- ---- ---- ---- ----| 01\n"},
            {"26/3/", "32 |---- ---- ---- ---- ---- ---- ---- ----| 01\n"},
            {"36/1/1/3/", "Configuring Out 1 for VESA sel = 3\n"},
        });
        EXPECT_EQ(wall(1).height, 1024u);
    });
}

TEST_F(PagesTest, FullScalerPageEndsWithTheLastScalerOfTheCard) {
    card.product = 10;
    start([] {
        board::input_signal_set("all off");
        const std::string text = page("8//");
        expect_in(text, "----------------------  In Scaler 15 ----------------------\nConfiguration:\n");
        // rfind() takes the last heading of its kind, so a page that ran on past output scaler 5
        // or pipeline 8 would fail here.
        EXPECT_TRUE(text.substr(text.rfind(" Out Scaler")).starts_with(" Out Scaler  5 -"));
        EXPECT_TRUE(text.substr(text.rfind("-   Pipeline")).starts_with("-   Pipeline  8 "));
        EXPECT_EQ(text.find("ERROR"), std::string::npos);
    });
}

// The share is in hundredths of a percent: 25 of 49 is 51.0204%, kept as 5102, and 26 of 53 is
// 49.0566%, cut to 4905. Printed without padding, the remainders 2 and 5 would lose their zero.
TEST_F(PagesTest, FieldRatioKeepsTheZeroOfItsHundredths) {
    card.product = 10;
    start([] {
        constexpr u32 INTERLACED = 8;
        board::input_signal_set("all off");
        display_output_set_standard(0, INTERLACED);
        wall();
        page("35/");                                                                   // counts anew
        while (oisr_field_share() != 5102 && oisr_field_share() != 4905) sleep_ms(5);  // 25 of 49, 26 of 53
        const std::string ratio = oisr_field_share() == 5102 ? "51.02" : "49.05";
        EXPECT_EQ(page("35/"), "Interlaced  = 1\nField Ratio = " + ratio + "%\nField Error Count = 0\n");
    });
}

TEST_F(PagesTest, FrameSyncCountsStandUnderTheirHeadings) {
    card.product = 10;
    start([] {
        board::input_signal_set("all off\n1 on 1080p59.94");
        sleep_ms(3000);
        page("37/3/");
        visin::VidPgMgr& pages = visin_input_table()->get(0)->getPageMgr();
        pages.enableHold(false);
        pages.enableSafeAdjust(true);
        pages.setOffsets(0, 2000 + 16'683, 0);  // the page that it reads is now a frame too young to be safe
        sleep_ms(1000);
        const std::string counts = page("37/1/"), repeats = std::to_string(pages.getSafeRepeatCount());
        // With a count of 0 the whole row would be zeros and could not tell one column from the
        // next.
        EXPECT_NE(repeats, "0");
        expect_in(counts, "  SRC Repeat Drop   SRpt   SDrop  ");
        // After the source number come Repeat, Drop, SRpt and SDrop, so safe repeats belong in the
        // third of these while the plain Repeat stays 0.
        expect_in(counts, "\n  0        0      0      " + repeats + "      0  ");
    });
}

TEST_F(PagesTest, InputTestsReachTheInputThatWasAskedFor) {
    card.product = 10;
    start([] {
        board::input_signal_set("all off\n2 on\n3 on coded=2:28");  // which is the firmware's type 12
        // The prompts count inputs from 0 and the signal settings from 1: answer 1 starts the test
        // on input 2, as the alarm confirms, and answer 2 below reads input 3, the one with coded
        // sound.
        page("29/1/1/");
        sleep_ms(3000);
        expect_pages({{"28/2/", " Non PCM Present \t Type 12 \n"}, {"28/1/", " Non PCM Absent \n"}});
        EXPECT_EQ(talk({"alarms", "macroblocking"}), "input 2, table 509, index 44: macroblocking\n");
    });
}

TEST_F(PagesTest, DisplayPortTestsReachTheOutputThatWasAskedFor) {
    start([] {
        // The low three bits are all set in the bank whose output is disabled. The prompt counts
        // outputs from 1, so answer 2 means bank 1, and bank 0 must stay at 0.
        const auto idle = [](u32 bank) { return board::fpga_modules(bank).written(0x30 << 16) & 7; };
        board::input_signal_set("all off");
        expect_pages({{"30/6/2/y/", "Disable? (y/n)? > "}, {"30/3/2/", "Link Training [1] successful\n"}});
        EXPECT_EQ(idle(0), 0u);
        EXPECT_EQ(idle(1), 7u);
        page("30/6/2/n/");
        EXPECT_EQ(idle(1), 0u);
    });
}

TEST_F(PagesTest, ThemesShowTheDisplayTypeAndStateThatWereAskedFor) {
    start([] {
        LayoutTheme theme = *getLayoutTheme(1);
        theme.video[LEVEL_MAJOR].bdrWidth = 7;
        theme.video[LEVEL_NORMAL].blinkType = BLINK_THROB;
        theme.label[CLASS_FAULT][LEVEL_MINOR].radius = 9;
        theme.analogClock.clockFace = 1;
        LayoutTheme::set(1, theme);
        expect_pages({
            {"19/3/2/2/", "\nborder width:   7\n"},
            {"19/3/2/2/", "\nblink type:     throb\n"},
            {"19/3/1/2/", "\nborder width:   2\n"},
            {"19/5/2/3/1/", "\nradius:            9\n"},
            {"19/6/2/", "2\n\n   Analog Clock\n------------------\nface: 1\n"},
        });
        theme_dump(THEME_VIDEO, 1, 0, LEVEL_MAJOR, FOR_REMOTE);
        theme_dump(THEME_ANALOG_CLOCK, 1, 0, 0, FOR_REMOTE);
        expect_in(lines(), "\nborder width:  7\n");
        expect_in(lines(), "\nface: face_2\n");
    });
}

TEST_F(PagesTest, ScreenshotIsOnTheCardUntilItsFilesAreDeleted) {
    start([&] {
        page("34/1/2/0/2/");
        while (output_capture_busy()) sleep_ms(10);
        expect_in(host("mtype -i " + image() + " ::cap_000.bmp | bmptopnm -quiet | pamfile"), "1280 by 720");
        expect_pages({{"16/3/", "\ncap_000.bmp\n"}, {"16/2/n/", ""}, {"16/4/", "\nDeleting cap_000.bmp\n"}});
        EXPECT_EQ(page("16/3/"), "");
        host("fsck.fat -n " + image());
    });
}

TEST_F(PagesTest, CompactFlashTestLeavesAnEmptyVolumeAndTellsOfAMissingCard) {
    start([&] {
        expect_pages({{"16/2/y/", "Complete [1024]\nTest passed\nFormatting Compact Flash ... Complete\n"}});
        // fsck.fat reports the used clusters before the slash, so 0/ means that nothing is left on
        // the volume.
        expect_in(host("fsck.fat -n " + image()), " 0/");
        ASSERT_EQ(talk({"layout", "1", "2x2"}), "");  // its fonts have gone
        wall();

        board::compact_flash_socket().pull();
        sleep_ms(3000);
        expect_pages({{"16/1/", "either not plugged-in"}, {"16/3/", "Error: could not open directory!\n"}});
        EXPECT_TRUE(page("16/2/y/").ends_with("y\nFormatting Compact Flash ... Could not format flash\n"));
    });
}

TEST_F(PagesTest, CompactFlashIsRefusedForAReasonAndCanBeFormatted) {
    start([&] {
        expect_pages({{"16/1/", "Compact Flash plugged-in\n"}});
        board::compact_flash_socket().pull();
        sleep_ms(3000);
        // A first sector with a partition table: byte 450 is the type in the first entry, at 446 +
        // 4, where 0x0C stands for FAT32, and the last two bytes are the signature.
        std::string table(512, 0);  // as on a card from the shop
        table[450] = 0x0C;
        table.replace(510, 2, "\x55\xAA");
        // Opened for reading and writing, the file is not truncated. The temporary stream closes
        // at the end of the statement, so the table is in the file before the card is inserted.
        std::fstream(image(), std::ios::in | std::ios::out).write(table.data(), 512);
        clear_console();
        board::compact_flash_socket().insert(image());
        for (u32 s = 0; s < 60 && !printed("card1 is not mounted"); ++s) sleep_s(1);
        EXPECT_TRUE(printed("card1 is not mounted: partition type 0x0c, only 1, 4 and 6 work\r")) << lines();
        expect_pages({{"16/1/", "plugged-in\nIt is not mounted: partition type 0x0c, only 1, 4 and 6 work\n"},
                      {"16/2/y/", "Complete [1024]\nTest passed\nFormatting Compact Flash ... Complete\n"}});
    });
}

// The card status thread talks to the modules for much of the time, on the same I2C master.
TEST_F(PagesTest, ModulesAndRetimersAreReadUndisturbed) {
    start([] {
        // Byte 96 of the diagnostic page holds the whole degrees of the temperature; module 3 is
        // the one printed as SFP B02.
        board::pluggable_module(3).a2.bytes[96] = 61;
        // Round 3, for instance, writes 0x53 and must read 0x53 back with nothing else printed
        // after the prompt, so a mixed-up transfer would show.
        for (u32 round = 0; round < 8; ++round, sleep_ms(70)) {
            spare<retimer_write_prompt>("1/7b/5" + std::to_string(round) + "/");
            EXPECT_TRUE(spare<retimer_read_prompt>("1/0x7B/").ends_with("7B\nRegister 0x7B = 0x5" +
                                                                        std::to_string(round) + "\n"))
                << lines();
        }
        expect_in(spare<sfp_temperature_dump>(), "SFP A02 Temperature = 35 C\nSFP B02 Temperature = 61 C\n");
        expect_in(spare<sfp_vcc_dump>(), "SFP B06 VCC = 3.30\ni2c read error\n");
        expect_pages({{"17/", "\n 11 Fiber\n 12 \n"}});
    });
}

TEST_F(PagesTest, EyesAreThoseOfThePortsChannel) {
    card.product = 10;  // has little else to do meanwhile
    start([] {
        constexpr u32 SELECT = 0xFF, CHANNEL_0 = 4;
        board::input_signal_set("all off");
        expect_pages({{"23/2/0/", "##\nRX Eye\nEOM Voltage Setting"}});
        // Register 0xFF selects the channel that the other addresses refer to, with 4 for channel
        // 0. After the page it holds 4 + 1 = 5 on both retimers, so both were left on channel 1.
        EXPECT_EQ(retimer_table().read(0, SELECT), int(CHANNEL_0 + 1));
        EXPECT_EQ(retimer_table().read(1, SELECT), int(CHANNEL_0 + 1));
    });
}

TEST_F(PagesTest, ActionsWithoutAnEntry) {
    start([] {
        board::input_signal_set("all off\n2 on black audio=-20");
        sleep_ms(1500);
        expect_in(spare<frzblk_test>("1/1/"), "Oops!! Video screen is Black!\n");
        expect_in(spare<frzblk_test>("0/2/999999/9999/9999/"), "Blacktol set to 9999\nNo Video Input\n");
        expect_in(spare<audio_presence_test>("1/"), "\nCh 0 present\nCh 1 absent\n");

        flash_unlock_block(0x1000000);
        // Programming counts in bytes and the peek in 32-bit words: byte 0x1000004 is word
        // 0x400001. The word before it is not programmed here and reads as all ones.
        flash_program(0x1000004, "\x12\x34\xAB\xCD", 4);
        expect_in(spare<flash_peek>("0x400000/2/"), "\n0x0400000: 0xFFFFFFFF\n0x0400001: 0x1234ABCD\n");
        expect_in(spare<flash_peek>("0x1FFFFFF/1/"), "Illegal access range!\n");
        expect_in(spare<flash_peek>("0/129/"), "Invalid entry!\n");

        constexpr auto subscribe = [] { return ip_subscribe_write(true); };
        expect_in(spare<subscribe>("10.0.0.1/5000/2/y/"), "\nSubscribed to address 10.0.0.1 \n");
        // From the top down: 01 for the yes, 02 for the stream, 1388 for port 5000 and 0A000001
        // for 10.0.0.1.
        EXPECT_EQ(fpga_registers(0).written(0x20000), 0x010213880A000001u);
        EXPECT_TRUE(spare<subscribe>("10.0.0.1/5000/8/n/").ends_with("Invalid stream ID\n"));

        expect_in(spare<audio_silence_test>("1/"), "\nProg 15 NOT Silent \tProg 15 NOT Over \n");
        expect_in(spare<retimer_dump_prompt>("1/3/"), "IDX=1 CH=3\n");
        expect_in(spare<pcie_error_dump>(), "\n009:0x00000000 : 0x00000012\n");
        spare<window_z_prompt>("0/1/");
        EXPECT_EQ(fpga_registers(0).written(0x8042) & 3, 2u);
        expect_in(spare<j2k_output_stream_dump>(), "Output 3\n\nError reading J2K video information.\n");
        expect_in(use(*debugging_output_menu.children[2]->children[0], {"net fs"}), "\nadd |net fs|\n");

        spare<rtp_enable_prompt>("y/");
        for (u32 channel : {0, 1, 2}) EXPECT_EQ(TAVUDPIPEncap::get(0)->rtp_enabled(channel), channel < 2);
        expect_in(spare<window_commands_dump>(), "Window Commands\nPA Command List (");
        EXPECT_EQ(spare<theme_files_dump>(),
                  "Not implemented.\nNot implemented.\nNot implemented.\nNot implemented.\n");
        debug_labels_show();
        EXPECT_TRUE(VideoDisplay::showDebugLabels);
    });
}

TEST_F(PagesTest, CtleIsSwitchedOnEveryChannelThatReceives) {
    card.product = 10;
    start([] {
        const auto adapts = [](u32 retimer, u32 channel) {
            // Held until the return, so that polling does not select another channel between the
            // selection and the read.
            const PollingPause pause;
            retimer_table().selectChannel(retimer, channel);
            return retimer_table().read(retimer, 0x31) == 0x40;
        };
        for (const bool on : {true, false}) {
            spare<retimer_ctle_prompt>(on ? "y/" : "n/");
            for (u32 channel = 0; channel < DS100DF410Dev::CHANNELS; ++channel) {
                EXPECT_FALSE(adapts(0, channel));
                EXPECT_EQ(adapts(1, channel), on);
            }
        }
    });
}

TEST_F(PagesTest, GreetingReachesTheOtherCore) {
    card.dip = 9;  // safe mode leaves the sample channel's number free
    start([] {
        sample_shm_init();
        ASSERT_EQ(peer().ask(1, "echo"), "echo");
        shm_test();
        // The message arrives with its closing zero byte, which has to be added by hand because a
        // string made from a literal ends before it.
        EXPECT_EQ(peer().receive(1), std::string("test share memory: hello world\n") + '\0');
    });
}

using TestPattern = HardwareTest;

TEST_F(TestPattern, IsWrittenLineByLine) {
    run_ready([] {
        static u32 pairs, lines;
        // A line is 960 writes to register 8, then its number times 64 to register 9. The count
        // goes up when both fit: first at 960 pairs and value 0, then at 1920 and 64. A surplus
        // pair or a wrong value stops it, and the total below is missed.
        board::on_register_write = [](const board::RuleRegisters& bank, uint32_t index, uint64_t value) {
            if (&bank != &fpga_registers(0)) return;
            pairs += index == 8;
            if (index == 9 && value == lines * 64 && pairs == (lines + 1) * 960) ++lines;
        };
        const u64 begun = uptime_us();
        fill_test_pattern();
        EXPECT_EQ(lines, 1080u);
        // 108 s for 1080 lines is an average of at least 100 ms a line.
        EXPECT_GE(uptime_us() - begun, 108'000'000u);
    });
}

TEST_F(PagesTest, RebootResetsTheCard) {
    // The reset ends the run inside page(), so start() is told to expect that ending.
    start([] { page("39/y/"); }, board::End::RESET);
}

}  // namespace
}  // namespace mv
