// The words that documents have for the values of a setting, in the order of those values.
#pragma once
#include <cstring>
#include <span>

#include "lib/util/types.h"

namespace mv {

using NameList = std::span<const char* const>;

inline u32 valueOfName(NameList names, const char* name, u32 otherwise = 0) {
    for (u32 value = 0; value < names.size(); ++value)
        if (std::strcmp(names[value], name) == 0) return value;
    return otherwise;
}

// A value without a name gets the first.
constexpr const char* nameOfValue(NameList names, u32 value) {
    return names[value < names.size() ? value : 0];
}

}  // namespace mv
