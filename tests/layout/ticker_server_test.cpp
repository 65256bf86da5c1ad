/*
 * Feeds the ticker server its byte stream, first by hand and then over TCP, and compares the texts
 * and colours that come out. Both tests share one server, and what it has received is read from a
 * snapshot that must be taken first. A message is a header, UTF-8 text and a zero byte.
 */
#include "layout/ticker_server.h"

#include "tests/support/net/host_stream.h"
#include "tests/support/net/net_test.h"
#include "tests/support/net/slirp_host.h"
#include "zyk/clock.h"

namespace mv {

using namespace std::string_literals;

static TickerServer server;

// Ticker numbers count from 1, and 0 reaches them all: its text is expected in tickers 1 and 4. An
// alpha of 0xFF arrives as 0x80, which makes the colour word 0x01020380.
static std::string header(char ticker, char alpha) { return "?"s + ticker + "??\1\2\3" + alpha; }

static std::u32string text_of(u32 ticker) {
    const TickerServer::Ticker& t = server.snapshot()[ticker - 1];
    return {t.text, t.text + t.length};
}

TEST_F(CardTest, TickerMessagesMayBeCutAnywhere) {
    run([] {
        // The literal is split after \xA9 because the C, a and f behind it would be read as
        // further hex digits.
        const std::string stream = header(0, '\xFF') +
                                   "\xA9"
                                   "Caf\xC3\xA9 \xE2\x82\xAC"s +
                                   '\0' +  // no lead byte
                                   header(2, 0) + std::string(1025, 'x') + header(5, 0) + "nobody's" + '\0';
        for (const u8 byte : stream) server.onData(&byte, 1);
        server.takeSnapshot();
        EXPECT_TRUE(text_of(1) == U"Café €" && text_of(4) == U"Café €");
        EXPECT_TRUE(text_of(2) == std::u32string(1024, 'x'));
        EXPECT_EQ(server.snapshot()[0].colour.word, 0x01020380u);
        EXPECT_EQ(server.snapshot()[1].colour.word, 0x01020300u);

        // A lone 0xE9 is not valid UTF-8, yet it must come out as U+00E9.
        server.setText(3, "\xE9", {});
        server.takeSnapshot();
        EXPECT_TRUE(text_of(3) == U"é");
        EXPECT_TRUE(server.snapshot()[2].updated && !server.snapshot()[0].updated);
    });
}

TEST_F(NetTest, TickersComeFromOneClientAfterTheOther) {
    constexpr u16 PORT = 9000;
    SlirpHost slirp;
    wire.connect(slirp);
    card.time_limit = 0;
    run_network([&] {
        const auto comes = [](u32 ticker, const std::u32string& text) {
            return eventually([&] {
                server.takeSnapshot();
                return text_of(ticker) == text;
            });
        };
        server.start(22, PORT);
        sleep_ms(1);
        HostStream first, second;
        first.connect(slirp.forward_tcp(PORT));
        // The long text is sent last, so once ticker 3 has it, the message before it has been
        // handled too.
        first.send(header(0, 0) + "All" + '\0' + header(3, 0) + std::string(1024, 'x') + '\0');
        EXPECT_TRUE(comes(3, std::u32string(1024, 'x')));
        EXPECT_TRUE(text_of(1) == U"All");

        second.connect(slirp.forward_tcp(PORT));
        EXPECT_TRUE(first.ends());
        second.send(header(1, '\xFF') + "Caf\xC3\xA9" + '\0');
        EXPECT_TRUE(comes(1, U"Café"));
        EXPECT_EQ(server.snapshot()[0].colour.word, 0x01020380u);

        static TickerServer rival;
        EXPECT_FALSE(printed("Ticker Server Failed"));
        rival.start(22, PORT);
        sleep_ms(10);
        EXPECT_TRUE(printed("Ticker Server Failed"));
    });
}

}  // namespace mv
