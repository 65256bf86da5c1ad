#include <deque>
#include <numeric>
#include <random>

#include "board/fpga/outputs/dp_converter.h"
#include "board/fpga/spartan.h"
#include "lib/dp/gprobe_i2c.h"
#include "lib/dp/gprobe_serial.h"
#include "tests/lib/dp/dp_test.h"

namespace mv {
namespace {

using Bytes = std::vector<u8>;

class GProbe : public DpTest {
  protected:
    // The assertion leaves just the inner lambda, which is enough to skip the body when the UART
    // cannot be had.
    void run_acquired(Body body) {
        run_linked([&] {
            ASSERT_TRUE(serial().acquire(2));
            body();
        });
    }
    static SpartanGProbeSerial& serial() { return SpartanGProbeSerial::getInstance(); }
    static void answer(const Bytes& bytes) {
        // Copies the bytes into the hook, which is still called after this function has returned.
        // The same reply is given to whatever command comes.
        board::dp_converter(2).on_reply = [=](u8, Bytes& reply) { reply = bytes; };
    }
    // The length counts itself and the checksum, and the checksum brings the sum of all bytes to 0
    // modulo 256. For {0x0C}: length 3, 3 + 0x0C = 0x0F, checksum 0xF1. The length is one byte, so
    // the contents may have at most 253.
    static Bytes framed(Bytes bytes) {
        bytes.insert(bytes.begin(), u8(bytes.size() + 2));
        bytes.push_back(u8(-std::accumulate(bytes.begin(), bytes.end(), 0)));
        return bytes;
    }
    // What comes after a command's acknowledgement.
    static std::string next_print(const Bytes& message, u32 size) {
        // Both frames come as one reply: DebugOn() takes the acknowledgement, and what is left in
        // the receiver is read as the print. If either step fails, the result is "none".
        Bytes both = {3, 0x0C, 0xF1};
        both.insert(both.end(), message.begin(), message.end());
        answer(both);
        std::vector<char> text(size);
        return serial().DebugOn() && serial().read_print_message(text.data(), size) ? text.data() : "none";
    }
};

TEST(GProbeCrc, HasItsKnownValues) {
    // Takes the string by value, since crc16() is given a pointer to bytes that are not const.
    const auto crc = [](std::string s) {
        return GProbeInterface::crc16(reinterpret_cast<u8*>(s.data()), s.size());
    };
    EXPECT_EQ(crc(""), 0x1021);
    EXPECT_EQ(crc("abc"), 0xEB62);
    EXPECT_EQ(crc("123456789"), 0x5E86);
}

TEST_F(GProbe, FramesItsCommands) {
    run_acquired([] {
        EXPECT_EQ(board::spartan().written(91), 11u);
        EXPECT_EQ(board::spartan().written(92), 0x800u);
        // Five bytes in all, the address high byte first. 5 + 0x19 + 0x12 + 0x34 = 0x64, so the
        // checksum is 0x9c.
        EXPECT_EQ(writes([] { serial().FlashErase(0x1234); }),
                  "S:90=5 S:90=0x19 S:90=0x12 S:90=0x34 S:90=0x9c");
        u32 value = 0;
        EXPECT_TRUE(serial().ReadRegister(0x11223344, &value));
        EXPECT_EQ(value, 0x11223344u);
        EXPECT_TRUE(serial().DeviceID(0) && serial().GetInfo(0));
        EXPECT_TRUE(printed("*  DeviceID:\t [MC290]") && printed("*  GetInfo:\t [01,01,")) << lines();

        u8 data[249] = {};
        // Refused commands must not put a single byte on the line, or the converter would be left
        // waiting for the rest of a frame.
        EXPECT_EQ(writes([&] { EXPECT_FALSE(serial().send_command(0x40, data, 1)); }), "");
        EXPECT_EQ(writes([&] { EXPECT_FALSE(serial().send_command(0x53, data, 249)); }), "");
        EXPECT_FALSE(serial().acquire(4));
    });
}

TEST_F(GProbe, JudgesReplies) {
    run_acquired([] {
        // Leading zeros, other whole frames and a stray byte are passed over until the
        // acknowledgement comes. {3, 0x0D, 0xF0} has a good checksum but the wrong code. The order
        // matters: the second acknowledgement of the seventh reply must be thrown away before the
        // eighth command, whose answer is cut short, or that would seem to succeed.
        const std::pair<Bytes, bool> acknowledgements[] = {
            {{3, 0x0C, 0xF1}, true},
            {{0, 0, 3, 0x0C, 0xF1}, true},
            {{5, 0x50, 0x12, 0x34, 0x65, 9, 3, 0x0C, 0xF1}, true},
            {{5, 0x50, 0x12, 0x34, 0x65}, false},
            {{3, 0x0D, 0xF0}, false},
            {{3, 0x0C, 0xF2}, false},
            {{3, 0x0C, 0xF1, 3, 0x0C, 0xF1}, true},  // the second is stale for the next command
            {{3, 0x0C}, false},
            {{}, false},
        };
        for (const auto& [reply, good] : acknowledgements) {
            answer(reply);
            EXPECT_EQ(serial().DebugOn(), good) << testing::PrintToString(reply);
        }
        EXPECT_TRUE(lines().ends_with("incorrect checksum  .....")) << lines();

        // All four are framed correctly, so their contents decide: the code 0x50, the address that
        // was asked for, and a complete value.
        const std::pair<Bytes, bool> registers[] = {
            {{0x50, 0, 0, 0, 7, 1, 2, 3, 4}, true},
            {{0x50, 0, 0, 0, 8, 1, 2, 3, 4}, false},
            {{0x51, 0, 0, 0, 7, 1, 2, 3, 4}, false},
            {{0x50, 0, 0, 0, 7, 1, 2, 3}, false},
        };
        for (const auto& [reply, good] : registers) {
            answer(framed(reply));
            u32 value;
            EXPECT_EQ(serial().ReadRegister(7, &value), good) << testing::PrintToString(reply);
        }
        // The hook still gives the last register reply, so this is a failure, told by a number
        // outside the range of a 16-bit CRC.
        EXPECT_EQ(serial().FlashCRC(0, 0x123456), -1);
    });
}

TEST_F(GProbe, FormatsAConvertersPrints) {
    run_acquired([] {
        // The arguments follow the zero, low byte first: 0xFFFE is 65534 for %u and -2 for %d. %i
        // is not known and prints nothing.
        const Bytes print =
            framed({0x0D, '%', 'u', ' ', '%', 'd', '%', '%', '%', 'i', '.', 0, 0xFE, 0xFF, 0xFE, 0xFF});
        EXPECT_EQ(next_print(print, 40), "65534 -2%.");
        // Three characters and the final zero fit. 65534 is too long and is left out whole, while
        // " -2" fills the buffer and "%." finds no more room.
        EXPECT_EQ(next_print(print, 4), " -2");
        EXPECT_EQ(next_print(framed({0x0E, 'a', 0}), 40), "none");
    });
}

TEST_F(GProbe, SurvivesRandomReplies) {
    run_acquired([] {
        // A fixed seed, so that a failure can be repeated.
        std::mt19937 random(1);
        // Most replies get the right code and a good frame, as pure noise would hardly pass the
        // checksum. Half the bytes are drawn from '%', 'u', 'd' and zero to stir the print
        // formatter. Contents stay below 253 bytes, so the length byte cannot overflow before some
        // replies are stretched to 700.
        const auto noise = [&](u8 command) {
            Bytes bytes(random() % 2 ? random() % 12 : random() % 253);
            for (u8& byte : bytes) byte = random() % 2 ? u8(random()) : "%ud\0"[random() % 4];
            if (!bytes.empty() && random() % 4) bytes[0] = command;
            if (random() % 4) bytes = framed(bytes);
            if (random() % 8 == 0) bytes.resize(700, 1);
            bytes.push_back(1);
            return bytes;
        };
        u32 value, taken = 0;
        for (u32 round = 0; round < 150; ++round) {
            // Set in each round, because next_print() puts its own reply in place of this one.
            board::dp_converter(2).on_reply = [&](u8 command, Bytes& reply) { reply = noise(command); };
            taken += serial().DebugOn() + serial().FlashID() + serial().ReadRegister(0, &value) +
                     serial().GetInfo(0);
            taken += serial().DeviceID(0) + (next_print(noise(0x0D), 1 + random() % 40) != "none");
        }
        EXPECT_GT(taken, 50u) << "the noise gets past the checksum";
    });
}

// Both waits for the UART must end by themselves and print their message once, not once for each
// byte. The two together may take less than 10 s.
TEST_F(GProbe, GivesUpOnAStuckUart) {
    run_acquired([] {
        const u64 start = uptime_s();
        board::spartan().show(49, 0);
        EXPECT_FALSE(serial().DebugOn());
        EXPECT_EQ(times_printed("ERROR: GProbe UART does not send"), 1u);
        board::spartan().add({{48, 0}});
        board::spartan().add({{49, 10}, {90, 0}});
        EXPECT_FALSE(serial().DebugOn());
        EXPECT_EQ(times_printed("ERROR: GProbe UART does not stop receiving"), 1u);
        EXPECT_LT(uptime_s() - start, 10u);
    });
}

TEST_F(GProbe, HasALengthPrefixAndAnXorOverI2c) {
    // Bytes sent to an address other than 0x37 are recorded as 0 and so spoil the comparison.
    // Reading past the reply gives zeros, like a device with nothing to say.
    static struct : GProbeI2C {
        void bus_write(u8 address, u8 b) override { sent.push_back(address == 0x37 ? b : 0); }
        u8 bus_read(u8) override { return at < reply.size() ? reply[at++] : 0; }
        bool reset(Bytes with) {
            reply = with;
            at = 0;
            sent.clear();
            return Reset(7);
        }
        Bytes sent, reply;
        size_t at = 0;
    } i2c;
    run([] {
        EXPECT_TRUE(i2c.reset({3, 3, 0x0C, 0x0C}));
        // The first 4 counts the bytes after it and the second is the frame's own length. The
        // checksum is the xor of all before it: 4 ^ 4 ^ 0x20 ^ 7 = 0x27.
        EXPECT_EQ(i2c.sent, (Bytes{4, 4, 0x20, 7, 0x27}));
        // 0xF1 would be right for the sum used on the UART, but here 3 ^ 3 ^ 0x0C asks for 0x0C.
        EXPECT_FALSE(i2c.reset({3, 3, 0x0C, 0xF1}));
        EXPECT_FALSE(i2c.reset({}));
        EXPECT_TRUE(printed("GProbe: Invalid I2C respsonse"));
    });
}

}  // namespace
}  // namespace mv
