// Tells the objects of all displays that a font or a picture was replaced. A slot is known by the digest of
// its file; an object that shows either of the two draws itself again.
#pragma once
#include "lib/util/digests/bytes32.h"

namespace mv {

struct LayoutEvent {
    enum kind_t : u32 { FONT, BACKGROUND, IMAGE, VIDEO_LOSS_IMAGE };

    u32 kind;
    u32 slot;  // from 0
    u8 before[32], after[32];

    bool concerns(const u8 digest[32]) const {
        return bytes32_equal(digest, before) || bytes32_equal(digest, after);
    }
};

}  // namespace mv
