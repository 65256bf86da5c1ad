/*
 * Checks how paths are split at their last slash or backslash, with the separator left on the
 * directory, and how a slash is added. In these cases a '/' or ':' at the end makes another slash
 * needless, a backslash doesn't.
 */
#include "fs/devfile/paths.h"

#include <gtest/gtest.h>

namespace mv {
namespace {

TEST(Paths, AreTakenApartAtTheirLastSeparator) {
    static constexpr struct {
        const char* path;
        const char* directory;  // null: it has none
        const char* name;
        const char* with_slash;
    } cases[] = {
        {"cf:fonts/a.bin", "cf:fonts/", "a.bin", "cf:fonts/a.bin/"},
        {"cf:a\\b", "cf:a\\", "b", "cf:a\\b/"},
        {"a/b\\", "a/b\\", nullptr, "a/b\\/"},
        {"a/", "a/", nullptr, "a/"},
        {"/", "/", nullptr, "/"},
        {"cf:", nullptr, "cf:", "cf:"},
        {"", nullptr, "", "/"},
    };
    for (const auto& c : cases) {
        // Filled beforehand, to show that out is emptied when there is no directory.
        char out[20] = "unclear";
        EXPECT_STREQ(path_basename(c.path), c.name) << c.path;
        EXPECT_STREQ(path_dirname(c.path, out, sizeof out), c.directory) << c.path;
        EXPECT_STREQ(out, c.directory ? c.directory : "");
        strcpy(out, c.path);
        path_add_slash(out);
        EXPECT_STREQ(out, c.with_slash);
    }
    // Room for three characters and the zero, so "fonts/" becomes "fon".
    char cut[4];
    EXPECT_STREQ(path_dirname("fonts/a", cut, sizeof cut), "fon");
}

}  // namespace
}  // namespace mv
