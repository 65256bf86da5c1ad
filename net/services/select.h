// Waits until one of up to ten sockets, or UDP endpoints, has something. The caller then takes it:
// acceptComplete on a listener, recv on a client, udp_recvfrom_nowait on an endpoint.
#pragma once
#include "lib/util/types.h"

namespace mv {

class TCPSocket;
struct udp_endpoint;

constexpr u32 MAX_SELECT = 10;
enum : int {
    SELECT_TIME_UP = 0,
    SELECT_RECEIVER_ENDED = -1,
    SELECT_TOO_MANY = -2,
    SELECT_LISTENER_ENDED = -3
};

struct select_time {
    u32 seconds, milliseconds;
};

// 1, and the socket's `ready` is set. So it is on one that has ended.
int sock_select(TCPSocket* const* list, u32 count, select_time limit);
// The endpoint's place in the list, counted from 1.
int udp_select(udp_endpoint* const* list, u32 count, select_time limit);

inline int sock_select_s(TCPSocket* const* list, u32 count, u32 s) {
    return sock_select(list, count, {s, 0});
}
inline int sock_select_10ms(TCPSocket* const* list, u32 count, u32 n) {
    return sock_select(list, count, {n / 100, n % 100 * 10});
}
inline int udp_select_s(udp_endpoint* const* list, u32 count, u32 s) {
    return udp_select(list, count, {s, 0});
}
inline int udp_select_ms(udp_endpoint* const* list, u32 count, u32 ms) {
    return udp_select(list, count, {0, ms});
}

}  // namespace mv
