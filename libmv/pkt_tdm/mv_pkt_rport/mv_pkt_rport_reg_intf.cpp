#include "libmv/pkt_tdm/mv_pkt_rport/mv_pkt_rport_reg_intf.h"

#include "zyk/kprintf.h"

namespace mv {

u64 ZAQacketReadPortRegIntf::read(Register reg) {
    u64 value = 0;
    readReg(reg, &value);
    return value;
}

void ZAQacketReadPortRegIntf::setSize(u64 size) {
    if (size)
        write(SIZE, size - 1);
    else
        kprintf("ZAQacketReadPortRegIntf:ERROR:%s:%d: Size cannot be zero!\n", __FILE__, __LINE__);
}

bool ZAQacketReadPortRegIntf::getDebugFlag(DebugFlag flag) {
    if (!_flagsValid) _flags = u32(read(FLAGS));
    _flagsValid = true;
    return _flags >> flag & 1;
}

void ZAQacketReadPortRegIntf::dump() {
    const auto line = [](const char* label, u32 value) { kprintf("%-27s = %lu\n", label, value); };
    invalidateFlags();
    puts("Debug Flags:");
    line("Data Buffer Overflow", getDebugFlag(DATA_OVERFLOW));
    line("Data Buffer Underflow", getDebugFlag(DATA_UNDERFLOW));
    line("Skid Buffer Overflow", getDebugFlag(SKID_OVERFLOW));
    line("Skid Buffer Underflow", getDebugFlag(SKID_UNDERFLOW));
    line("Skid Buffer Pop Back Error", getDebugFlag(SKID_POP_BACK_ERROR));
    puts("Debug Counts:");
    line("Flush Count", readFlushCount());
    line("Abort Count", readAbortCount());
    line("Drop Count Error", readDropCountError());
    line("Drop Count Any", readDropCountAny());
    line("RTP Sequence Error Count", readRtpSequenceErrors());
    kprintf("Debug Memory Count          = %016qx\n", readDebugMemoryCount());
    kprintf("Debug Output Count          = %016qx\n", readDebugOutputCount());
}

}  // namespace mv
