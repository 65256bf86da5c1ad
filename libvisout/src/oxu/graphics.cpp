/*
 * Turns drawing calls into records in the command buffer; nothing is drawn until flush hands the
 * buffer to processGraphicsCommands. Fixed payloads go through record, and blocks of caller data
 * through record_block, which also tells whether they fit. setRenderTarget empties the buffer and
 * starts a recording, while makeRoom can play and empty it midway, because the drawing state lives
 * in playback_state and not in the buffer. The recording side remembers the target's size but not
 * the offsets, clips or transforms that playback will have.
 */
#include "libvisout/src/oxu/graphics.h"

#include <assert.h>

#include <cstring>
#include <iterator>

#include "board/door.h"
#include "libvisout/src/oxu/graphics_kernel.h"
#include "zyk/kprintf.h"

namespace mv {

// Kept while recording, since the playback state may still describe an earlier target at that
// time.
static Size target_size;

template <class Payload>
static void record(const Payload& payload) {
    // The empty payloads have a sizeof of 1, so without this branch each would cost a second word
    // and its handler would have to count it.
    if constexpr (cmd::size_of<Payload> == 0)
        command_buffer.writeID(Payload::ID);
    else
        std::memcpy(command_buffer.write(Payload::ID, sizeof payload), &payload, sizeof payload);
}

// Records a payload that `size` bytes follow. Returns where those go, or null if the record did not fit.
template <class Payload>
static void* record_block(Payload payload, u64 size, const void* data) {
    // The sum is made in 64 bits, so a huge size is refused by write and cannot wrap round to a
    // small one.
    u8* const to = command_buffer.write(Payload::ID, sizeof payload + size);
    if (to == command_buffer.discard) return nullptr;
    // Narrowing is harmless here, because a record that fitted is smaller than the buffer. The
    // rounding matches the padding that write adds: the payloads are whole words, so padding the
    // data alone or the whole record comes to the same.
    payload.data_bytes = round_up(u32(size), 4);
    std::memcpy(to, &payload, sizeof payload);
    if (data) std::memcpy(to + sizeof payload, data, std::size_t(size));
    return to + sizeof payload;
}

static cmd::Pixels pixels_of(const surface_t& surface, s32 bytes_per_pixel = sizeof(Colour)) {
    return {surface.width, surface.height, surface.pitch / bytes_per_pixel, to_address(surface.pixels)};
}
// Clips and viewports are recorded even when empty, not skipped, so that each push still has its
// pop. A width of -5 becomes 0 at the same x.
static Rect not_negative(const Rect& r) { return {r.x, r.y, max(r.w, 0), max(r.h, 0)}; }
static bool has_area(const Rect& r) { return r.w > 0 && r.h > 0; }

bool Graphics::init() {
    playback_state.init();
    playback_state.profile_section = 0;
    profile = {};
    return true;
}

// The reset comes first and drops whatever was recorded but not flushed.
void Graphics::setRenderTarget(Point origin, const surface_t& surface) {
    command_buffer.reset();
    record(cmd::setRenderTarget{origin, pixels_of(surface)});
    target_size = {surface.width, surface.height};
}
Size Graphics::renderTargetSize() { return target_size; }
// The records stay in the buffer afterwards: another flush before a reset would play them again.
void Graphics::flush() { processGraphicsCommands(); }
// Does nothing until more than 1,310,720 bytes are used, so at least half the buffer is free on
// return. Target, offsets, clips and matrices carry on in the playback state. Vertices, indices
// and pointers from setData or allocAvatar do not: they lie in the buffer, so give them again
// before drawing with them.
void Graphics::makeRoom() {
    if (command_buffer.position <= CommandBuffer::SIZE / 2) return;
    flush();
    command_buffer.reset();
}

// ---- In pixels

void Graphics::clearSurface(Colour colour) { record(cmd::clearSurface{colour}); }
void Graphics::pushOffset(Point by) { record(cmd::pushOffset{by}); }
void Graphics::popOffset() { record(cmd::popOffset{}); }
void Graphics::pushChildClipRect(const Rect& rect) { record(cmd::pushChildClipRect{not_negative(rect)}); }
void Graphics::popClipRect() { record(cmd::popClipRect{}); }
void Graphics::setAlphaBlendMode(s32 mode) { record(cmd::setAlphaBlendMode{mode}); }

void Graphics::horzLine(s32 x, s32 y, s32 length, Colour colour) {
    if (length > 0) record(cmd::horzLine{x, y, length, colour});
}
void Graphics::vertLine(s32 x, s32 y, s32 length, Colour colour) {
    if (length > 0) record(cmd::vertLine{x, y, length, colour});
}
void Graphics::zeroRect(const Rect& rect) { record(cmd::zeroRect{rect}); }
void Graphics::drawRect(const Rect& rect, s32 thickness, Colour colour) {
    if (has_area(rect) && thickness > 0) record(cmd::drawRect{rect, thickness, colour});
}
void Graphics::fillRect(const Rect& rect, Colour colour) {
    if (has_area(rect)) record(cmd::fillRect{rect, colour});
}
// The order decides the corners: the top left colour goes on last and so owns the top right and
// bottom left pixels. The far edges lie inside the rectangle: with y = 10 and h = 5 the bottom
// line is at 14. They are worked out in 64 bits, as the sum could overflow.
void Graphics::drawBevelBox(const Rect& rect, Colour top_left, Colour fill, Colour bottom_right) {
    fillRect(rect, fill);
    horzLine(rect.x, to_integer<s32>(s64(rect.y) + rect.h - 1), rect.w, bottom_right);
    vertLine(to_integer<s32>(s64(rect.x) + rect.w - 1), rect.y, rect.h, bottom_right);
    horzLine(rect.x, rect.y, rect.w, top_left);
    vertLine(rect.x, rect.y, rect.h, top_left);
}
void Graphics::drawRoundRect(const Rect& rect, s32 radius, s32 thickness, Colour colour) {
    record(cmd::drawRoundRect{rect, radius, thickness, colour});
}
void Graphics::fillRoundRect(const Rect& rect, s32 radius, s32 sections, Colour colour) {
    record(cmd::fillRoundRect{rect, radius, sections, colour});
}
void Graphics::fillRoundCorner(Point at, s32 size, s32 thickness, s32 quadrant, Colour colour) {
    record(cmd::fillRoundCorner{at, size, thickness, quadrant, colour});
}
void Graphics::drawRectXOR(const Rect& rect, s32 thickness) { record(cmd::drawRectXOR{rect, thickness}); }
void Graphics::fillRectXOR(const Rect& rect) { record(cmd::fillRectXOR{rect}); }
void Graphics::gradRect(const Rect& rect, s32 direction, Colour start, Colour end) {
    record(cmd::gradRect{rect, direction, start, end});
}
void Graphics::drawCircle(Point centre, s32 radius, Colour colour) {
    record(cmd::drawCircle{centre, radius, colour});
}
void Graphics::fillCircle(Point centre, s32 radius, Colour colour) {
    record(cmd::fillCircle{centre, radius, colour});
}

void Graphics::setBitmap(s32 kind, const surface_t& surface, u32 alpha, Colour key_or_ink) {
    // A mask has one byte to a pixel, so its pitch in bytes is kept as it is; the other kinds are
    // divided by the size of a colour.
    const cmd::Pixels pixels = kind == BITMAP_MASK ? pixels_of(surface, 1) : pixels_of(surface);
    // Clamped while still unsigned; a large value would otherwise turn negative in the cast.
    record(cmd::setBitmap{kind, pixels, key_or_ink, s32(min(alpha, 255u))});
}
void Graphics::setBitmapTransform(s32 flags) { record(cmd::setBitmapTransform{flags}); }
void Graphics::blit(s32 x, s32 y) { record(cmd::blit{{x, y}}); }
void Graphics::subBlit(s32 x, s32 y, s32 from_x, s32 from_y, s32 w, s32 h) {
    record(cmd::subBlit{{x, y}, {from_x, from_y, w, h}});
}
void Graphics::repeatBlit(const Rect& rect) { record(cmd::repeatBlit{rect}); }
void Graphics::layoutBlit(s32 x, s32 y, s32 w, s32 h, s32 corner_w, s32 corner_h) {
    record(cmd::layoutBlit{0, {x, y, w, h}, {corner_w, corner_h}});
}
void Graphics::stretchBlit(const Rect& rect) { record(cmd::stretchBlit{rect}); }
void Graphics::readRenderTarget(const surface_t& to, const Rect& rect) {
    // The size is cut to what the destination holds: 200 by 100 read into a surface of 128 by 128
    // becomes 128 by 100. The position is left as given.
    record(cmd::readRenderTarget{pixels_of(to),
                                 {rect.x, rect.y, min(rect.w, to.width), min(rect.h, to.height)}});
}

void Graphics::setFont(FontRef font) { record(cmd::setFont{font.word()}); }
void Graphics::drawChar(Point at, u32 code, Colour colour) { record(cmd::drawChar{at, code, colour}); }

// ---- In floats

void Graphics::pushViewport() { record(cmd::pushViewport{}); }
void Graphics::setViewport(const Rect& rect) { record(cmd::setViewport{not_negative(rect)}); }
void Graphics::popViewport() { record(cmd::popViewport{}); }
void Graphics::pushCoordSpace() { record(cmd::pushCoordSpace{}); }
void Graphics::setCoordSpace(float x0, float x1, float y0, float y1) {
    record(cmd::setCoordSpace{x0, x1, y0, y1});
}
// For a target of 640 by 480, x runs from 0 to 640 and y from 0 to 480. The size is the one given
// to setRenderTarget, whatever viewport is set.
void Graphics::setCoordSpacePixels() { setCoordSpace(0, float(target_size.w), 0, float(target_size.h)); }
void Graphics::popCoordSpace() { record(cmd::popCoordSpace{}); }
void Graphics::pushTransform() { record(cmd::pushTransform{}); }
void Graphics::popTransform() { record(cmd::popTransform{}); }
void Graphics::setTransform(const Matrix3x2& matrix) { record(cmd::setTransform{matrix}); }
void Graphics::multTransform(const Matrix3x2& matrix) { record(cmd::multTransform{matrix}); }

// Builds the matrix at once and records only the product's right-hand factor; the multiplication
// itself waits for playback. The parameter types are deduced from both the maker and the
// arguments, so the arguments must be exactly floats.
template <class... Floats>
static void multiply_by(void (*make)(Matrix3x2*, Floats...), Floats... arguments) {
    Matrix3x2 matrix;
    make(&matrix, arguments...);
    Graphics::multTransform(matrix);
}
// From the identity, translate(10, 0) and then scale(2) take x = 3 to 16: it is doubled first and
// moved second.
void Graphics::translate(float tx, float ty) { multiply_by(Matrix3x2_translate, tx, ty); }
void Graphics::rotate(float degrees) { multiply_by(Matrix3x2_rotate, degrees); }
void Graphics::scale(float s) { multiply_by(Matrix3x2_scale, s); }

void Graphics::setLineWidth(float width, float fade) { record(cmd::setLineWidth{width, fade}); }
void Graphics::setPolygonFadeWidth(float width) { record(cmd::setPolygonFadeWidth{width}); }
void Graphics::setAntiAliasMode(s32 mode) { record(cmd::setAntiAliasMode{mode}); }
void Graphics::setTexturing(bool on) { record(cmd::setTexturing{on}); }
void Graphics::setTextureFilterMode(s32 mode) { record(cmd::setTextureFilterMode{mode}); }
void Graphics::setTextureWrapMode(s32 mode) { record(cmd::setTextureWrapMode{mode}); }
void Graphics::pushState() { record(cmd::pushState{}); }
void Graphics::popState() { record(cmd::popState{}); }
void Graphics::setColour(Colour colour) { record(cmd::setColour{colour}); }

// Two records: the argument is evaluated first, so the copied vertices come before the command
// that points at them. The count is multiplied in 64 bits, which keeps a large one from wrapping
// before setData checks the room.
void Graphics::vertexData(s32 type, u32 count, const void* vertices) {
    static constexpr u64 sizes[] = {sizeof(FloatPoint), sizeof(ColouredVertex), sizeof(TexturedVertex)};
    assert(u32(type) < std::size(sizes) && "Graphics Error: unknown vertex type!");
    record(cmd::vertexData{type, to_address(setData(count * sizes[type], vertices))});
}
void Graphics::indexData(s32 type, u32 count, const void* indices) {
    const u64 size = type == INDEX_8 ? 1 : type == INDEX_16 ? 2 : 0;
    record(cmd::indexData{type, to_address(setData(count * size, indices))});
}
void Graphics::draw(s32 primitive, s32 first, s32 count) { record(cmd::draw{primitive, first, count}); }
void Graphics::drawIndexed(s32 primitive, s32 first, s32 count) {
    record(cmd::drawIndexed{primitive, first, count});
}
void Graphics::fillRect2D(float x0, float x1, float y0, float y1, Colour colour) {
    record(cmd::fillRect2D{x0, x1, y0, y1, colour});
}
void Graphics::fillCircle2D(FloatPoint centre, Colour colour, float radius) {
    record(cmd::fillCircle2D{centre, radius, colour});
}
void Graphics::setVectorFont(u32 slot, float size) { record(cmd::setVectorFont{{slot, size}}); }
void Graphics::drawVectorChar(FloatPoint at, u32 code) { record(cmd::drawVectorChar{at, code}); }

// ---- The caller's own

void* Graphics::setData(u64 size, const void* data) { return record_block(cmd::setData{}, size, data); }

// The 0 is a placeholder: record_block fills in data_bytes once it knows that the record fits.
static void* record_avatar(AvatarCallback callback, u32 size, const void* data) {
    return record_block(cmd::drawAvatar{to_address(reinterpret_cast<void*>(callback)), 0}, size, data);
}
void Graphics::drawAvatar(AvatarCallback callback, u32 size, const void* data) {
    record_avatar(callback, size, data);
}
// When the record was dropped, the caller still gets memory to write to, so small avatars need no
// check for null. That memory is the shared discard area, and the next dropped record writes over
// it.
void* Graphics::allocAvatar(AvatarCallback callback, u32 size) {
    if (void* data = record_avatar(callback, size, nullptr)) return data;
    return size <= CommandBuffer::DISCARD_SIZE ? command_buffer.discard : nullptr;
}

// ---- For the console

void Graphics::printPixel(s32 x, s32 y) { record(cmd::printPixel{x, y}); }
void Graphics::setStateWord(u32 word) { record(cmd::setStateWord{word}); }
void Graphics::setProfileID(s32 section) { record(cmd::setProfileID{section}); }

GraphicsProfile Graphics::profile;

void Graphics::dumpProfile() {
    GraphicsProfile::Counters total = {};
    for (const auto& c : profile.commands)
        total = {total.calls + c.calls, total.bytes + c.bytes, total.time + c.time};
    // Keeps percent from dividing by zero when no time was counted.
    total.time = max(total.time, 1u);
    // Rounds to the nearest whole: 2 of 3 gives (200 + 1) / 3 = 67. Sections are measured against
    // the same total, which is summed over the commands only.
    const auto percent = [&](u32 time) { return u32((u64(time) * 100 + total.time / 2) / total.time); };

    puts("BEGIN GRAPHICS PROFILE");
    kprintf("  number of graphics commands submitted: %d\n", total.calls);
    kprintf("  amount of command buffer mem used: %d\n", total.bytes);
    kprintf("  max command buffer mem used: %u\n", command_buffer.max_bytes_used);
    kprintf("  total drawing time: %d\n\n", total.time);
    for (u32 ID = 0; ID < std::size(profile.commands); ++ID) {
        if (const auto& c = profile.commands[ID]; c.calls > 0)
            kprintf("    %s - calls: %d, mem: %d time: %d percent: %d\n", graphics_command(ID).name, c.calls,
                    c.bytes, c.time, percent(c.time));
    }
    putchar('\n');
    for (u32 ID = 0; ID < std::size(profile.sections); ++ID) {
        if (const auto& c = profile.sections[ID]; c.calls > 0)
            kprintf("    ID %u - calls: %d time: %u percent: %u\n", ID, c.calls, c.time, percent(c.time));
    }
    puts("END GRAPHICS_PROFILE");
    // Clears the counters but not the buffer's max_bytes_used, which goes on from dump to dump.
    profile = {};
    playback_state.profile_section = 0;
}

}  // namespace mv
