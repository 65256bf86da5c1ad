// Small pictures for language codes of three characters. The CompactFlash card lists them in
// "lang_icons/lang_icons.qosl", each as: object Icon("eng") { file = "eng.bmp" }
#pragma once
#include "libvisout/src/oxu/surface.h"

namespace mv::LangIcons {

void load();
// After `load`: a white square for a code that is not listed, and an empty surface if its file was refused.
const surface_t* find(const char* code);

}  // namespace mv::LangIcons
