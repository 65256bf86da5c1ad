// A video window's picture, and its reports.
#include "layout/objects/video/video_display.h"

#include <utility>

#include "lib/util/quotient.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/wall/gfx_canvas.h"
#include "libvisout/windows/video_win_mgr.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

// The areas have no lock of their own, and two displays may be changed at the same time.
static ready_mutex areas_mutex;

// Shared by all video windows, since a change to one can free the picture that another waits for.
static u32 last_change;  // in ms

void VideoDisplay::reset() {
    clearThemeOverrides();
    _settings = {};
    _live = {};
    // This forgets the old window, streams and areas without giving them back, so `detach` has to
    // come before a second reset.
    _placement = {.windowId = getVideoWinMgr().allocWindow()};
    if (_placement.windowId >= VideoWinMgr::getNumWindows())
        puts("VideoDisplay: could not create video window!");
    getVideoWinMgr().setTargetDisplay(_placement.windowId, output);
    getVideoWinMgr().setWindowZOrder(_placement.windowId, -1);  // the lowest, until LayoutMgr::settleOrder
    _debugLabel.initNode();
    _debugLabel.setOutput(output);
    _debugLabel.reset();
}

void VideoDisplay::detach() {
    GraphicsNode::detach();
    setAudio(0);
    // The window's number is still needed here, because `place` hides the window by it before the
    // streams go.
    setSource(NO_SOURCE, false);
    const s32 window = std::exchange(_placement.windowId, NONE);
    if (window < VideoWinMgr::getNumWindows()) getVideoWinMgr().freeWindow(window);
}

// ---- Placing the picture

static Rect canvasOf(u32 display) {
    Rect canvas;
    GfxCanvas::canvases()[display].getRect(canvas);
    return canvas;
}

// What its ancestors and the canvas leave of it; all zeros: nothing.
Rect VideoDisplay::seenPart(const Rect& where) const {
    Rect part = where;
    if (parent) rect_intersect(part, parent->getClippedRect());
    rect_intersect(part, canvasOf(output));
    return part;
}

// The outputs' windows begin at multiples of 4 and have an even width.
static Rect covering(const Rect& r, const Rect& canvas) {
    // Masking also rounds down to the left of the canvas. At 10 from its corner and 101 wide, the
    // result starts at 8 and is 104 wide; at -3 it starts at -4.
    const s32 before = (r.x - canvas.x) & 3;
    // Reckoned in 64 bits, as a width near the limit would overflow. The cap is itself even.
    const s64 width = (s64(r.w) + before + 1) & ~1;
    return {r.x - before, r.y, s32(min<s64>(width, INT32_MAX - 1)), r.h};
}

// A stream that stays the same keeps its area, and so its picture.
int VideoDisplay::takeStream(u32 index, const Rect& where, const Rect& visible) {
    u32 &lsid = _placement.lsid[index], &asid = _placement.asid[index];
    int error;
    lsid = SourceManager::reallocateStream(output, lsid, _settings.source, where.w, where.h, _settings.crop,
                                           visible, _settings.showCaptions, &error);
    // The old area stays in its slot for now; `place` answers an error by releasing both slots.
    if (error) return error;
    const int area = AsidMgr::instance().acquire(lsid);
    if (area < 0) return SRCMGR_ASIDS_EXHAUSTED;
    // The new hold is taken before the old one is given up. The other way round, an unchanged
    // stream could lose its area in between.
    AsidMgr::instance().release(std::exchange(asid, area));
    return SRCMGR_OK;
}

void VideoDisplay::releaseStream(u32 index) {
    // `place` calls this for each slot it does not use, so NONE is also passed on from slots that
    // were empty.
    AsidMgr::instance().release(std::exchange(_placement.asid[index], NONE));
    SourceManager::releaseLsid(output, std::exchange(_placement.lsid[index], NONE));
}

void VideoDisplay::sizeAreas(s32 width, s32 height) {
    // An area's size is the window's divided by its scale, so it is set again when either changes.
    // Both callers hold `areas_mutex`.
    for (const u32 asid : _placement.asid) {
        AsidMgr::instance().setDims(asid, quotient<u32>(width, _placement.xDivisor),
                                    quotient<u32>(height, _placement.yDivisor));
    }
}

// The one way to the outputs. If there is nothing to show, or an SRCMGR_ error, the window ends up hidden and
// holds nothing: an area that was given back may show any input next.
int VideoDisplay::place(const Rect& where) {
    const WindowsChange change;
    const mutex_guard guard(&areas_mutex);
    VideoWinMgr& windows = getVideoWinMgr();
    const s32 window = _placement.windowId;
    const Rect canvas = canvasOf(output), seen = seenPart(where);
    // Noted before anything can be refused, since `lacksPicture` and `follow` judge by it when
    // there is no picture too.
    _placement.seen = seen;
    const Rect whole = covering(where, canvas), part = covering(seen, canvas);
    u32 streams = _settings.source == NO_SOURCE || !visible || seen.w == 0 ? 0
                  : _placement.dualStream                                  ? 2
                                                                           : 1;
    int error = SRCMGR_OK;
    // A refusal sets `streams` to 0. That ends the loop and makes the steps below release both
    // slots, so a first stream does not stay when the second is refused.
    for (u32 i = 0; i < streams; ++i)
        if ((error = takeStream(i, whole, {part.x - whole.x, part.y - whole.y, part.w, part.h}))) streams = 0;
    // Hidden before its areas are released, or it could briefly show the input that gets them
    // next.
    if (streams == 0) windows.setWindowVisible(window, false);
    for (u32 i = streams; i < STREAMS; ++i) releaseStream(i);
    // A later success does not clear this, so `getRefusal` goes on telling the last failure.
    if (error) _refusal = error;
    if (streams == 0) return error;

    sizeAreas(part.w, part.h);
    // Both slots are written, so that a change from two streams to one puts NONE in place of the
    // second.
    for (u32 i = 0; i < STREAMS; ++i) windows.setStreamId(window, _placement.asid[i], i);
    windows.posWindow(window, part.x - canvas.x, part.y - canvas.y);
    windows.sizeWindow(window, part.w, part.h);
    windows.setWindowScale(window, _placement.xDivisor, _placement.yDivisor);
    // Shown last, when its streams, place, size and scale are set.
    windows.setWindowVisible(window, true);
    return SRCMGR_OK;
}

int VideoDisplay::placeOrDropSource() {
    const int error = place(rect);
    // With its source dropped the window no longer counts as lacking a picture, and so does not
    // try again. `onMoved`, `onResized` and `follow` call `place` directly and keep the source.
    if (error) _settings.source = NO_SOURCE;
    invalidate();
    return error;
}

bool VideoDisplay::lacksPicture() const {
    // The first slot speaks for both, since `place` empties all of them when one is refused.
    return _settings.source != NO_SOURCE && visible && _placement.seen.w != 0 && _placement.lsid[0] == NONE;
}

void VideoDisplay::noteChange() { last_change = tb_now_ms32(); }

bool VideoDisplay::triesAgain() {
    constexpr u32 REST_MS = 1000;
    // One copy serves both tests, so the change that is noted as tried is the one whose age was
    // checked.
    const u32 change = last_change;
    // The exchange comes last, so a try is not used up before the rest is over. After a change at
    // 5000 the first call from 6000 on gives true, and later ones false until another change. The
    // unsigned difference stays right when the clock wraps.
    return lacksPicture() && tb_now_ms32() - change >= REST_MS &&
           std::exchange(_placement.triedAfter, change) != change;
}

void VideoDisplay::follow() {
    // With a picture and the same part in view there is nothing to do, which spares the outputs a
    // needless placing.
    if (lacksPicture() || seenPart(rect) != _placement.seen) place(rect);
}

void VideoDisplay::onCanvasChanged() {
    noteChange();
    // Placed without comparing, because the outputs' windows count from the canvas's corner, and
    // that can move while the seen part stays the same.
    place(rect);
}

// Running out of areas, streams or scalers is reported alike, as the window limit.
static int videoStatusOf(int error) {
    switch (error) {
        case SRCMGR_OK:
            return VIDEO_OK;
        case SRCMGR_ASIDS_EXHAUSTED:
        case SRCMGR_LSIDS_EXHAUSTED:
        case SRCMGR_SCALERS_EXHAUSTED:
            return VIDEO_WINDOW_LIMIT;
        case SRCMGR_WINDOW_TOO_BIG:
            return VIDEO_TOO_BIG;
        case SRCMGR_INVALID_WINDOW:
            return VIDEO_INVALID;
        case SRCMGR_LINE_PIXELS_EXCEEDED:
            return VIDEO_MAX_LINE_PIXELS;
        default:
            return VIDEO_UNKNOWN;
    }
}

// The same source again is another try for a window that lacks its picture.
int VideoDisplay::setSource(s32 input, bool dual) {
    // A refusal on this path leaves the source set, so the window still lacks its picture and can
    // try later.
    if (input == _settings.source && dual == _placement.dualStream)
        return videoStatusOf(lacksPicture() ? place(rect) : SRCMGR_OK);
    noteChange();
    _settings.source = input;
    _placement.dualStream = dual;
    const int error = placeOrDropSource();
    // A refused source takes no turn, while a change to no source succeeds and does.
    if (!error) takeAudioTurn();
    return videoStatusOf(error);
}

void VideoDisplay::setCrop(bool enabled, const Rect& crop) {
    if (enabled == _settings.cropEnabled && crop == _settings.crop) return;
    _settings.cropEnabled = enabled;
    // `takeStream` passes the rectangle on whatever the flag says; the flag decides whether
    // `writeJson` reports it.
    _settings.crop = crop;
    placeOrDropSource();
}

void VideoDisplay::setShowCaptions(bool on) {
    if (std::exchange(_settings.showCaptions, on) != on) placeOrDropSource();
}

int VideoDisplay::moveResize(const Rect& to, bool relative) {
    // Relative to a parent, `to` is an offset from the parent's position; without a parent it is
    // taken as it stands.
    const Point corner = relative && parent ? moved(parent->getPosition(), to.x, to.y) : Point{to.x, to.y};
    const Rect where = {corner.x, corner.y, to.w, to.h};
    if (where == rect) return SRCMGR_OK;
    // It lives until the return, and so spans both the trial and the way back.
    const WindowsChange change;
    // Asked before the trial, which changes the stream and the seen part that the answer rests on.
    const bool hasNone = lacksPicture();
    int error = place(where);
    if (hasNone) error = SRCMGR_OK;  // and so none to lose
    // The test is given just the output, so the window has to stand in its new place already. It
    // also applies to a window that got its picture only by this move.
    if (_placement.lsid[0] != NONE && getVideoWinMgr().exceedsBandwidth(output))
        error = SRCMGR_LINE_PIXELS_EXCEEDED;
    // `rect` is still the old one, so placing it again undoes the trial. The error returned is the
    // trial's.
    if (error)
        place(rect);
    else
        setRect(where);
    return error;
}

void VideoDisplay::setScale(u32 xDivisor, u32 yDivisor) {
    const mutex_guard guard(&areas_mutex);
    _placement.xDivisor = xDivisor;
    _placement.yDivisor = yDivisor;
    // The part seen at the last placing is enough to size the areas anew, so the streams are left
    // as they are.
    const Rect part = covering(_placement.seen, canvasOf(output));
    sizeAreas(part.w, part.h);
    getVideoWinMgr().setWindowScale(_placement.windowId, xDivisor, yDivisor);
}

void VideoDisplay::setDomain(u32 domain) {
    const mutex_guard guard(&areas_mutex);
    // The domain goes to the areas held now and is not stored, so areas acquired later do not get
    // it from here.
    for (const u32 asid : _placement.asid) AsidMgr::instance().setDomain(asid, domain);
}

void VideoDisplay::takeAudioTurn() {
    static u32 turns;
    // Counted across all windows and from 1 on, so 0 means that a window has had no turn yet.
    _audioTurn = ++turns;
}

void VideoDisplay::setAudio(u32 audio) {
    if (std::exchange(_settings.audio, audio) != audio) takeAudioTurn();
}

// ---- Reports

const char* videoStatusText(int code) {
    static constexpr const char* texts[] = {"ok",      "unknown", "unique window limit reached",
                                            "too big", "invalid", "max line pixels"};
    // The index is the VIDEO_ value; 1 has no name among them. The cast turns a negative code into
    // a huge one, so it ends as "unknown", as does VIDEO_UNKNOWN, which lies just past the table.
    return u32(code) < std::size(texts) ? texts[code] : "unknown";
}

const char* VideoDisplay::getRefusal() const { return videoStatusText(videoStatusOf(_refusal)); }

NodeInfo* VideoDisplay::getProperties() {
    fillInfo(&_info);
    _info.settings = _settings;
    _info.styles = ownStyles();
    return &_info;
}

void VideoDisplay::Info::writeJson(JsonWriter& writer) const {
    const auto writeIfSet = [&](const char* key, bool flag) {
        if (flag) writer.writeBool(key, true);
    };
    // Sources count from 0 here and from 1 in the report. NO_SOURCE wraps around to 0.
    writer.writeUInt("src", u32(settings.source) + 1);
    writer.writeUIntUnlessDefault("source", settings.upstreamSource, 0);
    writer.writeUIntUnlessDefault("audio", settings.audio, 0);
    writeIfSet("highlight", settings.highlight);

    writer.beginObject("props");
    if (const Rect& crop = settings.crop; settings.cropEnabled) {
        writer.beginArray("crop");
        for (const s32 value : {crop.x, crop.y, crop.w, crop.h}) writer.writeArrayInt(value);
        writer.endArray();
    }
    const Graticules& graticules = settings.graticules;
    writeIfSet("grat_curtains", graticules.curtains);
    writeIfSet("grat_lines", graticules.lines);
    writeIfSet("grat_safe_zone_90", graticules.safe90);
    writeIfSet("grat_safe_zone_80", graticules.safe80);
    writeIfSet("grat_crosshair", graticules.crosshair);
    if (graticules.aspect != GRAT_WINDOW)
        writer.writeString("grat_aspect_ratio", nameOfValue(GRAT_ASPECT_NAMES, graticules.aspect));
    // Unlike the flags above, these two are written when false as well.
    writer.writeBool("show_captions", settings.showCaptions);
    writer.writeBool("block_content", settings.blockContent);
    writer.endObject();
    writeOwnStyles(writer, styles);
}

void VideoDisplay::dump() const {
    GraphicsNode::dump();
    kprintf("source:       %d\n", _settings.source);
    kprintf("upstream src: %d\n", _settings.upstreamSource);
    kprintf("lsid:         %d, %d\n", _placement.lsid[0], _placement.lsid[1]);
    kprintf("asid:         %d, %d\n", _placement.asid[0], _placement.asid[1]);
    kprintf("audio:        %d\n", _settings.audio);
    kprintf("vid win id:   %d\n", _placement.windowId);
    kprintf("highlight:    %s\n", _settings.highlight ? "true" : "false");
    kprintf("show captions %s\n", _settings.showCaptions ? "yes" : "no");
    kprintf("state:        %d\n", _live.state);
    const bool themed = ownStyles()[LEVEL_NORMAL].enabled;
    kprintf("theme:   %s\n", themed ? "yes" : "no");
    // Alarm levels are listed just when the normal one is enabled, since without it `composeStyle`
    // ignores them.
    for (u32 level = LEVEL_MINOR; themed && level < NUM_ALARM_LEVELS; ++level)
        if (ownStyles()[level].enabled) kprintf("  %s: yes\n", ALARM_LEVEL_NAMES[level]);
}

}  // namespace mv
