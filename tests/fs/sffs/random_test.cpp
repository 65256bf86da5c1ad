// A long life of the store beside a model of it, while its thread breaks into every operation.
#include "tests/fs/sffs/store_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

struct StoreLife : StoreTest {
    static constexpr u32 NAMES = 24;
    struct Model {
        struct File {
            u32 size, seed;  // size 0: there is none
        } files[NAMES];
        u32 new_logs, erases;
    };
    // The model lies in memory shared with the starts, so what one start records is there for the
    // next one and for the checks at the end.
    Model& model = shared<Model>();
    std::mt19937 random;

    u32 below(u32 n) { return u32(random() % n); }
    static std::string name(u32 i) { return "file " + std::to_string(i); }

    void expect_the_model() {
        Files expected;
        for (u32 i = 0; i < NAMES; ++i)
            if (const auto [size, seed] = model.files[i]; size) expected[name(i)] = pattern(size, seed);
        ASSERT_TRUE(files() == expected);
    }

    void write_one(u32 i) {
        // One file in 200 may have up to 1 MiB, nine in 200 up to 80 KiB and the rest up to 8 KiB.
        const u32 kind = below(200), most = kind == 0   ? 2 * PRIMARY
                                            : kind < 10 ? 20 * SECONDARY
                                                        : 2 * SECONDARY;
        // Sizes are multiples of 8 from 8 up to `most`: with 8192, below(1024) gives 8 to 8192.
        // Zero can't come up, since in the model it means that there is no file.
        const Model::File next{8 + 8 * below(most / 8), u32(random())};
        const Bytes data = pattern(next.size, next.seed);
        // One time in ten the writing stops short. close() must then return 1, and the model keeps
        // what the name had before.
        const u32 end = below(10) ? next.size : below(next.size);
        FileHandler file;
        ASSERT_EQ(file.create(name(i).c_str(), next.size), 0);
        while (file.tell() < end) {
            const u32 n = min(end - file.tell(), 1 + below(below(2) ? 12 : next.size));
            ASSERT_EQ(write(file, data.substr(file.tell(), n)), int(n));
            if (below(8) == 0) sleep_ms(below(200));
        }
        ASSERT_EQ(file.close(), end == next.size ? 0 : 1);
        if (end == next.size) model.files[i] = next;
    }

    void change_one() {
        const u32 i = below(NAMES), other = below(NAMES), kind = below(10);
        Model::File& file = model.files[i];
        if (kind < 5) {
            write_one(i);
        } else if (kind < 7) {
            // If both names are the same, one of the two conditions fails, so a link to itself is
            // expected to be refused.
            const bool possible = !file.size && model.files[other].size;
            ASSERT_EQ(FileHandler::link(name(i).c_str(), name(other).c_str()), possible ? 0 : 1);
            if (possible) file = model.files[other];
        } else if (kind < 9) {
            ASSERT_EQ(FileHandler::remove(name(i).c_str()), file.size ? 0 : 1);
            file = {};
        } else if (file.size) {
            ASSERT_TRUE(load(name(i)) == pattern(file.size, file.seed));
        }
    }

    void count_flash_steps() {
        board::flash_on_step([this](board::FlashStep kind, u32 offset) {
            const bool at_header = offset == BASE || offset == BASE + PRIMARY;
            if (kind == board::FlashStep::ERASE) ++model.erases;
            // A program step at the start of a log where the header is whole already can't be the
            // one that writes that header.
            if (kind == board::FlashStep::PROGRAM && at_header && image(offset - BASE, 16) == header())
                ++model.new_logs;  // the old one is retired
            return 0u;
        });
    }
};

TEST_F(StoreLife, AgreesWithAModelThroughCompactionsAndRestarts) {
    for (u32 life = 0; life < 8 && !HasFailure(); ++life) {
        SCOPED_TRACE(life);
        random.seed(life);
        // Odd lives start with a log that is nearly full: life 1 has fewer than 1032 bytes left,
        // life 7 fewer than 7032.
        if (life % 2) fill_log(1000 * life);
        with_thread([&] {
            expect_the_model();
            count_flash_steps();
            for (int i = 0; i < 250 && !HasFailure(); ++i) {
                change_one();
                sleep_us(below(30'000));
            }
            expect_the_model();
            while (sffs::fileSysOverflow) sleep_ms(100);
            // The overflow flag is down by now. Changes made while the log is full are only in
            // memory, so ending the life earlier could lose some that the model has.
            const sffs::StoreGuard no_pass_is_under_way;
            sffs_set_suspended(true);
        });
    }
    with_store([&] {
        settle();
        expect_the_model();
        expect_nothing_lost();
    });
    // These bounds show that the lives did pass through new logs and erases, without which the
    // agreement would prove little.
    EXPECT_GE(model.new_logs, 5u);
    EXPECT_GE(model.erases, 50u);
}

}  // namespace
}  // namespace mv
