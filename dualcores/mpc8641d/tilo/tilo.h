// What every file of the boot loader starts from. The loader runs alone on its core: no threads, no heap.
// Its addresses become pointers through memory_at, never through to_pointer.
#pragma once
#include "board/door.h"
#include "lib/util/types.h"
#include "zyk/kprintf.h"

namespace tilo {

using namespace mv;
using mv::puts;  // not the C library's

constexpr u32 PROCESSOR_HZ = 1'000'000'000, PLATFORM_HZ = 400'000'000;
constexpr u32 PATH_BYTES = 256;

inline u8* memory_at(u32 address) { return static_cast<u8*>(to_pointer_far(address)); }

}  // namespace tilo
