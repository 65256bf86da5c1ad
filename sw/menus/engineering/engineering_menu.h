// "Engineering/Debug", its sub-menus, and the actions that no entry leads to. All ask on the console, so they
// belong on the menu's thread; pages.h has what they run.
#pragma once
#include "sw/menus/menu.h"

namespace mv {

extern const MenuItem engineering_menu;
extern const MenuItem displayport_menu;

}  // namespace mv
