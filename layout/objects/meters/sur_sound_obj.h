// The sound of one programme as a diagram: its speakers on a circle, a shape through their levels, and the
// low-frequency channel as a ring. Other channels are bars beside it. Positions count the speakers clockwise
// from the top, then the low-frequency channel, then the bars.
#pragma once
#include "layout/objects/meters/meter_bar.h"
#include "layout/objects/short_text.h"
#include "layout/objects/styled.h"
#include "libvisout/src/oxu/font.h"

namespace mv {

class SurSoundObj final : public GraphicsNode, public Styled {
  public:
    static constexpr u32 TYPE = OBJECT_SUR_SOUND;
    static constexpr u32 NUM_POSITIONS = 8;
    static constexpr u32 CONFIG_5_1 = 11;

    SurSoundObj() : Styled(0, ZONE_COLOUR_KEYS) {}

    void reset() override {
        clearThemeOverrides();
        clearData();
    }
    void clearData() override;
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "SurSoundObj"; }
    bool isOpaque(const Rect& area) const override;
    void onEvent(const LayoutEvent& event) override;
    void update(u32 ms, float seconds) override;
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;
    void dump() const override;

    void setThemeOverride(bool on) { setStyleEnabled(LEVEL_NORMAL, on); }

    // Without force, a new one takes effect at the fourth call in a row.
    void setProgramConfig(u32 config, bool force);
    // A position beyond the limit is ignored.
    void setChannelValues(u32 position, float level, float peak, float warn, float err);
    void setLabel(u32 position, const char* text);

    u32 getProgramConfig() const { return _config; }
    u32 getChannels() const { return firstBar() + _bars; }  // the positions that the configuration uses
    const MeterValues& getChannelValues(u32 position) const { return _values[position]; }

  private:
    using Label = ShortText<4>;
    struct Info : NodeInfo {
        Styles styles;
        void writeJson(JsonWriter& writer) const override { writeOwnStyles(writer, styles); }
    };

    u32 firstBar() const { return _speakers ? _speakers + 1 : 0; }
    void applyConfig(u32 config);
    void drawSpeakerLabels(const Rect& square, FontRef font) const;
    void drawBars(const Rect& area, FontRef font) const;

    u32 _config = 0, _pendingConfig = 0, _countdown = 0;
    u32 _speakers = 0, _bars = 0;
    MeterValues _values[NUM_POSITIONS];
    Label _labels[NUM_POSITIONS];
    Style _look;
    Info _info;
};

}  // namespace mv
