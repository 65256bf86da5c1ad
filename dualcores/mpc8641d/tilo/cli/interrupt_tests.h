// Handlers that the command "test" installs to try the hardware out. They run after bsp_init and msr_enable.
#pragma once

namespace tilo {

void ipi0_irq_install();
void duart_irq_install();

}  // namespace tilo
