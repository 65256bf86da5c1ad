// The card's firmware has no heap. In the runtime program its references to
// one lead here, while the virtual card around it keeps the host's heap: the
// build renames each of these symbols in a copy of the firmware's library.
#include "bsp/board_support.h"
#include "zyk/libc/heap_traps.h"

#define TRAP(symbol, trap) \
    extern "C" [[noreturn]] void trap_##symbol([[maybe_unused]] void* object) { trap; }

TRAP(malloc, mv::malloc(0))
TRAP(calloc, mv::malloc(0))
TRAP(realloc, mv::realloc(object, 0))
TRAP(free, mv::free(object))
// operator new and delete: plain, for arrays, with a size, with an alignment
TRAP(_Znwm, mv::malloc(0))
TRAP(_Znam, mv::malloc(0))
TRAP(_ZnwmSt11align_val_t, mv::malloc(0))
TRAP(_ZnamSt11align_val_t, mv::malloc(0))
TRAP(_ZdlPv, mv::operator_delete_trap(object))
TRAP(_ZdaPv, mv::operator_delete_trap(object))
TRAP(_ZdlPvm, mv::operator_delete_trap(object))
TRAP(_ZdaPvm, mv::operator_delete_trap(object))
TRAP(_ZdlPvSt11align_val_t, mv::operator_delete_trap(object))
TRAP(_ZdaPvSt11align_val_t, mv::operator_delete_trap(object))
TRAP(_ZdlPvmSt11align_val_t, mv::operator_delete_trap(object))
TRAP(_ZdaPvmSt11align_val_t, mv::operator_delete_trap(object))
TRAP(__cxa_pure_virtual, mv::pure_virtual_trap())
