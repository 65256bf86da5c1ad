/*
 * Builds digital caption commands as bytes, wraps them in service blocks and packets, and feeds
 * these to a decoder in pairs. The decoder's grid is then turned into text and compared. Window
 * positions, text commands, skipped codes and repeated definitions are covered by one table, the
 * narrow picture by another. The last test mixes services and damaged packets.
 */
#include <gtest/gtest.h>

#include "captions/digital/dtv_decoder.h"
#include "tests/captions/grid_text.h"

namespace mv {
namespace {

// The defaults give a visible window of 2 rows and 8 columns in the top left corner.
struct Place {
    u8 vertical = 0, horizontal = 0, anchorPoint = 0, rows = 2, columns = 8, priority = 0;
    bool visible = true;
};
// The seven bytes of a window definition; rows and columns are sent less one, so neither may be 0.
Bytes window(u8 n, Place p = {}) {
    return {u8(0x98 + n), u8(p.visible << 5 | p.priority),       p.vertical,
            p.horizontal, u8(p.anchorPoint << 4 | (p.rows - 1)), u8(p.columns - 1),
            0x09};
}
Bytes text(const std::string& characters) { return bytes_of(characters); }

void send(DtvDecoder& decoder, const Bytes& packet) {
    // Only the first pair is marked as the start of a packet. The length must be even, as two
    // bytes are read at a time.
    for (u32 n = 0; n < packet.size(); n += 2) decoder.addPair(n == 0, packet[n], packet[n + 1]);
}

TEST(DigitalCaptions, DrawTheirWindows) {
    // Window 5 is hidden, so its text shows only after a command makes it visible.
    const Bytes two = window(0) + text("one") + window(5, {.vertical = 50, .visible = false}) + text("two");
    // Codes that must leave no trace, with x for their parameters. If one were skipped with the
    // wrong length, an x would show between the a and the b.
    const Bytes skipped = text(
        "\x90xx\x91xxx\x97xxxx\x8Dx\x8E\x93\x03\x11x\x19xx\x10\x07\x10\x08x\x10\x10xx\x10\x18xxx\x10\x80xxxx"
        "\x10\x88xxxxx\x10\x90\xC3xxx");
    // The wanted text gives row, column and characters of each run. Five units of position make
    // one cell: a window at 10, 10 starts at row 2, column 2, and its pen at 1, 3 then writes at
    // 3,5.
    const std::pair<Bytes, const char*> cases[] = {
        {text("no window\x92\1\1\r\b"), ""},
        {window(0, {70, 85}) + text("ab"), "13,17 ab|"},
        {window(0, {70, 105, 7, 3, 9}) + text("ab"), "12,17 ab|"},
        {window(0, {0x80 | 50, 99, 5, 3, 4}) + text("ab"), "6,38 ab|"},
        {window(0, {127, 255, 15, 16, 64}) + text("\x92\x0F\x29z!"), "14,41 z|"},
        {window(0) + text("123456789\rab\bc"), "0,0 12345678|1,0 ac|"},
        {window(0) + text("a\rb\rc"), "0,0 b|1,0 c|"},
        {window(0) + text("a\rbb\16c"), "0,0 a|1,0 c|"},
        {window(0) + text("a\rb\fc"), "0,0 c|"},
        {window(0) + text("\x92\1\3a") + window(0, {10, 10}) + text("b"), "3,5 ab|"},
        {window(0) + text("\x7F\xE9\xC9\xA7\x10\x39\x10\x20\x10\x32") + Bytes{0x18, 0x20, 0x14},
         "0,0 ♪éE_™|0,6 '—|"},
        {window(0, {.columns = 20}) + text("\xA1No!\xA0\xABs\xED\xBB c\x10\x3Cur 1\xBA 2\xAA"),
         "0,0 !No! \"sí\" cour 1° 2a|"},
        {window(0) + text("a") + skipped + text("b"), "0,0 ab|"},
        {two, "0,0 one|"},
        {two + text("\x89\x20\x80!"), "0,0 one!|10,0 two|"},
        {two + text("\x8A\x01"), ""},
        {two + text("\x8B\xFF"), "10,0 two|"},
        {two + text("\x88\x20\x89\x20!"), "0,0 one|10,3 !|"},
        {two + text("\x8C\x20\x89\x20!") + window(5, {50}) + text("?"), "0,0 one|10,0 ?|"},
        {two + text("\x8F\x89\xFF"), ""},
        {window(0, {.priority = 1}) + text("aa") + window(1, {.priority = 2}) + text("bbb") + window(2) +
             text("c"),
         "0,0 c|"},
        {window(0, {.columns = 16, .priority = 1}) + text("OLD CAPTION HERE") + window(1, {.columns = 5}) +
             text("NEW"),
         "0,0 NEW|0,5 APTION HERE|"},
        // Senders repeat their definitions.
        {window(0, {.visible = false}) + text("ab\x89\1") + window(0, {.visible = false}) + text("c"),
         "0,0 abc|"},
        {window(0) + text("ab\x8A\1") + window(0) + text("c"), ""},
        {window(0) + text("ab") + window(1, {20}) + text("cd") + window(0) + text("e") + window(0, {10}),
         "2,0 abe|4,0 cd|"},
    };
    for (const auto& c : cases) {
        for (const size_t block : {31, 1}) {  // commands are cut in two, too
            // A new decoder each time, so no window is left from the case before.
            DtvDecoder decoder;
            decoder.selectService(1);
            for (auto at = c.first.begin(); at < c.first.end();) {
                const auto end = at + std::min<size_t>(block, c.first.end() - at);
                // Passes on the old start and moves it to the end of this piece in one step.
                send(decoder, dtv_packet(dtv_block(1, {std::exchange(at, end), end})));
            }
            EXPECT_EQ(text_of(grid_of(decoder)), c.second) << "case " << &c - cases;
        }
    }
}

TEST(DigitalCaptions, StandInTheMiddleOfANarrowPicture) {
    // The grid has 42 columns and a narrow picture 32, which leaves 5 on each side. For the bottom
    // right, 155 / 5 is column 31, so 8 columns start at 24 and are shown from 29.
    const struct {
        Place place;
        u32 column;
    } cases[] = {
        {{70, 80, 7, 1, 32}, 5},         // bottom centre, in steps of a fifth of a column
        {{70, 0, 6, 1, 32}, 5},          // bottom left
        {{0x80 | 90, 50, 7, 1, 32}, 5},  // in per cent
        {{70, 155, 8, 1, 8}, 29},        // bottom right
        {{70, 0, 0, 1, 42}, 0},          // made for a wide picture
    };
    for (const auto& [place, column] : cases) {
        DtvDecoder decoder;
        decoder.selectService(1, /*narrow=*/true);
        // The reset command comes first, to show that the narrow setting outlives it.
        send(decoder, dtv_packet(dtv_block(1, text("\x8F") + window(0, place) + text("x"))));
        const std::string shown = text_of(grid_of(decoder));
        // Only the column matters here, so the row before the comma is cut off.
        EXPECT_EQ(shown.substr(shown.find(',')), "," + std::to_string(column) + " x|");
    }
}

TEST(DigitalCaptions, AreSortedByService) {
    DtvDecoder decoder;
    // Service numbers above 6 need the longer block header, which 9 and 63 put to use.
    decoder.selectService(9);
    const Bytes filling =
        dtv_block(6, Bytes(31, 'x')) + dtv_block(63, Bytes(31, 'x')) + dtv_block(1, Bytes(31, 'x'));
    const Bytes longest = dtv_packet(filling + dtv_block(9, window(0, {.columns = 32}) + Bytes(21, 'a')));
    // The fillings take 32, 33 and 32 bytes, the block for service 9 takes 30, and the packet's
    // own header makes it 128.
    ASSERT_EQ(longest.size(), 128u);
    send(decoder, longest);
    // One bit for each service that sent something, including those that were not selected.
    EXPECT_EQ(decoder.takeSeen(), 1u << 1 | 1 << 6 | 1 << 9 | u64(1) << 63);
    EXPECT_EQ(text_of(grid_of(decoder)), "0,0 " + std::string(21, 'a') + "|");

    for (u32 n = 0; n < 100; ++n) decoder.addPair(false, 0x21, 'x');  // of no packet
    Bytes cut = dtv_packet(dtv_block(9, text("\fb")) + dtv_block(9, text("lost")));
    // Keeps the packet header, the whole first block and a second block that is cut after one
    // letter; none of that second block may show.
    cut.resize(8);
    send(decoder, cut);
    // The zero byte ends the packet, so the block behind it is ignored.
    send(decoder, dtv_packet(dtv_block(9, text("c")) + Bytes{0} + dtv_block(9, text("after the end"))));
    // Reading the set has cleared it, so the services of the first packet are gone.
    EXPECT_EQ(decoder.takeSeen(), 1u << 9);
    EXPECT_EQ(text_of(grid_of(decoder)), "0,0 bc|");
}

}  // namespace
}  // namespace mv
