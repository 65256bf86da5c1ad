// Texts as tests write them, and as the firmware reads them.
#pragma once
#include <algorithm>
#include <string>
#include <vector>

#include "fs/streams/stream_buf.h"

namespace mv {

inline std::string repeated(size_t times, const std::string& text) {
    std::string all;
    while (times--) all += text;
    return all;
}

inline std::string json(std::string text) {  // with ' for "
    std::ranges::replace(text, '\'', '"');
    return text;
}

inline std::vector<u8> text_bytes(const std::string& text) { return {text.begin(), text.end()}; }

struct TextStream : EMemBuf {
    std::string text;

    explicit TextStream(const std::string& t) : text(t) { attach_content(text.data(), u32(text.size())); }
};

}  // namespace mv
