/*
 * Makes remote procedure calls over UDP. A call is encoded into one datagram and sent, and the
 * reply is known by its transaction number; rpc_call sends again when none comes in time.
 * rpc_call_begin and rpc_call_finish are the same steps for a caller that does its own waiting.
 * The port mapper is asked through rpc_call_once, which opens a client for a single call.
 */
#include "net/nfs/rpc.h"

#include "lib/util/format.h"
#include "lib/util/text.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

enum : u32 { CALL, REPLY };
enum : u32 { MSG_ACCEPTED, MSG_DENIED };

// Returns the code it was given, so a caller can leave the text and return in one statement.
static int failure(rpc_client* client, int code, const char* text) {
    strrcpy(client->error, text, sizeof client->error);
    return code;
}

int rpc_open(rpc_client* client, const sockaddr_in& server, u32 program, u32 version) {
    // Detaches an endpoint still in use before the record is cleared, or it would be lost.
    rpc_close(client);
    *client = {};
    client->server = server;
    client->program = program;
    client->version = version;
    // Ten tries of 5 s: a silent server holds rpc_call for about 50 s.
    client->retries = 10;
    client->timeout_ms = 5000;
    const sockaddr_in any = socket_address(0);
    if (udp_attach(&client->endpoint) == 0 && udp_bind_reserved(&client->endpoint, &any, sizeof any) == 0)
        return 0;
    rpc_close(client);
    // Stands for either step's failure; the error text stays empty.
    return NET_ADDRESS_IN_USE;
}

void rpc_close(rpc_client* client) { udp_detach(&client->endpoint); }

// Encodes the credential once, and each later call sends these bytes. The gid is also the only
// group. A machine name of 5 characters is padded to 8, which makes 32 bytes in all. The flavor is
// set even when the encoding fails, so the result must be checked.
bool rpc_set_unix_credential(rpc_client* client, const char* machine_name, u32 length, u32 uid, u32 gid) {
    u32 stamp = spr_read(SPR_TBL), groups[16] = {gid}, group_count = 1;
    Xdr x(Xdr::ENCODE, client->credential, sizeof client->credential);
    x(stamp);
    x.opaque(const_cast<char*>(machine_name), length, 255);
    x(uid, gid);
    x.array(groups, group_count);
    client->flavor = AUTH_UNIX;
    client->credential_length = x.position();
    return x.ok();
}

// ---- The call

static u32 next_xid() {
    // Shared by all clients. It starts from the time base, so that calls after a restart are
    // unlikely to repeat earlier numbers.
    static u32 xid;
    if (!xid) xid = spr_read(SPR_TBL);
    return ++xid;
}

static int send_call(rpc_client* client, u32 procedure, xdr_value arguments) {
    // Lies on the caller's stack, so the calling thread needs room for it.
    u8 buffer[8192];
    u32 type = CALL, rpc_version = 2, verifier = AUTH_NONE, verifier_length = 0;
    Xdr x(Xdr::ENCODE, buffer, sizeof buffer);
    x(client->xid, type, rpc_version, client->program, client->version, procedure, client->flavor);
    x.opaque(client->credential, client->credential_length, sizeof client->credential);
    x(verifier, verifier_length, arguments);
    if (!x.ok()) return failure(client, NET_INVALID_PARAMETER, "xdr encoding failed");
    const int sent =
        udp_sendto(&client->endpoint, buffer, x.position(), 0, &client->server, sizeof client->server);
    if (sent >= 0) return 0;
    ksnprintf(client->error, sizeof client->error, "udp_sendto error %d", sent);
    return sent;
}

// Sends once and never repeats. The timer is armed only when the call went out.
int rpc_call_begin(rpc_client* client, u32 procedure, xdr_value arguments, timeout_t* limit) {
    client->xid = next_xid();
    const int error = send_call(client, procedure, arguments);
    if (!error) timeout_in_ms(limit, client->timeout_ms);
    return error;
}

// ---- The reply

static int read_accepted(rpc_client* client, Xdr& x, xdr_value results) {
    static constexpr const char* refusals[] = {"program unavailable", "program mismatch",
                                               "procedure unavailable", "garbage arguments"};
    u32 verifier = 0, verifier_length = 0, status = 0;
    x(verifier);
    // The verifier is read past, not kept.
    x.opaque(nullptr, verifier_length, sizeof client->credential);
    x(status);
    // Status 1 is the first text, so 2 gives "program mismatch"; above 4 there is no text of its
    // own.
    if (status)
        return failure(client, NET_INVALID_PARAMETER, status <= 4 ? refusals[status - 1] : "system error");
    x(results);
    // Tested after the results were decoded, so on a failure they may be partly filled.
    return x.ok() ? 0 : failure(client, NET_INVALID_PARAMETER, "xdr decoding failed");
}

static int read_reply(rpc_client* client, Xdr x, xdr_value results) {
    u32 xid = 0, type = 0, status = 0, reason = 0;
    x(xid, type, status);
    // Not the answer to this call, perhaps a late one to an earlier call. NET_AGAIN makes the
    // caller go on waiting, and the results are untouched.
    if (!x.ok() || xid != client->xid || type != REPLY || status > MSG_DENIED) return NET_AGAIN;
    if (status == MSG_ACCEPTED) return read_accepted(client, x, results);
    x(reason);
    return failure(client, NET_CONNECTION_REFUSED,
                   reason == 0   ? "denied, RPC mismatch"
                   : reason == 1 ? "denied, authentication error"
                                 : "denied, unknown status");
}

// Doesn't wait. NET_AGAIN means that nothing has come, or that a datagram was taken and dropped
// because it wasn't the answer.
int rpc_call_finish(rpc_client* client, xdr_value results) {
    sockaddr_in from;
    u32 length = sizeof from;
    mbuf* const reply = udp_mrecv_nowait(&client->endpoint, 0, &from, &length);
    if (!reply) return NET_AGAIN;
    const int result =
        from.address == client->server.address ? read_reply(client, Xdr(reply), results) : NET_AGAIN;
    // Freed only now, as the decoder reads from it.
    udp_mfree(&client->endpoint, reply);
    return result;
}

static int wait_for_reply(rpc_client* client, xdr_value results) {
    const u32 start = tb_now_ms32();
    // Other datagrams don't prolong the wait: when one comes after 1200 of 5000 ms, 3800 are left.
    // The unsigned difference holds when the clock wraps.
    for (u32 waited = 0; waited < client->timeout_ms; waited = tb_now_ms32() - start) {
        timeout_t limit;
        timeout_in_ms(&limit, client->timeout_ms - waited);
        if (!procure_until(udp_mrecv_waitobj(&client->endpoint), &limit, "procure_one")) break;
        if (const int result = rpc_call_finish(client, results); result != NET_AGAIN) return result;
    }
    return NET_TIMEOUT;
}

// Each try carries the same number, so a late answer to an earlier one still counts. Only silence
// leads to another try; other errors return at once.
int rpc_call(rpc_client* client, u32 procedure, xdr_value arguments, xdr_value results) {
    client->xid = next_xid();
    for (u32 attempt = 0; attempt < client->retries; ++attempt) {
        if (const int error = send_call(client, procedure, arguments)) return error;
        if (const int result = wait_for_reply(client, results); result != NET_TIMEOUT) return result;
    }
    return failure(client, NET_TIMEOUT, "timed out");
}

int rpc_call_once(const sockaddr_in& server, u32 program, u32 version, u32 procedure, xdr_value arguments,
                  xdr_value results) {
    // Cleared, so the call goes out without a credential. The error text is lost with the client,
    // and only the code gets back.
    rpc_client client = {};
    int result = rpc_open(&client, server, program, version);
    if (!result) result = rpc_call(&client, procedure, arguments, results);
    rpc_close(&client);
    return result;
}

// ---- The port mapper

struct mapping {
    // The port is 0 in the question; the answer is a single number.
    u32 program, version, protocol, port;
};
static void xdr(Xdr& x, mapping& m) { x(m.program, m.version, m.protocol, m.port); }

// Returns 0 on a failure and also when the port mapper doesn't know the program, for which it
// answers 0. A number above 65535 counts as a failure, since 65537 would turn into port 1.
u16 pmap_getport(const sockaddr_in& server, u32 program, u32 version, u32 protocol) {
    constexpr u32 PORT_MAPPER = 100000, GETPORT = 3;
    mapping wanted = {program, version, protocol, 0};
    u32 port = 0;
    const int error =
        rpc_call_once(socket_address(server.address, 111), PORT_MAPPER, 2, GETPORT, wanted, port);
    return error || port > 0xFFFF ? 0 : u16(port);
}

}  // namespace mv
