// The locks of the network stack. The net lock is the outer one and may be taken again by its holder; the ARP
// lock is only taken inside it or alone. Both are ready from the start, and each remembers where it was
// taken: misuse prints that and panics.
#pragma once
#include "lib/util/types.h"
#include "zyk/kmutex.h"

namespace mv {

struct checked_lock {
    static constexpr s32 HISTORY = 16;

    ready_mutex mutex;
    s32 depth = 0;  // of nested takes
    const char* file[HISTORY];
    s32 line[HISTORY];
};

// Returns what the matching unlock wants: takes are released in reverse order.
s32 lock_nested(checked_lock* lock, const char* file, s32 line);
void unlock(checked_lock* lock, const char* file, s32 line, s32 token);
void lock_check_free(checked_lock* lock, const char* file, s32 line);  // the caller must not hold it
void lock_dump(const checked_lock* lock);

s32 net_lock(const char* file, s32 line);
void net_unlock(const char* file, s32 line, s32 token);
s32 arp_lock(const char* file, s32 line);
void arp_unlock(const char* file, s32 line, s32 token);

class net_guard {
  public:
    explicit net_guard(const char* file = __builtin_FILE(), s32 line = __builtin_LINE())
        : _file(file), _line(line), _token(net_lock(file, line)) {}
    ~net_guard() { net_unlock(_file, _line, _token); }
    net_guard(const net_guard&) = delete;
    net_guard& operator=(const net_guard&) = delete;

  private:
    const char* _file;
    s32 _line;
    s32 _token;
};

}  // namespace mv
