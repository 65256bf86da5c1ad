// Where everybody finds the object of an input. It is empty until the inputs are initialised, and stays so
// for those that the card doesn't have.
#pragma once
#include "sw/fpga_reg_if.h"

namespace mv {

namespace visin {
class VideoInput;
}

class InputObjectTable {
  public:
    visin::VideoInput* get(u32 input) const { return input < MAX_VID_INPUTS ? _inputs[input] : nullptr; }
    int set(u32 input, visin::VideoInput* object) {  // 0, or -1 for a number that no card has
        if (input >= MAX_VID_INPUTS) return -1;
        _inputs[input] = object;
        return 0;
    }

  private:
    visin::VideoInput* _inputs[MAX_VID_INPUTS] = {};
};

inline InputObjectTable* visin_input_table() {
    static constinit InputObjectTable table;
    return &table;
}

}  // namespace mv
