// Block media: what lies in a card slot, as numbered sectors. The thread "iomedia" watches the registered
// slots and mounts a card that is inserted. A card may leave at any moment: its sectors then read as errors.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct media {
    u32 sec_size;  // in bytes; both are 0 while there is no medium
    u32 num_sec;
    u16 cylinders;
    u8 heads;
    u8 sectors;  // per track
    int bus, unit, lun;
    int slot;  // of FileSysHandler
    const char* slot_name;
    const char* mount_name;
    int mounted;
    bool unreadable = false;  // which the console has been told
};

void iomedia_start();
void media_register(int bus, int unit, int lun, const char* slot_name, const char* mount_name);  // up to two
void media_mount_again(int slot);     // its medium could not be read, which the console has been told
media* media_find(const char* name);  // by mount name, else by slot name; or null
media* media_first_mounted();         // or null

// They return `count`, or -1 when the transfer failed. The buffer is aligned to 32 bytes.
int media_action(media* m, u32 sector, void* buffer, u32 count, u32 opcode);  // IO_READ or IO_WRITE
int media_read(media* m, u32 sector, void* buffer, u32 count);
int media_write(media* m, u32 sector, const void* data, u32 count);

// Each insertion and each mount gives one signal.
void media_signal_inserted();
void media_signal_mounted();
int media_wait_inserted();
void media_wait_mounted();
// Until "iomedia" has looked into all slots once.
void media_wait_first_scan();
void media_release_first_scan();

}  // namespace mv
