// What the tests of objects ask of the first display's canvas.
#pragma once
#include "tests/layout/layout_test.h"
#include "tests/support/video/printed_rect.h"

namespace mv {

struct ObjectTest : LayoutTest {
    // The box around the pixels of an area that have a colour, or around those that have another.
    static Rect bounds(const Rect& area, Colour colour, bool equal = true) {
        Rect box = {};
        for (s32 y = area.y; y < area.y + area.h; ++y) {
            for (s32 x = area.x; x < area.x + area.w; ++x)
                if ((drawn(x, y) == colour) == equal)
                    box.w ? rect_union(box, {x, y, 1, 1}) : void(box = {x, y, 1, 1});
        }
        return box;
    }
    static Rect ink(const Rect& area, Colour ground = Colour::BLACK) { return bounds(area, ground, false); }

    static std::string properties(GraphicsNode* object) {
        return compact(written([=](JsonWriter& writer) { object->getProperties()->writeJson(writer); }));
    }
    // The lines after those of every node.
    static std::string dumped(const GraphicsNode* object) {
        constexpr std::string_view LAST = "children: 0\n";
        clear_console();
        object->dump();
        return lines().substr(lines().find(LAST) + LAST.size());
    }
};

}  // namespace mv
