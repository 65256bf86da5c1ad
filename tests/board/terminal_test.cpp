/*
 * Runs small firmwares on a pseudo-terminal that stands in for standard input and output, and
 * checks what the person at its other end sees and how the terminal's settings are left. The
 * firmware polls the UART's line status for keys and writes its text there byte by byte. A test
 * calls end_of() first; seen() and left_as_found() then judge what that run left behind.
 */
#include "board/terminal.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <termios.h>
#include <unistd.h>

#include "board/card.h"
#include "board/door.h"

namespace board {

constexpr uint32_t UART = 0xE0004500, LINE_STATUS = UART + 5;

static void print(std::string_view text) {
    for (char c : text) door::io_write8(UART, uint8_t(c));
}
static char next_key() {
    while (!(door::io_read8(LINE_STATUS) & 1)) door::cpu_relax();
    return char(door::io_read8(UART));
}

// The card's program on a terminal of its own, with a person at the other end.
class TerminalTest : public testing::Test {
  protected:
    // How the card ends when the person types these keys and the firmware does that.
    End end_of(const std::string& keys, void (*firmware)(void*), const std::string& stop_at = "") {
        int terminal;
        EXPECT_EQ(openpty(&_person, &terminal, nullptr, nullptr, nullptr), 0);
        const int input = dup(0), output = dup(1);
        dup2(terminal, 0);
        dup2(terminal, 1);
        tcgetattr(0, &_before);
        terminal_open(false, stop_at);
        // Written after terminal_open(): a terminal treats keys as they arrive, and a new one's
        // default settings would take \x03 as an interrupt and turn \r into \n.
        EXPECT_EQ(write(_person, keys.data(), keys.size()), ssize_t(keys.size()));
        const End end = card_run({}, firmware, nullptr);
        terminal_close();
        tcgetattr(0, &_after);
        dup2(input, 0);
        dup2(output, 1);
        // With 0 and 1 restored this is the last descriptor of the card's side, so the read in
        // seen() fails once the text is drained instead of waiting for more.
        close(terminal);
        return end;
    }
    std::string seen() {
        std::string text;
        for (char c; read(_person, &c, 1) == 1;) text += c;
        return text;
    }
    bool left_as_found() const {
        return _before.c_lflag == _after.c_lflag && _before.c_iflag == _after.c_iflag;
    }

  private:
    int _person = -1;
    termios _before{}, _after{};
};

TEST_F(TerminalTest, KeysArriveAsTypedAndLinesAreShownWhole) {
    static std::string keys;
    const auto firmware = [](void*) {
        print("one\r");
        while (keys.empty() || keys.back() != 'q') keys += next_key();
        print("\ntwo\r\n\r\r\n3");
    };
    EXPECT_EQ(end_of("\r\x03q", firmware), End::FINISHED);
    EXPECT_EQ(keys, "\r\x03q");
    EXPECT_EQ(seen(), "one\r\ntwo\r\n\r\n3");
}

TEST_F(TerminalTest, CtrlBracketLeavesAndTheTerminalIsAsBefore) {
    const auto firmware = [](void*) {
        // The firmware doesn't return, so the run can end only through the key \x1D, which is
        // Ctrl-].
        for (;;) next_key();
    };
    EXPECT_EQ(end_of("abc\x1D", firmware), End::FINISHED);
    EXPECT_TRUE(left_as_found());
}

TEST_F(TerminalTest, TheCardEndsAtTheWantedText) {
    const auto firmware = [](void*) {
        // The wanted text begins at the fifth character, after "nono" has begun a match and broken
        // it off.
        print("nonononsense: not reached");
        card_end(End::LEFT);
    };
    EXPECT_EQ(end_of("", firmware, "nonsense"), End::FINISHED);
    EXPECT_EQ(seen(), "nonononsense");
}

}  // namespace board
