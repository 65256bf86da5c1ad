// The wall's stored settings: {"displays": [{"resolution_id": 8, "refresh_rate": 5994}, ...]}, by output.
#include "json/json_parser.h"
#include "libvisout/wall/display_settings.h"
#include "libvisout/wall/display_wall_sys.h"

namespace mv {

namespace {

class DisplaySettingsParser final : public JsonSemantics {
    void onPair(const json_token_t* name, const json_token_t*, u32 number) override {
        const u32 output = enclosingArrayIndex();
        if (!inArray("displays") || parent() != enclosingArray() || output >= MAX_VID_OUTPUTS) return;

        DisplayWallSys& wall = DisplayWallSys::instance();
        if (std::strcmp(name->text, "resolution_id") == 0 && number != wall.getResolution(output))
            wall.setResolution(number, output);
        if (std::strcmp(name->text, "refresh_rate") == 0) {
            const u32 rate = frame_rate_index(number);
            if (rate < FRAME_RATES && rate != wall.getRefreshRate()) wall.setRefreshRate(rate);
        }
    }
};

}  // namespace

void read_display_settings(EStreamBuf* text) {
    DisplaySettingsParser handler;
    JsonStreamInput input(text);
    JsonParser(&input, &handler).parse();
}

}  // namespace mv
