// One of the manifest's pictures, known by its digest and stretched to the object's size. It is black while
// the picture is not there.
#pragma once
#include "layout/objects/object_types.h"

namespace mv {

class ImageObj final : public GraphicsNode {
  public:
    static constexpr u32 TYPE = OBJECT_IMAGE;

    void reset() override { clear32(_imageId); }
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "Image"; }
    bool isOpaque(const Rect&) const override { return false; }
    void onEvent(const LayoutEvent& event) override;
    void update(u32, float) override {}
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;
    void dump() const override;

    void setImage(const u8 digest[32]);
    void refresh() { invalidate(); }

  private:
    struct Info : NodeInfo {
        u8 imageId[32] = {};
        void writeJson(JsonWriter& writer) const override;
    };

    u8 _imageId[32] = {};
    Info _info;
};

}  // namespace mv
