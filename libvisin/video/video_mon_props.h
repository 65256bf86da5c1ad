// A record of monitoring settings for each input, kept in the card's settings. Call videoMonProps_init first.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct video_mon_props_t {
    static constexpr u32 SETTINGS = 50, WORDS = 60;  // the rest is spare
    s32 words[WORDS];
};

void videoMonProps_init(const video_mon_props_t* defaults);  // they are kept; null: the built-in ones
void videoMonProps_load();                                   // a missing record is stored with the defaults
void videoMonProps_reset(u32 input);                         // to the defaults, without saving
void videoMonProps_save(u32 input);

s32 videoMonProps_get(u32 input, u32 word);
void videoMonProps_set(u32 input, u32 word, s32 value);  // and saves

}  // namespace mv
