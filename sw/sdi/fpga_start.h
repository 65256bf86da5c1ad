// Brings the FPGAs up: the Spartan first, which holds the lines to the others, then the video FPGAs and all
// that is on the PCI bus. Once each, from the thread "init"; what the card can't run without is an assertion.
#pragma once
#include "bsp/pci.h"

namespace mv {

s32 fpga_spartan_init();  // 0
s32 fpga_init();          // as fpga_load: a failed load goes on to the link checks

u32 fpga_ddr3_check();  // names the memory banks that did not come up; returns the number of FPGA banks

// ---- Drivers of what the PCI bus has: 0, or -1 when its registers can't be mapped
int fpga_pci_attach(PCI::tag_t tag);
int pex8624_pci_attach(PCI::tag_t tag);
int pex8112_pci_attach(PCI::tag_t tag);

// ---- The PCI Express switch, by the I2C bus: registers of a port of a station
void pex8624_i2c_write(u32 station, u32 port, u32 reg, u32 value);
u32 pex8624_i2c_read(u32 station, u32 port, u32 reg);
bool pcie_link_check(bool first_port);  // whether the FPGA at this port is connected
void cpld_pcie_words_set();             // ends the reset of the PCI Express buses

}  // namespace mv
