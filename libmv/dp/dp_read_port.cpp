#include "libmv/dp/dp_read_port.h"

#include <assert.h>

#include "lib/util/quotient.h"

namespace mv {

enum written : u8 { FIRST, SECOND, ZERO, ONE, LAST_BURST };

// What each attribute writes, in this order.
// clang-format off
static constexpr struct {
    u8 attribute, reg;
    written value;
} writes[] = {
    {0, 19, FIRST},
    {1, 0, ONE},     {1, 1, FIRST},
    {2, 2, FIRST},   {2, 4, SECOND},
    {3, 3, FIRST},   {3, 5, SECOND},
    {4, 6, FIRST},
    {5, 7, FIRST},
    {6, 8, ZERO},    {6, 9, FIRST},
    {7, 10, FIRST},
    {8, 11, FIRST},
    {9, 12, FIRST},
    {10, 13, ZERO},  {10, 14, SECOND}, {10, 15, FIRST}, {10, 16, ZERO},
    {11, 17, FIRST},
    {12, 18, FIRST},
    {13, 20, LAST_BURST},
    {14, 34, FIRST}, {14, 35, SECOND},
    {15, 36, FIRST}, {15, 37, SECOND},
    {16, 38, FIRST},
    {20, 21, FIRST},
};
// clang-format on

static bool is_read_only(u32 attribute) { return attribute - RPORT_RESYNC_COUNT < 3; }

void DPReadPortRegIntf::set_attribute(u32 attribute, u32 first, u32 second) {
    assert(attribute < RPORT_ATTRIBUTES && !is_read_only(attribute));
    _attributes[attribute] = {first, second};
    const u32 values[] = {first, second, 0, 1, quotient_up(first, _burst_unit) - 1};
    for (const auto& write : writes)
        if (write.attribute == attribute) write32(write.reg, values[write.value]);
}

u32 DPReadPortRegIntf::get_attribute(u32 attribute, u32* second) {
    assert(attribute < RPORT_ATTRIBUTES);
    if (second) *second = _attributes[attribute].second;
    return is_read_only(attribute) ? read32(1 + attribute - RPORT_RESYNC_COUNT)
                                   : _attributes[attribute].first;
}

}  // namespace mv
