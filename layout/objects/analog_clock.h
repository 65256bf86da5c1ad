// A dial and three hands in the largest square at the top left of its rectangle. The dial is the picture of
// the nearest size, or drawn from lines while there is none. A time driver calls `setTime` in every pass.
#pragma once
#include "layout/objects/object_types.h"
#include "layout/objects/styled.h"
#include "layout/resources/clock_faces.h"

namespace mv {

constexpr const char* clockFaceName(u32 kind) { return nameOfValue(CLOCK_FACE_NAMES, kind); }
inline u32 parseClockFace(const char* name) { return valueOfName(CLOCK_FACE_NAMES, name); }

void drawFace(const ClockFace& face, u32 kind, const Rect& square);  // one that it has
inline void drawFace1(const ClockFace& face, const Rect& square) { drawFace(face, CLOCK_FACE_1, square); }
inline void drawFace2(const ClockFace& face, const Rect& square) { drawFace(face, CLOCK_FACE_2, square); }

class AnalogClock final : public GraphicsNode, public Styled {
  public:
    static constexpr u32 TYPE = OBJECT_ANALOG_CLOCK;
    enum hand_t : u32 { HOUR, MINUTE, SECOND, NUM_HANDS };

    static void loadFaces() { loadClockFaces(); }

    AnalogClock() : Styled(0, styleKeys(KEY_CLOCK_FACE)) {}

    void reset() override;
    void clearData() override { setTime(0, 0, 0); }
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "AnalogClock"; }
    bool isOpaque(const Rect&) const override { return false; }
    void onEvent(const LayoutEvent& event) override;
    void update(u32 ms, float seconds) override;
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;

    void setTime(s32 hours, s32 minutes, s32 seconds);
    float getAngle(hand_t hand) const { return _angles[hand]; }  // in degrees, clockwise from 12
    void setFixedSize(u32 sizeIndex);                            // into CLOCK_FACE_SIZES
    bool faceAvailable() const { return pickFace(rect.w, rect.h).has(_clockFace); }

    void clearClockTheme() { clearThemeOverrides(); }
    void setThemeOverride(bool on) { setStyleEnabled(LEVEL_NORMAL, on); }
    void setClockFace(u32 kind) { changeStyle().set(KEY_CLOCK_FACE, kind); }

  private:
    struct Info : NodeInfo {
        Styles styles;
        void writeJson(JsonWriter& writer) const override { writeOwnStyles(writer, styles); }
    };

    Rect square() const { return {rect.x, rect.y, min(rect.w, rect.h), min(rect.w, rect.h)}; }
    float handLength(u32 hand) const;
    void turnHand(u32 hand, float angle);

    u32 _clockFace = CLOCK_FACE_1;
    float _angles[NUM_HANDS] = {};
    bool _redrawPending = true;  // once its face is there: they are read while the renderer runs
    Info _info;
};

}  // namespace mv
