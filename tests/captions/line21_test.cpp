#include <gtest/gtest.h>

#include <random>

#include "captions/line21/line21_decoder.h"
#include "tests/captions/judge.h"

namespace mv {
namespace {

Bytes control(u8 first, u8 second) { return line21_control(first, second); }
Bytes text(const std::string& characters) { return line21_text(characters); }

// All of these are written for channel 1; on_channel() turns them into those of the others.
const Bytes LOAD = control(0x14, 0x20), BACKSPACE = control(0x14, 0x21), DELETE_REST = control(0x14, 0x24),
            ROLL_2 = control(0x14, 0x25), ROLL_3 = control(0x14, 0x26), ROLL_4 = control(0x14, 0x27),
            PAINT = control(0x14, 0x29), TEXT = control(0x14, 0x2A), ERASE = control(0x14, 0x2C),
            RETURN = control(0x14, 0x2D), ERASE_LOADED = control(0x14, 0x2E), SHOW = control(0x14, 0x2F),
            ROW_1 = control(0x11, 0x40), ROW_2 = control(0x11, 0x60), ROW_15 = control(0x14, 0x60);

// The same for another of the four channels.
Bytes on_channel(u32 channel, Bytes pairs) {
    // Expects pairs without parity, as the parity bit would change the upper half of the first
    // byte. Text pairs stay as they are. For channel 4, 0x14 0x25 becomes 0x15 and then 0x1D,
    // while the row code 0x14 0x60 becomes 0x1C, because only second bytes below 0x30 tell the
    // fields apart by 0x15.
    for (u32 n = 0; n < pairs.size(); n += 2) {
        if (pairs[n] >> 4 != 1) continue;
        if (channel > 2 && pairs[n] == 0x14 && pairs[n + 1] < 0x30) pairs[n] = 0x15;
        if (channel % 2 == 0) pairs[n] |= 8;
    }
    return pairs;
}

struct Line21 {
    explicit Line21(u32 channel = 1) { decoder.selectChannel(channel); }
    // Takes bytes that already have their parity, right or spoiled. Their number has to be even.
    void send_raw(u32 field, const Bytes& pairs) {
        for (u32 n = 0; n < pairs.size(); n += 2) decoder.addPair(field, pairs[n], pairs[n + 1]);
    }
    void send(u32 field, const Bytes& pairs) { send_raw(field, with_parity(pairs)); }
    std::string shown() const { return text_of(grid_of(decoder)); }

    // Stands before the decoder, which keeps to this store, so that it is made first and destroyed
    // last.
    XdsItemStore items;
    Line21Decoder decoder{items};
};

// Every call has a judge of its own, so nothing is left over from an earlier stream.
std::string judged(u32 channel, const Bytes& pairs) {
    Judge judge;
    const Bytes sent = with_parity(pairs + Bytes(8, 0));  // it shows a word that has not ended after a pause
    for (u32 n = 0; n < sent.size(); n += 2)
        judge.feed(VBI_SLICED_CAPTION_525, channel > 2 ? 284 : 21, &sent[n], 2);
    EXPECT_TRUE(vbi_fetch_cc_page(judge.decoder, &judge.page, channel, true));
    std::string all;
    for (u32 row = 0; row < 15; ++row) {
        for (u32 column = 0; column < 32; ++column) {
            // The page of libzvbi has a margin column at the left, so caption column 0 is found at
            // 1.
            const vbi_char& cell = judge.page.text[row * judge.page.columns + column + 1];
            all += letter(row, column, cell.unicode, cell.foreground);
        }
    }
    return all;
}

// Each stream goes to libzvbi once as channel 1 and once as channel 2, and then to our decoder as
// each of the four channels.
TEST(Line21, ShowsWhatTheJudgeShows) {
    Bytes every_row, every_character, every_colour, specials;
    for (u8 n = 0; n < 16; ++n) {
        // Sixteen values of n give 15 rows, as 0x10 has just one row and n = 1 would be its
        // second. The indent goes up in steps of four columns: n = 3 gives 0x11 0x76, which is row
        // 2 from column 12.
        if (n != 1)
            every_row = every_row + control(0x10 + n / 2, 0x50 + n % 2 * 0x20 + n % 7 * 2) + text("AB");
        // Each row starts in one colour and changes to another by a code within the row, taken in
        // the opposite order. At n = 3 the two are the same, 0x46 and 0x26.
        if (n < 7)
            every_colour = every_colour + control(0x11 + n, 0x40 + 2 * n) + text("ab") +
                           control(0x11, 0x2C - 2 * n) + text("cd");
        specials = specials + control(0x11, 0x30 + n);
    }
    for (u8 byte = 0x20; byte < 0x80; ++byte)
        every_character =
            every_character + (byte % 32 ? Bytes() : control(0x14 + byte / 32, 0x40)) + Bytes{byte};
    const auto lines = [](const std::string& names) {
        Bytes all;
        for (const char name : names) all = all + RETURN + text(std::string("Line ") + name);
        return all;
    };
    const std::pair<const char*, Bytes> cases[] = {
        {"rows and columns", LOAD + every_row + SHOW},
        {"characters", LOAD + every_character + ROW_1 + specials + SHOW},
        {"colours", LOAD + every_colour + SHOW},
        {"tabs", LOAD + ROW_2 + control(0x17, 0x23) + text("a") + control(0x17, 0x21) + text("b") + SHOW},
        {"the next is loaded", LOAD + ROW_1 + text("one") + SHOW + LOAD + ROW_2 + text("two")},
        {"and shown", LOAD + ROW_1 + text("one") + SHOW + LOAD + ROW_2 + text("two") + SHOW},
        {"or dropped", LOAD + ROW_1 + text("one") + ERASE_LOADED + ROW_2 + text("two") + SHOW},
        {"edited", LOAD + ROW_1 + text("abcdef") + BACKSPACE + text("x") + ROW_2 + text("ghijklmn") + ROW_2 +
                       text("op") + DELETE_REST + SHOW},
        {"painted", PAINT + ROW_1 + text("first ") + ROW_15 + text("second ")},
        {"two rows roll", ROLL_2 + ROW_15 + lines("ABCD")},
        {"four rows roll", ROLL_4 + ROW_15 + lines("ABCDEF")},
        {"higher up", ROLL_3 + control(0x16, 0x40) + lines("ABCD")},
    };
    for (const auto& [name, pairs] : cases) {
        SCOPED_TRACE(name);
        const std::string expected = judged(1, pairs);
        // Two empty results would agree as well, so the judge must have found something.
        EXPECT_NE(expected, "");
        EXPECT_EQ(judged(2, on_channel(2, pairs)), expected);
        for (u32 channel = 1; channel <= 4; ++channel) {
            Line21 line(channel);
            // All four channels are sent in turn, the first two in field 0 and the others in field
            // 1. Those not selected carry "another", which must not show up in the selected one.
            for (u32 sent = 1; sent <= 4; ++sent)
                line.send(sent > 2,
                          on_channel(sent, sent == channel ? pairs : PAINT + ROW_2 + text("another")));
            EXPECT_EQ(letters_of(grid_of(line.decoder)), expected) << "CC" << channel;
        }
    }
}

TEST(Line21, FollowsTheRulesOfEditing) {
    // A single pair, unlike BACKSPACE, which control() sends twice as a broadcast does.
    const Bytes once = {0x14, 0x21}, start = PAINT + ROW_1,
                three = ROLL_3 + text("a") + RETURN + text("b") + RETURN + text("c");
    // A command repeated at once counts as one: of three single backspaces the first and third
    // act, and "abcd" becomes "ab". Zeros between two make both act. At the right edge the cursor
    // stays in column 31, so d, e and f are overwritten by g. SHOW exchanges the two memories, so
    // the last one brings "a" back after "b". Three rolling rows with their base moved to row 1 do
    // not fit above it and take rows 0 to 2; growing to four then adds row 3 without losing "a".
    const std::pair<Bytes, const char*> cases[] = {
        {text("before any mode") + ROW_1 + text("too"), ""},
        {start + text("abcd") + once + once + once, "0,0 ab|"},
        {start + text("abcd") + once + Bytes{0, 0} + once, "0,0 ab|"},
        {start + text("abcdefgh") + control(0x11, 0x52) + DELETE_REST, "0,0 abcd|"},
        {start + text("ab") + ERASE + text("c"), "0,2 c|"},
        {start + control(0x11, 0x5E) + text("abcdefg"), "0,28 abcg|"},
        {start + text("a") + control(0x11, 0x39) + text("b") + control(0x11, 0x2E) + text("c"),
         "0,0 a|0,2 b c|"},
        {start + text("E") + control(0x12, 0x21), "0,0 E|"},
        {start + text("ab") + TEXT + text("no") + RETURN + ROW_2 + PAINT + text("cd"), "0,0 abcd|"},
        {start + text("ab") + TEXT + ERASE, ""},
        {start + text("ab") + ROLL_2 + text("c"), "14,0 c|"},
        {LOAD + ROW_1 + text("a") + SHOW + ROW_2 + text("b") + SHOW + LOAD + SHOW, "0,0 a|"},
        {three + ROLL_2, "13,0 b|14,0 c|"},
        {three + ROW_1, "0,0 a|1,0 b|2,0 c|"},
        {three + ROW_1 + ROLL_4 + RETURN + text("d"), "0,0 a|1,0 b|2,0 c|3,0 d|"},
    };
    for (const auto& c : cases) {
        Line21 line;
        line.send(0, c.first);
        EXPECT_EQ(line.shown(), c.second) << "case " << &c - cases;
    }
}

TEST(Line21, BadParitySpoilsACharacterButNoCommand) {
    Line21 line;
    Bytes pairs = with_parity(PAINT + ROW_1 + text("abcd") + BACKSPACE + ERASE);
    // Commands take four bytes and "abcd" stands at 8 to 11. Byte 9 spoils the b, which becomes a
    // block. Byte 13 spoils the first BACKSPACE, but its second copy still removes the d. Bytes 16
    // and 19 spoil both copies of ERASE, so nothing is erased.
    for (const u32 n : {9, 13, 16, 19}) pairs[n] ^= 0x80;
    line.send_raw(0, pairs);
    EXPECT_EQ(line.shown(), "0,0 a■c|");
}

TEST(Line21, NotesEachChannelThatIsThere) {
    // With channel 0 selected no captions are drawn, yet all channels are still noted.
    Line21 line(0);
    const auto seen_after = [&](u32 field, const Bytes& pairs) {
        line.send(field, pairs);
        // Taking the flags also clears them, so each call returns only what its own pairs brought.
        const Line21Decoder::Seen seen = line.decoder.takeSeen();
        return seen.xds << 8 | seen.text << 4 | seen.captions;
    };
    // Text before any command belongs to no channel yet.
    EXPECT_EQ(seen_after(0, text("whose?")), 0);
    for (u32 channel = 1; channel <= 4; ++channel) {
        // Text flags start at bit 4, so channel 1 gives 16, which is 8 << 1, and channel 4 gives
        // 128.
        EXPECT_EQ(seen_after(channel > 2, on_channel(channel, TEXT)), 8 << channel);
        // Text without a new command still counts for the channel and mode set last in its field.
        EXPECT_EQ(seen_after(channel > 2, text("more")), 8 << channel);
        EXPECT_EQ(seen_after(channel > 2, on_channel(channel, ROLL_2 + text("ab"))), 1 << (channel - 1));
        EXPECT_EQ(seen_after(channel > 2, {0, 0}), 0);
    }
    EXPECT_EQ(seen_after(1, xds_packet(9, 1, {0x41, 0x42})), 0x100);
    EXPECT_EQ(line.shown(), "");
}

// ---- XDS

TEST(Xds, CaptionsAndPacketsInterruptEachOther) {
    Line21 line(3);
    const Bytes name = xds_packet(1, 3, bytes_of("The News"));
    // The packet starts amid the caption, is broken off after "The " by PAINT, and goes on with 2,
    // 3: its start code plus one and the same type. After its end "ef" still joins the caption
    // without a new command.
    line.send(1, PAINT + ROW_1 + text("ab") + Bytes(name.begin(), name.begin() + 6) + Bytes{0, 0} + PAINT +
                     text("cd") + Bytes{2, 3} + Bytes(name.begin() + 6, name.end()) + text("ef"));
    // A packet in the first field is not taken, so the name stays.
    line.send(0, xds_packet(1, 3, bytes_of("Field 1")));
    EXPECT_EQ(line.shown(), "0,0 abcdef|");
    EXPECT_STREQ(line.items.items().programName, "The News");
}

std::string name_after(const Bytes& pairs) {
    XdsItemStore items;
    XdsAssembler assembler(items);
    for (u32 n = 0; n < pairs.size(); n += 2) assembler.addBytePair(pairs[n], pairs[n + 1]);
    // The length is limited to 32, the longest name that is taken, so no closing zero is needed.
    return {items.items().programName, strnlen(items.items().programName, 32)};
}

TEST(Xds, KeepsOnlyWholePackets) {
    const Bytes whole = xds_packet(1, 3, bytes_of("abcd")), head = {1, 3, 'a', 'b'};
    const Bytes rest(whole.begin() + 4, whole.end()), go_on = {2, 3};
    // The starts of five other packets, none of them finished. With the head before them six
    // packets are open at once.
    const Bytes five_others = {3, 1, 5, 1, 7, 1, 9, 1, 11, 1};
    // Six open packets are kept, and a seventh start pushes out the oldest. A start seen again
    // begins its packet anew. Data after an end, or after going on with a type that was never
    // started, is dropped. "abce" with the check sum of "abcd" leaves the earlier name, as do an
    // empty packet and one of class 3. A name of 32 characters is taken, one of 34 is dropped
    // whole.
    const std::pair<Bytes, std::string> cases[] = {
        {head + whole, "abcd"},
        {head + five_others + go_on + rest, "abcd"},
        {head + five_others + Bytes{13, 1} + go_on + rest, ""},
        {Bytes{13, 1} + five_others + whole, "abcd"},
        {head + Bytes{2, 4} + rest, ""},
        {rest + whole + rest + go_on + rest, "abcd"},
        {whole + head + Bytes{'c', 'e'} + Bytes(whole.end() - 2, whole.end()), "abcd"},
        {head + Bytes{0x10, 0x1F} + rest, "abcd"},
        {whole + xds_packet(1, 3, {}) + xds_packet(3, 3, bytes_of("later")), "abcd"},
        {whole + xds_packet(1, 3, bytes_of("x")), "x"},
        {xds_packet(1, 3, Bytes(32, 'y')), std::string(32, 'y')},
        {xds_packet(1, 3, Bytes(34, 'y')), ""},
    };
    for (const auto& c : cases) EXPECT_EQ(name_after(c.first), c.second) << "case " << &c - cases;
}

// Two packets at a time are cut into each other, and some are spoiled.
TEST(Xds, FindsThePacketsThatTheJudgeFinds) {
    // Static, because the callback for libzvbi is a plain function pointer and cannot capture
    // anything.
    static std::string found[2];  // the programme's name and the network's
    static u32 packets;
    vbi_xds_demux* judge = vbi_xds_demux_new(
        [](vbi_xds_demux*, const vbi_xds_packet* p, void*) -> vbi_bool {
            found[p->xds_class != VBI_XDS_CLASS_CURRENT].assign(p->buffer, p->buffer + p->buffer_size);
            // The count is also the return value, as libzvbi wants one other than zero for
            // success.
            return ++packets;
        },
        nullptr);
    Line21 line;
    std::mt19937 random(1);
    for (u32 round = 0; round < 500; ++round) {
        Bytes heads, tails;
        for (const auto& [start, type] : {std::pair<u8, u8>{1, 3}, {5, 1}}) {
            Bytes name(2 + random() % 29);
            for (u8& c : name) c = 'A' + random() % 26;
            Bytes packet = xds_packet(start, type, name);
            // One packet in four gets its first letter in lower case after the check sum was
            // worked out, so both sides have to drop it and keep the name from before.
            if (random() % 4 == 0) packet[2] ^= 0x20;
            // The cut is even, so no pair is torn, and lies between the start pair and the end
            // pair. Five letters, for example, allow cuts at 2, 4 and 6.
            const auto cut = packet.begin() + 2 + random() % (name.size() / 2 + 1) * 2;
            // Both heads go out before both tails, so the two packets are open at the same time.
            // Captions may stand between them.
            heads = heads + Bytes(packet.begin(), cut) + (random() % 2 ? PAINT + text("caption") : Bytes());
            tails = tails + Bytes{u8(start + 1), type} + Bytes(cut, packet.end());
        }
        const Bytes sent = with_parity(heads + tails);
        line.send_raw(1, sent);
        for (u32 n = 0; n < sent.size(); n += 2) vbi_xds_demux_feed(judge, &sent[n]);
        ASSERT_EQ(line.items.items().programName, found[0]) << round;
        ASSERT_EQ(line.items.items().networkName, found[1]) << round;
    }
    // Of 1000 packets about three in four are good. This shows that the judge really found
    // packets, as two empty names would agree too.
    EXPECT_NEAR(packets, 750, 60);
    vbi_xds_demux_delete(judge);
}

}  // namespace
}  // namespace mv
