/*
 * Checks how the CPLD gets its window on the local bus: a new one at the start of the space if the
 * registers are empty, the existing one if the loader has set it, and a panic if that lies outside
 * the space. The tests set the registers before cpld_map(), then read them back and reach the CPLD
 * through the window.
 */
#include "bsp/cpld.h"

#include "board/door.h"
#include "bsp/space.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv {

constexpr u32 BASE_REGISTER = 0xE0005008, OPTION_REGISTER = 0xE000500C;

class CpldTest : public CardTest {
  protected:
    // Covers 0xE0100000 up to but not including 0xF0000000, the range in which a window may lie.
    // It is static because the pointer outlives the call.
    static space_t* local_bus() {
        static space_t space;
        space.name = "lbc";
        space.base = 0xE0100000;
        space.size = 0x0FF00000;
        space_init(&space);
        return &space;
    }
};

TEST_F(CpldTest, GetsAWindow) {
    run([] {
        cpld_map(local_bus());
        EXPECT_EQ(cpld_phys_base(), 0xE0100000u);
        // The upper bits are the window's address, here the first one of the space, and 0x1801 are
        // its settings.
        EXPECT_EQ(io_read32(BASE_REGISTER), 0xE0101801u);
        EXPECT_EQ(io_read32(OPTION_REGISTER), 0xFFFFEE02u);
        EXPECT_EQ(cpld_read(7), 0xAu);
        cpld_write(7, 4);
        EXPECT_EQ(cpld_read(7), 4u);
    });
    EXPECT_NE(lines().find("cpld: base=00000000 option=00000000\n"
                           "cpld at 0xe0100000: BR=e0101801 OR=ffffee02\n"),
              std::string::npos);
}

TEST_F(CpldTest, KeepsAWindowThatTheLoaderHasSet) {
    run([] {
        // The mask gives the size: the bits that are clear in 0xFFFF8000 span 0x8000 bytes, as the
        // message says.
        io_write32(OPTION_REGISTER, 0xFFFF8000);
        io_write32(BASE_REGISTER, 0xE0201801);
        cpld_map(local_bus());
        EXPECT_EQ(cpld_phys_base(), 0xE0200000u);
        EXPECT_EQ(io_read32(OPTION_REGISTER), 0xFFFF8000u);
        EXPECT_EQ(cpld_read(7), 0xAu);
        sleep_ms(3000);  // the watchdog hears its strobes there
    });
    EXPECT_NE(lines().find("cpld already configured at 0xe0200000 for 0x00008000 bytes\n"
                           "cpld loc = 0xe0200024\n"),
              std::string::npos);
}

TEST_F(CpldTest, AWindowElsewherePanics) {
    expect_panic("unable to map cpld", [] {
        io_write32(OPTION_REGISTER, 0xFFFF8000);
        // 0xD0000000 lies below the space's first address, so it can't be claimed there.
        io_write32(BASE_REGISTER, 0xD0001801);
        cpld_map(local_bus());
    });
}

}  // namespace mv
