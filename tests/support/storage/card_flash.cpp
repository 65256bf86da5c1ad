/*
 * Puts an archive into the card's flash or opens the settings kept there.
 */
#include "tests/support/storage/card_flash.h"

#include <algorithm>

#include "board/chips/flash.h"
#include "fs/flash/archive.h"
#include "fs/flash/flash.h"
#include "fs/settings/nvcfg.h"

namespace mv {

void put_archive(const std::vector<tools::ArchiveFile>& files) {
    // The archive is in place before flash_init looks at the flash.
    std::ranges::copy(tools::make_archive(files), board::flash_bytes() + ARCHIVE_OFFSET);
    flash_init(0xF0000000, 0x10000000);
}

void open_settings() {
    // Static, so that the buffer outlives this call; a second call reuses it.
    static u8 cache[0x10000];
    flash_init(0xF0000000, 0x10000000);
    nvcfg_init(22, cache, sizeof cache, nullptr, 20'000, 60'000, 0x20000);
}

}  // namespace mv
