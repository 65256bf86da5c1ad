// The monitor's services, as the loader finds them in its table: a device tree, files and a console.
#include "board/boot/boot_monitor.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>

#include "board/card.h"
#include "board/chips/duart.h"
#include "board/chips/flash.h"
#include "board/chips/flash_array.h"
#include "board/door.h"
#include "board/host/card_folder.h"

namespace board {

using namespace std::literals;

// Never destroyed, so that the hooks outlast the other static objects.
BootHooks& boot_hooks() {
    static auto* hooks = new BootHooks;
    return *hooks;
}

// ---- The device tree: a node's handle is its place in `paths`

enum : uint32_t { NONE, ROOT, CHOSEN, MEMORY, NODES };
// In the order of the enum, because handles index this array.
static constexpr const char* paths[NODES] = {"", "/", "/chosen", "/memory"};
// The same number as in the "stdout" property below. Handles of files begin above it.
constexpr uint32_t CONSOLE = 1;

// clang-format off
static constexpr struct {
    uint32_t node;
    // Values are raw bytes: numbers are big-endian cells, and texts count their closing zero.
    // "reg" is address 0 and then size 0x80000000, one cell each.
    std::string_view name, value;
} properties[] = {
    {ROOT,   "#address-cells", "\0\0\0\1"sv},
    {ROOT,   "#size-cells",    "\0\0\0\1"sv},
    {CHOSEN, "name",           "chosen\0"sv},
    {CHOSEN, "stdout",         "\0\0\0\1"sv},
    {MEMORY, "name",           "memory\0"sv},
    {MEMORY, "device_type",    "memory\0"sv},
    {MEMORY, "reg",            "\0\0\0\0\x80\0\0\0"sv},
};
// clang-format on

static const std::string_view* property(uint32_t node, const char* name) {
    for (const auto& row : properties)
        if (row.node == node && row.name == name) return &row.value;
    // Null sets a missing property apart from an empty one; getproplen and getprop turn it into
    // -1.
    return nullptr;
}

// Returns how many bytes it has copied: 8 bytes read from offset 4 with room for 16 give 4. The
// offset is tested first because copy throws when it lies past the end.
static int copy_out(std::string_view from, uint64_t offset, void* to, uint32_t length) {
    return offset < from.size() ? int(from.copy(static_cast<char*>(to), length, offset)) : 0;
}

// These three lead from the root to /chosen and on to /memory, and back up. NONE ends the walk.
static uint32_t peer(uint32_t node) { return node == CHOSEN ? MEMORY : NONE; }
static uint32_t child(uint32_t node) { return node == ROOT ? CHOSEN : NONE; }
static uint32_t parent(uint32_t node) { return node > ROOT ? ROOT : NONE; }
static int getproplen(uint32_t node, const char* name) {
    return property(node, name) ? int(property(node, name)->size()) : -1;
}
static int getprop(uint32_t node, const char* name, uint32_t offset, void* to, uint32_t length) {
    return property(node, name) ? copy_out(*property(node, name), offset, to, length) : -1;
}
static uint32_t finddevice(const char* path) {
    // A path that isn't there is found at the end, place 4, and 4 % 4 is NONE.
    return uint32_t(std::find(paths, paths + NODES, std::string_view(path)) - paths) % NODES;
}
static int package_to_path(uint32_t node, char* to, uint32_t length) {
    // The remainder keeps every handle inside the table. The result is the path's full length,
    // even where the text was cut to fit.
    return std::snprintf(to, length, "%s", paths[node % NODES]);
}

// ---- Files

static std::optional<std::string> archive_file(std::string_view name) {
    // Offsets in the archive's own header, COUNT and FIRST, then the size of a member's header and
    // of the name it begins with. The member's size follows the name.
    constexpr size_t ARCHIVE = 0x40000, COUNT = 107, FIRST = 112, HEADER = 116, NAME = 52;
    const uint8_t* flash = flash_bytes();
    size_t at = ARCHIVE + FIRST;
    // The count is one byte. A header that would reach past the flash ends the walk too.
    for (unsigned left = flash[ARCHIVE + COUNT]; left && at + HEADER <= FlashArray::SIZE; --left) {
        const auto* header = reinterpret_cast<const char*>(flash + at);
        size_t size = 0;
        for (size_t i = 0; i < 4; ++i) size = size << 8 | flash[at + NAME + i];
        // Moves on before the comparison, so that the next line can tell whether the contents end
        // inside the flash. After 1000 bytes of contents the next header is 1116 bytes further on.
        at += HEADER + size;
        if (at <= FlashArray::SIZE && name == std::string_view(header, strnlen(header, NAME)))
            return std::string(header + HEADER, size);
    }
    return std::nullopt;
}

bool boot_monitor_has(const std::string& name) { return archive_file(name).has_value(); }

static std::optional<std::string> network_file(const std::string& name) {
    const std::string path = card_file(card_options(), "tftp/" + name);
    std::error_code ignored;
    // Only regular files directly in the folder are found. With the error code a failed lookup
    // doesn't throw.
    if (name.find('/') != name.npos || !std::filesystem::is_regular_file(path, ignored)) return std::nullopt;
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

// The contents are copied when the file is opened, so later changes to its source don't show.
struct OpenFile {
    std::string bytes;
    uint64_t position = 0;
};
static auto& open_files = *new std::map<uint32_t, OpenFile>;
unsigned boot_monitor_open_files() { return unsigned(open_files.size()); }

static uint32_t open_file(const char* name) {
    const std::string path = name;
    // The hook is asked first, whatever the prefix, and can so replace a file of the card.
    auto bytes = boot_hooks().file ? boot_hooks().file(path) : std::nullopt;
    if (!bytes && path.starts_with("comp:")) bytes = archive_file(path.substr(5));
    if (!bytes && path.starts_with("tftp:")) bytes = network_file(path.substr(5));
    if (!bytes) return NONE;
    static uint32_t last = CONSOLE;
    // The first file gets handle 2, since 0 means failure and 1 is the console. The numbers count
    // on after a close.
    open_files[++last] = {std::move(*bytes)};
    return last;
}
static int close_file(uint32_t handle) { return open_files.erase(handle) ? 0 : -1; }
static int seek(uint32_t handle, uint64_t position) {
    if (!open_files.contains(handle)) return -1;
    // Any position is taken; reads past the end give 0 bytes.
    open_files[handle].position = position;
    return 0;
}
static int read_file(uint32_t handle, void* to, uint32_t count) {
    if (!open_files.contains(handle)) return -1;
    OpenFile& file = open_files[handle];
    // Asked before anything is copied, so a failed read leaves the position where it was.
    if (boot_hooks().read_fails && boot_hooks().read_fails(file.position)) return -1;
    const int done = copy_out(file.bytes, file.position, to, count);
    file.position += unsigned(done);
    return done;
}
static int write_console(uint32_t handle, const void* from, uint32_t count) {
    if (handle != CONSOLE) return -1;
    for (uint32_t i = 0; i < count; ++i)
        duart(card_options().core).write(0, 1, static_cast<const uint8_t*>(from)[i]);
    return int(count);
}

// ---- What the loader starts with

static uintptr_t* service_table() {
    // The first word is the table's length, itself included. Services that aren't offered stay 0.
    static uintptr_t table[27] = {27};
    auto offer = [](unsigned slot, auto* function) { table[slot] = uintptr_t(function); };
    offer(1, peer);
    offer(2, child);
    offer(3, parent);
    offer(5, getproplen);
    offer(6, getprop);
    offer(10, finddevice);
    offer(12, package_to_path);
    offer(14, open_file);
    offer(15, close_file);
    offer(16, read_file);
    offer(17, write_console);
    offer(18, seek);
    return table;
}

LoaderArguments boot_monitor_start(const std::vector<std::string>& environment) {
    constexpr uint32_t ENVIRONMENT_END = 0x7FFF0000, TABLE_TAG = 0x40000000;
    loader_devices_attach();
    door::spr_write(door::SPR_HID0, 0x00800100);  // the high block translations, with extended lengths
    // One more for the null that closes the array.
    const size_t count = environment.size() + 1;
    // The array ends right below ENVIRONMENT_END: three texts and the null, at 8 bytes each, begin
    // at 0x7FFEFFE0.
    char** array = reinterpret_cast<char**>(loader_ram() + ENVIRONMENT_END) - count;
    std::copy_n(card_low_copy(environment), count, array);
    // Pairs of tag and value, closed by a pair of zeros. Static, because the loader reads them
    // after this function has returned.
    static uintptr_t auxiliary[] = {TABLE_TAG, uintptr_t(service_table()), 0, 0};
    return {array, auxiliary};
}

}  // namespace board
