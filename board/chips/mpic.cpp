#include "board/chips/mpic.h"

#include <bit>

#include "board/processor/cpu.h"

namespace board {

enum : uint32_t { CTPR = 0x80, IACK = 0xA0, EOI = 0xB0, SVR = 0x10E0 };
enum : uint32_t { VPR_MASK = 0x80000000 };
enum : uint32_t { DR_THIS_CORE = 1 };

struct Source {
    uint32_t vpr = VPR_MASK;  // mask, priority and vector
    uint32_t dr = DR_THIS_CORE;
    bool up = false;      // the level on its line
    bool caught = false;  // an edge that was not taken yet

    unsigned priority() const { return vpr >> 16 & 15; }
    bool ready() const { return (up || caught) && !(vpr & VPR_MASK) && (dr & DR_THIS_CORE); }
};

// Where the sources have their vector/priority register; the destination register follows at + 0x10.
struct Row {
    uint32_t first_source, count, offset, stride;
};
// clang-format off
static constexpr Row rows[] = {
    { 0,  4,  0x1120, 0x40},  // global timers A
    { 4,  4,  0x2120, 0x40},  // global timers B
    { 8, 12, 0x10000, 0x20},  // external sources
    {20, 48, 0x10200, 0x20},  // internal sources
    {68,  4, 0x11600, 0x20},  // message registers
    {72,  8, 0x11C00, 0x20},  // shared message signalled interrupts
};
// clang-format on

class Mpic : public Device {
  public:
    Mpic() { _others.write(SVR, 4, 0xFFFF); }

    void set_line(unsigned source, bool up) {
        _sources[source].up = up;
        changed(source);
    }
    void pulse(unsigned source) {
        _sources[source].caught = true;
        changed(source);
    }

    uint64_t read(uint64_t offset, unsigned size) override {
        if (offset == CTPR) return _task_priority;
        if (offset == IACK) return acknowledge();
        if (uint32_t* reg = source_register(offset).value) return *reg;
        return _others.read(offset, size);
    }

    void write(uint64_t offset, unsigned size, uint64_t value) override {
        if (offset == CTPR) {
            _task_priority = value & 15;
            drive_core();
        } else if (offset == EOI) {
            _in_service &= ~std::bit_floor(_in_service);
            drive_core();
        } else if (const Register reg = source_register(offset); reg.value) {
            *reg.value = uint32_t(value);
            changed(reg.source);
        } else {
            _others.write(offset, size, value);
        }
    }

  private:
    struct Register {
        uint32_t* value;  // null: no source's
        unsigned source;
    };

    Register source_register(uint64_t offset) {
        for (const Row& row : rows) {
            const uint64_t distance = offset - row.offset;
            if (distance >= row.count * row.stride) continue;
            const unsigned source = row.first_source + unsigned(distance / row.stride);
            if (distance % row.stride == 0) return {&_sources[source].vpr, source};
            if (distance % row.stride == 0x10) return {&_sources[source].dr, source};
        }
        return {nullptr, 0};
    }

    // The kernel writes its task priority at every dispatch, so the most urgent source is looked up here,
    // when a source changes, and not there.
    void changed(unsigned source) {
        const uint64_t bit = uint64_t(1) << source % 64;
        uint64_t& word = _ready[source / 64];
        word = _sources[source].ready() ? word | bit : word & ~bit;

        _best_priority = 0;
        for (unsigned i = 0; i < 2; ++i) {
            for (uint64_t left = _ready[i]; left; left &= left - 1) {
                const unsigned candidate = i * 64 + unsigned(std::countr_zero(left));
                const unsigned priority = _sources[candidate].priority();
                if (priority <= _best_priority) continue;
                _best_priority = priority;
                _best = candidate;
            }
        }
        drive_core();
    }

    // Only what is more urgent than the running task and than every interrupt in service gets through.
    bool interrupts() const {
        return _best_priority > _task_priority && (1u << _best_priority) > _in_service;
    }
    void drive_core() {
        if (interrupts() == _core_line) return;
        _core_line = !_core_line;
        cpu_external_interrupt(_core_line);
    }

    uint32_t acknowledge() {
        if (!interrupts()) return uint32_t(_others.read(SVR, 4)) & 0xFFFF;
        Source& taken = _sources[_best];
        const uint32_t vector = taken.vpr & 0xFFFF;
        _in_service |= 1u << _best_priority;
        taken.caught = false;
        changed(_best);
        return vector;
    }

    Source _sources[80];
    uint64_t _ready[2] = {};  // sources that are pending and not masked
    unsigned _best = 0;       // the most urgent of them
    unsigned _best_priority = 0;
    unsigned _task_priority = 15;
    uint32_t _in_service = 0;  // a bit for each priority that waits for its end of interrupt
    bool _core_line = false;
    static inline uint8_t _bytes[0x40000];  // static, so that no start has to clear them
    PlainRegisters _others{_bytes, sizeof _bytes};
};

static Mpic& controller() {
    static Mpic& chip = *new Mpic;
    return chip;
}

Device& mpic() { return controller(); }
void mpic_set_line(unsigned source, bool up) { controller().set_line(source, up); }
void mpic_pulse(unsigned source) { controller().pulse(source); }

}  // namespace board
