#include "mpi/services/thumb_shm.h"

#include <cstring>

#include "lib/scale/tav_thumbnail_manager.h"
#include "lib/util/bmp_header.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "mpi/services/chunk_channel.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

constexpr u32 BUFFER_BYTES = 1 << 20;

static ChunkChannel channel;
static u8 captured[BUFFER_BYTES], bmp[BUFFER_BYTES];

static TAVThumbnailManager& manager() { return TAVThumbnailManager::getInstance(); }

static void send_input_count() {
    u8 count[4];
    store_be32(count, hw_fpga_num_inputs());
    channel.sendPlain(count, sizeof count);
}

static void capture(const u8* request, int length) {
    const u32 input = load_be32(request + 4), width = load_be32(request + 8),
              height = load_be32(request + 12);
    const bool fits = length >= 16 && bmp_file_bytes(width, height) <= sizeof bmp;  // the larger of the two
    // Its lines may come at once. A picture that waits to be fetched stays.
    if (manager().isIdle()) std::memset(captured, 0, sizeof captured);
    const u8 taken = fits && manager().request(input, width, height, captured) == 0;
    channel.sendPlain(&taken, sizeof taken);
}

// From BT.709 in video range.
static void convert(u8* rgb, s32 luma, s32 cr, s32 cb) {
    const s32 y = 10'000 * ((luma - 16) * 25'500 / 219) + 500'000;
    const s32 a = (cr - 128) * 25'500 / 224, b = (cb - 128) * 25'500 / 224;
    for (const s32 sum : {y + 15'748 * a, y - 1873 * b - 4681 * a, y + 18'556 * b})
        *rgb++ = u8(clamp(sum / 1'000'000, 0, 255));
}

static u32 make_bmp(u32 width, u32 height) {
    const u32 length = u32(bmp_file_bytes(width, height));
    std::memset(bmp, 0, length);
    u8* const rows = bmp_write_header(bmp, width, height, BMP_BOTTOM_UP);
    for (u32 y = 0; y < height; ++y) {
        u8* const row = rows + (height - 1 - y) * bmp_row_bytes(width);
        const u8* const line = captured + y * 2 * width;
        for (u32 x = 0; x < width; ++x) {
            const u8* const pair = line + x / 2 * 4;
            const bool half = x + 1 == width && width % 2;  // it has no Cb of its own
            convert(row + 3 * x, line[2 * x + 1], pair[0], !half ? pair[2] : x ? pair[-2] : 128);
        }
    }
    return length;
}

static void fetch(const u8* request, int length) {
    constexpr u8 DONE = 1, MORE_CHUNKS = 1;
    const u8 not_ready[ChunkChannel::HEADER] = {0, length > 1 ? request[1] : u8(0)};
    if (!manager().isDone()) return channel.sendPlain(not_ready, sizeof not_ready);
    channel.send(DONE, 0, MORE_CHUNKS, bmp, make_bmp(manager().getWidth(), manager().getHeight()));
    manager().release();
}

u32 thumb_shm_thread_func(void*) {
    enum : u8 { INPUT_COUNT, CAPTURE, FETCH };
    for (;;) {
        const int length = channel.wait();
        const u8* const request = channel.received();
        if (request[0] == INPUT_COUNT)
            send_input_count();
        else if (request[0] == CAPTURE)
            capture(request, length);
        else if (request[0] == FETCH)
            fetch(request, length);
    }
}

void thumb_shm_init(int priority) {
    static kthread_t thread;
    manager().init();
    if (!channel.open(8)) return (void)puts("Thumbnail SHM Error: failed to init thumbnail interface.");
    kthread_create(&thread, "thumb_shm", priority, thumb_shm_thread_func, nullptr);
}

}  // namespace mv
