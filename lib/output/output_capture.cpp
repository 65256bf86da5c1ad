#include "lib/output/output_capture.h"

#include <cstring>

#include "fs/ata/ata.h"
#include "fs/media/cf_file.h"
#include "lib/output/capture_bitmap.h"
#include "lib/output/capture_control.h"
#include "lib/output/display_output.h"
#include "lib/util/number.h"
#include "lib/util/quotient.h"
#include "libvisout/wall/wall_calls.h"
#include "sw/cardinfo.h"
#include "sw/standards/raster_std.h"
#include "sw/tav_dma.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/memory/pmem.h"

namespace mv {

// ---- Frames in a bank's memory: a line is a run of blocks, which hold 20 pixels and 4 bytes of padding.

enum : u32 {
    CAPTURE_OUTPUT = 122,
    CAPTURE_ADDRESS = 123,
    CAPTURE_LAST_BLOCK = 124,
    CAPTURE_ENABLE = 125,
    CAPTURE_DONE = 285
};
constexpr u32 BLOCK_BYTES = 64, BLOCK_PIXELS = 20, LINE_PITCH = 16 << 10;
constexpr u32 MAX_FRAMES = 6, MAX_SIDE = 4096;

static constexpr u32 frame_address(u32 frame) { return (frame * 6 + 81) << 24; }
static constexpr u32 line_bytes(u32 width) { return quotient_up<u32>(width, BLOCK_PIXELS) * BLOCK_BYTES; }

struct capture_request {
    u32 output, frames;
    bool burst;
};
struct capture_options {
    struct {
        u32 y1, y2, x1, x2;
    } crop;
    bool ntp_mark, bypass_rgb;
};
static struct {
    bool busy = false, encrypted = false;
    capture_request request = {};
    capture_options options = {};  // of one capture; they end with it
    u32 raster = RASTER_1080P60;   // of the frames in memory
    u8 *bitmap = nullptr, *line = nullptr;
} state;

// ---- The hardware

void output_capture_setup(u32 output, u32 frame) {
    const u32 raster = display_output_is_interlaced(output) ? RASTER_1080I60 : wall_resolution(output);
    if (frame == 0) state.raster = raster;
    const u32 bank = hw_out_to_bank(output);
    fpga_write({bank, CAPTURE_OUTPUT}, hw_out_idx_from_out(output));
    fpga_write({bank, CAPTURE_LAST_BLOCK}, line_bytes(raster_std_entry(raster).aspl) - BLOCK_BYTES);
    fpga_write({bank, CAPTURE_ADDRESS}, frame_address(frame));
}

void output_capture_set_bank_enable(u32 bank, bool on) { fpga_write({bank, CAPTURE_ENABLE}, on); }

u32 output_capture_hw_status(u32 output) {
    return fpga_read({hw_out_to_bank(output), CAPTURE_DONE}) >> hw_out_idx_from_out(output) & 1;
}

// ---- Requests

void output_capture_set_crop(u32 y1, u32 y2, u32 x1, u32 x2) { state.options.crop = {y1, y2, x1, x2}; }
void output_capture_set_ntp_mark(bool on) { state.options.ntp_mark = on; }
void output_capture_set_bypass_rgb(bool on) { state.options.bypass_rgb = on; }
void output_capture_set_encrypted(bool encrypted) { state.encrypted = encrypted; }
bool output_capture_busy() { return state.busy; }
bool output_capture_encrypted() { return state.encrypted; }

void output_capture_request(u32 output, bool burst, u32 frames) {
    const bool exists = output >= 1 && output <= cardinfo_num_video_outputs();
    if (exists && !state.encrypted) {
        state.request = {output - 1, frames, burst};
        state.busy = true;
        return;
    }
    if (state.encrypted)
        puts("Output captures are disabled as outputs are Encrypted");
    else
        kprintf("Unable to capture: there is no Output %u\n", output);
    if (!state.busy) state.options = {};
}

// ---- Buffers

static bool allocate(u8*& buffer, u32 bytes, const char* name) {
    if (const u32 address = buffer ? 0 : pmem_try_alloc(bytes, 32)) buffer = to_pointer<u8>(address);
    if (!buffer) kprintf("Failed to allocate %s memory in heap!\nExiting ......\n", name);
    return buffer;
}
static bool allocate_buffers() {
    return allocate(state.bitmap, bmp_file_bytes(MAX_SIDE, MAX_SIDE), "BMP") &&
           allocate(state.line, line_bytes(MAX_SIDE), "Line buf");
}

void output_capture_alloc_buffers() {
    if (allocate_buffers()) puts("Successfully assigned memory for Output Capture buffers ");
}

// ---- A frame becomes a file

static void fit_crop(u32& first, u32& end, u32 size) {
    first = min(first, size);
    if (end <= first || end > size) end = size;
}

// Leaves its pixels in the line buffer, without the blocks' padding.
static bool read_line(u32 bank, u32 address, u32 width) {
    constexpr u32 PACKED = BLOCK_PIXELS * CAPTURE_PIXEL_BYTES;
    const u32 bytes = line_bytes(width);
    std::memset(state.line, 0, bytes);
    if (!dma0_read(state.line, address, bytes, bank)) return false;
    for (u32 block = 1; block < bytes / BLOCK_BYTES; ++block)
        std::memmove(state.line + block * PACKED, state.line + block * BLOCK_BYTES, PACKED);
    return true;
}

// A file that can't be written whole is not left behind.
static void capture_write_file(const char* name, u32 bytes) {
    if (ata_device_present(0) != 1) {
        puts("CF not detected: Unable to write to compact flash");
        return;
    }
    kprintf("Writing file cf:%s to CF\n", name);
    char path[48];
    cf_path(path, sizeof path, name);
    CFFileBuf file;
    const bool written = file.open(path, 'w') == 0 && file.xsputn(state.bitmap, bytes) == bytes;
    if (file.close() == 0 && written) return;
    kprintf("Unable to write cf:%s: the compact flash is full or has failed\n", name);
    cf_remove_path(path);
}

static void capture_write_frame(u32 output, u32 frame, bool raw) {
    kprintf("Reading SDRAM page %d \n", frame);
    if (!allocate_buffers()) return;
    const RasterStd& raster = raster_std_entry(state.raster);
    const u32 frame_width = min<u32>(raster.aspl, MAX_SIDE),
              frame_height = min<u32>(raster.alpf[0] + raster.alpf[1], MAX_SIDE);
    auto crop = state.options.crop;
    fit_crop(crop.y1, crop.y2, frame_height);
    fit_crop(crop.x1, crop.x2, frame_width);
    const u32 width = crop.x2 - crop.x1, height = crop.y2 - crop.y1;
    if (width == 0 || height == 0) {
        puts("Will not write capture with 0 size");
        return;
    }
    kprintf("frm_width = %d frm_height = %d  cap_width = %d cap_height = %d Interlaced = %s\n", frame_width,
            frame_height, width, height, raster.interlaced ? "true" : "false");

    u8* row = bmp_write_header(state.bitmap, width, height, BMP_TOP_DOWN);
    for (u32 y = crop.y1; y < crop.y2; ++y) {
        if (!read_line(hw_out_to_bank(output), frame_address(frame) + y * LINE_PITCH, frame_width)) {
            kprintf("Unable to read line %u of SDRAM page %u: no file is written\n", y, frame);
            return;
        }
        row = capture_convert_line(row, state.line + crop.x1 * CAPTURE_PIXEL_BYTES, width, raw);
    }

    char name[32];
    if (const u64 time = output_capture_frame_time(frame); state.options.ntp_mark)
        ksnprintf(name, sizeof name, "cap_%04u%010u.bmp", u32(time >> 32), u32(time));
    else
        ksnprintf(name, sizeof name, "cap_%03u.bmp", frame);
    capture_write_file(name, bmp_file_bytes(width, height));
}

// ---- The thread

static bool wait_for_frames() {
    constexpr u64 LIMIT_MS = 5000;
    for (const u64 start = uptime_ms(); !output_capture_complete(); sleep_ms(5)) {
        if (uptime_ms() - start < LIMIT_MS) continue;
        puts("Capture SDRAM write did not finish: no file is written");
        return false;
    }
    return true;
}

static void capture(capture_request r) {
    if (r.frames > MAX_FRAMES) {
        kprintf(
            "Requested frames more than what current Hardware supports. Limiting requested frames to %d\n",
            MAX_FRAMES);
        r.frames = MAX_FRAMES;
    }
    if (r.frames < 2) {
        puts("Single frame requested, switching to single frame mode");
        r.burst = false;
    }
    kprintf("Initiating %s capture for Output %d\n", r.burst ? "burst" : "single frame", r.output);
    const u64 start = uptime_ms();
    output_capture_arm(r.output, r.burst, r.frames, display_output_is_interlaced(r.output));
    if (!wait_for_frames()) return;
    puts("Capture SDRAM write finished. Reading Output frames from SDRAM and writing to CF");
    kprintf("Time elapsed = %dms\n", uptime_ms() - start);
    for (u32 frame = 0; frame < (r.burst ? r.frames : 1); ++frame)
        capture_write_frame(r.output, frame, state.options.bypass_rgb);
    kprintf("\nFinished. Time elapsed = %dms\n", uptime_ms() - start);
}

static u32 output_capture_thread(void*) {
    for (;; sleep_ms(500)) {
        if (!state.busy) continue;
        capture(state.request);
        state.options = {};
        state.busy = false;
    }
}

void output_capture_start() {
    static kthread_t thread;
    state = {};
    kthread_create(&thread, "output_capture", 27, output_capture_thread, nullptr);
}

}  // namespace mv
