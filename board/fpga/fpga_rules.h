// What the registers of the FPGA banks do, a file for each subject. A new subject is a function here, a file
// of its own and a line in the table in board/fpga/fpga.cpp.
#pragma once
#include "board/fpga/rule_registers.h"

namespace board {

void fpga_identity(RuleRegisters& bank);
void fpga_health(RuleRegisters& bank);
void fpga_interrupts(RuleRegisters& bank);  // of inputs and scalers
void fpga_inputs(RuleRegisters& bank);
void fpga_input_contents(RuleRegisters& bank);  // after the former: it refines some of its rules
void fpga_scalers(RuleRegisters& bank);
void fpga_audio_monitor(RuleRegisters& bank);
void fpga_outputs(RuleRegisters& bank);
void fpga_output_plls(RuleRegisters& bank);
void fpga_output_capture(RuleRegisters& bank);
void fpga_dp_read_ports(RuleRegisters& bank);
void fpga_data_ports(RuleRegisters& bank);
void fpga_encoders(RuleRegisters& bank);  // and encapsulators
void fpga_transceivers(RuleRegisters& bank);
void fpga_indirect_port(RuleRegisters& bank);

// Sub-modules, behind the indirect port
void fpga_reconfiguration(RuleRegisters& modules);
void fpga_dp_transmitters(RuleRegisters& modules);

}  // namespace board
