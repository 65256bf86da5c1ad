// Ends the program when the host refuses something that the card can't do without.
#pragma once
#include <cstdio>
#include <cstdlib>
#include <string>

namespace board {

[[noreturn]] inline void fail(const std::string& what) {  // with errno's text
    std::perror(what.c_str());
    std::exit(2);
}

}  // namespace board
