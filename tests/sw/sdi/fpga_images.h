// A card with images for its FPGAs in the flash and none loaded yet.
#pragma once
#include <algorithm>

#include "board/flash.h"
#include "fs/archive.h"
#include "fs/file_sys_handler.h"
#include "fs/flash.h"
#include "fs/ioxpt.h"
#include "tests/support/hardware_test.h"
#include "tools/archive.h"

namespace mv {

class FpgaImages : public HardwareTest {
  protected:
    static void put_images(const std::vector<tools::ArchiveFile>& images) {
        std::ranges::copy(tools::make_archive(images), board::flash_bytes() + ARCHIVE_OFFSET);
    }
    static void power_on() {
        HardwareTest::power_on();
        controller();
        devfile_init();
        flash_init(0xF0000000, 0);
        ioxpt_init();
        FileSysHandler::init(0, 0);
        put_images({{"spartan", {1, 2, 3}}, {"tav_top", {4, 5, 6}}});
        clear_console();
    }
    void run_powered(Body body) {
        run([&] {
            power_on();
            body();
        });
    }
};

}  // namespace mv
