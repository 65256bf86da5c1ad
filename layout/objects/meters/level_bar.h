// The audio meter: a bar for each channel, with its name at the foot, and scales on both sides if wanted.
// Drivers set the levels before each pass; only the stretch of the bars that has changed is drawn again.
#pragma once
#include "layout/objects/meters/meter_bar.h"
#include "layout/objects/object_font.h"
#include "layout/objects/short_text.h"
#include "layout/objects/styled.h"

namespace mv {

class LevelBar final : public GraphicsNode, public Styled {
  public:
    static constexpr u32 TYPE = OBJECT_LEVEL_BAR;
    static constexpr u32 MAX_CHANNELS = 16;
    enum : u32 { STATE_MINOR, STATE_MAJOR, STATE_CRITICAL, STATE_NONE };

    using Name = ShortText<8>;
    struct Channel {
        MeterValues values;
        Name name;
        u32 state = STATE_NONE;
        MeterMarks marks;  // as drawn
    };

    LevelBar() : Styled(0, LEVEL_BAR_KEYS) {}

    void reset() override;
    void clearData() override;
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "LevelBar"; }
    bool isOpaque(const Rect&) const override { return false; }
    void onEvent(const LayoutEvent& event) override;
    void onResized() override { _layoutDirty = true; }
    void update(u32 ms, float seconds) override;
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;
    void dump() const override;

    // ---- From the layout
    void setBarDir(u32 direction) { change<u32>(_settings.barDir, direction <= BAR_WEST ? direction : 0); }
    void setShowScales(bool on) { change(_settings.showScales, on); }
    void setFontSize(u32 index) { change(_settings.fontSize, index); }
    void clearTheme() { clearThemeOverrides(); }
    void setThemeOverride(bool on) { setStyleEnabled(LEVEL_NORMAL, on); }
    void setFontFace(const u8 face[32]) { changeStyle().setDigest(KEY_FONT_FACE, face); }
    void setMode(u32 mode) { changeStyle().set(KEY_LVLBAR_MODE, mode); }
    void setNumSegs(u32 count) { changeStyle().set(KEY_NUM_SEGS, count); }

    // ---- From drivers. A channel beyond the limit is ignored.
    void setChannels(u32 count) { change(_count, min(count, MAX_CHANNELS)); }
    void setChannelName(u32 channel, const char* text);
    void setChannelNameUtf32(u32 channel, const u32* codes, u32 count);
    void setThresholds(u32 channel, float warn, float err);
    void setLevel(u32 channel, float level, float peak);
    void setChannelState(u32 channel, u32 state);  // an alarm outlines its bar

    u32 getChannels() const { return _count; }
    const Channel& getChannel(u32 channel) const { return _channels[channel]; }

  private:
    struct Settings {
        u32 barDir = BAR_NORTH;
        bool showScales = false;
        u32 fontSize = 1;
    };
    struct Info : NodeInfo {
        Settings settings;
        Styles styles;
        void writeJson(JsonWriter& writer) const override;
    };
    struct Scale;

    template <class T>
    void change(T& value, T to) {
        if (value != to) {
            value = to;
            _layoutDirty = true;
        }
    }
    bool isSegmented() const { return _look.lvlbarMode == LVLBAR_SEGMENTED; }
    void layOut();
    void followLevels();
    void invalidateBetween(s32 a, s32 b);
    void drawChannel(u32 channel) const;
    void drawNames() const;
    void drawScaleText(const Scale& scale, const char* text, s32 along, s32 anchor) const;
    void drawScale(const Scale& scale) const;
    void drawScales() const;

    Settings _settings;
    u32 _count = 2;
    Channel _channels[MAX_CHANNELS];

    Style _look;
    bool _peakHold = false, _peakMargin = false;
    ObjectFont _font;

    bool _layoutDirty = true;  // what follows has to be worked out anew
    FontRef _fontRef = {};
    bool _scalesShown = false;
    s32 _fontHeight = 0, _scaleWidth = 0;
    MeterBar _area;  // of all bars, from the object's corner

    Info _info;
};

}  // namespace mv
