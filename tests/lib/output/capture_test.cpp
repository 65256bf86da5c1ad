/*
 * Captures the board's outputs as bitmaps on the card's CompactFlash and compares the files with
 * what the outputs showed. A register hook keeps picture and time whenever the capture moves on to
 * its next frame; host tools then read the files back, and a small tolerance absorbs the colour
 * conversion. A test first gives an output a layout, then sets options such as a crop, which last
 * for one capture, and only then requests it. Outputs count from 1 in capture requests and from 0
 * in the board's functions.
 */
#include <algorithm>

#include "board/chips/pci/ata_controller.h"
#include "board/fpga/fpga.h"
#include "board/fpga/outputs/output_picture.h"
#include "board/processor/bus.h"
#include "lib/output/capture_bitmap.h"
#include "lib/output/capture_control.h"
#include "lib/output/display_output.h"
#include "lib/output/output_capture.h"
#include "lib/util/geometry/rect.h"
#include "sw/app/default_layouts.h"
#include "sw/fpga_reg_if.h"
#include "sw/fpga_windows.h"
#include "sw/sdi/tav_hardware.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using board::Picture;

TEST(CaptureRow, IsConvertedExactlyAndPadded) {
    // Pixels go in as Y, Cb, Cr and come out as B, G, R: 63, 102, 240 is red and becomes 0, 0,
    // 255. The last two lie outside the video range, so their channels must be clamped and not
    // wrap. Five pixels fill 15 bytes; the sixteenth must become 0, which the filling of 7 makes
    // visible.
    const std::vector<u8> pixels = {235, 128, 128, 16, 128, 128, 63, 102, 240, 255, 255, 255, 0, 0, 0};
    std::vector<u8> row(bmp_row_bytes(5), 7);
    EXPECT_EQ(capture_convert_line(row.data(), pixels.data(), 5, false), row.data() + 16);
    EXPECT_EQ(row, (std::vector<u8>{255, 255, 255, 0, 0, 0, 0, 0, 255, 255, 182, 255, 0, 76, 0, 0}));
}

class Capture : public StartedCard {
  protected:
    // What an output showed whenever its bank's capture moved on from a frame, by the frame's number.
    struct Shown {
        Picture picture;
        u64 ticks;
    };
    static inline std::map<u32, Shown> shown;

    // The hook catches the write to register 123 that advances the address by 6 << 24, while the
    // old address can still be read back, so the picture belongs to the frame being left. The top
    // byte gives its number: 81 is frame 0 and 87 is frame 1. The output is kept in a static
    // because the lambda captures nothing.
    static void capture(u32 output, bool burst = false, u32 frames = 0) {
        static u32 watched;
        watched = output - 1;
        board::on_register_write = [](const board::RuleRegisters& written, u32 index, u64 address) {
            board::RuleRegisters& bank = board::fpga_registers(watched % 2);
            if (&written != &bank || index != 123 || address != bank.written(123) + (6 << 24)) return;
            shown[((bank.written(123) >> 24) - 81) / 6] = {board::output_picture(watched), board::clock_now};
        };
        clear_console();
        output_capture_request(output, burst, frames);
        // Gives up after about 20 seconds. The assertion returns from this function only, so the
        // calling test goes on.
        for (u32 waits = 0; output_capture_busy(); sleep_ms(50)) ASSERT_LT(++waits, 400u);
    }
    static void show_layout(u32 output) {
        load_default_layout(output, 2);
        sleep_ms(500);
    }

    std::string files() { return host("mdir -b -i " + card.folder + "/compactflash | grep -i cap_ | sort"); }
    std::string pnm_of(const std::string& name) {
        return host("mtype -i " + card.folder + "/compactflash ::" + name + " | bmptopnm -quiet");
    }
    // The largest difference in any channel between a file and a part of a picture.
    int distance(const std::string& name, const Picture& picture, Rect part = {}) {
        // A part without a width stands for the whole picture.
        if (!part.w) part = {0, 0, s32(picture.width), s32(picture.height)};
        const std::string pnm = pnm_of(name),
                          header = "P6\n" + std::to_string(part.w) + " " + std::to_string(part.h) + "\n255\n";
        // A missing file or a wrong size gives 999, more than the 255 by which two channels can
        // differ. That would also satisfy a check that pictures differ, so such checks follow one
        // that has matched the same file.
        if (!pnm.starts_with(header) || pnm.size() != header.size() + 3 * part.w * part.h) return 999;
        const auto* got = reinterpret_cast<const u8*>(&pnm[header.size()]);
        int largest = 0;
        for (s32 y = 0; y < part.h; ++y) {
            // Walks the row as bytes, which relies on a pixel being r, g and b without padding.
            const u8* const wanted = &picture.at(part.x, part.y + y).r;
            for (s32 i = 0; i < 3 * part.w; ++i)
                if (const int d = __builtin_abs(*got++ - wanted[i]); d > largest) largest = d;
        }
        return largest;
    }
    static constexpr int ROUNDING = 3;
};

TEST_F(Capture, SavesWhatAnOutputOfEachBankShows) {
    start([this] {
        // These are the board's outputs 2 and 1, so bank 0 is captured first and then bank 1. The
        // second capture reuses the first one's file name, and one file remains.
        for (const u32 output : {3, 2}) {
            show_layout(output);
            capture(output, true, 1);
            EXPECT_TRUE(printed("switching to single frame mode") &&
                        printed("Writing file cf:cap_000.bmp to CF"))
                << lines();
            EXPECT_EQ(files(), "::/cap_000.bmp\n");
            EXPECT_LE(distance("cap_000.bmp", shown[0].picture), ROUNDING);
            EXPECT_GT(distance("cap_000.bmp", board::output_picture(0)), 100) << "an output without a layout";
        }
    });
}

TEST_F(Capture, SavesFramesThatFollowEachOther) {
    start([this] {
        show_layout(1);
        const Rect part = {0, 0, 640, 360};
        // The order is y1, y2, x1, x2, unlike that of the rectangle above.
        output_capture_set_crop(0, 360, 0, 640);
        capture(1, true, 10);
        EXPECT_TRUE(printed("Limiting requested frames to 6"));
        EXPECT_EQ(std::ranges::count(files(), '\n'), 6);
        for (u32 frame = 0; frame < 6; ++frame) {
            const std::string name = "cap_00" + std::to_string(frame) + ".bmp";
            EXPECT_LE(distance(name, shown[frame].picture, part), ROUNDING) << frame;
            if (frame == 0) continue;
            // A skipped frame would be off by a whole period, far more than the 3 per cent allowed
            // here.
            EXPECT_NEAR(shown[frame].ticks - shown[frame - 1].ticks, 1'668'333, 50'000);
        }
        EXPECT_GT(distance("cap_005.bmp", shown[0].picture, part), 20) << "the inputs move";
    });
}

TEST_F(Capture, CropsOnce) {
    // Ends are exclusive: 678 - 33 gives 645 columns and 300 - 101 gives 199 lines. An end before
    // its start or beyond the picture falls back to the edge, so the second case keeps one column
    // and 720 - 600 = 120 lines.
    static constexpr struct {
        u32 y1, y2, x1, x2;
        Rect part;
    } cases[] = {{101, 300, 33, 678, {33, 101, 645, 199}}, {600, 50, 1279, 5000, {1279, 600, 1, 120}}};
    start([this] {
        show_layout(4);
        for (const auto& c : cases) {
            output_capture_set_crop(c.y1, c.y2, c.x1, c.x2);
            capture(4);
            EXPECT_LE(distance("cap_000.bmp", shown[0].picture, c.part), ROUNDING) << lines();
        }
        output_capture_set_crop(720, 0, 0, 0);
        capture(4, true, 3);
        EXPECT_TRUE(printed("Will not write capture with 0 size") && !printed("Writing"));
        capture(4);
        EXPECT_TRUE(printed("cap_width = 1280 cap_height = 720 Interlaced = false"));
    });
}

TEST_F(Capture, WaitsForBothFieldsOfAnInterlacedOutput) {
    start([this] {
        // Output 1 here is the one that the capture calls 2.
        display_output_set_standard(1, 8);
        sleep_ms(100);
        show_layout(2);
        capture(2, true, 2);
        EXPECT_TRUE(printed(
            "frm_width = 1920 frm_height = 1080  cap_width = 1920 cap_height = 1080 Interlaced = true"));
        // A frame is complete after two fields, hence two periods.
        EXPECT_NEAR(shown[1].ticks - shown[0].ticks, 2 * 1'668'333, 50'000);
        EXPECT_LE(distance("cap_001.bmp", shown[1].picture), ROUNDING);
    });
}

TEST_F(Capture, NamesRawFramesByTheirTime) {
    start([this] {
        output_capture_set_ntp_mark(true);
        output_capture_set_bypass_rgb(true);
        output_capture_set_crop(0, 1, 0, 1);
        capture(1);
        char name[40];
        // The name holds the low 32 bits of the time, padded to ten digits.
        snprintf(name, sizeof name, "cap_0000%010u.bmp", u32(output_capture_frame_time(0)));
        EXPECT_EQ(files(), "::/" + std::string(name) + "\n");
        // The raw bytes expected below hold for a blue pixel, so the test stops if the layout
        // shows something else there.
        ASSERT_EQ(shown[0].picture.at(0, 0), (board::Rgb{0, 0, 255}));
        EXPECT_EQ(pnm_of(name), "P6\n1 1\n255\n\x76\xF0\x20") << "Cr, Cb and Y";
        host("mdel -i " + card.folder + "/compactflash ::" + name);
        capture(1);
        EXPECT_EQ(files(), "::/cap_000.bmp\n") << "its options ended with it";
        EXPECT_LE(distance("cap_000.bmp", shown[0].picture), ROUNDING);
    });
}

TEST_F(Capture, RefusesWhatItCannotDo) {
    // Must be set before the start. With this product output 3 is refused, although another test
    // captures it on the default one.
    card.product = 10;
    start([] {
        for (const u32 output : {0u, 3u, ~0u}) {
            output_capture_request(output, false, 0);
            EXPECT_FALSE(output_capture_busy()) << output;
        }
        output_capture_set_encrypted(true);
        output_capture_request(1, false, 0);
        EXPECT_FALSE(output_capture_busy());
        EXPECT_TRUE(printed("Output captures are disabled as outputs are Encrypted"));
    });
}

TEST_F(Capture, TellsOfFailuresAndLeavesNoFile) {
    // Leaves about 1'000'000 bytes free, while a 1280 by 720 frame needs 3 * 1280 * 720 =
    // 2'764'800.
    host("cd " + card.folder +
         "; head -c $(($(mdir -i compactflash | grep 'bytes free' | tr -cd 0-9) - 1000000)) /dev/zero | "
         "mcopy -i compactflash - ::filler");
    start([this] {
        capture(2);
        EXPECT_TRUE(printed("Unable to write cf:cap_000.bmp")) << lines();

        // No transfer gets past the end of a window.
        board::bus_attach(board::plain_registers(8), FPGA::get_page_local(1, 0) + (81 << 24), 8);
        capture(2);
        EXPECT_TRUE(printed("Unable to read line 0 of SDRAM page 0") && !printed("Writing")) << lines();
        EXPECT_EQ(files(), "");

        // The faults stay in place from here on. Output 1 comes next because its bank 0 has no
        // short window, and the card remains pulled for the last step.
        board::compact_flash_socket().pull();
        sleep_s(3);
        capture(1);
        EXPECT_TRUE(printed("CF not detected: Unable to write to compact flash")) << lines();

        // Without these interrupts the capture into memory does not complete, so the request has
        // to end by itself, before it reads any lines.
        for (u32 output = 0; output < 4; ++output) hw_disable_output_interrupt(output);
        capture(1);
        EXPECT_TRUE(printed("Capture SDRAM write did not finish") && !printed("Reading")) << lines();
    });
}

}  // namespace
}  // namespace mv
