// A short text, white on a black box. No layout creates one: each video window has one as its debug label.
#pragma once
#include "layout/objects/short_text.h"
#include "libvisout/scene/graphics_node.h"

namespace mv {

class TextObj final : public GraphicsNode {
  public:
    static constexpr u32 MAX_LENGTH = 32;  // more is cut off

    void reset() override { setTextAscii("Hello World"); }
    const char* getTypeName() const override { return "Text"; }
    bool isOpaque(const Rect&) const override { return true; }
    void onEvent(const LayoutEvent& event) override;
    void update(u32, float) override {}
    void draw(const Rect& clip) override;

    void setText(u32 length, const u32* codes);
    void setTextAscii(const char* text);

  private:
    ShortText<MAX_LENGTH> _text;
};

}  // namespace mv
