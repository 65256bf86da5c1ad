// The processor's four Ethernet controllers, one window of 0x1000 each. Frames pass while the port's PHY has
// a link and the controller is set to its speed; they are given here without their check sequence.
#pragma once
#include <functional>
#include <string>

#include "board/chips/ethernet/phy.h"
#include "board/processor/device.h"

namespace board {

Device& etsec();

void etsec_on_frame(unsigned unit, std::function<void(const std::string&)> sent);
void etsec_receive(unsigned unit, const std::string& frame);

// For tests.
bool etsec_running(unsigned unit);  // frames pass
void etsec_raise(unsigned unit, uint32_t events);
void etsec_stop_times(unsigned unit, uint64_t tx_ticks, uint64_t rx_ticks);  // what a graceful stop takes

}  // namespace board
