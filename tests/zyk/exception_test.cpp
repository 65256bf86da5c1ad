/*
 * Checks the exception handlers by raising vectors with a prepared exception_frame and reading the
 * console afterwards. Fatal exceptions run through one table of parameters and must end in a panic
 * with the right reason, whereas the trace exception and system calls 0 and 1 return to the test.
 * Further tests call the register and memory dumps directly. The last group plays the hardware's
 * part in a translation miss: it fills two page table groups and the special registers, and lets
 * the handler search them.
 */
#include "zyk/interrupts/exception.h"

#include <cstdio>

#include "board/processor/cpu.h"
#include "tests/support/card_test.h"
#include "zyk/memory/mm.h"

namespace mv {

using ExceptionTest = CardTest;

TEST_F(ExceptionTest, SystemCallsSwitchInterruptsOffAndOn) {
    run([] {
        // Call 0 switches interrupts off and returns the former state of MSR_EE, hence 0 the
        // second time.
        EXPECT_EQ(system_call(0), u32(MSR_EE));
        EXPECT_EQ(msr_read() & MSR_EE, 0u);
        EXPECT_EQ(system_call(0), 0u);
        EXPECT_EQ(msr_read() & MSR_EE, 0u);
        system_call(1);
        EXPECT_EQ(msr_read() & MSR_EE, u32(MSR_EE));
    });
}

struct Fatal {
    const char* name;
    u32 vector;
    // srr1 holds just the bits that tell the cause; the printed value also has the machine state,
    // so 0x10000000 appears as 10009032.
    u32 srr1, dsisr, r0;
    const char* line;  // HERE stands for the interrupted address
    const char* reason;
    // GoogleTest finds this by argument-dependent lookup and shows the reason for a parameter
    // instead of its raw bytes.
    friend void PrintTo(const Fatal& f, std::ostream* out) { *out << f.reason; }
};
// clang-format off
static const Fatal fatal[] = {
    {"SystemReset",       0x0100, 0, 0, 0,          "",                                                    "system reset exception"},
    {"MachineCheck",      0x0200, 0, 0, 0,          "MACHINE CHECK: SRR0=HERE SRR1=00009032\r",            "machine check exception"},
    {"Protection",        0x0300, 0, 0x08000000, 0, "DSI: SRR0=HERE SRR1=00009032 DSISR=08000000 DAR=00001234\r", "dsi"},
    {"NoExecute",         0x0400, 0x10000000, 0, 0, "ISI: SRR0=HERE SRR1=10009032\r",                      "isi"},
    {"Alignment",         0x0600, 0, 0x00005678, 0, "ALIGNMENT: SRR0=HERE SRR1=00009032 DSISR=00005678 DAR=00001234\r", "alignment"},
    {"Program",           0x0700, 0, 0, 0,          "PROGRAM: SRR0=HERE SRR1=00009032\r",                  "program"},
    {"EmptySlot",         0x0A00, 0, 0, 0,          "PROGRAM: SRR0=HERE SRR1=00009032\r",                  "program"},
    {"UnknownSystemCall", 0x0C00, 0, 0, 5,          "R00: 00000005 ",                                      "system call"},
    {"Breakpoint",        0x1300, 0, 0, 0,          "",                                                    "iabrkpt"},
    {"SystemManagement",  0x1400, 0, 0, 0,          "",                                                    "smi"},
};
// clang-format on

class FatalExceptionTest : public CardTest, public testing::WithParamInterface<Fatal> {};

TEST_P(FatalExceptionTest, PrintsTheStateAndPanics) {
    static u32 code[64];
    // The middle of the array, so that there is readable memory on both sides of the interrupted
    // address.
    const u32 here = to_address(code + 32);
    const Fatal& f = GetParam();
    expect_panic("panic[test]: " + std::string(f.reason), [&] {
        exception_frame frame{};
        frame.srr0 = here;
        frame.srr1 = f.srr1;
        frame.gpr[0] = f.r0;
        // Set before the exception is raised, since the handler reports what these registers hold.
        spr_write(SPR_DSISR, f.dsisr);
        spr_write(SPR_DAR, 0x1234);
        board::cpu_raise(f.vector, frame);
    });
    std::string line = f.line;
    // The address of the array is not known when the table is written, so it is filled in here.
    if (const size_t at = line.find("HERE"); at != std::string::npos) line.replace(at, 4, hex(here));
    EXPECT_TRUE(printed(line)) << console();
}

INSTANTIATE_TEST_SUITE_P(, FatalExceptionTest, testing::ValuesIn(fatal),
                         [](const auto& info) { return info.param.name; });

TEST_F(ExceptionTest, AJumpToNowhereIsAnInstructionStorageException) {
    expect_panic("panic[test]: isi", [] { board::cpu_wild_access(0x10, 0x10, 0); });
    EXPECT_TRUE(printed("\nISI: SRR0=00000010 SRR1=08009032\r"));
}

TEST_F(ExceptionTest, TraceLogsEachStepAndGoesOn) {
    run([] {
        exception_frame frame{};
        frame.srr0 = 0x1000;
        frame.ctr = 3;
        frame.gpr[0] = 4;
        clear_console();
        // The handler must return here, or the check below is never reached.
        board::cpu_raise(0xD00, frame);
        EXPECT_EQ(lines(), "nia=00001000 msr=00009032 ctr=00000003 r0=00000004\n");
    });
}

TEST_F(ExceptionTest, RegisterDumpShowsTheInterruptedStateAndItsFrames) {
    EXPECT_EQ(end_of_boot([] {
                  exception_frame frame{};
                  for (u32 i = 0; i < 32; ++i) frame.gpr[i] = i;
                  frame.ctr = 0xA;
                  frame.xer = 0xB;
                  frame.cr = 0xC;
                  clear_console();
                  register_dump(&frame);
                  // R01 is printed as 0 although gpr[1] holds 1, so the dump does not take the
                  // stack pointer from gpr[1]. With back_chain still 0, no stack frames follow the
                  // registers.
                  EXPECT_EQ(lines(),
                            "R00: 00000000 00000000 00000002 00000003 00000004 00000005 00000006 00000007\n"
                            "R08: 00000008 00000009 0000000a 0000000b 0000000c 0000000d 0000000e 0000000f\n"
                            "R16: 00000010 00000011 00000012 00000013 00000014 00000015 00000016 00000017\n"
                            "R24: 00000018 00000019 0000001a 0000001b 0000001c 0000001d 0000001e 0000001f\n"
                            "CTR: 0000000a XER: 0000000b CR: 0000000c\n");

                  // Links the prepared frame to the real stack. The dump then follows the chain
                  // from this function's frame until it prints one whose back chain is 0.
                  frame.back_chain = to_address(__builtin_frame_address(0));
                  clear_console();
                  register_dump(&frame);
                  EXPECT_TRUE(printed("\n" + hex(frame.back_chain) + ": BC="));
                  EXPECT_TRUE(printed(": BC=00000000 LR="));
              }),
              board::End::FINISHED);
}

TEST_F(ExceptionTest, MemoryDumpShowsALineOnEachSide) {
    run([] {
        alignas(32) static u32 words[24];
        for (u32 i = 0; i < 24; ++i) words[i] = i;
        struct {
            // The figures fit 32 bytes to each side, widened to whole lines of 32. From words + 8
            // that is bytes 0 to 64, or 16 words; from words + 9 it is 4 to 68, widened to 0 to
            // 96, or 24 words.
            u32 address, first, count;
        } const cases[] = {{to_address(words + 8), 0, 16}, {to_address(words + 9), 0, 24}};
        for (const auto& c : cases) {
            std::string expected;
            for (u32 i = c.first; i < c.first + c.count; ++i)
                expected += hex(to_address(words + i)) + ": " + hex(i) + "\n";
            clear_console();
            memory_dump(c.address);
            EXPECT_EQ(lines(), expected);
        }
    });
}

TEST_F(ExceptionTest, MemoryDumpReadsBetweenVariables) {
    run([] {
        u32 local = 0x12345678;
        memory_dump(to_address(&local));
        // The neighbouring words are whatever the stack holds, so only the variable's own line is
        // compared.
        EXPECT_TRUE(printed(hex(to_address(&local)) + ": 12345678\r"));
    });
}

// ---- The page table, searched by software

alignas(64) static pte groups[2][8];
constexpr u32 MISSED = 0x90000000, COMPARE = PTE_VALID | 0x1234;
constexpr u32 FETCH_MISS = 0x1000, LOAD_MISS = 0x1100, STORE_MISS = 0x1200;

// Does what the processor does on a translation miss: it puts the address and the word to look for
// into the instruction or the data registers, depending on the vector, and the addresses of both
// groups into the hash registers. The handler finds its input only there.
static void miss(u32 vector) {
    const bool fetch = vector == FETCH_MISS;
    spr_write(fetch ? SPR_IMISS : SPR_DMISS, MISSED);
    spr_write(fetch ? SPR_ICMP : SPR_DCMP, COMPARE);
    spr_write(SPR_HASH1, to_address(groups[0]));
    spr_write(SPR_HASH2, to_address(groups[1]));
    exception_frame frame{};
    board::cpu_raise(vector, frame);
}

TEST_F(ExceptionTest, TheTableSearchLoadsTranslationsAndMarksThem) {
    run([] {
        alignas(4096) static u32 page[1024];
        page[0] = 42;
        const u32 translation = to_address(page) | MM_READ_WRITE;
        struct {
            // The slots include the first and the last of a group, to catch a search that starts
            // late or stops early. A store must mark the page as changed too, and the last case is
            // found only after the whole primary group has failed.
            u32 vector, group, slot, compare, marks;
        } const cases[] = {{FETCH_MISS, 0, 3, COMPARE, PTE_REFERENCED},
                           {LOAD_MISS, 0, 0, COMPARE, PTE_REFERENCED},
                           {STORE_MISS, 0, 7, COMPARE, PTE_REFERENCED | PTE_CHANGED},
                           {LOAD_MISS, 1, 7, COMPARE | PTE_SECONDARY, PTE_REFERENCED}};
        for (const auto& c : cases) {
            // Clears what the case before left, which would match as well.
            for (auto& group : groups)
                for (pte& e : group) e = {};
            groups[1][0].first = COMPARE;  // a primary entry of another page that shares the group
            pte& entry = groups[c.group][c.slot];
            entry = {c.compare, translation};
            miss(c.vector);
            EXPECT_EQ(entry.second, translation | c.marks);
            EXPECT_EQ(io_read32(MISSED), 42u);
            // Drops the translation just loaded; otherwise the next case could read 42 through it
            // without a working search.
            tlbie(MISSED);
        }
    });
}

TEST_F(ExceptionTest, TheTableSearchRefusesAStoreToAReadOnlyPage) {
    expect_panic("panic[test]: dsi", [] {
        groups[0][3] = {COMPARE, MM_READ_ONLY};
        miss(STORE_MISS);
    });
    // 08000000 stands for the protection violation and 02000000 for a store. Nothing here writes
    // SPR_DAR, so the handler has to carry the missed address over from SPR_DMISS.
    EXPECT_TRUE(printed(" DSISR=0a000000 DAR=90000000\r"));
}

TEST_F(ExceptionTest, APageThatTheSearchMissesIsMapped) {
    run([] {
        constexpr u32 REGISTER = 0xE0002000;  // of a page that nobody has touched
        // Switches on the search by software, so that the first access to the page below goes
        // through the miss handlers.
        spr_write(SPR_HID0, spr_read(SPR_HID0) | HID0_STEN);
        io_write32(REGISTER, 0x12345678);
        EXPECT_EQ(io_read32(REGISTER), 0x12345678u);
    });
}

}  // namespace mv
