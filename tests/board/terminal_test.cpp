#include "board/terminal.h"

#include <pty.h>
#include <sys/wait.h>
#include <utmp.h>

#include "tests/support/card_test.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

class Terminal : public CardTest {
  protected:
    // A card in a process of its own that says "ready" on the terminal `line` and then rests.
    pid_t start_card(int line) {
        const pid_t process = fork();
        if (process) return process;
        login_tty(line);
        const board::End end = end_of([] {
            putchar(' ');  // after the line feed of the kernel's last line
            board::terminal_open(true, "");
            puts("ready");
            sleep_s(1000);
        });
        board::terminal_close();
        _exit(end == board::End::FINISHED ? 0 : 1);
    }
    static std::string read_line(int terminal) {
        std::string text;
        for (char c = 0; c != '\n' && read(terminal, &c, 1) == 1;) text += c;
        return text;
    }
};

TEST_F(Terminal, ShowsWholeLinesAndIsLeftAsItWasFound) {
    constexpr int LEAVE_KEY = 0;
    for (const int signal : {LEAVE_KEY, SIGPIPE, SIGTERM}) {
        int person, line, status;
        ASSERT_EQ(openpty(&person, &line, nullptr, nullptr, nullptr), 0);
        termios before{}, during{}, after{};
        tcgetattr(person, &before);

        const pid_t process = start_card(dup(line));
        EXPECT_EQ(read_line(person), "ready\r\n");  // the card itself holds the line feed back
        tcgetattr(person, &during);
        EXPECT_FALSE(during.c_lflag & (ICANON | ECHO));

        if (signal == LEAVE_KEY)
            ASSERT_EQ(write(person, "\x1D", 1), 1);
        else
            kill(process, signal);
        waitpid(process, &status, 0);
        EXPECT_EQ(status, signal);  // 0: has ended well
        tcgetattr(person, &after);
        EXPECT_EQ(after.c_lflag, before.c_lflag) << signal;
        EXPECT_EQ(after.c_iflag, before.c_iflag) << signal;
    }
}

}  // namespace mv
