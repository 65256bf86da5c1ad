// The exhaustive memory test: 128 windows of the second GiB, each with counting words and their complements.
#include "dualcores/mpc8641d/tilo/main.h"
#include "dualcores/mpc8641d/tilo/utils.h"

namespace tilo {

namespace {
// Gathered over all windows and both patterns: bad only gains bits, hi and lo only lose them. A
// data bit stuck at 1 stays set in hi.
struct Findings {
    u64 bad = 0;                     // bits that ever differed
    u64 hi = ~u64(0), lo = ~u64(0);  // bits that were always 1, always 0
};
}  // namespace

// Word 3 holds 3, or with all bits inverted 0xFFFFFFFFFFFFFFFC, so both passes together write each
// bit as 0 and as 1.
static void fill(u32 base, u32 words, u64 invert) {
    for (u32 i = 0; i < words; ++i) io_write64(base + 8 * i, i ^ invert);
}

static void check(u32 base, u32 words, u64 invert, Findings* found) {
    watchdog_strobe();
    for (u32 i = 0; i < words; ++i) {
        const u64 word = io_read64(base + 8 * i);
        // Zero when the word still is what fill() wrote, which needs the same base and invert.
        found->bad |= word ^ i ^ invert;
        found->hi &= word;
        found->lo &= ~word;
    }
}

void memory_test(u64 length) {
    constexpr u32 PASSES = 128, BEFORE_FIRST = 0x3F800000;
    puts("Performing Exhaustive Main Memory Test");
    Findings found;
    const u32 words = u32(length / 8);
    for (u32 pass = 0; pass < PASSES; ++pass) {
        // Windows start 8 lengths apart. With a length of 0x100000 the first is at 0x40000000 and
        // the last at 0x7F800000.
        const u32 base = u32(BEFORE_FIRST + (pass + 1) * 8 * length);
        fill(base, words, 0);
        kprintf("Memory Address 0x%x,length: 0x%x\n", base, length);
        check(base, words, 0, &found);
        kprintf("Data Cache Block Invalidate %d\n", pass);
        watchdog_strobe();
        fill(base, words, ~u64(0));
        kprintf("Data Cache Block Flush %d\n", pass);
        check(base, words, ~u64(0), &found);
        kprintf("bad: %016x\nhi:  %016x\nlo:  %016x\n", found.bad, found.hi, found.lo);
        watchdog_strobe();
    }
    if (found.bad) halt();
}

}  // namespace tilo
