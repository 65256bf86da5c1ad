#include "dualcores/mpc8641d/tilo/cli/cli.h"

#include "board/host/core_link.h"
#include "board/processor/clock.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "mpi/mpi.h"
#include "mpi/region.h"
#include "mpi/shm.h"
#include "tests/dualcores/mpc8641d/tilo/boot_files.h"

namespace tilo {

class CommandLine : public LoaderTest {
  protected:
    static std::string answer(const std::string& keys) {
        clear_console();
        type(keys + "\rexit\r");
        Cli::instance().run();
        return taken();
    }
};

TEST_F(CommandLine, EachTitleDoesItsWork) {
    const std::pair<const char*, const char*> cases[] = {
        {"help", "=>quit:Exit/quit command\n\n=>cpu:"},
        {"help md.w", "\n    md.w address\n"},
        {"help -d", "=>reg: Registers command\n\tThis function displays register values\n\treg [pic]\n"},
        {"HELP  me", "Invalid command: HELP me \n"},
        {"test tl", "image loaded, error[0]\nKERNEL RETURNED"},
        {"test tl 101", "LOAD FILE RETURNED"},
        {"test message 4", "message slot[4] too big"},
        {"reset hard", "asserted again..."},
        {"cpu 1 7", "Disable cpu core 1(False): Start"},
        {"linux uImage rootfs_image linux.dtb", "TRANSFER CONTROL TO KERNEL"},
        {"load byid 1", "TRANSFER CONTROL TO KERNEL"},
        {"load byname management", "TRANSFER CONTROL TO KERNEL"},
        {"boot tftp:none zyk.dtb", "COULD NOT OPEN FILE[tftp:none]"},
        {"env show SN", "SN = 000001\n"},
        {"env", "\n  0 PROD=MV-5\n"},
        {"env set X 1", "=>env set X 1\n=>"},
        {"mm.l 1000000\r11223344\r\r-\r55667788\r.", "01000008: 00000000?-"},
        {"mm.w 1000002\rabcd\rq", "01000004: 5566?"},
        {"mm\r99\rq\rmm.b\rq", "01000005: 66?q"},
        {"mm.l 101000000", "101000000: an address has 32 bits\n=>"},
        {"md 0x101000000", "0x101000000: an address has 32 bits\n=>"},
        {"md.l 0x0001000000 2", "01000000: 1122abcd 99667788"},
        {"md.w 1000000 2", "01000000: 1122 abcd"},
        {"md.b 1000000 2\rmd 1000002 1", "01000002: ab "},
        {"reg", "LBC_BASE+LCRR @ 000050d4"},
        {"reg pic", "PIC_BASE @ 00041020"},
        {"system get", "number of cores: 2\nVirtual System: /system@0\n\tVirtual Machine: video\n"},
        {"system get device-tree 1", "device tree name is: linux.dtb"},
        {"system get device_tree 0", " Syntax Error:"},
        {"system get rootfs 0", "There is not a Root File System"},
        {"system get vm 2", "There is not a this number of Virtual System"},
        {"cache enable\rreg", "L2CR = 80000000"},
        {"mpi test1 lock 7\rmd.l d000001c 1", "ffffffff"},
        {"mpi test1 lock 262144", "number range 0-262144"},
        {"mpi test2 0\rmpi test3 8\rmd.l d0100300 1", "00001390"},
        {"shm show 1", "Show share memory pool [1]"},
        {"shm set a\rshm set b", "interrupt not cleared"},
    };
    run_loader([&] {
        core_bring_up();
        for (const auto& [keys, shown] : cases) EXPECT_HAS(answer(keys), shown);
        EXPECT_TRUE(all_given_back());
    });
}

TEST_F(CommandLine, EditsLinesAndRemembersThem) {
    static std::vector<std::string> got;
    static const Cli_command note{"n", [](const Cli_command&, Words w) {
                                      got.emplace_back(w.back());
                                      return 0;
                                  }};
    run_loader([] {
        Cli::instance().add_command(&note);
        const std::string up = "\33[A", down = "\33[B";
        answer("n 1\rn\t2x\b\r" + up + up + up + "\r" + up + up + down + "0\r" + up + down + "n " +
               std::string(200, 'y'));
        EXPECT_EQ(got, (std::vector<std::string>{"1", "2", "1", "10", std::string(125, 'y')}));
        EXPECT_HAS(answer("\1\177"), "=>^A\b\b  \b\b\n");
    });
}

TEST_F(CommandLine, RefusesACommandTooMany) {
    Cli cli;
    const Cli_command some{"some", nullptr}, last{"last", nullptr};
    for (int i = 0; i < 100; ++i) EXPECT_EQ(cli.add_command(&some), 0);
    EXPECT_EQ(cli.add_command(&last), -1);
    EXPECT_EQ(cli.find_command("last"), nullptr);
}

TEST_F(CommandLine, HandlersRunInTheInterrupt) {
    run_loader([] {
        answer("test bsp\rtest ipi\rtest uart");
        msr_enable();
        ccsr_write(0x40040, 1);
        EXPECT_EQ(taken(), "ipi0 isr...\n");
        type("h");
        cpu_relax();
        EXPECT_EQ(taken(), "duart isr...\nread in URBR[0x68]\nread in UIER[0x1]\n");
        EXPECT_HAS(answer("elp md.w"), "=>help md.w\nTo display") << "the keys are still the command line's";
    });
}

// The handler takes the same lock, so it must not come while the command has it.
TEST_F(CommandLine, AMessageWaitsForTheCopyThatItFinds) {
    run_loader([] {
        core_bring_up();
        answer("test bsp\rtest message 0");
        msr_enable();
        u32 length = 100;
        const int handle = mpi_shm_open("region", &length);
        ASSERT_GE(handle, 0);
        shm_write(shm_region(u32(handle)) + REGION_OPENED_BY, 3);  // the other core too
        system_lock(MPI_LOCK_POOLS);                               // as the other core does
        board::Event message([] { board::core_link().message_write(0, 1); });
        board::Event release([] { store_be32(board::core_link().memory() + 4 * MPI_LOCK_POOLS, 0); });
        message.in(20 * board::TICKS_PER_US);
        release.in(90 * board::TICKS_PER_US);
        char text[100];
        clear_console();
        mpi_shm_get(handle, text, sizeof text, 1, nullptr);
        cpu_relax();
        EXPECT_HAS(taken(), "was not updated by peer\nNo channel registers for this channel\n");
    });
}

TEST_F(CommandLine, ResetsTheSystem) {
    EXPECT_EQ(end_of_loader([] { answer("reset"); }), board::End::RESET);
    EXPECT_HAS(lines(), "=>reset\nperforming software initiated hardware reset\n");
}

}  // namespace tilo
