// PowerPC code can't run here. The card reads from memory what the loader hands over, and tells its hooks.
#include <algorithm>

#include "board/boot/boot_monitor.h"
#include "board/card.h"
#include "board/door.h"

namespace board {

constexpr std::string_view RUNTIME_MARK = "multiviewer runtime";  // see tools/make_boot_files.sh

// An address past the end gives an empty view; without the limit substr would throw.
static std::string_view ram_from(uint32_t address) {
    const std::string_view ram(reinterpret_cast<const char*>(loader_ram()), LOADER_RAM_BYTES);
    return ram.substr(std::min(address, LOADER_RAM_BYTES));
}

// Big-endian, as the loader has written it. Outside the memory it gives 0.
static uint32_t word_at(uint32_t address) {
    uint32_t word = 0;
    for (const char byte : ram_from(address).substr(0, 4)) word = word << 8 | uint8_t(byte);
    return word;
}

// Follows the pointers up to the first zero word. A vector that runs out of memory ends as well,
// since word_at gives 0 there.
static std::vector<std::string> texts_at(uint32_t vector) {
    std::vector<std::string> texts;
    for (; word_at(vector); vector += 4) {
        const std::string_view text = ram_from(word_at(vector));
        texts.emplace_back(text.substr(0, text.find('\0')));
    }
    return texts;
}

}  // namespace board

namespace door {

using namespace board;

void enter_program(uint32_t argc, uint32_t argv, uint32_t envp, uint32_t, uint32_t device_tree,
                   uint32_t entry, uint32_t) {
    HandedProgram program{entry, device_tree, texts_at(argv), texts_at(envp),
                          ram_from(entry).starts_with(RUNTIME_MARK)};
    // argc has the last word: surplus texts are dropped, and missing ones become empty.
    program.arguments.resize(argc);
    if (boot_hooks().on_program) boot_hooks().on_program(program);
}

void enter_kernel(uint32_t entry, uint32_t device_tree, uint32_t magic, uint32_t mapped_bytes) {
    // The second word of a device tree blob is its total size. The view cuts it off at the end of
    // memory.
    const std::string blob(ram_from(device_tree).substr(0, word_at(device_tree + 4)));
    if (boot_hooks().on_kernel) boot_hooks().on_kernel({entry, device_tree, magic, mapped_bytes, blob});
}

// A return to the monitor ends the card's run as a reset.
void enter_monitor() { card_end(End::RESET); }

}  // namespace door
