// What the tests of the under-monitor displays and their readers share.
#pragma once
#include <string>
#include <vector>

#include "lib/util/unicode/utf8.h"
#include "libmv/protocols/readers/umd_readers.h"
#include "tests/support/card_test.h"

namespace mv {

inline UmdRecord record_of(u32 id) {
    UmdRecord record;
    EXPECT_EQ(umd_record_get(id, &record, true), 0);
    return record;
}

// Every word of a record that is not 0, as in `line0='CAM 1' length=5 tally=2,1`. The map is left out.
inline std::string shown(u32 id) {
    const UmdRecord r = record_of(id);
    std::string all;
    const auto add = [&](const std::string& item) { all += (all.empty() ? "" : " ") + item; };
    const auto used = [](const u32* words, int count) {
        while (count && !words[count - 1]) --count;
        return count;
    };
    const auto numbers = [&](const char* name, const u32* words, int count) {
        std::string list;
        for (int i = 0; i < used(words, count); ++i) list += (i ? "," : "=") + std::to_string(s32(words[i]));
        if (!list.empty()) add(name + list);
    };
    for (u32 n = 0; n < UMD_LINES; ++n) {
        char text[256];
        if (const int bytes = utf32_to_utf8(r.line(n), used(r.line(n), UMD_LINE_CELLS), text, sizeof text))
            add("line" + std::to_string(n) + "='" + std::string(text, size_t(bytes)) + "'");
    }
    numbers("length", &r.line_length, 1);
    numbers("just", r.justification, 3);
    numbers("color", r.color, 3);
    numbers("color2", r.color2, 3);
    numbers("flash", &r.flash_period, 1);
    numbers("tally_flash", &r.tally_flash_period, 1);
    numbers("tally", r.tally, 4);
    numbers("type", r.tm_type, 4);
    numbers("value", r.tm_value, 4);
    numbers("hour", r.tm_hour, 4);
    numbers("min", r.tm_min, 4);
    numbers("sec", r.sec, 4);
    numbers("msec", r.msec, 4);
    numbers("reserved", r.reserved, 36);
    return all;
}

// The records that have been written since the last call, a line each: `5: line0='CAM 1' length=5`.
inline std::string written() {
    std::string all;
    UmdRecord record;
    for (u32 id = 0; id < UMD_IDS; ++id)
        if (umd_record_get(id, &record, false) == 0)
            all += (all.empty() ? "" : "\n") + std::to_string(id) + ": " + shown(id);
    return all;
}

inline void empty_the_store() {
    umd_store_clear();
    umd_mark_serviced_all(false);
}

// A block of exactly the packet's size, so that reading past it stops the test.
inline void send(u32 protocol, const std::string& bytes) {
    const std::vector<u8> packet(bytes.begin(), bytes.end());
    TslReader reader;
    Tsl5Reader reader5;
    if (protocol == UMD_PROTOCOL_TSL50) return umd_tsl5_process(&reader5, u32(packet.size()), packet.data());
    umd_binary_init(&reader, protocol, 0);
    umd_binary_dispatch(&reader, u32(packet.size()), packet.data());
}

inline void feed(ImageVideoReader& reader, const std::string& bytes) {
    umd_feed_bytes(&reader, u32(bytes.size()), reinterpret_cast<const u8*>(bytes.data()));
}

}  // namespace mv
