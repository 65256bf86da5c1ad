// The bus finds a device by its physical address. Where two windows overlap, the narrower one answers.
#pragma once
#include "board/processor/device.h"

namespace board {

void bus_attach(Device& device, uint64_t address, uint64_t size);
void bus_detach(Device& device);  // all its windows

// Who answers at an address: the same device at the same offset for the whole of [low, high).
struct Window {
    Device* device;
    uint64_t low, high;
    uint64_t base;  // address of the device's offset 0
};
Window bus_find(uint64_t address);

// The address of a byte in some device's memory(); NO_ADDRESS when no device has it.
constexpr uint64_t NO_ADDRESS = UINT64_MAX;
uint64_t bus_address_of(const void* pointer);

}  // namespace board
