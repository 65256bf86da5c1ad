/*
 * Runs each pixel-row routine on random pixels and compares the whole row with a formula worked
 * out pixel by pixel. KERNELS pairs a call with its formula; check builds a Job, computes the
 * expected row from the old pixels, runs the call and compares, including the pixels before and
 * behind the run. Two tests vary alpha, length and alignment, and a last one uses fixed numbers
 * that do not depend on the formulas.
 */
#include "libvisout/src/oxu/raster/spans.h"

#include "tests/libvisout/raster/canvas.h"

namespace mv {
namespace {

// The sources are just as long as the run, so that the sanitizer sees a read behind them.
struct Job {
    // Points into the middle of a longer row, whose other pixels have to stay as they are.
    u32* p;
    s32 n;
    Colour c;
    Pixels src;
    std::vector<u8> cov;
    // Value and step per channel in 16.16 fixed point, with alpha last.
    Gradient g;

    // Coverage scales the colour's alpha with 128 as the whole: coverage 64 of alpha 64 gives 32.
    u32 inked(s32 i) const { return with_alpha(c.word, cov[i] * c.getAlpha() >> 7); }
    // The run starts n / 5 into the tile: for 39 pixels the tile is 13 long and the start is 7, so
    // pixel 6 is the first to wrap to 0.
    u32 tiled(s32 i) const { return src[(n / 5 + i) % tile()]; }
    // Rounded up, so that a run of at least one pixel has a tile of at least one. For n = 0 the
    // tile is 0, but then no pixel is asked for.
    s32 tile() const { return (n + 2) / 3; }
    u32 shade(s32 i) const {
        u32 word = 0;
        // Addition and shifts bind tighter than the or, so the first channel ends in the highest
        // byte and alpha in the lowest.
        for (int k = 0; k < 4; ++k) word = word << 8 | (g.value[k] + i * g.step[k]) >> 16;
        return word;
    }
};

struct Kernel {
    const char* name;
    void (*run)(Job& j);
    // Gives the expected pixel i from the job and from d, the pixel before the call.
    u32 (*pixel)(const Job& j, s32 i, u32 d);
};
// Pastes the call and its formula into two lambdas, where they may use j, and the formula also i
// and d. The text of the call becomes the name shown on failure.
#define KERNEL(call, result)                                                                    \
    {                                                                                           \
#call, [](Job & j) { call; }, []([[maybe_unused]] const Job& j, [[maybe_unused]] s32 i, \
                                         [[maybe_unused]] u32 d) -> u32 { return result; }      \
    }

// The vertical spans and several GR_vec calls run down a column that a pitch of one pixel lays
// along the row. Their base pointers are moved back to cancel the coordinates: p - 3 with a pitch
// of 8 bytes, row 1 and column 1 is p again. The coverage read backwards starts at the last byte,
// and max keeps that start valid for an empty run. GR_vecBlendRow handles whole groups of four, so
// of 39 pixels the last 3 stay unchanged.
const Kernel KERNELS[] = {
    KERNEL(spanFill(j.p, j.n, j.c), j.c.word),
    KERNEL(spanBlend(j.p, j.n, j.c), j.c.getAlpha() ? over(j.c.word, d) : d),
    KERNEL(spanBlendKeep(j.p, j.n, j.c), composite_visible(j.c.word, d)),
    KERNEL(GR_zeroSpan(j.p, j.n), 0),
    KERNEL(GR_invertSpan(j.p, j.n), ~d),
    KERNEL(GR_fillVertSpan(&Canvas::state, 0, 0, j.n, j.c), j.c.word),
    KERNEL(GR_blendVertSpan(&Canvas::state, 0, 0, j.n, j.c), j.c.getAlpha() ? over(j.c.word, d) : d),
    KERNEL(GR_compositeVertSpan(&Canvas::state, 0, 0, j.n, j.c), composite_visible(j.c.word, d)),
    KERNEL(gradSpanCopy(j.p, j.n, j.g), with_alpha(j.shade(i), 128)),
    KERNEL(gradSpanBlend(j.p, j.n, j.g), over(j.shade(i), d)),
    KERNEL(gradSpanBlendKeep(j.p, j.n, j.g), composite(j.shade(i), d)),
    KERNEL(GR_copySpan(j.p, j.src.data(), j.n), j.src[i]),
    KERNEL(GR_copySpanKeyed(j.p, j.src.data(), j.n, j.c), j.src[i] == j.c.word ? d : j.src[i]),
    KERNEL(GR_copySpanRepeat(j.p, j.n, j.src.data(), j.tile(), j.n / 5), j.tiled(i)),
    KERNEL(GR_copySpanRepeatKeyed(j.p, j.n, j.src.data(), j.tile(), j.n / 5, j.c),
           j.tiled(i) == j.c.word ? d : j.tiled(i)),
    KERNEL(GR_blendSpanConstAlpha(j.p, j.src.data(), j.n, j.c.getAlpha()),
           over(with_alpha(j.src[i], j.c.getAlpha()), d)),
    KERNEL(GR_blendSpanSrcAlpha(j.p, j.src.data(), j.n), over(j.src[i], d)),
    KERNEL(GR_compositeSpanSrcAlpha(j.p, j.src.data(), j.n), composite_visible(j.src[i], d)),
    KERNEL(GR_setSpanCoverage(j.p, j.cov.data(), 1, j.n, j.c), j.inked(i)),
    KERNEL(GR_blendSpanCoverage(j.p, j.cov.data(), 1, j.n, j.c), over(j.inked(i), d)),
    KERNEL(GR_blendSpanCoverage(j.p, j.cov.data() + max(j.n - 1, 0), -1, j.n, j.c),
           over(j.inked(j.n - 1 - i), d)),
    KERNEL(GR_compositeSpanCoverage(j.p, j.cov.data(), 1, j.n, j.c), composite_visible(j.inked(i), d)),
    KERNEL(GR_vecFill(j.p - 1, 4, 1, 0, 1, j.n, j.c), j.c.word),
    KERNEL(GR_vecBlend(j.p - 3, 8, 1, 1, j.n, 1, j.c), with_alpha(over(j.c.word, d), d & 255)),
    KERNEL(GR_vecComposite(j.p, 4, 0, 0, j.n, 1, j.c), composite(j.c.word, d)),
    KERNEL(GR_vecCopy(j.src.data(), 4, 0, 0, j.p - 2, 4, 1, 1, 1, j.n), j.src[i]),
    KERNEL(GR_vecBlendRow(j.p, j.src.data(), j.n),
           i < j.n / 4 * 4 ? mixed(j.src[i], j.src[i] & 255, d, 128 - (j.src[i] & 255)) : d),
};

void check(const Kernel& kernel, s32 n, s32 alignment, u32 alpha) {
    Pixels row = any_pixels(n + 12), expected = row;
    // At least 4 pixels before the run and 5 behind it are left over to reveal a stray write.
    const s32 start = 4 + alignment;
    Job j = {&row[start], n, Colour(with_alpha(any_pixel(), alpha)), any_pixels(n), std::vector<u8>(n), {}};
    for (s32 i = 0; i < n; ++i) {
        j.cov[i] = u8(any_pixel());
        // One source pixel in four equals the colour, so that the keyed copies have something to
        // skip.
        if (!roll(0, 3)) j.src[i] = j.c.word;
    }
    for (int k = 0; k < 4; ++k) {
        j.g.value[k] = k == 3 ? s32(alpha << 16) : roll(0, 0xffffff);
        // The step leads from the start towards a second valid value, divided by n + 1, so no
        // channel leaves its range within the run and n = 0 divides by 1. From 0 to 0xffffff over
        // 39 pixels it is 419430, which reaches 15938340 at the last one.
        j.g.step[k] = (roll(0, k == 3 ? 128 << 16 : 0xffffff) - j.g.value[k]) / (n + 1);
    }
    // One pixel wide, n high and with a pitch of 1, so the vertical spans walk along the same row
    // as the others.
    Canvas::state.render_target = {{0, 0}, 1, n, 1, j.p};
    // This has to precede the call, which overwrites the old pixels the formulas need.
    for (s32 i = 0; i < n; ++i) expected[start + i] = kernel.pixel(j, i, row[start + i]);
    kernel.run(j);
    ASSERT_EQ(row, expected) << kernel.name << " of " << n << " pixels at " << alignment << ", alpha "
                             << alpha;
}

TEST(Kernels, EqualTheirFormulasForEveryAlpha) {
    // 39 is no multiple of 4, so a remainder is left after any groups of four, and the start moves
    // on by a pixel with each alpha.
    for (const Kernel& kernel : KERNELS)
        for (u32 alpha = 0; alpha <= 128 && !HasFailure(); ++alpha) check(kernel, 39, alpha % 4, alpha);
}

TEST(Kernels, ShortRunsAtEveryAlignmentTouchNothingElse) {
    // Lengths from 0 to 20 include the empty run and runs shorter than one group of four.
    for (const Kernel& kernel : KERNELS)
        for (s32 n = 0; n <= 20; ++n)
            for (s32 alignment = 0; alignment < 4 && !HasFailure(); ++alignment)
                check(kernel, n, alignment, roll(1, 127));
}

TEST(Kernels, KnownPixels) {
    // In the first case alpha 0x40 is half of 0x80, so red becomes 255 * 64 / 128, rounded down to
    // 0x7f, and blue falls to 0x7f as well, while the alpha below stays 0x80.
    const struct {
        void (*span)(u32*, s32, Colour);
        u32 colour, under, result;
    } cases[] = {
        {spanBlend, 0xff000040, 0x0000ff80, 0x7f007f80},
        {spanBlendKeep, 0xff000040, 0x00000000, 0x7f000040},
        {spanBlendKeep, 0xff000040, 0x0000ff80, 0x7f007f80},
        {spanBlendKeep, 0x00ff0040, 0x7f000040,
         0x3f7f0060},                                     // what lies below is half as strong, not a quarter
        {spanBlend, 0x102030ff, 0xffffff80, 0x10203080},  // alphas above 128 spill into no other channel
        {spanBlendKeep, 0xff00ff40, 0xff00ffff, 0xff00ff80},
    };
    // c is a copy because the span writes its result into c.under.
    for (auto c : cases) {
        c.span(&c.under, 1, Colour(c.colour));
        EXPECT_EQ(c.under, c.result) << std::hex << c.colour;
    }
}

}  // namespace
}  // namespace mv
