// The data breakpoint: accesses are logged with their operands and performed.
#include <cstdio>

#include "board/processor/cpu.h"
#include "tests/support/card_test.h"
#include "zyk/interrupts/exception.h"

namespace mv {

constexpr u32 LOADS = 1, STORES = 2, TRANSLATED = 4;  // in the breakpoint register

// r5 is the value, r6 the base, r7 the index; every access goes to the word below the base.
constexpr u32 d_form(u32 opcode) { return opcode << 26 | 5 << 21 | 6 << 16 | 0xFFFC; }
// The extended opcode stands above the lowest bit, which stays 0: x_form(23) is 0x7CA6382E.
constexpr u32 x_form(u32 extended) { return 31u << 26 | 5 << 21 | 6 << 16 | 7 << 11 | extended << 1; }

// A row's line also tells its kind: one that begins with "st" is a store, and the test prepares
// and checks memory or r5 by that.
struct Access {
    u32 instruction;
    const char* line;  // BASE stands for the base address
    // The bytes of each pattern are alike, so a narrow load gives the same from either end of the
    // word. They also have the sign bit set, which tells lha (0xFFFFF1F1) from lhz (0x0000F1F1).
    u32 result;        // r5 after a load of 0xf1f1f1f1, the word after a store of 0xa2a2a2a2
    // True if r6 must hold the address of the access afterwards, not the base.
    bool update;
};

// clang-format off
static const Access accesses[] = {
    {d_form(32),  "lwz %r5,-4(%r6=BASE)",                     0xF1F1F1F1, false},
    {d_form(33),  "lwzu %r5,-4(%r6=BASE)",                    0xF1F1F1F1, true},
    {d_form(34),  "lbz %r5,-4(%r6=BASE)",                     0x000000F1, false},
    {d_form(35),  "lbzu %r5,-4(%r6=BASE)",                    0x000000F1, true},
    {d_form(36),  "stw %r5=a2a2a2a2,-4(%r6=BASE)",            0xA2A2A2A2, false},
    {d_form(37),  "stwu %r5=a2a2a2a2,-4(%r6=BASE)",           0xA2A2A2A2, true},
    {d_form(38),  "stb %r5=a2a2a2a2,-4(%r6=BASE)",            0x000000A2, false},
    {d_form(39),  "stbu %r5=a2a2a2a2,-4(%r6=BASE)",           0x000000A2, true},
    {d_form(40),  "lhz %r5,-4(%r6=BASE)",                     0x0000F1F1, false},
    {d_form(41),  "lhzu %r5,-4(%r6=BASE)",                    0x0000F1F1, true},
    {d_form(42),  "lha %r5,-4(%r6=BASE)",                     0xFFFFF1F1, false},
    {d_form(43),  "lhau %r5,-4(%r6=BASE)",                    0xFFFFF1F1, true},
    {d_form(44),  "sth %r5=a2a2a2a2,-4(%r6=BASE)",            0x0000A2A2, false},
    {d_form(45),  "sthu %r5=a2a2a2a2,-4(%r6=BASE)",           0x0000A2A2, true},
    {x_form(23),  "lwzx %r5,%r6=BASE,%r7=fffffffc",           0xF1F1F1F1, false},
    {x_form(55),  "lwzux %r5,%r6=BASE,%r7=fffffffc",          0xF1F1F1F1, true},
    {x_form(87),  "lbzx %r5,%r6=BASE,%r7=fffffffc",           0x000000F1, false},
    {x_form(119), "lbzux %r5,%r6=BASE,%r7=fffffffc",          0x000000F1, true},
    {x_form(151), "stwx %r5=a2a2a2a2,%r6=BASE,%r7=fffffffc",  0xA2A2A2A2, false},
    {x_form(183), "stwux %r5=a2a2a2a2,%r6=BASE,%r7=fffffffc", 0xA2A2A2A2, true},
    {x_form(215), "stbx %r5=a2a2a2a2,%r6=BASE,%r7=fffffffc",  0x000000A2, false},
    {x_form(247), "stbux %r5=a2a2a2a2,%r6=BASE,%r7=fffffffc", 0x000000A2, true},
    {x_form(279), "lhzx %r5,%r6=BASE,%r7=fffffffc",           0x0000F1F1, false},
    {x_form(311), "lhzux %r5,%r6=BASE,%r7=fffffffc",          0x0000F1F1, true},
    {x_form(343), "lhax %r5,%r6=BASE,%r7=fffffffc",           0xFFFFF1F1, false},
    {x_form(375), "lhaux %r5,%r6=BASE,%r7=fffffffc",          0xFFFFF1F1, true},
    {x_form(407), "sthx %r5=a2a2a2a2,%r6=BASE,%r7=fffffffc",  0x0000A2A2, false},
    {x_form(439), "sthux %r5=a2a2a2a2,%r6=BASE,%r7=fffffffc", 0x0000A2A2, true},
};
// clang-format on

static u32 instruction;
// The base is the address of the second word, so an offset of -4 reaches memory[0].
static u32 memory[2];

// The frame leads to the instruction by its address in srr0, so the word is kept in a static that
// outlives this call. Each call overwrites it: a frame made earlier then points to the new
// instruction.
static exception_frame frame_at(u32 word) {
    instruction = word;
    exception_frame frame{};
    frame.srr0 = to_address(&instruction);
    return frame;
}

using WatchTest = CardTest;

TEST_F(WatchTest, PerformsAndLogsEveryLoadAndStore) {
    run([] {
        const u32 base = to_address(memory + 1);
        for (const Access& a : accesses) {
            SCOPED_TRACE(a.line);
            const bool store = std::string(a.line).starts_with("st");
            // A store starts from zero, so one that wrote too many bytes would show: sth must
            // leave 0x0000A2A2, not the whole pattern.
            memory[0] = store ? 0 : 0xF1F1F1F1;
            exception_frame frame = frame_at(a.instruction);
            // This differs from what a load finds in memory, so a load that left r5 alone would
            // fail.
            frame.gpr[5] = 0xA2A2A2A2;
            frame.gpr[6] = base;
            frame.gpr[7] = u32(-4);
            clear_console();
            EXPECT_TRUE(watch_emulate(&frame));

            std::string line = a.line;
            line.replace(line.find("BASE"), 4, hex(base));
            // The whole console is compared, so an access must log its one line and nothing more.
            EXPECT_EQ(lines(), line + "\n");
            EXPECT_EQ(store ? memory[0] : frame.gpr[5], a.result);
            EXPECT_EQ(frame.gpr[6], a.update ? base - 4 : base);
        }
    });
}

TEST_F(WatchTest, KeepsTheProcessorsRulesForItsRegisters) {
    run([] {
        const u32 base = to_address(memory + 1);
        // stwu r1,-4(r1): the old stack pointer is stored, then it moves.
        exception_frame frame = frame_at(37u << 26 | 1 << 21 | 1 << 16 | 0xFFFC);
        // The frame holds r1 in back_chain, so both the value to store and the base come from
        // there.
        frame.back_chain = base;
        EXPECT_TRUE(watch_emulate(&frame));
        EXPECT_EQ(memory[0], base);
        EXPECT_EQ(frame.back_chain, base - 4);

        // lwzu r6,-4(r6): the loaded value stays, not the address.
        memory[0] = 77;
        // Base and target are the same register here, so the order of the two writes matters: were
        // the address written last, r6 would end as base - 4.
        frame = frame_at(33u << 26 | 6 << 21 | 6 << 16 | 0xFFFC);
        frame.gpr[6] = base;
        EXPECT_TRUE(watch_emulate(&frame));
        EXPECT_EQ(frame.gpr[6], 77u);

        // lwzx r5,r0,r7: r0 as a base is the number 0.
        frame = frame_at(31u << 26 | 5 << 21 | 7 << 11 | 23 << 1);
        // memory[0] still holds 77. If r0's content were added, the access would go 0x1000 bytes
        // too far and miss it.
        frame.gpr[0] = 0x1000;
        frame.gpr[7] = base - 4;
        EXPECT_TRUE(watch_emulate(&frame));
        EXPECT_EQ(frame.gpr[5], 77u);
    });
}

TEST_F(WatchTest, AWatchedStoreIsLoggedAndTheProgramGoesOn) {
    run([] {
        alignas(8) static u32 watched;
        // The alignment to 8 leaves the lowest three bits of the address zero, so the flags can
        // share the register with it; here they add 6.
        const u32 address = to_address(&watched), breakpoint = address | STORES | TRANSLATED;
        spr_write(SPR_DABR, breakpoint);
        // The second round shows that performing the first store has not ended the watch.
        for (u32 value = 1; value <= 2; ++value) {
            io_write32(address, value);
            EXPECT_EQ(watched, value);
            EXPECT_TRUE(printed("stw %r3=" + hex(value) + ",0(%r4=" + hex(address) + ")\r"));
        }
        EXPECT_EQ(spr_read(SPR_DABR), breakpoint);
        EXPECT_TRUE(printed("DABR DSISR=02400000 DAR=" + hex(address) + " SRR0="));
        // Taking an exception turns interrupts and address translation off, so they must be on
        // again when the program goes on.
        EXPECT_EQ(msr_read() & (MSR_EE | MSR_DR | MSR_IR), u32(MSR_EE | MSR_DR | MSR_IR));
    });
}

TEST_F(WatchTest, AnInstructionItCannotPerformRunsWithTheWatchOff) {
    run([] {
        exception_frame frame = frame_at(d_form(46));  // lmw
        // A watch is set beforehand so that its removal can be seen below.
        spr_write(SPR_DABR, 0x1000 | LOADS | TRANSLATED);
        spr_write(SPR_DSISR, 0x00400000);
        board::cpu_raise(0x300, frame);
        // The return address has not moved past the instruction, so it runs again on return. The
        // breakpoint must be 0 by then, or the same access could raise the exception again without
        // end.
        EXPECT_EQ(frame.srr0, to_address(&instruction));
        EXPECT_EQ(spr_read(SPR_DABR), 0u);
        EXPECT_TRUE(printed("R00: "));
    });
}

}  // namespace mv
