// "Engineering/Debug", and those of its kin that other menus may list. actions.h has what their entries do.
#pragma once
#include "sw/menus/engineering/prompts.h"

namespace mv {

extern const MenuItem engineering_menu;
extern const MenuItem displayport_items[10];
inline constexpr MenuItem displayport_menu = menu_of({"DisplayPort TX Testing"}, displayport_items);
extern const MenuItem debugging_output_menu;  // no menu lists it

}  // namespace mv
