// The CompactFlash card: its files, and a test that formats it.
#include <cstring>

#include "fs/ata/ata.h"
#include "fs/media/cf_file.h"
#include "fs/objects/fat_filesys.h"
#include "lib/util/bytes.h"
#include "lib/util/mutex.h"
#include "lib/util/unicode/utf8.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/menu.h"
#include "zyk/kprintf.h"

namespace mv {

s32 compact_flash_presence_show() {
    const int present = ata_device_present(0);
    if (present < 0) return present;
    puts(present ? "Compact Flash plugged-in" : "Compact Flash either not plugged-in or is not supported");
    char why[64];
    if (present && FileSysHandler::is_refused("card1", why, sizeof why))
        kprintf("It is not mounted: %s\n", why);
    return 0;
}

// ---- The test

// While no volume is mounted, the card goes by its slot's name.
static int format_volume_or_slot() {
    int err;
    const int result = FileSysHandler::format("/card1/", &err);
    return err == NET_NO_FILE ? fs_format_media("/ata1/") : result;
}

static s32 format_card() {
    kprintf("Formatting Compact Flash ... ");
    if (format_volume_or_slot() != 0) return menu_refuse("Could not format flash");
    puts("Complete");
    return 0;
}

static s32 write_and_read_back() {
    static constexpr char PATH[] = "/card1/cflash_test_file";
    constexpr u32 WORDS = 256;
    u8 written[4 * WORDS], read[4 * WORDS] = {};
    for (u32 k = 0; k < WORDS; ++k) store_be32(written + 4 * k, (k << k % 24) + 0xCAFEBABE);

    fs_handle file;
    kprintf("Writing test file to Compact Flash ... ");
    if (cf_test_create_file(&file, PATH, 0, written, sizeof written) < 0) {
        kprintf("Writing file %s failed\n", PATH);
        return -1;
    }
    kprintf("Complete\nReading test file from Compact Flash ... ");
    const int count = cf_test_read_file(&file, PATH, 0, read, sizeof read);
    if (count < 0) {
        kprintf("Reading file %s failed\n", PATH);
        return -1;
    }
    kprintf("Complete [%d]\n", count);
    if (memcmp(written, read, sizeof read)) return menu_refuse("Test failed. Data did not match");
    puts("Test passed");
    return 0;
}

s32 compact_flash_test() {
    puts("WARNING: Performing this test will FORMAT the Compact Flash COMPLETELY");
    puts("This option should only be used on-site by or under guidance of Dravon technician");
    if (!menu_prompt_yes_no("Would you like to continue")) return 0;
    if (format_card() < 0) return -1;
    const s32 result = write_and_read_back();
    return format_card() < 0 ? -1 : result;
}

// ---- Files

namespace {
struct RootDirectory {
    RootDirectory() {
        files.init(&lock);
        files.addDir(&directory);
    }
    ~RootDirectory() { directory.close(); }
    bool open() {  // at its first file
        directory.close();
        return files.openDirectory("") || !menu_refuse("Error: could not open directory!");
    }
    bool next() { return directory.read(&entry) > 0; }

    ZYKRecursiveMutex lock;
    FATDir directory;
    FATFilesys files;
    cf_dirent entry;
};
}  // namespace

static void print_name(const char* before, const char* name) {
    kprintf("%s", before);
    utf8_print(name);
    putchar('\n');
}

s32 compact_flash_list() {
    RootDirectory root;
    if (!root.open()) return -1;
    while (root.next()) print_name("", root.entry.name);
    return 0;
}

s32 compact_flash_delete_all() {
    RootDirectory root;
    if (!root.open()) return -1;
    while (root.next()) {
        print_name("Deleting ", root.entry.name);
        if (root.files.removeFile(root.entry.name) < 0) print_name("Could not delete ", root.entry.name);
    }
    return 0;
}

}  // namespace mv
