// Stands in for the registers of data ports and inputs that a look at the eye of their receivers takes. Whoever
// builds some of them takes their names out of here.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr void hw_xge_mgt_rxreset(u32 /*port*/) {}
constexpr void hw_clear_rx_link_errors(u32 /*port*/) {}
constexpr bool hw_is_xge_link_up(u32 /*port*/) { return false; }
constexpr u32 hw_get_rx_link_errors(u32 /*port*/) { return 0; }
constexpr void hw_reset_input_xcvr(u32 /*input*/) {}
constexpr void hw_pulse_input_reg1(u32 /*input*/) {}
constexpr u32 hw_get_input_reg5(u32 /*input*/) { return 0; }

}  // namespace mv
