#include "libmv/protocols/readers/umd_readers.h"

#include "libmv/protocols/vgpi_store.h"
#include "zyk/kprintf.h"

namespace mv {

void VgpiState::set_vgpi_state(u32 vgpi, bool on) {
    if (vgpi_state_set(vgpi, on) < 0) kprintf("VgpiState::%s: vgpi %d does not exist\n", __func__, vgpi + 1);
}

void umd_feed_bytes(ImageVideoReader* reader, u32 count, const u8* bytes) {
    for (u32 i = 0; i < count; ++i) reader->process_char(char(bytes[i]));
}

int umd_binary_init(TslReader* reader, u32 protocol, u32 index) {
    umd_tsl_init(reader, protocol, index);
    return 0;
}

void umd_binary_dispatch(TslReader* reader, u32 count, const u8* bytes) {
    if (reader->protocol == UMD_PROTOCOL_TSL31 && count >= TSL31_BYTES) umd_tsl31_process(reader, bytes);
    if (reader->protocol == UMD_PROTOCOL_TSL40 && count >= TSL40_BYTES) umd_tsl40_process(reader, bytes);
}

}  // namespace mv
