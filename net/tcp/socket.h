// TCP sockets by descriptor, for any thread that doesn't hold the net lock; most users want a TCPSocket. A
// call that fails returns -1 and stores a net_error in `err`, or prints it when `err` is null. Address
// records have 16 bytes, whatever their length says. Before the stack has started, `socket` waits for it.
#pragma once
#include "net/address.h"
#include "zyk/procure.h"

namespace mv {

constexpr int MAX_DESCRIPTORS = 32;

int socket(int domain, int type, int protocol, int* err);
int bind(int fd, const sockaddr_in* address, u32 length, int* err);
int listen(int fd, int backlog, int* err);  // a backlog above 5 is 5
int accept(int fd, sockaddr_in* peer, u32* length, int* err);
int connect(int fd, const sockaddr_in* address, u32 length, int* err);
int getsockname(int fd, sockaddr_in* address, u32* length, int* err);
int getpeername(int fd, sockaddr_in* address, u32* length, int* err);
int send(int fd, const void* data, s32 length, int flags, int* err);  // waits until all is queued
int recv(int fd, void* buffer, s32 length, int flags, int* err);      // waits for a byte; 0: the end
int socket_close(int fd, int* err);                                   // ends the calls that wait on it

enum : int { SHUT_RECEIVING = 1, SHUT_SENDING = 2, SHUT_BOTH = 3 };
int shutdown(int fd, int how, int* err);

constexpr int SOCKET_LEVEL = 1;
enum : u32 {  // the value is an s32 that switches the option, but a socket_linger for the last
    SOCKET_KEEP_ALIVE = 0x02,
    SOCKET_REUSE_ADDRESS = 0x08,
    SOCKET_REUSE_PORT = 0x10,
    SOCKET_LINGER = 0x20,
};
struct socket_linger {
    s32 on;
    s32 seconds;  // that a close waits for the peer; 0: it resets the connection
};
int setsockopt(int fd, int level, u32 name, const void* value, u32 length, int* err);

// To wait for several things at once: begin, wait on the objects, then complete the one that fired and cancel
// the others. Null: nothing can come any more, and there is nothing to cancel.
procure_object* accept_begin(int fd, int* err);
int accept_complete(int fd, sockaddr_in* peer, u32* length, int* err);
void accept_cancel(int fd);
procure_object* recv_begin(int fd);
void recv_complete(int fd);  // a recv will not wait now
void recv_cancel(int fd);

void socket_dump(int fd);

}  // namespace mv
