// Regular expressions (ECMAScript) for tools and tests. Use these and not <regex>, which costs every file
// that has it some six seconds to compile.
#pragma once
#include <string>
#include <vector>

namespace tools {

bool matches(const std::string& text, const std::string& pattern);  // the whole text
std::string replaced(const std::string& text, const std::string& pattern, const std::string& with);
// What that group of the pattern has taken in each match; 0 is the whole match.
std::vector<std::string> found(const std::string& text, const std::string& pattern, int group = 0);

}  // namespace tools
