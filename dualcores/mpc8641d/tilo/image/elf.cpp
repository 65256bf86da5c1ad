#include "dualcores/mpc8641d/tilo/image/elf.h"

#include <cstring>

#include "board/door.h"
#include "dualcores/mpc8641d/tilo/memory_map.h"
#include "dualcores/mpc8641d/tilo/monitor.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/kernel.h"

namespace tilo {

// ---- The file

enum : u32 { HEADER_BYTES = 52, E_ENTRY = 24, E_PHOFF = 28, E_PHENTSIZE = 42, E_PHNUM = 44 };
enum : u32 { PT_LOAD = 1, PT_NOTE = 4 };
constexpr u64 MEMORY_END = 0x80000000;

struct Segment {
    u32 type, offset, address, file_size, memory_size;
};

// clang-format off
static constexpr struct {
    u32 offset, length;
    const char *bytes, *otherwise;
} header_checks[] = {
    { 0, 4, "\177ELF", "NOT AN ELF FILE"},
    { 4, 1, "\1",      "NOT A 32-BIT FILE"},
    { 5, 1, "\2",      "NOT A BIG-ENDIAN FILE"},
    {16, 2, "\0\2",    "NOT AN EXECUTABLE FILE"},
    {18, 2, "\0\24",   "NOT A POWERPC FILE"},
};
// clang-format on

static int read_exact(u32 file, u64 position, void* buffer, u32 length) {
    const int count = monitor_read_at(file, buffer, length, position);
    if (count >= int(length)) return count;
    puts(count < 0 ? "COULD NOT READ FILE" : "FILE SHORTER THAN PROGRAM");
    return min(count, -1);
}

static void clear(u32 start, u32 end) {
    constexpr u32 LINE = 32;
    const u32 first = min(round_up(start, LINE), end), last = max(end & ~(LINE - 1), first);
    std::memset(memory_at(start), 0, first - start);
    cache_zero(memory_at(start) + (first - start), last - first);
    std::memset(memory_at(start) + (last - start), 0, end - last);
}

static int load_segment(u32 file, const Segment& s) {
    constexpr u32 PIECE = 0x10000;
    const u64 end = u64(s.address) + s.memory_size;
    if (end > MEMORY_END || s.file_size > s.memory_size || mem_holds_loader(s.address, u32(end - 1))) {
        kprintf("ILLEGAL ADDRESS %08x+%08x\n", s.address, s.memory_size);
        return -1;
    }
    for (u32 done = 0; done < s.file_size; done += PIECE) {
        const int result = read_exact(file, u64(s.offset) + done, memory_at(s.address + done),
                                      min(PIECE, s.file_size - done));
        if (result < 0) return result;
    }
    if (s.memory_size > s.file_size) clear(s.address + s.file_size, u32(end));
    icache_sync(s.address, s.memory_size);
    return 0;
}

// Nothing in the notes is used, but a file whose notes can't be read is not started.
static int walk_notes(u32 file, const Segment& s) {
    constexpr u32 NOTE_BYTES = 12, KNOWN_TYPE = 0x80000000, KNOWN_NAME = 10, KNOWN_DESCRIPTOR = 8;
    puts("pt note");
    for (u64 at = s.offset, end = at + s.file_size; at + NOTE_BYTES <= end;) {
        u8 note[NOTE_BYTES], body[20];
        if (const int result = read_exact(file, at, note, sizeof note); result < 0) return result;
        const u32 name = load_be32(note), descriptor = load_be32(note + 4), type = load_be32(note + 8);
        const u64 next = at + NOTE_BYTES + align_up(name, 4) + align_up(descriptor, 4);
        if (type == KNOWN_TYPE && name == KNOWN_NAME && descriptor == KNOWN_DESCRIPTOR && next <= end)
            if (const int result = read_exact(file, at + NOTE_BYTES, body, sizeof body); result < 0)
                return result;
        at = next;
    }
    return 0;
}

static int load_file(u32 file, u32* entry) {
    u8 header[HEADER_BYTES] = {};
    const int count = monitor_read_at(file, header, sizeof header, 0);
    if (count < 0) {
        puts("COULD NOT READ HEADER");
        return count;
    }
    for (const auto& check : header_checks)
        if (std::memcmp(header + check.offset, check.bytes, check.length)) {
            puts(check.otherwise);
            return -1;
        }
    if (count < int(sizeof header)) {
        puts("COULD NOT READ HEADER");
        return -1;
    }

    puts("LOADING PROGRAM SECTIONS");
    for (u32 i = 0; i < load_be16(header + E_PHNUM); ++i) {
        u8 row[32];
        const u64 position = load_be32(header + E_PHOFF) + u64(i) * load_be16(header + E_PHENTSIZE);
        int result = read_exact(file, position, row, sizeof row);
        if (result < 0) return result;
        const Segment s{load_be32(row), load_be32(row + 4), load_be32(row + 8), load_be32(row + 16),
                        load_be32(row + 20)};
        if (s.type == PT_LOAD && s.memory_size) result = load_segment(file, s);
        if (s.type == PT_NOTE && s.memory_size) result = walk_notes(file, s);
        if (result < 0) return result;
    }
    *entry = load_be32(header + E_ENTRY);
    return 0;
}

int load_elf(const char* path, const char* const* argv, const char* const* envp, u32 device_tree) {
    u32 entry = 0;
    if (const MonitorFile file(path); !file) {
        kprintf("COULD NOT OPEN FILE[%s]\n", path);
        return 0;
    } else if (const int result = load_file(file, &entry); result < 0) {
        return result;
    }
    kprintf("LOAD COMPLETED, ENTRY AT %x\n", entry);
    return start_program(entry, argv, envp, device_tree);
}

int run_elf(const char* path, const char* const* argv, u32 device_tree) {
    return load_elf(path, argv, boot_envp, device_tree);
}

// ---- The program's stack

constexpr u32 MAX_ENVIRONMENT = 64, MAX_ARGUMENTS = 32;

static u32 count_of(const char* const* texts) {
    u32 count = 0;
    while (texts && texts[count]) ++count;
    return count;
}

static u32 push_string(u32 top, const char* text) {
    const u32 bytes = u32(std::strlen(text)) + 1;
    top -= round_up(bytes, 4);
    std::memcpy(memory_at(top), text, bytes);
    return top;
}

// The words, and a zero behind them.
static u32 push_vector(u32 top, const u32* words, u32 count) {
    top -= 4 * (count + 1);
    for (u32 i = 0; i <= count; ++i) store_be32(memory_at(top + 4 * i), i < count ? words[i] : 0);
    return top;
}

int start_program(u32 entry, const char* const* argv, const char* const* envp, u32 device_tree) {
    const u32 variables = count_of(envp), argc = count_of(argv);
    if (variables > MAX_ENVIRONMENT) {
        kprintf("Too many env defined[%d > %d]\n", variables, MAX_ENVIRONMENT);
        return -1;
    }
    if (argc > MAX_ARGUMENTS) return -1;

    u32 top = (to_address(boot_envp) - 32) & ~3u, environment[MAX_ENVIRONMENT], arguments[MAX_ARGUMENTS];
    for (u32 i = variables; i-- > 0;) top = environment[i] = push_string(top, envp[i]);
    for (u32 i = argc; i-- > 0;) top = arguments[i] = push_string(top, argv[i]);
    constexpr u32 ZERO = 0;
    const u32 new_auxv = push_vector(top, &ZERO, 1), new_envp = push_vector(new_auxv, environment, variables),
              new_argv = push_vector(new_envp, arguments, argc), stack = push_vector(new_argv, &ZERO, 1);
    kprintf("argc    %08x\nargv    %08x\nenvp    %08x\naux vec %08x\n", argc, new_argv, new_envp, new_auxv);
    kprintf("fdt     %08x\nentry   %08x\nsp      %08x\n", device_tree, entry, stack);
    enter_program(argc, new_argv, new_envp, new_auxv, device_tree, entry, stack);

    msr_write((msr_read() & (MSR_EE - 1)) | MSR_IP);  // it has returned: over to the boot monitor
    isync();
    system_call(2);
    halt();
}

}  // namespace tilo
