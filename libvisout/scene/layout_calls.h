// What the backgrounds need of the layouts, a floor above; see LayoutMgr, LayoutTheme and ImageManifest.
#pragma once
#include "lib/util/types.h"

namespace mv {

class Background;
class GraphicsNode;
struct BackgroundStyle;

constexpr u32 MAX_DISPLAYS = 4;
constexpr u32 BACKGROUND_PATH_SIZE = 32;

Background* layout_root(u32 display);                 // null before there are displays
void layout_assert_locked(const GraphicsNode* node);  // unless it lies on no display yet; see assert_held
const BackgroundStyle& layout_theme_background(u32 display);
bool layout_theme_changed(u32 display);
bool layout_background_path(const u8 image[32], char path[BACKGROUND_PATH_SIZE]);  // false: no such file

}  // namespace mv
