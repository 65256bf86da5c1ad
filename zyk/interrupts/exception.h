// Exception vectors: the handlers of fatal exceptions, system calls and storage exceptions. A handler gets
// the interrupted state as a frame; what it changes there holds when the interrupted code goes on.
#pragma once
#include "board/door.h"
#include "lib/util/types.h"

namespace mv {

void exception_vectors_install();  // first of all, by the entry point
void register_dump(const exception_frame* frame);
void memory_dump(u32 address);

inline void translation_on() { msr_write(msr_read() | MSR_IR | MSR_DR); }
inline void translation_off() { msr_write(msr_read() & ~(MSR_IR | MSR_DR)); }

// ---- Handlers that the vector table names; storage exceptions come in with translation off
void data_storage_exception(exception_frame* frame);
void instruction_storage_exception(exception_frame* frame);
void instruction_tlb_miss(exception_frame* frame);
void data_load_tlb_miss(exception_frame* frame);
void data_store_tlb_miss(exception_frame* frame);

// Performs the load or store at SRR0 on the frame and logs it. False, and nothing done, when it is neither.
bool watch_emulate(exception_frame* frame);

}  // namespace mv
