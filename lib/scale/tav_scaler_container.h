// All scaler blocks of the card, by role and by their number over both banks. Asking for one before
// scaler_container_init is a panic; for one that this card lacks, a report and null.
//     ScalerContainer_t::getOutScaler(5)->dumpStatus();
#pragma once
#include "lib/scale/tav_vid_scaler.h"

namespace mv {

constexpr void scaler_noop_hook() {}  // where a board would prepare its scalers
int scaler_container_init();          // 0, or -1; once, when the FPGAs run

class ScalerContainer_t {
  public:
    static TAVScaler* getInScaler(u32 index);   // shrinks an input into the bank's input memory
    static TAVScaler* getOutScaler(u32 index);  // scales from there into the pages of the windows
    // The multiplexer that feeds this output scaler with the other bank's inputs. It lies in that bank.
    static TAVScaler* getOutScalerRport(u32 index);
    static TAVScaler* getThumbScaler(u32 index);  // one a bank

    // The bank that a block works for, and its number there.
    static u32 getBankFromInScaler(u32 index);
    static u32 getIndexFromInScaler(u32 index);
    static u32 getBankFromOutScaler(u32 index);
    static u32 getIndexFromOutScaler(u32 index);
    static u32 getBankFromOutScalerRports(u32 index) { return getBankFromOutScaler(index); }
    static u32 getIndexFromOutScalerRports(u32 index) { return getIndexFromOutScaler(index); }
    static u32 getBankFromThumbScalers(u32 index);
    static u32 getIndexFromThumbScalers(u32 index);

    static u32 getNumInScalers();
    static u32 getNumInScalersPerBank();
    static u32 getNumOutScalers();  // there are as many multiplexers
    static u32 getNumOutScalersPerBank();
    static u32 getNumThumbScalers();
};

}  // namespace mv
