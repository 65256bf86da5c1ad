// A card with images for its FPGAs in the flash and none loaded yet.
#pragma once
#include "fs/devfile/devfile.h"
#include "fs/media/file_sys_handler.h"
#include "fs/media/ioxpt.h"
#include "tests/support/hardware_test.h"
#include "tests/support/storage/card_flash.h"

namespace mv {

class FpgaImages : public HardwareTest {
  protected:
    static void power_on() {
        HardwareTest::power_on();
        controller();
        devfile_init();
        ioxpt_init();
        FileSysHandler::init(0, 0);
        put_archive({{"spartan", {1, 2, 3}}, {"tav_top", {4, 5, 6}}});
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
