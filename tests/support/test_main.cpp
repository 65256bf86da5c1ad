// The main of every test program, and the sanitizers' options, which they find in an object file only.
#include <gtest/gtest.h>

// Recording where each heap block came from takes a third of a test's
// time. A report that needs it: ASAN_OPTIONS=malloc_context_size=30.
extern "C" const char* __asan_default_options() {
    return "detect_leaks=0:detect_stack_use_after_return=0:abort_on_error=0:malloc_context_size=1";
}
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    const int result = RUN_ALL_TESTS();
    fflush(nullptr);
    _Exit(result);  // the firmware's statics and the card are never destroyed
}
