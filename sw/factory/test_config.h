// What the factory tests know of the card: init_fpga_test writes it, they read it. All is 0 until then.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct fpga_test_config {
    u32 xge_ports, ic_ports, sdirx_ports, sditx_ports;  // of each FPGA
    u32 patgen_base, patchk_base;                       // the sub-modules of its first data port
    u32 pattern_select;
    u32 retimer_count;
    bool paired_ports;  // 32 ports "1A" to "16B", four to a retimer; else "1" to "4", two to a retimer
    u32 wired_ports;    // those 32 or 4
};
extern fpga_test_config test_config;

u32 fpga_test_banks();  // a card of one bank may have a second FPGA; only one that answers counts

// ---- Steps of the set-up
void xge_test_start();       // the data ports send a pattern and check what comes back
void sdi_test_start();       // the transmitters
void interrupt_test_bind();  // the sources stay masked

}  // namespace mv
