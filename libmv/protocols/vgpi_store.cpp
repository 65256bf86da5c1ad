/*
 * Holds one bit for each VGPI in an array of words behind a single lock. The functions that take a
 * number split it into word and bit and leave the locking to the word functions below, so they
 * must not hold the lock themselves. VGPI 100, for example, is bit 4 of word 3.
 */
#include "libmv/protocols/vgpi_store.h"

#include <cstring>

#include "lib/util/number.h"
#include "zyk/kmutex.h"

namespace mv {

static ready_mutex lock;
static u32 states[VGPI_WORDS];

void vgpi_store_init() { vgpi_store_clear(); }

void vgpi_store_clear() {
    mutex_guard guard(&lock);
    vgpi_states_clear_unlocked();
}

// For callers that hold the lock already, as vgpi_store_clear does.
void vgpi_states_clear_unlocked() { memset(states, 0, sizeof states); }

int vgpi_state_set(u32 n, bool on) {
    if (n >= NUM_VGPIS) return -1;
    vgpi_state_set_bit(n / 32, n % 32, on);
    return 0;
}

int vgpi_state_get(u32 n) { return n < NUM_VGPIS ? int(vgpi_states_word_get(n / 32) >> n % 32 & 1) : -1; }

// A number that is listed twice counts twice, and one that doesn't exist counts as off. The lock
// is taken for each number, so the states may change during the count.
u32 vgpi_states_count_on(u32 count, const u16* numbers) {
    u32 on = 0;
    for (u32 i = 0; i < count; ++i) on += vgpi_state_get(numbers[i]) == 1;
    return on;
}

void vgpi_states_copy(u32 (&words)[VGPI_WORDS]) {
    mutex_guard guard(&lock);
    memcpy(words, states, sizeof states);
}

u32 vgpi_states_word_get(u32 index, int* error) {
    if (error) *error = index < VGPI_WORDS ? 0 : -1;
    mutex_guard guard(&lock);
    return index < VGPI_WORDS ? states[index] : 0;
}

void vgpi_states_word_set(u32 index, u32 value) {
    mutex_guard guard(&lock);
    if (index < VGPI_WORDS) states[index] = value;
}

void vgpi_state_set_bit(u32 index, u32 bit, bool on) {
    mutex_guard guard(&lock);
    if (index < VGPI_WORDS && bit < 32) set_field(states[index], bit, 1, on);
}

void vgpi_mask_single(u32 n, u32 (&words)[VGPI_WORDS]) {
    memset(words, 0, sizeof words);
    if (n < NUM_VGPIS) words[n / 32] = 1u << n % 32;
}

}  // namespace mv
