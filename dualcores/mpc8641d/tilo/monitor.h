// The boot monitor, which starts the loader and stays: its device tree, its files ("comp:", "tftp:") and its
// console. Without the monitor's table, or without a service in it, a call fails quietly. 0 is no handle.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

extern u32 monitor_console;  // the handle that output goes to
void monitor_bind();         // finds the table in boot_auxv; first of all

u32 monitor_peer(u32 node);
u32 monitor_child(u32 node);
u32 monitor_parent(u32 node);
u32 monitor_finddevice(const char* path);
int monitor_package_to_path(u32 node, char* buffer, u32 length);
int monitor_getproplen(u32 node, const char* name);
int monitor_getprop(u32 node, const char* name, u32 offset, void* buffer, u32 length);
int monitor_getprop_buf(u32 node, const char* name, void* buffer, u32 length);
int monitor_getprop_u32(u32 node, const char* name, u32* value);  // 4 when there is one

u32 monitor_open(const char* path);
void monitor_close(u32 file);
int monitor_read(u32 file, void* buffer, u32 count);
int monitor_write(u32 file, const void* buffer, u32 count);
int monitor_seek(u32 file, u64 position);
int monitor_read_at(u32 file, void* buffer, u32 count, u64 position);

// Closes its file at the end of a block.
class MonitorFile {
  public:
    explicit MonitorFile(const char* path) : _handle(monitor_open(path)) {}
    MonitorFile(const MonitorFile&) = delete;
    ~MonitorFile() {
        if (_handle) monitor_close(_handle);
    }
    operator u32() const { return _handle; }

  private:
    u32 _handle;
};

// A node's address and size, in as many cells as its parent says; -1 without a parent or beyond 8 cells.
int monitor_get_reg(u32 node, const char* name, u32* address, u32* size);

struct dt_driver {
    const char* name;
    void (*probe)(u32 node);
};
void dt_probe_children(const char* path, const dt_driver* drivers, u32 count);

}  // namespace tilo
