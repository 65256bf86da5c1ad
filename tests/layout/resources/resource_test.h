// A card whose CompactFlash a test fills, before the start or while it runs.
#pragma once
#include "fs/media/cf_file.h"
#include "layout/objects/label_obj.h"
#include "lib/util/bytes.h"
#include "tests/layout/layout_test.h"

namespace mv {

struct Digest {
    explicit Digest(const std::string& text = "") { hex_decode32(bytes, text.c_str()); }
    // Lets a Digest be passed where the firmware takes a byte pointer, both to read a digest and
    // to have one filled in.
    operator u8*() { return bytes; }
    std::string text() const {
        // 32 bytes make 64 hex digits, and the terminator needs one more.
        char hex[65];
        return hex_encode32(bytes, hex);
    }
    u8 bytes[32] = {};
};

class ResourceTest : public LayoutTest {
  protected:
    // sha256sum prints the file's name after the 64 digits, so the rest is cut off.
    static std::string sha256sum(const std::string& file) { return host("sha256sum", file).substr(0, 64); }
    // Of one colour, in 24 bits.
    static std::string bitmap(s32 width, s32 height, const std::string& colour = "red") {
        return host("ppmmake " + colour + " " + std::to_string(width) + " " + std::to_string(height) +
                    " | ppmtobmp -quiet -bpp 24");
    }
    static std::string translucent_green() {
        // Keeps just the headers, 14 + 40 bytes, and appends new pixels. Offset 28 holds the bits
        // per pixel.
        std::string file = bitmap(2, 2).substr(0, 54);
        store_le16(&file[28], 32);
        // Each pixel is blue, green, red, alpha: full green at about half opacity. Rows of 32-bit
        // pixels need no padding.
        for (u32 i = 0; i < 4; ++i) file += {0, char(255), 0, char(127)};
        return file;
    }
    // Its number of pixels is 65,536 when counted in 32 bits.
    static std::string overflowing_bitmap() {
        std::string file = bitmap(64, 64);
        // Offsets 18 and 22 are width and height. 65537 * 65536 is 2^32 + 65536, so a 32-bit
        // product would pass the size limit.
        store_le32(&file[18], 0x10001);
        store_le32(&file[22], 0x10000);
        return file;
    }

    // ---- Before the start
    std::string mtools(const std::string& command, const std::string& rest, const std::string& input = "") {
        // In the mtools commands "::" is the root of the card image and "-" stands for standard
        // input or output, which is how file contents get in and out without a temporary file.
        return host(command + " -i " + card.folder + "/compactflash " + rest, input);
    }
    std::string get(const std::string& name) { return mtools("mcopy", "::" + name + " -"); }
    void put(const std::string& name, const std::string& file) { mtools("mcopy -o", "- ::" + name, file); }
    // The manifest believes any digest.
    static Digest digest(char digit) { return Digest(std::string(64, digit)); }
    // The digit must be a hex digit, as it is repeated 64 times: '2' gives 32 bytes of 0x22.
    void put_picture(const std::string& stem, const std::string& file, char digit) {
        put(stem + ".bmp", file);
        put(stem + ".sha256", digest(digit).text());
    }
    void empty_slot() { host(": >" + card.folder + "/compactflash"); }

    // As `run`, but the console still shows the start.
    void switch_on(Body body) {
        const board::End end = PowerTest::start([&] {
            start_firmware();
            setRenderPaused(true);
            sleep_ms(50);
            body();
        });
        EXPECT_EQ(end, board::End::FINISHED);
    }

    // ---- On the running card
    static void write(const std::string& name, const std::string& file) {
        CFFileStream stream;
        // ASSERT leaves only this function. The calling test goes on, though it is marked as
        // failed.
        ASSERT_EQ(stream.open(name.c_str(), 'w'), 0);
        static char reachable[1 << 20];  // by the card's DMA
        // copy stops at the buffer's 1 MiB, so a larger file fails the comparison instead of
        // overrunning the buffer.
        EXPECT_EQ(stream.write(reachable, file.copy(reachable, sizeof reachable)), int(file.size()));
    }
    static void erase(const std::string& name) { EXPECT_EQ(cf_remove_path(("/card1/" + name).c_str()), 0); }

    static std::vector<u32> pixels_in(const Rect& area) {
        std::vector<u32> pixels;
        // Goes row by row: with a width of 40, i = 85 is column 5 of row 2.
        for (s32 i = 0; i < area.w * area.h; ++i)
            pixels.push_back(drawn(area.x + i % area.w, area.y + i / area.w).word);
        return pixels;
    }
    static LabelObj* add_label(u32 id, const Rect& place, const char* text, const u8* face = nullptr) {
        LabelObj* const label = add<LabelObj>(id, place);
        label->setText(text);
        label->setFontSize(4);
        // A null face leaves the label's own style untouched.
        if (face) {
            label->setStyleEnabled(LEVEL_NORMAL, true);
            label->setStyleFontFace(LEVEL_NORMAL, face);
        }
        return label;
    }
};

}  // namespace mv
