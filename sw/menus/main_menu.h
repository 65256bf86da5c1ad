// What the main menu lists.
#pragma once
#include "sw/menus/menu.h"

namespace mv {

extern const MenuItem display_menu;
extern const MenuItem umd_menu;

}  // namespace mv
