/*
 * Checks a doubly linked list that has a sentinel node at either end and a check word in the list
 * and in each node. The tests share one static list and four static items, and the list tests run
 * DLLIST_init first. List calls belong inside a critical section; outside one, or on a wrong check
 * word, they print a complaint and still do their work, so the tests compare both the console and
 * the content.
 */
#include "zyk/dllist.h"

#include "tests/support/card_test.h"
#include "zyk/critical.h"

namespace mv {
namespace {

struct Item : DLLIST_node {
    char name;
    int rank;
};

class DllistTest : public CardTest {
  protected:
    // Walks from sentinel to sentinel in both directions and returns the names in forward order.
    // Comparing the two walks finds a link that was updated on one side only.
    std::string content() {
        std::string names;
        for (DLLIST_node* n = list.head.next; n != &list.tail; n = n->next)
            names += static_cast<Item*>(n)->name;
        std::string backwards;
        for (DLLIST_node* n = list.tail.prev; n != &list.head; n = n->prev)
            backwards += static_cast<Item*>(n)->name;
        EXPECT_EQ(backwards, std::string(names.rbegin(), names.rend()));
        return names;
    }

    static inline DLLIST list;
    static inline Item a{{}, 'a', 1}, b{{}, 'b', 2}, c{{}, 'c', 3}, d{{}, 'd', 2};
};

// Positive where the element belongs behind the node. For d, of rank 2, the elements a, b and c
// give -1, 0 and 1, so d goes between b and c.
int by_rank(const DLLIST_node* node, const DLLIST_node* element) {
    return static_cast<const Item*>(element)->rank - static_cast<const Item*>(node)->rank;
}

TEST_F(DllistTest, KeepsItsOrder) {
    run([&] {
        // With interrupts on, the calls below would print complaints and the last check, for an
        // empty console, would fail.
        critical_section guard;
        DLLIST_init(&list);
        clear_console();
        EXPECT_EQ(DLLIST_REMHEAD(&list), nullptr);
        for (Item* i : {&c, &b, &a, &d}) DLLIST_insert(&list, i, by_rank);
        EXPECT_EQ(content(), "abdc");  // d equals b and came later
        DLLIST_remove(&list, &b);
        // The new node comes before its neighbour in the arguments: "adc" with b put after c
        // becomes "adcb".
        DLLIST_insertafter(&list, &b, &c);
        EXPECT_EQ(content(), "adcb");
        DLLIST_remove(&list, &c);
        DLLIST_insertbefore(&list, &c, &a);
        EXPECT_EQ(content(), "cadb");
        for (Item* i : {&c, &a, &d, &b}) EXPECT_EQ(DLLIST_REMHEAD(&list), i);
        EXPECT_TRUE(DLLIST_empty(&list));
        DLLIST_append(&list, &a);
        DLLIST_append(&list, &b);
        EXPECT_EQ(content(), "ab");
        EXPECT_EQ(console(), "");
    });
}

// One list call and what it must leave behind. It runs with a as the new node and b as the
// neighbour; node_complaint is null where no message about a damaged neighbour is expected.
struct Operation {
    const char* name;
    void (*run)(DLLIST* l, Item* n, Item* neighbour);
    const char* result;  // with b and c in the list before
    const char* list_complaint;
    const char* node_complaint;
};
const Operation operations[] = {
    {"DLLIST_append", [](DLLIST* l, Item* n, Item*) { DLLIST_append(l, n); }, "bca",
     "DLLIST_append: l=%p n=%p bad magic (%p test)", nullptr},
    {"DLLIST_insertafter", [](DLLIST* l, Item* n, Item* at) { DLLIST_insertafter(l, n, at); }, "bac",
     "DLLIST_insertafter: l=%p n=%p bad magic (%p test)",
     "DLLIST_insertafter l=%p n=%p p=%p bad magic (%p test)"},
    {"DLLIST_insertbefore", [](DLLIST* l, Item* n, Item* at) { DLLIST_insertbefore(l, n, at); }, "abc",
     "DLLIST_insertbefore: l=%p n=%p bad magic (%p test)",
     "DLLIST_insertbefore: l=%p n=%p p=%p bad magic (%p test)"},
    {"DLLIST_insert", [](DLLIST* l, Item* n, Item*) { DLLIST_insert(l, n, by_rank); }, "abc",
     "DLLIST_insert: l=%p n=%p bad magic (%p)", nullptr},
    {"DLLIST_remove", [](DLLIST* l, Item*, Item* at) { DLLIST_remove(l, at); }, "c",
     "DLLIST_remove l=%p n=%p list bad magic (%p test)", nullptr},
    {"DLLIST_REMHEAD", [](DLLIST* l, Item*, Item*) { DLLIST_REMHEAD(l); }, "c",
     "DLLIST_REMHEAD: l=%p bad magic (%p test)", nullptr},
};

// Turns every number after "=" and "(" into the %p that printed it.
std::string without_pointers(const std::string& text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        plain += text[i];
        if (text[i] != '=' && text[i] != '(') continue;
        const size_t end = text.find_first_not_of("0123456789abcdefx", i + 1);
        if (end > i + 1) plain += "%p";
        // Goes on at the first character behind the number, after the loop's own increment: "l=1f0
        // n" becomes "l=%p n". If the text ends in a number, `end` is npos, i becomes npos and the
        // loop stops.
        i = end - 1;
    }
    return plain;
}

TEST_F(DllistTest, ComplainsAndCarriesOn) {
    run([&] {
        for (const Operation& o : operations) {
            SCOPED_TRACE(o.name);
            auto complains = [&](u32* damaged, bool critical, std::string text) {
                // Entered by hand and not with a guard, because the section must end before the
                // call under test in one case and after it in the others.
                const u32 were_on = kernel_critical_enter();
                DLLIST_init(&list);
                DLLIST_append(&list, &b);
                DLLIST_append(&list, &c);
                // Flipping one bit makes the word wrong whatever its value was.
                if (damaged) *damaged ^= 1;
                clear_console();
                if (!critical) kernel_critical_leave(were_on);
                o.run(&list, &a, &b);
                if (critical) kernel_critical_leave(were_on);
                EXPECT_EQ(content(), o.result);
                // The carriage return ties the expected text to the end of a printed line.
                return without_pointers(console()).find(text + "\r") != std::string::npos;
            };
            EXPECT_TRUE(
                complains(nullptr, false, "NOT IN A CRITICAL SECTION: " + std::string(o.name) + " (%p)"));
            EXPECT_TRUE(complains(&list.check, true, o.list_complaint)) << console();
            if (o.node_complaint) {
                EXPECT_TRUE(complains(&b.check, true, o.node_complaint)) << console();
            }
        }
    });
}

TEST_F(DllistTest, RemovesADamagedNodeButNoneTwice) {
    run([&] {
        critical_section guard;
        DLLIST_init(&list);
        for (Item* i : {&a, &b}) DLLIST_append(&list, i);
        const u32 word = a.check;
        a.check = 0x1234;
        DLLIST_remove(&list, &a);
        char words[64];
        ksnprintf(words, sizeof words, "node bad magic(00001234 != %08x)", word);
        EXPECT_TRUE(printed(words)) << console();
        EXPECT_EQ(content(), "b");

        clear_console();
        DLLIST_remove(&list, &a);
        // The first removal left the complement of the check word in the node. That marks it as
        // removed, so a second removal complains and leaves the links of the others alone.
        ksnprintf(words, sizeof words, "node bad magic(%08x != %08x)", ~word, word);
        EXPECT_TRUE(printed(words)) << console();
        EXPECT_EQ(content(), "b");
    });
}

TEST_F(DllistTest, ListsItsElements) {
    run([&] {
        critical_section guard;
        DLLIST_init(&list);
        DLLIST_append(&list, &a);
        clear_console();  // but for the line feed that is still to come
        DLLIST_dump(&list, [](const DLLIST_node* n, char* text, u32 size) {
            ksnprintf(text, size, "rank %d", static_cast<const Item*>(n)->rank);
        });
        char expected[200];
        // An element's line gives the list, the node and, in parentheses, its two neighbours,
        // which are the sentinels for a sole element. The text starts with the line feed still
        // owed and ends before its own.
        ksnprintf(expected, sizeof expected, "\nDLLIST %p:\r\n  l=%p n=%p (%p.%p) rank 1\r\nDLLIST %p end\r",
                  &list, &list, &a, &list.head, &list.tail, &list);
        EXPECT_EQ(console(), expected);
    });
}

TEST_F(DllistTest, CriticalSectionsNest) {
    run([] {
        // The call returns the former interrupt state for the matching leave to restore. The inner
        // pair saw interrupts off and leaves them off; only the outer one switches them on.
        const u32 outer = kernel_critical_enter();
        const u32 inner = kernel_critical_enter();
        EXPECT_FALSE(msr_read() & MSR_EE);
        kernel_critical_leave(inner);
        EXPECT_FALSE(msr_read() & MSR_EE);
        kernel_critical_leave(outer);
        EXPECT_TRUE(msr_read() & MSR_EE);
    });
}

}  // namespace
}  // namespace mv
