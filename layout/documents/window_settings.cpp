/*
 * Carries a description's settings to an object according to its type, and fits a finished tree of
 * windows to the canvas. applySettings first sets what all objects share, then tries each type and
 * calls the matching overload of apply or a single setter. scaleLayout derives one factor and one
 * offset from the two sizes, applies both to the windows on the root, and leaves their descendants
 * to scaleChildren, which needs the factor alone because their rectangles are relative.
 */
#include "layout/documents/window_settings.h"

#include "layout/layout_mgr.h"
#include "layout/objects/analog_clock.h"
#include "layout/objects/gpo_obj.h"
#include "layout/objects/image_obj.h"
#include "layout/objects/meters/level_bar.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "layout/objects/rect_obj.h"

namespace mv {

// ---- Settings

using Desc = LayoutWindowDesc;

// The source comes after what shapes its stream, so that only the stream that is wanted can be refused.
static void apply(VideoDisplay& video, const Desc& desc) {
    video.setCrop(desc.cropGiven, desc.crop);
    video.setShowCaptions(desc.showCaptions);
    // Sources count from 1 in a description and from 0 here: 1 becomes 0, and 0 becomes NO_SOURCE.
    video.setSource(desc.src >= 1 ? desc.src - 1 : VideoDisplay::NO_SOURCE, false);
    video.setUpstreamSource(desc.upstreamSource);
    video.setHighlight(desc.highlight);
    video.setGraticules(desc);
    video.setBlockContent(desc.blockContent);
    video.setAudio(desc.audio);
    video.setStyles(desc.styles);
}

static void apply(LabelObj& label, const Desc& desc) {
    label.setClass(desc.labelClass);
    label.setDirection(desc.barDir);
    label.setScrollMode(desc.scrollMode);
    label.setHorzAlign(desc.horzAlign);
    label.setVertAlign(desc.vertAlign);
    label.setOrientation(desc.orientation);
    label.setFontSize(desc.fontSize);
    label.setStyles(desc.styles);
    // An empty text leaves both the label's text and its mark as text from the layout untouched.
    if (!*desc.text) return;
    label.setTextFromLayout(true);
    label.setTextUtf8(desc.text);
}

static void apply(LevelBar& bar, const Desc& desc) {
    bar.setFontSize(desc.fontSize);
    bar.setBarDir(desc.barDir);
    bar.setShowScales(desc.showScales);
    bar.setStyles(desc.styles);
}

static void apply(GPOObj& gpo, const Desc& desc) {
    gpo.isVirtual = desc.vgpo != 0;
    // Both numbers count from 1 in the description, and a virtual one wins: vgpo 3 with gpo 5
    // gives the virtual index 2.
    gpo.gpoIndex = (gpo.isVirtual ? desc.vgpo : desc.gpo) - 1;
}

void applySettings(GraphicsNode* object, const Desc& desc) {
    object->setZOrder(desc.zOrder);
    object->setAspectRatio(desc.aspectRatio);
    if (auto* const video = objectAs<VideoDisplay>(object)) apply(*video, desc);
    if (auto* const rect = objectAs<RectObj>(object)) rect->setStyles(desc.styles);
    if (auto* const label = objectAs<LabelObj>(object)) apply(*label, desc);
    if (auto* const clock = objectAs<AnalogClock>(object)) clock->setStyles(desc.styles);
    if (auto* const bar = objectAs<LevelBar>(object)) apply(*bar, desc);
    if (auto* const surround = objectAs<SurSoundObj>(object)) surround->setStyles(desc.styles);
    if (auto* const image = objectAs<ImageObj>(object)) image->setImage(desc.image);
    if (auto* const gpo = objectAs<GPOObj>(object)) apply(*gpo, desc);
}

// ---- Scaling

static s32 scaled(s32 length, float factor, s32 offset = 0) {
    // The offset is added after the conversion to whole pixels, so it moves every window by
    // exactly the same amount.
    return clamp(to_integer<s32>(factor * float(length)) + offset, -MAX_LAYOUT_LENGTH, MAX_LAYOUT_LENGTH);
}

// To a multiple of 4: the nearest one, and of two the lower.
static s32 alignedForVideo(s32 length) {
    // The limit is itself a multiple of 4, so clamping cannot undo the alignment. For example, 5
    // and 6 become 4, while 7 becomes 8.
    constexpr s32 LIMIT = MAX_LAYOUT_LENGTH & ~3;
    return clamp((length + 1) & ~3, -LIMIT, LIMIT);
}

static Rect scaled(const GraphicsNode* object, const Rect& r, float factor, Point offset) {
    Rect to = {scaled(r.x, factor, offset.x), scaled(r.y, factor, offset.y), scaled(r.w, factor),
               scaled(r.h, factor)};
    if (object->getTypeId() == OBJECT_VIDEO) {
        to.x = alignedForVideo(to.x);
        to.w = alignedForVideo(to.w);
    }
    return to;
}

static void scaleChildren(GraphicsNode* parent, float factor) {
    for (GraphicsNode* child : *parent->children) {
        // An object with id 0 keeps its relative rectangle, but its own children are still scaled.
        if (child->id != 0) child->setRelRect(scaled(child, child->getRelRect(), factor, {}));
        scaleChildren(child, factor);
    }
}

void scaleLayout(GraphicsNode* root, u32 scaleMode, Size design, Size canvas) {
    if ((scaleMode != SCALE_CENTRE && scaleMode != SCALE_FIT) || design.w <= 0 || design.h <= 0) return;
    const float sx = float(canvas.w) / float(design.w), sy = float(canvas.h) / float(design.h);
    // Centring keeps the design's size only if the canvas holds it both ways; otherwise it is
    // shrunk as in SCALE_FIT.
    const bool centred = scaleMode == SCALE_CENTRE && canvas.w >= design.w && canvas.h >= design.h;
    const float factor = centred ? 1 : min(sx, sy);
    // Only the direction with room to spare gets an offset when fitting. A 1280x720 design on a
    // 1920x1200 canvas has factors 1.5 and 1.67, so it is scaled by 1.5 to 1920x1080 and moved
    // down by 60. Centred, it stays 1280x720 and moves by 320 and 240.
    const Point offset = {centred || sy < sx ? abs(canvas.w - scaled(design.w, factor)) / 2 : 0,
                          centred || sx < sy ? abs(canvas.h - scaled(design.h, factor)) / 2 : 0};
    for (GraphicsNode* window : *root->children) {
        window->setRect(scaled(window, window->rect, factor, offset));
        scaleChildren(window, factor);
    }
}

}  // namespace mv
