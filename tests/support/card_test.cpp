#include "tests/support/card_test.h"

#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdio>

#include "board/chips/duart.h"
#include "board/door.h"
#include "board/host/code_place.h"
#include "zyk/timebase.h"

namespace mv {

static std::string& printed_text() {
    static auto* text = new std::string;
    return *text;
}

CardTest::CardTest() {
    // A loop that lets no card time pass never reaches the card's own limit.
    std::signal(SIGALRM, [](int) {
        std::fprintf(stderr, "\nThe test hangs. The card's console:\n%s\n", lines().c_str());
        _exit(1);
    });
    alarm(HANGS_AFTER_S);
    board::duart_output(0, [](char c) { printed_text() += c; });
}

const std::string& CardTest::console() { return printed_text(); }
std::string CardTest::lines() {
    std::string text;
    for (const char c : console())
        if (c != '\n') text += c == '\r' ? '\n' : c;
    return text;
}
size_t CardTest::times_printed(const std::string& text) {
    size_t count = 0;
    for (size_t at = 0; (at = console().find(text, at)) != std::string::npos; ++at) ++count;
    return count;
}

std::string CardTest::hex(uint32_t value) {
    char text[9];
    std::snprintf(text, sizeof text, "%08x", value);
    return text;
}
void CardTest::clear_console() { printed_text().clear(); }
void CardTest::type(const std::string& keys) { board::duart_type(0, keys); }

void CardTest::spin_us(uint64_t us) {
    for (const u64 end = tb_now_us() + us; tb_now_us() < end;) cpu_relax();
}

board::End CardTest::end_of_boot(Body body) { return run_on_boot_stack(card, std::move(body)); }
board::End CardTest::end_of(Body body) { return run_on_kernel(card, std::move(body)); }

void CardTest::run(Body body) {
    const board::End end = end_of(std::move(body));
    EXPECT_EQ(end, board::End::FINISHED) << "The card ended before the test's body did. Its console:\n"
                                         << board::with_code_places(lines());
}

void CardTest::expect_panic(const std::string& message, Body body) {
    EXPECT_EQ(end_of(std::move(body)), board::End::RESET) << lines();
    const std::string text = lines();
    const size_t report = std::min(text.find("panic["), text.find("panic: "));
    ASSERT_NE(report, std::string::npos) << "No panic. The console:\n" << text;
    const std::string line = text.substr(report, text.find('\n', report) - report);
    EXPECT_NE(line.find(message), std::string::npos) << board::with_code_places(text.substr(report));
}

}  // namespace mv
