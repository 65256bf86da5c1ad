// Which code a report of the firmware means: a panic prints bare addresses, as the card does.
#pragma once
#include <string>

namespace board {

// "  FUNCTION FILE:LINE" for a line of the console that ends a traceback's step or begins an exception's,
// else nothing.
std::string code_place(const std::string& line);
std::string with_code_places(const std::string& console);  // the same behind each line of a text

}  // namespace board
