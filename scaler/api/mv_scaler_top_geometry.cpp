// From a request to the settings of one pipeline: first how large the picture is shown and how much of it is
// cut off, then where that lies in bursts, lines and margins.
#include <cmath>

#include "lib/util/number.h"
#include "lib/util/quotient.h"
#include "scaler/api/mv_scaler_geometry.h"
#include "scaler/api/mv_scaler_messages.h"
#include "scaler/api/mv_scaler_top.h"

namespace mv {

using namespace scaler_geometry;

// Turns a scale request into crop, scaler, border and port settings for one pipeline, and holds
// the helpers shared with the pairs. calcFullScaleSettings checks the request, then builds a View,
// which settles the crop percentages first and the aspect from them. kept turns crop and aspect
// cut into the columns and lines in use, and read_and_crop divides the skipping between read port
// and crop stage. Scaler, border and write port then follow from the resulting sizes. A refused
// request leaves the settings as they were.
constexpr u32 MIN_SIDE = 2;

// The next even number at or above v: 5.1 becomes 6 and 4 stays 4.
static u32 even_up(double v) { return to_integer<u32>(2 * std::ceil(v / 2)); }

// v * num / den, at most what 32 bits hold.
static u32 scaled(u32 v, u32 num, u32 den) {
    // The product is formed in 64 bits, because two 32-bit factors can exceed 32 bits before the
    // division brings them down.
    return u32(min<u64>(quotient<u64>(u64(v) * num, den), 0xFFFFFFFF));
}

// Tests a range, so the custom modes have to stay next to each other in the enumeration, with
// ASPECT_FIT_CUSTOM first and ASPECT_FILL_CUSTOM last.
static bool has_custom_aspect(const SimpleScaleSettings& s) {
    return s.AspectMode >= ASPECT_FIT_CUSTOM && s.AspectMode <= ASPECT_FILL_CUSTOM;
}

// ---- Shared with the pairs

bool scaler_geometry::check_sizes(std::initializer_list<u32> sizes) {
    bool good = true;
    for (u32 size : sizes) good = good && size != 0;
    return scaler_require(good, "Invalid input or window size! Exiting!");
}

// Stops at the first failed check, so one message is given. The custom ratio is tested only in the
// modes that use it, where both its numbers serve as divisors.
bool scaler_geometry::check_request(const SimpleScaleSettings& s, bool may_rotate) {
    return check_sizes({s.InWidth, s.InHeight, s.OutWidth, s.OutHeight}) &&
           scaler_require(!has_custom_aspect(s) || (s.AspectNum != 0 && s.AspectDen != 0),
                          "Invalid custom aspect ratio! Exiting!") &&
           scaler_require(may_rotate || s.Angle == ANGLE_0, "Rotation not supported! Exiting!");
}

// A single pipeline passes its own configuration twice. Missing stages bring a warning, and the
// calculation goes on.
void scaler_geometry::warn_of_missing_stages(const Config& a, const Config& b) {
    if (!a.IncCrop || !b.IncCrop) scaler_warning("Scaler Config has INC_CROP == false!");
    if (!a.IncScaler || !b.IncScaler) scaler_warning("Scaler Config has INC_SCALER == false!");
}

View::View(const SimpleScaleSettings& s) {
    // This has to come first, as the aspect is worked out from the corrected width and height, not
    // from the requested ones.
    MVScalerTop::calcCropPercent(s.CropWidth, s.CropHeight, s.CropLeft, s.CropTop, &width, &height, &left,
                                 &top);
    MVScalerTop::calcAspectWindow(&s, width, height, this);
}

void scaler_geometry::centre(BorderSettings& border, Size picture, Size window, u32 nudge) {
    // The picture must not be larger than the window, or these differences wrap. A picture 1440
    // wide in a window of 1920 gets 240 on each side, so left is 240 and right 1680. With a nudge
    // of 1, left is 239 made even, 238, and right 1678. A spare width of one pixel counts as no
    // margin.
    const u32 beside = (window.width - picture.width) / 2, above = (window.height - picture.height) / 2;
    border.BorderHLeft = beside ? even(beside - nudge) : 0;
    border.BorderHRight = beside ? border.BorderHLeft + picture.width : 0;
    border.BorderHTotal = window.width - 1;
    border.BorderVTop = above ? above - nudge : 0;
    border.BorderVTotal = window.height - 1;
}

// Assigning the whole struct sets flips, rotation and transform lengths back to their defaults and
// carries just the address over. Callers must set those fields after this call.
void scaler_geometry::read_upright(ReadPortSettings& port, u32 first_burst, u32 first_line,
                                   u32 bursts_minus_one) {
    port = {.InHStart = first_burst,
            .InVStart = first_line,
            .SDRAMRportLength = bursts_minus_one,
            .SDRAMRportAddr = port.SDRAMRportAddr};
}

// Clears any horizontal flip left from an earlier request, so a flip has to be set up afterwards.
void scaler_geometry::write_upright(WritePortSettings& port, const Config& config, u32 width) {
    port.HFlipIn = false;
    port.HFlipOffsetWord = port.HFlipOffsetRam = 0;
    port.SDRAMWportLength = MVScalerTop::wportBurstCountMinusOne(&config, width);
}

u32 MVScalerTop::burstCountMinusOne(u32 pixelsPerBurst, u32 pixels) {
    // A started burst counts as a whole one: at 64 pixels per burst, 1920 pixels give 29 and 1921
    // give 30. The pixel count must not be 0, or the result wraps.
    return quotient_up(pixels, pixelsPerBurst) - 1;
}
u32 MVScalerTop::rportBurstCountMinusOne(const Config* cfg, u32 pixels) {
    return burstCountMinusOne(cfg->SDRAMRportPixelsPerBurst, pixels);
}
u32 MVScalerTop::wportBurstCountMinusOne(const Config* cfg, u32 pixels) {
    return burstCountMinusOne(cfg->SDRAMWportPixelsPerBurst, pixels);
}

// ---- Aspect

void MVScalerTop::fitToAspect(u32 width, u32 height, u32 num, u32 den, u32* outWidth, u32* outHeight,
                              bool fill) {
    const u32 height_at_full_width = scaled(width, den, num), width_at_full_height = scaled(height, num, den);
    // Of the two candidates, fitting takes the smaller area and filling the larger. For 4:3 in
    // 1920x1080 they are 1440x1080 and 1920x1440. Equal areas mean equal sizes, so either choice
    // will do.
    const bool full_width = (u64(width_at_full_height) * height < u64(width) * height_at_full_width) == fill;
    *outWidth = full_width ? width : width_at_full_height;
    *outHeight = full_width ? height_at_full_width : height;
}

// How large the source would be if the window cut nothing off.
static Size unclipped(const SimpleScaleSettings& s, Size source, Size window) {
    const u32 mode = s.AspectMode;
    if (mode == ASPECT_SOURCE_SIZE) return source;
    // The remaining modes stretch the picture to the window, so nothing overhangs and nothing is
    // cut.
    if (mode != ASPECT_FIT && mode != ASPECT_FILL && !has_custom_aspect(s)) return window;
    const Size aspect = has_custom_aspect(s) ? Size{s.AspectNum, s.AspectDen} : source;
    Size size;
    MVScalerTop::fitToAspect(window.width, window.height, aspect.width, aspect.height, &size.width,
                             &size.height, mode != ASPECT_FIT && mode != ASPECT_FIT_CUSTOM);
    return size;
}

// Aspects are those of frames: an interlaced side counts twice its lines here.
void MVScalerTop::calcAspectWindow(const SimpleScaleSettings* s, double widthPercent, double heightPercent,
                                   AspectResult* out) {
    const bool sideways = is_sideways(*s);
    const u32 in_fields = s->InterlacedIn ? 2 : 1, out_fields = s->InterlacedOut ? 2 : 1;
    const u32 in_lines = scaled(s->InHeight, in_fields, 1);
    // The width is rounded up to even, then limited to the source, since an odd source width would
    // otherwise grow by one.
    const Size visible{min(even_up(s->InWidth * widthPercent / 100), s->InWidth),
                       min(to_integer<u32>(std::ceil(in_lines * heightPercent / 100)), in_lines)};
    const Size source = turned(visible, sideways), window{s->OutWidth, scaled(s->OutHeight, out_fields, 1)};

    const Size whole = unclipped(*s, source, window);
    const Size shown{min(whole.width, window.width), min(whole.height, window.height)};
    // The overhang is converted back to source pixels. Filling 960x720 from 1920x1080 needs
    // 1280x720, and the 320 columns too many are 320 * 1920 / 1280 = 480 columns of the source.
    const Size cut = turned({scaled(whole.width - shown.width, source.width, whole.width),
                             scaled(whole.height - shown.height, source.height, whole.height)},
                            sideways);
    // Goes back from frame lines to field lines. The shown size is handed out twice, turned as the
    // source lies and turned as the window lies.
    const Size field{shown.width, shown.height / out_fields}, upright = turned(field, sideways);
    *out = {s->InWidth,    s->InHeight,    cut.width,   cut.height / in_fields,
            upright.width, upright.height, field.width, field.height};
}

// ---- Placement

namespace {

// A half-open range: end is the first position no longer used.
struct Span {
    u32 first, end;

    u32 size() const { return end - first; }
};

// What is used of one side of the source. Each edge takes the crop or half the aspect's cut, the deeper one.
Span kept(u32 size, double start_percent, double size_percent, u32 cut) {
    const u32 least = min(MIN_SIDE, size);
    // With size 1920, start 10, width 80 percent and cut 480, the edges are max(192, 240) = 240
    // and min(1728, 1680) = 1680. The limit on first leaves room for MIN_SIDE pixels however deep
    // the crop is.
    const u32 first = min(max(even_up(size * start_percent / 100), even_up(cut / 2.0)), size - least);
    const u32 end = min(even_up(size * (start_percent + size_percent) / 100), even_up(size - cut / 2.0));
    // Rounding up can pass an odd size by one, and a tiny crop can end at its start. The clamp
    // corrects both.
    return {first, clamp(end, first + least, size)};
}

// The read port skips whole bursts and lines, and the crop stage trims the rest. Where there is no read port,
// or an OSD is placed in the source's coordinates, the crop stage gets the whole picture.
void read_and_crop(const Config& config, Size source, Span x, Span y, FullScaleSettings& out) {
    const u32 burst = config.SDRAMRportPixelsPerBurst;
    const bool skips = config.IncSDRAMRport && !config.OSDBeforeScale;
    // With columns 240 to 1680 and 64 pixels per burst, 3 bursts are skipped and reading starts at
    // column 192. The 1488 columns from there take 24 bursts, so 1536 pixels arrive, of which the
    // crop stage keeps 48 to 1488.
    const u32 first_burst = skips ? quotient(x.first, burst) : 0;
    const Span columns{first_burst * burst, skips ? x.end : source.width};
    const Span lines = skips ? y : Span{0, source.height};

    u32 arriving = columns.size();
    out.rport->InHStart = out.rport->InVStart = 0;
    if (config.IncSDRAMRport) {
        read_upright(*out.rport, first_burst, lines.first,
                     MVScalerTop::burstCountMinusOne(burst, columns.size()));
        // Must follow read_upright, which resets this field.
        out.rport->xformVLength = lines.size() - 1;
        arriving = MVScalerTop::lengthInPixels(burst, out.rport->SDRAMRportLength);
    }
    // Crop edges count from the first pixel that arrives, not from the source's first column.
    crop_columns(*out.crop, x.first - columns.first, x.end - columns.first, arriving);
    crop_lines(*out.crop, y.first - lines.first, y.end - lines.first);
}

}  // namespace

void MVScalerTop::calcFullScaleSettings(const SimpleScaleSettings* s, const Config* cfg,
                                        FullScaleSettings* out) {
    if (!check_request(*s, false)) return;
    warn_of_missing_stages(*cfg, *cfg);

    const View view(*s);
    const Span x = kept(s->InWidth, view.left, view.width, view.HCut);
    // In ASPECT_FILL_CUSTOM_SIDES just the sides are cut. The lines that would go stay in and are
    // scaled into the same height.
    const Span y =
        kept(s->InHeight, view.top, view.height, s->AspectMode == ASPECT_FILL_CUSTOM_SIDES ? 0 : view.VCut);
    // Both picture and window are raised to MIN_SIDE, so the picture still fits the window when
    // centre subtracts them.
    const Size picture{even(max(view.ScaledWidth, MIN_SIDE)), max(view.ScaledHeight, MIN_SIDE)};
    const Size window{max(s->OutWidth, MIN_SIDE), max(s->OutHeight, MIN_SIDE)};

    read_and_crop(*cfg, {s->InWidth, s->InHeight}, x, y, *out);
    scale(*out->scaler, {x.size(), y.size()}, picture, s->InterlacedIn, s->InterlacedOut);
    out->scaler->Flag4 = s->Flag4;
    if (cfg->IncBorder) centre(*out->border, picture, window);
    // With a border stage the full window is written, margins included. Without one, just the
    // picture.
    write_upright(*out->wport, *cfg, cfg->IncBorder ? window.width : picture.width);
}

void MVScalerTop::calcScaleSettings(u32 p, const SimpleScaleSettings* s) {
    if (!inBounds(p)) return;
    // `stages` points into the shadow, so the results land there without being copied back.
    FullScaleSettings stages = m_shadow[p].stages();
    calcFullScaleSettings(s, &m_config, &stages);
}

void MVScalerTop::calcScaleSettings(u32 p, const SimpleScaleSettings* s, MVScalerTop* other) {
    other->calcScaleSettings(p, s);
}

}  // namespace mv
