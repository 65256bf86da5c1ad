#include "board/host/terminal.h"

#include <poll.h>
#include <termios.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <cstdlib>

#include "board/card.h"
#include "board/chips/duart.h"
#include "board/host/code_place.h"
#include "board/host/pace.h"

namespace board {

constexpr char LEAVE_KEY = 0x1D;  // Ctrl-]

static termios found;
static bool raw = false;

static void restore() {
    if (raw) tcsetattr(STDIN_FILENO, TCSANOW, &found);
    raw = false;
}

static void restore_and_die(int signal) {
    restore();
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

static void make_raw() {
    if (tcgetattr(STDIN_FILENO, &found) != 0) return;  // keys from a file or a pipe
    for (int signal : {SIGHUP, SIGINT, SIGQUIT, SIGPIPE, SIGTERM, SIGABRT})
        std::signal(signal, restore_and_die);
    std::atexit(restore);
    termios keys = found;
    keys.c_iflag &= ~tcflag_t(ICRNL | IXON);
    keys.c_lflag &= ~tcflag_t(ICANON | ECHO | ISIG | IEXTEN);
    // What somebody typed during the build would stop the loader.
    raw = tcsetattr(STDIN_FILENO, TCSAFLUSH, &keys) == 0;
}

// The firmware ends a line with a carriage return and sends the line feed before its next character. People
// see the end of the line at once.
static void show(char c, const std::string& stop_at) {
    static char last = 0;
    const bool seen = last == '\r' && (c == '\r' || c == '\n');
    last = c;
    if (seen) return;
    static std::string line;
    if (c == '\r') {
        std::fputs(code_place(line).c_str(), stdout);
        line.clear();
        c = '\n';
    } else {
        line += c;
    }
    std::putchar(c);

    static std::string recent;
    recent += c;
    if (recent.size() > stop_at.size()) recent.erase(0, 1);
    if (!stop_at.empty() && recent == stop_at) card_end(End::FINISHED);
}

// A line in a file or a pipe ends with a line feed, perhaps behind a return: both are one return key.
static bool is_key(char& c) {
    static char before = 0;
    const bool ended_already = c == '\n' && before == '\r';
    before = c;
    if (c == '\n') c = '\r';
    return !ended_already;
}

static void take_keys(unsigned uart) {
    static int keyboard = STDIN_FILENO;  // -1 when it has ended
    pollfd ready{keyboard, POLLIN, 0};
    if (poll(&ready, 1, 0) <= 0) return;
    char keys[256];
    const ssize_t count = read(keyboard, keys, sizeof keys);
    if (count <= 0) keyboard = -1;
    for (ssize_t i = 0; i < count; ++i) {
        if (!raw && !is_key(keys[i])) continue;
        if (raw && keys[i] == LEAVE_KEY) {
            std::putchar('\n');
            card_end(End::FINISHED);
        }
        if (raw && cc_t(keys[i]) == found.c_cc[VERASE]) keys[i] = '\b';
        duart_type(uart, {&keys[i], 1});
    }
}

void terminal_open(bool paced, const std::string& stop_at, unsigned uart, bool keys) {
    std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);
    make_raw();
    duart_output(uart, [stop_at](char c) { show(c, stop_at); });
    static Event* look;
    look = new Event([uart, keys] {
        std::fflush(stdout);
        if (keys) take_keys(uart);
        look->in(10 * TICKS_PER_MS);
    });
    look->in(0);
    if (paced) pace_keep();
}

void terminal_close() {
    std::fflush(stdout);
    restore();
}

}  // namespace board
