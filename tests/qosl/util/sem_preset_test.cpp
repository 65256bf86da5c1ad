/*
 * Runs short scripts through QoslParser into a SemPreset handler and checks both of its results:
 * the text that it writes again, and the order and content of its hooks. read() joins the parts:
 * it gives the shared handler a writer and an empty log, parses the script and returns the written
 * text, after which handler.calls holds the hooks of that one script. The next read() wipes that
 * log, so a test must compare it first. Further tests look at the console messages and at the time
 * a script takes.
 */
#include "qosl/util/sem_preset.h"

#include "tests/qosl/call_log.h"
#include "tests/support/card_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// Writes down the hooks with the message that each finds.
struct PresetLog : SemPreset {
    std::string calls;

    void add(const char* hook) {
        const preset_message& m = message;
        calls += hook;
        // The casts give the elements one type, which the braced list needs.
        for (u32 v : {u32(m.type), u32(m.subCode), u32(m.subValue), m.flag}) calls += " " + std::to_string(v);
        calls += "\n";
    }
    void x_startWindow() override { calls += "window " + std::to_string(windowState) + "\n"; }
    void x_stream() override { calls += "stream\n"; }
    void x_audioStream() override { calls += "audio stream\n"; }
    void x_destFollow() override { calls += "follow\n"; }
    void x_message() override {
        add("message");
        if (message.type == 56 || message.type == 67) {
            calls += "list:";
            for (u32 i = 0; i < message.count; ++i) calls += " " + std::to_string(message.list[i]);
            calls += "\n";
        }
    }
    void x_backgroundData(u16, u32, u32) override { add("background"); }
    void x_severityData() override { add("severity"); }

    void x_assign(const token_t* name, const token_t* op, const token_t* value) override {
        // The base class handles the property first. The masks are filled after that, and the
        // lists logged later are made from them.
        SemPreset::x_assign(name, op, value);
        const u32 number = tokenValue(value);
        if (!strcmp(name->text, "trigvgpi")) {
            // Sets every ninth bit, so that the inputs spread over several words of the mask:
            // input 4 is bit 36, which is bit 4 of word 1. A count of 33 reaches bit 288, in word
            // 9.
            for (u32 bit = 0; bit < number; ++bit)
                message.trigger.vgpiMask[bit * 9 / 32] |= 1u << bit * 9 % 32;
        }
        if (!strcmp(name->text, "trigtally")) message.trigger.tallyMask = number;
    }
};

struct SemPresetTest : CardTest {
    // Shared by the tests and kept between them, so read() must initialise it again before each
    // script.
    static inline PresetLog handler;

    // Returns the script as the handler wrote it.
    static std::string read(const std::string& script) {
        return written([&](QoslWriter& writer) {
            handler.init(&writer);
            handler.calls.clear();
            TextStream text(script);
            QoslStreamInput input;
            input.attachInput(&text);
            EXPECT_EQ(QoslParser(&input, &handler).parse(), 0);
        });
    }
};

TEST_F(SemPresetTest, WritesTheScriptAgainAndHasAMessageForEachObject) {
    const struct {
        const char *script, *written, *calls;  // message: type, code and number of the part, flag
    } CASES[] = {
        {"object Root(1) { object Background(0) { data Color(1) { rgba = &ff00ff80 } } obj Severity(3) {} }",
         "obj Root() {\nobj Background(0) {\ndata Color(1) {\nrgba=&ff00ff80\n}\n}\nobj Severity(3) "
         "{\n}\n}\n",
         "background 17 2 0 0\nmessage 8 2 0 1\nseverity 8 1 3 1\nmessage 8 1 3 1\n"},
        {"obj Monitor(7) { text=Studio position=\"5\" obj Video(1) {} obj LevelBar(2) {} data "
         "Stream(\"left\") {} }",
         "obj Monitor(\"7\") {\ntext=\"Studio\"\nposition=5\nobj Video(1) {\n}\nobj LevelBar(2) {\n}\n"
         "data Stream(\"left\") {\n}\n}\n",
         "message 8 255 1 1\nmessage 65520 255 1 0\nmessage 8 1 2 1\nstream\nmessage 8 0 0 1\n"},
        {"obj AudioObj(1) { data Stream(1) {} data DestFollow(1) {} data Font(4) {} }",
         "obj AudioObj(\"1\") {\ndata Stream(1) {\n}\ndata DestFollow(1) {\n}\ndata Font(4) {\n}\n}\n",
         "stream\naudio stream\nfollow\nmessage 16 0 0 0\nmessage 8 0 0 1\n"},
        {"obj Clock(2) { obj AClock(1) {} obj Video(1) {} }",
         "obj Clock(\"2\") {\nobj AClock(1) {\n}\nobj Video(1) {\n}\n}\n",
         "window 2\nmessage 8 1 1 1\nmessage 8 65535 1 1\nmessage 8 0 0 1\n"},
    };
    run([&] {
        for (const auto& c : CASES) {
            EXPECT_EQ(read(c.script), c.written);
            EXPECT_EQ(handler.calls, c.calls) << c.script;
            // The written form is stable: reading it gives the same text again. This has to come
            // last, because read() replaces the log compared above.
            EXPECT_EQ(read(c.written), c.written);
        }
    });
}

TEST_F(SemPresetTest, ListsTheInputsOfEachTrigger) {
    run([] {
        clear_console();
        // The 33 inputs are one more than a list takes: it ends with the 32nd, 279, and the error
        // appears once. &85 is hexadecimal, binary 10000101, hence tally inputs 0, 2 and 7. The
        // second trigger lists just its own two inputs and has no tally message, so nothing of the
        // first one's masks may remain.
        read("data Trigger(1) { trigvgpi=\"33\" trigtally=\"&85\" } data Trigger(2) { trigvgpi=\"2\" }");
        EXPECT_EQ(handler.calls,
                  "message 56 0 0 0\nlist: 0 9 18 27 36 45 54 63 72 81 90 99 108 117 126 135 144 153 162 171 "
                  "180 189 "
                  "198 207 216 225 234 243 252 261 270 279\nmessage 67 0 0 0\nlist: 0 2 7\nmessage 24 0 0 0\n"
                  "message 56 0 0 0\nlist: 0 9\nmessage 24 0 0 0\n");
        EXPECT_EQ(lines(), "Error: numOfVGPIs exceeds limit\n");
    });
}

TEST_F(SemPresetTest, ReportsWhatItDoesNotKnow) {
    run([] {
        clear_console();
        // An unknown object loses its own header and brace, but the known object inside it is
        // still written. The unknown property is dropped.
        EXPECT_EQ(read("obj Nothing(1) { data Color(1) { shade=1 } } obj Fault(1) {}"),
                  "data Color(1) {\n}\nobj Fault(1) {\n}\n");
        EXPECT_EQ(lines(),
                  "Entering Illegal Context\nNo token in SemPreset::x_assign\nRe-entering Illegal Context\n"
                  "Ending Illegal Context\nSemPreset::newSubcomponent: unknown window type(-1)\n");
    });
}

TEST_F(SemPresetTest, WritesNoHeaderForAnObjectTooMany) {
    run([] {
        std::string script, written;
        for (int i = 0; i < 7; ++i) script += "data Font(1) {\n";
        // The seven headers have equal length, so this cuts off the last one. The seventh object
        // gets neither header nor closing brace, and its property lands inside the sixth.
        written = script.substr(0, script.size() / 7 * 6) + "slant=1\n}\n}\n}\n}\n}\n}\n";
        EXPECT_EQ(read(script + "slant=1 }}}}}}}"), written);
    });
}

TEST_F(SemPresetTest, WaitsWhenItIsTold) {
    run([] {
        const u64 start = uptime_ms();
        read("cmd wait(250) cmd sleep(1000)");
        EXPECT_GE(uptime_ms(), start + 250);
        // The bound leaves no room for the second command: sleep(1000) must not delay the script.
        EXPECT_LT(uptime_ms(), start + 300);
    });
}

}  // namespace
}  // namespace mv
