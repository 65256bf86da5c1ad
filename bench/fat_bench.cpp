// A 64 MB file through the file API, next to the same bytes copied by mtools: `times_mtools` says how many
// times faster the card is.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <string>

#include "fs/file_sys_handler.h"
#include "tests/support/memory_medium.h"

namespace mv {
namespace {

constexpr u32 FILE_BYTES = 64 << 20;
fs_handle file;

double seconds_of(const std::string& command) {
    const auto start = std::chrono::steady_clock::now();
    if (std::system(command.c_str())) std::abort();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// With the image of a card that is mounted as "card1", and another one for mtools; both hold the file.
const std::string& folder() {
    static std::string name = "/tmp/fat-bench-XXXXXX";
    static bool ready;
    if (ready) return name;
    ready = true;
    mkdtemp(name.data());
    std::atexit([] { seconds_of("rm -r " + name); });
    seconds_of("cd " + name + " && head -c " + std::to_string(FILE_BYTES) +
               " /dev/urandom >file && mkfs.fat -F 16 -C card 200000 >/dev/null && "
               "mcopy -i card file ::/ && cp card other");
    static MemoryMedium card(name + "/card");
    FileSysHandler::init(0, 0);
    FileSysHandler::mount(FileSysHandler::attach_media("ata1"), "card1", &card, 1);
    return name;
}

template <class F>
void move_file(benchmark::State& state, const char* mcopy, F move) {
    const double other = seconds_of("cd " + folder() + " && " + mcopy);
    alignas(32) static u8 buffer[0x10000];
    auto pass = [&] {
        u32 moved = 0;
        while (const u32 n = moved < FILE_BYTES ? move(buffer, sizeof buffer) : 0) moved += n;
        if (moved != FILE_BYTES || file.close()) state.SkipWithError("the file is not whole");
    };
    pass();  // the host has the image's pages at hand then, as mtools finds them
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) pass();
    const std::chrono::duration<double> own = std::chrono::steady_clock::now() - start;
    state.SetBytesProcessed(int64_t(state.iterations()) * FILE_BYTES);
    state.counters["times_mtools"] = other * double(state.iterations()) / own.count();
}

void card_file_written(benchmark::State& state) {
    move_file(state, "mcopy -o -i other file ::/", [](const void* data, u32 n) {
        if (!file.opened) file.create("/card1/file");
        return file.write(data, 1, n);
    });
}
BENCHMARK(card_file_written);

void card_file_read(benchmark::State& state) {
    move_file(state, "mcopy -i other ::/file - >/dev/null", [](void* data, u32 n) {
        if (!file.opened) file.open("/card1/file");
        return file.read(data, 1, n);
    });
}
BENCHMARK(card_file_read);

}  // namespace
}  // namespace mv
