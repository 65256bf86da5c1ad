// The 4096 virtual GPIs: switches that protocols and menus set and layouts follow. Here they count from 0, on
// the wire and in layouts from 1. Any thread may call, before vgpi_store_init too.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 NUM_VGPIS = 4096;
constexpr u32 VGPI_WORDS = NUM_VGPIS / 32;  // VGPI n is bit n % 32 of word n / 32

void vgpi_store_init();
void vgpi_store_clear();
void vgpi_states_clear_unlocked();

int vgpi_state_set(u32 n, bool on);  // 0, or -1 when there is no such VGPI
int vgpi_state_get(u32 n);           // 1, 0, or -1 when there is none
u32 vgpi_states_count_on(u32 count, const u16* numbers);

// ---- By words. What lies outside the store is not written.
void vgpi_states_copy(u32 (&words)[VGPI_WORDS]);
u32 vgpi_states_word_get(u32 index, int* error = nullptr);  // error 0, or -1 and the word 0
void vgpi_states_word_set(u32 index, u32 value);
void vgpi_state_set_bit(u32 index, u32 bit, bool on);
void vgpi_mask_single(u32 n, u32 (&words)[VGPI_WORDS]);

}  // namespace mv
