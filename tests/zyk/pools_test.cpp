// Record pools, atomic granules and the traps of the heap that does not exist.
#include <cstring>

#include "tests/support/card_test.h"
#include "zyk/libc/heap_traps.h"
#include "zyk/memory/atomic.h"
#include "zyk/memory/mman_pool.h"
#include "zyk/memory/pmem.h"

namespace mv {

using Pools = CardTest;

TEST_F(Pools, CarvePagesAndReuseTheLastFreedFirst) {
    run([] {
        static mman_pool pool;
        // Records of 20 bytes are spaced 32 apart, so a page of 4096 holds 128.
        mman_pool_init(&pool, 20, 0);
        const u32 before = pmem_available();
        auto* first = static_cast<u8*>(mman_pool_alloc(&pool));
        // A page is carved from its upper end, so each new record lies 32 bytes below the one
        // before.
        for (int i = 1; i < 128; ++i) EXPECT_EQ(mman_pool_alloc(&pool), first - 32 * i);
        EXPECT_EQ(pmem_available(), before - PAGE_BYTES);
        // The 129th record needs another page.
        void* of_second_page = mman_pool_alloc(&pool);
        EXPECT_EQ(pmem_available(), before - 2 * PAGE_BYTES);

        mman_pool_free(&pool, of_second_page);
        // Freed last, so it comes back first.
        mman_pool_free(&pool, first);
        EXPECT_EQ(mman_pool_alloc(&pool), first);
        EXPECT_EQ(mman_pool_alloc(&pool), of_second_page);
    });
}

TEST_F(Pools, GranulesAreZeroedAndAlone) {
    run([] {
        const u32 before = pmem_available();
        auto* first = static_cast<u8*>(atomic_alloc_granule());
        // Granules, unlike the pool's records, are handed out upwards through the page.
        for (int i = 1; i < 128; ++i) EXPECT_EQ(atomic_alloc_granule(), first + 32 * i);
        EXPECT_EQ(pmem_available(), before - PAGE_BYTES);
        atomic_alloc_granule();
        EXPECT_EQ(pmem_available(), before - 2 * PAGE_BYTES);

        // Fills the granule so that the zeros found after the second allocation can't be left over
        // from the first.
        std::memset(first, 0xFF, 32);
        atomic_free_granule(first);
        EXPECT_EQ(atomic_alloc_granule(), first);
        for (int i = 0; i < 32; ++i) EXPECT_EQ(first[i], 0);
    });
}

TEST_F(Pools, GranulesEndInAnAssertionWithoutMemory) {
    expect_panic("abort", [] {
        // Takes single pages until none is left, so the granule finds no page to be carved from.
        while (pmem_alloc_page()) {
        }
        atomic_alloc_granule();
    });
    EXPECT_TRUE(printed("assertion \"g != NULL\" failed: file \"zyk/memory/atomic.cpp\""));
}

struct HeapTrap : CardTest, testing::WithParamInterface<int> {};
// The range gives the indices 0 to 2 and has to match the number of entries in traps. Each call
// stops the machine, so each needs a test of its own.
INSTANTIATE_TEST_SUITE_P(Calls, HeapTrap, testing::Range(0, 3));

TEST_P(HeapTrap, StopsTheMachine) {
    struct {
        const char* name;
        void (*call)();
    } const traps[] = {
        {"malloc", [] { mv::malloc(1); }},
        {"realloc", [] { mv::realloc(nullptr, 1); }},
        {"free", [] { mv::free(nullptr); }},
    };
    const auto& trap = traps[GetParam()];
    // The panic has to name the function that was called.
    expect_panic(std::string(": ") + trap.name, trap.call);
}

}  // namespace mv
