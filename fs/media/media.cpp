#include "fs/media/media.h"

#include <assert.h>

#include "bsp/time/ts_printf.h"
#include "fs/media/ioxpt.h"
#include "zyk/critical.h"

namespace mv {

int media_action(media* m, u32 sector, void* buffer, u32 count, u32 opcode) {
    u32 bytes;
    {
        critical_section guard;  // both sizes are of the same medium
        if (sector > m->num_sec || count > m->num_sec - sector) return -1;
        bytes = m->sec_size * count;
    }
    const io_result scb = ioxpt_execute(u32(m->bus), u8(opcode), sector, count, buffer, bytes);
    if (scb.request || scb.command) {
        if (!m->unreadable) ts_printf("an ioxpt error occurred %d %d\n", scb.request, scb.command);
        return -1;
    }
    assert_in("int media_action(media*, unsigned int, void*, unsigned int, unsigned int)",
              scb.actual == count);
    return int(count);
}

int media_read(media* m, u32 sector, void* buffer, u32 count) {
    return media_action(m, sector, buffer, count, IO_READ);
}
int media_write(media* m, u32 sector, const void* data, u32 count) {
    return media_action(m, sector, const_cast<void*>(data), count, IO_WRITE);
}

}  // namespace mv
