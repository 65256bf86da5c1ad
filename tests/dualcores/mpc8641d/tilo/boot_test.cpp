// From the configuration to the hand-over, with sound files and with damaged ones.
#include "dualcores/mpc8641d/tilo/image/boot.h"

#include <random>

#include "dualcores/mpc8641d/tilo/device_tree/dt_build.h"
#include "dualcores/mpc8641d/tilo/device_tree/dt_writer.h"
#include "dualcores/mpc8641d/tilo/image/elf.h"
#include "dualcores/mpc8641d/tilo/image/image.h"
#include "dualcores/mpc8641d/tilo/system_config.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "tests/dualcores/mpc8641d/tilo/boot_files.h"

namespace tilo {

using namespace std::literals;
using Texts = std::vector<std::string>;

class Boot : public LoaderTest {
  protected:
    static int boot_linux() { return load_linux("uImage", "rootfs_image", "linux.dtb"); }
    static int boot_runtime() { return system_boot(SystemConfig::instance(), 0); }
};

TEST_F(Boot, LinuxGetsItsKernelAndAFilledInTree) {
    environment = {
        "MAC0=02:00:00:00:00:0a",       "MAC1=02:00:00:00:00:0b", "MM_TEST=1", "L=7", "L_8=9", "EMPTY=",
        "LONG=" + std::string(130, 'x')};
    board::HandedKernel handed{};
    board::boot_hooks().on_kernel = [&](const board::HandedKernel& kernel) {
        handed = kernel;
        EXPECT_EQ(io_read32(0xD0000000 + 4 * 553), 0u);
    };
    run_loader([] {
        EXPECT_EQ(boot_linux(), 0);
        EXPECT_TRUE(ram(0, boot_file("kernel").size()) == boot_file("kernel"));
        EXPECT_TRUE(ram(0x0DFF9000, boot_file("rootfs").size()) == boot_file("rootfs"));
        EXPECT_TRUE(all_given_back());
    });
    EXPECT_EQ(handed.magic, 0x65504150u);
    auto get = [&](const std::string& what) { return host("fdtget " + what, handed.blob); };
    EXPECT_EQ(get("-tbx - /soc8641/ethernet@24000 mac-address /soc8641/ethernet@25000 mac-address"),
              "2 0 0 0 0 a\n2 0 0 0 0 b\n");
    EXPECT_EQ(get("-tx - /chosen linux,initrd-start /chosen linux,initrd-end"), "dff9000\ndfff525\n");
    EXPECT_EQ(get("-tbx - /chosen env_MM /chosen env_L"), "54 45 53 54\n37 38\n");
    EXPECT_EQ(get("-p - /chosen | grep env_ | sort"), "env_L\nenv_MAC0\nenv_MAC1\nenv_MM\n");
}

TEST_F(Boot, TheRuntimeGetsItsStackWithTheLockHeld) {
    environment = {"A=1", "RUNTIMEZYK=tftp:a-name-that-is-longer-than-thirty-two-bytes"};
    files[environment[1].substr(11)] = boot_file("runtime");
    board::boot_hooks().on_program = [&](const board::HandedProgram& program) {
        EXPECT_TRUE(program.is_runtime);
        EXPECT_EQ(program.arguments, (Texts{environment[1].substr(11), "comp:zyk.dtb"}));
        EXPECT_EQ(program.environment, environment);
        EXPECT_TRUE(ram(program.device_tree, 100) == boot_file("zyk.dtb").substr(0, 100));
        EXPECT_NE(io_read32(0xD0000000 + 4 * 553), 0u);
        EXPECT_EQ(ram(0x100020, 0xF00), std::string(0xF00, 0));
    };
    const board::End end = end_of_loader([] {
        std::fill_n(memory_at(0x100000), 0x1000, 0xEE);
        const char* many[66] = {};
        std::fill_n(many, 65, "X=1");
        EXPECT_EQ(start_program(0, nullptr, many, 0), -1);
        EXPECT_EQ(start_program(0, many + 32, nullptr, 0), -1);
        EXPECT_EQ(taken(), "Too many env defined[65 > 64]\n");
        boot_runtime();
    });
    EXPECT_EQ(end, board::End::LEFT) << "a program that returns goes to the monitor";
}

TEST_F(Boot, DamagedFilesAreRefusedWithTheirReason) {
    const std::string kernel = boot_file("uImage"), rootfs = boot_file("rootfs_image"),
                      elf = boot_file("runtime"), tree = boot_file("linux.dtb");
    constexpr size_t SIZE = 12, LOAD = 16, KINDS = 28, ADDRESS = 52 + 8, FILE_SIZE = 52 + 16;
    const struct {
        std::string name, bytes, message;
    } cases[] = {
        {"uImage", kernel.substr(0, 63), "COULD NOT READ HEADER"},
        {"uImage", with_word(kernel, 0, 1), "NOT AN IMAGE FILE"},
        {"uImage", kernel.substr(0, kernel.size() - 5), "ERROR DECOMPRESSING DATA -7"},
        {"uImage", with_word(kernel, 200, 0), "ERROR DECOMPRESSING DATA -4"},
        {"uImage", kernel.substr(0, 64) + host("head -c 8388609 /dev/zero | bzip2 -1"),
         "ERROR DECOMPRESSING"},
        {"uImage", with_word(kernel, KINDS, 1), "UNSUPPORTED COMPRESSION TYPE 1"},
        {"uImage", with_word(with_word(kernel, KINDS, 0), SIZE, 0x800001), "REQUESTED 8388609 READ 0"},
        {"uImage", with_word(kernel, LOAD, 0xFFC00000), "NOT IN A VALID MEMORY SEGMENT"},
        {"uImage", with_word(kernel, LOAD, 0x0D800001), "ALREADY CLAIMED"},
        {"rootfs_image", rootfs.substr(0, 164), "READ 100"},
        {"rootfs_image", with_word(rootfs, SIZE, 0), "UNABLE TO ALLOCATE 0 BYTE"},
        {"rootfs_image", with_word(rootfs, SIZE, 0x0E000001), "NOT IN A VALID MEMORY SEGMENT"},
        {"linux.dtb", tree.substr(0, tree.size() - 1), "NOT A WHOLE DEVICE TREE"},
        {"zyk.dtb", with_word(tree, 4, 0x4000), "failed to load device tree"},
        {"linux.dtb", tree_of("long = \"" + std::string(0x3000, 'x') + "\";"), "DEVICE TREE TOO LONG"},
        {"runtime", with_word(elf, 4, 0x01010100), "NOT A BIG-ENDIAN FILE"},
        {"runtime", with_word(elf, 16, 0x00030014), "NOT AN EXECUTABLE FILE"},
        {"runtime", elf.substr(0, 90), "FILE SHORTER THAN PROGRAM"},
        {"runtime", with_word(elf, ADDRESS, 0xFFFFFF00), "ILLEGAL ADDRESS ffffff00"},
        {"runtime", with_word(elf, ADDRESS, 0x0DFFFF00), "ILLEGAL ADDRESS 0dffff00"},
        {"runtime", with_word(elf, ADDRESS, 0x7FFEFF00), "ILLEGAL ADDRESS 7ffeff00"},
        {"runtime", with_word(elf, FILE_SIZE, 0x2000), "ILLEGAL ADDRESS"},
    };
    run_loader([&] {
        for (const auto& c : cases) {
            files = {{"comp:" + c.name, c.bytes}};
            EXPECT_LT(c.name == "runtime" || c.name == "zyk.dtb" ? boot_runtime() : boot_linux(), 0)
                << c.message;
            EXPECT_HAS(taken(), c.message);
            EXPECT_TRUE(all_given_back()) << c.message;
        }
        EXPECT_EQ(run_elf("comp:none", nullptr, 0), 0);

        files.clear();
        for (const int errors : {2, 3}) {
            board::boot_hooks().read_fails = [left = errors](u64 at) mutable {
                return at == 64 && left-- > 0;
            };
            EXPECT_EQ(boot_linux(), errors == 2 ? 0 : -1);
            EXPECT_TRUE(all_given_back());
        }
    });
}

TEST_F(Boot, PaddingMayGoPastWhatIsRead) {
    const auto padded = [](const char* name, const char* bytes) {
        return host("dtc -q -I dtb -O dtb -p "s + bytes, boot_file(name));
    };
    files["comp:system.conf"] = padded("system.conf", "8192");
    files["comp:linux.dtb"] = padded("linux.dtb", "12288");
    run_loader([&] {
        EXPECT_EQ(system_boot(SystemConfig::instance(), 1), 0);
        EXPECT_HAS(taken(), "TRANSFER CONTROL TO KERNEL");
        files["comp:system.conf"] = tree_of("machine { long = \"" + std::string(0x2000, 'x') + "\"; };");
        EXPECT_EQ(SystemConfig::instance().parse(), -1);
        EXPECT_HAS(taken(), "\nError: the system config is too long\n");
    });
}

TEST_F(Boot, AnOverlongNoteEndsTheWalkOfItsSegment) {
    constexpr size_t TYPE = 52, OFFSET = TYPE + 4, FILE_SIZE = TYPE + 16;
    const std::string elf = boot_file("runtime"), note = with_word(std::string(24, 0), 0, 0xFFFFFFF0);
    files["notes"] =
        with_word(with_word(with_word(elf, TYPE, 4), OFFSET, u32(elf.size())), FILE_SIZE, 24) + note;
    end_of_loader([] { run_elf("notes", nullptr, 0); });
    EXPECT_HAS(lines(), "pt note\n");
    EXPECT_HAS(lines(), "LOAD COMPLETED");
}

TEST_F(Boot, ThousandsOfDamagedFilesDoNoHarm) {
    const std::string kernel = boot_file("uImage").substr(0, 64) + host("seq 50 | bzip2 -1");
    const std::map<std::string, std::string> sound = {{"comp:uImage", kernel},
                                                      {"comp:rootfs_image", boot_file("rootfs_image")},
                                                      {"comp:linux.dtb", boot_file("linux.dtb")},
                                                      {"comp:system.conf", boot_file("system.conf")},
                                                      {"comp:runtime", boot_file("runtime")}};
    std::mt19937 random(19);
    run_loader([&] {
        std::fill_n(memory_at(LOADER_BASE), 0x1000, 0xA5);
        const char* too_many[34] = {};  // so that no program is started
        std::fill_n(too_many, 33, "");
        for (int round = 0; round < 4000; ++round) {
            files = sound;
            auto& [name, bytes] = *std::next(files.begin(), round % 5);
            for (u32 n = 1 + random() % 3; n; --n)
                bytes[random() % std::min<size_t>(bytes.size(), name == "comp:rootfs_image" ? 64 : 450)] ^=
                    char(random() % 2 ? random() : 1 << random() % 8);
            if (random() % 8 == 0) bytes.resize(random() % bytes.size());
            if (name == "comp:system.conf") {
                SystemConfig::instance().parse();
                SystemConfig::instance().print();
            } else
                name == "comp:runtime" ? run_elf(name.c_str(), too_many, 0) : boot_linux();
            ASSERT_TRUE(all_given_back()) << round << taken();
            clear_console();
        }
        EXPECT_EQ(ram(LOADER_BASE, 0x1000), std::string(0x1000, char(0xA5)));
    });
}

TEST_F(Boot, TheConfigurationHasGapsAndRefusesWhatDoesNotFit) {
    const std::string longest(63, 'n');
    files["comp:system.conf"] = tree_of("machine { product = \"" + longest + R"(cut"; cores = <2>; };
        system@1 { os = "Linux"; image = ")" +
                                        longest + R"("; rootfs = "x)" + longest + R"("; comment = [41 42]; };
        system@3 { vm = "v"; os = "zyk"; image = "runtime"; };)");
    run_loader([&] {
        const SystemConfig& config = SystemConfig::instance();
        config.print_machine();
        EXPECT_EQ(taken(), "product name is: " + longest + "\nnumber of cores: 2\n");
        config.print_system(1);
        EXPECT_EQ(taken(),
                  "virtual system is /system@1\n\tvirtual machine is /system@1\n\toperate system is Linux\n"
                  "\timage is " +
                      longest + "\n");
        EXPECT_EQ(system_boot(config, 1), 0);
        EXPECT_HAS(taken(), "The system of Linux is not supported yet.");
        EXPECT_EQ(system_boot(config, 0), -1);
        EXPECT_HAS(taken(), "Error: invalid Core ID\nThere is not a valid operate system");
        EXPECT_EQ(system_boot(config, 3), -1) << "it names no device tree";
        EXPECT_TRUE(all_given_back());
        files["comp:runtime"] = "no program";
        EXPECT_EQ(system_boot_by_name(config, "v"), -1);
        EXPECT_TRUE(all_given_back());
        files.erase("comp:runtime");
        board::boot_hooks().on_program = [](const board::HandedProgram& program) {
            EXPECT_NE(io_read32(0xD0000000 + 4 * 553), 0u) << "the runtime frees it";
            board::card_end(program.device_tree ? board::End::RESET : board::End::FINISHED);
        };
        system_boot_by_name(config, "v");
        FAIL() << lines();
    });
}

TEST_F(Boot, TheBuiltTreeIsOneThatOthersRead) {
    std::string blob;
    board::boot_hooks().on_kernel = [&](const board::HandedKernel& kernel) {
        blob = kernel.blob;
        dt_dump(memory_at(kernel.device_tree));
    };
    run_loader([] { EXPECT_EQ(load_linux_built_dt("uImage", "rootfs_image"), 0); });
    const std::string source = host("dtc -f -I dtb -O dts 2>/dev/null", blob);
    for (const char* piece :
         {"reg = <0x00 0x80000000>;", "mac-address = [02 00 00 00 00 02];", "phy3: ethernet-phy@3 {",
          "phy-handle = <0x14>;", "linux,initrd-end = <0xdfff525>;",
          "interrupts = <0x25 0x02 0x26 0x02 0x27 0x02>;", "\t32-bit;"})
        EXPECT_HAS(source, piece);
    EXPECT_HAS(lines(),
               "+ \n    model = \"MPC8641 7190PROC\"\n    compatible = \"mpc86xx\" \"fsl,mpc8641hpcn\"\n"
               "    #address-cells = < 00000001 >\n");
    EXPECT_HAS(lines(), "    }\nRESERVED MEMORY LIST:\n");
}

}  // namespace tilo
