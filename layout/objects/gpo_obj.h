// An object that is not seen: it carries the number of a general-purpose output, for its data driver to
// switch.
#pragma once
#include "json/json_writer.h"
#include "layout/objects/object_types.h"

namespace mv {

class GPOObj final : public GraphicsNode {
  public:
    static constexpr u32 TYPE = OBJECT_GPO;

    bool isVirtual = false;
    u32 gpoIndex = 0;  // from 0

    void reset() override {
        isVirtual = false;
        gpoIndex = 0;
    }
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "GPO"; }
    bool isOpaque(const Rect&) const override { return false; }
    void onEvent(const LayoutEvent&) override {}
    void update(u32, float) override {}
    void draw(const Rect&) override {}
    NodeInfo* getProperties() override {
        fillInfo(&_info);
        _info.isVirtual = isVirtual;
        _info.gpoIndex = gpoIndex;
        return &_info;
    }

  private:
    struct Info : NodeInfo {
        bool isVirtual = false;
        u32 gpoIndex = 0;

        void writeJson(JsonWriter& writer) const override {
            writer.beginObject("props");
            writer.writeUInt(isVirtual ? "vgpo" : "gpo", gpoIndex + 1);
            writer.endObject();
        }
    } _info;
};

}  // namespace mv
