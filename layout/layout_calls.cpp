// The layouts' answers to the floor below.
#include "libvisout/scene/layout_calls.h"

#include "layout/layout_mgr.h"
#include "layout/layout_theme.h"
#include "layout/resources/image_manifest.h"

namespace mv {

Background* layout_root(u32 display) { return LayoutMgr::getDisplayRoot(display); }

void layout_assert_locked([[maybe_unused]] const GraphicsNode* node) {
#ifdef LOCK_CHECKS
    while (node->parent) node = node->parent;
    if (node == layout_root(node->output)) LayoutMgr::assertLocked(node->output);
#endif
}

const BackgroundStyle& layout_theme_background(u32 display) { return getLayoutTheme(display)->background; }
bool layout_theme_changed(u32 display) { return LayoutTheme::isChanged(display); }

bool layout_background_path(const u8 image[32], char path[BACKGROUND_PATH_SIZE]) {
    return ImageManifest::getBackgroundPath(image, path);
}

}  // namespace mv
