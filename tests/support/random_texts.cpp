/*
 * Feeds a reader with texts made by damaging samples, until a set number of bytes has been read.
 * Mutator picks a sample or plain noise and applies a few random edits, all drawn from one seeded
 * generator, so the same seed and samples give the same texts. The amount and the seed can be set
 * by environment variables.
 */
#include "tests/support/random_texts.h"

#include <random>

#include "tests/support/host.h"

namespace mv {
namespace {

class Mutator {
  public:
    // The samples are kept by reference and must outlive the Mutator.
    Mutator(const std::vector<std::string>& texts, unsigned seed) : samples(texts), numbers(seed) {}

    std::string next() {
        // About one text in 16 is noise of up to 299 bytes; the others start as a sample. Up to
        // three changes follow, and with none a sample stays sound.
        std::string text = one_in(16) ? noise() : sample();
        for (unsigned changes = below(4); changes; --changes) change(text);
        return text;
    }

  private:
    const std::vector<std::string>& samples;
    std::mt19937 numbers;

    // A limit of zero gives 0, so an empty text can be cut and changed without a division by zero.
    unsigned below(size_t limit) { return limit ? unsigned(numbers() % limit) : 0; }
    bool one_in(unsigned n) { return !below(n); }
    const std::string& sample() { return samples[below(samples.size())]; }

    std::string noise() {
        std::string text(below(300), 0);
        for (char& c : text) c = char(numbers());
        return text;
    }

    // Mostly 1 to 4 bytes, in a quarter of the cases up to 40. substr() stops at the end of the
    // text, so a piece may be shorter, and that of an empty text is empty.
    std::string piece(const std::string& text) {
        const unsigned start = below(text.size());
        return text.substr(start, 1 + below(one_in(4) ? 40 : 4));
    }

    void change(std::string& text) {
        // The position may be the very end: there an erase does nothing and a replacement appends.
        const unsigned at = below(text.size() + 1);
        switch (below(5)) {
            case 0:
                text.insert(at, piece(sample()));
                break;
            case 1:
                text.erase(at, 1 + below(8));
                break;
            case 2:
                text.replace(at, 1, 1, char(numbers()));
                break;
            case 3:
                text.replace(at, 1, piece(text));
                break;
            case 4:  // nests and lengthens until the limits are met
                const std::string repeated = piece(text);
                // Up to 99 copies at one place, so a piece of 40 bytes can add 3960.
                for (unsigned n = below(100); n; --n) text.insert(at, repeated);
        }
    }
};

}  // namespace

void read_random_texts(const std::vector<std::string>& samples,
                       const std::function<void(const char* text, unsigned length)>& read,
                       unsigned slowness) {
    // A slow reader passes a larger `slowness` and gets fewer bytes: 10 leaves 100,000 of the
    // usual million.
    const unsigned total = number_from_environment("RANDOM_BYTES", 1'000'000) / slowness,
                   seed = number_from_environment("RANDOM_SEED", 1);
    Mutator mutator(samples, seed);
    for (unsigned done = 0; done < total;) {
        const std::string text = mutator.next();
        // A copy of exactly the text's size, without the string's closing zero, so a memory
        // checker can notice a reader that goes past `length`.
        const std::vector<char> exact(text.begin(), text.end());
        read(exact.data(), unsigned(exact.size()));
        done += unsigned(exact.size());
    }
}

}  // namespace mv
