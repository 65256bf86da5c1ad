// A card whose inputs are built as the start-up does it, but without threads or interrupts: the test feeds
// and polls them itself.
#pragma once
#include "libvisin/visin_init.h"
#include "sw/cardinfo.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "tests/support/hardware_test.h"
#include "tests/support/video/fault_log.h"

namespace mv {

class InputsTest : public HardwareTest {
  protected:
    void run_inputs(Body body) {
        run_ready([&] {
            TavXcvrReconfig_instance().init(cardinfo_inputs_per_bank());
            visinit_init();
            clear_console();
            body();
        });
    }
};

}  // namespace mv
