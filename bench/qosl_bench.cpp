/*
 * Times the writer and the parser on one text of window descriptions, close to 64 KiB long. Both
 * benchmarks get it from write_windows, which fills the shared buffer through a memory stream and
 * returns the length. The reader makes it once, outside its timing, and parses it anew in each
 * iteration.
 */
#include <benchmark/benchmark.h>

#include "fs/streams/stream_buf.h"
#include "qosl/parser.h"
#include "qosl/semantic.h"
#include "qosl/writer.h"

namespace mv {
namespace {

char text[64 * 1024];

void write_window(QoslWriter& w, u32 id) {
    w.beginObjectNumbered("obj", "Monitor", id, true);
    w.writeString("winname", "Camera 17", true);
    w.writeUInt("zorder", id, true);
    w.beginArray("region");
    // Four windows to a row: number 5 gets 480, 270, 480, 270.
    for (u32 side : {480 * (id % 4), 270 * (id / 4), 480u, 270u}) w.writeElementUInt(side);
    w.endArray(true);
    w.beginObjectNumbered("obj", "UMD", 1, true);
    w.writeString("text", "Studio 3, left", true);
    w.writeAssign("rgba", "&20a0ff80", true);
    w.writeUInt("fontsize", 24, true);
    w.endObject(true);
    w.endObject(true);
}

// Window descriptions that fill the text; returns its length.
u32 write_windows() {
    EMemBuf memory;
    memory.attach(text, sizeof text);
    QoslWriter w;
    w.setStream(&memory);
    // Room is tested only between windows, so the 1024 bytes kept free have to hold a whole one.
    for (u32 id = 0; memory.pptr < memory.epptr - 1024; ++id) write_window(w, id);
    return u32(memory.pptr - memory.pbase);
}

void qosl_windows_written(benchmark::State& state) {
    u32 length = 0;
    for (auto _ : state) length = write_windows();
    state.SetBytesProcessed(s64(state.iterations()) * length);
}
BENCHMARK(qosl_windows_written);

void qosl_windows_read(benchmark::State& state) {
    const u32 length = write_windows();
    EMemBuf memory;
    memory.attach_content(text, length);
    static Semantics handler;
    for (auto _ : state) {
        // The parse before has used up the stream.
        memory.seek(0);
        QoslStreamInput input;
        input.attachInput(&memory);
        if (QoslParser(&input, &handler).parse()) state.SkipWithError("the text has errors");
    }
    state.SetBytesProcessed(s64(state.iterations()) * length);
}
BENCHMARK(qosl_windows_read);

}  // namespace
}  // namespace mv
