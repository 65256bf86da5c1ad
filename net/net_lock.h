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

void lock_init(checked_lock* l);
// Both return what the matching unlock wants: takes are released in reverse order.
s32 lock(checked_lock* l, const char* file, s32 line);  // the caller must not hold it
s32 lock_nested(checked_lock* l, const char* file, s32 line);
void unlock(checked_lock* l, const char* file, s32 line, s32 token);
void lock_check(checked_lock* l, const char* file, s32 line);       // the caller must hold it
void lock_check_free(checked_lock* l, const char* file, s32 line);  // the caller must not
// Around a sleep: gives up all the caller's takes, and restores them from the level that this returned.
s32 lock_unwind(checked_lock* l, const char* file, s32 line);
void lock_rewind(checked_lock* l, s32 level, const char* file, s32 line);
void lock_dump(const checked_lock* l);

s32 net_lock(const char* file, s32 line);
void net_unlock(const char* file, s32 line, s32 token);
void net_lock_check(const char* file, s32 line);
void net_lock_check_free(const char* file, s32 line);
s32 net_lock_unwind(const char* file, s32 line);
void net_lock_rewind(s32 level, const char* file, s32 line);
void net_lock_dump();

s32 arp_lock(const char* file, s32 line);
void arp_unlock(const char* file, s32 line, s32 token);
void arp_lock_check(const char* file, s32 line);
void arp_lock_check_free(const char* file, s32 line);

// Holds a lock for a block of code.
template <auto take, auto release>
class checked_guard {
  public:
    explicit checked_guard(const char* file = __builtin_FILE(), s32 line = __builtin_LINE())
        : _file(file), _line(line), _token(take(file, line)) {}
    ~checked_guard() { release(_file, _line, _token); }
    checked_guard(const checked_guard&) = delete;
    checked_guard& operator=(const checked_guard&) = delete;

  private:
    const char* _file;
    s32 _line;
    s32 _token;
};
using net_guard = checked_guard<net_lock, net_unlock>;
using arp_guard = checked_guard<arp_lock, arp_unlock>;

// Gives up the net lock for a block of code that sleeps.
class net_pause {
  public:
    explicit net_pause(const char* file = __builtin_FILE(), s32 line = __builtin_LINE())
        : _file(file), _line(line), _level(net_lock_unwind(file, line)) {}
    ~net_pause() { net_lock_rewind(_level, _file, _line); }
    net_pause(const net_pause&) = delete;

  private:
    const char* _file;
    s32 _line;
    s32 _level;
};

}  // namespace mv
