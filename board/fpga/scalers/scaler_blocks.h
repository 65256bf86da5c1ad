// The scalers of an FPGA bank: one for each input, which runs at each of its fields, and the output scalers,
// their multiplexers and the thumbnail scaler, which run when they are kicked. Pictures are in
// scaler_pictures.h. Inputs and scalers are numbered within their bank.
#pragma once
#include "board/fpga/scalers/pipeline.h"

namespace board {

void scaler_take_input(unsigned bank, unsigned input, const InputFrame& frame);  // at its vertical interrupt

// What an output scaler wrote last at this address of its write port; null: none ever did.
const OutputPage* scaler_output_page(unsigned bank, uint32_t address);

// ---- For tests

void scalers_offer_dma_uploads();  // before the firmware asks them how they were built; the card may be off
void scaler_withhold_interrupt(unsigned bank, unsigned output_scaler, bool withhold);

// The words that a block was given, by address. Those never written are 0.
struct ScalerUploads {
    std::vector<uint32_t> coefficients;   // with the parameter records
    std::vector<OsdMemory> cells, fonts;  // of each pipeline
    bool operator==(const ScalerUploads&) const = default;
};
ScalerUploads scaler_uploads(unsigned bank, uint32_t first_register);

}  // namespace board
