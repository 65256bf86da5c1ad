/*
 * Feeds display messages in the TSL and Image Video protocols to their readers and compares the
 * records left in the display store, and often the console output, with expected text. TSL packets
 * stand alone, whereas an Image Video reader keeps its state in a VgpiState, so a stream may be
 * cut anywhere and a half message survives until the reader is started again. The tables hold
 * well-formed and broken input side by side; the later tests damage these samples at random and
 * then check that a good message still gets through.
 */
#include <memory>
#include <random>

#include "libmv/protocols/vgpi_store.h"
#include "tests/libmv/protocols/umd_test.h"
#include "tests/support/started_card.h"
#include "tests/support/texts.h"

namespace mv {
namespace {

using namespace std::string_literals;
using Tsl = CardTest;
using ImageVideo = CardTest;

// In the TSL 5.0 headers below, a 1 in the fourth byte announces text of 16 bits a character; the
// text length is still counted in bytes.
constexpr u32 V31 = UMD_PROTOCOL_TSL31, V40 = UMD_PROTOCOL_TSL40, V50 = UMD_PROTOCOL_TSL50;
const std::string BYTES = "\0\0\0\0\0\0"s, UTF16 = "\0\0\0\1\0\0"s;  // headers of TSL 5.0
const std::string LONG_TEXT = "abcdefghijklmnopqrstuvwxyz012345";    // a full line

// ---- TSL

TEST_F(Tsl, MessagesLeaveTheirRecords) {
    // A TSL 5.0 packet holds several messages, so one that is refused or too long must still be
    // skipped by its full length to find the next. Number 0x1000 is one past the last display and
    // leaves no record. A message cut short is dropped, but those before it stay.
    const struct {
        u32 protocol;
        std::string packet, records;
    } cases[] = {
        // clang-format off
        {V31, "\x85\x01" "CAMERA 1  ON AIR", "5: line0='CAMERA 1  ON AIR' length=16 just=1 tally=2,1"},
        {V31, "\x05\xFE" "!\x7F\r\xC4\0\x80~ 89abcdef"s, "133: line0='!\x7F    ~ 89abcdef' length=16 just=1 tally=1,2"},
        {V31, "\xFF\x03" "the first one   " "\x81\x03" "not the second  ",
         "127: line0='the first one   ' length=16 just=1 tally=2,2"},
        {V31, "\x85\x01" "one byte short ", ""},
        {V40, "\x80\xFF" "VTR 2           " "\xEE\xEE\x26\x00"s,
         "0: line0='VTR 2           ' length=16 just=1 color=85 tally=3,3,1,1"},
        {V40, "\x7F\x00" "VTR 3           " "\x00\x02\xDB\x38"s,
         "255: line0='VTR 3           ' length=16 just=1 color=170 color2=170 tally=2,4,4,1"},
        {V40, "\x80\x00" "one byte short  " "\x00\x02\x26"s, ""},
        {UMD_PROTOCOL_ECHO, "\x80\x00" "no TSL at all   " "\x00\x02\x26\x00"s, ""},

        {V50, "\xEE\xEE\0\xFE\xEE\xEE" "\xFF\x0F" "\xDE\xFF" "\3\0" "K\xD6L"s,
         "4095: line0='KÖL' length=3 just=4 color=255 tally=2,3"},
        {V50, UTF16 + "\2\1" "\x04\0" "\6\0" "1\0" "\xAC\x20" "\x16\x04"s,
         "258: line0='1€Ж' length=3 just=4 color=85 tally=1,1"},
        {V50, UTF16 + "\1\0" "\0\0" "\4\0" "\x3D\xD8\x00\xDE"s,  // surrogates stay two cells
         "1: line0='\xED\xA0\xBD\xED\xB8\x80' length=2 just=4 tally=1,1"},
        {V50, BYTES + "\2\0\1\0\3\0one" "\1\0\0\0\1\0x" "\2\0\0\0\0\0"s,
         "1: line0='x' length=1 just=4 tally=1,1\n2: just=4 tally=1,1"},
        {V50, BYTES + "\1\0\0\0\x00\xFF"s + repeated(0xFF00 / 32, LONG_TEXT) + "\2\0\0\0\1\0x"s,
         "1: line0='" + LONG_TEXT + "' length=32 just=4 tally=1,1\n2: line0='x' length=1 just=4 tally=1,1"},
        {V50, BYTES + "\x00\x10\0\0\1\0x" "\xFE\xFF\0\0\1\0y" "\3\0\0\0\1\0z"s,
         "3: line0='z' length=1 just=4 tally=1,1"},
        {V50, BYTES + "\1\0\0\0\1\0x" "\2\0\0\0\4\0cut"s, "1: line0='x' length=1 just=4 tally=1,1"},
        {V50, BYTES + "\1\0\0\0\1\0x" "\2\0\0\0\0"s, "1: line0='x' length=1 just=4 tally=1,1"},
        {V50, BYTES, ""},
        {V50, "\0\0\1\0\0\0" "\1\0\0\0\1\0x"s, ""},
        // clang-format on
    };
    run([&] {
        clear_console();
        for (const auto& c : cases) {
            empty_the_store();
            send(c.protocol, c.packet);
            EXPECT_EQ(written(), c.records) << "case " << &c - cases;
        }
        // Only the wrong version is reported; short packets and unknown displays are dropped in
        // silence.
        EXPECT_EQ(lines(), "Error: TSL 5.0 version of '1' expecting '0'\n");
    });
}

// The first message sets both colours and all four tallies of display 7. The broadcast to 0xFFFF
// carries a text, one colour and two tallies, so color2=255 and the last two tallies, 4 and 4,
// must outlive it.
TEST_F(Tsl, BroadcastReachesEveryDisplayAndKeepsWhatItDoesNotCarry) {
    run([] {
        empty_the_store();
        send(V40, "\x87\0a longer text   \0\2\x3F\x3F"s);
        send(V50, BYTES + "\xFF\xFF\x10\0\3\0OFF"s);
        for (u32 id = 0; id < UMD_IDS; ++id) {
            ASSERT_TRUE(umd_needs_service(id)) << id;
            ASSERT_EQ(record_of(id).umd_line0[2], u32('F')) << id;
        }
        EXPECT_EQ(shown(7), "line0='OFF' length=3 just=4 color2=255 tally=2,1,4,4");
    });
}

// ---- Image Video

struct Stream {
    std::string bytes, records, console = "";
};

// Just as many digits as the reader keeps, with the value 7. Two more digits are refused one by
// one, which gives the two complaints in the table.
const std::string DIGITS_1000 = repeated(999, "0") + "7";
const Stream STREAMS[] = {
    // clang-format off
    {"%1D%SHello%Z%Snobody%Z", "1: line0='Hello' length=5"},
    {"%1DHello%Z", ""},
    {"%1D%SHello", ""},
    {"%1D%-2D%-4095D%Sx%Z", "1: line0='x' length=1\n2: line0='x' length=1\n4095: line0='x' length=1"},
    {"%1D%+2D%Sx%3D%2Sy%Z", "2: line0='x' length=1\n3: line1='y' length=1"},
    {"%1D%4096D%Sx%Z", "", "displayId is out of range: 4096\n"},
    {"%0D%-2147483648D%Sx%Z", "0: line0='x' length=1", "displayId is out of range: 2147483647\n"},
    {"%4294967297D%Sx%Z", "", "displayId is out of range: 2147483647\n"},
    {"%" + DIGITS_1000 + "12D%Sx%Z", "7: line0='x' length=1", repeated(2, "ERR: msg too long!\n")},
    // Lines and their text
    {"%1D%7S100%% ü%Z", "1: line0='100% ü' line1='100% ü' line2='100% ü' length=6"},
    {"%1D%1Sa%4Sb%9Sc%Z", "1: line0='a' line2='ab' length=2"},
    {"%1D%S~%5P%A%1x%1-!%Z", "1: line0='~!' length=2"},
    {"%1D%S" + repeated(20, LONG_TEXT) + "%Z", "1: line0='" + LONG_TEXT + "'"},
    // Settings
    {"%1D%2S%300C%20F%300T%3J%Z", "1: just=0,3 color=0,255 flash=20 tally_flash=255"},
    {"%1D%5S%9C%9F%2J%Z%1D%S%C%T%4J%Z", "1: just=0,0,2 color=0,0,9 flash=9"},
    {"%1D%2J%2Sx%Z", "1: line1='x' length=1 just=2"},
    // Tallies
    {"%1D%23E%40E", "1: tally=0,4,0,1",
     "got an DRN_TALLY_COLOUR command: parm 23, parmIdx 2\n tally 2, color_code 3\n"
     "got an DRN_TALLY_COLOUR command: parm 40, parmIdx 2\n tally 4, color_code 0\n"},
    {"%1D%53E%14E%01E%1E%E", "",
     "got an DRN_TALLY_COLOUR command: parm 53, parmIdx 2\n tally 5, color_code 3\n"
     "got an DRN_TALLY_COLOUR command: parm 14, parmIdx 2\n tally 1, color_code 4\n"
     "got an DRN_TALLY_COLOUR command: parm 01, parmIdx 2\n tally 0, color_code 1\n"},
    {"%1D%1O%10O%2D%5O%6O%3D%3O%9O%4D%2O", "1: tally=1,7\n2: tally=7,1\n3: tally=5,6\n4: tally=2"},
    {"%1D%Sa%11Ob%O", "1: line0='a' length=1"},
    // Data
    {"%1D%Sa%3L123b%-2U12c%0Ld%5Ve%V1f%Z", "1: line0='abcdef' length=6"},
    {"%1D%S%9Ldata%Cx%2000000000U" + repeated(2000, "-") + "%Z", "1: line0='x' length=1"},
    {"%1D%S%3Qabcx%Z", "1: line0='x' length=1", "parse_char_map_cmd_data - length of parameter is not an even number\n"},
    {"%1D%S%2V5x%Z", "1: line0='x' length=1 type=0,5 value=0,5 hour=0,-1 min=0,-1 sec=0,-1 msec=0,-1"},
    {"%1D%Sx%16S1=1%Z", "1: line0='x' length=1"},
    // clang-format on
};

// The start prints a line of its own, so a test that compares the console clears it after this
// call.
std::unique_ptr<VgpiState> started_reader(u32 protocol = UMD_PROTOCOL_IMAGE_VIDEO) {
    auto reader = std::make_unique<VgpiState>();
    umd_store_clear();
    umd_image_video_init(reader.get(), protocol, 0);
    return reader;
}

TEST_F(ImageVideo, StreamsLeaveTheirRecordsWhereverTheyAreCut) {
    run([] {
        for (const Stream& s : STREAMS) {
            // The whole stream, single bytes and pieces of three must give the same records and
            // complaints. This cuts numbers, commands and the two bytes of "ü" in the middle.
            for (const size_t packet : {s.bytes.size(), size_t(1), size_t(3)}) {
                const auto reader = started_reader();
                clear_console();
                for (size_t at = 0; at < s.bytes.size(); at += packet)
                    feed(*reader, s.bytes.substr(at, packet));
                EXPECT_EQ(written(), s.records) << s.bytes;
                EXPECT_EQ(lines(), s.console) << s.bytes;
            }
        }
    });
}

TEST_F(ImageVideo, WorksBeforeItsStartAndAStartForgetsAHalfMessage) {
    run([] {
        clear_console();
        // Static storage is zeroed, and the reader has to work from that state without being
        // started. A %D without a number selects every display, hence the checks of the first and
        // the last.
        static VgpiState reader;
        feed(reader, "%D%Sall%Z%5D%Shalf%1");
        EXPECT_EQ(shown(0), "line0='all' length=3");
        EXPECT_EQ(shown(4095), "line0='all' length=3");

        umd_image_video_init(&reader, UMD_PROTOCOL_IMAGE_VIDEO, 0);
        EXPECT_EQ(lines(), "Ready to accept ImageVideo Protocol\n");
        // If the "%1" before the restart were still remembered, this "D" would complete it and
        // select display 1.
        feed(reader, "D%S%Z");
        EXPECT_EQ(written(), "");
        const UmdRecord record = record_of(4095);
        // Cells are counted from 1 here and the map from 0. The default map is not the identity:
        // cell 21 has code 25.
        for (const auto& [cell, code] : {std::pair{1, 1u}, {20, 20}, {21, 25}, {25, 33}, {28, 36}, {31, 67}})
            EXPECT_EQ(record.char_map[cell - 1], code);
    });
}

TEST_F(ImageVideo, CharacterMapTakesNoMorePairsThanItHasEntries) {
    run([] {
        const auto reader = started_reader();
        // The length counts hexadecimal digits, two for each entry: 4 digits set two entries, and
        // the third keeps its default of 3. 1200 digits make 600 pairs for 31 entries, so the
        // surplus has to be swallowed without reaching the text or the rest of the record.
        feed(*reader, "%1D%4Q0A1b%Z%2D%Stext%1200Q" + repeated(600, "7F") + "%Z");
        EXPECT_EQ(written(), "1: \n2: line0='text' length=4");
        const UmdRecord few = record_of(1), many = record_of(2);
        EXPECT_EQ(std::vector(few.char_map, few.char_map + 3), (std::vector<u32>{0x0A, 0x1B, 3}));
        EXPECT_EQ(std::vector(many.char_map, many.char_map + 31), std::vector<u32>(31, 0x7F));
    });
}

TEST_F(ImageVideo, VariantsHaveTheirTimesAndOneDialectChangesATextInPlace) {
    // In the dialect "~" stands for 1, even inside a number, and display 0 means all displays. %P
    // moves to a cell of the text that is already there: "CAMERA 9" with "-2" at cell 3, cut by
    // %-1P, becomes "CAM-2". Writing before any %P replaces the old text instead.
    constexpr u32 PLAIN = UMD_PROTOCOL_IMAGE_VIDEO, DIALECT = UMD_PROTOCOL_HARRIS_IMAGE_VIDEO;
    const std::string camera = "%1D%SCAMERA 9%Z";
    // In variant 0 the time is eight digits, then two that are ignored, then the type: 13050924 99
    // 3 is 13:05:09 and 24 with type 3. Type 6 turns the same eight digits into a date, kept as
    // one number, with the time fields at -1. Variant 1 puts separators into the time.
    const struct {
        u32 protocol, variant;
        std::string bytes, record;
    } cases[] = {
        {PLAIN, 0, "%1D%1V1305092499399%Z", "type=3 value=-1 hour=13 min=5 sec=9 msec=24"},
        {PLAIN, 1, "%1D%1V13:05:09.2499999%Z", "type=9 value=-1 hour=13 min=5 sec=9 msec=24"},
        {PLAIN, 0, "%1D%1V2024031099699%Z", "type=6 value=20240310 hour=-1 min=-1 sec=-1 msec=-1"},
        {PLAIN, 0, "%1D%S~%3P%Z", "line0='~' length=1"},
        {DIALECT, 0, "%~D%S~\x7F%Z", "line0='1I' length=2"},
        {DIALECT, 0, "%0D%Sall%Z", "line0='all' length=3"},
        {DIALECT, 0, camera + "%1D%S%7C%Z", "line0='CAMERA 9' length=8 color=7"},
        {DIALECT, 0, camera + "%1D%S%3P-2%-1P%Z", "line0='CAM-2' length=5"},
        {DIALECT, 0, camera + "%1D%S%10PX%Z", "line0='CAMERA 9  X' length=11"},
        {DIALECT, 0, camera + "%1D%S %3PX%Z", "line0='   X' length=4"},
        {DIALECT, 0, "%1D%Sa%99999Px%Z", "line0='a" + repeated(31, " ") + "'"},
    };
    run([&] {
        for (const auto& c : cases) {
            const auto reader = started_reader(c.protocol);
            image_video_set_variant(reader.get(), c.variant);
            feed(*reader, c.bytes);
            EXPECT_EQ(shown(1), c.record) << c.bytes;
        }
    });
}

TEST_F(ImageVideo, SetsVgpis) {
    const std::string none = "VgpiState::set_vgpi_state: vgpi ", bad = "Bad vgpi command: ";
    // A command is a number, "=" and one digit, with nothing between commands: "12=113=04096=1" is
    // 12 on, 13 off and 4096 on. The last one waits for the "%", so "12=1" alone does nothing. In
    // "1=12=1x3=1" the first is carried out, but the "x" spoils "2=1" and what follows up to the
    // "%". Complaints quote at most 1000 characters.
    const struct {
        std::string bytes;
        std::vector<u32> on;  // 13 was on before
        std::string console = "";
    } cases[] = {
        {"12=1%", {12, 13}},
        {"12=113=04096=1%16S1=1%", {1, 12, 4096}},
        {"12=1", {13}},
        {"0=14097=1%", {13}, none + "0 does not exist\n" + none + "4097 does not exist\n"},
        {"4294967297=1%", {13}, none + "2147483647 does not exist\n"},
        {DIGITS_1000 + "99=1%", {7, 13}},
        {"12=5%16S7%16S7=%", {13}, bad + "12=5\n" + bad + "7\n" + bad + "7=\n"},
        {"1=12=1x3=1%16S4=1%", {1, 4, 13}, bad + "1=12=1x3=1\n"},
        {"=1%", {13}, bad + "=1\n"},
        {"%Z%=1D%16S2=1%", {2, 13}, bad + "%Z%=1D\n"},
        {repeated(1500, "x") + "%", {13}, bad + repeated(1000, "x") + "\n"},
    };
    run([&] {
        const auto reader = std::make_unique<VgpiState>();
        for (const auto& c : cases) {
            umd_image_video_init(reader.get(), UMD_PROTOCOL_IMAGE_VIDEO, 0);
            vgpi_store_clear();
            // Setting 13 beforehand shows both that "13=0" clears it and that bad commands leave
            // it alone. The store counts from 0, the protocol from 1.
            vgpi_state_set(13 - 1, true);
            clear_console();
            feed(*reader, "%16S" + c.bytes);
            std::vector<u32> on;
            for (u32 n = 0; n < NUM_VGPIS; ++n)
                if (vgpi_state_get(n)) on.push_back(n + 1);
            EXPECT_EQ(on, c.on) << c.bytes;
            EXPECT_EQ(lines(), c.console) << c.bytes;
        }
    });
}

// ---- Whatever comes

std::string damaged(std::string bytes, std::mt19937& random) {
    static constexpr char LIKELY[] = "%%%%0123456789-=CDEFJLOPQSTUVZ\0\1\xFF";
    for (u32 n = random() % 6; n--;) {
        // The size less one leaves out the closing zero byte of the literal; the zero before \1 is
        // meant and stays.
        const char c = random() % 2 ? char(random()) : LIKELY[random() % (sizeof LIKELY - 1)];
        bytes.replace(random() % (bytes.size() + 1), random() % 2, 1 + random() % 2, c);
    }
    return random() % 2 ? bytes : bytes.substr(0, random() % (bytes.size() + 1));
}

TEST_F(Tsl, DamagedPacketsDoNoHarm) {
    // The third sample announces 0x41 = 65 bytes of 16-bit text, an odd number, and more than a
    // line holds. The empty one lets packets grow from nothing.
    const std::string samples[] = {"\x85\1CAMERA 1  ON AIR\0\2\x26\0"s,
                                   BYTES + "\2\0\1\0\3\0one\1\0\0\0\1\0x"s,
                                   UTF16 + "\1\0\0\0\x41\0"s + repeated(3, LONG_TEXT), ""};
    run([&] {
        // The fixed seed makes a failure repeatable, so the damage is the same on each run of a
        // build.
        std::mt19937 random(1);
        for (int i = 0; i < 20000; ++i)
            for (const u32 protocol : {V31, V40, V50}) send(protocol, damaged(samples[i % 4], random));
        for (u32 id = 0; id < UMD_IDS; ++id) ASSERT_LE(record_of(id).line_length, UMD_LINE_CELLS);
        // Damaged packets may have left values in any record, including fields that the next
        // messages do not carry, so the store is emptied before the exact comparison.
        empty_the_store();
        send(V50, samples[1]);
        send(V40, samples[0]);
        EXPECT_EQ(shown(2), "line0='one' length=3 just=4 tally=1,2");
        EXPECT_EQ(shown(5), "line0='CAMERA 1  ON AIR' length=16 just=1 color=85 tally=3,3,1,1");
    });
}

TEST_F(ImageVideo, UnderstandsAMessageAfterAnyDamage) {
    card.time_limit = 0;  // the complaints take their time on the console
    run([] {
        std::mt19937 random(1);
        for (const u32 protocol : {UMD_PROTOCOL_IMAGE_VIDEO, UMD_PROTOCOL_HARRIS_IMAGE_VIDEO}) {
            const auto reader = started_reader(protocol);
            if (protocol != UMD_PROTOCOL_IMAGE_VIDEO) image_video_set_variant(reader.get(), 1);
            for (u32 i = 0; i < 1500; ++i) {
                const std::string junk = damaged(STREAMS[random() % std::size(STREAMS)].bytes, random);
                // The name is new in each round, so a text left over from the round before cannot
                // pass. Only the start of the record is compared, because the junk may have left
                // colours or tallies on display 9.
                const std::string name = "CAM " + std::to_string(1000 + i);
                feed(*reader, junk + "0%Z%Z" + "%9D%S" + name + "%Z");  // a digit and a "%" end any mode
                ASSERT_EQ(shown(9).substr(0, 16), "line0='" + name + "'") << junk;
            }
        }
    });
}

TEST_F(StartedCard, EveryReaderPutsATextAndATallyIntoTheStore) {
    // Each message gives its display a first tally of 2 in its own way: %2O, control bit 0 in 3.1,
    // and 0x10 in 4.0 and 5.0, where bits 4 and 5 hold 1 and 1 + 1 = 2. Input 12 of the stream is
    // bit 11 of the first state word.
    start([] {
        static VgpiState reader;
        feed(reader, "%1D%SCAM 1%2O%Z%16S12=1%");
        send(V31, "\x82\1CAM 2           ");
        send(V40, "\x83\0CAM 3           \0\2\x10\0"s);
        send(V50, BYTES + "\4\0\x10\0\5\0CAM 4"s);
        for (u32 id = 1; id <= 4; ++id) {
            EXPECT_EQ(shown(id).substr(0, 12), "line0='CAM " + std::to_string(id));
            EXPECT_EQ(umd_get_tally(id, 0), 2u);
        }
        EXPECT_EQ(vgpi_states_word_get(0), 1u << 11);
    });
}

}  // namespace
}  // namespace mv
