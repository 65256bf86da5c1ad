// A compressed FPGA image, read from the archive as the loader reads it.
#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "fs/streams/ecompbuf.h"
#include "fs/streams/file_stream.h"
#include "tests/support/storage/card_flash.h"

namespace mv {
namespace {

constexpr u32 IMAGE = 8 << 20;
// Used by the compressor first and by the reader after it, never by both at once.
u8 in[1024], out[1024], file_buffer[512];

// Configuration bits are mostly 0, with a few dense regions.
tools::Bytes compressed_image() {
    std::minstd_rand random;
    tools::Bytes image(IMAGE), compressed(2 * IMAGE);
    // In every four blocks of 64 KB the first is dense, with one byte in 2 filled, the others with
    // one in 8: i = 0x40000 gives 4 & 3 = 0, dense. ANDing two numbers leaves about a quarter of
    // the bits set.
    for (u32 i = 0; i < IMAGE; ++i)
        if (random() % (i >> 16 & 3 ? 8 : 2) == 0) image[i] = u8(random() & random());
    EMemBuf m;
    m.attach(compressed.data(), u32(compressed.size()));
    EAdhcBuf coder(in, sizeof in, out, sizeof out, 0);
    coder.open(&m, 'w');
    coder.xsputn(image.data(), IMAGE);
    // Has to come before the length is taken, so that the end of the compressed data is counted.
    coder.finish();
    compressed.resize(u32(m.pptr - m.pbase));
    return compressed;
}

void compressed_image_read(benchmark::State& state) {
    put_archive({{"image", compressed_image()}});
    devfile_init();
    for (auto _ : state) {
        // Opened anew in each iteration, so the time includes opening the file and starting the
        // decompressor.
        EFileBuf file;
        file.setbuf(file_buffer, sizeof file_buffer);
        EAdhcBuf image(in, sizeof in, out, sizeof out, 0);
        if (file.open("comp|cf:image", 'r')) state.SkipWithError("there is no image");
        image.open(&file, 'r');
        u32 size = 0;
        while (image.sbumpc() != -1) ++size;
        if (size != IMAGE) state.SkipWithError("the image ended early");
    }
    state.SetBytesProcessed(s64(state.iterations()) * IMAGE);
}
BENCHMARK(compressed_image_read)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace mv
