/*
 * Checks the tools that show memory and hold the other core. Number and suffix parsing is tested
 * by itself first, as the display command takes its address, count and unit from such text. The
 * display tests put known bytes into a window of memory, or use it as it is, and compare the
 * printed rows. The last test follows register values through enabling and resetting a core.
 */
#include "mpi/debug_tools.h"

#include "board/door.h"
#include "mpi/core_control.h"
#include "tests/support/card_test.h"

namespace mv {

using DebugTools = CardTest;

constexpr u32 WINDOW = 0xD0010000;  // memory that no start touches

TEST_F(DebugTools, ReadNumbersAndSuffixes) {
    // A 0x prefix wins even over base 10, and a leading 0 means octal only in base 0. Reading
    // stops at the first character that is no digit of the base: "129" in base 8 gives 1 * 8 + 2 =
    // 10 and leaves "9".
    const struct {
        const char* text;
        u32 base, value;
        const char* rest;
    } numbers[] = {
        {"0x1G", 10, 1, "G"}, {"017", 0, 15, ""},
        {"017", 10, 17, ""},  {"0x", 0, 0, "x"},
        {"129", 8, 10, "9"},  {"fFg", 16, 0xFF, "g"},
        {"42 ", 0, 42, " "},  {"zz", 36, 0, "zz"},
        {"", 0, 0, ""},       {"0xD0000000", 0, WINDOW - 0x10000, ""},
    };
    for (const auto& n : numbers) {
        const char* end;
        EXPECT_EQ(parse_number(n.text, &end, n.base), n.value) << n.text;
        EXPECT_STREQ(end, n.rest);
    }
    for (auto [name, width] :
         {std::pair{"md", 1}, {"md.l", 4}, {"md.w", 2}, {"md.s", -2}, {"md.q", -1}, {".b", 1}})
        EXPECT_EQ(size_suffix(name, 1), width) << name;
}

TEST_F(DebugTools, DisplayMemoryInUnitsAndGoOnWhereTheyEnded) {
    run([] {
        for (u32 i = 0; i < 64; ++i) io_write8(WINDOW + i, u8('0' + i));
        // Nine units of two bytes are 18 bytes, so two remain for the second row. Repeating the
        // command without arguments goes on at d0010012, still in words.
        const char* words[] = {"md.w", "d0010000", "9"};
        clear_console();
        EXPECT_EQ(do_mem_display(0, 3, words), 0);
        EXPECT_EQ(lines(),
                  "d0010000: 3031 3233 3435 3637 3839 3a3b 3c3d 3e3f    \n0123456789:;<=>?\n"
                  "d0010010: 4041    \n@A\n");
        words[0] = "md.s";
        EXPECT_EQ(do_mem_display(0, 3, words), 1);
        clear_console();
        do_mem_display(1, 0, nullptr);
        EXPECT_TRUE(lines().starts_with("d0010012: 4243 ")) << lines();
        clear_console();
        // 32 units of four bytes would make a row of 128 bytes. After the cut to 64, the 17th unit
        // starts a row at 0x40.
        mem_display(0, WINDOW, 4, 17, 32);  // at most 64 bytes a row
        EXPECT_NE(lines().find("\n00000040: "), std::string::npos) << lines();
    });
}

TEST_F(DebugTools, DumpTheStartAndTheEndOfLongMemory) {
    run([] {
        clear_console();
        // 10'000 is 0x2710, so the last row starts at 0x2700 with 16 bytes left, and the address
        // in brackets is the end.
        mem_dump(WINDOW, WINDOW + 10'000);
        const std::string text = lines();
        EXPECT_TRUE(text.starts_with("00000000: 00000000 "));
        EXPECT_NE(text.find("00000800: "), std::string::npos);
        EXPECT_EQ(text.find("00000840: "), std::string::npos);
        EXPECT_NE(text.find("\n00002420: "), std::string::npos) << text;  // 784 bytes before the end
        EXPECT_TRUE(text.ends_with("\n00002700: 00000000 00000000 00000000 00000000 [D0012710]\n")) << text;
        clear_console();
        hex_dump("A line of text\r\n.", 17);
        EXPECT_EQ(lines(),
                  "  0000:  41 20 6c 69 6e 65 20 6f 66 20 74 65 78 74 0d 0a \n"
                  "  0000:   A     l  i  n  e     o  f     t  e  x  t  .  . \n"
                  "  0010:  2e \n  0010:   . \n");
    });
}

TEST_F(DebugTools, HoldTheOtherCore) {
    run([] {
        io_write32(0xE0001010, 0x01000000);
        EXPECT_EQ(ecm_enable_core(1), 0x01000000u);
        EXPECT_EQ(io_read32(0xE0001010), 0x03000000u);
        // Takes the bit 0x02000000 away again that ecm_enable_core has added.
        ecm_set_core_enable(1, 1);
        EXPECT_EQ(io_read32(0xE0001010), 0x01000000u);
        clear_console();
        hreset_peer();
        // The register ends at 2 because the reset is asserted a second time, so the other core
        // stays held.
        EXPECT_EQ(io_read32(0xE0041098), 2u);
        EXPECT_EQ(lines(),
                  "hreset_peer: to value[2]\nsetting this register[0x41098]\n"
                  "PIC_PRR @ 00041098 = 00000000\nasserted...\nPIC_PRR @ 00041098 = 00000002\nNegated...\n"
                  "PIC_PRR @ 00041098 = 00000000\nasserted again...\n");
    });
}

}  // namespace mv
