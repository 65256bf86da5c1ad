// What each core boots: "comp:system.conf", a flattened device tree with /machine and up to eight virtual
// systems. Core N boots /system@N. A text that does not fit its entry is refused, never cut, but for the
// product's name, which is only printed.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

constexpr u32 CONFIG_TEXT_BYTES = 64;
using ConfigText = char[CONFIG_TEXT_BYTES];

struct PropertyEntry {
    enum Type : u32 { TEXT, INTEGER };
    ConfigText name;
    u32 length;  // 0: unset
    Type type;
    ConfigText value;

    const char* text() const { return length ? value : nullptr; }
    void set(const char* text);  // null unsets
};

struct VirtualSystemRecord {
    static constexpr u32 EXTRAS = 8;
    PropertyEntry vm, system, comment, os, image, device_tree, rootfs;
    PropertyEntry extra[EXTRAS];

    void set_extra_name(u32 i, const char* name);
    void set_extra_value(u32 i, const void* value);  // a text of four characters, or a cell
};

class SystemConfig {
  public:
    static constexpr u32 MAX_SYSTEMS = 8, FILE_BYTES = 8192;

    static SystemConfig& instance();
    int init();
    int parse();

    bool has_system(u32 index) const { return index < MAX_SYSTEMS && _records[index].system.text(); }
    // "vm", "os", "image", "device-tree", "rootfs" or "comment". -1 leaves `out` as it was.
    int get_component(u32 index, const char* name, ConfigText& out) const;

    int print_machine() const;
    int print_systems() const;
    int print() const;
    int print_system(u32 index) const;
    int dump_first_property(const char* path) const;

    // Edits of a kernel's device tree, which must have room for them: 0, or libfdt's code.
    static int set_eth0_property(void* blob, const char* name, const void* value, int length);
    static int set_eth1_property(void* blob, const char* name, const void* value, int length);
    static int set_chosen_property(void* blob, const char* name, const void* value, int length);
    static int append_chosen_property(void* blob, const char* name, const void* value, int length);
    static int delete_chosen_property(void* blob, const char* name);

  private:
    int parse_machine();
    int parse_system(u32 index);

    ConfigText _product{};
    u32 _cores = 0;
    VirtualSystemRecord _records[MAX_SYSTEMS]{};
    alignas(8) u8 _file[FILE_BYTES]{};
};

// Negative: worth another try. 0: nothing to start, or what was started came back.
int system_boot(const SystemConfig& config, u32 index);
int system_boot_by_name(const SystemConfig& config, const char* vm);

}  // namespace tilo
