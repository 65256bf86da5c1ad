/*
 * Reaches the boot monitor's client services through a table of function pointers, and builds
 * property reading, file access and driver probing on them. monitor_bind finds the table in the
 * auxiliary vector, so boot_auxv must be set before it runs. Until a table is bound, a service
 * call returns its failure value: 0 for a node or file, -1 for a count or status.
 */
#include "dualcores/mpc8641d/tilo/monitor.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "zyk/kernel.h"

namespace tilo {

// The slots follow IEEE 1275's list of client services; the first holds their number.
enum Service : u32 {
    PEER = 1,
    CHILD = 2,
    PARENT = 3,
    GETPROPLEN = 5,
    GETPROP = 6,
    FINDDEVICE = 10,
    PACKAGE_TO_PATH = 12,
    OPEN = 14,
    CLOSE = 15,
    READ = 16,
    WRITE = 17,
    SEEK = 18,
    SERVICES = 27,
};
constexpr uintptr_t TABLE_TAG = 0x40000000;

static const uintptr_t* table;
u32 monitor_console;

template <class R, class... A>
static R call(Service slot, R failure, A... arguments) {
    // A table that states fewer services than SERVICES is rejected as a whole, so the slots used
    // here lie within it. An empty slot fails alone.
    if (!table || table[0] < SERVICES || !table[slot]) return failure;
    // The function's type is made from the arguments as passed, and the result's from the failure
    // value. Hence 0u where a service returns a u32: a plain 0 would change the type called.
    return reinterpret_cast<R (*)(A...)>(table[slot])(arguments...);
}

void monitor_bind() {
    table = nullptr;
    // The vector is pairs of tag and value, ended by tag 0. The first match wins.
    for (auto* pair = static_cast<const uintptr_t*>(boot_auxv); pair[0] && !table; pair += 2)
        if (pair[0] == TABLE_TAG) table = reinterpret_cast<const uintptr_t*>(pair[1]);
    const u32 chosen = monitor_finddevice("/chosen");
    // Anything but a cell of 4 bytes leaves no console, which is 0.
    if (!chosen || monitor_getprop_u32(chosen, "stdout", &monitor_console) != 4) monitor_console = 0;
}

u32 monitor_peer(u32 node) { return call(PEER, 0u, node); }
u32 monitor_child(u32 node) { return call(CHILD, 0u, node); }
u32 monitor_parent(u32 node) { return call(PARENT, 0u, node); }
u32 monitor_finddevice(const char* path) { return call(FINDDEVICE, 0u, path); }
int monitor_package_to_path(u32 node, char* buffer, u32 length) {
    return call(PACKAGE_TO_PATH, -1, node, buffer, length);
}
int monitor_getproplen(u32 node, const char* name) { return call(GETPROPLEN, -1, node, name); }
int monitor_getprop(u32 node, const char* name, u32 offset, void* buffer, u32 length) {
    return call(GETPROP, -1, node, name, offset, buffer, length);
}
int monitor_getprop_buf(u32 node, const char* name, void* buffer, u32 length) {
    return monitor_getprop(node, name, 0, buffer, length);
}
int monitor_getprop_u32(u32 node, const char* name, u32* value) {
    u8 cell[4];
    const int result = monitor_getprop_buf(node, name, cell, sizeof cell);
    // Otherwise the caller's value stays as it was, so a default can be set beforehand, as
    // monitor_get_reg does.
    if (result == 4) *value = load_be32(cell);
    return result;
}

u32 monitor_open(const char* path) { return call(OPEN, 0u, path); }
void monitor_close(u32 file) { call(CLOSE, 0, file); }
int monitor_read(u32 file, void* buffer, u32 count) { return call(READ, -1, file, buffer, count); }
int monitor_write(u32 file, const void* buffer, u32 count) { return call(WRITE, -1, file, buffer, count); }
int monitor_seek(u32 file, u64 position) { return call(SEEK, -1, file, position); }
int monitor_read_at(u32 file, void* buffer, u32 count, u64 position) {
    monitor_seek(file, position);
    return monitor_read(file, buffer, count);
}

// ---- Devices of the monitor's tree

int monitor_get_reg(u32 node, const char* name, u32* address, u32* size) {
    constexpr u32 MAX_CELLS = 8;
    const u32 parent = monitor_parent(node);
    if (!parent) return -1;
    // These apply when the parent lacks the properties.
    u32 address_cells = 1, size_cells = 1;
    monitor_getprop_u32(parent, "#address-cells", &address_cells);
    monitor_getprop_u32(parent, "#size-cells", &size_cells);
    // Added in 64 bits, since 0xFFFFFFFF + 2 would wrap to 1 and pass.
    if (u64(address_cells) + size_cells > MAX_CELLS) return -1;

    // Zeroed, so cells that the property does not fill read as 0.
    u8 cells[MAX_CELLS][4] = {};
    const int result = monitor_getprop_buf(node, name, cells, 4 * (address_cells + size_cells));
    // With 2 address cells and 1 size cell, 12 bytes are asked for: the address comes from cells 0
    // and 1, the size from cell 2. Either pointer may be null. The address array needs room for up
    // to 8 cells, and both outputs are written even when the result is negative.
    for (u32 i = 0; address && i < address_cells; ++i) address[i] = load_be32(cells[i]);
    for (u32 i = 0; size && i < size_cells; ++i) size[i] = load_be32(cells[address_cells + i]);
    return result;
}

// The first driver of that name gets the node. True means that one was found, not that its probe
// succeeded.
static bool probe(u32 node, const char* name, const char* relation, const dt_driver* drivers, u32 count) {
    for (const dt_driver* driver = drivers; driver < drivers + count; ++driver) {
        if (std::strcmp(driver->name, name)) continue;
        char path[1024] = "";
        monitor_package_to_path(node, path, sizeof path);
        kprintf("%s %s %s driver\n", path, relation, driver->name);
        driver->probe(node);
        return true;
    }
    return false;
}

void dt_probe_children(const char* path, const dt_driver* drivers, u32 count) {
    constexpr u32 TEXT_BYTES = 32;
    const u32 parent = monitor_finddevice(path);
    // Visits direct children only, and none when the path is not found.
    for (u32 node = parent ? monitor_child(parent) : 0; node; node = monitor_peer(node)) {
        char name[TEXT_BYTES + 1] = "", list[TEXT_BYTES + 1] = "";
        if (monitor_getprop_buf(node, "name", name, TEXT_BYTES) < 0) continue;
        // The node's own name goes before its compatible list, and a match ends the search, so a
        // node is probed once at most.
        if (probe(node, name, "matches", drivers, count)) continue;
        // Texts follow each other, each with its NUL: "a" and "bc" take 5 bytes and start at 0 and
        // 2. A negative length compares nothing.
        const int length = monitor_getprop_buf(node, "compatible", list, TEXT_BYTES);
        // A text whose end was not read is not compared.
        for (int at = 0, end; (end = at + int(std::strlen(list + at))) < length; at = end + 1)
            if (probe(node, list + at, "compatible with", drivers, count)) break;
    }
}

}  // namespace tilo
