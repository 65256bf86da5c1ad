// The loads and stores that a data breakpoint logs and performs in the program's place.
#include "zyk/interrupts/exception.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {

enum kind_t : u8 { LOAD, LOAD_SIGNED, STORE };

struct instruction_t {
    u8 opcode;
    u16 extended;  // of opcode 31, whose address is the sum of two registers
    kind_t kind;
    u8 size;
    bool update;  // rA takes the address
    const char* name;
};

// clang-format off
constexpr instruction_t instructions[] = {
    {32,   0, LOAD,        4, false, "lwz"},
    {33,   0, LOAD,        4, true,  "lwzu"},
    {34,   0, LOAD,        1, false, "lbz"},
    {35,   0, LOAD,        1, true,  "lbzu"},
    {36,   0, STORE,       4, false, "stw"},
    {37,   0, STORE,       4, true,  "stwu"},
    {38,   0, STORE,       1, false, "stb"},
    {39,   0, STORE,       1, true,  "stbu"},
    {40,   0, LOAD,        2, false, "lhz"},
    {41,   0, LOAD,        2, true,  "lhzu"},
    {42,   0, LOAD_SIGNED, 2, false, "lha"},
    {43,   0, LOAD_SIGNED, 2, true,  "lhau"},
    {44,   0, STORE,       2, false, "sth"},
    {45,   0, STORE,       2, true,  "sthu"},
    {31,  23, LOAD,        4, false, "lwzx"},
    {31,  55, LOAD,        4, true,  "lwzux"},
    {31,  87, LOAD,        1, false, "lbzx"},
    {31, 119, LOAD,        1, true,  "lbzux"},
    {31, 151, STORE,       4, false, "stwx"},
    {31, 183, STORE,       4, true,  "stwux"},
    {31, 215, STORE,       1, false, "stbx"},
    {31, 247, STORE,       1, true,  "stbux"},
    {31, 279, LOAD,        2, false, "lhzx"},
    {31, 311, LOAD,        2, true,  "lhzux"},
    {31, 343, LOAD_SIGNED, 2, false, "lhax"},
    {31, 375, LOAD_SIGNED, 2, true,  "lhaux"},
    {31, 407, STORE,       2, false, "sthx"},
    {31, 439, STORE,       2, true,  "sthux"},
};
// clang-format on

constexpr u8 INDEXED = 31;

const instruction_t* decode(u32 word) {
    for (const instruction_t& i : instructions)
        if (word >> 26 == i.opcode && (i.opcode != INDEXED || (word >> 1 & 0x3FF) == i.extended)) return &i;
    return nullptr;
}

u32 load(u32 address, const instruction_t& i) {
    if (i.size == 1) return io_read8(address);
    if (i.size == 4) return io_read32(address);
    const u16 value = io_read16(address);
    return i.kind == LOAD_SIGNED ? u32(s16(value)) : value;
}

void store(u32 address, const instruction_t& i, u32 value) {
    if (i.size == 1) io_write8(address, u8(value));
    if (i.size == 2) io_write16(address, u16(value));
    if (i.size == 4) io_write32(address, value);
}

}  // namespace

bool watch_emulate(exception_frame* frame) {
    const u32 word = io_read32(frame->srr0);
    const instruction_t* i = decode(word);
    if (!i) return false;

    auto reg = [frame](u32 n) -> u32& { return n == 1 ? frame->back_chain : frame->gpr[n]; };
    const u32 rt = word >> 21 & 31, ra = word >> 16 & 31, rb = word >> 11 & 31;
    const u32 value = reg(rt), base = ra ? reg(ra) : 0;  // as a base, r0 stands for 0
    const s32 offset = i->opcode == INDEXED ? s32(reg(rb)) : s16(word);
    const u32 address = base + u32(offset);

    kprintf("%s %%r%u", i->name, rt);
    if (i->kind == STORE) kprintf("=%08x", value);
    if (i->opcode == INDEXED) kprintf(",%%r%u=%08x,%%r%u=%08x\n", ra, base, rb, offset);
    if (i->opcode != INDEXED) kprintf(",%d(%%r%u=%08x)\n", offset, ra, base);

    const u32 loaded = i->kind == STORE ? 0 : load(address, *i);
    if (i->kind == STORE) store(address, *i, value);
    if (i->update) reg(ra) = address;
    if (i->kind != STORE) reg(rt) = loaded;
    return true;
}

}  // namespace mv
