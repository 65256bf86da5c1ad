// Four ticker texts that arrive over TCP. A message is a command, the ticker (1 to 4, 0 for all), two unused
// bytes, red, green, blue and alpha, then UTF-8 up to a zero. The runtime neither starts it nor reads them.
#pragma once
#include "libvisout/src/oxu/colour.h"
#include "net/services/single_tcp_server.h"
#include "zyk/kthread.h"

namespace mv {

class TickerServer final : public SingleTcpHandler {
  public:
    static constexpr u32 TICKERS = 4, MAX_LENGTH = 1024;
    struct Ticker {
        bool updated;
        Colour colour;
        u32 length;
        u32 text[MAX_LENGTH];
    };
    using Tickers = Ticker[TICKERS];

    void start(int priority, u16 port);
    void reset();
    void onData(const u8* data, u32 length) override;

    void setText(u32 ticker, const char* text, Colour colour);  // each byte is a character
    void setChars(u32 ticker, u32 count, const u32* characters, Colour colour);
    void take(Tickers& out);  // and they count as read
    void takeSnapshot() { take(_snapshot); }
    const Tickers& snapshot() const { return _snapshot; }

  private:
    void parse(u8 byte);
    void endMessage();

    u8 _header[8] = {};
    u32 _headerBytes = 0, _count = 0;
    u32 _received[MAX_LENGTH] = {};

    ready_mutex _mutex;
    Tickers _tickers = {}, _snapshot = {};
    SingleTcpServer _server;
    kthread_t _thread = {};
};

}  // namespace mv
