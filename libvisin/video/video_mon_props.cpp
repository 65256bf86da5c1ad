#include "libvisin/video/video_mon_props.h"

#include <assert.h>

#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/bytes.h"
#include "sw/fpga_reg_if.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

constexpr s32 K = 1000;
// clang-format off
constexpr video_mon_props_t BUILT_IN = {{
    0,      3 * K, 30 * K, 3 * K, 30 * K, 3 * K, 30 * K, 3 * K, 45 * K, 3 * K,
    15 * K, 3 * K, 30 * K, 3 * K, 30 * K, 3 * K, 30 * K, 3 * K, 30 * K, 3 * K,
    30 * K, 3 * K, 30 * K, 3 * K, 30 * K, 3 * K, 30 * K, 3 * K, 30 * K, 3 * K,
    8,      42,    3 * K,  3 * K, 42,     3 * K, 30,     3 * K, 30,     3 * K,
    30,     3 * K, 100,    300,   3 * K,  20,    90,     3 * K, 30 * K, 3 * K,
}};
// clang-format on

// In the settings: a version, then the words.
constexpr u32 VERSION = 1;
using stored_t = u8[1 + video_mon_props_t::WORDS][4];

video_mon_props_t records[MAX_VID_INPUTS];
const video_mon_props_t* default_record;
kmutex_t lock;

video_mon_props_t& record_of(u32 input) {
    assert(input < MAX_VID_INPUTS);
    return records[input];
}

s32& setting(u32 input, u32 word) {
    assert(word < video_mon_props_t::SETTINGS);
    return record_of(input).words[word];
}

bool recall(u32 input) {
    stored_t stored;
    if (nvcfg_read(NV.video_monitor[input], stored, sizeof stored) != sizeof stored) return false;
    const mutex_guard guard(&lock);
    for (u32 i = 0; i < video_mon_props_t::WORDS; ++i)
        record_of(input).words[i] = s32(load_be32(stored[1 + i]));
    return true;
}

}  // namespace

void videoMonProps_init(const video_mon_props_t* defaults) {
    default_record = defaults ? defaults : &BUILT_IN;
    mutex_init(&lock);
    videoMonProps_load();
}

void videoMonProps_load() {
    bool any_invalid = false;
    for (u32 input = 0; input < MAX_VID_INPUTS; ++input) {
        videoMonProps_reset(input);
        if (recall(input)) continue;
        kprintf("Invalid video monitoring props nv detected input: %02d - applying error handling\n", input);
        videoMonProps_save(input);
        any_invalid = true;
    }
    if (any_invalid) nvcfg_flush();
}

void videoMonProps_reset(u32 input) {
    const mutex_guard guard(&lock);
    record_of(input) = *default_record;
}

static void write_record(u32 input, stored_t& stored) {
    const mutex_guard guard(&lock);
    store_be32(stored[0], VERSION);
    for (u32 i = 0; i < video_mon_props_t::WORDS; ++i)
        store_be32(stored[1 + i], u32(record_of(input).words[i]));
}

void videoMonProps_save(u32 input) {
    stored_t stored;
    write_record(input, stored);
    nvcfg_store(NV.video_monitor[input], stored, sizeof stored);
}

s32 videoMonProps_get(u32 input, u32 word) { return setting(input, word); }

void videoMonProps_set(u32 input, u32 word, s32 value) {
    setting(input, word) = value;
    videoMonProps_save(input);
}

}  // namespace mv
