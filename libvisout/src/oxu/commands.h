// The records of the command buffer: an ID word, then one of these payloads, padded to whole words. The
// recorder (graphics.cpp) and the player (command_table.cpp) share them. A pointer is held as its 32-bit
// address.
#pragma once
#include <type_traits>

#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

// IDs run from 0 to 61 without gaps. This count sizes the per-ID tables in the buffer and the
// profile, and bounds both writing and playback, so a new record takes ID 62, raises this to 63
// and needs an entry that graphics_command can return.
constexpr u32 GC_NUM_OF_GRAPHICS_COMMANDS = 62;

namespace cmd {

// Built by pixels_of, which divides a surface's pitch in bytes by the size of a pixel: a row of
// 2,560 bytes with 4-byte pixels gives a pitch of 640.
struct Pixels {
    s32 width, height;
    s32 pitch;  // in pixels, which are bytes in a mask
    u32 address;
};

// clang-format off
struct setRenderTarget      { enum { ID = 0 };  Point origin; Pixels target; };
struct clearSurface         { enum { ID = 1 };  Colour colour; };
struct pushOffset           { enum { ID = 2 };  Point by; };
// An empty struct still has a sizeof of 1. size_of answers 0 for it instead, so records such as
// this one are the ID word alone, 4 bytes.
struct popOffset            { enum { ID = 3 }; };
struct pushChildClipRect    { enum { ID = 4 };  Rect rect; };
struct popClipRect          { enum { ID = 5 }; };
struct setStateWord         { enum { ID = 6 };  u32 word; };
struct setAlphaBlendMode    { enum { ID = 7 };  s32 mode; };
struct horzLine             { enum { ID = 8 };  s32 x, y, length; Colour colour; };
struct vertLine             { enum { ID = 9 };  s32 x, y, length; Colour colour; };
struct zeroRect             { enum { ID = 10 }; Rect rect; };
struct drawRect             { enum { ID = 11 }; Rect rect; s32 thickness; Colour colour; };
struct fillRect             { enum { ID = 12 }; Rect rect; Colour colour; };
// Unlike drawRect and fillRect, the rounded, XOR and gradient records are written without a check
// of their size, so their handlers can meet a width or height of zero or below.
struct drawRoundRect        { enum { ID = 13 }; Rect rect; s32 radius, thickness; Colour colour; };
struct fillRoundRect        { enum { ID = 14 }; Rect rect; s32 radius, sections; Colour colour; };
struct fillRoundCorner      { enum { ID = 15 }; Point at; s32 size, thickness, quadrant; Colour colour; };
struct drawRectXOR          { enum { ID = 16 }; Rect rect; s32 thickness; };
struct fillRectXOR          { enum { ID = 17 }; Rect rect; };
struct gradRect             { enum { ID = 18 }; Rect rect; s32 direction; Colour start, end; };
struct drawCircle           { enum { ID = 19 }; Point centre; s32 radius; Colour colour; };
struct fillCircle           { enum { ID = 20 }; Point centre; s32 radius; Colour colour; };
struct setBitmap            { enum { ID = 21 }; s32 kind; Pixels bitmap; Colour colour; s32 alpha; };
struct setBitmapTransform   { enum { ID = 22 }; s32 flags; };
struct blit                 { enum { ID = 23 }; Point to; };
struct subBlit              { enum { ID = 24 }; Point to; Rect from; };
struct repeatBlit           { enum { ID = 25 }; Rect rect; };
// The recorder writes 0 to `reserved` and the corner's width and height to `split`. The handler's
// byte count has to include the reserved word.
struct layoutBlit           { enum { ID = 26 }; u32 reserved; Rect rect; Point split; };
struct stretchBlit          { enum { ID = 27 }; Rect rect; };
struct readRenderTarget     { enum { ID = 28 }; Pixels to; Rect rect; };
// Packed by FontRef::word, the slot in the upper half: slot 2 with size index 5 is 0x00020005.
struct setFont              { enum { ID = 29 }; u32 font; };
struct drawChar             { enum { ID = 30 }; Point at; u32 code; Colour colour; };
struct setVectorFont        { enum { ID = 31 }; VectorFont font; };
struct drawVectorChar       { enum { ID = 32 }; FloatPoint at; u32 code; };
struct pushViewport         { enum { ID = 33 }; };
struct setViewport          { enum { ID = 34 }; Rect rect; };
struct popViewport          { enum { ID = 35 }; };
struct pushCoordSpace       { enum { ID = 36 }; };
struct setCoordSpace        { enum { ID = 37 }; float x0, x1, y0, y1; };
struct popCoordSpace        { enum { ID = 38 }; };
struct pushTransform        { enum { ID = 39 }; };
struct popTransform         { enum { ID = 40 }; };
struct setTransform         { enum { ID = 41 }; Matrix3x2 matrix; };
struct multTransform        { enum { ID = 42 }; Matrix3x2 matrix; };
struct setLineWidth         { enum { ID = 43 }; float width, fade; };
struct setPolygonFadeWidth  { enum { ID = 44 }; float width; };
struct setAntiAliasMode     { enum { ID = 45 }; s32 mode; };
// One byte of payload is padded to a word, so the record takes 8 bytes.
struct setTexturing         { enum { ID = 46 }; u8 on; };
struct setTextureFilterMode { enum { ID = 47 }; s32 mode; };
struct setTextureWrapMode   { enum { ID = 48 }; s32 mode; };
struct pushState            { enum { ID = 49 }; };
struct popState             { enum { ID = 50 }; };
struct setColour            { enum { ID = 51 }; Colour colour; };
// Already rounded up: 5 bytes of data are noted as 8, and the record takes 4 + 4 + 8 = 16 bytes.
// The handler has to count the data as well as this word, or the player would read the data as
// commands.
struct setData              { enum { ID = 52 }; u32 data_bytes; };  // they follow, whole words
// The address points into the setData record written just before this one, so it holds only until
// the buffer is reset and written again.
struct vertexData           { enum { ID = 53 }; s32 type; u32 address; };  // 0: it did not fit
struct indexData            { enum { ID = 54 }; s32 type; u32 address; };
struct draw                 { enum { ID = 55 }; s32 primitive, first, count; };
struct drawIndexed          { enum { ID = 56 }; s32 primitive, first, count; };
struct fillRect2D           { enum { ID = 57 }; float x0, x1, y0, y1; Colour colour; };
struct fillCircle2D         { enum { ID = 58 }; FloatPoint centre; float radius; Colour colour; };
// The data starts right after these two words, 12 bytes into the record, which is why it is
// aligned to 32 bits only.
struct drawAvatar           { enum { ID = 59 }; u32 callback, data_bytes; };  // as in setData
struct setProfileID         { enum { ID = 60 }; s32 section; };
struct printPixel           { enum { ID = 61 }; s32 x, y; };
// clang-format on

template <class Payload>
constexpr u32 size_of = std::is_empty_v<Payload> ? 0 : sizeof(Payload);

}  // namespace cmd

// Draws during playback, with the GR_ operations and never through Graphics. The data is aligned to 32 bits
// only.
using AvatarCallback = void (*)(GraphicsState* s, const void* data);

struct GraphicsCommand {
    const char* name;
    // The player rounds the answer up to whole words and adds it to its position. A wrong count
    // makes it take the next ID from the wrong place.
    u32 (*handler)(GraphicsState* s, const u8* payload);  // says how many bytes the payload has
};
const GraphicsCommand& graphics_command(u32 ID);

}  // namespace mv
