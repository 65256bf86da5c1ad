// A card with nothing but the kernel on it, for tests and benchmarks.
#pragma once
#include <functional>

#include "board/card.h"

namespace mv {

using Body = std::function<void()>;

// Runs the body on the boot stack, with the console ready: no threads, interrupts off.
board::End run_on_boot_stack(const board::CardOptions& card, Body body);
// Starts the kernel and runs the body as its first thread, at the start-up thread's priority.
board::End run_on_kernel(const board::CardOptions& card, Body body);

}  // namespace mv
