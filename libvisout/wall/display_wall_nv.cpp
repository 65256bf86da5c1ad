// The wall's records in the settings.
#include <array>
#include <bit>

#include "fs/settings/nv_buf.h"
#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "json/json_writer.h"
#include "lib/util/bytes.h"
#include "libvisout/wall/display_settings.h"
#include "libvisout/wall/display_wall_sys.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Records of big-endian words

template <class T>
static void store_words(u16 id, const T& value) {
    auto words = std::bit_cast<std::array<u32, sizeof(T) / sizeof(u32)>>(value);
    for (u32& word : words) store_be32(&word, word);
    nvcfg_store(id, words.data(), sizeof words);
}

template <class T>
static bool load_words(u16 id, T& value) {
    std::array<u32, sizeof(T) / sizeof(u32)> words;
    if (nvcfg_read(id, words.data(), sizeof words) != sizeof words) return false;
    for (u32& word : words) word = load_be32(&word);
    __builtin_memcpy(&value, words.data(), sizeof value);
    return true;
}

void DisplayWallSys::saveProps() const { store_words(NV.wall, _active); }
void DisplayWallSys::saveProps3d() const { store_words(NV.modes_3d, _mode3D); }

void DisplayWallSys::loadProps() {
    WallConfig config;
    if (!load_words(NV.wall, config)) return;
    kprintf("DisplayWallSys::%s: Loading settings from NV...\n", __func__);
    puts("WORKING CONFIGURATION OF DISPLAY WALL SYSTEM");
    kprintf("   Wall Mode:          %u\n", config.wallMode);
    kprintf("   Refresh Rate:       %u\n", config.refreshRate);
    for (u32 i = 0; i < _numOutputs; ++i) {
        kprintf("Output %d\n", i);
        kprintf("   Number of Canvases: %u\n", config.canvasCount);
        kprintf("   Resolution Std:     %u\n", config.resolution[i]);
        kprintf("   H,V Offset:         %u,%u\n", config.hOffset[i], config.vOffset[i]);
        kprintf("   Cell Dims:          %ux%u\n", config.cellCols[i], config.cellRows[i]);
    }
    setWorkingConfig(config);
}

void DisplayWallSys::loadProps3d() {
    if (!load_words(NV.modes_3d, _mode3D)) return;
    kprintf("DisplayWallSys::%s: Loading 3D settings from NV...\n", __func__);
    for (u32 i = 0; i < _numOutputs; ++i) kprintf("Output %d  3D mode:%u\n", i, _mode3D[i]);
}

// ---- The JSON text

struct json_record {
    char text[1024];
    ENVBuf stream;

    bool open(char mode) {
        stream.setbuf(text, sizeof text);
        return stream.open(NV.displays_json, mode) >= 0;
    }
};

int DisplayWallSys::readJson() {
    json_record record;
    if (!record.open('r')) return 0;
    read_display_settings(&record.stream);
    return 1;
}

int DisplayWallSys::writeJson() const {
    json_record record;
    if (!record.open('w')) return 0;
    JsonWriter writer(&record.stream, false);
    writer.beginDocument();
    writer.beginArray("displays");
    for (const u32 raster : _active.resolution) {
        writer.beginObject();
        writer.writeUInt("resolution_id", raster);
        writer.writeUInt("refresh_rate", frame_rate_value(_active.refreshRate));
        writer.endObject();
    }
    writer.endArray();
    writer.endDocument();
    return record.stream.commit() >= 0;
}

}  // namespace mv
