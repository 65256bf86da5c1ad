#include "layout/ticker_server.h"

#include "tests/support/card_test.h"

namespace mv {

using namespace std::string_literals;

static TickerServer server;

static std::u32string text_of(u32 ticker) {
    const TickerServer::Ticker& t = server.snapshot()[ticker - 1];
    return {t.text, t.text + t.length};
}

TEST_F(CardTest, TickerMessagesMayBeCutAnywhere) {
    run([] {
        const auto header = [](char ticker, char alpha) { return "?"s + ticker + "??\1\2\3" + alpha; };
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

        server.setText(3, "\xE9", {});
        server.takeSnapshot();
        EXPECT_TRUE(text_of(3) == U"é");
        EXPECT_TRUE(server.snapshot()[2].updated && !server.snapshot()[0].updated);
    });
}

}  // namespace mv
