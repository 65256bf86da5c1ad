// The store's way to its flash: a cache of one page for small reads, and the one erase that may be running.
// Whoever programs, or moves a file's data, holds an ErasePause.
#pragma once
#include "lib/util/types.h"

namespace mv::sffs {

constexpr u32 GROUP = 8;  // all that is programmed comes in groups of this size
constexpr u32 NONE = 0xFFFFFFFF;

void resetRegion();  // forgets the cached page and the erase

void cachedRead(u32 offset, void* to, u32 n);
u64 readGroup(u32 offset);
bool isErased(u32 offset, u32 n);
bool program(u32 offset, const void* data, u32 n);        // false: the flash failed
bool programFirmly(u32 offset, const void* data, u32 n);  // tries again, and reads back what it has done
// False too, with nothing done, when the place is not erased.
bool programErased(u32 offset, const void* data, u32 n);

void startErase(u32 offset);
bool eraseRunning();

class ErasePause {
  public:
    ErasePause();
    ~ErasePause();
    ErasePause(const ErasePause&) = delete;

  private:
    bool _suspendedHere;
};

}  // namespace mv::sffs
