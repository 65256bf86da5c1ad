#include "libmv/protocols/time/ltc.h"

#include <assert.h>

#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/bytes.h"
#include "zyk/kmutex.h"

namespace mv {
namespace {

constexpr u32 READERS = ltc_num_readers();

struct Reader {
    u32 fps = 30;
    s32 offset = 0;
    bool offset_enabled = false;
    u32 option = 0;
};

struct StoredSettings {
    u8 offset[READERS][4], offset_enabled[READERS], unused[2], option[READERS][4];
};
static_assert(sizeof(StoredSettings) == 20);

ready_mutex lock;
bool initialised;
Reader readers[READERS];

void save() {
    StoredSettings stored = {};
    for (u32 i = 0; i < READERS; ++i) {
        store_be32(stored.offset[i], u32(readers[i].offset));
        stored.offset_enabled[i] = readers[i].offset_enabled;
        store_be32(stored.option[i], readers[i].option);
    }
    nvcfg_store(NV.timecode, &stored, sizeof stored);
    nvcfg_flush();
}

template <class T>
int set(u32 reader, T Reader::*field, T value) {
    if (reader >= READERS) return -1;
    mutex_guard guard(&lock);
    readers[reader].*field = value;
    return 0;
}

template <class T>
int get(u32 reader, T Reader::*field, T* value) {
    if (reader >= READERS || !value) return -1;
    mutex_guard guard(&lock);
    *value = readers[reader].*field;
    return 0;
}

}  // namespace

void ltc_init() {
    mutex_guard guard(&lock);
    initialised = true;
    StoredSettings stored = {};
    if (nvcfg_read(NV.timecode, &stored, sizeof stored) < 0) stored = {};
    bool corrected = false;
    for (u32 i = 0; i < READERS; ++i) {
        const u32 option = load_be32(stored.option[i]);
        corrected |= option > 1;
        readers[i].offset = s32(load_be32(stored.offset[i]));
        readers[i].offset_enabled = stored.offset_enabled[i];
        readers[i].option = option > 1 ? 0 : option;
    }
    if (corrected) save();
}

void ltc_save() {
    mutex_guard guard(&lock);
    save();
}

int ltc_parse(u32 reader, s32* hours, s32* minutes, s32* seconds, s32* frames) {
    assert(initialised);
    *hours = *minutes = *seconds = *frames = 0;
    if (reader >= READERS) return -1;
    mutex_guard guard(&lock);
    const Reader& r = readers[reader];
    if (!r.offset_enabled) return 0;
    const s32 all_seconds = s32(s64(r.offset) / r.fps);
    *frames = s32(s64(r.offset) % r.fps);
    *seconds = all_seconds % 60;
    *minutes = all_seconds / 60 % 60;
    *hours = all_seconds / 3600;
    return 0;
}

int ltc_set_frames_per_second(u32 reader, u32 fps) {
    assert(initialised);
    return fps ? set(reader, &Reader::fps, fps) : -1;
}

int ltc_enable_frame_offset(u32 reader, bool enable) {
    assert(initialised);
    return set(reader, &Reader::offset_enabled, enable);
}

bool ltc_frame_offset_enabled(u32 reader) { return reader < READERS && readers[reader].offset_enabled; }
int ltc_set_frame_offset(u32 reader, s32 frames) { return set(reader, &Reader::offset, frames); }
int ltc_get_frame_offset(u32 reader, s32* frames) { return get(reader, &Reader::offset, frames); }
int ltc_set_option(u32 reader, u32 value) { return set(reader, &Reader::option, value); }
int ltc_get_option(u32 reader, u32* value) { return get(reader, &Reader::option, value); }

int ltc_get_times(u64* a, u64* b) {
    *a = *b = 0;
    return 0;
}

int ltc_get_digit_pairs(u32* a, u32* b) {
    *a = *b = 0;
    return 0;
}

}  // namespace mv
