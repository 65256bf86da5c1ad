/*
 * Runs a host function on a stack of its own, which a clock event enters and `pause` or the
 * function's end leaves; the event sets `running` before each entry, so that the static `pause`
 * can find the object to schedule again.
 */
#include "tools/side_by_side.h"

#include <array>

#include "board/processor/context.h"

namespace tools {

static SideBySide* running;

SideBySide::SideBySide(std::function<void()> body)
    : _body(std::move(body)), _resume([this] {
          running = this;
          board::context_visit(&_context);
      }) {
    constexpr uint32_t STACK_BYTES = 0x40000, MOST = 12;
    alignas(4096) static std::array<uint8_t[STACK_BYTES], MOST> stacks;  // a context's lies below 2 GiB
    // Stacks are never given back: a thirteenth object makes `at` throw.
    static size_t taken = 0;
    const uint32_t low = door::to_address(stacks.at(taken++));
    door::stack_guard(low);
    door::context_make(&_context, low, STACK_BYTES, low + STACK_BYTES, begin, this);
    _resume.in(0);
}

void SideBySide::begin(void* self) {
    static_cast<SideBySide*>(self)->_body();
    board::context_leave();
}

void SideBySide::pause(uint64_t ticks) {
    running->_resume.in(ticks);
    board::context_leave();
}

}  // namespace tools
