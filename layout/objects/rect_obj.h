// A filled box with a frame: a panel behind other objects, or the border of an alarm.
#pragma once
#include "layout/objects/object_types.h"
#include "layout/objects/styled.h"

namespace mv {

class RectObj final : public ContainerNode<MAX_OBJECT_CHILDREN>, public Styled {
  public:
    static constexpr u32 TYPE = OBJECT_RECT;

    RectObj() : Styled(BOX_KEYS, 0) {}

    void reset() override;
    void clearData() override { _requestedLevel = LEVEL_NORMAL; }
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "Rect"; }
    bool isOpaque(const Rect& area) const override;
    void onEvent(const LayoutEvent&) override {}
    void update(u32 ms, float seconds) override;
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;

    // For the coming pass only.
    void setAlarmLevel(u32 level) { _requestedLevel = min<u32>(level, LEVEL_CRITICAL); }

  private:
    struct Info : NodeInfo {
        Styles styles;
        void writeJson(JsonWriter& writer) const override { writeOwnStyles(writer, styles); }
    };

    u32 _level = LEVEL_NORMAL, _requestedLevel = LEVEL_NORMAL;
    Style _look;  // at that level
    Info _info;
};

}  // namespace mv
