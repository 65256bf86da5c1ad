/*
 * Times the settings store in two 64 KiB blocks of flash: stores alone, stores that are each
 * flushed, and the reload from a filled block. Each benchmark begins by erasing both blocks and
 * loading anew, so that none depends on what another has left. The cache and the stored data are
 * shared.
 */
#include <benchmark/benchmark.h>

#include "fs/flash/flash.h"
#include "fs/settings/nvcfg.h"

namespace mv {
namespace {

constexpr u32 BASE = 0x20000, BLOCK = 0x10000;
u8 cache[BLOCK], data[BLOCK];

void begin() {
    static bool begun;
    if (!begun) {
        flash_init(0xF0000000, 0x10000000);
        nvcfg_init(22, cache, BLOCK, nullptr, 20000, 60000, BASE);
    }
    begun = true;
    nv_erase_block(BASE, 2 * BLOCK);
    nv_reinit(cache, BLOCK, BASE);
}

void settings_1000_stored(benchmark::State& state) {
    begin();
    for (auto _ : state)
        for (u32 i = 0; i < 1000; ++i) nvcfg_store(u16(1 + i % 100), data, 100);
}
BENCHMARK(settings_1000_stored);

void settings_1000_stored_and_written(benchmark::State& state) {
    begin();
    for (auto _ : state) {
        for (u32 i = 0; i < 1000; ++i) {
            nvcfg_store(u16(1 + i % 100), data, 100);
            nvcfg_flush();
        }
    }
}
BENCHMARK(settings_1000_stored_and_written)->Unit(benchmark::kMillisecond);

void settings_loaded_from_a_full_block(benchmark::State& state) {
    begin();
    const int size = int(state.range());
    // Each store takes 6 bytes more than its data. 65532 / 511 makes 128 stores of 505 bytes, one
    // per id, while 65532 / 7 makes 9361 of one byte, about 73 per id.
    for (u32 i = 0; i < (BLOCK - 4) / (6 + u32(size)); ++i) {
        nvcfg_store(u16(1 + i % 128), data, size);
        nvcfg_flush();
    }
    for (auto _ : state) nv_reinit(cache, BLOCK, BASE);
}
BENCHMARK(settings_loaded_from_a_full_block)->Arg(505)->Arg(1)->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace mv
