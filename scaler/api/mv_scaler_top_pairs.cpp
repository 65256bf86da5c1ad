// Geometry for two pipelines that share one picture. A request that would leave one of them without pixels,
// or that needs a unit which a configuration gives as 0, is refused before any shadow changes.
#include <cmath>

#include "lib/util/number.h"
#include "lib/util/quotient.h"
#include "scaler/api/mv_scaler_geometry.h"
#include "scaler/api/mv_scaler_messages.h"
#include "scaler/api/mv_scaler_top.h"

namespace mv {

using namespace scaler_geometry;
using MVScalerTopConsts::MAX_PIPELINES;

namespace {

// Divides the work on one picture between two pipelines. Down and up has one pipeline shrink the
// picture into memory and the other read it back, turned if asked, and enlarge it. The split forms
// let the two handle a left and a right half, which either read from memory or write to it side by
// side, with an overlap at the seam to give the filters pixels from beyond it. The public methods
// check the indexes, then pass on references to configuration and shadow, so results land in the
// shadows directly. Sizes are worked out and checked before the first shadow is written.
struct Pipeline {
    const Config& config;
    Shadow& shadow;
};

u32 multiple_up(u32 v, u32 unit) { return quotient_up(v, unit) * unit; }
u32 part(u32 size, double percent) { return to_integer<u32>(size * percent / 100); }
u32 pixel_bits(const Config& c) { return c.SampleWidth * c.SamplesPerPixel; }
u32 burst_bits(const Config& c) { return c.SDRAMWidth * c.SDRAMBL; }

// The part of the source that is shown.
struct Source {
    u32 left, top;
    Size size;

    // Takes the deeper of crop and aspect cut, as kept does for one pipeline, but leaves rounding
    // to even to the callers. With width 1920, crop 10 to 90 percent and cut 480, left is max(192,
    // 240) = 240 and the width min(1536, 1440) = 1440.
    explicit Source(const View& v)
        : left(max(part(v.InWidth, v.left), v.HCut / 2)),
          top(max(part(v.InHeight, v.top), v.VCut / 2)),
          size{min(part(v.InWidth, v.width), v.InWidth - v.HCut),
               min(part(v.InHeight, v.height), v.InHeight - v.VCut)} {}
};

// ---- Down and up

void warn_of_down_and_up(u32 angle, const Config& down, const Config& up) {
    // Each entry gives a condition that should hold and the warning for when it does not. The
    // conditions on flips and turns pass for angles that do not need the feature.
    const struct {
        bool good;
        const char* text;
    } checks[] = {
        {down.IncCrop, "Down Scaler Config has INC_CROP == false!"},
        {down.IncScaler, "Down Scaler Config has INC_SCALER == false!"},
        {down.IncSDRAMWport, "Down Scaler Config has INC_SDRAM_WPORT == false!"},
        {up.IncSDRAMRport, "Up Scaler Config has INC_SDRAM_RPORT == false!"},
        {up.IncCrop, "Up Scaler Config has INC_CROP == false!"},
        {up.IncVCropBot, "Up Scaler Config has INC_VCROP_BOT == false!"},
        {up.IncScaler, "Up Scaler Config has INC_SCALER == false!"},
        {up.IncBorder, "Up Scaler Config has INC_BORDER == false!"},
        {up.IncOutputFIFO, "Up Scaler Config has INC_OUTPUT_FIFO == false!"},
        {pixel_bits(down) == pixel_bits(up), "Down and Up Scalers have different pixel widths!"},
        {down.SDRAMWportPixelsPerBurst == up.SDRAMRportPixelsPerBurst,
         "Down Scaler will pack pixels into memory differently than Up Scaler unpacks them!"},
        {angle != ANGLE_270 || down.SDRAMWportHFlipSupported,
         "Down Scaler Config has HFLIP_SUPPORTED == false, and Angle is set to 270!"},
        {angle == ANGLE_0 || up.SDRAMRportTransformSupported,
         "Up Scaler Config has TRANSFORM_SUPPORTED == false, and Angle is not 0!"},
        {angle != ANGLE_270 || down.SDRAMWportWidth >= up.SDRAMRportWidth || pixel_bits(down) == 16,
         "This API may calculate the write port flip offsets incorrectly!"},
    };
    // Goes through the whole table, so one request can bring several warnings. None of them stops
    // the calculation.
    for (const auto& check : checks) {
        if (!check.good) scaler_warning(check.text);
    }
}

// The size of the picture in memory, between the two.
Size intermediate(const SimpleScaleSettings& s, const View& view, Size source, const Config& up) {
    const bool sideways = is_sideways(s);
    // Takes the smaller of source and target, so the first pipeline does not enlarge and memory
    // holds no more than needed: both 1920 to 1280 and 1280 to 1920 store 1280 columns. The limits
    // depend on whether the picture will be turned sideways.
    u32 width = min(min(source.width, view.ScaledWidth), sideways ? s.MaxIntWidthRot : s.MaxIntWidth);
    const u32 height =
        min(min(source.height, view.ScaledHeight), sideways ? s.MaxIntHeightRot : s.MaxIntHeight);
    if (s.Angle == ANGLE_90) {
        // At 90 degrees the stored width is cut down to whole blocks. With 512-bit bursts, a
        // RotateBurstCount of 2 and 16-bit pixels a block is 64 pixels, so 1000 becomes 960. A
        // width below one block becomes 0, which down_and_up refuses.
        const u32 block = quotient(burst_bits(up) * up.RotateBurstCount, pixel_bits(up));
        width = quotient(width, block) * block;
    }
    // Sideways, the stored lines become columns on reading, so their number has to be even as
    // well.
    return {even(width), sideways ? even(height) : height};
}

// The read port delivers lines in multiples of so many pixels.
u32 read_unit(const Config& up, bool sideways) {
    // Without transform support the unit is one word of the read port, such as 128 / 16 = 8
    // pixels. The result can be 0 for a configuration with missing values, so down_and_up checks
    // it before rounding with it.
    if (!up.SDRAMRportTransformSupported) return quotient(up.SDRAMRportWidth, pixel_bits(up));
    if (sideways) return up.RotateBRAMWidth;
    return quotient(burst_bits(up) * up.RotateBurstCount * up.RotateBRAMWidth, pixel_bits(up));
}

u32 pixels_per_word(const Config& c) {
    // The share of a burst's pixels that one port word carries: 32 pixels in a 512-bit burst
    // through a 128-bit port make 8.
    return quotient(c.SDRAMWportPixelsPerBurst * c.SDRAMWportWidth, burst_bits(c));
}
u32 words_per_burst(const Config& c) { return quotient(burst_bits(c), c.SDRAMWportWidth); }

// Call after write_upright, which clears these fields, and with both units checked to be non-zero.
void flip_on_writing(Pipeline down, u32 width) {
    const u32 pixels = pixels_per_word(down.config), burst = words_per_burst(down.config);
    const u32 words = quotient_up(width, pixels);
    down.shadow.HFlipIn = true;
    // The unused pixels in the last word. With 8 pixels per word, a width of 100 takes 13 words,
    // which leaves 104 - 100 = 4.
    down.shadow.HFlipOffsetWord = words * pixels - width;
    // The place of the last used word within its burst. With 4 words per burst, 13 words end on
    // place 0 of a new burst and 12 words on place 3.
    down.shadow.HFlipOffsetRam = burst - (multiple_up(words, burst) - words) - 1;
}

// 90 degrees are a turn and a flip on reading, 180 two flips on reading, 270 a flip on writing and a turn.
void read_turned(Pipeline up, const SimpleScaleSettings& s, Size stored) {
    const bool sideways = is_sideways(s);
    const Size read = turned(stored, sideways);
    // A line is read in whole units, so more pixels may arrive than the picture has. The crop
    // stage removes the excess.
    const u32 total = multiple_up(read.width, read_unit(up.config, sideways));
    Shadow& shadow = up.shadow;
    // Comes before the flips and the rotation, because it resets them.
    read_upright(shadow, 0, 0, MVScalerTop::rportBurstCountMinusOne(&up.config, total));
    shadow.HFlipOut = s.Angle == ANGLE_90 || s.Angle == ANGLE_180;
    shadow.VFlip = s.Angle == ANGLE_180;
    shadow.Rotate = sideways;
    crop_lines(shadow, 0, read.height);
    if (up.config.SDRAMRportTransformSupported) {
        // The excess pixels sit at the right unless the line is turned or flipped. If 1000 pixels
        // are read as 1024, the crop then runs from 24 to 1024 instead of 0 to 1000.
        const u32 padding = sideways || s.Angle == ANGLE_180 ? total - read.width : 0;  // flipped to the left
        crop_columns(shadow, padding, padding + read.width, total);
        // The transform lengths describe the picture as it lies in memory, before turning, and are
        // held minus one.
        shadow.xformHLength = stored.width - 1;
        shadow.xformVLength = stored.height - 1;
    } else {
        // Without the transform the picture starts at column 0, and the excess is cut off at the
        // right.
        shadow.CropHLeft = 0;
        shadow.CropHRight = read.width;
        shadow.CropHTotal = total - 1;
    }
}

void down_and_up(const SimpleScaleSettings& s, Pipeline down, Pipeline up) {
    if (!check_request(s, true)) return;
    warn_of_down_and_up(s.Angle, down.config, up.config);

    const bool sideways = is_sideways(s);
    const View view(s);
    const Source source(view);
    const Size in{even(source.size.width), source.size.height};
    const Size stored = intermediate(s, view, in, up.config), shown{even(view.ShownWidth), view.ShownHeight};
    // The last point at which the request can be refused with both shadows unchanged. It also
    // catches widths that rounding has brought down to 0.
    if (!check_sizes({stored.width, stored.height, shown.width, shown.height, read_unit(up.config, sideways),
                      down.config.SDRAMWportPixelsPerBurst, up.config.SDRAMRportPixelsPerBurst}) ||
        (s.Angle == ANGLE_270 &&
         !check_sizes({pixels_per_word(down.config), words_per_burst(down.config)}))) {
        return;
    }

    // If the first pipeline keeps the number of lines, they stay fields or frames as they came in.
    // If it changes the number, it also converts to the output's form, and the second has nothing
    // left to convert.
    const bool stored_interlaced = in.height == stored.height ? s.InterlacedIn : s.InterlacedOut;
    crop_columns(down.shadow, even(source.left), even(source.left) + in.width, s.InWidth);
    // Sideways, lines turn into columns, so the first one must be even like the left edge.
    down.shadow.CropVTop = sideways ? even(source.top) : source.top;
    scale(down.shadow, in, stored, s.InterlacedIn, stored_interlaced);
    // Picture and window are the same here, so the margins become 0 and just the totals are set.
    centre(down.shadow, stored, stored);
    write_upright(down.shadow, down.config, stored.width);
    // Must follow write_upright, which would switch the flip off again.
    if (s.Angle == ANGLE_270) flip_on_writing(down, stored.width);

    read_turned(up, s, stored);
    // The second pipeline sees the stored picture after the turn, so its input sides are swapped
    // when sideways.
    scale(up.shadow, turned(stored, sideways), shown, stored_interlaced, s.InterlacedOut);
    centre(up.shadow, shown, {s.OutWidth, s.OutHeight}, 1);
}

// ---- Halves

// Pixels beyond the seam.
struct Overlap {
    // Extra pixels for each half, before scaling (in) and after it (out).
    u32 inA = 0, outA = 0, inB = 0, outB = 0;
};

// An overlap that scales to an even number of pixels goes to A alone. Else both get the nearest.
Overlap search_overlap(u64 least, u64 most, u32 in_half, u32 out_half) {
    // Goes up in steps of 2 from the smallest width and stops at the first that scales to a whole
    // number. With halves of 960 and 640, 16 gives 10.67 and 18 gives 12, so A gets 18 and 12.
    for (u64 in = least; in <= most; in += 2) {
        if (in * out_half % in_half != 0) continue;
        const u32 out = u32(in * out_half / in_half);
        if (out % 2 == 0) return {u32(in), out};
        // Doubling an odd result makes it even: at 960 to 800, 18 gives 15, so 36 and 30 are used
        // if the limit allows. Otherwise the search below takes over.
        if (2 * in <= most) return {u32(2 * in), 2 * out};
        break;
    }
    // Larger than any distance met below, where the largest is 2, so the first candidate is
    // accepted.
    constexpr double NONE = 3;
    Overlap nearest;
    double best = NONE;
    for (u64 in = least; in <= most; in += 2) {
        // `over` is the distance to the even number below, and 2 - over the distance to the one
        // above. An exact 13.33 is 1.33 above 12 but 0.67 below 14, so 14 is taken. Equal
        // distances keep the smaller overlap, as the comparison is strict.
        const double exact = double(in) * out_half / in_half, over = std::fmod(exact, 2);
        const u32 below = even(to_integer<u32>(exact));
        if (over < best) {
            nearest = {u32(in), below, u32(in), below};
            best = over;
        }
        if (2 - over < best) {
            nearest = {u32(in), below + 2, u32(in), below + 2};
            best = 2 - over;
        }
    }
    scaler_require(best != NONE, "No overlap values were found! This should not have happened!");
    return nearest;
}

Overlap overlap_of(u32 taps, u32 in_half, u32 out_half, u32 limit) {
    // The overlap must be at least twice the filter's taps: 16 pixels for 8 taps.
    const u64 least = 2 * u64(taps);
    // The limit holds for the scaled overlap too. With limit 64 and halves of 640 and 960, 64
    // output pixels match 42 input pixels, so 42 is the most allowed.
    const u32 by_output = u32(min<u64>(out_half, quotient<u64>(u64(even(limit)) * in_half, out_half)));
    const u32 most = min(min(in_half, even(limit)), even(by_output));
    if (most >= least && in_half != 0) return search_overlap(least, most, in_half, out_half);
    scaler_warning(
        "Maximum allowed overlap is less than the minimum required overlap, no overlap will be added!");
    return {};
}

// Differences bring a warning only. The overlap is still worked out from A's configuration for
// both halves.
void warn_of_halves(const Config& a, const Config& b) {
    if (!MVScalerTop::isSameConfiguration(&a, &b)) scaler_warning("Scaler Configs don't match!");
    warn_of_missing_stages(a, b);
}

void scale_halves(const SimpleScaleSettings& s, Shadow& a, Shadow& b, Size in, Size out, Overlap overlap) {
    scale(a, {in.width + overlap.inA, in.height}, {out.width + overlap.outA, out.height}, s.InterlacedIn,
          s.InterlacedOut);
    scale(b, {in.width + overlap.inB, in.height}, {out.width + overlap.outB, out.height}, s.InterlacedIn,
          s.InterlacedOut);
    // B takes over A's FieldIn and Flag4, so both halves work alike. They have to be set on A
    // beforehand, and what B held is lost.
    b.FieldIn = a.FieldIn;
    b.Flag4 = a.Flag4;
}

void read_half(Pipeline half, u32 burst, u32 left, u32 top, Size size) {
    // Reading starts at a burst's edge, so the crop stage drops what lies before the half. With 64
    // pixels per burst, left 900 and width 960, reading starts at burst 14, 4 pixels are skipped,
    // and 964 round up to 1024.
    const u32 skipped = left % burst, total = multiple_up(skipped + size.width, burst);
    crop_columns(half.shadow, skipped, skipped + size.width, total);
    crop_lines(half.shadow, 0, size.height);
    read_upright(half.shadow, left / burst, top, MVScalerTop::rportBurstCountMinusOne(&half.config, total));
}

// A's half of the picture ends at the middle of the window, and B's begins there.
void frame_halves(const SimpleScaleSettings& s, Shadow& a, Shadow& b, Size out, Overlap overlap) {
    const u32 middle = s.OutWidth / 2;
    // A's margin lies on its outer side. In a window of 1920 with halves of 720, A starts at 960 -
    // 720 = 240 and runs on into the overlap.
    a.BorderHLeft = middle - out.width;
    a.BorderHRight = 0;
    a.BorderHTotal = middle + overlap.outA - 1;
    b.BorderHLeft = 0;
    // The modulo turns an edge at the end of the line into 0, which stands for no right margin. A
    // half of 720 in 960 gives 720, a half of 960 gives 0.
    b.BorderHRight = (out.width + overlap.outB) % (middle + overlap.outB);
    b.BorderHTotal = middle + overlap.outB - 1;
    a.BorderVTop = b.BorderVTop = (s.OutHeight - out.height) / 2;
    a.BorderVTotal = b.BorderVTotal = s.OutHeight - 1;
}

void split_read(const SimpleScaleSettings& s, Pipeline a, Pipeline b) {
    if (!check_request(s, false)) return;
    warn_of_halves(a.config, b.config);
    if (!a.config.IncSDRAMRport || !b.config.IncSDRAMRport)
        scaler_warning("Scaler Config has INC_SDRAM_RPORT == false!");
    if (!a.config.IncBorder || !b.config.IncBorder) scaler_warning("Scaler Config has INC_BORDER == false!");

    const View view(s);
    const Source source(view);
    const Size in{even(source.size.width / 2), source.size.height},
        out{even(view.ScaledWidth / 2), view.ScaledHeight};
    const u32 burst = a.config.SDRAMRportPixelsPerBurst;
    // Both burst sizes are checked, as read_half uses each pipeline's own for its length.
    if (!check_sizes({in.width, in.height, out.width, out.height, burst, b.config.SDRAMRportPixelsPerBurst}))
        return;

    Overlap overlap = overlap_of(a.config.HFiltDepth, in.width, out.width, s.MaxOverlap);
    // An overlap as wide as the half itself would reach past the picture, and without a scaler in
    // either pipeline there is no filter to feed. Both cases go on without an overlap.
    if (max(overlap.inA, overlap.inB) >= in.width || max(overlap.outA, overlap.outB) >= out.width ||
        !(a.config.IncScaler || b.config.IncScaler)) {
        overlap = {};
    }
    const u32 left = source.left - source.left % burst % 2;  // even within its burst
    read_half(a, burst, left, source.top, {in.width + overlap.inA, in.height});
    // B starts before the seam by its own overlap. This cannot wrap, as the overlap is smaller
    // than the half.
    read_half(b, burst, left + in.width - overlap.inB, source.top, {in.width + overlap.inB, in.height});
    scale_halves(s, a.shadow, b.shadow, in, out, overlap);
    // Half of such a window is an odd number of pixels: 1366 / 2 = 683. A's margin, 683 less an
    // even width, is then odd too.
    if (a.config.SamplesPerPixel == 2 && s.OutWidth & 2)
        scaler_warning("Left half will be chroma swapped!\n");
    frame_halves(s, a.shadow, b.shadow, out, overlap);
}

// The write ports cut the overlap off again, and B writes where A's half ends.
void write_halves(const Config& config, Shadow& a, Shadow& b, u32 width, Overlap overlap) {
    write_upright(a, config, width);
    a.WportCropHLeft = 0;
    // A right edge of 0 means that nothing is cut. With a half of 960 and an overlap of 12, the
    // edge is 960 and the total 971.
    a.WportCropHRight = overlap.outA ? width : 0;
    a.WportCropHTotal = width + overlap.outA - 1;
    a.AddressOffsetBursts = 0;
    b.HFlipIn = false;
    b.SDRAMWportLength = a.SDRAMWportLength;
    // B's overlap comes first in its line, so it is cut at the left and the rest runs to the end.
    b.WportCropHLeft = overlap.outB;
    b.WportCropHRight = 0;
    b.WportCropHTotal = width + overlap.outB - 1;
    // split_write has made the width a multiple of this unit, so the division is exact.
    // calcWportAddr has to run after this for the offset to reach B's address.
    b.AddressOffsetBursts = width / config.SDRAMRportPixelsPerBurst;
}

void split_write(const SimpleScaleSettings& s, Pipeline a, Pipeline b) {
    // The crop must be spelled out as 100, 100, 0, 0. All zeros, which elsewhere also mean the
    // whole picture, are refused here.
    const bool whole = s.CropWidth == 100 && s.CropHeight == 100 && s.CropLeft == 0 && s.CropTop == 0;
    if (!check_request(s, false) || !scaler_require(whole, "User crop not supported! Exiting!")) return;
    warn_of_halves(a.config, b.config);
    if (!a.config.SDRAMWportHCropSupported || !b.config.SDRAMWportHCropSupported) {
        scaler_warning("Scaler Config has INC_WPORT_HCROP == false!");
    }

    const View view(s);
    const Source source(view);
    const Size in{even(source.size.width / 2), source.size.height};
    // Rounded up so that each half is a whole number of bursts: at 64 pixels per burst, 1900
    // becomes 1920 and each half 960.
    const Size out{multiple_up(view.ScaledWidth, 2 * a.config.SDRAMRportPixelsPerBurst) / 2,
                   view.ScaledHeight};
    if (!check_sizes({in.width, in.height, out.width, out.height, a.config.SDRAMWportPixelsPerBurst})) return;

    // Each gets half of the line and MaxOverlap pixels of the other half.
    const Overlap overlap = overlap_of(a.config.HFiltDepth, in.width, out.width, s.MaxOverlap);
    const u32 arriving = s.InWidth / 2 + s.MaxOverlap, left = even(source.left);
    crop_columns(a.shadow, left, left + in.width + overlap.inA, arriving);
    // B's line begins MaxOverlap pixels before the middle. With an input of 1920 and MaxOverlap
    // 64, 1024 pixels arrive and B's half starts at 64, less its overlap. The overlap stays within
    // MaxOverlap, so the start cannot wrap.
    crop_columns(b.shadow, s.MaxOverlap - overlap.inB, s.MaxOverlap + in.width, arriving);
    // The loop copies the pair, but the copies hold references, so the real shadows are changed.
    for (Pipeline half : {a, b}) crop_lines(half.shadow, source.top, source.top + in.height);
    scale_halves(s, a.shadow, b.shadow, in, out, overlap);
    write_halves(a.config, a.shadow, b.shadow, out.width, overlap);
}

// Must pass before the shadows are indexed. If both indexes are bad, only the first is reported.
bool halves_in_bounds(u32 pA, u32 pB) {
    return scaler_require(pA < MAX_PIPELINES, "ScA Pipeline index out of bounds!") &&
           scaler_require(pB < MAX_PIPELINES, "ScB Pipeline index out of bounds!");
}

}  // namespace

void MVScalerTop::calcDownUpScaleSettings(const SimpleScaleSettings* s, MVScalerTop* down, u32 pDown,
                                          MVScalerTop* up, u32 pUp) {
    if (scaler_require(pDown < MAX_PIPELINES, "DS Pipeline index out of bounds!") &&
        scaler_require(pUp < MAX_PIPELINES, "US Pipeline index out of bounds!")) {
        down_and_up(*s, {down->m_config, down->m_shadow[pDown]}, {up->m_config, up->m_shadow[pUp]});
    }
}
// The indexes go with the roles, not with the objects: pDown belongs to whichever scaler shrinks.
// The same holds for pA and pB in the split forms below.
void MVScalerTop::calcDownUpScaleSettings(const SimpleScaleSettings* s, u32 pDown, u32 pUp,
                                          MVScalerTop* other, bool thisIsDown) {
    calcDownUpScaleSettings(s, thisIsDown ? this : other, pDown, thisIsDown ? other : this, pUp);
}

void MVScalerTop::calcSplitReadScaleSettings(const SimpleScaleSettings* s, MVScalerTop* a, u32 pA,
                                             MVScalerTop* b, u32 pB) {
    if (halves_in_bounds(pA, pB))
        split_read(*s, {a->m_config, a->m_shadow[pA]}, {b->m_config, b->m_shadow[pB]});
}
void MVScalerTop::calcSplitReadScaleSettings(const SimpleScaleSettings* s, u32 pA, u32 pB, MVScalerTop* other,
                                             bool thisIsA) {
    calcSplitReadScaleSettings(s, thisIsA ? this : other, pA, thisIsA ? other : this, pB);
}

void MVScalerTop::calcSplitWriteScaleSettings(const SimpleScaleSettings* s, MVScalerTop* a, u32 pA,
                                              MVScalerTop* b, u32 pB) {
    if (halves_in_bounds(pA, pB))
        split_write(*s, {a->m_config, a->m_shadow[pA]}, {b->m_config, b->m_shadow[pB]});
}
void MVScalerTop::calcSplitWriteScaleSettings(const SimpleScaleSettings* s, u32 pA, u32 pB,
                                              MVScalerTop* other, bool thisIsA) {
    calcSplitWriteScaleSettings(s, thisIsA ? this : other, pA, thisIsA ? other : this, pB);
}

// Gives the overlap without touching a shadow. 8 taps, halves of 960 and 640 and a limit of 64
// give 18 and 12 for A and 0 for B. If the limit leaves too little room, all four are 0.
// split_read may still drop the overlap afterwards.
void MVScalerTop::calcSplitOverlap(u32 filtDepth, u32 inHalf, u32 outHalf, u32 maxOverlap, u32* inA,
                                   u32* outA, u32* inB, u32* outB) {
    const Overlap overlap = overlap_of(filtDepth, inHalf, outHalf, maxOverlap);
    *inA = overlap.inA;
    *outA = overlap.outA;
    *inB = overlap.inB;
    *outB = overlap.outB;
}

}  // namespace mv
