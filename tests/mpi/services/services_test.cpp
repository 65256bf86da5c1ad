// The packet, thumbnail and reboot channels, through the commands of ./talk where there is one.
#include <random>

#include "board/fpga/spartan.h"
#include "bsp/board_support.h"
#include "bsp/time/rtc.h"
#include "layout/resources/font_manager.h"
#include "lib/util/bmp_header.h"
#include "libmv/protocols/gpo_mgr.h"
#include "libmv/protocols/time/global_timers.h"
#include "libmv/protocols/time/sntp_time.h"
#include "mpi/mpi.h"
#include "sw/app/init_main.h"
#include "sw/leddm/leddm.h"
#include "sw/netcfg.h"
#include "tests/support/controlled_card.h"
#include "tests/support/video/shown_input.h"

namespace mv {

using namespace std::string_literals;
using namespace tools;

// `count_pixels` is asked for these exact values; a theme's FF000080 or FFFFFF80 must reach the
// wall as full red or white.
constexpr board::Rgb RED = {255, 0, 0}, GREEN = {0, 255, 0}, WHITE = {255, 255, 255};

// ---- Labels and tallies

TEST_F(ControlledCard, EachProtocolReachesALabelAndItsTally) {
    // A feed's place in the list, from 1, is the prot_id that its label listens to, so reordering
    // the rows sends messages to the wrong protocol input. The two tsl5.0 rows are separate
    // inputs, 3 and 4.
    const struct {
        const char* protocol;
        // The suffix s keeps the zero bytes, at the first of which a plain literal would end. FOUR
        // stands in a literal of its own because its F is a hex digit and would be drawn into the
        // escape \x31.
        std::string bytes;
    } feeds[] = {
        {"tsl3.1", "\x81\x31THREE           "},
        {"tsl4.0",
         "\x82\x31"
         "FOUR            \0\2\x11\x11"s},
        {"tsl5.0", "\x0E\0\0\0\0\0\3\0\xD1\0\4\0FIVE"s},
        {"tsl5.0", "\xFE\2\x0E\0\0\0\xFE\xFE\0\4\0\xD1\0\4\0OVER"s},  // TCP, from screen 254
        {"imagevideo", "%5D%SIMAGE%Z%5D%12E"},
    };
    start([&] {
        int input = 0;
        for (const auto& feed : feeds) {
            const std::string data = "'data':{'type':'umd_data','prot_id':" + std::to_string(++input);
            // The tally turns red at each of its three alarm levels, so the test holds whichever
            // level a protocol raises. Both windows share the same data, one showing its text and
            // the other its tally.
            show(
                "'1':{'type':'label','width':400,'height':60,'props':{'font_size':6},"
                "'theme':{'text_colour':'FFFFFF80','bdr_width':0}," +
                data +
                "}},"
                "'2':{'type':'label','class':'tally','y':100,'width':60,'height':60,'theme':{'minor':{'bg_"
                "colour':'FF000080'},"
                "'major':{'bg_colour':'FF000080'},'critical':{'bg_colour':'FF000080'}}," +
                data + ",'tally_index':1}}");
            // Checked before the feed, so that the pixels found later must come from this message
            // and not from the layout or the feed before.
            EXPECT_EQ(count_pixels(wall(), {0, 0, 400, 60}, WHITE), 0u);
            EXPECT_EQ(count_pixels(wall(), RED), 0u);
            EXPECT_EQ(talk({"feed", feed.protocol, file_with(feed.bytes)}), "");
            EXPECT_GT(count_pixels(wall(), {0, 0, 400, 60}, WHITE), 100u) << feed.protocol;
            // A filled tally has 60 * 60 = 3600 pixels, so 1000 asks for a good part of it without
            // depending on its edges.
            EXPECT_GT(count_pixels(wall(), RED), 1000u) << feed.protocol;
        }
    });
}

TEST_F(ControlledCard, AVgpiFiresItsTriggerAndAVgpoIsReadBack) {
    start([&] {
        // The rectangle has a colour only for its major state, and that state depends on virtual
        // input 12 alone, so green on the wall means that the trigger fired.
        show(
            "'1':{'type':'rect','width':50,'height':50,'theme':{'major':{'bg_colour':'00FF0080'}},'data':"
            "{'type':'trigger','major':{'trig_mode':'or','faults':[{'type':'vgpi','index':12}]}}}");
        EXPECT_EQ(count_pixels(wall(), GREEN), 0u);
        talk({"feed", "imagevideo", file_with("%16S12=1%")});
        EXPECT_GT(count_pixels(wall(), GREEN), 1000u);
        GPOMgr::setVgpoBit(9, true);
        // Bit 9 is 512, which comes back as the four bytes 00 00 02 00.
        EXPECT_EQ(packet(peer(), 3, 0).data, big_endian(1 << 9, 4));
    });
}

// The other three types have their answers above and below.
TEST_F(ControlledCard, TimersAndAudienceCodesHavePacketsOfTheirOwn) {
    constexpr u8 NIELSEN_PACKET = 4;
    start([] {
        // The words stand behind the space of one whole timer, so they belong to the second, which
        // `global_timer_get` knows as number 1. The 7 is not compared; the 13, 5 and 9 must come
        // out as hours, minutes and seconds.
        const std::string words = big_endian(7, 4) + big_endian(13, 4) + big_endian(5, 4) + big_endian(9, 4);
        packet(peer(), TIMER_PACKET, 0,
               std::string(GLOBAL_TIMER_BYTES, 0) + words + std::string(GLOBAL_TIMERS_BYTES, 0));
        s32 hours, minutes, seconds;
        global_timer_get(1, &hours, &minutes, &seconds);
        EXPECT_EQ(std::tuple(hours, minutes, seconds), std::tuple(13, 5, 9));

        // The 30 before the data is its length, and the console line has to repeat it.
        packet(peer(), NIELSEN_PACKET, 0,
               big_endian(0x0A010203, 4) + big_endian(30, 2) + std::string(30, 'x'));
        EXPECT_TRUE(printed("Unknown nielsen packet received, len 30"));
    });
}

// ---- Files

TEST_F(ControlledCard, FilesGoToTheCardAndComeBack) {
    std::string content(150'000, 0);
    // The fixed seed gives the same bytes on each run, and their spread of values would show a
    // transfer that stops at a zero or alters line ends.
    std::ranges::generate(content, std::mt19937(1));
    start([&] {
        EXPECT_EQ(talk({"put", file_with(content, "Long name.bin")}), "");
        EXPECT_EQ(talk({"put", file_with("", "empty")}), "");
        // With a line end on both sides the name must fill its line, spaces and case included.
        EXPECT_NE(talk({"ls"}).find("\nLong name.bin\n"), std::string::npos);
        EXPECT_TRUE(file_read(peer(), "Long name.bin") == content);
        EXPECT_EQ(talk({"rm", "empty"}), "");
        EXPECT_EQ(talk({"get", "empty"}),
                  "refused: The card can't open empty. Nor is that an object; ./talk objects lists those.");
        EXPECT_EQ(talk({"rm", "empty"}), "refused: The card can't remove empty.");
        EXPECT_EQ(packet(peer(), 1, 2).status, 3) << "no directory is open";

        // Opens the file with a name that has no closing zero.
        EXPECT_EQ(packet(peer(), 1, 3, "rLong name.bin").status, 0) << "its end is the packet's";
        // Asks for 65,535 bytes of a file that has more; one packet brings 4092 at most, so a
        // reader has to ask repeatedly.
        EXPECT_EQ(packet(peer(), 1, 6, "\xFF\xFF").data.size(), 4092u);
    });
    // Read with mtools from the image once the card has stopped, so the check does not rest on the
    // card's own way of reading.
    EXPECT_TRUE(host("mtype -i " + path("compactflash") + " '::Long name.bin'") == content);
}

TEST_F(ControlledCard, AFileThatDoesNotFitLeavesTheFlashCardAsItWas) {
    // Lists all names and prints the content of `old`; equal output before and after means that no
    // file was added, lost or cut.
    const std::string files =
        "cd " + card.folder + " && mdir -b -i compactflash | sort && mtype -i compactflash ::old";
    // Fills the flash card up to about 2,000,000 bytes. Neither the 3 MB file fits in that, nor a
    // capture with 1280 * 720 * 3 = 2,764,800 bytes of pixels.
    host("cd " + card.folder + R"( && seq 50000 >old && mcopy -i compactflash old ::
        room=$(mdir -i compactflash | grep 'bytes free' | tr -cd 0-9)
        truncate -s $((room - 2000000)) most && mcopy -i compactflash most ::)");
    const std::string before = host(files);
    const std::string large = file_with(std::string(3 << 20, 'x'), "large");
    start([&] {
        EXPECT_EQ(talk({"put", large}), "refused: The card has no room for large.");
        // The dangerous case: the target exists, and a refusal that came after it had been emptied
        // would lose `old`.
        EXPECT_EQ(talk({"put", large, "old"}), "refused: The card has no room for old.");
        EXPECT_EQ(talk({"capture", "1", path("capture")}), "refused: The card has no room for the picture.");
    });
    EXPECT_TRUE(host(files) == before);
}

TEST_F(ControlledCard, AFontsSlotIsLockedWhileItsFileIsOpen) {
    start([] {
        // Stays open until packet 4 closes it. In between a second open gets status 1, even for
        // another font, and the reload is refused.
        EXPECT_EQ(packet(peer(), 1, 3, "rfont_3.knt").status, 0);
        EXPECT_EQ(packet(peer(), 1, 3, "rfont_4.knt").status, 1);
        EXPECT_EQ(site_command(peer(), "reload", "font_3"), "Font font_3 locked!");
        EXPECT_EQ(packet(peer(), 1, 4).status, 0);
        // Now the fonts are in use on the card's side, and opening the file fails with a status of
        // its own, 8.
        EXPECT_TRUE(FontManager::procure(2) && FontManager::procure(3));
        EXPECT_EQ(packet(peer(), 1, 3, "rfont_3.knt").status, 8);
        // Neither name belongs to a slot: one has no number, and the slots end at 12. They open
        // although the fonts are still held.
        for (const std::string name : {"font_abc.txt", "font_13.knt"}) {
            EXPECT_EQ(packet(peer(), 1, 3, "w" + name).status, 0) << name << " has no slot";
            EXPECT_EQ(packet(peer(), 1, 4).status, 0);
        }
    });
}

TEST_F(ControlledCard, LoadedFontsAndPicturesChangeTheWall) {
    const std::string picture = path("picture"),
                      font = "/usr/share/fonts/truetype/dejavu/DejaVuSerif-Bold.ttf";
    // Plain green, 64 * 64 = 4096 pixels, so a count above 3000 means that the picture is on the
    // wall nearly whole.
    host("ppmmake rgb:00/ff/00 64 64 | ppmtobmp -bpp 24 -quiet >" + picture);
    // sha256sum prints the digest and then a name; the first 64 characters are the digest, by
    // which layouts refer to a picture.
    const std::string digest = host("sha256sum <" + picture).substr(0, 64);
    start([&] {
        const struct {
            const char *slot, *method;
            std::string layout;
        } kinds[] = {
            {"background_8", "background", "'background':{'bg_mode':'centered','image':'" + digest + "'}"},
            {"image_2", "image",
             "'windows':{'1':{'type':'image','width':64,'height':64,'props':{'image':'" + digest + "'}}}"},
            {"video_loss_1", "video.loss.image",
             "'windows':{'1':{'type':'video','width':320,'height':180,'src':16,"
             "'theme':{'vidloss_mode':'image','vidloss_image':'" +
                 digest + "'}}}"},
        };
        talk({"updates"});
        for (const auto& kind : kinds) {
            // The layout names the picture before the card has it, so there is no green yet.
            // Loading it must change the wall without the layout being sent again.
            EXPECT_EQ(talk({"layout", "1", file_with(json("{" + kind.layout + "}"))}), "");
            EXPECT_EQ(count_pixels(wall(), GREEN), 0u);
            EXPECT_EQ(talk({"load", kind.slot, picture}), digest + "\n");
            sleep_ms(500);
            EXPECT_GT(count_pixels(wall(), GREEN), 3000u) << kind.slot;
            // jq -j puts the two strings side by side, hence the expected text without a
            // separator.
            EXPECT_EQ(host("jq -j '.method, .params.checksum'", talk({"updates"})),
                      "update.set."s + kind.method + digest);
        }

        show("'1':{'type':'label','width':400,'height':60,'props':{'font_size':6,'text':'Studio'}}");
        const board::Picture before = wall();
        const std::string loaded = talk({"load", "font_1", font});
        EXPECT_EQ(loaded, host("sha256sum <" + font).substr(0, 64) + "\n");
        EXPECT_FALSE(wall() == before);
        // jq -r ends its output with a line end, as `loaded` does, so the digests compare equal as
        // they are.
        EXPECT_EQ(host("jq -r .params.checksum", talk({"updates"})), loaded);
        EXPECT_EQ(talk({"load", "font_1", picture}),
                  "refused: The card can't show " + picture + ": it is no font.");
    });
}

TEST_F(ControlledCard, PicturesThatTheCardCannotShowAreNotLoaded) {
    // Makes a file of black 24-bit pixels and then overwrites the bit count, 16 bits at offset 28
    // of a BMP. With 32 there, 8 by 8 pixels call for 256 bytes where the file has 192, which is
    // why that case ends too early.
    const auto file = [&](u32 width, u32 height, bmp_order order, u32 bits = 24) {
        std::string bytes(bmp_file_bytes(width, height), 0);
        u8* const header = reinterpret_cast<u8*>(bytes.data());
        bmp_write_header(header, width, height, order);
        store_le16(header + 28, u16(bits));
        return bytes;
    };
    const struct {
        std::string bytes;
        const char* why;
    } cases[] = {
        {file(8, 8, BMP_TOP_DOWN), "its lines run from top to bottom"},
        {file(8, 8, BMP_BOTTOM_UP, 16), "it is no BMP with 24 or 32 bits a pixel"},
        {file(8, 8, BMP_BOTTOM_UP, 32), "it ends too early"},
        {file(641, 480, BMP_BOTTOM_UP), "it has too many pixels"},
        {"BM", "it ends too early"},
    };
    start([&] {
        for (const auto& c : cases) {
            // The tool turns the file down by itself, so this alone says nothing about the card;
            // `slot_load` then sends the same bytes without that check.
            EXPECT_EQ(talk({"load", "image_3", file_with(c.bytes)}),
                      "refused: The card can't show " + path("file") + ": " + c.why + ".");
            // The card's own reader is of the same opinion.
            slot_load(peer(), "image_3", c.bytes);
            EXPECT_TRUE(printed("Image Manifest: failed to load image 'cf:image_3.bmp'")) << c.why;
            // The next case waits for the same console line, and would find this one if it stayed.
            clear_console();
        }
        // The same 641 by 480 that is too large for an image slot is accepted as a background.
        talk({"load", "background_3", file_with(file(641, 480, BMP_BOTTOM_UP))});
        EXPECT_NE(talk({"rpc", "get.backgrounds"}).find(json("{'slot':3,'checksum':'")), std::string::npos);
    });
}

TEST_F(ControlledCard, ABrokenLayoutIsRefusedWithAHint) {
    start([&] {
        EXPECT_EQ(talk({"layout", "1", file_with("{")}),
                  "refused: Parse error; a string has over 95 bytes, or this shows the place: jq . " +
                      path("file"));
        // Exactly 128 KB of spaces, the smallest length that is refused.
        EXPECT_EQ(talk({"layout", "1", file_with(std::string(128 << 10, ' '))}),
                  "refused: " + path("file") + " is too long: a layout has less than 128 KB.");
    });
}

TEST_F(ControlledCard, SiteCommandsSayWhatTheyDo) {
    // The order matters at the end: the burst of five frames is still running when capture_2 is
    // asked for, which makes it busy. The numbers 0, 9, 13 and 5 lie just outside their ranges.
    constexpr struct {
        const char *command, *parameter, *reply;
    } cases[] = {
        {"reload", "image_0", "Unknown resource\n"},
        {"reload", "background_9", "Unknown resource\n"},
        {"reload", "clock_1", "Unknown resource\n"},
        {"reload", "font_13", "Unknown resource\n"},
        {"reload", "font_12.knt", "Reloaded font_12.knt"},
        {"reloads", "", "Unknown command"},
        {"capture_5", "single", "Capture refused"},
        {"capture_1", "", ""},
        {"getcapturestatus", "", "No active captures"},
        {"capture_1", "burst_5 NTP y1_100",
         "Initiating 5 frame burst capture marked with NTP timestamps with crop values , crop values:"
         "y1=100 y2=End x1=0 x2=End"},
        {"capture_2", "single", "Busy: capture in progress"},
    };
    start([&] {
        for (const auto& c : cases) EXPECT_EQ(site_command(peer(), c.command, c.parameter), c.reply);
    });
}

// ---- Pictures

TEST_F(ControlledCard, CapturesAndThumbnailsShowTheInputInItsColours) {
    // Converts a BMP to raw RGB on the host and takes the pixels from the end of that text, so
    // only the header's beginning is compared and its length does not matter.
    const auto read = [&](const char* name, unsigned width, unsigned height) {
        const std::string pixels = host("bmptopnm -quiet " + path(name));
        board::Picture picture(width, height);
        EXPECT_TRUE(pixels.starts_with("P6\n" + std::to_string(width) + " " + std::to_string(height) + "\n"));
        for (size_t i = 0, at = pixels.size() - 3 * picture.pixels.size(); at < pixels.size(); at += 3)
            picture.pixels[i++] = {u8(pixels[at]), u8(pixels[at + 1]), u8(pixels[at + 2])};
        return picture;
    };
    start([&] {
        show("'1':{'type':'video','width':1280,'height':720,'src':1,'theme':{'bdr_width':0}}");
        // The input fills the wall without a border, so a point has the same place on the wall and
        // in the capture.
        const board::Rgb red = wall().at(280, 360);
        ASSERT_GT(red.r, red.b + 80) << "the test card's red bar";
        ASSERT_EQ(talk({"capture", "1", path("capture")}), "");
        const board::Rgb captured = read("capture", 1280, 720).at(280, 360);
        // The three differences together may reach 15, which leaves room for rounding between
        // colour formats but not for swapped channels.
        EXPECT_LT(abs(captured.r - red.r) + abs(captured.g - red.g) + abs(captured.b - red.b), 16);
        ASSERT_EQ(talk({"thumbnail", "1", path("thumbnail")}), "");
        // The command counts inputs from 1, `shows_input` from 0.
        EXPECT_TRUE(shows_input(read("thumbnail", 320, 180), 0));
    });
}

TEST_F(ControlledCard, ThumbnailsHaveAnySizeThatFits) {
    start([] {
        // A request is 16 bytes: the command 1 with three zeros, then input, width and height with
        // the high byte first.
        const auto capture = [](u32 input, u32 width, u32 height) {
            return peer().ask(THUMBNAIL_CHANNEL, "\1\0\0\0"s + big_endian(input, 4) + big_endian(width, 4) +
                                                     big_endian(height, 4));
        };
        EXPECT_EQ(peer().ask(THUMBNAIL_CHANNEL, "\0"s), big_endian(36, 4));
        // Each refusal is a single zero byte: input 36 is one past the last, a width is 0, one is
        // 2049, and 600 by 600 has too many pixels although each side is allowed.
        EXPECT_EQ(capture(36, 8, 8) + capture(0, 0, 8) + capture(0, 2049, 8) + capture(0, 600, 600),
                  "\0\0\0\0"s);
        EXPECT_EQ(capture(0, 8, 8), "\1");
        EXPECT_EQ(peer().ask(THUMBNAIL_CHANNEL, "\2\7"), "\0\7\0\0"s);
        // One thumbnail is handled at a time, so a second request is refused until the first has
        // been fetched.
        EXPECT_EQ(capture(1, 8, 8), "\0"s) << "the first one waits";
        // 54 bytes of header and 640 * 360 * 3 = 691,200 of pixels.
        EXPECT_EQ(thumbnail(peer(), 20, 640, 360).size(), 691'254u);
        const std::string odd = thumbnail(peer(), 0, 5, 4);
        ASSERT_EQ(odd.size(), 54 + 4 * 16u);
        // Five pixels take 15 bytes and a BMP line is filled up to 16. For row 1 the index is 69 =
        // 54 + 15, the filler byte, which must be zero and not a leftover.
        for (size_t row = 1; row <= 4; ++row) EXPECT_EQ(odd[53 + 16 * row], 0);
    });
}

// ---- The reboot channel

TEST_F(ControlledCard, TakesTheTimeAndTheAddresses) {
    start([] {
        s64 time;
        talk({"time"});
        sleep_ms(1100);
        sntp_get_time(&time);
        EXPECT_NEAR(double(time), double(std::time(nullptr)), 30)
            << "the card's clock runs ahead of the host's";

        const auto address = [](u32 port) { return netcfg_get_ip(port); };
        const std::string both = "PORTIP??10.0.0.1\0.......10.0.0.2\0"s;
        EXPECT_EQ(peer().ask(REBOOT_CHANNEL, both), both);
        EXPECT_EQ(address(1), 0x0A000002u);

        // Gives port 1 a value that differs from the one in the earlier message. If the card read
        // past the end of the short message into old bytes, port 1 would return to 10.0.0.2.
        netcfg_set_ip_text("10.0.0.3", 1);
        peer().ask(REBOOT_CHANNEL, "PORTIP??10.0.0.4");
        EXPECT_EQ(address(0), 0x0A000004u);
        EXPECT_EQ(address(1), 0x0A000003u) << "a short message takes nothing from the one before";
    });
}

TEST_F(ControlledCard, TakesNoTimeFromAClockThatStandsStill) {
    start([] {
        tm february_31 = {};  // stops the chip
        february_31.tm_year = 124;
        february_31.tm_mon = 1;
        february_31.tm_mday = 31;
        rtc_set_time(board_clock, &february_31);
        s64 before, after;
        sntp_get_time(&before);
        talk({"time"});
        // Long enough for a running clock to tick; as this one does not, the card must report it
        // and keep its own time, which moves on by about two seconds.
        sleep_ms(2100);
        sntp_get_time(&after);
        EXPECT_NEAR(double(after), double(before), 3);
        EXPECT_TRUE(printed("SNTP Error: the clock stands still!"));
        EXPECT_EQ(peer().ask(REBOOT_CHANNEL, "NVERASE"), big_endian(0, 4));
    });
}

TEST_F(ControlledCard, StaysInItsModeWhenTheSwitchesAreSetForTheNextStart) {
    start([] {
        constexpr u32 SWITCHES = 1, BUTTONS_UP = 0x700;
        // The button bits lie above the switches and must not appear in the answer, which is 9
        // alone. The mode was chosen at the start and stays.
        board::spartan().show(SWITCHES, BUTTONS_UP | 9);
        EXPECT_EQ(peer().ask(REBOOT_CHANNEL, "NVERASE"), big_endian(9, 4));
        EXPECT_FALSE(in_safe_mode());
    });
}

TEST_F(ControlledCard, RebootsUnlessItIsBeingUpgraded) {
    start(
        [] {
            // Repeating the request must do no harm: the reboot lock is taken by the first, and
            // the others are answered alike.
            for (int twice = 0; twice < 3; ++twice) EXPECT_EQ(peer().ask(REBOOT_CHANNEL, "PREPUP"), "PREPUP");
            Mpi_mutex lock = {MPI_LOCK_REBOOT};
            EXPECT_FALSE(Mpi_try_lock(&lock));
            upgrade_in_progress = true;
            talk({"reboot"});
            // An answer after the refused reboot shows that the card is still running.
            EXPECT_EQ(peer().ask(REBOOT_CHANNEL, "NVERASE"), big_endian(0, 4));
            EXPECT_TRUE(printed("attempt to reset while upgrade in progress"));
            upgrade_in_progress = false;
            talk({"reboot"});
            // The reset comes during this wait, and `End::RESET` below makes it the expected end
            // of the test.
            sleep_s(5);
        },
        board::End::RESET);
}

// ---- A peer that misbehaves

TEST_F(ControlledCard, SurvivesDamagedMessagesAndAPeerThatStops) {
    // The frame of the packet and RPC channels: type, flags, the length in two bytes and the data,
    // so the data must stay below 64 KB.
    const auto chunk = [](char type, char flags, const std::string& data) {
        return std::string{type, flags} + big_endian(data.size(), 2) + data;
    };
    // Well-formed starting points for the damage, so that many changed messages get past the first
    // checks and reach the code behind them.
    const std::pair<unsigned, std::string> samples[] = {
        {PACKET_CHANNEL, chunk(0, 0, "\3\7")},
        {PACKET_CHANNEL, chunk(0, 1, "\2\0\0\x10\x0E\0\0\0\0\0\3\0\xD5\0\4\0FIVE"s)},
        {PACKET_CHANNEL, chunk(1, 0, "/")},
        {PACKET_CHANNEL, chunk(1, 3, "wnotes")},
        {PACKET_CHANNEL, chunk(1, 6, "\1\1")},
        {PACKET_CHANNEL, chunk(1, 8, "bytes")},
        {PACKET_CHANNEL, chunk(1, 9, "reload"s + std::string(26, 0) + "image_1")},
        {PACKET_CHANNEL, chunk(2, 0, std::string(208, 1))},
        {PACKET_CHANNEL, chunk(4, 0, "\0\0\0\1\0\x20"s + std::string(32, 1))},
        {REBOOT_CHANNEL, "PORTIP..10.0.0.1"},
        {RPC_CHANNEL,
         chunk(1, 0,
               rpc_request("set.output.layout", json("{'output_id':1,'layout':{'windows':{'1':"
                                                     "{'type':'video','width':64,'height':36,'src':1}}}}")))},
        {RPC_CHANNEL, chunk(1, 2, "{")},
        {RPC_CHANNEL, chunk(4, 0, "")},
        {THUMBNAIL_CHANNEL, "\1\0\0\0\0\0\0\1\0\0\0\x21\0\0\0\x11"s},
        {THUMBNAIL_CHANNEL, "\2"},
    };
    start([&] {
        std::mt19937 random(1);
        for (int round = 0; round < 1500; ++round) {
            // A copy, so damage does not add up in `samples`. The generator's fixed seed repeats
            // the same sequence of messages on each run.
            auto [channel, message] = samples[random() % std::size(samples)];
            for (u32 n = random() % 3; n--;) message[random() % message.size()] = char(random());
            // One message in four gets a new length: usually it is cut somewhere, and one time in
            // twenty it may grow to 4096 bytes, filled up with x.
            if (random() % 4 == 0)
                message.resize(1 + random() % (random() % 20 ? message.size() : 4096), 'x');
            peer().send(channel, message);
            peer().receive(channel, 2);
        }
        // Lets late answers run out before the peer takes over again, so that they are not
        // mistaken for replies to what follows.
        for (int i = 0; i < 300; ++i) peer().receive(REBOOT_CHANNEL, 50);
        peer().take_over();

        // The flags mark a request whose rest never comes. After 11 seconds the card must have
        // dropped it, or the ping would be read as its continuation.
        peer().ask(RPC_CHANNEL, chunk(1, 2, "{'half"));
        sleep_s(11);
        EXPECT_EQ(rpc_result(peer(), "ping"), "\"pong\"");
        peer().send(RPC_CHANNEL, chunk(1, 0, rpc_request("set.input.name", json("{'input_id':1}"))));
        sleep_ms(100);
        peer().take_over();  // its notification too
        show("'1':{'type':'video','width':1280,'height':720,'src':3,'theme':{'bdr_width':0}}");
        EXPECT_TRUE(shows_input(wall(), 2));

        thumbnail(peer(), 0, 640, 360);
        // The 640 by 360 thumbnail is far longer than one chunk, so leaving after the first
        // abandons it halfway. After the wait the channel must answer afresh and take a new size:
        // 54 + 120 * 90 * 3 = 32,454 bytes.
        EXPECT_EQ(peer().ask(THUMBNAIL_CHANNEL, "\2").size(), 65'535u) << "the first of its chunks";
        sleep_s(11);
        EXPECT_EQ(peer().ask(THUMBNAIL_CHANNEL, "\0"s), big_endian(36, 4));
        EXPECT_EQ(thumbnail(peer(), 0, 120, 90).size(), 32'454u);
    });
}

}  // namespace mv
