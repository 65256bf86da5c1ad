#include "layout/ticker_server.h"

#include <algorithm>

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

void TickerServer::start(int priority, u16 port) {
    reset();
    _server.init(port, this);
    const auto serve = [](void* server) -> u32 {
        if (static_cast<SingleTcpServer*>(server)->run()) puts("Ticker Server Failed");
        return 0;
    };
    kthread_create(&_thread, "tickerThread", priority, serve, &_server);
}

void TickerServer::reset() {
    const mutex_guard guard(&_mutex);
    _headerBytes = _count = 0;
    for (Ticker& ticker : _tickers) ticker = {};
}

// ---- Messages

void TickerServer::onData(const u8* data, u32 length) {
    for (u32 i = 0; i < length; ++i) parse(data[i]);
}

void TickerServer::parse(u8 byte) {
    if (_headerBytes < sizeof _header)
        _header[_headerBytes++] = byte;
    else if (!byte || _count == MAX_LENGTH)
        endMessage();
    else if (byte >> 6 != 2)
        _received[_count++] = byte & (byte < 0x80 ? 0x7F : byte < 0xE0 ? 0x1F : byte < 0xF0 ? 0x0F : 0x07);
    else if (_count)
        _received[_count - 1] = _received[_count - 1] << 6 | (byte & 0x3F);
}

void TickerServer::endMessage() {
    const auto& [command, ticker, unused1, unused2, red, green, blue, alpha] = _header;
    setChars(ticker, _count, _received, Colour(red, green, blue, u8((alpha * 128 + 128) / 255)));
    _headerBytes = _count = 0;
}

// ---- The texts

void TickerServer::setText(u32 ticker, const char* text, Colour colour) {
    u32 characters[MAX_LENGTH], count = 0;
    for (; count < MAX_LENGTH && text[count]; ++count) characters[count] = u8(text[count]);
    setChars(ticker, count, characters, colour);
}

void TickerServer::setChars(u32 ticker, u32 count, const u32* characters, Colour colour) {
    const mutex_guard guard(&_mutex);
    for (u32 n = 1; n <= TICKERS; ++n) {
        if (ticker && ticker != n) continue;
        Ticker& t = _tickers[n - 1];
        t.updated = true;
        t.colour = colour;
        t.length = min(count, MAX_LENGTH);
        std::copy_n(characters, t.length, t.text);
    }
}

void TickerServer::take(Tickers& out) {
    const mutex_guard guard(&_mutex);
    std::copy_n(_tickers, TICKERS, out);
    for (Ticker& ticker : _tickers) ticker.updated = false;
}

}  // namespace mv
