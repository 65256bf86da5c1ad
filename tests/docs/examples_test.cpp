// The examples of the documents, read from their files and sent to a card.
#include <iomanip>
#include <sstream>

#include "board/fpga/inputs/input_signal.h"
#include "libvisout/wall/display_wall_sys.h"
#include "tests/support/controlled_card.h"
#include "tests/support/video/shown_input.h"

namespace mv {
namespace {

using Texts = std::vector<std::string>;

// Always returns at least one part, which is empty for an empty text. The separator must not be
// empty, or the search would never move on.
Texts split(const std::string& text, const std::string& separator) {
    Texts parts;
    for (size_t at = 0, end = 0; end != text.npos; at = end + separator.size())
        parts.push_back(text.substr(at, (end = text.find(separator, at)) - at));
    return parts;
}

// A file that cannot be opened gives an empty text.
std::string text_of(const std::string& name) {
    return (std::ostringstream() << std::ifstream(source_path(name)).rdbuf()).str();
}

// Each begins with its line feed.
Texts blocks(const std::string& document, const std::string& language) {
    // Cut at the fences, the text of a block begins with its language, while what follows a
    // closing fence begins with a line feed. The line feed kept in front lets the first "$ " be
    // found like all the others.
    Texts found;
    for (const std::string& part : split(text_of(document), "\n```"))
        if (part.starts_with(language + "\n")) found.push_back(part.substr(language.size()));
    EXPECT_FALSE(found.empty()) << document;
    return found;
}

// Up to the end of a line or its comment, quoted as for a shell.
tools::Words read_command(std::istream& text) {
    tools::Words words;
    // Stops in front of the line feed, or behind it after a comment, so the caller can read the
    // expected answer from the rest of the stream.
    for (int c; (c = text.peek()) != '\n' && c != EOF;) {
        if (c == ' ')
            text.get();
        else if (std::string comment; c == '#') {
            std::getline(text, comment);
            return words;
        } else
            text >> std::quoted(words.emplace_back(), c == '"' ? '"' : '\'', '\0');
    }
    return words;
}

// White space does not count, and "…" is any text.
bool fits(std::string seen, std::string shown) {
    for (std::string* text : {&seen, &shown}) std::erase_if(*text, [](u8 c) { return std::isspace(c); });
    // The marks tie the outer parts to the ends: "a…c" does not fit "abcd", as "c$" is not found
    // in "^abcd$".
    seen = "^" + seen + "$";
    size_t at = 0;
    for (const std::string& part : split("^" + shown + "$", "…")) {
        // Each part is looked for behind the one before, so their order counts.
        if ((at = seen.find(part, at)) == seen.npos) return false;
        at += part.size();
    }
    return true;
}

class Examples : public ControlledCard {
  protected:
    // Of the commands behind "$ ", those that reach the card; it has to answer what stands below them.
    static void play(const std::string& document) {
        constexpr u32 NEXT_COMMAND_MS = 40, FAULT_RISES_MS = 1200;
        for (const std::string& block : blocks(document, "console")) {
            for (const std::string& example : split(block, "\n$ ")) {
                std::istringstream text(example);
                const tools::Words words = read_command(text);
                // Such a line, with two values and a redirection, is not run by a shell; the
                // values go to the simulated inputs directly. The pause then gives a fault time to
                // show up.
                if (words.size() == 5 && words[0] == "echo" && words[4] == "card/inputs") {
                    EXPECT_TRUE(board::input_signal_set(words[1] + " " + words[2])) << example;
                    sleep_ms(FAULT_RISES_MS);
                }
                if (words.empty() || words[0] != "./talk") continue;
                const std::string seen = talk({words.begin() + 1, words.end()});
                // What is left in the stream behind the command is the answer that the document
                // shows.
                EXPECT_TRUE(fits(seen, {std::istreambuf_iterator(text), {}})) << example << "\nbut:\n"
                                                                              << seen;
                sleep_ms(NEXT_COMMAND_MS);
                // A later command may ask for what this one has changed, so the change has to be
                // in effect first.
                DisplayWallSys::instance().waitUntilApplied();
            }
        }
    }

    // The reader passes over what it does not know, so all of a layout has to come back.
    void expect_taken(const std::string& layout) const {
        ASSERT_EQ(talk({"layout", "1", file_with(layout)}), "");
        // Lists the paths in the sent layout whose values do not come back. Values are compared as
        // text in upper case, so 1 equals "1" and a colour may change its case. Keys that only the
        // reply has do not count. An empty list means that nothing was lost.
        const std::string lost =
            "input as $back | [paths(scalars) as $p | select((getpath($p) | tostring | ascii_upcase) != "
            "($back | getpath($p) | tostring | ascii_upcase)) | $p]";
        EXPECT_EQ(host("jq -cj '" + lost + "'", layout + talk({"layout", "1"})), "[]");
    }

    static std::string first_layout() { return blocks("docs/layouts.md", "json").at(0); }
};

TEST_F(Examples, OfLayoutsAreTakenWhole) {
    start([this] {
        const Texts examples = blocks("docs/layouts.md", "json");
        std::string layout = first_layout();
        // The last but one closing brace of the layout, in front of which more keys can be added.
        const size_t end_of_windows = layout.rfind('}', layout.rfind('}') - 1);
        for (const std::string& example : examples)
            if (example.starts_with("\n\"")) layout.insert(end_of_windows, "," + example);
        expect_taken(layout);
        EXPECT_TRUE(shows_input(wall(), {400, 175, 480, 270}, 0, {0.25, 0.25, 0.5, 0.5, 0.02}));

        // The last example is a theme and is sent by a call of its own.
        tools::rpc_result(peer(), "set.output.theme", R"({"output_id":1,"theme":)" + examples.back() + "}");
        EXPECT_EQ(wall().at(510, 540), (board::Rgb{0x00, 0x30, 0x60}));  // behind the name
    });
}

TEST_F(Examples, OfControlGetTheirAnswers) {
    start([this] {
        // The answers in the document depend on what the card shows, so its state is set up before
        // they are played.
        expect_taken(first_layout());
        talk({"layout", "2", "2x2"});  // as on a new card
        sleep_ms(1000);
        talk({"updates"});
        play("docs/control.md");
    });
}

TEST_F(Examples, OfTheReadmeGetTheirAnswers) {
    start([] { play("README.md"); });
}

TEST(References, NameAllThatTheTablesHave) {
    // clang-format off
    static constexpr struct {
        const char *document, *source, *name;  // a pattern for grep -P
    } tables[] = {
        {"docs/control.md", "layout/rpc/json_rpc_methods.cpp",  R"(^    \{"\K[a-z.]+)"},
        {"docs/layouts.md", "layout/documents/layout_keys.cpp", R"(^    \{IN_\w+, "\K\w+)"},
        {"docs/layouts.md", "layout/drivers/data_driver.h",     R"([ {]"\K\w+(?="[,}]))"},
        {"docs/layouts.md", "layout/style.cpp",                 R"(^    \{"\K(?!highlight_)\w+)"},  // no text sets those
    };
    // clang-format on
    for (const auto& [document, source, pattern] : tables) {
        const std::string text = text_of(document);
        // \K drops what was matched before it, so grep prints the bare names, one on each line.
        // The pattern stands in single quotes for the shell and must not contain any.
        std::istringstream names(host(std::string("grep -oP '") + pattern + "' " + source_path(source)));
        for (std::string name; names >> name;) {
            const auto has = [&](const std::string& form) { return text.find(form) != text.npos; };
            // The character behind the name is part of the search, so "rpc set.output.theme" does
            // not count for a name such as "set.output".
            EXPECT_TRUE(has("`" + name + "`") || has("rpc " + name + " ") || has("rpc " + name + "\n"))
                << document << " lacks " << name;
        }
    }
}

}  // namespace
}  // namespace mv
