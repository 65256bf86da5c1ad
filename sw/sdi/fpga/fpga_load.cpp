#include "sw/sdi/fpga/fpga_load.h"

#include <cstring>

#include "board/door.h"
#include "bsp/boot_env.h"
#include "bsp/cpld.h"
#include "bsp/spartan.h"
#include "fs/streams/ecompbuf.h"
#include "fs/streams/file_stream.h"
#include "lib/util/bytes.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

// ---- The lines to the FPGAs: words of the CPLD for the Spartan, words of the Spartan for the video FPGAs

enum : u32 { CPLD_STATUS = 5, CPLD_LOADING = 8, CPLD_PROGRAM = 12 };
enum : u32 { SPARTAN_STATUS = 8, SPARTAN_PROGRAM = 11 };

static void hold_in_reset(fpga_chip chip) {
    if (chip == FPGA_SPARTAN) {
        cpld_write(CPLD_PROGRAM, 0);
        cpld_write(CPLD_LOADING, 15);
    } else {
        spartan_write(SPARTAN_PROGRAM, FPGA_VIDEO_BOTH & ~chip);
    }
}

static void release(fpga_chip chip) {
    if (chip == FPGA_SPARTAN)
        cpld_write(CPLD_PROGRAM, 1);
    else
        spartan_write(SPARTAN_PROGRAM, FPGA_VIDEO_BOTH);
}

static u32 status(fpga_chip chip, u32 mask) {
    return (chip == FPGA_SPARTAN ? cpld_read(CPLD_STATUS) : spartan_read(SPARTAN_STATUS)) & mask;
}

constexpr u32 INIT_ROUNDS = 0x2000;

static bool wait_for_init(fpga_chip chip, u32 mask, u32 wanted) {
    const u32 deadline = tb_now_ms32() + 5000;
    while (status(chip, mask) != wanted) {
        if (s32(tb_now_ms32() - deadline) > 0) return false;
        delay_iterations(INIT_ROUNDS);
    }
    return true;
}

static s32 reset(fpga_chip chip, u32 init_mask) {
    hold_in_reset(chip);
    if (!init_mask) {
        delay_iterations(INIT_ROUNDS);
        puts("INIT not visible - assuming asserted");
        release(chip);
        delay_iterations(INIT_ROUNDS);
        puts("INIT not visible - assuming tri-stated");
        return 0;
    }
    const bool went_low = wait_for_init(chip, init_mask, 0);
    if (!went_low) puts("INIT not asserted");
    release(chip);
    if (!wait_for_init(chip, init_mask, init_mask)) {
        puts("INIT not tri-stated");
        return FPGA_INIT_STAYS_LOW;
    }
    return went_low ? 0 : FPGA_INIT_STAYS_HIGH;
}

// ---- The data

static bool next_byte(EStreamBuf* stream, u32* unit) {  // the lowest bit goes first
    const int byte = stream->sbumpc();
    *unit = 0;
    for (u32 bit = 0; bit < 8; ++bit) *unit |= u32(byte >> bit & 1) << (31 - bit);
    return byte != -1;
}

static bool next_word(EStreamBuf* stream, u32* unit) {
    u8 bytes[] = {0xFF, 0xFF, 0xFF, 0xFF};
    const u32 count = stream->xsgetn(bytes, sizeof bytes);
    *unit = load_be32(bytes);
    return count != 0;
}

static s32 send(EStreamBuf* stream, bool (*next)(EStreamBuf*, u32*), u32 data_register, fpga_chip chip,
                u32 init_mask) {
    u32 sent = 0;
    for (u32 unit; next(stream, &unit);) {
        io_write32(data_register, unit);
        delay_iterations(100);
        if (status(chip, init_mask) != init_mask) {
            kprintf("\ninit low at %u\n", sent);
            return FPGA_REFUSES_DATA;
        }
        if (++sent % 0x20000 == 0) putchar('.');
    }
    puts("");
    return 0;
}

s32 fpga_load_serial8(EStreamBuf* stream, u32 data_register, u32 init_mask) {
    kprintf("Loading FPGA");
    return send(stream, next_byte, data_register, FPGA_SPARTAN, init_mask);
}
s32 fpga_load_serial32(EStreamBuf* stream, u32 data_register, u32 init_mask, fpga_chip chip) {
    return send(stream, next_word, data_register, chip, init_mask);
}

// ---- An image

void fpga_image_path(const char* name, char* buffer, u32 size) {
    const char* runtime = boot_getenv("RUNTIMEZYK");
    if (!runtime) {
        ksnprintf(buffer, size, "comp|cf:%s", name);
        return;
    }
    // It ends with the build's date and four characters more.
    const u32 length = u32(std::strlen(runtime));
    const bool dated = length >= 12;
    ksnprintf(buffer, size, "tftp:7190PROC-%s-%.*s", name, dated ? 8 : length,
              runtime + (dated ? length - 12 : 0));
    char* c = buffer;
    while (*c && *c != ':') ++c;
    for (; *c; ++c) *c = char(ascii_upper(u8(*c)));
    kprintf("Loading file: %s\n", buffer);
}

// Compressed images begin with four zero bytes. False when nothing follows the bytes that tell.
static bool look_into(EStreamBuf* file, bool* compressed) {
    u8 start[4];
    u32 count = 0;
    while (count < 4) {
        const int byte = file->sbumpc();
        if (byte == -1) break;
        start[count++] = u8(byte);
        if (byte != 0) break;
    }
    *compressed = count == 4 && start[3] == 0;
    const bool more = file->sgetc() != -1;
    while (count) file->sputbackc(start[--count]);
    return more;
}

static s32 configure(EStreamBuf* image, u32 data_register, fpga_chip chip, u32 init_mask, u32 done_mask) {
    s32 error = reset(chip, init_mask);
    if (!error)
        error = chip == FPGA_SPARTAN ? fpga_load_serial8(image, data_register, init_mask)
                                     : fpga_load_serial32(image, data_register, init_mask, chip);
    if (error) return error;
    for (u32 filler = 0; filler < 512; ++filler) {
        io_write32(data_register, 0x0000FFFF);
        delay_iterations(20);
    }
    if (chip == FPGA_SPARTAN) cpld_write(CPLD_LOADING, 0);
    if (status(chip, done_mask) == done_mask) return 0;
    puts("done low");
    return FPGA_NOT_DONE;
}

s32 fpga_load(const char* name, u32 data_register, fpga_chip chip, u32 init_mask, u32 done_mask) {
    kprintf("cpld_address = %u\n", io_read32(data_register));
    char path[128];
    fpga_image_path(name, path, sizeof path);
    kprintf("opening %s\n", path);
    u8 file_buffer[512];
    EFileBuf file;
    file.setbuf(file_buffer, sizeof file_buffer);
    if (file.open(path, 'r') < 0) {
        kprintf("file \"%s\" not available\n", path);
        return FPGA_NO_IMAGE;
    }

    bool compressed;
    puts("checking for compression");
    const bool more = look_into(&file, &compressed);
    puts("checking for compression done");
    if (!more) {
        kprintf("file \"%s\" is empty\n", path);
        return FPGA_NO_IMAGE;
    }
    if (!compressed) {
        puts("FPGA is Raw");
        return configure(&file, data_register, chip, init_mask, done_mask);
    }
    puts("FPGA is Compressed");
    u8 in[1024], out[1024];
    EAdhcBuf image(in, sizeof in, out, sizeof out, 0);
    image.open(&file, 'r');
    const s32 error = configure(&image, data_register, chip, init_mask, done_mask);
    image.close();
    return error;
}

}  // namespace mv
