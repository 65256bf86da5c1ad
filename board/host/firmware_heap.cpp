// The card's firmware has no heap: the build refuses all that would allocate (tools/check_heap.sh). What the
// compiler refers to by itself leads here in the runtime program, by other names in a copy of the firmware's
// library, while the virtual card around it keeps the host's heap.
#include "bsp/board_support.h"

#define TRAP(symbol, trap) \
    extern "C" [[noreturn]] void trap_##symbol([[maybe_unused]] void* object) { trap; }

// operator delete, which each virtual destructor names: plain, for arrays, with a size, with an alignment
TRAP(_ZdlPv, mv::operator_delete_trap(object))
TRAP(_ZdaPv, mv::operator_delete_trap(object))
TRAP(_ZdlPvm, mv::operator_delete_trap(object))
TRAP(_ZdaPvm, mv::operator_delete_trap(object))
TRAP(_ZdlPvSt11align_val_t, mv::operator_delete_trap(object))
TRAP(_ZdaPvSt11align_val_t, mv::operator_delete_trap(object))
TRAP(_ZdlPvmSt11align_val_t, mv::operator_delete_trap(object))
TRAP(_ZdaPvmSt11align_val_t, mv::operator_delete_trap(object))
TRAP(__cxa_pure_virtual, mv::pure_virtual_trap())
