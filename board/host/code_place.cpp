/*
 * Finds an address in a console line and asks addr2line which function and source line of this
 * same executable it belongs to.
 */
#include "board/host/code_place.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <sstream>

namespace board {

static std::string next_line(FILE* pipe) {
    std::string line;
    for (int c; (c = std::getc(pipe)) != EOF && c != '\n';) line += char(c);
    return line;
}

static std::string place_of(unsigned long address) {
    char command[512];
    // The link is resolved here, because in addr2line's own process /proc/self/exe would be
    // addr2line. With -f it prints the function first and the source second, the order in which
    // they are read.
    std::snprintf(command, sizeof command, "addr2line -Cfe '%s' %lx 2>&1",
                  std::filesystem::read_symlink("/proc/self/exe").c_str(), address);
    FILE* const pipe = popen(command, "r");
    if (!pipe) return "";
    const std::string function = next_line(pipe);
    // May be build/run/board/x.cpp:5; the slash found at index 9 ends what is cut, leaving
    // board/x.cpp:5.
    std::string source = next_line(pipe);
    pclose(pipe);
    // Sources are named from the folder that they were compiled in, such as build/run.
    if (source.starts_with("build/")) source.erase(0, source.find('/', sizeof "build/") + 1);
    // Cuts off what addr2line may add after a space, such as a discriminator.
    return "  " + function + " " + source.substr(0, source.find(' '));
}

std::string code_place(const std::string& line) {
    // A return address stands behind its call.
    for (const auto& [name, back] : {std::pair{"lrsave=", 1}, {" LR=", 1}, {"SRR0=", 0}})
        if (const size_t at = line.find(name); at != line.npos)
            if (const auto address = std::strtoul(&line[line.find('=', at) + 1], nullptr, 16))
                return place_of(address - back);
    return "";
}

// Each line ends in a plain newline afterwards, even a last one that had none.
std::string with_code_places(const std::string& console) {
    std::istringstream lines(console);
    std::string text;
    for (std::string line; std::getline(lines, line);) {
        if (line.ends_with('\r')) line.pop_back();
        text += line + code_place(line) + "\n";
    }
    return text;
}

}  // namespace board
