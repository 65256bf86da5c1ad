// How ./look gets the picture of a running card's output: through the socket "look" in the card's folder. It
// sends the output's number, from 0; the card answers with width and height, 0 for no picture, and the
// pixels.
#pragma once
#include <fcntl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstdio>
#include <string>

namespace board {

void look_answer();  // the card's side: to whoever is waiting, if anybody is

// It goes by way of the open folder, whose own path may be too long for a socket's address.
struct LookAddress {
    explicit LookAddress(const std::string& path) : folder(open(path.c_str(), O_PATH | O_CLOEXEC)) {
        std::snprintf(name.sun_path, sizeof name.sun_path, "/proc/self/fd/%d/look", folder);
    }
    LookAddress(const LookAddress&) = delete;
    ~LookAddress() { close(folder); }
    const sockaddr* get() const { return reinterpret_cast<const sockaddr*>(&name); }

    const int folder;
    sockaddr_un name = {AF_UNIX, {}};
};

// Neither side waits for ever for the other.
struct LookConnection {
    LookConnection(int socket, int seconds) : fd(socket) {
        const timeval limit = {seconds, 0};
        for (const int way : {SO_RCVTIMEO, SO_SNDTIMEO})
            setsockopt(fd, SOL_SOCKET, way, &limit, sizeof limit);
    }
    LookConnection(const LookConnection&) = delete;
    ~LookConnection() { close(fd); }
    bool get(void* to, size_t size) const {
        return !size || recv(fd, to, size, MSG_WAITALL) == ssize_t(size);
    }
    bool put(const void* from, size_t size) const {
        return send(fd, from, size, MSG_NOSIGNAL) == ssize_t(size);
    }

    const int fd;
};

}  // namespace board
