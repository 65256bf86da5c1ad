/*
 * Checks a doubly linked list whose elements come from a fixed pool, and the object pool beside
 * it. The list stores the caller's pointers, so the numbers must outlive it. Adding and removing
 * return 0, or -1 when the pool is used up or the data is not in the list. Most results are read
 * back by one helper that walks the links both ways, which exposes a link mended in one direction
 * only.
 */
#include "lib/util/containers/plist.h"

#include "lib/util/containers/pool.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

// The difference cannot overflow here, as the numbers run from 0 to 9.
int compare_ints(const void* a, const void* b) {
    return *static_cast<const int*>(a) - *static_cast<const int*>(b);
}

class PlistTest : public testing::Test {
  protected:
    FixedPList<4> list;
    int n[10] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};

    // The list's numbers, read forwards after a check that it reads the same backwards.
    static std::string text(const plist& l) {
        std::string forwards, backwards;
        u32 count = 0;
        for (plist_elem* e = plistHead(&l); e; e = plistElemNext(e), ++count)
            forwards += std::to_string(*static_cast<int*>(plistElemData(e)));
        // Each number is put in front, so the walk from the tail must build the same string as the
        // walk from the head.
        for (plist_elem* e = plistTail(&l); e; e = plistElemPrev(e))
            backwards = std::to_string(*static_cast<int*>(plistElemData(e))) + backwards;
        EXPECT_EQ(forwards, backwards);
        EXPECT_EQ(plistCount(&l), count);
        EXPECT_EQ(plistIsEmpty(&l), count == 0);
        return forwards;
    }
};

TEST_F(PlistTest, AddsAtEveryPlaceUntilThePoolIsExhausted) {
    EXPECT_EQ(plistAddTail(&list, &n[5]), 0);
    EXPECT_EQ(plistAddHead(&list, &n[2]), 0);
    EXPECT_EQ(plistAddBefore(&list, plistHead(&list), &n[1]), 0);
    EXPECT_EQ(plistAddAfter(&list, plistTail(&list), &n[6]), 0);
    EXPECT_EQ(text(list), "1256");
    // All four elements are in use. A failed add must leave links and count as they were.
    EXPECT_EQ(plistAddTail(&list, &n[7]), -1);
    EXPECT_EQ(plistInsertSorted(&list, &n[7], compare_ints), -1);
    EXPECT_EQ(text(list), "1256");
}

TEST_F(PlistTest, RemovesAndSwapsAtBothEnds) {
    for (int i : {1, 2, 3, 4}) plistAddTail(&list, &n[i]);
    plistSwapElms(&list, plistHead(&list), plistElemNext(plistHead(&list)));
    plistSwapElms(&list, plistElemPrev(plistTail(&list)), plistTail(&list));
    EXPECT_EQ(text(list), "2143");
    // 1 and 4 are neighbours too, now in the middle: 2143 becomes 2413.
    plistSwapElms(&list, plistFind(&list, &n[1]), plistFind(&list, &n[4]));
    EXPECT_EQ(text(list), "2413");

    EXPECT_EQ(plistRemoveData(&list, &n[9]), -1);
    // This takes one from the middle, then the head, then the tail, leaving 213, 13 and 1.
    EXPECT_EQ(plistRemoveData(&list, &n[4]), 0);
    EXPECT_EQ(plistRemoveData(&list, &n[2]), 0);
    EXPECT_EQ(plistRemoveData(&list, &n[3]), 0);
    EXPECT_EQ(text(list), "1");
    plistRemove(&list, plistHead(&list));
    EXPECT_EQ(text(list), "");
}

TEST_F(PlistTest, SortsWithoutMoreElementsThanItHas) {
    for (int i : {3, 1, 4, 2}) plistAddTail(&list, &n[i]);
    plistSort(&list, compare_ints);
    EXPECT_EQ(text(list), "1234");
    EXPECT_EQ(plistFindWith(&list, &n[3], compare_ints), plistElemPrev(plistTail(&list)));

    // The pool is full, so an element has to be given back before each insertion.
    plistRemoveData(&list, &n[2]);
    plistInsertSorted(&list, &n[2], compare_ints);
    plistRemoveData(&list, &n[1]);
    plistInsertSorted(&list, &n[9], compare_ints);
    EXPECT_EQ(text(list), "2349");
}

TEST_F(PlistTest, APoolServesSeveralListsAndLooksAheadFirst) {
    plist_elem storage[5];
    plist_pool pool;
    plist a, b;
    // Without a list only the pool is set up, and the result is null.
    EXPECT_EQ(plistInit(nullptr, &pool, storage, 5), nullptr);
    plistInitList(&a, &pool);
    plistInitList(&b, &pool);
    for (int i : {0, 1, 2}) plistAddTail(&a, &n[i]);
    // Element 1 is free again, but the search goes on after the last one handed out: 3 and 4 are
    // taken first, then it comes round to 1.
    plistRemoveData(&a, &n[1]);
    for (int i : {3, 4, 5}) plistAddTail(&b, &n[i]);
    EXPECT_EQ(storage[3].data, &n[3]);
    EXPECT_EQ(storage[4].data, &n[4]);
    EXPECT_EQ(storage[1].data, &n[5]);
    EXPECT_EQ(plistAddTail(&a, &n[6]), -1);
    EXPECT_EQ(text(a), "02");
    EXPECT_EQ(text(b), "345");
}

TEST(Pool, HandsOutEachObjectOnceAndTakesBackOnlyItsOwn) {
    Pool<int, 3> pool;
    int *a = pool.allocate(), *b = pool.allocate(), *c = pool.allocate(), other;
    EXPECT_EQ(a, b + 1);  // the last object comes first
    EXPECT_EQ(b, c + 1);
    EXPECT_EQ(pool.allocate(), nullptr);
    pool.free(b);
    // A second free of the same object must not count, or b could be handed out twice.
    pool.free(b);
    pool.free(&other);
    pool.free(nullptr);
    EXPECT_EQ(pool.allocate(), b);
    EXPECT_EQ(pool.allocate(), nullptr);
    pool.releaseAll();
    for (u32 i = 0; i < pool.capacity(); ++i) EXPECT_NE(pool.allocate(), nullptr);
    EXPECT_EQ(pool.allocate(), nullptr);
}

using PlistOnTheCard = CardTest;

TEST_F(PlistOnTheCard, AMissingListIsNamedInThePanic) {
    int data;
    expect_panic("abort", [&] { plistAddHead(nullptr, &data); });
    // The asserted condition contains a string literal, so printing the condition also names the
    // function.
    EXPECT_TRUE(printed("assertion \"plist != NULL && \"plistAddHead: plist is NULL\"\" failed"))
        << console();
}

}  // namespace
}  // namespace mv
