// The two channels for FPGA registers.
#include <random>

#include "board/fpga/fpga.h"
#include "mpi/services/xfer_shm.h"
#include "tests/support/controlled_card.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

constexpr u32 CHANNELS[] = {3, 6}, REGISTERS = board::FPGA_REGISTERS_BYTES / 8, LAST = REGISTERS - 1;
enum : u32 { ACCESS, PING, REPLY };
enum : u32 { WRITE, READ };

std::string words(std::initializer_list<u32> list) {
    std::string bytes;
    for (const u32 word : list) bytes += tools::big_endian(word, 4);
    return bytes;
}

class TransferChannels : public ControlledCard {
  protected:
    void start_open(Body body) {
        start([&] {
            xfer_shm_init();
            xfer2_shm_init();
            body();
        });
    }
    // What the services' own threads write to registers.
    static inline std::vector<std::pair<u32, u32>> written;
    static void watch_writes() {
        board::on_register_write = [](const board::RuleRegisters& registers, u32 index, u64) {
            if (!strncmp(kthread_self()->name, "xfer", 4)) written.emplace_back(registers.number, index);
        };
    }
};

TEST_F(TransferChannels, AreClosedAfterANormalStart) {
    start([] {
        for (const u32 channel : CHANNELS)
            for (const auto& region : peer().regions())
                EXPECT_FALSE(region.name.starts_with("_mpi_channel_" + std::to_string(channel) + "_"));
        EXPECT_TRUE(peer().has_channel(tools::TRAP_CHANNEL));
    });
}

TEST_F(TransferChannels, WriteARegisterAndReadItBack) {
    start_open([] {
        ASSERT_EQ(board::fpga_banks(), 2u);
        for (const u32 channel : CHANNELS) {
            const u32 bank = channel == 6, low = 0x89ABCDE0 + channel, high = 0x01234567;
            EXPECT_EQ(peer().ask(channel, words({ACCESS, 7, 8, 9, 10, WRITE, LAST, low, high, bank})),
                      words({REPLY, 7, 8, 0, 10, WRITE, LAST, low, high, bank}));
            EXPECT_EQ(board::fpga_registers(bank).written(LAST), u64(high) << 32 | low);
            EXPECT_EQ(peer().ask(channel, words({ACCESS, 7, 8, 9, 10, 256, LAST, 0, 0, bank}) + "more"),
                      words({REPLY, 7, 8, 0, 32, 256, LAST, low, high, bank}) + "more");
            EXPECT_EQ(peer().ask(channel, words({PING, 7, 8, 9}) + std::string(4080, 'x')),
                      words({REPLY, 7, 8, 0}) + std::string(4079, 'x'));
        }
        xfer_shm_init();  // which it has had
        EXPECT_EQ(xfer_shm_send_text("hello"), 6);
        EXPECT_EQ(peer().receive(3), std::string("hello", 6));
    });
}

TEST_F(TransferChannels, DoNothingForAMessageThatNamesNoRegister) {
    const std::string good = words({ACCESS, 0, 0, 0, 0, WRITE, LAST, 1, 2, 0});
    const std::string refused[] = {
        good.substr(0, 39),
        good.substr(0, 4),
        words({PING}).substr(0, 3),
        words({5}) + good.substr(4),
        words({REPLY}) + good.substr(4),
        words({ACCESS, 0, 0, 0, 0, WRITE, REGISTERS, 1, 2, 0}),
        words({ACCESS, 0, 0, 0, 0, WRITE, 1 << 29, 1, 2, 0}),  // times 8 is 0
        words({ACCESS, 0, 0, 0, 0, WRITE, LAST, 1, 2, 1}),     // this card has one bank
        words({ACCESS, 0, 0, 0, 0, READ, 0, 0, 0, ~0u}),
    };
    card.product = 10;
    start_open([&] {
        ASSERT_EQ(board::fpga_banks(), 1u);
        for (const std::string& message : refused) {
            peer().ask(3, message.size() < 4 ? words({PING}) : good);  // what a short one would go on with
            watch_writes();
            peer().send(3, message);
            EXPECT_EQ(peer().receive(3, 5), std::nullopt) << &message - refused;
            board::on_register_write = nullptr;
        }
        EXPECT_TRUE(written.empty());
    });
}

TEST_F(TransferChannels, RandomMessagesWriteWhatTheyNameAndNothingElse) {
    start_open([] {
        std::mt19937 random(1);
        const auto one_of = [&](std::initializer_list<u32> list) {
            return list.begin()[random() % list.size()];
        };
        decltype(written) named;
        watch_writes();
        for (int i = 0; i < 1500; ++i) {
            const u32 any = random(), channel = one_of({3, 6}),
                      kind = one_of({ACCESS, ACCESS, ACCESS, PING, any});
            const u32 read = one_of({WRITE, any}), bank = one_of({0, 0, 1, 2, any});
            const u32 index = one_of({any, REGISTERS - 32 + any % 64, read ? any % REGISTERS : LAST});
            std::string message = words({kind, any, any, any, any, read, index, any, any, bank});
            message.resize(one_of({40, 40, 1 + any % 60, 1 + any % 4096}), char(any));
            const bool accessed =
                kind == ACCESS && message.size() >= 40 && bank < board::fpga_banks() && index < REGISTERS;
            if (accessed && !read) named.emplace_back(bank, index);
            peer().send(channel, message);
            EXPECT_EQ(peer().receive(channel, 1).has_value(),
                      accessed || (kind == PING && message.size() >= 4))
                << i;
        }
        EXPECT_GT(named.size(), 50u);
        EXPECT_EQ(written, named);
    });
}

}  // namespace
}  // namespace mv
