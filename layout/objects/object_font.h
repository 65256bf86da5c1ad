// The font of an object that names its face by a digest. It remembers the slot that it found last, since a
// font that is replaced takes its digest away from there.
#pragma once
#include "layout/resources/font_manager.h"
#include "lib/util/number.h"
#include "libvisout/scene/layout_event.h"
#include "libvisout/src/oxu/font.h"

namespace mv {

class ObjectFont {
  public:
    FontRef find(const u8 face[32], u32 sizeIndex) {
        _slot = u16(FontManager::findByDigest(face));
        return {_slot, u16(min<u32>(sizeIndex, std::size(FONT_SIZES)))};
    }
    bool isChangedBy(const LayoutEvent& event, const u8 face[32]) const {
        return event.kind == LayoutEvent::FONT && (event.slot == _slot || event.concerns(face));
    }

  private:
    u16 _slot = 0;
};

}  // namespace mv
