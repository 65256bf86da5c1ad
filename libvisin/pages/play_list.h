// The cadence by which an output takes the pictures of an input that runs at another rate: a row for each
// output event, repeated for ever. Rows also say where an extra repeat or drop disturbs the motion least.
#pragma once
#include "lib/util/types.h"

namespace mv::visin {

class PlayList {
  public:
    struct playout_t {
        bool valid;
        s32 advance;                   // pages that the read position moves; 0 repeats the page
        bool syncPoint;                // the age of the page is judged here
        s16 dropAdjust, repeatAdjust;  // added to `advance` when one is due; 0: not at this row
        u32 dropNext, repeatNext;      // the row that this one then counts as
        s16 parityAdjust;              // the same for a page of the wrong field
        u16 parityNext;
    };

    // Both return whether the whole cadence fitted; if not, the list holds its beginning. `field_pair` tells
    // whether fields are played in pairs.
    static bool buildPlayList(u32 input_rate, u32 output_rate, bool input_interlaced, bool output_interlaced,
                              bool flag3, playout_t* list, u32 play_list_size, bool* field_pair, bool debug);
    static bool build24psFTo60iPlayList(playout_t* list, u32 play_list_size, bool debug);

  protected:
    static constexpr u32 SEGMENTED_RATE = 48, PULLDOWN_RATE = 60;
};

constexpr u32 period_us(u32 rate) { return 1'000'000 / rate; }

}  // namespace mv::visin
