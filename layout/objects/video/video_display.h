// The window of a layout that shows an input. It draws a hole with a frame and marks (video_overlays.cpp),
// and has the picture put beneath it (video_display.cpp): a stream, the stream's area, and one of the
// outputs' windows. Where the picture is refused the hole is black. Call with the display's lock held.
#pragma once
#include "layout/objects/object_types.h"
#include "layout/objects/styled.h"
#include "layout/objects/text_obj.h"
#include "layout/objects/video/graticules.h"
#include "sw/sources/source_manager.h"

namespace mv {

enum : int {
    VIDEO_OK,
    VIDEO_WINDOW_LIMIT = 2,
    VIDEO_TOO_BIG,
    VIDEO_INVALID,
    VIDEO_MAX_LINE_PIXELS,
    VIDEO_UNKNOWN,
};
const char* videoStatusText(int code);

class VideoDisplay final : public ContainerNode<MAX_OBJECT_CHILDREN>, public Styled {
  public:
    static constexpr u32 TYPE = OBJECT_VIDEO;
    static constexpr s32 NO_SOURCE = -1;
    static constexpr Rect WHOLE_PICTURE = {0, 0, SourceManager::WHOLE, SourceManager::WHOLE};

    static inline bool showDebugLabels = false;  // on all windows, from the next pass on

    VideoDisplay() : Styled(BOX_KEYS, VIDEO_OVERLAY_KEYS) {}

    void init() override { setHasVideo(true); }
    void reset() override;
    void clearData() override { _live.pendingState = LEVEL_NORMAL; }
    void detach() override;  // gives everything back: it shows no picture until it is reset
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "Video"; }
    bool isOpaque(const Rect& area) const override;
    void onEvent(const LayoutEvent& event) override;
    void update(u32 ms, float seconds) override;
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;
    void dump() const override;
    void onVisibilityChanged(bool) override { placeOrDropSource(); }  // hidden, it holds no stream
    void onMoved() override { place(rect); }
    void onResized() override { place(rect); }
    void onCanvasChanged() override;

    // ---- The picture. If one of these three is refused, the window has no source afterwards.
    int setSource(s32 input, bool dual);  // from 0; VIDEO_OK or why not
    void setCrop(bool enabled, const Rect& crop);
    void setShowCaptions(bool on);
    int moveResize(const Rect& to, bool relative);  // SRCMGR_OK, or why it stays where it was
    void setScale(u32 xDivisor, u32 yDivisor);
    void setDomain(u32 domain);
    void setAudio(u32 audio);  // not 0: it may be the one to be heard, see LayoutMgr::settleSound
    // It came into view when all pictures were in use. It keeps its source, and tries again once, a second
    // after the last change: at once, it would take the picture of a window that is deleted to be made anew.
    bool lacksPicture() const;
    static void noteChange();  // of any layout
    void follow();             // after its ancestors changed, or for another try at once
    void setUpstreamSource(u32 number) { _settings.upstreamSource = number; }  // only to be reported

    s32 getSource() const { return _settings.source; }
    const Rect& getCrop() const { return _settings.crop; }
    u32 getLsid() const { return _placement.lsid[0]; }       // of its stream; NO_LSID: it shows none
    s32 getWindowId() const { return _placement.windowId; }  // of VideoWinMgr
    u32 getUpstreamSource() const { return _settings.upstreamSource; }
    u32 getAudio() const { return _settings.audio; }
    u32 getAudioTurn() const { return _audioTurn; }  // the higher, the later it took its audio or its input
    const char* getRefusal() const;                  // why it got no picture last

    // ---- What is drawn
    // For the coming pass only.
    void setPendingState(u32 level) { _live.pendingState = min<u32>(level, LEVEL_CRITICAL); }
    void setHighlight(bool on) { change(_settings.highlight, on); }
    void setBlockContent(bool on) { change(_settings.blockContent, on); }
    void setEncrypted(bool on) { change(_live.encrypted, on); }  // no input reports it
    void setGraticules(const Graticules& graticules) { change(_settings.graticules, graticules); }

  private:
    static constexpr u32 STREAMS = 2, NONE = SourceManager::NO_LSID;

    struct Settings {
        s32 source = NO_SOURCE;
        u32 upstreamSource = 0, audio = 0;
        bool cropEnabled = false;
        Rect crop = WHOLE_PICTURE;
        Graticules graticules;
        bool highlight = false, showCaptions = false, blockContent = false;
    };
    struct Placement {
        bool dualStream = false;
        u32 lsid[STREAMS] = {NONE, NONE}, asid[STREAMS] = {NONE, NONE};
        s32 windowId = NONE;
        u32 xDivisor = 1, yDivisor = 1;
        Rect seen = {};      // on the wall, when it was placed last
        u32 triedAfter = 0;  // the change after which it tried again last
    };
    struct Live {
        bool videoLost = false, encrypted = false, debugLabelShown = false;
        u32 sourceAspectCode = 0;
        u32 state = LEVEL_NORMAL, pendingState = LEVEL_NORMAL;
        Colour borderColour{};
        s32 borderWidth = 0;
    };
    struct Info : NodeInfo {
        Settings settings;
        Styles styles;
        void writeJson(JsonWriter& writer) const override;
    };

    template <class T>
    void change(T& value, const T& to) {
        if (value != to) {
            value = to;
            invalidate();
        }
    }

    Rect seenPart(const Rect& where) const;
    int place(const Rect& where);
    int placeOrDropSource();
    bool triesAgain();
    int takeStream(u32 index, const Rect& where, const Rect& visible);
    void releaseStream(u32 index);
    void takeAudioTurn();
    void sizeAreas(s32 width, s32 height);

    void followInput();
    void updateDebugLabel();
    void updateBorder();
    bool showsLoss(u32 mode) const;
    void cutHole() const;
    void drawPicture() const;
    void drawLossImage() const;

    Settings _settings;
    Placement _placement;
    u32 _audioTurn = 0;
    int _refusal = 0;
    Live _live;
    Style _look;  // at the present alarm level
    Colour _normalBorder{};
    TextObj _debugLabel;
    Info _info;
};

}  // namespace mv
