// What the service of the menu channel (mpi/services/menu_shm.h) calls for each message.
#pragma once

namespace mv {

struct Mpi_channel;
struct Mpi_channel_client;

struct menu_shm_request_state {
    Mpi_channel* channel = nullptr;  // of the request that is being served
};

// The client's buffer has zeros behind the message, and becomes the reply.
void menu_shm_request(menu_shm_request_state* state, Mpi_channel_client* client);

}  // namespace mv
