#include "lib/fpll/stratix5_fpll_config.h"

#include <assert.h>

#include <initializer_list>

namespace mv {

enum pll_register : u32 {
    MODE,
    STATUS,
    START,
    N_COUNTER,
    M_COUNTER,
    C_COUNTER,
    K_FRACTION = 7,
    BANDWIDTH,
    CHARGE_PUMP,
    C_READ_BACK,
    VCO_POST_DIVIDE = 28,
};
constexpr u32 N_COUNT = 2, POLLED = 1;

void Stratix5FPLLConfig::resetParameters() {
    if (initialized) return;
    for (u8 i = 0; i < N_FPLL_C_COUNTER_OUTPUTS; ++i) _counters[i] = {i, 0};
    initialized = true;
}

void Stratix5FPLLConfig::mapCounter(u32 logical, u32 value) {
    assert(logical < N_FPLL_C_COUNTER_OUTPUTS);
    for (u8 i = 0; i < N_FPLL_C_COUNTER_OUTPUTS; ++i)
        if (read_reg(C_READ_BACK + i) == value && value != 1) _counters[logical].c_phys = i;
}

u32 Stratix5FPLLConfig::encodeCounter(u32 divider) {
    constexpr u32 BYPASS = 1 << 16, ODD = 1 << 17;
    if (divider == 1) return BYPASS;
    const u32 low = divider / 2, high = divider - low;
    return (divider % 2 ? ODD : 0) | (high & 0xFF) << 8 | (low & 0xFF);
}

// K is the largest fraction that does not pass the frequency.
Stratix5FPLLConfig::solution Stratix5FPLLConfig::calculateBaseFPLLParameters(u32 fout, u32 fref) {
    constexpr u32 LARGEST_M = 12, LARGEST_C = 510;
    assert(initialized);
    if (fref == 0) return NO_SOLUTION;
    for (const u16 m : {8, 10, 12, 9, 11}) {
        for (u16 c = 1; c <= LARGEST_C; ++c) {
            const u64 target = u64(N_COUNT) * c * fout, whole = target / fref, rest = target % fref << 32;
            if (whole > LARGEST_M) break;
            if (whole != m) continue;
            m_count = m;
            k_frac = u32(rest / fref);
            _counters[0].c_count = c;
            params_valid = true;
            return rest % fref == 0 ? EXACT : APPROXIMATE;
        }
    }
    return NO_SOLUTION;
}

void Stratix5FPLLConfig::assignBaseFPLLFrequencyDivisor(u32 c_count_id, u32 divisor) {
    assert(c_count_id > 0 && c_count_id < N_FPLL_C_COUNTER_OUTPUTS);
    if (params_valid) _counters[c_count_id].c_count = u16(divisor * _counters[0].c_count);
}

void Stratix5FPLLConfig::start() {
    write_reg(START, 1);
    delay_ms(1);
}

bool Stratix5FPLLConfig::programBaseFPLL() {
    programmed = false;
    if (!params_valid) return false;
    write_reg(MODE, POLLED);
    write_reg(N_COUNTER, encodeCounter(N_COUNT));
    write_reg(M_COUNTER, encodeCounter(m_count));
    for (const auto& counter : _counters)
        if (counter.c_count) write_reg(C_COUNTER, u32(counter.c_phys) << 18 | encodeCounter(counter.c_count));
    write_reg(K_FRACTION, k_frac);
    write_reg(BANDWIDTH, 8);
    write_reg(CHARGE_PUMP, 2);
    write_reg(VCO_POST_DIVIDE, 0);
    start();
    return programmed = read_reg(STATUS) & 1;
}

void Stratix5FPLLConfig::setFractionalStep(bool up) {
    if (!programmed) return;
    write_reg(MODE, POLLED);
    write_reg(K_FRACTION, k_frac + up);
    start();
}

}  // namespace mv
