/*
 * Records graphics commands into a buffer of fixed size and checks both the words written and what
 * comes of playing them. begin starts a recording, the Graphics calls append an ID word and its
 * arguments, and played or flush runs the handlers over the result. The same global buffer and
 * playback state serve both sides, so each recording has to start afresh. Much of the code is
 * about limits: arguments that are clamped or dropped, records that do not fit, a corrupt ID and
 * calls that must panic.
 */
#include <cstring>

#include "libvisout/src/oxu/graphics_kernel.h"
#include "libvisout/src/oxu/graphics_routines.h"
#include "tests/support/video/drawing_test.h"

namespace mv {
namespace {

using G = Graphics;
constexpr Colour W = Colour::WHITE;
const std::string OVERFLOW_MESSAGE = "Error: graphics command buffer overflow!\n";

struct CommandBufferTest : DrawingTest {
    // Fills the buffer with one setData record so that the given number of bytes stays free. The 8
    // is that record's own ID and size words, so at least bytes + 8 must be free beforehand.
    static void leave_room(u32 bytes) {
        G::setData(CommandBuffer::SIZE - command_buffer.position - bytes - 8, nullptr);
    }

    static std::vector<u32> words_of(const std::function<void()>& record) {
        command_buffer.reset();
        record();
        const u32* words = reinterpret_cast<const u32*>(command_buffer.data);
        return {words, words + command_buffer.position / 4};
    }
};

TEST_F(CommandBufferTest, EachHandlerTakesItsRecordsLength) {
    // The number of argument bytes each handler consumes, without the ID word. Playback advances
    // by it, so a wrong length would make the next argument be read as an ID. Entry 12, fillRect,
    // is 20: a rectangle of 16 bytes and a colour of 4.
    const u32 lengths[GC_NUM_OF_GRAPHICS_COMMANDS] = {
        24, 4, 8, 0,  16, 0,  4,  4,  16, 16, 16, 24, 20, 28, 28, 24, 20, 16, 28, 16, 16,
        28, 4, 8, 24, 16, 28, 16, 32, 4,  16, 8,  12, 0,  16, 0,  0,  16, 0,  0,  0,  24,
        24, 8, 4, 4,  1,  4,  4,  0,  0,  4,  4,  8,  8,  12, 12, 20, 16, 8,  4,  8};
    run([&] {
        for (u32 ID = 0; ID < GC_NUM_OF_GRAPHICS_COMMANDS; ++ID) {
            // 32 bytes cover the longest entry of the table, and the alignment lets handlers read
            // whole words.
            alignas(u32) const u8 zeros[32] = {};
            command_buffer.reset();
            // The drawAvatar handler calls a function found in its record, so zeros would not do.
            // A real record is made for it, and its payload starts 4 bytes in, after the ID.
            G::drawAvatar([](GraphicsState*, const void*) {}, 0, nullptr);
            const u8* payload = ID == cmd::drawAvatar::ID ? command_buffer.data + 4 : zeros;
            EXPECT_EQ(graphics_command(ID).handler(&playback_state, payload), lengths[ID]) << ID;
        }
    });
}

TEST_F(CommandBufferTest, ArgumentsAreCheckedAndConverted) {
    // The words each call must leave in the buffer, ID first. An empty list means that the call
    // records nothing, as for a width of 0.
    const std::pair<std::function<void()>, std::vector<u32>> cases[] = {
        {[] {
             G::fillRect({1, 2, 0, 4}, W);
         },
         {}},
        {[] { G::fillRectColour(1, 2, 3, -4, W); }, {}},
        {[] {
             G::drawRect({1, 2, 3, 4}, 0, W);
         },
         {}},
        {[] {
             G::horzLine(1, 2, 0, W);
             G::vertLine(1, 2, -1, W);
         },
         {}},
        {[] {
             // A negative width is recorded as 0 and the push is kept, since a later pop would
             // otherwise remove somebody else's clip.
             G::pushChildClipRect({1, 2, -5, 4});
         },
         {4, 1, 2, 0, 4}},
        {[] {
             G::setViewport({1, 2, 3, -4});
         },
         {34, 1, 2, 3, 0}},
        {[] {
             // The pitch of a coloured bitmap goes from bytes to pixels, 2560 / 4 = 640, and an
             // alpha that is too large stops at 255. The mask in the next case has a byte for a
             // pixel, so its pitch of 641 stays.
             G::setBitmap(BITMAP_ALPHA, {6, 7, 2560, nullptr}, u32(-1), W);
         },
         {21, 1, 6, 7, 640, 0, W.word, 255}},
        {[] {
             G::setBitmap(BITMAP_MASK, {6, 7, 641, nullptr}, 9, W);
         },
         {21, 2, 6, 7, 641, 0, W.word, 9}},
        {[] {
             // Both halves of the font share a word: 3 in the upper 16 bits, 5 in the lower.
             G::setFont({3, 5});
         },
         {29, 0x30005}},
        {[] {
             // The scope records its section number on entry and 0 when it ends, around whatever
             // is recorded between.
             const GraphicsProfileScope scope(1);
             G::setStateWord(7);
         },
         {60, 1, 6, 7, 60, 0}},
    };
    run([&] {
        for (const auto& c : cases) EXPECT_EQ(words_of(c.first), c.second) << "case " << &c - cases;
    });
}

TEST_F(CommandBufferTest, BlocksArePaddedButOnlyTheCallersBytesAreRead) {
    run([] {
        const std::vector<u8> exact = {1, 2, 3, 4, 5, 6};  // the sanitizer watches its end
        begin(1, 1);
        G::indexData(INDEX_16, 3, exact.data());
        // An ID word, a size word, and 3 indices of 2 bytes, whose 6 bytes are padded to 8.
        EXPECT_EQ(command_buffer.bytes_per_id[cmd::setData::ID], 4 + 4 + 8u);
        // Static, so that the callback can reach it without a capture and stay a plain function
        // pointer.
        static u8 seen[5];
        G::drawAvatar([](GraphicsState*, const void* data) { std::memcpy(seen, data, 5); }, 5, &exact[1]);
        // Recorded behind a payload of 5 bytes, so its output shows that playback stepped over the
        // padding correctly.
        G::printPixel(0, 0);
        G::flush();
        EXPECT_EQ(std::vector(seen, seen + 5), (std::vector<u8>{2, 3, 4, 5, 6}));
        EXPECT_TRUE(printed("pixel[0,0]"));
    });
}

TEST_F(CommandBufferTest, WhatDoesNotFitIsDroppedAndReportedOnce) {
    run([&] {
        clear_console();
        begin(3, 1);
        // An exact fit: 4 bytes of ID, 16 of rectangle and 4 of colour.
        leave_room(24);
        G::fillRectColour(0, 0, 1, 1, W);
        EXPECT_EQ(played(), "#..");
        EXPECT_EQ(lines(), "");

        begin(3, 1);
        // Now the fill is 4 bytes short, but the line after it needs 20 and still goes in. That
        // leaves no room for popState, so two records are lost and one message is due.
        leave_room(20);
        G::fillRectColour(0, 0, 1, 1, W);
        G::horzLine(1, 0, 1, W);
        G::popState();
        EXPECT_EQ(played(), ".#.");
        G::flush();
        EXPECT_EQ(lines(), OVERFLOW_MESSAGE);

        // The sole source of the second message: the buffer is still full after the flush, and the
        // begin that follows must not forget the loss.
        G::popState();
        begin(3, 1);
        G::flush();
        EXPECT_EQ(lines(), OVERFLOW_MESSAGE + OVERFLOW_MESSAGE) << "a new recording hid it";
    });
}

TEST_F(CommandBufferTest, ADrawWhoseDataDidNotFitDrawsNothing) {
    const std::vector<FloatPoint> many(2000, {1, 1});
    const std::vector<u8> indices(9000, 1);
    const FloatPoint square[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const u8 corners[] = {0, 1, 2, 3};
    run([&] {
        begin(1, 1);
        // Good vertices and indices come first. If a failed upload left them in force, the draws
        // below would light the pixel with them.
        G::vertexData(VERTEX_PLAIN, 4, square);
        G::indexData(INDEX_8, 4, corners);
        leave_room(200);
        G::indexData(INDEX_8, 9000, indices.data());
        G::drawIndexed(PRIMITIVE_QUADS, 0, 9000);
        G::vertexData(VERTEX_PLAIN, 2000, many.data());
        G::draw(PRIMITIVE_QUADS, 0, 2000);
        G::vertexData(VERTEX_PLAIN, 0x20000000, square);  // 0 bytes, counted in 32 bits
        G::draw(PRIMITIVE_QUADS, 0, 4);
        // The callback fails the test if it runs at all, since its data cannot have been recorded.
        G::drawAvatar([](GraphicsState*, const void*) { ADD_FAILURE(); }, 9000, indices.data());
        EXPECT_EQ(G::allocAvatar(nullptr, 9000), nullptr);
        EXPECT_EQ(played(), ".");
        EXPECT_EQ(command_buffer.max_bytes_used, command_buffer.position);
    });
}

TEST_F(CommandBufferTest, ACorruptIDEndsThePlayback) {
    run([&] {
        begin(2, 1);
        G::horzLine(0, 0, 1, W);
        const u32 corrupt = 62;
        // write panics on an unknown ID, so a valid record is made and its ID word, just before
        // the returned payload, is overwritten. 62 is one past the last ID.
        std::memcpy(command_buffer.write(cmd::popState::ID, 0) - 4, &corrupt, 4);
        G::horzLine(1, 0, 1, W);
        clear_console();
        EXPECT_EQ(played(), "#.");
        EXPECT_EQ(lines(), "error found in func:processGraphicsCommands  pos:52 ID:62\n");
        // Replaces the corrupt recording, so that nothing plays it again.
        begin(2, 1);
    });
}

TEST_F(CommandBufferTest, PixelsArePrintedWithoutTheOffset) {
    run([] {
        begin(2, 2, {1, 1});
        // The origin (1, 1) is taken off, so the line at (2, 1) lands on pixel (1, 0). printPixel
        // takes that final position as it is.
        G::horzLine(2, 1, 1, Colour::ORANGE);
        for (Point p : {Point{1, 0}, {2, 0}, {0, -1}}) G::printPixel(p.x, p.y);
        clear_console();
        G::flush();
        EXPECT_EQ(lines(),
                  "pixel[1,0] = FF660080\npixel[2,0] = out of bounds\npixel[0,-1] = out of bounds\n");
    });
}

TEST_F(CommandBufferTest, TheProfileIsPrintedAndCleared) {
    run([] {
        EXPECT_TRUE(G::init());
        begin(1, 1);
        G::flush();
        // The fields are calls, bytes and time. Percentages are shares of the summed time: 2 of 3
        // prints as 67. The maximum of 28 is not set here but comes from the recording above.
        G::profile.commands[12] = {2, 48, 2};
        G::profile.commands[61] = {1, 12, 1};
        G::profile.sections[1] = {4, 0, 3};
        clear_console();
        G::dumpProfile();
        EXPECT_EQ(lines(),
                  "BEGIN GRAPHICS PROFILE\n"
                  "  number of graphics commands submitted: 3\n"
                  "  amount of command buffer mem used: 60\n"
                  "  max command buffer mem used: 28\n"
                  "  total drawing time: 3\n\n"
                  "    fillRect - calls: 2, mem: 48 time: 2 percent: 67\n"
                  "    printPixel - calls: 1, mem: 12 time: 1 percent: 33\n\n"
                  "    ID 1 - calls: 4 time: 3 percent: 100\n"
                  "END GRAPHICS_PROFILE\n");
        clear_console();
        G::dumpProfile();
        EXPECT_FALSE(printed("calls:"));
    });
}

struct Misuse {
    const char *name, *message;
    void (*commit)();
};
// GoogleTest finds this by argument lookup and names a failing case with it, instead of dumping
// the bytes of the struct.
void PrintTo(const Misuse& misuse, std::ostream* out) { *out << misuse.name; }
struct GraphicsMisuse : DrawingTest, testing::WithParamInterface<Misuse> {};

TEST_P(GraphicsMisuse, Panics) {
    expect_panic("abort", GetParam().commit);
    EXPECT_TRUE(printed(GetParam().message)) << console();
}

const Misuse misuses[] = {
    {"RecordingInPlayback", "!read_mode",
     [] {
         // The callback runs during playback, when recording is forbidden, so the panic comes from
         // the flush and not from the drawAvatar call.
         G::drawAvatar([](GraphicsState*, const void*) { G::popState(); }, 0, nullptr);
         G::flush();
     }},
    {"UnknownID", "ID < GC_NUM_OF_GRAPHICS_COMMANDS", [] { command_buffer.write(62, 4); }},
    {"UnknownVertex", "Graphics Error: unknown vertex type!", [] { G::vertexData(3, 0, nullptr); }},
    {"FifthTarget", "s->num_render_targets < MAX_NUM_RENDER_TARGETS",
     [] {
         // Calls the handler directly on the playback state, with no recording in between.
         for (int i = 0; i < 5; ++i) GR_pushRenderTarget(&playback_state, 0, 0, {});
     }},
    {"NoTargetToPop", "s->num_render_targets > 0", [] { GR_popRenderTarget(&playback_state); }},
};
INSTANTIATE_TEST_SUITE_P(Each, GraphicsMisuse, testing::ValuesIn(misuses));

}  // namespace
}  // namespace mv
