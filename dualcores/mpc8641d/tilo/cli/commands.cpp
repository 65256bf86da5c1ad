// The commands of the loader's command line: what each does, then one table with their help.
#include <cstring>

#include "bsp/boot_env.h"
#include "bsp/register_dump.h"
#include "dualcores/mpc8641d/tilo/cli/cli.h"
#include "dualcores/mpc8641d/tilo/cli/interrupt_tests.h"
#include "dualcores/mpc8641d/tilo/image/boot.h"
#include "dualcores/mpc8641d/tilo/image/elf.h"
#include "dualcores/mpc8641d/tilo/image/image.h"
#include "dualcores/mpc8641d/tilo/line_editor.h"
#include "dualcores/mpc8641d/tilo/system_config.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "mpi/channel.h"
#include "mpi/core_control.h"
#include "mpi/debug_tools.h"
#include "mpi/shm.h"
#include "zyk/kernel.h"

namespace tilo {

using Self = const Cli_command&;

static bool is(Words w, u32 i, const char* text) { return i < w.size() && !std::strcmp(w[i], text); }
static s32 number(Words w, u32 i) { return i < w.size() ? mv::strtol(w[i], nullptr, 10) : 0; }
static int answer(int result, const char* text) {
    puts(text);
    return result;
}
static int usage(Self self) {
    self.parameter_help();
    return -1;
}
static int syntax_error(Self self, int result, const char* text) {
    puts(text);
    self.detail_help();
    return result;
}

static int do_help(Self, Words w) {
    const Cli& cli = Cli::instance();
    if (w.size() != 2) return cli.print_command_list();
    if (is(w, 1, "-d")) return cli.print_detail_help_all();
    if (is(w, 1, "-b")) return cli.print_brief_help_all();
    const Cli_command* command = cli.find_command(w[1]);
    if (!command) return cli.print_command_list();
    command->detail_help();
    return 0;
}

static int do_exit(Self, Words) { return answer(Cli::EXIT, "Exit/quit command line interface"); }

static int do_env(Self, Words w) {
    if (w.size() < 2)
        puts("=== print environment variables ===");
    else if (!is(w, 1, "show"))
        return 0;
    if (w.size() > 2) {
        const char* value = boot_getenv(w[2]);
        value ? kprintf("%s = %s\n", w[2], value) : kprintf("%s is not set\n", w[2]);
        return 0;
    }
    kprintf("environ = %p\n", to_address(boot_envp));
    for (u32 i = 0; boot_envp[i]; ++i) kprintf(" %2u %s\n", i, boot_envp[i]);
    return 0;
}

// ---- The processor and its memory

static int do_test(Self, Words w) {
    puts("Testing command: ");
    if (is(w, 1, "int")) {
        puts("turn on interrupt...");
        msr_enable();
    }
    if (is(w, 1, "ipi")) ipi0_irq_install();
    if (is(w, 1, "bsp")) tilo::bsp_init();
    if (is(w, 1, "uart")) duart_irq_install();
    if (is(w, 1, "message") && w.size() > 2) message_int_init(u32(number(w, 2)));
    if (is(w, 1, "tl")) {
        if (w.size() > 2) kprintf("load image, level[%d]\n", number(w, 2));
        number(w, 2) > 100 ? test_load_file("rootfs_image") : test_load_kernel("uImage");
    }
    return 0;
}

static int do_reset(Self, Words w) {
    if (w.size() < 2) system_reset();
    if (is(w, 1, "hard")) {
        hreset_peer();
        return 0;
    }
    if (is(w, 1, "soft")) {
        sreset_peer();
        return 0;
    }
    return answer(0, "Unknown option, available options are: hard|soft or no parameter for system reset");
}

static int do_reg(Self, Words w) {
    puts("Print registers:");
    is(w, 1, "pic") ? dump_pic_registers() : dump_cpu_registers();
    return 0;
}

static int do_cpu(Self, Words w) {
    const bool disable = number(w, 2) == 0;
    kprintf("Disable cpu core %d(%s): Start\n", number(w, 1), disable ? "True" : "False");
    ecm_set_core_enable(u32(number(w, 1)), disable);
    kprintf("Disable cpu core %d: Done\n", number(w, 1));
    return 0;
}

static int do_cache(Self self, Words w) {
    is(w, 1, "enable") ? cache_enable() : self.parameter_help();
    return 0;
}

static int do_md(Self, Words w) { return do_mem_display(0, int(w.size()), w.data()); }

static int do_mem_modify(Self self, Words w) {
    static u32 address;
    const u32 unit = u32(size_suffix(self.title, 1));
    if (w.size() > 1 && !parse_address(w[1], &address)) return 0;
    for (char line[1024];; address += std::strcmp(line, "-") ? unit : -unit) {
        const u32 old = unit == 4 ? io_read32(address) : unit == 2 ? io_read16(address) : io_read8(address);
        kprintf("%08lx: %0*x", address, 2 * unit, old);
        line_edit_read("?", line, sizeof line);
        if (!line[0] || !std::strcmp(line, "-")) continue;
        const char* end;
        const u32 value = parse_number(line, &end, 16);
        if (*end) return 0;
        if (unit == 4) io_write32(address, value);
        if (unit == 2) io_write16(address, u16(value));
        if (unit == 1) io_write8(address, u8(value));
    }
}

// ---- Booting

static int do_linux(Self, Words w) {
    if (w.size() == 4) {
        puts("Starting Linux:");
        return load_linux(w[1], w[2], w[3]);
    }
    puts("Error: Please following syntax like below:");
    return answer(0, "Syntax: linux image_name rootfs_name device-tree_name");
}

static int do_load(Self self, Words w) {
    const SystemConfig& config = SystemConfig::instance();
    if (w.size() < 3) return system_boot(config, cpu_core_id() != 0);
    if (is(w, 1, "byid")) return system_boot(config, u32(number(w, 2)));
    if (is(w, 1, "byname")) {
        system_boot_by_name(config, w[2]);
        return -1;
    }
    return syntax_error(self, 0, "Syntax error:");
}

static int do_boot(Self, Words w) {
    if (w.size() < 2) return answer(-1, "Please supply at lease the image name");
    char path[PATH_BYTES];
    strrcpy(path, w[1], sizeof path);
    const char* const argv[] = {path, nullptr};
    kprintf("Loading elf image: %s", path);
    if (w.size() == 2) {
        kprintf("\n");
        return run_elf(path, argv, 0);
    }
    kprintf("  with device tree: %s\n", w[2]);
    return load_zyk(path, argv, w[2]);
}

// clang-format off
static constexpr struct {
    const char *name, *found, *missing;
} components[] = {
    {"os",          "os name",          "Operate System"},
    {"image",       "image name",       "image"},
    {"device-tree", "device tree name", "Device Tree"},
    {"rootfs",      "rootfs name",      "Root File System"},
    {"comment",     "comment",          "Comment"},
};
// clang-format on

static int system_get_of_one(Self self, Words w) {
    const SystemConfig& config = SystemConfig::instance();
    const u32 index = u32(number(w, 3));
    if (is(w, 2, "vm"))
        return config.print_system(index) < 0 ? answer(-1, "There is not a this number of Virtual System")
                                              : 0;
    for (const auto& component : components) {
        if (!is(w, 2, component.name)) continue;
        ConfigText text;
        const int result = config.get_component(index, component.name, text);
        result < 0 ? kprintf("There is not a %s\n", component.missing)
                   : kprintf("%s is: %s\n", component.found, text);
        return result;
    }
    return syntax_error(self, 0, " Syntax Error:");
}

static int do_system(Self self, Words w) {
    const SystemConfig& config = SystemConfig::instance();
    const bool boot = is(w, 1, "boot"), get = is(w, 1, "get");
    switch (w.size()) {
        case 1:
            puts("Please input system commands");
            self.brief_help();
            return -1;
        case 2:
            if (boot) return answer(0, "Error: Please follow syntax like below:\nSyntax: system boot vm_id ");
            if (get) return config.print();
            self.brief_help();
            break;
        case 3:
            if (boot) return system_boot(config, u32(number(w, 2)));
            if (!get) break;
            if (is(w, 2, "machine")) return config.print_machine();
            return is(w, 2, "vs") ? config.print_systems() : syntax_error(self, -1, " Syntax Error:");
        case 4:
            if (boot) self.detail_help();
            return get ? system_get_of_one(self, w) : 0;
    }
    return answer(0, "Error: Input too many parameters!!!");
}

// ---- The other core

constexpr u32 DEFAULT_COUNT = 5000;

static int do_mpi(Self self, Words w) {
    if (is(w, 1, "test2") || is(w, 1, "test3")) {
        constexpr u32 COUNTER = 0x300 / 4;  // a word of the pool area behind its control record
        if (number(w, 2) < 0) return usage(self);
        const u32 count = number(w, 2) ? u32(number(w, 2)) : DEFAULT_COUNT;
        const auto test = is(w, 1, "test2") ? mpi_counter_test_locked : mpi_counter_test_unlocked;
        for (u32 i = 0; i < count; ++i, watchdog_strobe()) test(1, COUNTER);
        return 0;
    }
    const u32 lock = u32(number(w, 3));
    if (!is(w, 1, "test1") || lock >= mpi_get_system_regions()) return usage(self);
    if (is(w, 2, "lock")) {
        kprintf("Lock semaphore: %d\n", lock);
        system_lock(lock);
        return 0;
    }
    if (is(w, 2, "unlock")) {
        kprintf("Unlock semaphore: %d\n", lock);
        system_unlock(lock);
        return 0;
    }
    return usage(self);
}

static int do_shm(Self self, Words w) {
    auto outcome = [](int bytes) { return bytes > 0 ? 0 : -2; };
    if (is(w, 1, "control")) {
        print_control_info();
        return 0;
    }
    if (is(w, 1, "get")) return outcome(mpi_default_channel_print());
    if (w.size() > 2) {
        if (is(w, 1, "set")) return outcome(shm_send_text(w[2]));
        if (is(w, 1, "send")) return outcome(mpi_shm_send_message(w[2]));
        if (is(w, 1, "show")) {
            kprintf("Show share memory pool [%d]\n", number(w, 2));
            print_heap(u32(number(w, 2)));
            return 0;
        }
    }
    if (is(w, 1, "show")) print_all_heaps();
    return usage(self);
}

// ---- The table

static void reg_usage(const char* title) { kprintf("\t%s [pic]\n", title); }
static void cache_usage(const char* title) {
    kprintf("  Usage:\n    %s enable   --enable data cache\n", title);
}

static void mpi_usage(const char* title) {
    kprintf("  Usage:\n    %s test1 [lock|unlock] number  --lock/unlock semaphore, number range 0-%d\n",
            title, mpi_get_system_regions());
    kprintf("    %s test2 number  --fill share memory test, number > 0, default is %d\n", title,
            DEFAULT_COUNT);
    kprintf("    %s test3 number  --fill share memory without lock test, number > 0, default is %d\n", title,
            DEFAULT_COUNT);
}

static void shm_usage(const char* title) {
    kprintf("  Usage:\n%s show [number]        --- display share memory pool information\n", title);
    kprintf("%s control                  --- display share memory control information\n", title);
    kprintf("%s get                       --- test receiving message\n", title);
    kprintf("%s set message           --- test sending message\n", title);
}

static constexpr Cli_command exit_as(const char* title) {
    return {title, do_exit, "Exit/quit command", "To exit/quit from CLI"};
}
static constexpr Cli_command display_as(const char* title) {
    return {title, do_md, "memory display command", "To display memory content.\n  Usage:\n    %s address"};
}
static constexpr Cli_command modify_as(const char* title) {
    return {title, do_mem_modify, "memory modify command",
            "To modify memory content.\n  Usage:\n    %s address"};
}

// clang-format off
static constexpr Cli_command table[] = {
    {"help", do_help, "Help command, -d to print detail help",
     "To print out help information for CLI commands\n\t    -d: detail help\n\t    -b: brief help"},
    {"test", do_test, "Test command", "Call testing functions"},
    {"reset", do_reset, "Reset command",
     "To reset system or processor\n\tTo reset system: use reset without parameter\n"
     "\tTo hard reset peer core: reset hard\n\tTo soft reset peer core: reset soft"},
    exit_as("exit"), exit_as("quit"),
    {"cpu", do_cpu, "To enable/disable processors",
     "Function to enable/disable cpu cores. defualt is to disable core 0.\n"
     "\t cpu [core(0|1)] [any non-zero value to enable]"},
    {"linux", do_linux, "Load Linux",
     "Function to load linux.\nSyntax: linux image_name rootfs_name device-tree_name"},
    {"load", do_load, "Load Image",
     "Function to load image:(default is loading linux\n\tload byid vm_id\n\tload byname vm_name"},
    {"boot", do_boot, "boot elf image",
     "Function to load image in elf format, optionally with device tree:\n\tboot image [device_tree]"},
    {"env", do_env, "environment variable functions",
     "Function to get or set environment variables\n\tenv [show|set]"},
    display_as("md"), display_as("md.b"), display_as("md.w"), display_as("md.l"),
    modify_as("mm"), modify_as("mm.b"), modify_as("mm.w"), modify_as("mm.l"),
    {"reg", do_reg, "Registers command", "This function displays register values", reg_usage},
    {"system", do_system, "Print System Configuration Informations\nSystem Command: boot \nSystem Command: get ",
     "Function to show system configurations informations.\nSyntax: system boot vm_id \nSyntax: system get \n"
     "Syntax: system get machine|vs\nSyntax: system get vm vm_id\nSyntax: system get os vm_id\n"
     "Syntax: system get image vm_id\nSyntax: system get device-tree vm_id\nSyntax: system get rootfs vm_id\n"
     "Syntax: system get comment vm_id"},
    {"cache", do_cache, "cpu cache command", "To change cpu cache setting.", cache_usage},
    {"mpi", do_mpi, "Multi-process interface command", "Multi-process interface command.", mpi_usage},
    {"shm", do_shm, "Share memory command", "Share memory command.", shm_usage},
};
// clang-format on

std::span<const Cli_command> loader_commands() { return table; }

}  // namespace tilo
