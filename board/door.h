// The one door between the firmware and the card. Firmware reaches hardware through these calls and nothing
// else. Interrupts are taken as the last step of a door call that lets time pass, never anywhere else: a loop
// that waits for hardware or for another thread's variable must call cpu_relax() in every round.
#pragma once
#include <cstdint>

namespace door {

// ---- Devices and memory by effective address. An access takes 50 ns and brings its own barrier (eieio).
uint8_t io_read8(uint32_t address);
uint16_t io_read16(uint32_t address);
uint32_t io_read32(uint32_t address);
uint64_t io_read64(uint32_t address);
void io_write8(uint32_t address, uint8_t value);
void io_write16(uint32_t address, uint16_t value);
void io_write32(uint32_t address, uint32_t value);
void io_write64(uint32_t address, uint64_t value);

// ---- Pointers and effective addresses. Program, statics, page memory and kernel stacks lie below 2 GiB and
// keep their value. Device memory that can be read in place (flash, shared memory) is converted: its
// effective and physical addresses are equal. Windows that vm_map placed are reached with io_read and
// io_write only.
uint32_t to_address_far(const void* pointer);
void* to_pointer_far(uint32_t address);  // null where no memory answers
inline uint32_t to_address(const void* pointer) {
    const auto value = reinterpret_cast<uintptr_t>(pointer);
    return value < 0x80000000u ? uint32_t(value) : to_address_far(pointer);
}
template <class T = void>
T* to_pointer(uint32_t address) {
    return static_cast<T*>(address < 0x80000000u ? reinterpret_cast<void*>(uintptr_t(address))
                                                 : to_pointer_far(address));
}

// For messages: a pointer that the card has no address
// for stays as it is, where to_address stops the program.
uint64_t address_to_print(const void* pointer);

// ---- The processor's state
enum : uint32_t {  // MSR
    MSR_VEC = 0x02000000,
    MSR_POW = 0x00040000,
    MSR_TGPR = 0x00020000,
    MSR_EE = 0x00008000,
    MSR_FP = 0x00002000,
    MSR_ME = 0x00001000,
    MSR_IP = 0x00000040,
    MSR_IR = 0x00000020,
    MSR_DR = 0x00000010,
    MSR_RI = 0x00000002,
};
enum : uint32_t {  // special-purpose registers with a meaning of their own; the others keep what is written
    SPR_DSISR = 18,
    SPR_DAR = 19,
    SPR_DEC = 22,
    SPR_SDR1 = 25,
    SPR_TBL = 268,
    SPR_TBU = 269,
    SPR_PVR = 287,
    SPR_DBAT0U = 536,
    SPR_DMISS = 976,
    SPR_DCMP = 977,
    SPR_HASH1 = 978,
    SPR_HASH2 = 979,
    SPR_IMISS = 980,
    SPR_ICMP = 981,
    SPR_HID0 = 1008,
    SPR_HID1 = 1009,
    SPR_DABR = 1013,
    SPR_MSSSR0 = 1015,
    SPR_PIR = 1023,
};
enum : uint32_t { HID0_NAP = 0x00800000, HID0_STEN = 0x01000000 };

extern uint32_t msr;  // read it with msr_read
inline uint32_t msr_read() { return msr; }
void msr_write(uint32_t value);      // takes what is pending when it switches interrupts on
uint32_t spr_read(uint32_t number);  // reading SPR_TBL takes 50 ns
void spr_write(uint32_t number, uint32_t value);
uint32_t segment_read(uint32_t segment);
void segment_write(uint32_t segment, uint32_t value);

// ---- Exceptions. The processor builds this frame on the current stack, calls the vector's handler and takes
// back what the handler changed.
struct exception_frame {  // 40 words
    uint32_t back_chain;  // the interrupted r1
    uint32_t lr_save;
    uint32_t srr0, srr1;
    uint32_t ctr, xer;
    uint32_t unused;
    uint32_t cr;
    uint32_t gpr[32];  // gpr[1] is not stored, back_chain has it
};
using exception_handler = void (*)(exception_frame* frame);
struct exception_vector {
    uint32_t vector;  // 0x100 ... 0x1400
    exception_handler handler;
};
// The vectors of the program image: in force from its first instruction on. An exception without a handler is
// a program exception (0x700).
void vectors_install(const exception_vector* table, uint32_t count);
// The sc instruction with `number` in r0; returns r3.
uint32_t system_call(uint32_t number);

// ---- Floating point and AltiVec. Naming a unit's registers uses it: without MSR[FP] or MSR[VEC] the
// processor first raises the unavailable exception.
struct alignas(32) float_registers {
    uint64_t f[32];
    uint64_t fpscr;
};
struct alignas(32) vector_registers {
    struct {
        uint64_t high, low;
    } v[32], vscr;
};
float_registers& float_unit();
vector_registers& vector_unit();

// ---- Address translation and caches
void tlbie(uint32_t address);
void tlb_load(uint32_t address, uint32_t pte_word1);  // tlbld and tlbli
void cache_zero(void* start, uint32_t bytes);         // dcbz over whole lines
inline void cache_flush(const void*, uint32_t) {}     // dcbf: writes back, and throws the lines out
inline void cache_store(const void*, uint32_t) {}     // dcbst: writes back
inline void eieio() {}
inline void sync() {}
inline void isync() {}
inline void reservation_cancel() {}  // a conditional store that drops a load reservation

// ---- Waiting
void cpu_relax();  // one round of a busy wait: 1 us
void cpu_nap();    // MSR[POW] is set: time jumps to the next event, pending interrupts are taken

// ---- Execution contexts
struct context {
    uintptr_t stack_pointer;
    uintptr_t stack_low;
    uint32_t stack_size;
};
// Frames are larger here than on the card: how much memory a stack of `asked` bytes needs.
uint32_t stack_bytes(uint32_t asked);
// Makes the lowest page of a stack untouchable, so that an overrun is seen at once; `release` undoes it
// before the memory goes back.
void stack_guard(uint32_t stack_low);
void stack_release(uint32_t stack_low, uint32_t size);
// A context that enters `start(argument)` at `top`, inside the stack, when it is first switched to.
void context_make(context* c, uint32_t stack_low, uint32_t stack_size, uint32_t top, void (*start)(void*),
                  void* argument);
void context_switch(context* resume);                    // saves the running context and resumes another
uint32_t stack_pointer();                                // of the running context
void call_with_frame(void (*function)(uint32_t frame));  // with the address of the caller's stack frame
struct stack_frame {
    uint32_t address, back_chain, return_address;
};
bool frame_next(stack_frame* frame);  // to back_chain; false when that is no older frame of this stack

struct jump_place {  // the registers that calls preserve
    uint64_t registers[8];
};
[[gnu::returns_twice]] int jump_mark(jump_place* place) asm("jump_mark");  // 0, or the value of jump_to
[[noreturn]] void jump_to(const jump_place* place, int value);

// ---- The program image
uint32_t image_readonly_end();  // end of code and read-only data
uint32_t image_end();           // memory from here on is page memory

// ---- The boot loader hands its core over to other code. The machine's state stays as it is.
// Switches to `stack`, pushes a frame without a back chain and calls the entry point with five arguments.
void enter_program(uint32_t argc, uint32_t argv, uint32_t envp, uint32_t auxv, uint32_t device_tree,
                   uint32_t entry, uint32_t stack);
// Calls it on the caller's stack as ePAPR asks: (device tree, 0, 0, magic, mapped bytes, 0, 0).
void enter_kernel(uint32_t entry, uint32_t device_tree, uint32_t magic, uint32_t mapped_bytes);
// Returns from an interrupt to the boot ROM's reset vector, with nothing but MSR[IP] set.
[[noreturn]] void enter_monitor();

}  // namespace door

namespace mv {
using namespace door;
}
