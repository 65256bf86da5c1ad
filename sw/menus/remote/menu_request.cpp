#include "sw/menus/remote/menu_request.h"

#include <array>
#include <bit>
#include <cstring>

#include "libmv/protocols/umd_store.h"
#include "mpi/channel_client.h"
#include "mpi/services/menu_shm.h"
#include "zyk/kprintf.h"

namespace mv {

using R = MenuRequest;

// ---- Replies

void menu_reply_result(menu_shm_request_state* state, const MenuRequest& request, u32 length) {
    std::memset(request.result() + length, 0, R::REPLY_BYTES - R::ARGUMENTS - length);
    menu_shm_send_data(request.bytes, R::REPLY_BYTES, state->channel);
}

static void reply_text(menu_shm_request_state* state, const char* text) {
    menu_shm_send_data(text, u32(std::strlen(text)) + 1, state->channel);
}
void menu_reply_invalid(menu_shm_request_state* state) { reply_text(state, "Invalid request"); }
void menu_reply_network_setup(menu_shm_request_state* state) { reply_text(state, "network setup"); }

bool menu_reply_check_get(menu_shm_request_state* state, const MenuRequest& request) {
    const bool is_get = request.word(R::CODE) == 1;
    if (!is_get) menu_reply_invalid(state);
    return is_get;
}

// ---- Commands

static void send_umd_record(menu_shm_request_state* state, const MenuRequest& request) {
    if (!request.has(R::ARGUMENTS)) return menu_reply_invalid(state);
    const u32 id = request.word(R::ARGUMENTS);
    kprintf("protocol_id = %d\n", id);
    UmdRecord record;
    if (umd_record_get(id, &record, true) != 0) return (void)puts("Invalid protocol id!");
    const auto words = std::bit_cast<std::array<u32, sizeof record / 4>>(record);
    for (u32 i = 0; i < words.size(); ++i) store_be32(request.result() + 4 * i, words[i]);
    menu_reply_result(state, request, sizeof record);
}

// A command or a code 1 that is cut short lacks its last byte, and so is none of those that are known.
void menu_shm_request(menu_shm_request_state* state, Mpi_channel_client* client) {
    enum : u32 { NETWORK_SETUP = 1, NOTHING, UMD_RECORD, SET };
    state->channel = client->channel;
    const MenuRequest request = {client->buffer, u32(client->received)};
    switch (request.word(R::COMMAND)) {
        case NETWORK_SETUP:
            return menu_reply_network_setup(state);
        case NOTHING:
            return (void)menu_reply_check_get(state, request);
        case UMD_RECORD:
            if (menu_reply_check_get(state, request)) send_umd_record(state, request);
            return;
        case SET:
            return menu_shm_set_command(state, request);
        default:
            return menu_reply_invalid(state);
    }
}

}  // namespace mv
