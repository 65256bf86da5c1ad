// The kernel's doubly linked list, the queue of every wait and run queue. Nodes and headers carry check
// words; an operation outside a critical section, or one that finds a damaged word, complains on the console
// and carries on.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct DLLIST_node {
    DLLIST_node* prev;
    DLLIST_node* next;
    u32 check;  // address ^ 0xCAFEBABE while linked, the complement once removed
};

struct DLLIST {
    DLLIST_node tail;  // prev is the last element
    DLLIST_node head;  // next is the first element
    u32 check;         // address ^ 0xDEADCAFE
};

// Greater than 0: `node` goes before `element`.
using DLLIST_compare = int (*)(const DLLIST_node* node, const DLLIST_node* element);
using DLLIST_describe = void (*)(const DLLIST_node* node, char* text, u32 size);

void DLLIST_init(DLLIST* l);
inline bool DLLIST_empty(const DLLIST* l) { return l->head.next == &l->tail; }
void DLLIST_append(DLLIST* l, DLLIST_node* n);
DLLIST_node* DLLIST_REMHEAD(DLLIST* l);  // null when empty
void DLLIST_remove(DLLIST* l, DLLIST_node* n);
void DLLIST_insertafter(DLLIST* l, DLLIST_node* n, DLLIST_node* neighbour);
void DLLIST_insertbefore(DLLIST* l, DLLIST_node* n, DLLIST_node* neighbour);
void DLLIST_insert(DLLIST* l, DLLIST_node* n,
                   DLLIST_compare compare);  // equal elements keep their arrival order
void DLLIST_dump(const DLLIST* l, DLLIST_describe describe);

// Complains when interrupts are on; `operation` is the name it gives.
void critical_section_check(const char* operation);

}  // namespace mv
