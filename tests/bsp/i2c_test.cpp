/*
 * Checks the I2C driver against a video switch on bus 0, a temperature sensor on bus 1 and an
 * address where nobody answers. A test sets the bus up with ready(), tells the switch what to show
 * with select_link(), and then reads. Faults are forced into the controller's status to see that a
 * transfer ends with the right code, soon, and without harm to the next one. The last test has
 * four threads use both buses at once.
 */
#include "bsp/i2c.h"

#include <algorithm>

#include "board/chips/i2c.h"
#include "board/fpga/spartan.h"
#include "board/processor/clock.h"
#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {

constexpr u8 SWITCH = 0xDE, SENSOR = 0x32, NOBODY = 0x40;  // the first on bus 0, the sensor on bus 1

class I2cTest : public CardTest {
  protected:
    // Sets the bus up afresh on each call, which is also how a test gets rid of an earlier
    // disturbance.
    static i2c_bus* ready(u32 bus) {
        board::configure_video_fpgas();  // without it the switch has no link to show
        i2c_bus_init(bus);
        return i2c_get_bus(bus);
    }
    // Must succeed before the switch is read, as its answer depends on this command. The choice
    // outlasts a new set-up of the bus, so one call serves many reads.
    static int select_link(i2c_bus* b) {
        static constexpr u8 command[] = {0x04, 0x04, 0x3C, 0x1E};
        return i2c_write(b, SWITCH, command, sizeof command);
    }
};

TEST_F(I2cTest, ReadsAsManyBytesAsAskedFor) {
    run([] {
        i2c_bus* b = ready(0);
        // The controller has to announce the last byte ahead of time, so the shortest lengths each
        // take their own way through a driver.
        for (const u32 length : {0, 1, 2, 3, 4}) {
            u8 bytes[5];
            std::fill_n(bytes, sizeof bytes, 0xEE);
            ASSERT_EQ(select_link(b), 0);
            ASSERT_EQ(i2c_read(b, SWITCH, bytes, length), 0);
            u8 expected[] = {0x20, 0x41, 0x00, 0x00, 0xEE};
            // What wasn't asked for must keep its filling: for length 2 the buffer holds 20 41 EE
            // EE EE. The fifth byte is beyond the longest read and catches one byte too many.
            std::fill(expected + length, expected + 5, 0xEE);
            EXPECT_TRUE(std::equal(bytes, bytes + 5, expected)) << length;
        }
        u8 degrees = 0;
        EXPECT_EQ(i2c_read_register(ready(1), SENSOR, 1, &degrees), 0);
        EXPECT_EQ(degrees, 38);
    });
}

TEST_F(I2cTest, NobodyAnswers) {
    run([] {
        u8 byte = 0x55;
        // A write of no bytes sends just the address, which is enough to learn whether anybody is
        // there: the switch answers the same call with 0 below.
        EXPECT_EQ(i2c_write(ready(0), NOBODY, nullptr, 0), I2C_NO_ACKNOWLEDGE);
        EXPECT_EQ(i2c_write(ready(0), NOBODY, &byte, 1), I2C_NO_ACKNOWLEDGE);
        EXPECT_EQ(i2c_read(ready(0), NOBODY, &byte, 1), I2C_NO_ACKNOWLEDGE);
        EXPECT_EQ(i2c_read_register(ready(0), NOBODY, 1, &byte), I2C_NO_ACKNOWLEDGE);
        EXPECT_EQ(byte, 0x55);
        EXPECT_EQ(i2c_write(ready(0), SWITCH, nullptr, 0), 0);
    });
}

TEST_F(I2cTest, WhatDisturbsATransferEndsItWithItsCode) {
    static constexpr struct {
        u8 status;
        int result;
    } cases[] = {
        {0x42, I2C_ADDRESSED},
        {0x12, I2C_ARBITRATION_LOST},
        {0x02, I2C_UNEXPECTED},
        {0x20, I2C_TIMEOUT},  // a slave holds the clock
    };
    run([] {
        for (const auto& c : cases) {
            i2c_bus* b = ready(0);
            ASSERT_EQ(select_link(b), 0);
            // Holds a reference to the case, so it has to go off within this round of the loop.
            board::Event disturbance([&] { board::i2c_disturb(0, c.status); });
            disturbance.in(200 * board::TICKS_PER_US);  // the first byte is being received
            u8 bytes[4] = {0xEE, 0xEE, 0xEE, 0xEE};
            const u64 start = uptime_us();
            EXPECT_EQ(i2c_read(b, SWITCH, bytes, 4), c.result);
            // The limit holds for the timeout as well, so even a held clock costs less than 12 ms.
            EXPECT_LT(uptime_us() - start, 12'000u);

            // Nothing comes later, and the next transfer is undisturbed.
            sleep_ms(20);
            // The second byte had not arrived when the transfer was cut off, and no late interrupt
            // may store it afterwards.
            EXPECT_EQ(bytes[1], 0xEE);
            EXPECT_EQ(i2c_read(ready(0), SWITCH, bytes, 4), 0);
            EXPECT_EQ(bytes[1], 0x41);
        }
    });
}

TEST_F(I2cTest, ABusThatStaysBusyIsGivenUp) {
    run([] {
        i2c_bus* b = ready(0);
        board::i2c_disturb(0, 0x20);
        const u64 start = uptime_ms();
        EXPECT_EQ(select_link(b), I2C_BUS_BUSY);
        // A busy bus might still become free, so the driver waits for a second before it gives up,
        // unlike with the faults above.
        EXPECT_GE(uptime_ms() - start, 1001u);
    });
}

// Both controllers share an interrupt, and everybody sets a bus up before each transfer.
TEST_F(I2cTest, ThreadsShareTheBuses) {
    run([] {
        static int transfers;
        // Done once for all threads: the readers below set up the bus but don't repeat the
        // command.
        ASSERT_EQ(select_link(ready(0)), 0);
        kthread_t* threads[4];
        for (int i = 0; i < 4; ++i) {
            threads[i] = start_thread("reader", 10 + 2 * i, [i] {
                // Threads 0 and 1 read the sensor on bus 1, threads 2 and 3 the switch on bus 0,
                // so there is rivalry for each bus and between the two.
                const bool sensor = i < 2;
                for (int round = 0; round < 50; ++round) {
                    u8 value = 0;
                    const int result = sensor ? i2c_read_register(ready(1), SENSOR, 1, &value)
                                              : i2c_read(ready(0), SWITCH, &value, 1);
                    EXPECT_EQ(result, 0);
                    EXPECT_EQ(value, sensor ? 38 : 0x20);
                    ++transfers;
                    // Pauses of 10, 40, 70 and 100 us let the threads drift against each other and
                    // meet at changing points of a transfer.
                    sleep_us(10 + 30 * i);
                }
            });
        }
        // The count is complete only when the threads have ended: 4 times 50 rounds.
        for (kthread_t* t : threads) kthread_join(t);
        EXPECT_EQ(transfers, 200);
    });
}

}  // namespace mv
