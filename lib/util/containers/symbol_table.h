// Finds the entries of constant name tables by their `text`. The owner gives the slots, all null and at least
// as many as names; entries are only ever added.
#pragma once
#include <cstring>

#include "lib/util/text.h"

namespace mv {

template <class Entry>
struct SymbolTable {
    const Entry** nameTable = nullptr;
    u32 nameSlots = 0;

    // The home slot of a text.
    u32 hash(const char* text) const { return nameSlots ? u32(str_sum(text)) % nameSlots : 0; }

    // The first slot after this one that holds the text (null: that is empty), or -1 when none does.
    int probe(u32 slot, const char* text) const {
        for (u32 tries = nameSlots; tries > 1; --tries) {
            slot = slot + 1 < nameSlots ? slot + 1 : 0;
            const Entry* e = nameTable[slot];
            if (text ? e && !strcmp(e->text, text) : !e) return int(slot);
        }
        return -1;
    }

    // Returns the slot taken, or -1 when all are in use.
    int add(const Entry* entry) {
        const u32 home = hash(entry->text);
        const int slot = !nameSlots ? -1 : nameTable[home] ? probe(home, nullptr) : int(home);
        if (slot != -1) nameTable[slot] = entry;
        return slot;
    }

    const Entry* find(const char* text) const {
        if (!text || !nameSlots) return nullptr;
        u32 slot = hash(text);
        for (u32 tries = nameSlots; tries && nameTable[slot]; --tries) {
            if (!strcmp(nameTable[slot]->text, text)) return nameTable[slot];
            slot = slot + 1 < nameSlots ? slot + 1 : 0;
        }
        return nullptr;
    }
};

}  // namespace mv
