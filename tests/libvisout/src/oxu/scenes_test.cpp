// Lists of commands, recorded and played, against what they must draw.
#include "libvisout/src/oxu/avatars.h"
#include "libvisout/src/oxu/graphics_routines.h"
#include "tests/support/video/drawing_test.h"

namespace mv {
namespace {

using G = Graphics;
using Scenes = DrawingTest;
constexpr Colour K = Colour::BLACK, W = Colour::WHITE, RED = Colour::RED, GREEN = Colour::GREEN,
                 BLUE = Colour::BLUE;
constexpr Colour HALF = Colour::HALF_WHITE;
// Half white has alpha 0x40 out of 0x80, so over black each channel becomes 255 * 64 / 128 = 127,
// or 0x7f, and the pixel stays opaque.
constexpr u32 HALF_OVER_BLACK = 0x7f7f7f80;
constexpr Rect EVERYWHERE = {-100, -100, 200, 200};

// The rows are longer than the pictures, to show a pitch that is taken wrongly.
Colour tile_pixels[2][3] = {{RED, GREEN}, {BLUE, W}};
Colour frame_pixels[3][4] = {{RED, W, GREEN}, {W, BLUE, W}, {GREEN, W, RED}};
u8 mask_pixels[2][3] = {{128, 0}, {128, 128}};
// Width, height, pitch in bytes, pixels. The tile shows 2 colours of a row of 3, hence a pitch of
// 3 * 4 = 12; the mask has one byte for a pixel, hence 3.
const surface_t tile = {2, 2, 12, tile_pixels}, frame = {3, 3, 16, frame_pixels},
                mask = {2, 2, 3, mask_pixels};

void use(const surface_t& bitmap) { G::setBitmap(BITMAP_OPAQUE, bitmap, A_MAX, Colour::TRANSPARENT); }
void dot(s32 x, s32 y, Colour colour = W) { G::fillRectColour(x, y, 1, 1, colour); }
// fillRect2D takes left, right, top and bottom, not a corner and a size. The square is the whole
// viewport in the default space and a single pixel after setCoordSpacePixels.
void unit_square(Colour colour = W) { G::fillRect2D(0, 1, 0, 1, colour); }
// n must not be negative, as the loop stops at 0 alone.
void times(int n, void (*step)()) {
    while (n--) step();
}
// The vertices are copied into the command buffer, so the points may be gone by playback. They
// must be recorded before the draw that uses them.
void draw(s32 primitive, const std::vector<FloatPoint>& points) {
    G::setCoordSpacePixels();
    G::vertexData(VERTEX_PLAIN, u32(points.size()), points.data());
    G::draw(primitive, 0, s32(points.size()));
}
// side is in pixels and reach in texture widths: side 4 with reach 2 shows a texture twice across
// and twice down.
void textured_square(float side, float reach) {
    const TexturedVertex quad[] = {
        {{0, 0}, 0, 0}, {{side, 0}, reach, 0}, {{side, side}, reach, reach}, {{0, side}, 0, reach}};
    G::setCoordSpacePixels();
    G::setAlphaBlendMode(BLEND_REPLACE);
    G::setTexturing(true);
    G::vertexData(VERTEX_TEXTURED, 4, quad);
    G::draw(PRIMITIVE_QUADS, 0, 4);
}

// clang-format off
TEST_F(Scenes, Shapes) {
    // The letters a picture may use for these pixel values. Inverting flips alpha too, so inverted
    // black is 0xffffff7f and not white.
    legend.insert({{~K.word, 'x'}, {HALF_OVER_BLACK, 'h'}, {HALF.word, 'H'}, {0x7f7f7f40, 'c'}});
    expect_scenes({
        {"lines", [] { G::horzLine(1, 0, 2, RED); G::vertLine(3, 1, 9, BLUE); }, ".RR. ...B ...B"},
        {"zeros", [] { G::zeroRect({1, 0, 2, 1}); }, ".00. ...."},
        {"outline", [] { G::drawRect({1, 0, 4, 3}, 1, W); }, ".#### .#..# .####"},
        {"bevel box", [] { G::drawBevelBox({0, 0, 4, 3}, RED, GREEN, BLUE); }, "RRRR. RGGB. RBBB."},
        {"round top", [] { G::fillRoundRect({0, 0, 6, 5}, 2, 3, W); }, "..##.. ###### ###### ...... ......"},
        {"round outline", [] { G::drawRoundRect({0, 0, 6, 5}, 2, 1, W); }, "..##.. ##..## #....# ##..## ..##.."},
        {"corner", [] { G::fillRoundCorner({1, 0}, 4, 4, 0, W); }, "..... ..### ..### .####"},
        {"inverted", [] { G::drawRectXOR({0, 0, 4, 3}, 1); G::fillRectXOR({2, 1, 3, 1}); }, "xxxx. x.x.x xxxx."},
        {"gradient", [] { G::gradRect({1, 0, 2, 2}, 1, W, K); }, ".## .hh"},
        {"circle", [] { G::drawCircle({3, 2}, 2, W); }, "..###. .#...# .#...# .#...# ..###."},
        {"disc", [] { G::fillCircle({3, 2}, 2, W); }, "..###. .##### .##### .##### ..###."},
        {"blend modes", [] {
            // Pixel 2 is set to zero so that the composite shows just what the source adds: 255 *
            // 64 / 128 = 0x7f for the colour and its own alpha of 0x40.
            G::zeroRect({2, 0, 1, 1});
            dot(0, 0, HALF);
            G::setAlphaBlendMode(BLEND_REPLACE); dot(1, 0, HALF);
            G::setAlphaBlendMode(BLEND_COMPOSITE); dot(2, 0, HALF);
         }, "hHc"},
    });
}

TEST_F(Scenes, Bitmaps) {
    legend[HALF_OVER_BLACK] = 'h';
    expect_scenes({
        {"whole", [] { use(tile); G::blit(1, 0); }, ".RG .B# ..."},
        {"a part", [] { use(frame); G::subBlit(0, 1, 1, 0, 2, 1); }, "... #G."},
        {"keyed", [] { G::setBitmap(BITMAP_ALPHA, tile, A_MAX, GREEN); G::blit(0, 0); }, "R. B#"},
        {"faint", [] { G::setBitmap(BITMAP_ALPHA, tile, 64, Colour::TRANSPARENT); G::blit(-1, -1); }, "h."},
        {"mirrored mask", [] {
            // The first mask row is 128, 0. Mirrored it becomes 0, 128, so the left pixel stays
            // black and the right one turns red.
            G::setBitmap(BITMAP_MASK, mask, 0, RED);
            G::setBitmapTransform(BITMAP_MIRROR);
            G::blit(0, 0);
         }, ".R RR"},
        {"tiled", [] { use(tile); G::repeatBlit({-1, 0, 4, 3}); }, "GRG. #B#. GRG."},
        {"as a frame", [] { use(frame); G::layoutBlit(1, 0, 4, 3, 1, 1); }, ".R##G .#BB# .G##R"},
        {"stretched", [] {
            use(tile);
            // Even with this filter set, the one pixel the tile is squeezed into is expected to be
            // pure red, not a mix of its four colours.
            G::setTextureFilterMode(FILTER_BILINEAR);
            G::stretchBlit({1, 0, 1, 1});
         }, ".R."},
        {"read back, no more than the surface holds", [] {
            // Static, because the read happens at playback, after this function has returned.
            static Colour saved[3][3];
            use(frame); G::blit(0, 0);
            // Asks for 3 by 3 pixels from (1, 1), where the surface has only 2 by 2 left at most.
            // Places in saved that get nothing keep their zeros and show as 0.
            G::readRenderTarget({2, 1, 12, saved}, {1, 1, 3, 3});
            use({3, 3, 12, saved}); G::blit(0, 0);
         }, "B#0 000 000"},
    });
}

TEST_F(Scenes, OffsetsAndClips) {
    legend[HALF.word] = 'H';
    expect_scenes({
        {"the origin lands on the first pixel", [] { begin(2, 2, {100, 50}); dot(100, 50); }, "#. .."},
        {"offsets add up", [] {
            // The offsets sum to (2, 1), where the red dot lands. Each pop goes back one step, so
            // green lands at (1, 0).
            G::pushOffset({1, 0}); G::pushOffset({1, 1}); dot(0, 0, RED);
            G::popOffset(); dot(0, 0, GREEN);
            // One pop more than there were pushes, which must leave the origin where it was.
            G::popOffset(); G::popOffset(); dot(0, 0, BLUE);
         }, "BG. ..R"},
        {"the 33rd offset is ignored", [] {
            // With this one, 33 offsets are pushed. The last is ignored, so the sum is -31 + 31 =
            // 0 and red lands on 2. The next pop removes the 32nd, which puts green on 1.
            G::pushOffset({-31, 0});
            times(32, [] { G::pushOffset({1, 0}); }); dot(2, 0, RED);
            G::popOffset(); dot(2, 0, GREEN);
            times(32, G::popOffset); dot(0, 0, BLUE);
         }, "BGR."},
        {"offsets do not wrap round", [] {
            // Wrapped in 32 bits the sum would be -2, and the dot at 2 would show up on the first
            // pixel.
            times(2, [] { G::pushOffset({INT32_MAX, 0}); });
            dot(2, 0);
         }, "..."},
        {"clips nest, and take the offset", [] {
            G::pushChildClipRect({0, 0, 3, 2});
            G::pushOffset({1, 1});
            // With the offset this clip starts at (2, 1). Cut by the outer clip, which ends at (3,
            // 2), it leaves one pixel. Popping the offset afterwards does not move it.
            G::pushChildClipRect({1, 0, 9, 9});
            G::popOffset();
            G::fillRect(EVERYWHERE, RED);
            G::popClipRect();
            G::vertLine(0, 0, 9, GREEN);
         }, "G... G.R. ...."},
        {"a clip beside the last shows nothing", [] {
            // The first clip lies off the canvas, so its intersection with anything, even the huge
            // second clip, must stay empty.
            G::pushChildClipRect({5, 0, 1, 1}); G::pushChildClipRect(EVERYWHERE); G::clearSurface(RED);
            times(3, G::popClipRect); dot(0, 0);
         }, "#."},
        {"the 33rd clip is ignored", [] {
            times(31, [] { G::pushChildClipRect(EVERYWHERE); });
            // The 2 by 1 clip is the 32nd and holds. The narrower one after it is ignored, so two
            // pixels are filled.
            G::pushChildClipRect({0, 0, 2, 1}); G::pushChildClipRect({0, 0, 1, 1}); G::clearSurface(W);
         }, "##."},
        {"clearing neither blends nor moves", [] {
            G::pushChildClipRect({1, 0, 1, 2}); G::pushOffset({1, 1}); G::clearSurface(HALF);
         }, ".H. .H."},
        {"leaves things behind", [] {
            // Leaves an offset, an empty clip, a blend mode, a bitmap and a transform that
            // flattens everything. The next scene depends on running right after this one.
            G::pushOffset({1, 0}); G::pushChildClipRect({}); G::setAlphaBlendMode(BLEND_REPLACE); use(tile);
            G::scale(0);
         }, ".."},
        {"the next recording finds none of them", [] {
            G::popOffset(); G::popClipRect();
            // Each call would betray a leftover: the transparent dot a replacing blend mode, the
            // blit a bitmap, the fill a scale of 0.
            dot(0, 0, Colour::TRANSPARENT); G::blit(0, 0); G::fillRect2D(0.5f, 1, 0, 1, W);
         }, ".#"},
    });
}

TEST_F(Scenes, Matrices) {
    expect_scenes({
        {"0 to 1 spans the target", [] { G::fillRect2D(0.25f, 1, 0, 0.5f, W); }, ".### ...."},
        {"viewport, space and offset", [] {
            // Horizontally, 50 to 100 is the right half of a viewport 4 wide that starts at 1, so
            // pixels 3 and 4. Vertically it is the top row, moved down one by the offset.
            G::setViewport({1, 0, 4, 2}); G::setCoordSpace(0, 100, 0, 100); G::pushOffset({0, 1});
            G::fillRect2D(50, 100, 0, 50, W);
         }, "...... ...##. ......"},
        {"the last transform acts first", [] {
            // The scale turns 1 to 2 into 2 to 4, then the translation makes it 3 to 5. The other
            // order would give 4 to 6.
            G::setCoordSpacePixels(); G::translate(1, 0); G::scale(2); G::fillRect2D(1, 2, 0, 1, W);
         }, "...##. ...##."},
        {"rotation", [] {
            // The quarter turn takes (x, y) to (-y, x), so a bar 2 wide and 1 high becomes a
            // column left of the origin, which the translation brings to pixel 1.
            G::setCoordSpacePixels(); G::translate(2, 0); G::rotate(90);
            draw(PRIMITIVE_QUADS, {{0, 0}, {2, 0}, {2, 1}, {0, 1}});
         }, ".#. .#. ..."},
        {"each has its stack", [] {
            G::setCoordSpacePixels();
            G::pushViewport(); G::setViewport({1, 0, 8, 1});
            G::pushCoordSpace(); G::setCoordSpace(0, 8, 0, 1);
            G::pushTransform(); G::setTransform({1, 0, 2, 0, 1, 0}); unit_square(RED);
            G::popTransform(); unit_square(GREEN);
            // The restored space is 5 units wide but still fills the 8 pixels of the inner
            // viewport: 2 to 3 becomes 4.2 to 5.8, which covers the centre of pixel 4.
            G::popCoordSpace(); G::fillRect2D(2, 3, 0, 1, BLUE);
            G::popViewport(); G::translate(1, 0); G::loadIdentity(); unit_square();
         }, "#G.RB"},
        {"the ninth transform is not saved", [] {
            G::setCoordSpacePixels(); G::translate(-6, 0);
            // The ninth push saves nothing, so the pop returns to the eighth, made after seven
            // steps: -6 + 7 = 1. Had the ninth been saved, the square would land on 2.
            times(9, [] { G::pushTransform(); G::translate(1, 0); });
            G::popTransform(); unit_square();
         }, ".#.."},
        {"a pixel viewport", [] { setPixelViewport({2, 1, 7, 3}); G::fillRect2D(1, 3, 0, 1, W); }, ".##. ...."},
        {"a child viewport", [] {
            G::setCoordSpacePixels(); G::pushOffset({1, 0});
            queueBeginChildViewport({0, 0, 4, 2}); G::fillRect2D(0, 9, 0, 9, RED);
            // Parent coordinates are back after the end call, offset included, so 4 lands on pixel
            // 5.
            queueEndChildViewport(); G::fillRect2D(4, 5, 0, 1, GREEN);
         }, ".....G ...RR. ......"},
    });
}

TEST_F(Scenes, VerticesAndAttributes) {
    legend.insert({{HALF_OVER_BLACK, 'h'}, {0x3f3f3f80, 'q'}});
    expect_scenes({
        {"a triangle", [] { G::setColour(RED); draw(PRIMITIVE_TRIANGLES, {{0, 0}, {3.2f, 0}, {0, 3.2f}}); }, "RRR RR. R.."},
        {"a wide line", [] { G::setLineWidth(2, 9); draw(PRIMITIVE_LINES, {{1, 2}, {3, 2}}); }, ".... .##. .##. ...."},
        {"coverage", [] {
            G::setAntiAliasMode(ANTI_ALIAS_COVERAGE);
            draw(PRIMITIVE_QUADS, {{0, 0}, {1.5f, 0}, {1.5f, 1}, {0, 1}});
         }, "#h."},
        {"no fade", [] {
            // A fade width of 0 must leave hard edges. These corners also run the opposite way
            // round from the quad above.
            G::setAntiAliasMode(ANTI_ALIAS_FADE); G::setPolygonFadeWidth(0);
            draw(PRIMITIVE_QUADS, {{1, 0}, {1, 1}, {2, 1}, {2, 0}});
         }, ".#."},
        {"indices of both sizes", [] {
            const ColouredVertex corners[] = {{{0, 0}, RED}, {{0.5f, 0}, RED}, {{0.5f, 1}, RED}, {{0, 1}, RED},
                                              {{1, 0}, BLUE}, {{1, 1}, BLUE}, {{0.75f, 1}, BLUE}, {{0.75f, 0}, BLUE}};
            // The leading 7 is skipped by the first index of 1 in the draw, and the trailing 0 of
            // the wide list lies beyond its count of 4. Either one drawn would spoil the shape.
            const u8 narrow[] = {7, 0, 1, 2, 3};
            const u16 wide[] = {4, 5, 6, 7, 0};
            G::vertexData(VERTEX_COLOURED, 8, corners);
            G::indexData(INDEX_8, 5, narrow); G::drawIndexed(PRIMITIVE_QUADS, 1, 4);
            G::indexData(INDEX_16, 5, wide); G::drawIndexed(PRIMITIVE_QUADS, 0, 4);
         }, "RR.B"},
        {"a radius follows the y scales", [] {
            // A unit is 100 pixels down but 1 pixel across. A radius of 1 taken from the y scale
            // reaches from -97 to 3; taken from the x scale it would miss the canvas.
            G::setViewport({0, 0, 300, 100}); G::setCoordSpace(0, 300, 0, 1);
            G::fillCircle2D({-97, 0}, W, 1);
         }, "###q.."},
        {"a texture repeats", [] {
            static Colour dense[] = {RED, GREEN, BLUE, W};
            use({2, 2, 8, dense}); G::setTextureWrapMode(WRAP_REPEAT); textured_square(4, 2);
         }, "RGRG B#B#"},
        {"popState restores the bitmap and the modes", [] {
            use(tile); G::pushState();
            use(frame); G::setAlphaBlendMode(BLEND_REPLACE); G::setLineWidth(4, 1); G::popState();
            // The blit shows the old tile and the blended dot the old mode. The line shows the old
            // width: at 4 it would spill into the second row.
            G::blit(0, 0); dot(2, 0, HALF); G::setColour(W); G::setAntiAliasMode(ANTI_ALIAS_COVERAGE);
            draw(PRIMITIVE_LINES, {{3, 0.5f}, {4, 0.5f}});
         }, "RGh# B#.."},
        {"but not the texture", [] {
            // The square still shows the frame, so popState brings back the bitmap that blit uses
            // while texturing keeps the last one set.
            use(tile); G::pushState(); use(frame); G::popState(); textured_square(3, 1);
         }, "R#G #B# G#R"},
    });
}

TEST_F(Scenes, FillAroundBlendsEachPixelOnce) {
    // A pixel blended twice would come out as 0xbf and not 0x7f. It has no letter here, so
    // overlapping strips around the hole would be noticed.
    legend[HALF_OVER_BLACK] = 'h';
    const auto around = [](Rect hole) { return [=] { queueFillAround({0, 0, 4, 3}, hole, HALF); }; };
    expect_scenes({
        {"inside", around({1, 1, 2, 1}), "hhhh. h..h. hhhh."},
        {"over a corner", around({2, 1, 9, 9}), "hhhh. hh... hh..."},
        {"covering", around(EVERYWHERE), "..... ..... ....."},
        {"beside", around({4, 0, 1, 1}), "hhhh. hhhh. hhhh."},
    });
}
// clang-format on

TEST_F(Scenes, APushedTargetIsDrawnIntoUntilItIsPopped) {
    static Colour side[2][3];
    run([&] {
        begin(4, 2, {1, 0});
        G::pushChildClipRect(EVERYWHERE);
        // The GR_ functions change the playback state at once. Wrapped in an avatar, the push
        // takes its place among the recorded commands.
        G::drawAvatar(
            [](GraphicsState* s, const void*) {
                GR_pushRenderTarget(s, 10, 20, {2, 2, 3, side});
            },
            0, nullptr);
        G::popClipRect();  // that of the larger target
        G::clearSurface(BLUE);
        // The target was pushed with the origin (10, 20), so this is its first pixel.
        dot(10, 20, RED);
        G::fillRect2D(11, 12, 21, 22, GREEN);
        G::drawAvatar([](GraphicsState* s, const void*) { GR_popRenderTarget(s); }, 0, nullptr);
        // Shows 3 columns though the target was 2 wide. The last must still be zero, which proves
        // that the clear kept within the target.
        use({3, 2, 12, side});
        G::blit(2, 0);
        EXPECT_EQ(played(), ".RB0 .BG0");
    });
}

}  // namespace
}  // namespace mv
