// What each command does when it is played.
#include <iterator>

#include "board/door.h"
#include "libvisout/src/oxu/commands.h"
#include "libvisout/src/oxu/glyphs.h"
#include "libvisout/src/oxu/graphics_routines.h"
#include "libvisout/src/oxu/raster/blit.h"
#include "libvisout/src/oxu/raster/rects.h"
#include "libvisout/src/oxu/raster/round_shapes.h"
#include "libvisout/src/oxu/raster/vertices.h"

namespace mv {
namespace {

// The recording holds the address of the pixels and not the pixels, so their memory must still be
// valid when the command is played.
surface_t surface_of(const cmd::Pixels& p) { return {p.width, p.height, p.pitch, to_pointer(p.address)}; }
// The origin lies beside the surface in the payload, and both become one RenderTarget. Its pixels
// are addressed as 32-bit words, and must outlast the recording as well.
RenderTarget target_of(const cmd::setRenderTarget& p) {
    return {p.origin, p.target.width, p.target.height, p.target.pitch, to_pointer<u32>(p.target.address)};
}

// The length of a payload in the recording. Each row returns it after its action, so that the
// player can tell how far the command reached without knowing its type.
template <class Payload>
u32 bytes_of(const Payload& p) {
    // Payloads with a data_bytes member are followed directly by that many bytes, so 16 bytes of
    // data make the length sizeof p + 16. The test is made at compile time, which lets payloads
    // without such a member compile too.
    if constexpr (requires { p.data_bytes; }) return sizeof p + p.data_bytes;
    // Without trailing data the length depends on the type alone.
    return cmd::size_of<Payload>;
}

// The action sees the state as `s` and the payload as `p`. A row out of its ID's place does not compile.
#define ROW(text, name, ...)                                                             \
    [cmd::name::ID] = {text, []([[maybe_unused]] GraphicsState* s, const u8* payload) {  \
                           const auto& p = *reinterpret_cast<const cmd::name*>(payload); \
                           __VA_ARGS__;                                                  \
                           return bytes_of(p);                                           \
                       }}
// The usual row, whose text is the name of the command itself. ROW is used directly where the text
// differs, as for setStateWord, whose text is empty. The action may contain commas, or be left
// out: setData and setProfileID do nothing when played and only return their length, so that
// playback steps over them.
#define COMMAND(name, ...) ROW(#name, name, __VA_ARGS__)

// Indexed by command ID, so a new command needs its row at the position of its ID. Most rows hand
// the payload to a GR_ routine, and a few just store a value in the state, where later commands
// find it. The rows for vertexData and indexData pass on recorded addresses, so those arrays must
// live until playback. The row for drawAvatar turns the recorded number back into a function and
// gives it the address just behind the payload, where its data lies; a callback recorded with no
// data, such as endChildViewport, must not read there.
constexpr GraphicsCommand commands[] = {
    COMMAND(setRenderTarget, GR_setRenderTarget(s, target_of(p))),
    COMMAND(clearSurface, GR_clearSurface(s, p.colour)),
    COMMAND(pushOffset, GR_pushOffset(s, p.by)),
    COMMAND(popOffset, GR_popOffset(s)),
    COMMAND(pushChildClipRect, GR_pushChildClipRect(s, p.rect)),
    COMMAND(popClipRect, GR_popClipRect(s)),
    ROW("", setStateWord, s->profile_word = p.word),
    COMMAND(setAlphaBlendMode, GR_setAlphaBlendMode(s, p.mode)),
    COMMAND(horzLine, GR_horzLine(s, p.x, p.y, p.length, p.colour)),
    COMMAND(vertLine, GR_vertLine(s, p.x, p.y, p.length, p.colour)),
    COMMAND(zeroRect, GR_zeroRect(s, p.rect)),
    COMMAND(drawRect, GR_frameRect(s, p.rect, p.thickness, p.colour)),
    COMMAND(fillRect, GR_fillRectClipped(s, p.rect, p.colour)),
    COMMAND(drawRoundRect, GR_drawRoundRect(s, p.rect, p.radius, p.thickness, p.colour)),
    COMMAND(fillRoundRect, GR_fillRoundRect(s, p.rect, p.radius, p.sections, p.colour)),
    COMMAND(fillRoundCorner,
            GR_fillRoundCorner(s, p.at.x, p.at.y, p.size, p.thickness, p.quadrant, p.colour)),
    COMMAND(drawRectXOR, GR_drawRectXOR(s, p.rect, p.thickness)),
    COMMAND(fillRectXOR, GR_fillRectXOR(s, p.rect)),
    COMMAND(gradRect, GR_gradRect(s, p.rect, p.direction, p.start, p.end)),
    COMMAND(drawCircle, GR_drawCircle(s, p.centre, p.radius, p.colour)),
    COMMAND(fillCircle, GR_fillCircle(s, p.centre, p.radius, p.colour)),
    COMMAND(setBitmap, GR_setBitmap(s, p.kind, surface_of(p.bitmap), p.colour, p.alpha)),
    COMMAND(setBitmapTransform, s->bitmap_transform = p.flags),
    COMMAND(blit, GR_blit(s, p.to)),
    COMMAND(subBlit, GR_blitBitmap(s, p.to, p.from)),
    COMMAND(repeatBlit, GR_repeatBlit(s, p.rect)),
    COMMAND(layoutBlit, GR_layoutBlit(s, p.rect, p.split)),
    COMMAND(stretchBlit, GR_stretchBlit(s, p.rect)),
    COMMAND(readRenderTarget, GR_readRenderTarget(s, surface_of(p.to), p.rect)),
    COMMAND(setFont, GR_setFont(s, FontRef::fromWord(p.font))),
    COMMAND(drawChar, GR_drawChar(s, p.at, p.colour, p.code)),
    COMMAND(setVectorFont, s->vector_font = p.font),
    COMMAND(drawVectorChar, GR_drawVectorChar(s, p.at, p.code)),
    COMMAND(pushViewport, GR_pushViewport(s)),
    COMMAND(setViewport, GR_setViewport(s, p.rect)),
    COMMAND(popViewport, GR_popViewport(s)),
    COMMAND(pushCoordSpace, GR_pushCoordSpace(s)),
    COMMAND(setCoordSpace, GR_setCoordSpace(s, p.x0, p.x1, p.y0, p.y1)),
    COMMAND(popCoordSpace, GR_popCoordSpace(s)),
    COMMAND(pushTransform, GR_pushTransform(s)),
    COMMAND(popTransform, GR_popTransform(s)),
    COMMAND(setTransform, GR_setTransform(s, p.matrix)),
    COMMAND(multTransform, GR_multTransform(s, p.matrix)),
    COMMAND(setLineWidth, GR_setLineWidth(s, p.width, p.fade)),
    COMMAND(setPolygonFadeWidth, s->polygon_fade_width = p.width),
    COMMAND(setAntiAliasMode, GR_setAntiAliasMode(s, p.mode)),
    COMMAND(setTexturing, s->texturing = p.on),
    COMMAND(setTextureFilterMode, GR_setTextureFilterMode(s, p.mode)),
    COMMAND(setTextureWrapMode, s->texture_wrap_mode = p.mode),
    COMMAND(pushState, GR_pushState(s)),
    COMMAND(popState, GR_popState(s)),
    COMMAND(setColour, GR_setColour(s, p.colour)),
    COMMAND(setData),
    COMMAND(vertexData, GR_vertexData(s, p.type, to_pointer(p.address))),
    COMMAND(indexData, GR_indexData(s, p.type, to_pointer(p.address))),
    COMMAND(draw, GR_draw(s, p.primitive, p.first, p.count)),
    COMMAND(drawIndexed, GR_drawIndexed(s, p.primitive, p.first, p.count)),
    COMMAND(fillRect2D, GR_fillRect2D(s, p.x0, p.x1, p.y0, p.y1, p.colour)),
    COMMAND(fillCircle2D, GR_fillCircleTransformed(s, p.centre, p.colour, p.radius)),
    COMMAND(drawAvatar, reinterpret_cast<AvatarCallback>(to_pointer(p.callback))(s, &p + 1)),
    COMMAND(setProfileID),
    COMMAND(printPixel, GR_printPixel(s, p.x, p.y)),
};
// The designators catch a row in the wrong place, but not one missing at the end: without
// printPixel, every other row would still sit at its ID and only the size would be one short.
static_assert(std::size(commands) == GC_NUM_OF_GRAPHICS_COMMANDS);

}  // namespace

// The ID must be below GC_NUM_OF_GRAPHICS_COMMANDS, as it indexes the table directly. The
// reference stays valid for the whole run, since the table is constant and static.
const GraphicsCommand& graphics_command(u32 ID) { return commands[ID]; }

}  // namespace mv
