// Remote procedure calls over UDP (RFC 5531), one at a time for each client. A call returns 0 or a net_error,
// and leaves the client a text of what went wrong.
#pragma once
#include "net/nfs/xdr.h"
#include "net/udp.h"
#include "zyk/clock.h"

namespace mv {

enum : u32 { AUTH_NONE = 0, AUTH_UNIX = 1 };

struct rpc_client {
    sockaddr_in server;
    u32 program, version;
    udp_endpoint endpoint;
    u32 retries, timeout_ms;
    u32 flavor, credential_length;
    u8 credential[400];
    u32 xid;  // of the call under way
    char error[128];
};

// Gives it a reserved port and no credential, until it is closed.
int rpc_open(rpc_client* client, const sockaddr_in& server, u32 program, u32 version);
void rpc_close(rpc_client* client);
bool rpc_set_unix_credential(rpc_client* client, const char* machine_name, u32 length, u32 uid, u32 gid);

int rpc_call(rpc_client* client, u32 procedure, xdr_value arguments, xdr_value results);
int rpc_call_once(const sockaddr_in& server, u32 program, u32 version, u32 procedure, xdr_value arguments,
                  xdr_value results);

// The same in two steps, without a second attempt: the caller waits for the endpoint's receive object or the
// time-out, which it cancels. NET_AGAIN: that was not the answer.
int rpc_call_begin(rpc_client* client, u32 procedure, xdr_value arguments, timeout_t* limit);
int rpc_call_finish(rpc_client* client, xdr_value results);

u16 pmap_getport(const sockaddr_in& server, u32 program, u32 version, u32 protocol);  // 0: none

}  // namespace mv
