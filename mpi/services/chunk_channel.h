// A channel whose messages may be longer than it is. They travel in chunks: a type, flags, the number of
// bytes (16 bits), the bytes. Whoever has sent flags other than 0 waits for an acknowledgement.
#pragma once
#include "mpi/channel_client.h"

namespace mv {

class ChunkChannel {
  public:
    static constexpr u32 SIZE = 65'535, HEADER = 4;
    static constexpr u32 PATIENCE_MS = 10'000;  // in the middle of an exchange; then it is dropped

    bool open(u32 number) { return mpi_channel_client_open(&_client, number, SIZE, _received) == 0; }

    // These two return the length of what received() holds; the second -1 when nothing came.
    int wait() { return mpi_channel_client_wait(&_client); }
    int waitInExchange() { return mpi_channel_client_wait_for(&_client, PATIENCE_MS); }
    const u8* received() const { return _received; }

    void sendPlain(const void* data, u32 length) { mpi_channel_client_send(&_client, length, data); }
    // All chunks have `flags`, and all but the last `more` as well. False: the peer has stopped answering.
    bool send(u8 type, u8 flags, u8 more, const void* data, u32 length);

  private:
    Mpi_channel_client _client;
    u8 _received[SIZE], _chunk[SIZE];
};

}  // namespace mv
