// The menu at the card's edge, from its outermost items on. It shows itself on the panel display.
#pragma once
#include "lib/util/panel_menu.h"

namespace mv {

extern PanelSubMenu leddm_menu;

}  // namespace mv
