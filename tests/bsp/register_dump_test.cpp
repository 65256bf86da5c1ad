/*
 * Dumps registers to the console and checks the text row by row. Values are planted in a few
 * registers first, so that their rows prove that the dump reads the hardware state. The last test
 * covers the wait for a key and the busy delay.
 */
#include "bsp/register_dump.h"

#include <algorithm>
#include <sstream>

#include "bsp/serial/serial_ports.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv {

class RegisterDump : public CardTest {
  protected:
    static std::vector<std::string> dumped(void (*dump)()) {
        // Old console text would otherwise be counted as rows of this dump.
        clear_console();
        dump();
        std::istringstream text(lines());
        std::vector<std::string> all;
        for (std::string line; std::getline(text, line);) all.push_back(line);
        return all;
    }
};

TEST_F(RegisterDump, OfTheInterruptController) {
    run([] {
        const std::vector<std::string> rows = dumped(dump_pic_registers);
        ASSERT_EQ(rows.size(), 251u);
        EXPECT_EQ(rows[0].substr(0, 32), "(0x00000)+PIC_BASE @ 00040000 = ");
        EXPECT_EQ(rows[250].substr(0, 32), "(0x210b0)+PIC_BASE @ 000610b0 = ");
        // Offsets are printed with a fixed number of digits, so text order is address order. In a
        // sorted list equal rows stand side by side, and adjacent_find then proves that no row
        // came twice.
        EXPECT_TRUE(std::is_sorted(rows.begin(), rows.end()));
        EXPECT_EQ(std::adjacent_find(rows.begin(), rows.end()), rows.end());
        const u64 start = uptime_ms();
        sleep_ms(5);
        EXPECT_GE(uptime_ms(), start + 5) << "interrupts still come";
    });
}

TEST_F(RegisterDump, OfTheProcessor) {
    run([] {
        spr_write(575, 0x5A5A);
        // Offset 0x41090 from 0xE0000000, which the dump shows in its last row, rows[82].
        io_write32(0xE0041090, 3);
        const std::vector<std::string> rows = dumped(dump_cpu_registers);
        ASSERT_EQ(rows.size(), 2u + 32 + 8 + 1 + 8 + 1 + 4 + 20 + 1 + 3 + 1 + 2);
        EXPECT_EQ(rows[0], "SPR registers:");
        EXPECT_EQ(rows[16], "DBAT7L = 00005a5a");
        EXPECT_EQ(rows[18].substr(0, 9), "IBAT0L = ");
        EXPECT_EQ(rows[75].substr(0, 30), "LA_BASE+LAWAR9 @ 00000d30 = 00");
        EXPECT_EQ(rows[82], "PIC_PIR @ 00041090 = 00000003");
        clear_console();
        ccsr_print_reg(0x41090);
        EXPECT_EQ(lines(), "reg[00041090] = 00000003\n");
    });
}

TEST_F(RegisterDump, WaitsForAKey) {
    run([] {
        serial_ports_enable(1);
        serial_port_set_protocol(6, 0);
        // The key is queued before the wait, so wait_key finds it at once.
        serial_port_rx_putc(6, 'k');
        EXPECT_EQ(wait_key(), 'k');
        const u64 start = uptime_ms();
        busy_delay(-1);
        EXPECT_EQ(uptime_ms(), start);
        // One unit is about 10 ms, so 3 takes 30; a negative count returns at once.
        busy_delay(3);
        EXPECT_NEAR(double(uptime_ms() - start), 30, 1);
    });
}

}  // namespace mv
