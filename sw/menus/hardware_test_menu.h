// "Hardware Test Menu", for production and bring-up of a card with two data ports. No menu lists it: it
// disturbs the running card, and is attached by who needs it.
#pragma once
#include "sw/menus/menu.h"

namespace mv {

extern const MenuItem hardware_test_menu;

}  // namespace mv
