// A fixed table of streams, found by a 16-bit key or by their source. Its owner locks around every use.
#pragma once
#include "lib/util/containers/plist.h"
#include "zyk/kprintf.h"

namespace mv::visin {

constexpr u16 NO_STREAM_KEY = 0xFFFF;  // of a free record

// A StreamClass has key, input, config, index, active, changed and counter; its reset() frees it.
template <class StreamClass, u32 NUM_STREAMS, u32 MAX_INPUTS>
class StreamManagerBase {
  public:
    StreamManagerBase() { reset(); }

    void reset() {
        _all.init();
        for (auto& list : _bySource) list.init();
        for (u32 i = 0; i < NUM_STREAMS; ++i) {
            _streams[i].reset();
            _streams[i].index = i;
        }
    }

    int find(u16 key) const { return key == NO_STREAM_KEY ? -1 : probe(key, key); }  // its index, or -1
    StreamClass* findStream(u16 key) { return at(find(key)); }

    // Null when the key is in use, the source unknown or the table full. The caller makes the stream active.
    StreamClass* allocateStream(u16 key, u32 source, u32 config) {
        if (const int used = find(key); used >= 0) {
            kprintf("NUM_STREAMS %u idx %u strm %p\n", NUM_STREAMS, used, at(used));
            return nullptr;
        }
        if (source >= MAX_INPUTS || key == NO_STREAM_KEY) return nullptr;
        StreamClass* const stream = at(probe(key, NO_STREAM_KEY));
        if (!stream) return nullptr;
        stream->key = key;
        stream->input = source;
        stream->config = config;
        stream->changed = true;
        plistAddTail(&_bySource[source], stream);
        plistAddTail(&_all, stream);
        return stream;
    }

    int deactivate(u16 key) {
        StreamClass* const stream = findStream(key);
        if (!stream) return -1;
        const u32 source = stream->input;
        plistRemoveData(&_all, stream);
        stream->reset();
        if (source < MAX_INPUTS) return plistRemoveData(&_bySource[source], stream);
        kprintf("StreamManager::%s: strange, stream's source is out of range: %lu\n", __func__, source);
        return -1;
    }

    // The first element of a list of streams, oldest first. Go on with plistElemNext, read with streamOf.
    plist_elem* activeList() const { return plistHead(&_all); }
    plist_elem* iterateBySource(u32 source) const {
        if (source >= MAX_INPUTS)
            kprintf("StreamManager::%s: src %lu out of range!  using %lu instead\n", __func__, source,
                    source % MAX_INPUTS);
        return plistHead(&_bySource[source % MAX_INPUTS]);
    }
    static StreamClass* streamOf(const plist_elem* e) { return static_cast<StreamClass*>(plistElemData(e)); }

    int incrementCounter(u16 key) {
        StreamClass* const stream = findStream(key);
        if (!stream) return -1;
        if (stream->active) ++stream->counter;
        return 0;
    }

  private:
    StreamClass* at(int index) { return index < 0 ? nullptr : &_streams[index]; }

    // The first record that holds `wanted`, from the home of `key` once round the table.
    int probe(u16 key, u16 wanted) const {
        const u32 home = key % (NUM_STREAMS - 1);
        for (u32 i = 0; i < NUM_STREAMS; ++i) {
            const u32 index = (home + i) % NUM_STREAMS;
            if (_streams[index].key == wanted) return int(index);
        }
        return -1;
    }

    StreamClass _streams[NUM_STREAMS];
    FixedPList<NUM_STREAMS> _bySource[MAX_INPUTS];
    FixedPList<NUM_STREAMS> _all;
};

}  // namespace mv::visin
