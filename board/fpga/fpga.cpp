#include "board/fpga/fpga.h"

#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_rules.h"

namespace board {

static constexpr void (*subjects[])(RuleRegisters& bank) = {
    fpga_identity,   fpga_health,   fpga_interrupts,   fpga_inputs,         fpga_input_contents,
    fpga_scalers,    fpga_outputs,  fpga_output_plls,  fpga_output_capture, fpga_dp_read_ports,
    fpga_data_ports, fpga_encoders, fpga_transceivers, fpga_indirect_port,  fpga_audio_monitor,
};

struct Fpga {
    explicit Fpga(unsigned bank)
        : registers(bank, 8), modules(bank, 4), memory(plain_memory(FPGA_MEMORY_BYTES)) {
        for (const auto subject : subjects) subject(registers);
        fpga_reconfiguration(modules);
        fpga_dp_transmitters(modules);
        function.add_bar(0x10, PciFunction::MEMORY, FPGA_REGISTERS_BYTES, registers);
        function.add_bar(0x18, PciFunction::MEMORY_64 | PciFunction::PREFETCHABLE, FPGA_MEMORY_BYTES, memory);
    }
    RuleRegisters registers, modules;
    Device& memory;
    PciFunction function{0x1172, 0x0004, 0xFF0000};
};

static Fpga& bank(unsigned number) {
    static auto* const fpgas = new Fpga[2]{Fpga(0), Fpga(1)};
    return fpgas[number];
}

unsigned fpga_banks() { return fpga_design().banks; }
PciFunction& fpga(unsigned b) { return bank(b).function; }
RuleRegisters& fpga_registers(unsigned b) { return bank(b).registers; }
RuleRegisters& fpga_modules(unsigned b) { return bank(b).modules; }
Device& fpga_memory(unsigned b) { return bank(b).memory; }

}  // namespace board
