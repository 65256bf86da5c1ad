/*
 * Checks the loading of FPGA images: the program pulse, the data words, the filler words behind
 * them and the errors for each way a load can fail. Images come from an archive in flash, either
 * raw or compressed, and the model's INIT and DONE lines answer the writes. The names under which
 * images are looked up, in flash or on a server, are checked last.
 */
#include "sw/sdi/fpga/fpga_load.h"

#include <algorithm>

#include "board/chips/cpld.h"
#include "board/fpga/spartan.h"
#include "bsp/cpld.h"
#include "bsp/spartan.h"
#include "fs/streams/ecompbuf.h"
#include "tests/sw/sdi/fpga_images.h"

namespace mv {

using board::RuleRegisters;
using tools::Bytes;

class FpgaLoad : public FpgaImages {
  protected:
    // The init and done members are masks for the status word, and word is the index of the data
    // register: a CPLD word for the Spartan, a Spartan word for the video chips.
    struct Lines {  // to the chips of a load
        fpga_chip chip;
        u32 init, done, word;
    };
    static constexpr Lines spartan{FPGA_SPARTAN, 2, 1, 9}, first{FPGA_VIDEO_1, 1, 4, 8},
        second{FPGA_VIDEO_2, 2, 8, 9}, both{FPGA_VIDEO_BOTH, 3, 12, 10};

    static s32 load(const Bytes& image, const Lines& l) {
        put_archive({{"image", image}});
        const u32 data =
            l.chip == FPGA_SPARTAN ? u32(cpld_phys_base()) + 4 * l.word : spartan_address(l.word);
        return fpga_load("image", data, l.chip, l.init, l.done);
    }

    // What a load writes, without the filler words behind the data.
    static std::string written(const Bytes& image, const Lines& l) {
        // The 512 filler words are expected as one unbroken run and cut out, which keeps the
        // expected strings short.
        std::string text = writes([&] { EXPECT_EQ(load(image, l), 0); }), fillers;
        for (int i = 0; i < 512; ++i)
            fillers += (l.chip == FPGA_SPARTAN ? " C:" : " S:") + std::to_string(l.word) + "=0xffff";
        const size_t at = text.find(fillers);
        EXPECT_NE(at, std::string::npos) << text;
        // The min keeps erase within the string when the run wasn't found, so the test fails
        // without an exception.
        return text.erase(std::min(at, text.size()), fillers.size());
    }
};

TEST_F(FpgaLoad, EachChipHasLinesOfItsOwn) {
    run_powered([] {
        const Bytes image = {0x12, 0x34, 0x56, 0x78, 0x01};
        // The Spartan takes one byte a write, bit-reversed in the top byte: 0x12 becomes 0x48. The
        // video chips take four bytes a word, and a short last word is filled with ones, so 0x01
        // becomes 0x01ffffff. A zero bit in word 11 holds its chip in program: 2 is the first
        // chip, 1 the second and 0 both.
        EXPECT_EQ(written(image, spartan),
                  "C:12=0 C:8=0xf C:12=1 C:9=0x48000000 C:9=0x2c000000 C:9=0x6a000000 C:9=0x1e000000 "
                  "C:9=0x80000000 C:8=0");
        EXPECT_EQ(written(image, first), "S:11=2 S:11=3 S:8=0x12345678 S:8=0x1ffffff");
        EXPECT_EQ(written(image, second), "S:11=1 S:11=3 S:9=0x12345678 S:9=0x1ffffff");
        EXPECT_EQ(written(image, both), "S:11=0 S:11=3 S:10=0x12345678 S:10=0x1ffffff");
        // Without an INIT mask it doesn't matter that INIT stays low.
        board::spartan().add({{11, 0}});
        // Status 4 is just the DONE bit of the first chip.
        board::spartan().show(8, 4);
        EXPECT_EQ(written(image, {FPGA_VIDEO_1, 0, 4, 8}), "S:11=2 S:11=3 S:8=0x12345678 S:8=0x1ffffff");
    });
}

TEST_F(FpgaLoad, CompressedImagesBeginWithFourZeros) {
    run_powered([] {
        // 3000 bytes are more than the coder's 1000-byte buffers hold, so it has to work in
        // several rounds.
        Bytes image(3000);
        for (u32 i = 0; i < image.size(); ++i) image[i] = u8(i * i / 7);
        static u8 memory[8000], in[1000], out[1000];
        static EMemBuf compressed;
        compressed.attach(memory, sizeof memory);
        static EAdhcBuf coder(in, sizeof in, out, sizeof out, 0);
        coder.open(&compressed, 'w');
        coder.xsputn(image.data(), u32(image.size()));
        coder.finish();
        coder.close();
        // Only the bytes up to pptr were produced, and they are complete only after finish.
        EXPECT_EQ(written(Bytes(memory, compressed.pptr), both), written(image, both));
        EXPECT_TRUE(printed("FPGA is Compressed"));
        EXPECT_TRUE(printed("FPGA is Raw"));
        // Three leading zeros are not the mark, so this image is loaded raw.
        EXPECT_EQ(written({0, 0, 0, 1, 2}, both), "S:11=0 S:11=3 S:10=1 S:10=0x2ffffff");
    });
}

TEST_F(FpgaLoad, WhatIsNoImageLeavesTheFpgaAlone) {
    run_powered([] {
        // Four zeros alone are the mark of a compressed image with nothing behind it. Nothing may
        // be written in these cases, since a program pulse would already wipe the running FPGA.
        for (const Bytes& image : {Bytes{}, Bytes{1}, Bytes{0, 0, 0, 0}})
            EXPECT_EQ(writes([&] { EXPECT_EQ(load(image, spartan), FPGA_NO_IMAGE); }), "");
        EXPECT_EQ(writes([] {
                      EXPECT_EQ(fpga_load("none", spartan_address(8), FPGA_VIDEO_1, 1, 4), FPGA_NO_IMAGE);
                  }),
                  "");
        EXPECT_TRUE(printed("file \"comp|cf:none\" not available"));
    });
}

TEST_F(FpgaLoad, AFaultIsNamed) {
    run_powered([] {
        constexpr u32 STATUS = 8, DATA = 10, PROGRAM = 11;
        RuleRegisters& words = board::spartan();
        auto expect = [&](s32 error, const std::string& message, u32 units) {
            clear_console();
            const std::string text = writes([&] {
                EXPECT_EQ(load({1, 2, 3, 4, 5, 6, 7, 8, 9}, both), error);
            });
            EXPECT_TRUE(printed(message)) << lines();
            // Two program writes and the data words are separated by one space fewer than there
            // are writes, hence 1 + units.
            EXPECT_EQ(std::ranges::count(text, ' '), 1 + units) << text;
        };
        // The second word is one too many for one of the two.
        words.add({{DATA, 0, [](RuleRegisters& w, uint32_t, uint64_t v) {
                        // Dropping to 1 takes INIT of the second chip low. Loading stops right
                        // there, after two of the three words, and the message counts words from
                        // 0.
                        w.show(STATUS, v == 0x05060708 ? 1 : 3);
                    }}});
        expect(FPGA_REFUSES_DATA, "\ninit low at 1", 2);
        // Without the reaction INIT stays high, but nothing raises DONE, so all three words and
        // the fillers go out before the error.
        words.add({{DATA, 0}});
        expect(FPGA_NOT_DONE, "done low", 3 + 512);
        // The program pulse no longer moves INIT: status 3 keeps it high, and the 0 below keeps it
        // low. Both are noticed before any data is sent.
        words.add({{PROGRAM, 0}});
        words.show(STATUS, 3);
        expect(FPGA_INIT_STAYS_HIGH, "INIT not asserted", 0);
        words.show(STATUS, 0);
        expect(FPGA_INIT_STAYS_LOW, "INIT not tri-stated", 0);
    });
}

TEST_F(FpgaLoad, AServersImageHasTheDateOfTheRuntime) {
    // The server name takes the eight digits before ".elf". A runtime name without them is used
    // whole, in capitals.
    static constexpr struct {
        const char *runtime, *path;
    } cases[] = {
        {"20240131.elf", "tftp:7190PROC-TAV_TOP-20240131"},
        {"tftp:x/runtime-20240131.elf", "tftp:7190PROC-TAV_TOP-20240131"},
        {"nightly.elf", "tftp:7190PROC-TAV_TOP-NIGHTLY.ELF"},
        {"", "tftp:7190PROC-TAV_TOP-"},
    };
    run_powered([] {
        char path[128];
        fpga_image_path("tav_top", path, sizeof path);
        EXPECT_STREQ(path, "comp|cf:tav_top");
        for (const auto& c : cases) {
            set_environment({std::string("RUNTIMEZYK=") + c.runtime});
            fpga_image_path("tav_top", path, sizeof path);
            EXPECT_STREQ(path, c.path);
        }
        // A short buffer gets a cut but terminated path.
        fpga_image_path("tav_top", path, 4);
        EXPECT_STREQ(path, "tft");
    });
}

}  // namespace mv
