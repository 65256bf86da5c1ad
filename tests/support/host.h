// Programs of the host, which make what the firmware reads and judge what it writes.
#pragma once
#include <string>

namespace mv {

// Returns what a shell command that reads `input` prints, errors included. The test fails unless the command
// succeeds; one that may fail has its exit code asked for.
std::string host(const std::string& command, const std::string& input = "", int* exit_code = nullptr);

std::string source_path(const std::string& name);  // of a file of the repository
std::string build_path(const std::string& name);   // of what the build has made, such as "card"
std::string file_bytes(const std::string& path);
unsigned number_from_environment(const char* name, unsigned usual);
// For a fixture's set-up, where the machine lacks what the test needs: skips it, but fails in CI.
void pass_over(const std::string& why);
std::string new_folder();  // a temporary one, which its user removes

}  // namespace mv
