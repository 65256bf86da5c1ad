#include "layout/resources/lang_icons.h"

#include <algorithm>
#include <iterator>

#include "lib/util/text.h"
#include "libvisout/src/bitmap_image.h"
#include "qosl/parser.h"
#include "qosl/semantic.h"
#include "zyk/kprintf.h"

namespace mv::LangIcons {

namespace {

constexpr s32 SIDE = 32;

struct Icon {
    u32 code;  // 0: the entry is free
    BitmapImage image;
    Colour pixels[SIDE * SIDE];
} icons[32];

Colour white[SIDE * SIDE];
const surface_t defaultIcon = {SIDE, SIDE, SIDE * sizeof(Colour), white};

u32 packed(const char* text) {
    u32 code = 0;
    for (u32 i = 0; i < 3 && text[i]; ++i) code |= u32(u8(text[i])) << (24 - 8 * i);
    return code;
}

Icon* iconWith(u32 code) {
    Icon* const icon = std::ranges::find(icons, code, &Icon::code);
    return icon != std::end(icons) ? icon : nullptr;
}

void loadIcon(u32 code, const char* file) {
    Icon* const icon = iconWith(0);
    if (!icon) return void(puts("Already loaded maximum number of language icons!"));
    char path[48];
    ksnprintf(path, sizeof path, "cf:lang_icons/%s", file);
    icon->code = code;
    if (!icon->image.read(path)) kprintf("Could not load language icon [%s]\n", file);
}

class ListReader final : public Semantics {
    bool inIcon() { return depth && std::strcmp(currentContext()->type, "Icon") == 0; }

    void x_startDef() override {
        if (inIcon()) _file[0] = 0;
    }
    void x_assignText(const char* name, const char*, const char* value) override {
        if (std::strcmp(name, "file") == 0) strrcpy(_file, value, sizeof _file);
    }
    void x_endDef() override {
        if (inIcon()) loadIcon(packed(currentContext()->name), _file);
    }

    char _file[32] = {};
};

}  // namespace

void load() {
    for (Icon& icon : icons) {
        icon.code = 0;
        icon.image = BitmapImage(icon.pixels, std::size(icon.pixels));
    }
    std::ranges::fill(white, Colour::WHITE);

    static ListReader reader;
    QoslStreamInput input;
    EFileBuf list;
    if (list.open("cf:lang_icons/lang_icons.qosl", 'r') || input.attachInput(&list))
        puts("Could not open \"lang_icons.qosl\"");
    else
        QoslParser(&input, &reader).parse();
}

const surface_t* find(const char* code) {
    const Icon* const icon = *code ? iconWith(packed(code)) : nullptr;
    return icon ? &icon->image.surface : &defaultIcon;
}

}  // namespace mv::LangIcons
