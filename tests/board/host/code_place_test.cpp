/*
 * Panics on purpose and checks that the console text, once places are looked up, names the
 * function, file and line.
 */
#include "board/host/code_place.h"

#include "tests/support/card_test.h"
#include "zyk/panic.h"

namespace mv {

// The expected text holds this function's place in the file, so lines added or removed above it
// break the test.
static void give_up() { panic("no more"); }

TEST_F(CardTest, APanicNamesItsFunctionsAndLines) {
    expect_panic("no more", give_up);
    const std::string text = board::with_code_places(lines());
    EXPECT_NE(text.find("mv::give_up() tests/board/host/code_place_test.cpp:8\n"), text.npos) << text;
}

}  // namespace mv
