/*
 * Looks up languages by their two kinds of three-letter code and by country. The lookups return
 * pointers into one shared table, so equal languages have equal addresses.
 */
#include "lib/util/metadata/language.h"

#include <gtest/gtest.h>

namespace mv {
namespace {

TEST(Language, IsFoundByAnyOfItsCodes) {
    const language_t* german = language_by_code("deu");
    ASSERT_NE(german, nullptr);
    EXPECT_STREQ(german->name, "German");
    EXPECT_EQ(language_by_code_b("ger"), german);
    EXPECT_STREQ(language_by_country("gb")->name, "English");
    EXPECT_EQ(language_by_country(""), language_table());
    EXPECT_EQ(language_by_code("ger"), nullptr);
    // Codes must match as a whole: a mere beginning of "deu" finds nothing.
    EXPECT_EQ(language_by_code("de"), nullptr);
    EXPECT_STREQ(language_table()[language_count() - 1].name, "Zulu");
}

}  // namespace
}  // namespace mv
