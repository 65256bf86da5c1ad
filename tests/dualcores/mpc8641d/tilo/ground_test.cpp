// Regions, the monitor's services, the line editor, the store, the memory test and FPGA loading.
#include <algorithm>
#include <cstring>

#include "board/chips/flash.h"
#include "board/processor/bus.h"
#include "dualcores/mpc8641d/tilo/env_store.h"
#include "dualcores/mpc8641d/tilo/fpga_load.h"
#include "dualcores/mpc8641d/tilo/line_editor.h"
#include "dualcores/mpc8641d/tilo/monitor.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "fs/flash/flash.h"
#include "tests/dualcores/mpc8641d/tilo/boot_files.h"
#include "zyk/kernel.h"
#include "zyk/panic.h"

namespace tilo {

using namespace std::literals;
using Ground = LoaderTest;

TEST_F(Ground, RegionsNeverOverlapOrLeaveTheMemory) {
    run_loader([] {
        mem_region before{nullptr, 0x0D000000, LOADER_BASE}, a, b, c;
        EXPECT_EQ(mem_claim(&before), -1);
        --before.end;
        EXPECT_EQ(mem_claim(&before), 0);
        mem_alloc(&a, 1, 0x1000);
        mem_alloc(&b, 0x0D000000 - 0x1000, 0x1000);
        mem_alloc(&c, 0x1000, 0x1000);
        EXPECT_EQ(std::tuple(a.start, b.start, c.start), std::tuple(0u, 0x1000u, 0x0E136000u));
        mem_release(&c);
        clear_console();
        for (const u32 size : {0u, 0x80000000u - 0x0E136000 + 1, 0xFFFFFFFFu})
            EXPECT_EQ(mem_alloc(&c, size, 0x1000), -1) << size;
        mem_release(&c);
        EXPECT_HAS(taken(), "FREE FAILED");
    });
}

// On the real card a slip here is a dead board.
TEST_F(Ground, TheBringUpOpensAllMemory) {
    static std::string writes;
    struct Recorder : board::Device {
        Recorder(u32 first, u32 bytes) : start(first) { board::bus_attach(*this, 0xE0000000 + first, bytes); }
        u64 read(u64, unsigned) override { return 0; }
        void write(u64 offset, unsigned, u64 value) override {
            writes += hex(start + u32(offset)) + "=" + hex(u32(value)) + " ";
        }
        const u32 start;
    };
    static constexpr u32 BATS[] = {528, 560, 536, 568};  // four pairs each: IBAT0, IBAT4, DBAT0, DBAT4
    run_loader([] {
        Recorder windows(0xC00, 0x100), more_windows(0xD00, 0x100), first_controller(0x2000, 0x1000),
            second_controller(0x6000, 0x1000);
        for (const u32 bat : BATS)
            for (u32 i = 0; i < 8; ++i) spr_write(bat + i, 0);
        core_bring_up();
        EXPECT_EQ(writes,
                  "00000c28=00000000 00000c30=80f0001d 00000c48=00040000 00000c50=8160001d "
                  "00002000=0000007f 00006000=0040007f ");
        std::string translations;
        for (const u32 bat : BATS)
            for (u32 i = 0; i < 8; ++i)
                if (const u32 value = spr_read(bat + i))
                    translations += std::to_string(bat + i) + "=" + hex(value) + " ";
        EXPECT_EQ(translations,
                  "560=30001fff 561=30000012 562=40007fff 563=40000012 "    // IBAT4 and IBAT5
                  "570=30001fff 571=30000012 572=40007fff 573=40000012 ");  // DBAT5 and DBAT6
    });
}

TEST_F(Ground, TheMonitorsTableIsUsedOnlyWhenItIsWhole) {
    run_loader([] {
        static u32 address, size;
        const dt_driver drivers[] = {
            {"memory", [](u32 node) { monitor_get_reg(node, "reg", &address, &size); }}};
        dt_probe_children("/", drivers, 1);
        EXPECT_EQ(taken(), "/memory matches memory driver\n");
        EXPECT_EQ(size, 0x80000000u);

        *static_cast<uintptr_t**>(boot_auxv)[1] = 26;
        EXPECT_EQ(monitor_open("comp:runtime"), 0u);
        puts("lost");
        EXPECT_EQ(taken(), "");
    });
}

TEST_F(Ground, SegmentsAndCellsBeyondTheirTablesAreRefused) {
    constexpr size_t GETPROPLEN = 5, GETPROP = 6;
    auto* const five_segments = +[](u32, const char*) { return 5 * 8; };
    auto* const ten_cells = +[](u32, const char* name, u32 offset, void* to, u32) {
        if (name == "device_type"s) return int(std::strlen(std::strcpy(static_cast<char*>(to), "memory")));
        if (name != "reg"s) {
            store_be32(to, 5);
            return 4;
        }
        store_be64(to, u64(offset) << 52 | 0x1000);
        return 8;
    };
    run_loader([&] {
        uintptr_t* services = static_cast<uintptr_t**>(boot_auxv)[1];
        services[GETPROPLEN] = uintptr_t(five_segments);
        services[GETPROP] = uintptr_t(ten_cells);
        memory_map_init();
        EXPECT_EQ(memory_map.segment_count, 4u);
        mem_region fourth{nullptr, 0x1800000, 0x1800FFF}, fifth{nullptr, 0x2000000, 0x2000FFF};
        EXPECT_EQ(mem_claim(&fourth), 0);
        EXPECT_EQ(mem_claim(&fifth), -1);
        EXPECT_EQ(monitor_get_reg(monitor_finddevice("/memory"), "reg", nullptr, nullptr), -1);
    });
}

TEST_F(Ground, TheLineEditor) {
    const struct {
        std::string keys, line;
        int bells;
    } cases[] = {
        {"ab\33[DX", "aXb", 0},
        {"abc\1\4", "bc", 0},
        {"abc\b", "ab", 0},
        {"abc\2\13", "ab", 0},
        {"abc\33[D\24", "acb", 0},
        {"abc\24", "abc", 1},
        {"b\33[1~a\33[4~c", "abc", 0},
        {"a\33[3~", "a", 1},
        {"\33x", "x", 1},
        {"abcde", "abcd", 1},
        {"a\33[" + std::string(40, '1') + "~b", "ab", 1},
    };
    run_loader([&] {
        for (const auto& c : cases) {
            char line[5];
            type(c.keys + "\r");
            EXPECT_EQ(line_edit_read("?", line, sizeof line), c.line);
            EXPECT_EQ(std::ranges::count(taken(), '\a'), c.bells) << c.keys;
        }
    });
}

static void store_holds(const std::string& bytes) {
    std::fill_n(board::flash_bytes() + 0x10000, 0x10000, 0xFF);
    std::ranges::reverse_copy(bytes, board::flash_bytes() + 0x20000 - bytes.size());
}

TEST_F(Ground, TheStoresLastWholeRecordDecides) {
    const std::pair<std::string, std::string> cases[] = {
        {"", "unset"},
        {"A=1\0A=2\0"s, "2"},
        {"A=1\0A\35\0"s, "unset"},
        {"AB=x\0"s, "unset"},
        {"A=1\0A=2"s, "1"},
        {"A\0A=345678\0"s, "345"},
        {std::string(0x10000, 'A'), "unset"},
    };
    run_loader([&] {
        for (const auto& [bytes, value] : cases) {
            store_holds(bytes);
            char buffer[4];
            EXPECT_EQ(env_get_into_or("A", buffer, sizeof buffer, "unset"), value);
        }
        store_holds("A=1\0C=5,67\0A=2\0B\35x\0"s);
        EXPECT_EQ(std::pair(env_get_number(1), env_get_number(2)), std::pair(67u, 0u));
        char *entries[5], texts[32];
        ASSERT_EQ(env_list(entries, 1, 5, texts, sizeof texts), 3u);
        EXPECT_EQ(entries[1] + " "s + entries[2], "A=2 C=5,67");
    });
}

TEST_F(Ground, TheStoreIsMendedAndNeverWrittenPastItsEnd) {
    struct NeverLockedDown : board::Device {  // the driver would lock the store's block until the next reset
        u64 read(u64 offset, unsigned size) override { return board::flash().read(0x10000 + offset, size); }
        void write(u64 offset, unsigned size, u64 value) override {
            board::flash().write(0x10000 + offset, size, value == 0x002F002F ? 0x00010001 : value);
        }
    } block;
    run_loader([&] {
        board::bus_attach(block, 0xF0010000, 4);
        flash_init(0xF0000000, 0x08000000);
        flash_unlock_block(0x10000);
        store_holds("A=1\0B=cut"s);
        env_set("C", "3");
        env_write("A", nullptr, ENV_CANCELLED);
        std::string bytes(reinterpret_cast<char*>(board::flash_bytes()) + 0x20000 - 15, 15);
        std::ranges::reverse(bytes);
        EXPECT_EQ(bytes, "A\0351\0B\0cut\0C=3\0\xFF"s);

        store_holds(std::string(0x10000 - 5, 'x') + '\0');
        EXPECT_EQ(env_set("A", "12"), -1);
        EXPECT_EQ(env_set("A", "1"), 0);
        EXPECT_STREQ(env_get("A"), "1");
    });
}

TEST_F(Ground, TheMemoryTestHaltsAtAStuckBit) {
    struct Stuck : board::Device {
        u64 word = 0;
        u64 read(u64, unsigned) override { return word | 0x100; }
        void write(u64, unsigned, u64 value) override { word = value; }
    } stuck;
    const board::End end = end_of_loader([&] {
        memory_test(0x100);
        EXPECT_TRUE(
            taken().ends_with("bad: 0000000000000000\nhi:  0000000000000000\nlo:  0000000000000000\n"));
        board::bus_attach(stuck, 0x3F800000 + 5 * 0x800 + 8, 8);
        memory_test(0x100);
    });
    EXPECT_EQ(end, board::End::RESET) << "by the watchdog";
    EXPECT_HAS(lines(), "Flush 127\nbad: 0000000000000100\n");
}

TEST_F(Ground, AnFpgaTakesEitherBitOrder) {
    const std::string start(48, '\0'), rest(600, '\0');
    files = {{"new", start + "\xAA\x99\x55\x66\x80" + rest},
             {"old", start + "\x55\x99\xAA\x66\x01" + rest},
             {"bad", rest},
             {"empty", ""}};
    run_loader([&] {
        board::ProgrammedFpga& fpga = board::programmed_fpga();
        for (const char* path : {"new", "old"}) {
            EXPECT_EQ(cpld_fpga_load("f", path), 0);
            EXPECT_TRUE(fpga.received == files["new"] + std::string(128, '\xFF') && fpga.finished);
        }
        for (const char* path : {"bad", "empty"}) EXPECT_EQ(cpld_fpga_load("f", path), 1);
        EXPECT_EQ(cpld_fpga_load("f", "none"), -1);
        fpga.refuses_after = 100;
        EXPECT_EQ(cpld_fpga_load("f", "new"), 1);
        EXPECT_HAS(lines(), "init low or busy near offset 512, status 0x0");
    });
}

TEST_F(Ground, APanicGoesBackToTheMonitor) {
    EXPECT_EQ(end_of_loader([] { panic("test"); }), board::End::RESET);
    EXPECT_HAS(lines(), "END OF LINE\nperforming software initiated hardware reset\n");
}

TEST_F(Ground, AFailedAssertionHalts) {
    const board::End end = end_of_loader([] {
        board::bus_attach(board::plain_registers(1), 0xE00E000C, 1);
        check_cpu();
    });
    EXPECT_EQ(end, board::End::TIME_UP);
    EXPECT_HAS(lines(), "function \"void check_cpu()\"\nABORT\n");
}

}  // namespace tilo
