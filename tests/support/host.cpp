#include "tests/support/host.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <sstream>

namespace mv {

std::string host(const std::string& command, const std::string& input, int* exit_code) {
    FILE* const file = tmpfile();
    fwrite(input.data(), 1, input.size(), file);
    fflush(file);
    const std::string setup =
        "PATH=$PATH:/usr/sbin:/sbin\n"  // where only root looks, and mkfs.fat lies
        "exec 2>&1 </dev/fd/" +
        std::to_string(fileno(file)) + "\n";
    FILE* const pipe = popen((setup + command).c_str(), "r");
    std::string output;
    for (int c; (c = fgetc(pipe)) != EOF;) output += char(c);
    const int status = pclose(pipe);
    fclose(file);
    if (exit_code) *exit_code = WEXITSTATUS(status);
    EXPECT_TRUE(exit_code || status == 0) << command << "\n" << output;
    return output;
}

std::string source_path(const std::string& name) { return SOURCE_FOLDER "/" + name; }
std::string build_path(const std::string& name) { return BUILD_FOLDER "/" + name; }

std::string file_bytes(const std::string& path) {
    return (std::ostringstream() << std::ifstream(path, std::ios::binary).rdbuf()).str();
}

unsigned number_from_environment(const char* name, unsigned usual) {
    const char* value = getenv(name);
    return value ? unsigned(strtoul(value, nullptr, 0)) : usual;
}

void pass_over(const std::string& why) {
    const char* const ci = getenv("CI");
    if (ci && std::string(ci) == "true") FAIL() << why;
    GTEST_SKIP() << why;
}

std::string new_folder() {
    std::string path = testing::TempDir() + "card-XXXXXX";
    if (!mkdtemp(path.data())) std::abort();
    return path;
}

}  // namespace mv
