/*
 * Runs a card on a pseudo-terminal while the test plays the person at its other end. start_card()
 * forks: the child becomes the card and never returns, and the parent goes on to type keys and
 * read lines. end_of_card() has to follow each start, since it collects the process and closes the
 * last hold on the card's side.
 */
#include "board/host/terminal.h"

#include <pty.h>
#include <sys/wait.h>
#include <utmp.h>

#include "tests/support/card_test.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

class Terminal : public CardTest {
  protected:
    // Starts a card on a new terminal, in a process of its own.
    void start_card(Body body, const std::string& stop_at = "") {
        int line;
        ASSERT_EQ(openpty(&person, &line, nullptr, nullptr, nullptr), 0);
        tcgetattr(person, &before);
        // The terminal echoes this line, and reading the echo keeps it out of what the card says.
        // The keys themselves stay unread, and the card must drop them: the key test gets 13
        // first, not a letter.
        type("too early\n");
        read_line();
        process = fork();
        if (process) {
            _line = line;  // held open, so that its settings outlive the card
            return;
        }
        // Makes the line the child's controlling terminal and its standard input and output.
        login_tty(line);
        const board::End end = end_of([&] {
            putchar(' ');  // after the line feed of the kernel's last line
            board::terminal_open(true, stop_at);
            body();
        });
        board::terminal_close();
        _exit(end == board::End::FINISHED ? 0 : 1);
    }
    int end_of_card() {
        int status;
        waitpid(process, &status, 0);
        close(_line);
        // This is the raw wait status: the exit code lies in its higher bits, and a process killed
        // by a signal gives that signal's number.
        return status;  // 0: has ended well
    }
    std::string read_line() {
        std::string text;
        // One byte at a time, so that nothing after the line is lost. A failed read also ends the
        // line, without a line feed.
        for (char c = 0; c != '\n' && read(person, &c, 1) == 1;) text += c;
        return text;
    }
    void type(const std::string& keys) {
        ASSERT_EQ(write(person, keys.data(), keys.size()), ssize_t(keys.size()));
    }

    int person = -1;
    termios before{};
    pid_t process = 0;

  private:
    int _line = -1;
};

TEST_F(Terminal, IsLeftAsItWasFound) {
    constexpr int LEAVE_KEY = 0;
    for (const int signal : {LEAVE_KEY, SIGPIPE, SIGTERM}) {
        start_card([] {
            puts("ready");
            sleep_s(1000);
        });
        EXPECT_EQ(read_line(), "ready\r\n");  // the card itself holds the line feed back
        termios during{}, after{};
        tcgetattr(person, &during);
        EXPECT_FALSE(during.c_lflag & (ICANON | ECHO));

        if (signal == LEAVE_KEY)
            type("\x1D");
        else
            kill(process, signal);
        // The leave key is 0 here, so one comparison covers both cases: a good end gives 0, and a
        // signal must still kill the process after the terminal is restored.
        EXPECT_EQ(end_of_card(), signal);
        tcgetattr(person, &after);
        EXPECT_EQ(after.c_lflag, before.c_lflag) << signal;
        EXPECT_EQ(after.c_iflag, before.c_iflag) << signal;
    }
}

TEST_F(Terminal, KeysArriveAsTypedAndEachLineEndsOnce) {
    start_card([] {
        // The text has a line end of its own and puts adds another. The first must not get a
        // second return, and the added one gives the empty line read below.
        puts("ready\r\n");
        for (int keys = 0; keys < 3; ++keys) {
            while (!(io_read8(0xE0004505) & 1)) sleep_ms(1);
            kprintf("%d\n", io_read8(0xE0004500));
        }
    });
    EXPECT_EQ(read_line(), "ready\r\n");
    EXPECT_EQ(read_line(), "\r\n");
    // The return must not turn into a line feed (10), nor 3 into an interrupt signal. Only 0x7F is
    // changed, to 8.
    type("\r\x03\x7F");
    EXPECT_EQ(read_line(), "13\r\n");
    EXPECT_EQ(read_line(), "3\r\n");
    EXPECT_EQ(read_line(), "8\r\n") << "the key that erases";
    EXPECT_EQ(end_of_card(), 0);
}

TEST_F(Terminal, TheCardEndsAtTheWantedText) {
    start_card(
        [] {
            // The first two tries at "non" meet an "o" where the wanted text has an "s"; it begins
            // at the fifth character. If it were missed, the next call would end the card with
            // exit code 1.
            kprintf("nonononsense and more");
            board::card_end(board::End::TIME_UP);
        },
        "nonsense");
    // This comes before the reading because the text has no line feed: read_line() stops only once
    // the card's side is closed everywhere.
    EXPECT_EQ(end_of_card(), 0);
    EXPECT_EQ(read_line(), "nonononsense");
}

}  // namespace mv
