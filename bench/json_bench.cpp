/*
 * Times the JSON writer and the parser on the same layout. write_layout fills the shared text with
 * windows and returns its length, from which the bytes per second are worked out. The two reading
 * benchmarks each write the text first, untimed, and so run in any order; they parse it from a
 * string and from a stream, with a Counter taking the calls.
 */
#include <benchmark/benchmark.h>

#include "json/json_parser.h"
#include "json/json_writer.h"

namespace mv {
namespace {

char text[64 * 1024];

// The id sets only the place and the captions: 5 gives x = 480, y = 270 and captions on. Key and
// name stay the same.
void write_window(JsonWriter& w, u32 id) {
    w.beginObject("17");
    w.writeString("type", "video");
    w.writeString("name", "Camera 17");
    w.writeUInt("x", 480 * (id % 4));
    w.writeUInt("y", 270 * (id / 4));
    w.writeUInt("width", 480);
    w.writeUInt("height", 270);
    w.beginObject("props");
    w.beginArray("crop");
    for (u32 side : {0, 0, 10000, 10000}) w.writeArrayUInt(side);
    w.endArray();
    w.writeBool("show_captions", id & 1);
    w.endObject();
    w.beginObject("theme");
    w.writeString("bdr_colour", "20a0ff80");
    w.writeString("font_face", "c0ffee00c0ffee00c0ffee00c0ffee00c0ffee00c0ffee00c0ffee00c0ffee00");
    w.endObject();
    w.endObject();
}

// A saved layout that fills the text; returns its length.
u32 write_layout() {
    EMemBuf memory;
    memory.attach(text, sizeof text);
    JsonWriter w(&memory, false);
    w.beginDocument();
    w.beginObject("windows");
    // The room is checked before each window, so the last 1024 bytes must hold the window begun
    // just short of the limit and the closing brackets.
    for (u32 id = 0; memory.pptr < memory.epptr - 1024; ++id) write_window(w, id);
    w.endObject();
    w.endDocument();
    return u32(memory.pptr - memory.pbase);
}

// Does next to nothing in each call, so that the time measured is the parser's.
class Counter : public JsonSemantics {
  public:
    u32 calls = 0;

    void onPair(const json_token_t*, const json_token_t*, u32) override { ++calls; }
    void onArrayValue(const json_token_t*) override { ++calls; }
    void onObjectBegin(const json_context_t*) override { ++calls; }
    void onObjectEnd(const json_context_t*) override { ++calls; }
    void onArrayBegin(const json_context_t*) override { ++calls; }
    void onArrayEnd(const json_context_t*) override { ++calls; }
};

void json_layout_written(benchmark::State& state) {
    u32 length = 0;
    for (auto _ : state) length = write_layout();
    state.SetBytesProcessed(s64(state.iterations()) * length);
}
BENCHMARK(json_layout_written);

void json_layout_read_from_a_string(benchmark::State& state) {
    const u32 length = write_layout();
    Counter counter;
    for (auto _ : state) {
        // An input is read once, so each pass needs a new one.
        JsonStringInput input(text, length);
        if (JsonParser(&input, &counter).parse()) state.SkipWithError("the layout has errors");
    }
    state.SetBytesProcessed(s64(state.iterations()) * length);
}
BENCHMARK(json_layout_read_from_a_string);

void json_layout_read_from_a_stream(benchmark::State& state) {
    const u32 length = write_layout();
    Counter counter;
    EMemBuf memory;
    memory.attach_content(text, length);
    for (auto _ : state) {
        // The pass before has left the stream at its end.
        memory.seek(0);
        JsonStreamInput input(&memory);
        if (JsonParser(&input, &counter).parse()) state.SkipWithError("the layout has errors");
    }
    state.SetBytesProcessed(s64(state.iterations()) * length);
}
BENCHMARK(json_layout_read_from_a_stream);

}  // namespace
}  // namespace mv
