// Names for the screen and keys for configurations, by the bit of a fault. The names can be changed, and are
// empty until fault_names_init. A name of full length has no terminator; what fills one returns its length.
#pragma once
#include "lib/util/unicode/ustr.h"
#include "libvisin/faults/fault_set.h"

namespace mv {

constexpr u32 FAULT_NAME_LENGTH = 32;
using fault_text_t = u_int32[FAULT_NAME_LENGTH];

struct fault_name_t {
    fault_text_t text;
    u32 length;  // 0: this bit has no name
};
extern fault_name_t fault_name_table[FaultSet::BITS];

void fault_names_init();
// Reads one character at least. Null for a bit outside the set.
fault_name_t* fault_name_set(fault_bit_t bit, const u_int32* text, u32 count);
u32 fault_name_get(fault_bit_t bit, fault_text_t& out);
fault_bit_t fault_key_lookup(const char* key);  // or NO_FAULT_BIT

// Number 0 is "GPI 1". There is no text above GPI 65 and VGPI 4097.
u32 gpi_alarm_name(u32 n, fault_text_t& out);
u32 vgpi_alarm_name(u32 n, fault_text_t& out);
u32 tally_alarm_name(u32 n, fault_text_t& out);

}  // namespace mv
