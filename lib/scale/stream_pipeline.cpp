#include "lib/scale/stream_pipeline.h"

#include "lib/util/number.h"
#include "libvisin/input_objects.h"
#include "sw/sources/vidcfg.h"

namespace mv {

using namespace MVScalerTopType;

// ---- The request

static void choose_aspect(SimpleScaleSettings& s, u32 input) {
    const visin::VideoInput& video = video_input_of(input);
    const u32 mode = video.settings().aspectMode;
    if (mode != visin::ASPECT_FROM_STANDARD && mode != visin::ASPECT_FROM_DECODER) return;
    const visin::rasstd_t standard = vidcfg_get_raster_standard(input);
    s.AspectMode = ASPECT_FIT_CUSTOM;
    s.AspectNum = vidStdGetAspectNum(standard);
    s.AspectDen = vidStdGetAspectDen(standard);
    if (mode == visin::ASPECT_FROM_STANDARD) return;

    // A picture that is said to have bars of its own fills the window.
    constexpr s32 UNSET = -1;
    Rect active = {UNSET, UNSET, UNSET, UNSET};
    video.getAspectRatio(s.AspectNum, s.AspectDen);
    video.getAfdCropRect(video.getFormat().interlaced, active, s32(s.InWidth), s32(s.InHeight));
    if (active.x == UNSET && active.y == UNSET && active.w == UNSET && active.h == UNSET) return;
    s.AspectMode = active.y == 0 ? ASPECT_FILL_CUSTOM_SIDES : ASPECT_FILL_CUSTOM;
}

static SimpleScaleSettings request_for(const VideoStream& stream, const InputPage& page) {
    const VideoStream::pctcrop_t crop = stream.shownCrop();
    const double top = crop.y * 100, left = crop.x * 100;
    SimpleScaleSettings s = {.CropTop = top,
                             .CropLeft = left,
                             .CropHeight = min(crop.h * 100, 100 - top),  // rounding may pass the edge
                             .CropWidth = min(crop.w * 100, 100 - left),
                             .InWidth = page.width,
                             .InHeight = page.height,
                             .OutWidth = stream.width,
                             .OutHeight = stream.height,
                             .AspectMode = ASPECT_STRETCH};
    choose_aspect(s, stream.input);
    return s;
}

// ---- The registers

void StreamPipeline::program(const VideoStream& stream, const InputPage& from, u32 to_page) const {
    const SimpleScaleSettings request = request_for(stream, from);
    const bool blur = input_blur_get(stream.input);
    out.calcWportAddr(p, to_page);
    out.calcRportAddr(p, from.number);
    if (!out.updateLastSimpSettings(p, &request, blur)) return writeAddresses();
    calc_black_border(out, p);
    out.calcScaleSettings(p, &request);
    writeAll(blur);
}

void StreamPipeline::writeAddresses() const {
    out.setSDRAMWportAddr(p);
    out.setSDRAMRportAddr(p);
    if (mux) mux->setSDRAMRportAddr(p, out.getSDRAMRportAddr(p));
}

void StreamPipeline::writeAll(bool blur) const {
    out.setCropSettings(p);
    out.setScalerSettings(p);
    out.setScalerCoefficients(p, blur);
    out.setBorderSettings(p);
    out.setWritePortSettings(p);
    out.setInStarts(p);
    out.setSDRAMRportLength(p);
    out.setSDRAMRportAddr(p);
    out.setxformSizes(p);
    out.setWportEnableIfUnmasked(true);
    out.setRportEnableIfUnmasked(true);
    if (!mux) return;
    mux->setScalerSettings(p, &out);
    mux->setInStarts(p, out.getInHStart(p), out.getInVStart(p));
    mux->setSDRAMRportLength(p, out.getSDRAMRportLength(p));
    mux->setSDRAMRportAddr(p, out.getSDRAMRportAddr(p));
    mux->setxformSizes(p, out.getxformHLength(p), out.getxformVLength(p));
    mux->setRportEnableIfUnmasked(true);
}

}  // namespace mv
