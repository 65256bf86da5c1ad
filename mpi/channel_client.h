// What a service needs to talk to the other core: messages queue up until the service's one thread takes
// them, one at a time, into its buffer. What arrives while the queue is full is dropped, with a line on the
// console.
#pragma once
#include "mpi/channel.h"
#include "zyk/procure.h"

namespace mv {

struct Mpi_channel_client {
    static constexpr u32 QUEUE_LENGTH = 4;

    procure_object wait;
    Mpi_channel* channel;
    s32 received;     // bytes in the buffer
    u32 buffer_size;  // also the longest message
    u8* buffer;

    u8* queue;  // QUEUE_LENGTH messages of buffer_size each
    s32 lengths[QUEUE_LENGTH];
    u32 arrived, taken;  // messages, since the client was opened
};

int mpi_channel_client_open(Mpi_channel_client* client, u32 number, u32 size, void* buffer);  // 0 or -1
int mpi_channel_client_wait(Mpi_channel_client* client);              // returns the message's length
int mpi_channel_client_wait_for(Mpi_channel_client* client, u32 ms);  // -1 when none comes
int mpi_channel_client_send(Mpi_channel_client* client, u32 length, const void* data);

}  // namespace mv
