// Accesses that the processor could not translate, or that hit the data breakpoint.
#include "zyk/interrupts/exception.h"
#include "zyk/kprintf.h"
#include "zyk/memory/mm.h"
#include "zyk/panic.h"

namespace mv {

constexpr u32 NO_TRANSLATION = 0x40000000;  // in DSISR, and in SRR1 for an instruction
constexpr u32 PROTECTED = 0x08000000;       // the same
constexpr u32 DSISR_STORE = 0x02000000;
constexpr u32 DSISR_BREAKPOINT = 0x00400000;
// Protection, a reservation on write-through or uncached memory, external control refused.
constexpr u32 DSISR_REFUSED = 0x80000000 | PROTECTED | 0x04000000 | 0x00100000;

// A watch: the access is logged and performed, and the program goes on
// behind it. An instruction that can't be performed here runs by itself with
// the breakpoint off, which ends the watch; armed, it would never get on.
static void data_breakpoint(exception_frame* frame, u32 dsisr, u32 dar) {
    translation_on();
    kprintf("DABR DSISR=%08x DAR=%08x SRR0=%08x\n", dsisr, dar, frame->srr0);
    register_dump(frame);
    const u32 dabr = spr_read(SPR_DABR);
    spr_write(SPR_DABR, 0);
    if (watch_emulate(frame)) {
        frame->srr0 += 4;
        spr_write(SPR_DABR, dabr);
    }
    translation_off();
}

void data_storage_exception(exception_frame* frame) {
    const u32 dsisr = spr_read(SPR_DSISR), dar = spr_read(SPR_DAR);
    if (dsisr & DSISR_BREAKPOINT) return data_breakpoint(frame, dsisr, dar);
    if (dsisr & NO_TRANSLATION) return page_fault(dar, frame);
    if (!(dsisr & DSISR_REFUSED)) return;
    translation_on();
    kprintf("DSI: SRR0=%08x SRR1=%08x DSISR=%08x DAR=%08x\n", frame->srr0, frame->srr1, dsisr, dar);
    register_dump(frame);
    panic("dsi");
}

void instruction_storage_exception(exception_frame* frame) {
    kprintf("ISI\n");
    if (frame->srr1 & NO_TRANSLATION) return page_fault(frame->srr0, frame);
    translation_on();
    kprintf("ISI: SRR0=%08x SRR1=%08x\n", frame->srr0, frame->srr1);
    register_dump(frame);
    panic("isi");
}

// ---- The page table, searched by software. The processor asks for it only while HID0[STEN] is set.

static pte* find_entry(u32 compare) {
    const u32 groups[] = {spr_read(SPR_HASH1), spr_read(SPR_HASH2)};
    for (const u32 group : groups) {
        pte* e = to_pointer<pte>(group);
        for (int i = 0; i < 8; ++i, ++e)
            if (e->first == compare) return e;
        compare |= PTE_SECONDARY;
    }
    return nullptr;
}

// Loads the translation, or returns why there is none.
static u32 search(u32 address, u32 compare, bool store) {
    pte* e = find_entry(compare);
    if (!e) return NO_TRANSLATION;
    if (store && (e->second & MM_READ_ONLY) == MM_READ_ONLY) return PROTECTED;
    e->second |= PTE_REFERENCED;
    if (store) e->second |= PTE_CHANGED;
    tlb_load(address, e->second);
    return 0;
}

static void enter_storage_exception() { msr_write(msr_read() & ~(MSR_TGPR | MSR_IR | MSR_DR)); }

void instruction_tlb_miss(exception_frame* frame) {
    const u32 cause = search(spr_read(SPR_IMISS), spr_read(SPR_ICMP), false);
    if (!cause) return;
    frame->srr1 |= cause;
    enter_storage_exception();
    instruction_storage_exception(frame);
}

static void data_tlb_miss(exception_frame* frame, bool store) {
    const u32 address = spr_read(SPR_DMISS);
    const u32 cause = search(address, spr_read(SPR_DCMP), store);
    if (!cause) return;
    spr_write(SPR_DSISR, cause | (store ? DSISR_STORE : 0));
    spr_write(SPR_DAR, address);
    enter_storage_exception();
    data_storage_exception(frame);
}

void data_load_tlb_miss(exception_frame* frame) { data_tlb_miss(frame, false); }
void data_store_tlb_miss(exception_frame* frame) { data_tlb_miss(frame, true); }

}  // namespace mv
