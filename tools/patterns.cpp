#include "tools/patterns.h"

#include <map>
#include <regex>

namespace tools {

static const std::regex& compiled(const std::string& pattern) {
    static auto* known = new std::map<std::string, std::regex>;
    return known->try_emplace(pattern, pattern).first->second;
}

bool matches(const std::string& text, const std::string& pattern) {
    return std::regex_match(text, compiled(pattern));
}

std::string replaced(const std::string& text, const std::string& pattern, const std::string& with) {
    return std::regex_replace(text, compiled(pattern), with);
}

std::vector<std::string> found(const std::string& text, const std::string& pattern, int group) {
    return {std::sregex_token_iterator(text.begin(), text.end(), compiled(pattern), group), {}};
}

}  // namespace tools
