// A TCP socket as an object. Results are those of the calls in net/tcp/socket.h, which print their errors; on
// a closed socket they fail. One thread owns it; others may send.
#pragma once
#include "net/address.h"
#include "zyk/procure.h"

namespace mv {

// A connection that could not be accepted for want of a descriptor stays queued: a server tries again later.
constexpr u32 ACCEPT_RETRY_MS = 100;

class TCPSocket {
  public:
    int fd = -1;
    bool ready = false;  // sock_select has chosen it
    bool connected = false;
    bool listener = false;

    constexpr TCPSocket() = default;
    TCPSocket(const TCPSocket&) = delete;
    ~TCPSocket();

    int create();
    int bind(const sockaddr_in* address, u32 length);
    int listen(int backlog);
    // The three in turn. 0, or the step that failed, and then it is closed again.
    enum : int { CREATE_FAILED = -1, BIND_FAILED = -2, LISTEN_FAILED = -3 };
    int listenAt(const sockaddr_in& address, int backlog = 5);

    int connect(const sockaddr_in* address, u32 length);
    int connect(u32 address, u16 port);
    int connect(const char* dotted, u16 port);
    int accept(TCPSocket* client, sockaddr_in* peer, u32* length);  // 0 or -1

    // Begin, wait on the object beside others, then complete or cancel. Null: nothing can come any more.
    procure_object* acceptBegin();
    int acceptComplete(TCPSocket* client, sockaddr_in* peer, u32* length);  // the client's descriptor or -1
    void acceptCancel();
    procure_object* recvBegin();
    void recvComplete();
    void recvCancel();

    int recv(void* buffer, s32 length, int flags = 0);
    int send(const void* data, s32 length, int flags = 0);
    int close();
    // Ends the connection and any send that waits on it, but leaves the socket to be closed. Of several
    // threads that try, only the first gets true.
    bool hangUp();
    u32 peerAddress();  // 0 without a peer

    // Its bit in an array with one for each descriptor.
    void addTo(u32* bits) const;
    bool isIn(const u32* bits) const;

  private:
    int adopt(int descriptor);
};

}  // namespace mv
