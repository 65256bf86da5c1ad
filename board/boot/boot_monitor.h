// The boot monitor, and the card as it leaves it for the loader: 2 GiB of plain memory at address 0, and the
// registers that only the loader needs. Call boot_monitor_start on a running card, in place of the runtime.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace board {

struct HandedProgram {
    uint32_t entry, device_tree;
    std::vector<std::string> arguments, environment;  // read back from its stack
    bool is_runtime;                                  // it has the runtime's mark at its entry point
};
struct HandedKernel {
    uint32_t entry, device_tree, magic, mapped_bytes;
    std::string blob;  // the device tree
};

// What happens around the loader. Where a handler is missing or returns, so does the code that was entered.
struct BootHooks {
    std::function<void(const HandedProgram&)> on_program;
    std::function<void(const HandedKernel&)> on_kernel;
    std::function<void()> on_core_1;  // its enable bit has been set
    std::function<void()> on_strobe;  // of core 1, which has no watchdog
    // For tests: files that come before the card's own, and reads that fail.
    std::function<std::optional<std::string>(const std::string& path)> file;
    std::function<bool(uint64_t position)> read_fails;
};
BootHooks& boot_hooks();

struct LoaderArguments {
    char** environment;
    void* auxiliary;
};
LoaderArguments boot_monitor_start(const std::vector<std::string>& environment);

constexpr uint32_t LOADER_RAM_BYTES = 0x80000000;
uint8_t* loader_ram();
void loader_devices_attach();
unsigned boot_monitor_open_files();
bool boot_monitor_has(const std::string& name);  // in the flash's archive

// What an FPGA has been sent through the CPLD's programming bytes, and how it behaves.
struct ProgrammedFpga {
    std::string received;
    size_t refuses_after = SIZE_MAX;  // so many bytes, INIT falls
    bool finished = false;            // the loader has said so
};
ProgrammedFpga& programmed_fpga();

}  // namespace board
