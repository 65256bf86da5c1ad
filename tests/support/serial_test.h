// A card whose serial ports are as the start-up leaves them.
#pragma once
#include "bsp/serial/serial_ports.h"
#include "tests/support/card_test.h"

namespace mv {

inline void start_serial_ports() {
    serial_ports_init();
    serial_ports_apply_defaults();
    serial_ports_enable(1);
    serial_port_tx_flush(0);  // the log
}

class SerialTest : public CardTest {
  protected:
    void run_started(Body body) {
        run([&] {
            start_serial_ports();
            clear_console();
            body();
        });
    }
};

}  // namespace mv
