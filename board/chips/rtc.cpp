/*
 * Shows the time in BCD registers at the top of a small memory. The time is either the host's
 * clock plus `_ahead`, or the last time set plus the card's own ticks since then. The registers
 * are refreshed on accesses while the clock isn't held; to set it, the firmware raises WRITE,
 * fills them and lowers WRITE again. The offset and the century survive in a file of the card's
 * folder, if it has one.
 */
#include "board/chips/rtc.h"

#include <ctime>
#include <fstream>

#include "board/card.h"
#include "board/host/pace.h"
#include "board/processor/clock.h"

namespace board {

enum : uint64_t { CENTURY = 0x7FF7, CONTROL, SECONDS, MINUTES, HOURS, DAY, DATE, MONTH, YEAR, SIZE };
enum : uint8_t { READ = 0x40, WRITE = 0x80 };  // of CONTROL: the registers stand still
enum : uint8_t { CENTURY_BIT = 0x10 };         // of DAY

// A register is the member minus `from`: in June 2024 tm_mon 5 shows as 6 and tm_year 124 as 24.
static constexpr struct {
    uint64_t offset;
    int std::tm::*member;
    int from;  // what the member is when the register is 0
} dates[] = {
    {SECONDS, &std::tm::tm_sec, 0}, {MINUTES, &std::tm::tm_min, 0}, {HOURS, &std::tm::tm_hour, 0},
    {DATE, &std::tm::tm_mday, 0},   {MONTH, &std::tm::tm_mon, -1},  {YEAR, &std::tm::tm_year, 100},
};

bool rtc_ignores_host = false;

class Rtc : public Device {
  public:
    Rtc() {
        int century = 20;
        if (!file().empty()) {
            // If the file can't be opened, both values stay as they are: no offset and century 20.
            std::ifstream(file()) >> _ahead >> century;
            _set_to = std::time(nullptr) + _ahead;
        }
        _bytes[CENTURY] = uint8_t(century);
    }

    uint64_t read(uint64_t offset, unsigned) override {
        if (!stands_still()) show_time();
        return _bytes[offset % SIZE];
    }

    void write(uint64_t offset, unsigned, uint64_t value) override {
        offset %= SIZE;
        // Comes before the write, so that raising READ or WRITE freezes the registers at this very
        // moment.
        if (!stands_still()) show_time();
        const bool writes = _bytes[CONTROL] & WRITE;
        // Up to CONTROL the bytes are always writable, the time only if WRITE was up before this
        // write.
        if (offset <= CONTROL || writes) _bytes[offset] = uint8_t(value);
        if (writes && !(_bytes[CONTROL] & WRITE)) take_time();
        // take_time() saves only when the clock is set, so a changed century has to be saved here.
        if (offset == CENTURY) keep();
    }

  private:
    static std::string file() {
        const std::string& folder = card_options().folder;
        return folder.empty() || rtc_ignores_host ? "" : folder + "/clock";
    }
    void keep() const {
        if (!file().empty()) std::ofstream(file()) << _ahead << ' ' << int(_bytes[CENTURY]) << '\n';
    }

    bool stands_still() const { return !_runs || (_bytes[CONTROL] & (READ | WRITE)); }

    // A card that keeps to the host's clock stands still while the host sleeps, and its chip doesn't.
    std::time_t time() const {
        if (pace_kept() && !file().empty()) return std::time(nullptr) + _ahead;
        // Only whole seconds since `_set_at` count.
        return _set_to + std::time_t((clock_now - _set_at) / TICKS_PER_S);
    }

    void show_time() {
        const std::time_t now = time();
        std::tm date;
        gmtime_r(&now, &date);
        for (const auto& d : dates) {
            const int number = (date.*d.member - d.from) % 100;
            // The tens go into the upper digit: 59 becomes 0x59.
            _bytes[d.offset] = uint8_t(number / 10 << 4 | number % 10);
        }
        // Years from 2000 to 2099 leave the bit clear and 2100 sets it; take_time() adds the 100
        // years back.
        const bool odd = date.tm_year / 100 % 2 == 0;  // tm_year counts from 1900
        _bytes[DAY] = uint8_t((_bytes[DAY] & ~CENTURY_BIT) | (odd ? CENTURY_BIT : 0));
    }

    // A date that does not exist stays as it was written.
    void take_time() {
        std::tm date = {};
        for (const auto& d : dates)
            date.*d.member = (_bytes[d.offset] >> 4) * 10 + (_bytes[d.offset] & 15) + d.from;
        if (_bytes[DAY] & CENTURY_BIT) date.tm_year += 100;
        const std::tm written = date;
        _set_to = timegm(&date);  // makes an existing date of any
        _set_at = clock_now;
        _runs = true;
        // timegm() turns 31 February 2024 into 2 March, so the fields differ from those written.
        // The clock then stops, and the registers and the saved offset stay as they are until a
        // valid date is set.
        for (const auto& d : dates) _runs = _runs && date.*d.member == written.*d.member;
        if (!_runs) return;
        _ahead = _set_to - std::time(nullptr);
        keep();
    }

    uint8_t _bytes[SIZE] = {};
    bool _runs = true;
    std::time_t _set_to = 1'717'243'200;  // 2024-06-01 12:00:00
    uint64_t _set_at = clock_now;
    int64_t _ahead = 0;  // of the host's clock, in seconds
};

Device& rtc() {
    static auto* chip = new Rtc;
    return *chip;
}

}  // namespace board
