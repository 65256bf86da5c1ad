
#include "lib/util/number.h"
#include "tests/qosl/call_log.h"
#include "tests/support/card_test.h"
#include "tests/support/random_texts.h"
#include "tools/patterns.h"

namespace mv {
namespace {

struct QoslReader : CardTest {
    CallLog log;
};

TEST_F(QoslReader, TellsTheHandlerOfEachStatement) {
    run([&] {
        clear_console();
        const struct {
            const char *text, *calls;
        } CASES[] = {
            {"", "0"},
            {"object Display(\"main\") { width = 1920 mode = [1, 2] setup(a, \"b\") obj Window(\"w1\") { } }",
             "Display('main'){ width=1920 mode[ 0:1 1:2 ] setup(a,b) Window('w1'){ } } 0"},
            {"data A(){}obj B(-7){}", "A(){ } B(-7){ } 0"},
            {"a=b c=\"d e\" f=&1F g=@h_1 i=-12 object_2=beginning",
             "a=b c='d e' f=&1F g=@h_1 i=-12 object_2=beginning 0"},
            {"a=12.5", "a=12 -1"},
            {"a=$1 b=$2 c=$3 d=$0 f($1,$2)", "a='one' b='' c='' d='' f(one,) 0"},
            {"f() g(1) h(1,) i(&2,@j,k)", "f() g(1) h(1) i(2,@j,k) 0"},
            {"cmd wait(5) cmd name(\"x y\") cmd none()", "wait!5 name!x y none! 0"},
            {"a=[] b=[1 ,\"2\",&3,] c=[[1,2][3],4,[[5]]]",
             "a[ ] b[ 0:1 1:'2' 2:&3 ] c[ [ 0.0:1 0.1:2 ] [ 1.0:3 ] 2:4 [ [ 3.0.0:5 ] ] ] 0"},
            {"a=[[1]2]", "a[ [ 0.0:1 ] 1:2 ] 0"},
            {"a=1#comment\nb=2 #\nc=3 #! one ! # d=4 #! d#5 ! e=6 \n #f=7", "a=1 b=2 c=3 d=4 f=7 0"},
            {"# never closed", "0"},
            {"#! never # closed", "0"},
            {"a=\"\n\tb\"\v\f\r\nc=\"\"", "a='\n\tb' c='' 0"},
        };
        for (const auto& c : CASES) EXPECT_EQ(log.of(c.text, {"one", ""}), c.calls) << c.text;
        EXPECT_EQ(lines(), "Line 1: Syntax error (lex error line 0:4 '.(2e)'\n) expecting 'End of file' \n");
    });
}

TEST_F(QoslReader, SaysWhereAndWhatIsWrong) {
    run([&] {
        const struct {
            const char *text, *calls, *errors;  // line:what was there:what was expected
        } CASES[] = {
            {"begin", "-1", "1:begin:End of file "},
            {"}", "-1", "1:}:End of file "},
            {"\n\na 5", "-1", "3:5:Unknown token "},
            {"a=\n %", "-1", "2:lex error line 1:1 '%(25)'\n:Unknown token halt "},
            {"a=\"1\n2\"\nb=\"open", "a='1\n2' -1", "2:open:Unknown token halt "},
            {"a=$", "-1", "1::script argument halt "},
            {"a=[b]", "a[ 0:b -1", "1:b:Unknown token 1:b:Unknown token halt "},
            {"a=[1 2]", "a[ 0:1 -1", "1:2:Unknown token halt "},
            {"f(,a)", "f(,) -1", "1:,:Unknown token halt 1:a:) "},
            {"f(a b)", "f(a) -1", "1:b:) "},
            {"cmd a 5", "-1", "1:5:( halt "},
            {"cmd wait(a)", "wait! -1", "1:a:) "},
            {"obj A(1){ obj B 2){ } }", "A(1){ } -1", "1:2:( halt 1:2:) 1:2:{ halt 1:2:} 1:2:} "},
            {"obj A(x){ }", "A(){ } -1", "1:x:) 1:x:{ halt 1:x:} "},
            {"obj A(1){ b=1", "A(1){ b=1 } -1", "1::} "},
        };
        for (const auto& c : CASES) {
            clear_console();
            EXPECT_EQ(log.of(c.text), c.calls) << c.text;
            std::string errors = tools::replaced(lines(), "Parser halting.\n", "halt ");
            errors = tools::replaced(errors, "Line (\\d+): Syntax error \\(([^]*?)\\) expecting '(.*?)' \n",
                                     "$1:$2:$3 ");
            EXPECT_EQ(errors, c.errors) << c.text;
        }
    });
}

TEST_F(QoslReader, GoesOnBehindTheSeventhObjectAndEndsAtThe32nd) {
    run([&] {
        const std::string six = "A(1){ A(1){ A(1){ A(1){ A(1){ A(1){ ";
        clear_console();
        EXPECT_EQ(log.of(repeated(7, "obj A(1){") + "a=1" + repeated(7, "}") + "b=2"),
                  six + "A(1){ a=1 " + repeated(6, "} ") + "b=2 0");
        EXPECT_EQ(lines(), "contextPush: Semantic error. Too many embedded contexts (6)\n");
        EXPECT_EQ(log.of(repeated(31, "obj A(1){") + repeated(31, "}")),
                  six + repeated(25, "A(1){ ") + repeated(6, "} ") + "0");
        clear_console();
        EXPECT_EQ(log.of(repeated(100000, "obj A(1){")),
                  six + repeated(25, "A(1){ ") + repeated(6, "} ") + "-1");
        EXPECT_TRUE(printed("Line 1: Syntax error (obj) expecting '}'"));
    });
}

TEST_F(QoslReader, NeedsLittleStackForTheDeepestText) {
    struct : CallLog {
        const char* lowest = nullptr;
        void x_startArray() override { lowest = (const char*)__builtin_frame_address(0); }
    } deep;
    run([&] {
        const char* const here = (const char*)__builtin_frame_address(0);
        deep.of(repeated(31, "obj A(1){") + "a=" + repeated(8, "["));
        ASSERT_TRUE(deep.lowest);
        EXPECT_LT(here - deep.lowest, 0x10000);
    });
}

TEST_F(QoslReader, TakesEightNestedArraysAnd31Arguments) {
    run([&] {
        EXPECT_EQ(log.of("a=" + repeated(8, "[") + "1" + repeated(8, "]")),
                  "a" + repeated(8, "[ ") + "0.0.0.0.0.0.0.0:1 " + repeated(8, "] ") + "0");
        clear_console();
        EXPECT_EQ(log.of("a=" + repeated(100000, "[")), "a" + repeated(8, "[ ") + "-1");
        EXPECT_EQ(lines(), "Line 1: Syntax error ([) expecting ']' \n" + repeated(8, "Parser halting.\n"));

        EXPECT_EQ(log.of("f(" + repeated(30, "a,") + "b)"), "f(" + repeated(30, "a,") + "b) 0");
        clear_console();
        EXPECT_EQ(log.of("f(" + repeated(31, "a,") + "b)"), "f(" + repeated(30, "a,") + "a) -1");
        EXPECT_EQ(lines(), "Line 1: Syntax error (b) expecting ')' \n");
    });
}

// A handler that leaves the names of commands pending still gets the right tokens.
TEST_F(QoslReader, ForgetsTheOldestOfTooManyPendingTokens) {
    struct : CallLog {
        void x_command(const char*) override {}
    } lazy;
    run([&] {
        EXPECT_EQ(lazy.of(repeated(100, "cmd a(1)") + "b=2 f(" + repeated(30, "c,") + "c)"),
                  "b=2 f(" + repeated(30, "c,") + "c) 0");
        EXPECT_EQ(lazy.popToken(), nullptr);
    });
}

// The input holds 2550 characters at a time.
TEST_F(QoslReader, TokensAndCommentsMayLieAnywhereInALongText) {
    const std::string most(255, 'a');
    const std::string text = "a=\"" + most + "\"b=&" + most + " " + most + "=@" + most.substr(1);
    const std::string calls = "a='" + most + "' b=&" + most + " " + most + "=@" + most.substr(1) + " 0";
    run([&] {
        for (u32 length = 1500; length < 2600; length += 3) {
            const std::string gap(length, ' ');
            for (const std::string& before : {gap, "#" + gap + "\n", "#!" + gap + "\n#!" + gap + "\n#"}) {
                ASSERT_EQ(log.of(before + text), calls) << before[1] << length;
            }
        }
    });
}

TEST_F(QoslReader, TakesATextInMemoryApart) {
    const char text[] = "size = [-1,#! two\n!#\n&2f] %";
    run([&] {
        qosl_string state;
        token_t token;
        std::string tokens;
        int left;
        while ((left = qosl_lex_string(state, text, &token)) > 0) {
            EXPECT_EQ(left, int(strlen(state.cursor)));
            tokens += token.text + std::string(" ");
        }
        EXPECT_EQ(tokens, "size = [ -1 , 2f ] ");
        for (int again = 0; again < 2; ++again) {
            EXPECT_EQ(qosl_lex_string(state, text, &token), -1);
            EXPECT_STREQ(token.text, "lex error line 2:5 '%(25)'\n");
        }
        EXPECT_EQ(qosl_lex_string(state, "other", &token), -1);

        qosl_string end;
        EXPECT_EQ(qosl_lex_string(end, "a ", &token), 1);
        EXPECT_EQ(qosl_lex_string(end, end.source, &token), 0);
        EXPECT_EQ(token.id, QOSL_END_OF_FILE);
    });
}

TEST_F(QoslReader, RefusesTextsOfMoreThan255Characters) {
    const std::string most(255, '7');
    run([&] {
        for (const std::string before : {"", "-", "&", "@", "a", "\""}) {
            const std::string after = before == "\"" ? before : "";
            const bool marked = before == "&" || before == "\"";
            const std::string fits = before + most.substr(before.size() && !marked) + after;
            EXPECT_EQ(log.of("b=" + fits).back(), '0') << fits;
            clear_console();
            EXPECT_EQ(log.of("b=" + before + "7" + fits.substr(before.size())), "-1") << fits;
            EXPECT_TRUE(
                printed("Line 1: Syntax error (" + fits.substr(marked, 255) + ") expecting 'Unknown token'"))
                << console();
        }
    });
}

TEST_F(QoslReader, HandlersKnowTheirPlaceAndTheirNames) {
    static const token_t NAMES[] = {{7, "one"}, {8, "neo"}, {9, "two"}};
    struct : CallLog {
        std::string seen;
        void x_startDef() override { setContextValue(depth * 10); }
        void x_assign(const token_t* name, const token_t*, const token_t* value) override {
            const token_t* const known = findSymbol(name->text);
            const auto has_type = [](const qosl_context_t* c) -> bool { return !strcmp(c->type, "A"); };
            const qosl_context_t* const a = findContext(has_type);
            seen += std::to_string(known ? known->id : 0) + "=" + std::to_string(tokenValue(value)) + " in " +
                    (a ? a->path + std::to_string(a->value) : "none") + "\n";
        }
    } handler;
    expect_panic("abort", [&] {
        const token_t* slots[3] = {};
        EXPECT_EQ(handler.addToken(&NAMES[0]), -2);
        handler.setSymbolTable(slots, 3);
        for (const token_t& name : NAMES) EXPECT_EQ(handler.addToken(&name), 0);
        handler.of("neo=12 obj A(1){ obj A(2){ obj B(3){ two=&ff one=\"&1F\" three=\"10\" } } }");
        EXPECT_EQ(handler.seen, "8=12 in none\n9=255 in 220\n7=31 in 220\n0=10 in 220\n");
        EXPECT_EQ(Semantics::findName("two", NAMES, 3), 9);
        EXPECT_EQ(Semantics::findName("three", NAMES, 3), -1);
        handler.addToken(NAMES);
    });
    EXPECT_TRUE(printed("hashidx != -1"));
}

// Gives a text away in small pieces.
struct SlowInput : QoslLineInput {
    std::string_view left;

    int fill(char* to, u32 size) override {
        const u32 count = u32(left.copy(to, min(size, 1 + u32(left.size()) % 50)));
        left.remove_prefix(count);
        return count ? int(count) : -1;
    }
};

TEST_F(QoslReader, SurvivesRandomTexts) {
    const std::vector<std::string> samples = {
        "object Display(\"main\") { #! a\n # !# width = -1920 mode = [1, [\"2\", &3], 4] setup(@a, \"b\", "
        "$1,) }",
        "data Font(7) {\n  family=\"Sans\" # its name\n  size=$1\n  obj A(\"\") { f() }\n}\ncmd wait(5)\n"};
    run([&] {
        u32 accepted = 0;
        const char* const argument = "argument";
        read_random_texts(samples, [&](const char* text, u32 length) {
            SlowInput slow;
            slow.left = {text, length};
            const int result = QoslParser(&slow, &log).parse(1, &argument);
            if (result == 0) {
                ++accepted;
                ASSERT_EQ(log.depth, 0u) << slow.left;
            }
            const std::string calls = log.calls;
            ASSERT_EQ(log.of({text, length}, {argument}), calls) << std::string(text, length);
            clear_console();
        });
        EXPECT_GT(accepted, 100u);
    });
}

}  // namespace
}  // namespace mv
