/*
 * Passes a fault's stored wait, hold and level on to its detector and writes them out; reading the
 * level flag clears it, so each written level is applied once.
 */
#include "libvisin/faults/fault_type.h"

#include <utility>

#include "qosl/writer.h"

namespace mv {

void FaultType::refresh() {
    applyWait();
    applyHold();
    if (std::exchange(_levelWritten, false)) applyLevel();
}

void FaultType::writeSettings(QoslWriter& writer) const {
    writer.writeUInt("wait", _wait, true);
    writer.writeUInt("hold", _hold, true);
    // A negative level goes out as its unsigned pattern: -20 is written as 4294967276.
    writer.writeUInt("level", u32(_level), true);
}

}  // namespace mv
