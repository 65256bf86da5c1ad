// Chance that follows from a seed alone, with every library and in every build.
#pragma once
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <iterator>
#include <random>
#include <string>

namespace tools {

class Dice {
  public:
    explicit Dice(uint64_t seed) : _engine(seed) {}

    uint32_t below(uint64_t limit) { return uint32_t(_engine() % limit); }
    int between(int least, int most) { return int(least + int64_t(below(int64_t(most) - least + 1))); }
    bool one_in(unsigned times) { return below(times) == 0; }
    // Small values far more often than large ones: every number of binary digits is as likely.
    uint32_t up_to(uint32_t most) {
        return below((uint64_t(most) >> below(std::bit_width(most) + !most)) + 1);
    }
    std::string number(int least, int most) { return std::to_string(between(least, most)); }

    template <class List>
    auto of(const List& list) {
        return std::data(list)[below(std::size(list))];
    }
    template <class T>
    T of(std::initializer_list<T> list) {
        return std::data(list)[below(list.size())];
    }

    std::string bytes(size_t count) {
        std::string text(count, 0);
        for (char& c : text) c = char(_engine());
        return text;
    }

  private:
    std::mt19937_64 _engine;
};

}  // namespace tools
