// Objects on the displays of a started card. Its renderer rests, and the test makes the passes:
//     run([] {
//         add<RectObj>(1, {10, 10, 96, 96})->setAlarmLevel(LEVEL_MAJOR);
//         pass();
//         EXPECT_EQ(drawn(10, 10), Colour::ORANGE);
//     });
#pragma once
#include "layout/layout_theme.h"
#include "layout/renderer.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/wall/gfx_canvas.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tests/support/video/scene.h"
#include "zyk/clock.h"

namespace mv {

inline void PrintTo(const Colour& c, std::ostream* out) { *out << std::hex << c.word << std::dec; }

class LayoutTest : public StartedCard {
  public:
    template <class T>
    static T* add(u32 id, const Rect& rect, GraphicsNode* parent = LayoutMgr::getDisplayRoot(0)) {
        T* const object = LayoutMgr::createObject<T>(id, parent->output);
        object->setRect(rect);
        parent->addRelChild(object);
        return object;
    }
    static int set_theme(const std::string& json, u32 display = 0) {
        return LayoutTheme::setFromJson(display, json.size(), json.data(), 0, nullptr);
    }

    static void pass() { framePass(); }
    static Colour drawn(s32 x, s32 y, u32 display = 0) { return GfxCanvas::canvases()[display].line(y)[x]; }
    // After a pass, and the frames that video takes.
    static board::Picture shown(u32 display = 0) {
        pass();
        sleep_ms(150);
        return board::output_picture(display);
    }

    static std::string written(const std::function<void(JsonWriter&)>& members) {
        std::string text(1 << 16, 0);
        JsonBufferWriter writer(text.size(), text.data());
        writer.beginDocument();
        members(writer);
        writer.endDocument();
        return text.c_str();
    }
    static std::string compact(const std::string& json) {  // by jq, which keeps the order
        return host("jq -cj .", json);
    }

  protected:
    void run(Body body) {
        const board::End end = start([&] {
            setRenderPaused(true);
            sleep_ms(50);
            body();
        });
        EXPECT_EQ(end, board::End::FINISHED);
    }
};

}  // namespace mv
