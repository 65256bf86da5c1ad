// The root of a display's scene graph: a colour or a picture, as the layout gives it or else the theme. A
// thread of its own reads the pictures, so nobody waits for a file; the colour shows until one is whole. The
// display's lock guards the node; the static operations lock for themselves.
#pragma once
#include "libvisout/scene/graphics_node.h"
#include "libvisout/src/bitmap_image.h"

namespace mv {

enum background_mode_t : u32 {
    BACKGROUND_COLOUR,
    BACKGROUND_CENTERED,
    BACKGROUND_TILED,
    BACKGROUND_STRETCHED
};

struct BackgroundStyle {
    u32 mode;
    Colour colour;
    u8 image[32];  // the digest of a background file; all zero: none

    bool operator==(const BackgroundStyle&) const = default;
};

class Background final : public ContainerNode<1024> {
  public:
    using Overlay = void (*)(const Rect& target, const Rect& clip);
    enum load_state_t : u32 { LOADING, LOADED, FAILED };
    static constexpr u32 MAX_WIDTH = 3840, MAX_HEIGHT = 2160;  // of the picture behind one output

    void init() override;
    void reset() override;
    void detach() override {}
    const char* getTypeName() const override { return "Background"; }
    bool isOpaque(const Rect&) const override { return true; }
    void onEvent(const LayoutEvent& event) override;
    void update(u32 ms, float seconds) override;
    void draw(const Rect& clip) override;
    void dump() const override;

    static const char* modeName(u32 mode);   // null: there is no such mode
    static u32 parseMode(const char* text);  // any other word is the colour

    // Without `given` the theme's value holds, and the one passed is not looked at.
    void setModeOverride(bool given, u32 mode);
    void setColourOverride(bool given, Colour colour);  // made opaque
    void setImageOverride(bool given, const u8 image[32]);
    void toJson(JsonWriter& writer) const;  // the member "background", if anything is given

    void setOverlay(Overlay overlay);  // draws in the background's place; null: none
    void setBuffer(u32 width, u32 height, Colour* pixels);
    void reload();

    const BackgroundStyle& style() const { return _style; }
    bool hasImageMode() const {
        return _style.mode >= BACKGROUND_CENTERED && _style.mode <= BACKGROUND_STRETCHED;
    }
    u32 loadState() const { return _loadState; }  // LOADED, too, when there was nothing to load
    float progress() const { return _progress; }  // 0 to 1

    // ---- The pictures of all displays: background_loader.cpp
    static void allocBuffers();
    // The first `count` displays are reset and get room for a picture of this size, the others for none. The
    // caller holds all their locks.
    static void assignBuffers(u32 count, u32 width, u32 height);
    // Less urgent than the renderer, which has then drawn all that it recorded of a picture.
    static void startReader(int priority);
    // Gives up the display's running load. While the state is LOADING, the picture belongs to the thread.
    static void startLoad(u32 display, const u8 image[32], BitmapImage* picture, u32* state, float* progress);
    static void cancelLoad(u32 display);

  private:
    void apply(const BackgroundStyle& style, bool retry = false);  // a picture that could not be read
    void forgetPicture();
    void drawPicture(const Rect& target, Colour margin) const;

    bool _modeOverridden = false, _colourOverridden = false, _imageOverridden = false;
    BackgroundStyle _style = {};
    BitmapImage _picture;
    Overlay _overlay = nullptr;
    u32 _loadState = LOADED;
    bool _reloadPending = false;  // the picture is to be drawn from the next pass on that finds it whole
    float _progress = 0;
};

}  // namespace mv
