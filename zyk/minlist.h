// Doubly linked lists without check words, for records with the links `next` and `prev`. A list is a pair of
// sentinel records, so linking and unlinking know no special case. Its owner guards it.
#pragma once

namespace mv {

template <class T>
struct minlist {
    T head, tail;
};

template <class T>
void minlist_init(minlist<T>* l) {
    l->head.prev = l->tail.next = nullptr;
    l->head.next = &l->tail;
    l->tail.prev = &l->head;
}

template <class T>
void minlist_insert_after(T* where, T* n) {
    n->prev = where;
    n->next = where->next;
    where->next->prev = n;
    where->next = n;
}

template <class T>
void minlist_remove(T* n) {
    n->prev->next = n->next;
    n->next->prev = n->prev;
}

}  // namespace mv
