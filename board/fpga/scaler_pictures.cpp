#include "board/fpga/scaler_pictures.h"

namespace board {

// The card has no scalers yet, and a page that was never written is black.
Picture window_picture(unsigned, const OutputWindow&) { return {}; }

}  // namespace board
