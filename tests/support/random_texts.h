// Random and mutated texts for whatever reads texts from outside. tools/random_texts.sh reads many more of
// them than the tests do.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace mv {

// Hands the reader text after text, each in a heap block of exactly its size. The samples, correct texts that
// use the whole language, are what is mutated. A slow reader gets so many times fewer bytes.
void read_random_texts(const std::vector<std::string>& samples,
                       const std::function<void(const char* text, unsigned length)>& read,
                       unsigned slowness = 1);

}  // namespace mv
