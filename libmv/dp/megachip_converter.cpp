#include "libmv/dp/megachip_converter.h"

#include <cstring>

#include "lib/util/number.h"
#include "libmv/dp/gprobe/gprobe_interface.h"
#include "zyk/kprintf.h"

namespace mv {

// The files in the flash archive. A new firmware needs its CRC here.
struct firmware_file {
    const char* name;
    u32 size;
    u16 crc;
};
constexpr firmware_file MCDP2850 = {"mcdp2850_bin", 0x80000, 0xBC4F},
                        MCDP2900 = {"mcdp2900_bin", 0x80072, 0xE77A};
constexpr char LOADER[] = "mcdp2850_isp";
constexpr u32 LOADER_ADDRESS = 0x1800, LOADER_BYTES = 0x4A91, FLASH_ADDRESS = 0x400000;

static constexpr struct {
    char device_id[7];
    firmware_file firmware;
} types[MegaChipConverter::TYPE_UNKNOWN] = {
    {"2800IR", MCDP2850},
    {"PUMA", MCDP2900},
    {"MC2850", MCDP2850},
    {"MC290", MCDP2900},
};

// ---- Which one it is

void MegaChipConverter::read_device_info() {
    constexpr u32 BRANCH_DEVICE = 0x500, ID = 3, HARDWARE = 9, FIRMWARE = 10;
    _info = {};
    u8 block[12] = {};
    if (!aux_read(BRANCH_DEVICE, block, sizeof block)) return;
    std::memcpy(_info.oui, block, sizeof _info.oui);
    for (u32 i = 0; i < HARDWARE - ID; ++i)
        if (const char c = char(block[ID + i]); digit_value(c) < 36) _info.device_id[i] = c;
    _info.hw_rev_major = block[HARDWARE] >> 4;
    _info.hw_rev_minor = block[HARDWARE] & 0xF;
    _info.fw_major = block[FIRMWARE];
    _info.fw_minor = block[FIRMWARE + 1];
}

void MegaChipConverter::detect_device() {
    read_device_info();
    for (u32 type = 0; type < TYPE_UNKNOWN; ++type)
        if (std::strcmp(_info.device_id, types[type].device_id) == 0) _type = type;
    if (_type == TYPE_UNKNOWN)
        puts("WARNING: Could not determine MegaChip Protocol Converter device type!!!");
}

void MegaChipConverter::print_device_info() const {
    puts("MegaChip Protocol Converter Device Info:");
    kprintf("IEEE OUI: %02X-%02X-%02X\n", _info.oui[0], _info.oui[1], _info.oui[2]);
    kprintf("Device ID String: %s\n", _info.device_id);
    kprintf("HW Revision: %u.%u\n", _info.hw_rev_major, _info.hw_rev_minor);
    kprintf("FW Revision: %u.%u\n\n", _info.fw_major, _info.fw_minor);
}

void MegaChipConverter::print_version(const char* when) const {
    kprintf("*  %s-upgrade - Device ID (%s), Firmware Version (%u.%u)\n", when, _info.device_id,
            _info.fw_major, _info.fw_minor);
}

// ---- The upgrade

static bool step(const char* command, bool done) {
    if (!done) kprintf("\n*  ERROR! %s failed !\n", command);
    return done;
}

void MegaChipConverter::restart() {
    reset_hw();
    sleep_ms(700);
}

bool MegaChipConverter::start_loader() {
    const auto insist = [this](auto command) {
        for (u32 attempt = 1; !command(); ++attempt) {
            if (attempt == 7) return false;
            sleep_ms(20);
        }
        return true;
    };
    restart();
    if (!step("DebugOn()", insist([this] { return _gprobe.DebugOn(); }))) return false;
    // An erased one has nothing to reset, and can't tell its type.
    if (!isp_mode && !insist([this] { return _gprobe.Reset(0); }) && _type != TYPE_UNKNOWN)
        return step("Reset(0)", false);
    if (!_gprobe.upload_to_ram(LOADER, LOADER_ADDRESS, LOADER_BYTES, true)) return false;
    if (!step("RAMRun()", _gprobe.RAMRun(LOADER_ADDRESS))) return false;
    sleep_ms(300);
    if (!step("FlashID()", _gprobe.FlashID())) return false;
    sleep_ms(300);
    return true;
}

bool MegaChipConverter::verify_flash(u16 expected_crc, u32 size) {
    sleep_ms(300);
    _gprobe.FlashID();
    sleep_ms(300);
    const s32 crc = _gprobe.FlashCRC(FLASH_ADDRESS, size);
    sleep_ms(300);
    if (crc != expected_crc)
        kprintf("\n*  Warning! CRC expected: %04X  Actual: %04X, resending...\n", expected_crc, crc);
    return crc == expected_crc;
}

MegaChipConverter::isp_result MegaChipConverter::isp_program(u16 expected_crc, u32 type_index) {
    constexpr u32 ATTEMPTS = 5, WHOLE_FLASH = 0xFFFF, CHUNK = 512;
    const firmware_file& file = types[type_index].firmware;
    if (!start_loader()) return ISP_STEP_FAILED;
    for (u32 attempt = 0; attempt < ATTEMPTS; ++attempt) {
        if (!step("FlashErase()", _gprobe.FlashErase(WHOLE_FLASH))) return ISP_STEP_FAILED;
        isp_mode = true;
        sleep_ms(50);
        if (!_gprobe.upload_binary(file.name, FLASH_ADDRESS, file.size, CHUNK)) continue;
        if (!verify_flash(expected_crc, file.size)) continue;
        puts("\n*  CRC OK");
        isp_mode = false;
        restart();
        detect_device();
        print_version("Post");
        return ISP_DONE;
    }
    return ISP_CRC_MISMATCH;
}

MegaChipConverter::upgrade_result MegaChipConverter::upgrade(u32 type_index) {
    if (type_index >= TYPE_UNKNOWN) {
        puts("*  Unknown converter type, exiting");
        return FILE_REJECTED;
    }
    const firmware_file& file = types[type_index].firmware;
    u16 crc;
    if (!GProbeInterface::check_file_crc(file.name, file.size, file.crc, &crc)) {
        puts("*  Invalid CRC provided, exiting");
        return FILE_REJECTED;
    }
    if (!acquire_gprobe()) return NO_TRANSPORT;
    print_version("Pre");
    puts("*  Upgrading MegaChip Converter...");
    const bool done = isp_program(crc, type_index) == ISP_DONE;
    release_gprobe();
    kprintf("*  MegaChip Converter upgrade %s\n", done ? "successful" : "failed");
    return done ? UPGRADED : UPGRADE_FAILED;
}

}  // namespace mv
