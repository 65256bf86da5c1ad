// What the host's processor refuses ends as on the card: in a panic that shows the threads.
#include <csignal>

#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {

static const u32 constant = 5;
static volatile bool enough;

[[gnu::noinline, gnu::no_sanitize("address", "undefined")]] static void store(u32 address) {
    *reinterpret_cast<volatile u32*>(uintptr_t(address)) = 7;
}

template <int BYTES>
[[gnu::noinline]] static u32 recurse(u32 depth) {
    if (enough) return 0;
    volatile u8 frame[BYTES];
    frame[0] = u8(depth);
    return recurse<BYTES>(depth + 1) + frame[0];
}

class WildAccessTest : public CardTest {
  protected:
    WildAccessTest() { std::signal(SIGSEGV, SIG_DFL); }  // takes it from the sanitizer

    // Runs the body as a thread whose stack lies just above another's.
    void expect_report(const std::string& panic, Body body) {
        expect_panic("panic[victim]: " + panic, [&] {
            start_thread("neighbour", 10, [] { sleep_s(9); });
            start_thread("victim", 11, [&] {
                stack = kthread_self()->stack;
                body();
            });
        });
        EXPECT_TRUE(printed(" neighbour        B p:sleep ")) << console();
        EXPECT_TRUE(printed(" victim           R ")) << console();
    }
    // A register in the report's first line.
    static u32 reported(const std::string& name) {
        return u32(
            std::stoul(console().substr(console().find(name + "=") + name.size() + 1, 8), nullptr, 16));
    }

    u32 stack = 0;
};

TEST_F(WildAccessTest, AWildPointer) {
    expect_report("dsi", [] { store(0x1234); });
    EXPECT_EQ(reported("DAR"), 0x1234u);
    EXPECT_LT(reported("SRR0") - to_address(reinterpret_cast<void*>(store)), 0x100u);
}

TEST_F(WildAccessTest, AStoreToReadOnlyMemory) {
    expect_report("dsi", [] { store(to_address(&constant)); });
    EXPECT_EQ(reported("DAR"), to_address(&constant));
}

TEST_F(WildAccessTest, AnIllegalInstruction) {
    expect_report("program", [] { __builtin_trap(); });
}

TEST_F(WildAccessTest, NoAddressOfTheCardReachesTheHostsHeap) {
    EXPECT_GT(reinterpret_cast<uintptr_t>(::operator new(1)) >> 32, 0u);
}

// The page below a stack stops frames of any size.
TEST_F(WildAccessTest, AStackOverrunBySmallFrames) {
    expect_report("dsi", [] { recurse<16>(1); });
    EXPECT_LT(reported("DAR") - stack, 0x1000u);
}
TEST_F(WildAccessTest, AStackOverrunByLargeFrames) {
    expect_report("dsi", [] { recurse<0x5000>(1); });
    EXPECT_LT(reported("DAR") - stack, 0x1000u);
}

}  // namespace mv
