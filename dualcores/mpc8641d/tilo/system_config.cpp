/*
 * Reads the configuration through the boot monitor, checks that it is a whole flattened tree and
 * copies each system's texts into fixed records, which lookups and printouts then use. One table
 * ties a record's entries to their names in the file, in lookups and in print, so parsing,
 * searching and printing are loops over it. Until a parse has succeeded the records are empty and
 * lookups fail. The edits at the end are separate: they change a tree that the caller passes in
 * and touch nothing kept here.
 */
#include "dualcores/mpc8641d/tilo/system_config.h"

#include <cstring>

#include "dualcores/mpc8641d/tilo/image/flat_tree.h"
#include "dualcores/mpc8641d/tilo/monitor.h"
#include "lib/util/bytes.h"
#include "lib/util/text.h"

namespace tilo {

// ---- Records

void PropertyEntry::set(const char* text) {
    // At most 63 characters fit beside the final zero. A null or longer text sets the length to 0,
    // which text() reports as unset, whatever bytes are still in value.
    length = text && std::strlen(text) < sizeof value ? strrcpy(value, text, sizeof value) : 0;
    type = TEXT;
}

// An index past the extras or a name of 64 characters or more changes nothing, so the entry keeps
// its former name.
void VirtualSystemRecord::set_extra_name(u32 i, const char* name) {
    if (i < EXTRAS && std::strlen(name) < CONFIG_TEXT_BYTES) strrcpy(extra[i].name, name, CONFIG_TEXT_BYTES);
}

// The content decides the type. "eth0" has four printable bytes and then a zero, so it is stored
// as text; the cell 00 00 00 01 stops the count at 0 and is stored as four raw bytes. The count
// ends at the first unprintable byte, and the fifth byte is read only after four printable ones.
// Null unsets the entry.
void VirtualSystemRecord::set_extra_value(u32 i, const void* value) {
    if (i >= EXTRAS) return;
    const auto* text = static_cast<const char*>(value);
    u32 printable = 0;
    while (text && printable < 4 && is_printable(text[printable])) ++printable;
    if (!text || (printable == 4 && !text[4])) return extra[i].set(text);
    std::memcpy(extra[i].value, value, 4);
    extra[i].length = 4;
    extra[i].type = PropertyEntry::INTEGER;
}

// The pointer to member lets one loop reach the same entry in whichever record it is given. A null
// component marks an entry that is neither read from the file nor offered by get_component.
struct Item {
    PropertyEntry VirtualSystemRecord::*entry;
    const char *property, *component;  // its names in the file and for get_component
    const char *in_list, *alone;       // and in the two printouts
};
using Record = VirtualSystemRecord;
// clang-format off
static constexpr Item items[] = {
    {&Record::system,      "system",      nullptr,       "Virtual System",    "virtual system"},
    {&Record::vm,          "vm",          "vm",          "\tVirtual Machine", "\tvirtual machine"},
    {&Record::os,          "os",          "os",          "\tOperate System",  "\toperate system"},
    {&Record::image,       "image",       "image",       "\tImage",           "\timage"},
    {&Record::device_tree, "device_tree", "device-tree", "\tDevice Tree",     "\tdevice tree"},
    {&Record::rootfs,      "rootfs",      "rootfs",      "\tRootfs",          "\trootfs"},
    {&Record::comment,     "comment",     "comment",     "\tComment",         "\tcomment"},
};
// clang-format on

// ---- The file

SystemConfig& SystemConfig::instance() {
    // With constinit the object is ready before any code runs and needs no guard on first use. It
    // holds about 24 KB of records and file buffer, too much to put on a stack lightly.
    static constinit SystemConfig config;
    return config;
}

int SystemConfig::init() {
    puts("System Command Initialization");
    return parse();
}

// The bytes read, or a negative code.
static int load_conf(u8* buffer) {
    // The destructor closes the file on each of the returns below.
    const MonitorFile file("comp:system.conf");
    if (!file) {
        puts("COULD NOT OPEN SYSTEM CONFIG FILE");
        return -1;
    }
    // No more than FILE_BYTES are read, so a larger file arrives incomplete. Whether the tree is
    // whole is judged later, by flat_tree_check in parse.
    const int count = monitor_read_at(file, buffer, SystemConfig::FILE_BYTES, 0);
    if (count < 0) {
        puts("COULD NOT READ HEADER");
        return count;
    }
    kprintf("%s:read in bytes: %d\n", "load_conf", count);
    return count;
}

// Null, too, for a text that does not end within its property or is too long for an entry.
static const char* text_property(const void* blob, int node, const char* name) {
    int length;
    const auto* text = static_cast<const char*>(fdt_getprop(blob, node, name, &length));
    if (!text) return nullptr;
    // memchr has to come first: strlen may run only once a zero is known to lie within the
    // property's bytes, or it would read on into the rest of the tree.
    if (std::memchr(text, 0, size_t(length)) && std::strlen(text) < CONFIG_TEXT_BYTES) return text;
    kprintf("Error: property %s is no text of up to %u characters\n", name, CONFIG_TEXT_BYTES - 1);
    return nullptr;
}

int SystemConfig::parse_machine() {
    const int node = fdt_path_offset(_file, "/machine");
    if (node < 0) {
        puts("Error: there is not machine node");
        return node;
    }
    int length;
    const auto* product = static_cast<const char*>(fdt_getprop(_file, node, "product", &length));
    if (!product) {
        puts("Error: there is not product name property");
        return -1;
    }
    // The precision keeps the read within the property, which need not end in a zero. The buffer's
    // size then cuts the name to 63 characters.
    ksnprintf(_product, sizeof _product, "%.*s", length, product);
    const void* cores = fdt_getprop(_file, node, "cores", &length);
    // A shorter property cannot hold the cell that is loaded below.
    if (!cores || length < 4) {
        puts("Error: there is not cores property");
        return -1;
    }
    // Cells in a flattened tree are big-endian, whatever the processor's own order.
    _cores = load_be32(cores);
    return 0;
}

int SystemConfig::parse_system(u32 index) {
    ConfigText path;
    ksnprintf(path, sizeof path, "/system@%u", index);
    const int node = fdt_path_offset(_file, path);
    // The record is still untouched here, so an absent node leaves it as parse cleared it and
    // has_system says no.
    if (node < 0) return node;
    Record& record = _records[index];
    for (const Item& item : items) {
        PropertyEntry& entry = record.*item.entry;
        strrcpy(entry.name, item.property, sizeof entry.name);
        // The one entry without a component is "system", and it gets the node's path, such as
        // "/system@2". That entry being set is what has_system takes as proof that the system
        // exists. The others are unset if their property is missing or refused.
        entry.set(item.component ? text_property(_file, node, item.property) : path);
    }
    // A system without a name of its own goes by its path, so system_boot_by_name can still find
    // it, for example as "/system@2".
    if (!record.vm.text()) record.vm.set(path);
    return 0;
}

int SystemConfig::parse() {
    // The records are cleared before anything can fail, so that a failed parse leaves no systems
    // from an earlier one.
    for (Record& record : _records) record = {};
    std::memset(_file, 0, sizeof _file);
    const int count = load_conf(_file);
    if (count < 0) {
        puts("Fail to obtain the system config");
        return count;
    }
    const flat_tree_state state = flat_tree_check(_file, u32(count), sizeof _file);
    // A zeroed header has no valid magic number, so libfdt refuses the buffer in parse_machine and
    // also later in dump_first_property.
    if (state != TREE_WHOLE) std::memset(_file, 0, sizeof _file);  // and so has no machine
    if (state == TREE_TOO_LONG) {
        puts("Error: the system config is too long");
        return -1;
    }
    int result = parse_machine();
    if (result < 0) return result;
    // A missing system does not stop the loop; its code merely becomes the result. With only
    // /system@0 and /system@1 in the file, both are usable although parse returns the negative
    // code from index 7. A negative result therefore does not mean that no system can boot.
    for (u32 index = 0; index < MAX_SYSTEMS; ++index)
        if (const int missing = parse_system(index)) result = missing;
    return result;
}

int SystemConfig::get_component(u32 index, const char* name, ConfigText& out) const {
    if (!has_system(index)) {
        puts("Error: invalid Core ID");
        return -1;
    }
    for (const Item& item : items) {
        const char* text = (_records[index].*item.entry).text();
        // Unset entries are skipped along with names that differ, so a known component without a
        // value ends in the same error as an unknown one.
        if (!text || !item.component || std::strcmp(item.component, name)) continue;
        strrcpy(out, text, sizeof out);
        return 0;
    }
    kprintf("Error: There is not the Existed Component Name %s\n", name);
    return -1;
}

// ---- Printouts

int SystemConfig::print_machine() const {
    kprintf("product name is: %s\nnumber of cores: %d\n", _product, _cores);
    return 0;
}

int SystemConfig::print_systems() const {
    // Unset entries print nothing, so a record without a system leaves no trace in the list.
    for (const Record& record : _records)
        for (const Item& item : items)
            if (const char* text = (record.*item.entry).text()) kprintf("%s: %s\n", item.in_list, text);
    return 0;
}

int SystemConfig::print() const {
    print_machine();
    return print_systems();
}

int SystemConfig::print_system(u32 index) const {
    if (!has_system(index)) {
        puts("Error: invalid vm_id ID");
        return -1;
    }
    for (const Item& item : items)
        if (const char* text = (_records[index].*item.entry).text()) kprintf("%s is %s\n", item.alone, text);
    return 0;
}

int SystemConfig::dump_first_property(const char* path) const {
    const int node = fdt_path_offset(_file, path);
    if (node < 0) return node;
    kprintf("node_offset= %x\n", node);
    const int property = fdt_first_property_offset(_file, node);
    if (property < 0) return property;
    kprintf("prop_offset= %x\n", property);
    const char* name;
    int length;
    const auto* value = static_cast<const char*>(fdt_getprop_by_offset(_file, property, &name, &length));
    // When libfdt returns null here, it has put its negative error code into length.
    if (!value) return length;
    kprintf("property name:%s\n%.*s\n", name, length, value);
    return 0;
}

// ---- Edits of a kernel's device tree

static int edit(void* blob, const char* path, const char* verb, const char* name, auto change) {
    // The node is looked up anew for each edit, because a change to the tree can move what follows
    // it and make older offsets invalid. `change` gets the node's offset and returns libfdt's
    // result, which is passed on to the caller after any message.
    const int node = fdt_path_offset(blob, path);
    if (node < 0) {
        kprintf("Error: do not find node of %s. error code is %d\n", path, node);
        return node;
    }
    const int result = change(node);
    if (result < 0) kprintf("Error: do not %s property %s. error code is %d\n", verb, name, result);
    return result;
}

static int set_property(void* blob, const char* path, const char* name, const void* value, int length) {
    return edit(blob, path, "set", name,
                [&](int node) { return fdt_setprop(blob, node, name, value, length); });
}

int SystemConfig::set_eth0_property(void* blob, const char* name, const void* value, int length) {
    return set_property(blob, "/soc8641@e0000000/ethernet@24000", name, value, length);
}
int SystemConfig::set_eth1_property(void* blob, const char* name, const void* value, int length) {
    return set_property(blob, "/soc8641@e0000000/ethernet@25000", name, value, length);
}
int SystemConfig::set_chosen_property(void* blob, const char* name, const void* value, int length) {
    return set_property(blob, "/chosen", name, value, length);
}
// Unlike the setters this keeps the bytes already there and adds the new ones behind them;
// fdt_appendprop creates the property if there is none. Text appended to text therefore lands
// after the old final zero.
int SystemConfig::append_chosen_property(void* blob, const char* name, const void* value, int length) {
    return edit(blob, "/chosen", "append", name,
                [&](int node) { return fdt_appendprop(blob, node, name, value, length); });
}
int SystemConfig::delete_chosen_property(void* blob, const char* name) {
    return edit(blob, "/chosen", "delete", name, [&](int node) { return fdt_delprop(blob, node, name); });
}

}  // namespace tilo
