// Channel 5: the other core's JSON-RPC requests, and its poll for what has changed on this side.
#pragma once

namespace mv {

void json_rpc_shm_init(int priority);
void json_rpc_set_print(bool on);  // of every text, on the console
void json_rpc_set_profile(bool on);

}  // namespace mv
