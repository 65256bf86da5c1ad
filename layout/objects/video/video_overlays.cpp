// What a video window draws: the hole for its picture or what stands in its place, the frame and the marks.
#include <utility>

#include "layout/objects/drawing.h"
#include "layout/objects/video/video_display.h"
#include "layout/resources/image_manifest.h"
#include "lib/input/input_ip.h"
#include "libvisout/src/text/text.h"
#include "mpi/services/input_states.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Each pass

void VideoDisplay::followInput() {
    const input_status_t* const status = umd_input_state(u32(_settings.source));
    if (!status) return;
    change(_live.videoLost, !status->videoPresent);
    change<u32>(_live.sourceAspectCode, status->videoStandard);
}

void VideoDisplay::updateDebugLabel() {
    constexpr Rect PLACE = {10, 10, 176, 36};
    const bool shown = showDebugLabels;
    if (std::exchange(_live.debugLabelShown, shown) != shown) {
        removeChild(&_debugLabel);
        _debugLabel.setRect(PLACE);
        if (shown) addRelChild(&_debugLabel);
    }
    if (!shown) return;
    if (_settings.source == NO_SOURCE) return _debugLabel.setTextAscii("No Source");
    const u32 ip = input_ip_stream_get_active_addr(u32(_settings.source));
    char text[TextObj::MAX_LENGTH];
    ksnprintf(text, sizeof text, "ip:%d.%d.%d.%d", ip >> 24, u8(ip >> 16), u8(ip >> 8), u8(ip));
    _debugLabel.setTextAscii(text);
}

void VideoDisplay::updateBorder() {
    const u32 blink = _live.state == LEVEL_NORMAL ? BLINK_NONE : _look.blinkType;
    const Colour colour = LayoutTheme::blinkBetween(output, blink, _look.bdrColour, _normalBorder);
    change(_live.borderColour, _settings.highlight ? _look.highlightColour : colour);
    change(_live.borderWidth, _settings.highlight ? _look.highlightBdrWidth : _look.bdrWidth);
}

void VideoDisplay::update(u32, float) {
    if (triesAgain() || seenPart(rect) != _placement.seen) place(rect);  // or an ancestor has another size
    followInput();
    updateDebugLabel();
    const u32 level = std::exchange(_live.pendingState, LEVEL_NORMAL);
    if (takeThemeChange(output) || level != _live.state) {
        const Styles& theme = getLayoutTheme(output)->video;
        _live.state = level;
        _look = composeStyle(theme, level);
        _normalBorder = composeStyle(theme[LEVEL_NORMAL]).bdrColour;
        invalidate();
    }
    updateBorder();
}

void VideoDisplay::onEvent(const LayoutEvent& event) {
    const bool hasText = _live.encrypted && event.kind == LayoutEvent::FONT && event.slot == 0;
    if (event.kind == LayoutEvent::VIDEO_LOSS_IMAGE || hasText) invalidate();
}

// ---- Drawing

// The hole replaces the pixels beneath it, whatever is drawn over it.
bool VideoDisplay::isOpaque(const Rect& area) const {
    const s32 radius = _look.radius;
    if (radius > 0 && !rect_contains(area, inset(rect, radius, radius))) return false;
    if (_settings.source == NO_SOURCE) return _look.bgColour.isOpaque();
    if (!showsLoss(VIDLOSS_IMAGE)) return true;
    const BitmapImage* const image = ImageManifest::findVideoLossImage(_look.vidlossImage);
    return !image || !image->isRGBA32;
}

bool VideoDisplay::showsLoss(u32 mode) const {
    return _settings.source != NO_SOURCE && _live.videoLost && _look.vidlossMode == mode;
}

static void drawEncryptedNotice(const Rect& rect) {
    static constexpr u32 TEXT[] = {'V', 'i', 'd', 'e', 'o', '\n', 'E', 'n',
                                   'c', 'r', 'y', 'p', 't', 'e',  'd'};
    Text::drawWrapped({0, Text::fontSizeIndex(rect.h / 7)}, {ALIGN_CENTRE, ALIGN_CENTRE, 0, LEFT_TO_RIGHT},
                      rect, Colour::WHITE, std::size(TEXT), TEXT);
}

void VideoDisplay::cutHole() const {
    const s32 radius = _look.radius;
    Graphics::setAlphaBlendMode(BLEND_REPLACE);
    fillBox(rect, radius, Colour::TRANSPARENT);
    // A frame's round corners reach a little farther than a box's.
    if (radius > 0) Graphics::drawRoundRect(rect, radius, _live.borderWidth, Colour::TRANSPARENT);
    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
}

void VideoDisplay::drawPicture() const {
    cutHole();
    if (showsLoss(VIDLOSS_COLOUR)) return fillBox(rect, _look.radius, _look.vidlossColour);
    if (_settings.blockContent) return fillBox(rect, _look.radius, _look.blockColour);
    if (!_live.encrypted) return;
    fillBox(rect, _look.radius, Colour::RED);
    drawEncryptedNotice(rect);
}

void VideoDisplay::drawLossImage() const {
    const BitmapImage* const image = ImageManifest::findVideoLossImage(_look.vidlossImage);
    image ? drawImage(*image, rect) : Graphics::fillRect(rect, Colour::BLACK);
}

void VideoDisplay::draw(const Rect&) {
    const DrawScope scope(rect);
    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
    const bool hasSource = _settings.source != NO_SOURCE, lossImage = showsLoss(VIDLOSS_IMAGE);
    if (!hasSource)
        fillBox(rect, _look.radius, _look.bgColour);
    else if (lossImage)
        drawLossImage();
    else
        drawPicture();
    frameBox(rect, lossImage ? 0 : _look.radius, _look.bevel(), _live.borderWidth, _live.borderColour);
    if (hasSource && !lossImage && !showsLoss(VIDLOSS_COLOUR))
        drawGraticules(_settings.graticules, rect, _live.sourceAspectCode, _look);
}

}  // namespace mv
