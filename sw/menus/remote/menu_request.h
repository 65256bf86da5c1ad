// A request on the menu channel: big-endian words, first the command, then its code, and arguments from byte
// 20 on. The reply is a short text alone, or else the request with a result in place of its arguments.
#pragma once
#include "lib/util/bytes.h"
#include "sw/menus/remote/menu_calls.h"

namespace mv {

struct MenuRequest {
    static constexpr u32 COMMAND = 0, CODE = 4, ARGUMENTS = 20;
    static constexpr u32 REPLY_BYTES = 65299;  // whatever the result

    u8* bytes;   // at least as many as a reply has
    u32 length;  // as it came; zeros follow

    u32 word(u32 offset) const { return load_be32(bytes + offset); }
    bool has(u32 offset) const { return length >= offset + 4; }
    u8* result() const { return bytes + ARGUMENTS; }
};

void menu_shm_set_command(menu_shm_request_state* state, const MenuRequest& request);
u32 led_walk_test(void*);  // the thread "led_test": 67 s

// The request, with zeros behind the first `length` bytes of its result.
void menu_reply_result(menu_shm_request_state* state, const MenuRequest& request, u32 length);
void menu_reply_invalid(menu_shm_request_state* state);
void menu_reply_network_setup(menu_shm_request_state* state);
// Whether the code is 1; any other has got its reply.
bool menu_reply_check_get(menu_shm_request_state* state, const MenuRequest& request);

}  // namespace mv
