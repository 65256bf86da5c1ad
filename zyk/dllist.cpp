#include "zyk/dllist.h"

#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

u32 word_of(const void* p) { return u32(reinterpret_cast<uintptr_t>(p)); }
u32 linked_word(const DLLIST_node* n) { return word_of(n) ^ 0xCAFEBABE; }
u32 list_word(const DLLIST* l) { return word_of(l) ^ 0xDEADCAFE; }

bool damaged(const DLLIST* l) { return l->check != list_word(l); }
bool damaged(const DLLIST_node* n) { return n->check != linked_word(n); }

[[gnu::cold, gnu::noinline]] void complain_interrupts_on(const char* operation) {
    kprintf("NOT IN A CRITICAL SECTION: %s (%p)\n", operation, kthread_self());
}

// The complaints stand in functions of their own, so that the operations stay short and need no stack frame.
template <class... A>
[[gnu::cold, gnu::noinline]] void complain(format_text<A..., kthread_t*, const char*> text, A... a) {
    kprintf<A..., kthread_t*, const char*>(text, a..., kthread_self(), kthread_name(kthread_self()));
}

inline void check_critical(const char* operation) {
    if (msr_read() & MSR_EE) [[unlikely]]
        complain_interrupts_on(operation);
}

inline void link_between(DLLIST_node* prev, DLLIST_node* n, DLLIST_node* next) {
    n->prev = prev;
    n->next = next;
    n->check = linked_word(n);
    prev->next = n;
    next->prev = n;
}

inline void unlink(DLLIST_node* n) {
    n->prev->next = n->next;
    n->next->prev = n->prev;
    n->prev = n->next = nullptr;
    n->check = ~linked_word(n);
}

}  // namespace

void critical_section_check(const char* operation) { check_critical(operation); }

void DLLIST_init(DLLIST* l) {
    l->tail = {&l->head, nullptr, linked_word(&l->tail)};
    l->head = {nullptr, &l->tail, linked_word(&l->head)};
    l->check = list_word(l);
}

void DLLIST_append(DLLIST* l, DLLIST_node* n) {
    check_critical("DLLIST_append");
    if (damaged(l)) [[unlikely]]
        complain("DLLIST_append: l=%p n=%p bad magic (%p %.16s)\n", l, n);
    link_between(l->tail.prev, n, &l->tail);
}

DLLIST_node* DLLIST_REMHEAD(DLLIST* l) {
    check_critical("DLLIST_REMHEAD");
    if (damaged(l)) [[unlikely]]
        complain("DLLIST_REMHEAD: l=%p bad magic (%p %.16s)\n", l);
    if (DLLIST_empty(l)) return nullptr;
    DLLIST_node* first = l->head.next;
    unlink(first);
    return first;
}

void DLLIST_remove(DLLIST* l, DLLIST_node* n) {
    check_critical("DLLIST_remove");
    if (damaged(l)) [[unlikely]]
        complain("DLLIST_remove l=%p n=%p list bad magic (%p %.16s)\n", l, n);
    if (damaged(n)) [[unlikely]] {
        complain("DLLIST_remove l=%p n=%p node bad magic(%08x != %08x) (%p %.16s)\n", l, n, n->check,
                 linked_word(n));
        if (!n->prev || !n->next) return;  // it is in no list
    }
    unlink(n);
}

void DLLIST_insertafter(DLLIST* l, DLLIST_node* n, DLLIST_node* neighbour) {
    check_critical("DLLIST_insertafter");
    if (damaged(l)) [[unlikely]]
        complain("DLLIST_insertafter: l=%p n=%p bad magic (%p %.16s)\n", l, n);
    if (damaged(neighbour)) [[unlikely]]
        complain("DLLIST_insertafter l=%p n=%p p=%p bad magic (%p %.16s)\n", l, n, neighbour);
    link_between(neighbour, n, neighbour->next);
}

void DLLIST_insertbefore(DLLIST* l, DLLIST_node* n, DLLIST_node* neighbour) {
    const char* const name = "DLLIST_insertbefore";
    check_critical(name);
    if (damaged(l)) [[unlikely]]
        complain("%s: l=%p n=%p bad magic (%p %.16s)\n", name, l, n);
    if (damaged(neighbour)) [[unlikely]]
        complain("%s: l=%p n=%p p=%p bad magic (%p %.16s)\n", name, l, n, neighbour);
    link_between(neighbour->prev, n, neighbour);
}

void DLLIST_insert(DLLIST* l, DLLIST_node* n, DLLIST_compare compare) {
    const char* const name = "DLLIST_insert";
    check_critical(name);
    if (damaged(l)) [[unlikely]]
        kprintf("%s: l=%p n=%p bad magic (%p)\n", name, l, n, kthread_self());
    DLLIST_node* element = l->head.next;
    while (element != &l->tail && compare(n, element) <= 0) element = element->next;
    DLLIST_insertbefore(l, n, element);
}

void DLLIST_dump(const DLLIST* l, DLLIST_describe describe) {
    kprintf("DLLIST %p:\n", l);
    for (const DLLIST_node* n = l->head.next; n != &l->tail; n = n->next) {
        char text[64];
        describe(n, text, sizeof text);
        kprintf("  l=%p n=%p (%p.%p) %s\n", l, n, n->prev, n->next, text);
    }
    kprintf("DLLIST %p end\n", l);
}

}  // namespace mv
