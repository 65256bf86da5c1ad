// A short text on a box: a name, a tally, a digital clock, a fault. Its class picks its styles from the
// theme, and each alarm that is raised lays its own over the normal one. It can go on to a pending text by
// itself.
#pragma once
#include "layout/objects/object_font.h"
#include "layout/objects/object_types.h"
#include "layout/objects/short_text.h"
#include "layout/objects/styled.h"
#include "libvisout/src/text/text.h"

namespace mv {

constexpr u32 ALIGN_PROTOCOL = ALIGN_END + 1;  // as a driver says, and centred until then
constexpr const char* HORZ_ALIGN_NAMES[] = {"left", "center", "right", "protocol"};
constexpr const char* VERT_ALIGN_NAMES[] = {"top", "middle", "bottom"};
constexpr const char* ORIENTATION_NAMES[] = {"horz", "vert"};

enum : u32 {
    SCROLL_STATIC,
    SCROLL_FLIP,    // each second the pending text takes the text's place, even an empty one
    SCROLL_SCROLL,  // a pending text rises into view, once the text has rested for a second
};
constexpr const char* SCROLL_MODE_NAMES[] = {"static", "flip", "scroll"};

class LabelObj final : public GraphicsNode, public Styled {
  public:
    static constexpr u32 TYPE = OBJECT_LABEL;
    using LabelText = ShortText<32>;

    LabelObj() : Styled(LABEL_KEYS, styleKeys(KEY_BLINK_TYPE)) {}

    void reset() override;
    void clearData() override;
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "Label"; }
    bool isOpaque(const Rect& area) const override;
    void onEvent(const LayoutEvent& event) override;
    void update(u32 ms, float seconds) override;
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;
    void dump() const override;

    // ---- From the layout. A class or a scroll mode that does not exist is the first.
    void setClass(u32 labelClass);
    void setFontSize(u32 index) { change(_settings.fontSize, index); }
    void setHorzAlign(u32 alignment);
    void setVertAlign(u32 alignment) { change(_settings.alignment.vAlign, s32(alignment)); }
    void setOrientation(u32 orientation) { change(_settings.alignment.stacked, s32(orientation)); }
    void setDirection(u32 direction) { change(_settings.alignment.direction, s32(direction)); }
    void setScrollMode(u32 mode) { change<u32>(_settings.scrollMode, mode <= SCROLL_SCROLL ? mode : 0); }
    void setTextFromLayout(bool value) { _settings.textFromLayout = value; }  // then it is written out
    void setTextOverride(bool value) { _settings.textOverride = value; }      // drivers of names keep off

    void setStyleText(u32 level, Colour colour) { changeStyle(level).set(KEY_TEXT_COLOUR, colour); }
    void setStyleFontFace(u32 level, const u8 face[32]) { changeStyle(level).setDigest(KEY_FONT_FACE, face); }
    void setBlinkType(u32 type) { changeStyle().set(KEY_BLINK_TYPE, type); }

    void setTextUtf8(const char* text);  // a controller's, too; it shows until a driver writes another

    // ---- Texts from drivers
    void setTextUtf32(const u32* codes, u32 count);
    void setTextN(const char* bytes, u32 count);
    void setText(const char* text) { setTextN(text, LabelText::MAX_LENGTH); }
    void setNextText(const u32* codes, u32 count) { _live.nextText.set(codes, count); }
    void setNextTextC(const char* text) { _live.nextText.setBytes(text); }
    void promoteNextText();
    void startTexts(const char* first);  // it shows at once, and as long as those that will be pending
    void dropText();                     // and the pending one: the label's own shows again

    // ---- From drivers. These last until they are set again.
    void setProtocolAlign(u32 alignment) { change(_settings.alignment.hAlign, s32(alignment)); }
    void setAlarm(u32 alarm, bool active);                         // 0 minor, 1 major, 2 critical
    void setColourOverride(bool on, Colour colour);                // of text and border
    void setBgNow(Colour colour) { change(_live.bgNow, colour); }  // until the next pass

    u32 getClass() const { return _settings.labelClass; }
    u32 getHorzAlign() const { return _settings.horzAlign; }
    u32 getScrollMode() const { return _settings.scrollMode; }
    bool getTextOverride() const { return _settings.textOverride; }
    const LabelText& getText() const { return _live.hasText ? _live.text : _settings.text; }  // on show
    const LabelText& getNextText() const { return _live.nextText; }
    bool noAlarm() const { return _live.alarms == 0; }

  private:
    struct Settings {
        u32 labelClass = CLASS_UMD;
        u32 fontSize = 1;
        u32 horzAlign = ALIGN_CENTRE;
        TextStyle alignment = {ALIGN_CENTRE, ALIGN_CENTRE};
        u32 scrollMode = SCROLL_STATIC;
        bool textFromLayout = false, textOverride = false;
        LabelText text;
    };
    struct Live {
        bool hasText = false, isWritten = false;  // by a driver, and since the last pass
        LabelText text, nextText;
        bool scrolling = false;
        u32 elapsedMs = 0;  // of the rest, or of the scroll
        u32 alarms = 0;     // a bit for each alarm_level_t
        bool colourOverride = false;
        Colour overrideColour = Colour::RED;
        Colour bgNow = Colour::TRANSPARENT;  // with the blink
    };
    struct Info : NodeInfo {
        Settings settings;
        Styles styles;
        void writeJson(JsonWriter& writer) const override;
    };

    template <class T>
    void change(T& value, T to) {
        if (value != to) {
            value = to;
            invalidate();
        }
    }
    u32 ownAlign() const;
    LabelText& driversText();
    Style composeLook() const;
    void advanceText(u32 ms);
    void drawText(Colour colour, s32 frameWidth);

    Settings _settings;
    Live _live;
    Style _look;  // with the alarms
    ObjectFont _font;
    Info _info;
};

}  // namespace mv
