// The card's scalers, programmed by hand: none of the firmware's geometry is in these tests.
#include "board/fpga/fpga.h"
#include "board/fpga/scalers/scaler_blocks.h"
#include "sw/fpga_reg_if.h"
#include "tests/support/hardware_test.h"
#include "tests/support/started_card.h"
#include "tests/support/video/scaled_windows.h"
#include "tests/support/video/shown_input.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using board::FAULT_COLOUR;
using board::input_signal_set;
using board::Picture;
using board::Rgb;

// On product 5, input 20 reaches output scaler 1 of bank 0 through a multiplexer of bank 1.
constexpr u32 INPUT = 20, P = 2;
constexpr hw_reg IN{1, 0x38800}, MUX{1, 0x1A800}, OUT{0, 0x18800}, THUMBNAIL{1, 0x1C000};
enum : u32 { CELL = 1, GLYPH_LINE = 3, LIST_LENGTH = 4, KICK = 5, PORTS = 6, COEFFICIENT = 8 };

// Each pipeline has 32 registers, after the 32 that belong to the block: k(2, 6) is 32 + 64 + 6 =
// 102.
constexpr u32 k(u32 pipeline, u32 n) { return 32 + 32 * pipeline + n; }
// Two values in one register, the second from bit 13 on; the first must stay below 8192.
constexpr u64 pair(u64 low, u64 high) { return low | high << 13; }
// One register loads a whole memory: the address goes in the upper half and the word in the lower.
constexpr u64 upload(u64 address, u32 word) { return address << 32 | word; }

// One register write of the road. Where spoil is 0, the write is repeated unaltered and the
// picture must stay good.
struct Write {
    hw_reg block;
    u32 reg;
    u64 value;
    u64 spoil = 0;  // bits whose change must be seen
};

constexpr Rgb RED{255, 0, 0};  // Y 250, Cb 409, Cr 960

// 1024 x 640 of the input become a page of 512 x 320. Of that, 256 x 180 become 64 x 90, which stand in a red
// field of 96 x 100 with a caption of two rows.
std::vector<Write> road(u32 input_page, u32 page) {
    return {
        {IN, k(0, 6), pair(64, 1088), 8},
        {IN, k(0, 7), pair(1279, 8), pair(0, 2)},
        {IN, k(0, 24), 648, 512},
        {IN, k(0, 0), pair(1023, 511), pair(0, 256)},
        {IN, k(0, 1), pair(639, 319), 512},
        {IN, COEFFICIENT, upload(512, 0x20000), 0x8000},
        {IN, COEFFICIENT, upload(513, 0x20000 >> 10), 0x10},
        {IN, COEFFICIENT, upload(516, 0), 1 << 18},
        {IN, k(0, 11), input_page << 17, 1 << 30},
        {IN, k(0, 12), 15, 8},
        {IN, PORTS, 2, 2},
        {IN, LIST_LENGTH, 1, 1},

        {MUX, k(P, 10), input_page << 17, 1 << 30},
        {MUX, k(P, 8), 2, 1},
        {MUX, k(P, 22), 10, 4},
        {MUX, k(P, 18), 8, 15},
        {MUX, k(P, 20), pair(0, 199), pair(0, 64)},
        {MUX, k(0, 17), 5},
        {MUX, k(1, 17), P, 1},
        {MUX, LIST_LENGTH, 2, 3},
        {MUX, PORTS, 1, 1},

        {OUT, k(P, 6), pair(4, 260), pair(0, 4)},
        {OUT, k(P, 7), pair(287, 2), pair(0, 2)},
        {OUT, k(P, 24), 182, 2},
        {OUT, k(P, 0), pair(255, 63), 4},
        {OUT, k(P, 1), pair(179, 89), pair(0, 1)},
        {OUT, COEFFICIENT, upload(4096 + 8 * P, 0x20000), 0x1000},
        {OUT, COEFFICIENT, upload(4097 + 8 * P, 0x20000 >> 10), 4},
        {OUT, COEFFICIENT, upload(4100 + 8 * P, 1 << 16), 1 << 16},
        {OUT, k(P, 2), pair(10, 74), pair(0, 2)},
        {OUT, k(P, 3), 95, 1},
        {OUT, k(P, 4), pair(5, 99), 1},
        {OUT, k(P, 5), 250 | 409 << 10 | 960 << 20, 64 << 10},
        {OUT, k(P, 9), 8, 8},
        {OUT, k(P, 13), pair(8191, 49), pair(0, 1)},  // from 0, 50
        {OUT, k(P, 14), 2 | 1 << 6, 1},
        {OUT, k(P, 15), 3 | 1 << 5, 1},
        {OUT, k(P, 30), 1 | 2 << 3, 1 << 3},  // so a cell is 8 x 6
        {OUT, CELL, upload(P << 16 | 4, 'A' | 3 << 7), 1 << 9},
        {OUT, GLYPH_LINE, upload(P << 16 | ('A' * 32 + 1), 0x90000000), 0x40000000},
        {OUT, k(P, 11), page << 18, 1 << 26},
        {OUT, k(P, 12), 3, 1},
        {OUT, PORTS, 2, 2},
    };
}

Picture end_of_road(const board::InputFrame& frame) {
    std::vector<int> columns, lines;
    for (int x = 0; x < 64; ++x) columns.push_back(64 + 2 * (64 + 4 + 4 * x + 2) + 1);
    for (int y = 0; y < 90; ++y) lines.push_back(8 + 2 * (10 + 2 + 2 * y + 1) + 1);
    const Picture video = board::test_card(frame, columns, lines);
    Picture picture(96, 100, RED);
    for (u32 y = 0; y < 90; ++y) std::copy_n(&video.at(0, y), 64, &picture.at(10, 5 + y));
    for (u32 y = 0; y < 6; ++y)
        for (u32 x = 0; x < 8; ++x)
            picture.at(8 + x, 56 + y) = y >= 3 && (x < 2 || x >= 6) ? Rgb{235, 235, 0} : Rgb{};
    return picture;
}

class Scalers : public HardwareTest {
  protected:
    // The register number is joined with OR, which works because the blocks begin at multiples of
    // 0x800.
    static void write(hw_reg block, u32 reg, u64 value) {
        fpga_write({block.bank, block.index | reg}, value);
    }
    static void program(const std::vector<Write>& writes) {
        for (const Write& w : writes) write(w.block, w.reg, w.value);
    }
    // Connects a signal of 720p60 and sets the receiver to that rate. A format among the words
    // replaces 720p60, and the receiver then no longer fits the signal.
    static void plug(const std::string& words) {
        constexpr u32 RATE_CODE = 0, TIMEOUT = 3, HD = 1;
        input_signal_set(std::to_string(INPUT + 1) + " 720p60 " + words);
        fpga_write(hw_in_reg(INPUT, RATE_CODE), HD);
        fpga_write(hw_in_reg(INPUT, TIMEOUT), 2'000'000);
    }
    static Picture window(u32 page, u16 width = 96, u16 height = 100, unsigned fetched = 120) {
        return board::window_picture(0, {0, width, 0, height, u8(page), fetched});
    }
    static Picture next_frame(u32 page) {
        // Longer than the 16.7 ms of a frame at 60 Hz, so that the input has delivered a new frame
        // since the last change.
        sleep_ms(17);
        write(MUX, KICK, 0);
        return window(page);
    }
};

TEST_F(Scalers, BringAnInputToAWindowAndEveryRegisterCounts) {
    run_ready([] {
        plug("on frozen");
        u32 page = 1;  // a new one for each frame, so that none shows an older picture
        program(road(page, page));
        const Picture good = next_frame(page);
        // The page knows which frame of which input it was made from; the expected picture is
        // drawn for that very frame.
        EXPECT_EQ(board::page_frame(0, page).input, INPUT);
        ASSERT_TRUE(good == end_of_road(board::page_frame(0, page)));

        // Spoils one write at a time. The whole road is written anew in each round, which also
        // repairs the register spoilt in the round before. The signal is frozen, so a different
        // picture can only come from the register.
        for (size_t n = 0; n < road(0, 0).size(); ++n) {
            ++page;
            std::vector<Write> writes = road(page, page);
            writes[n].value ^= writes[n].spoil;
            program(writes);
            EXPECT_EQ(next_frame(page) == good, writes[n].spoil == 0) << "write " << n;
        }
    });
}

TEST_F(Scalers, APageKeepsWhatItWasMadeFrom) {
    run_ready([] {
        plug("on moving");
        program(road(1, 1));
        const Picture first = next_frame(1);
        // Changes the caption, its glyph, the colour of the field and the input's crop, and only
        // then sends the output to page 2. Page 1 must still show what these were when it was
        // written.
        write(OUT, CELL, upload(P << 16 | 4, 0));
        write(OUT, GLYPH_LINE, upload(P << 16 | 'A' * 32, ~0u));
        write(OUT, k(P, 5), 0);
        write(IN, k(0, 6), 0);
        write(OUT, k(P, 11), 2 << 18);
        EXPECT_FALSE(next_frame(2) == first);
        EXPECT_TRUE(window(1) == first);
        EXPECT_TRUE(board::page_picture(0, 1) == first);
    });
}

TEST_F(Scalers, WhatWasNotDeliveredIsMagenta) {
    run_ready([] {
        const struct {
            Write fault;
            Rect magenta;
        } cases[] = {
            {{IN, k(0, 6), pair(768, 1792)}, {57, 5, 17, 90}},  // beyond the input's 1280
            {{IN, k(0, 12), 8}, {65, 5, 9, 90}},
            {{MUX, k(P, 20), pair(0, 161)}, {10, 85, 64, 10}},
            {{OUT, k(P, 6), pair(4, 0)}, {}},  // up to the total
            {{OUT, k(P, 0), pair(247, 63)}, {72, 5, 2, 90}},
            {{OUT, k(P, 12), 2}, {72, 0, 24, 100}},
            {{OUT, k(P, 4), pair(5, 97)}, {0, 98, 96, 2}},
        };
        plug("on");
        for (const auto& [fault, magenta] : cases) {
            program(road(1, 1));
            // Written over a complete road, so each case has this one fault only.
            program({fault});
            const Picture picture = next_frame(1);
            const u32 area = magenta.w * magenta.h;
            EXPECT_EQ(count_pixels(picture, magenta, FAULT_COLOUR), area) << fault.reg;
            // The same count over the whole picture shows that there is no magenta outside the
            // rectangle.
            EXPECT_EQ(count_pixels(picture, FAULT_COLOUR), area) << fault.reg;
        }
        EXPECT_EQ(window(1, 96, 100, 48).width, 48u) << "no more than the slot fetches";
        EXPECT_TRUE(window(2) == Picture(96, 100)) << "never written";
    });
}

TEST_F(Scalers, ShowWhatTheSignalDoes) {
    run_ready([] {
        // The order matters: frozen has to keep the last picture of the moving signal before it,
        // and the second moving has to recover from black. 1080p60 is black because the receiver
        // is not set to it.
        const struct {
            const char* signal;
            bool moves, black;
        } cases[] = {{"on moving", true, false}, {"frozen", false, false}, {"black", false, true},
                     {"moving", true, false},    {"1080p60", false, true}, {"off", false, true}};
        constexpr Rect ABOVE_THE_CAPTION{10, 5, 64, 40};
        program(road(1, 1));
        Picture last;
        for (const auto& c : cases) {
            plug(c.signal);  // the receiver stays at the rate of 720p60
            const Picture first = next_frame(1);
            EXPECT_TRUE(c.moves || c.black || first == last) << "freezes where it was";
            last = next_frame(1);
            EXPECT_EQ(first != last, c.moves) << c.signal;
            EXPECT_EQ(count_pixels(last, ABOVE_THE_CAPTION, {}), c.black ? 64u * 40 : 0) << c.signal;
            // The field round the video comes from the output scaler, so it stays red even when
            // the input is black.
            EXPECT_EQ(last.at(0, 0), RED);
        }
    });
}

TEST_F(Scalers, OnlyOutputScalersInterruptAMillisecondAfterTheirKick) {
    run_ready([] {
        // Puts the pending bits of both banks into one number, bank 1 from bit 16 on.
        const auto pending = [] { return fpga_read({0, 3}) | fpga_read({1, 3}) << 16; };
        for (const hw_reg block : {IN, MUX, OUT, THUMBNAIL}) write(block, KICK, 0);
        spin_us(950);
        EXPECT_EQ(pending(), 0u);
        spin_us(60);
        // All four blocks were kicked, but only the output scaler has a bit pending, bit 1 of bank
        // 0, and it came between 950 and 1010 microseconds later.
        EXPECT_EQ(pending(), 2u);

        board::scaler_withhold_interrupt(0, 2, true);
        for (const u32 base : {0x19000, 0x19800}) write({0, base}, KICK, 0);
        sleep_ms(2);
        // Bits 1 and 3: the first was never acknowledged, scaler 3 has just finished, and the
        // interrupt of scaler 2 is held back.
        EXPECT_EQ(pending(), 0xAu);
    });
}

TEST_F(Scalers, OnlyTheThumbnailScalerWritesBytes) {
    run_ready([] {
        plug("on black");
        std::vector<Write> writes = road(1, 1);
        program(writes);
        next_frame(1);
        for (Write& w : writes) {
            if (w.block.index == IN.index) continue;
            w.block = THUMBNAIL;
            if (w.reg == PORTS) w.value = 3;
            if (w.reg == k(P, 11)) w.value = 160 << 17;
            if (w.reg == k(P, 3)) w.value = 94;
        }
        program(writes);
        write(THUMBNAIL, KICK, 0);

        using Bytes = std::vector<u8>;
        const auto bytes = [](u32 bank, u32 at) {
            const u8* const memory = board::fpga_memory(bank).memory() + at;
            return Bytes(memory, memory + 4);
        };
        // Two bytes a pixel and 4096 a line; two neighbours share their colour bytes. The red
        // field, Cr 960, Y 250 and Cb 409 in ten bits, becomes 240, 63, 102, 63 in eight.
        const auto pair_at = [&](u32 x, u32 y) { return bytes(1, 0x50000000 + y * 4096 + 2 * x); };
        EXPECT_EQ(pair_at(8, 5), (Bytes{240, 63, 102, 63}));
        EXPECT_EQ(pair_at(10, 5), (Bytes{128, 16, 128, 16}));
        EXPECT_EQ(pair_at(94, 99), pair_at(8, 5)) << "an odd line ends in its own colour";
        EXPECT_EQ(pair_at(128, 0), Bytes(4));
        EXPECT_EQ(pair_at(0, 100), Bytes(4));
        // The output scaler ran for page 1 of bank 0, yet no bytes were written there.
        EXPECT_EQ(bytes(0, 1 << 24), Bytes(4));
    });
}

TEST_F(Scalers, TakeUploadsAtEveryAddressOfATransfer) {
    run_ready([] {
        constexpr hw_reg OTHER{0, 0x19000};
        // Each memory can also be loaded through a range of registers, so that one transfer over
        // rising addresses fills it. OUT gets every word through the single register and OTHER
        // gets the same words through the range, and both must end up with the same contents.
        const u32 rows[][3] = {{CELL, 360, 487}, {GLYPH_LINE, 489, 616}, {COEFFICIENT, 618, 873}};
        for (const auto& [reg, first, last] : rows) {
            for (u32 r = first; r <= last; ++r) {
                write(OUT, reg, upload(r, r));
                write(OTHER, r, upload(r, r));
            }
            // The register after the range belongs to no memory; if it loaded this word, the two
            // scalers would differ.
            write(OTHER, last + 1, upload(0, 1));
            write(OTHER, reg, upload(0x5FFFF, 1));  // beyond its memory
            write(OTHER, reg, upload(0x60000, 1));
        }
        const board::ScalerUploads uploads = board::scaler_uploads(0, OTHER.index);
        EXPECT_TRUE(uploads == board::scaler_uploads(0, OUT.index));
        // Two empty memories would be equal as well, so the last word of each range is checked by
        // its value.
        EXPECT_EQ(uploads.cells[0][487] + uploads.fonts[0][616] + uploads.coefficients[873],
                  487u + 616 + 873);
        EXPECT_EQ(fpga_read({0, OUT.index | COEFFICIENT}), 0x20402020u) << "not what was written";
    });
}

// ---- The test cards, and the judge that other tests rely on

Picture small_card(u32 input, u64 number, const InputPart& part = {}, int width = 160, int height = 90) {
    // Samples the middle of each small pixel: at 160 columns for a frame 1280 wide, column 0 is
    // taken from 0.5 / 160 * 1280 = 4. The part is given in fractions of the frame.
    const board::InputFrame frame{input, board::input_signal(input).format, number};
    std::vector<int> columns, lines;
    for (int x = 0; x < width; ++x)
        columns.push_back((part.left + (x + 0.5) / width * part.width) * frame.width());
    for (int y = 0; y < height; ++y)
        lines.push_back((part.top + (y + 0.5) / height * part.height) * frame.height());
    return board::test_card(frame, columns, lines);
}

TEST(TestCards, TellTheInputsApart) {
    for (u32 shown = 0; shown < board::INPUT_SIGNALS; ++shown) {
        const Picture picture = small_card(shown, 17 * shown);
        EXPECT_TRUE(shows_input(picture, shown));
        // The next number, and the next hues.
        for (const u32 step : {1, 11, 25}) EXPECT_FALSE(shows_input(picture, (shown + step) % 36)) << shown;
    }
}

TEST(TestCards, TellPlacesAndFramesApart) {
    const InputPart parts[] = {{},
                               {0, 0, 0.95, 1},
                               {0, 0, 0.5, 0.5},
                               {0.03, 0, 0.5, 0.5},
                               {0, 0.04, 0.5, 0.5},
                               {0.5, 0.5, 0.5, 0.5},
                               {0, 0, 0.2, 0.2},
                               {0.125, 0, 0.2, 0.2}};  // two tiles on
    // Compares each part with all the others: the judge may accept a picture only for the part it
    // was made from, even where two differ by a few hundredths.
    for (const InputPart& shown : parts) {
        const Picture picture = small_card(7, 100, shown);
        for (const InputPart& asked : parts)
            EXPECT_EQ(bool(shows_input(picture, 7, asked)), &asked == &shown)
                << &shown - parts << " " << &asked - parts;
        EXPECT_FALSE(picture == small_card(7, 101, shown));
    }
    EXPECT_FALSE(small_card(7, 0) == small_card(7, board::TEST_CARD_COUNTED_FRAMES));

    // One wrong pixel in the last corner must fail the whole picture, while the left half, judged
    // alone as half the width, is still good.
    Picture spoilt = small_card(7, 0);
    spoilt.at(159, 89) = FAULT_COLOUR;
    EXPECT_FALSE(shows_input(spoilt, 7));
    EXPECT_TRUE(shows_input(spoilt, {0, 0, 80, 90}, 7, {.width = 0.5}));
}

// At full size the firmware takes every line and column that it expects of the standard.
TEST_F(StartedCard, TestCardsHaveTheSizeOfTheirStandard) {
    start([] {
        const char* const formats[] = {"525i59.94", "625i50", "720p25", "1080sf24", "1080p24", "1080p50b"};
        ScaledWindows wall;
        // Opens a window for each format at once, spread over four displays. Inputs are numbered
        // from 1 in the line and from 0 in the window.
        for (u32 input = 0; input < std::size(formats); ++input) {
            input_signal_set(std::to_string(input + 1) + " on " + formats[input]);
            wall.open({.display = input % 4, .input = input, .width = 64, .height = 1080});
        }
        sleep_ms(2000);
        for (const auto& window : wall.all()) {
            const Picture picture = wall.picture(window);
            EXPECT_TRUE(shows_input(picture, window.input)) << formats[window.input];
        }
    });
}

}  // namespace
}  // namespace mv
