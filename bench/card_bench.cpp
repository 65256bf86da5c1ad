// A file of 64 MB on the CompactFlash card through the file functions. "mtools" is how many times as long
// mcopy takes for the same bytes on the host.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <utility>

#include "board/chips/pci/ata_controller.h"
#include "fs/media/file_sys_handler.h"
#include "tests/support/host.h"
#include "tests/support/storage/card_slot.h"

namespace mv {
namespace {

// 64 chunks of 1 MiB make the 67108864 bytes that head writes for big.
constexpr u32 CHUNK = 1 << 20, CHUNKS = 64;
alignas(32) u8 chunk[CHUNK];
fs_handle file;

const std::string folder = "/tmp/card_bench", big = folder + "/big",
                  mcopy = "mcopy -o -i " + folder + "/theirs ";

void mount() {
    // exchange returns the old value, so the images are made on the first call only, whichever
    // benchmark runs first.
    if (static bool mounted; std::exchange(mounted, true)) return;
    // Registered after folder was constructed, so it runs before that string is destroyed.
    std::atexit([] { host("rm -r " + folder); });
    host("mkdir -p " + folder + "; head -c 64M /dev/urandom >" + big);
    // mkfs.fat -C makes a new image and refuses an existing one, hence the rm. The size is in KiB:
    // 262144 of them are 256 MB.
    host("cd " + folder + "; rm -f theirs; mkfs.fat -C theirs 262144 >log");
    // The image is copied once big is on it, so that both sides read the same file from the same
    // layout.
    host(mcopy + big + " ::; cp " + folder + "/theirs " + folder + "/ours");
    board::compact_flash_socket().insert(folder + "/ours");
    attach_slot();
    mount_slot();
}

template <class F>
double seconds(F action) {
    const auto start = std::chrono::steady_clock::now();
    action();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

template <class F>
void compare(benchmark::State& state, F ours, const std::string& theirs) {
    double ours_s = 0, theirs_s = 0;
    for (auto _ : state) ours_s += seconds(ours);
    // Runs after the timed loop, so the reported time is ours alone. mcopy gets as many turns as
    // we had, so the totals can be divided: 3 s against our 2 s gives 1.5.
    for (auto i = state.iterations(); i-- > 0;) theirs_s += seconds([&] { host(theirs); });
    state.SetBytesProcessed(s64(state.iterations()) * CHUNK * CHUNKS);
    state.counters["mtools"] = theirs_s / ours_s;
}

void card_file_read(benchmark::State& state) {
    mount();
    auto read = [&] {
        if (file.open("/card1/big")) state.SkipWithError("there is no file");
        while (file.read(chunk, 1, CHUNK)) {
        }
        // A read that returns 0 ends the loop early as well as at the end, so the position tells
        // whether all 64 MB came.
        if (file.tell() != u64(CHUNK) * CHUNKS) state.SkipWithError("the file ended early");
        file.close();
    };
    compare(state, read, mcopy + "::big - >/dev/null");
}
BENCHMARK(card_file_read);

void card_file_written(benchmark::State& state) {
    mount();
    auto write = [&] {
        file.create("/card1/copy");
        for (u32 i = 0; i < CHUNKS; ++i)
            if (file.write(chunk, 1, CHUNK) != CHUNK) state.SkipWithError("the card is full");
        file.close();
    };
    compare(state, write, mcopy + big + " ::copy");
}
BENCHMARK(card_file_written);

}  // namespace
}  // namespace mv
