// Layout documents on a started card. A test's texts have ' for ", and jq asks what is written out:
//     EXPECT_EQ(load("{'windows': {'1': {'type': 'rect', 'x': 4}}}"), 0);
//     EXPECT_EQ(ask("window(1).x"), "4");
#pragma once
#include <algorithm>

#include "tests/layout/layout_test.h"
#include "tests/support/texts.h"
#include "tests/support/video/printed_rect.h"

namespace mv {

class DocumentTest : public LayoutTest {
  public:
    static inline char errors[1024];

    static int load(const std::string& text, u32 scaleMode = SCALE_NONE, u32 display = 0) {
        return LayoutMgr::setLayout(display, json(text).data(), text.size(), scaleMode, errors,
                                    sizeof errors);
    }
    static int load_windows(const std::string& members) { return load("{'windows': {" + members + "}}"); }
    static int create(u32 id, const std::string& text, u32 display = 0) {
        return LayoutMgr::createWindow(display, id, json(text).data(), text.size(), errors, sizeof errors);
    }
    static int update(u32 id, const std::string& text, u32 display = 0) {
        return LayoutMgr::updateWindow(display, id, json(text).data(), text.size(), errors, sizeof errors);
    }
    static int background(const std::string& text, u32 display = 0) {
        return LayoutMgr::setBackground(display, json(text).data(), text.size(), errors, sizeof errors);
    }

    static std::string layout_text(u32 display = 0) {
        std::string text(1 << 20, 0);
        text.resize(LayoutMgr::layoutToText(display, text.data(), text.size()));
        return text;
    }
    static std::string ask(const std::string& filter) {
        const std::string window =
            "def window(id): first(.. | (.windows?, .children?) | .[id | tostring]? // empty); ";
        std::string answer = host("jq -cj '" + window + json(filter) + "'", layout_text());
        std::ranges::replace(answer, '"', '\'');
        return answer;
    }
    // The ids of all objects, shown or not.
    static std::vector<u32> ids(u32 display = 0) {
        std::vector<u32> all(4096);
        all.resize(LayoutMgr::listObjectIds(display, all.size(), all.data()));
        std::ranges::sort(all);
        return all;
    }
    static Rect rect_of(u32 id) { return LayoutMgr::findObject(0, id)->rect; }

    // "a, b, c" of what `item` makes of the numbers from `first` on.
    static std::string list(u32 first, u32 count, const std::function<std::string(std::string)>& item) {
        std::string text;
        for (u32 n = first; n < first + count; ++n) text += (n > first ? ", " : "") + item(std::to_string(n));
        return text;
    }
    static void set_raster(so_res_t raster) {
        DisplayWallSys::instance().setResolution(raster, 0);
        sleep_ms(1000);  // it has much to print
        pass();
    }
    static constexpr so_res_t RASTER_1080P = 16;
};

}  // namespace mv
