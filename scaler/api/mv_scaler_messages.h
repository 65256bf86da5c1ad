// The scaler library's lines on the console. Each names the file and line of its caller.
#pragma once
#include <source_location>

#include "zyk/kprintf.h"

namespace mv {

inline void scaler_error(const char* text, std::source_location at = std::source_location::current()) {
    kprintf("Scaler:ERROR:%s:%d: %s\n", at.file_name(), at.line(), text);
}

inline void scaler_warning(const char* text, std::source_location at = std::source_location::current()) {
    kprintf("Scaler:WARNING:%s:%d: %s\n", at.file_name(), at.line(), text);
}

// Reports an error unless the condition holds, and returns it.
inline bool scaler_require(bool condition, const char* text,
                           std::source_location at = std::source_location::current()) {
    if (!condition) scaler_error(text, at);
    return condition;
}

}  // namespace mv
