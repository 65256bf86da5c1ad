/*
 * Checks the teletext decoder against libzvbi and against values worked out by hand. The Hamming
 * codes come first, as the packets for the other tests are protected by them. Packets of 42 bytes
 * are joined into one stream, sent one by one, and their error counts added up. The page that
 * results is looked at directly or drawn into a caption grid and read as text.
 */
#include <random>

#include "captions/teletext/wst_codes.h"
#include "captions/teletext/wst_decoder.h"
#include "captions/teletext/wst_drawing.h"
#include "tests/captions/judge.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

TEST(WstCodes, AgreeWithTheJudge) {
    for (u32 byte = 0; byte < 256; ++byte) {
        u32 errors = 0;
        const int nibble = decodeHamming84(byte, &errors), expected = vbi_unham8(byte);
        // One count holds two: an unreadable byte adds 1, and a corrected one adds 256. The judge
        // gives a negative value for the first.
        EXPECT_EQ(errors, expected < 0 ? 1u : vbi_ham8(expected) == byte ? 0u : 256u) << byte;
        EXPECT_TRUE(expected < 0 || (nibble == expected && toHamming8(nibble) == vbi_ham8(nibble))) << byte;
    }
    std::mt19937 random(1);
    for (u32 round = 0; round < 200'000; ++round) {
        const u32 data = random() & 0x3FFFF, sent = toHamming24(data);
        u32 word = sent, errors = 0;
        // None to three bits are flipped, and the same one may be hit twice, which undoes it.
        // Three flips can look like one error in another word, so the data is compared only where
        // the word arrived as sent.
        for (u32 flips = round % 4; flips; --flips) word ^= 1 << random() % 24;
        const u8 bytes[3] = {u8(word), u8(word >> 8), u8(word >> 16)};
        const int expected = vbi_unham24p(bytes);
        // A word that cannot be corrected gives all 18 bits set.
        ASSERT_EQ(decodeHamming2418(bytes, &errors), expected < 0 ? 0x3FFFFu : expected) << word;
        ASSERT_EQ(errors, expected < 0 ? 1u : word == sent ? 0u : 256u) << word;
        ASSERT_TRUE(word != sent || u32(expected) == data);
    }
}

class Teletext : public CardTest {
  protected:
    // The length has to be a multiple of 42, as each step reads a whole packet.
    u32 send(const Bytes& packets) {
        u32 errors = 0;
        for (u32 n = 0; n < packets.size(); n += 42)
            errors += decoder.processPacket((const WstPacket&)packets[n]);
        return errors;
    }
    CaptionGrid grid() const {
        CaptionGrid drawn;
        wst_draw_page(decoder.page(), drawn);
        return drawn;
    }
    static Bytes row(u32 number, const std::string& text) { return teletext_row(0x888, number, text); }

    WstDecoder decoder;
};

constexpr u32 ERASE = TELETEXT_ERASE, SUBTITLE = TELETEXT_SUBTITLE, SERIAL = TELETEXT_SERIAL;

TEST_F(Teletext, ShowsWhatTheJudgeShows) {
    std::string characters;
    for (u32 byte = 0x20; byte < 0x80; ++byte) characters += char(byte);
    // The escapes are octal: \13 starts a box and \12 ends it, each sent twice. Row 5 belongs to
    // another magazine, sent amid this page, and must not show up in it.
    const Bytes rows = row(1, "\13\13" + characters.substr(0, 32)) +
                       row(4, "\13\13" + characters.substr(32, 32)) + teletext_header(0x188) +
                       teletext_row(0x188, 5, "another magazine") + row(7, "\13\13" + characters.substr(64)) +
                       row(9, "out\13\13in\12\12out\13\13in again") +
                       row(12, "\13\13\1r\2g\3y\4b\5m\6c\7w\30hidden\2shown\21mosAIC\3end") +
                       row(20, "\15\6  \13\13Double\12\12") + row(22, "\15    \13\13height\12\12");
    for (u32 option = 0; option < 7; ++option) {
        for (const u32 kind : {0u, SUBTITLE}) {
            // The header of page 0x801 ends the page, which makes it complete for libzvbi. Row 15
            // after it must not be added.
            const Bytes packets = teletext_header(0x888, ERASE | kind | option << 12) + rows +
                                  teletext_header(0x801) + row(15, "another page");
            Judge judge;
            vbi_teletext_set_default_region(judge.decoder, 0);
            for (u32 n = 0; n < packets.size(); n += 42)
                judge.feed(VBI_SLICED_TELETEXT_B, 7, &packets[n], 42);
            ASSERT_TRUE(vbi_fetch_vt_page(judge.decoder, &judge.page, 0x888, VBI_ANY_SUBNO, VBI_WST_LEVEL_1,
                                          25, false));
            std::string expected;
            for (u32 line = 1; line <= 24; ++line) {
                for (u32 column = 0; column < 40; ++column) {
                    const vbi_char& cell = judge.page.text[line * judge.page.columns + column];
                    // Leaves out the lower halves of tall letters, what lies outside the boxes and
                    // what is concealed. Two teletext rows make one of the grid, so row 9 becomes
                    // (9 - 1) / 2 = 4.
                    if (cell.size != VBI_DOUBLE_HEIGHT2 && cell.opacity != VBI_TRANSPARENT_SPACE &&
                        !cell.conceal && vbi_is_print(cell.unicode))
                        expected += letter((line - 1) / 2, column, cell.unicode, cell.foreground);
                }
            }
            EXPECT_EQ(send(packets), 0u);
            EXPECT_EQ(letters_of(grid()), expected) << "option " << option << ", control bits " << kind;
        }
    }
    // In row 9 "out" takes columns 0 to 2 and the two box codes 3 and 4, so "in" starts at 5. The
    // second box starts its text at 14 in the same way.
    EXPECT_NE(text_of(grid()).find("|4,5 in|4,14 in again|"), std::string::npos) << text_of(grid());
}

TEST_F(Teletext, APageLastsUntilAHeaderWithAnotherNumber) {
    // Another subcode or other control bits do not end a page. A header of another magazine ends
    // it only in serial mode, and an unreadable header never does here.
    const struct {
        u32 mode;
        Bytes between;
        bool ends;
    } cases[] = {
        {0, teletext_header(0x888, 0, 0x3F7F), false},
        {0, teletext_header(0x888, 1 << 5), false},
        {0, teletext_header(0x889), true},
        {0, teletext_header(0x188), false},
        {0, teletext_packet(8, 0, hamming_8_4({9, 8, 0, 0, 0, 0, 0}) + Bytes{1}), false},  // not readable
        {SERIAL, teletext_header(0x188, SERIAL), true},
        {SERIAL, teletext_header(0x888, SERIAL, 1), false},
    };
    for (const auto& c : cases) {
        // Magazine 8 is sent as 0, so this is page 0x888. Watching it anew also drops the page of
        // the case before.
        decoder.watch(0x088);
        // "early" comes before the header and must not be stored. "two" comes after the packet in
        // question and is shown only if the page still goes on.
        send(row(5, "early") + teletext_header(0x888, c.mode) + row(1, "\13one") + c.between +
             row(3, "\13two"));
        EXPECT_EQ(decoder.watcher().complete, c.ends) << &c - cases;
        EXPECT_EQ(text_of(grid()), c.ends ? "0,1 one|" : "0,1 one|1,1 two|") << &c - cases;
    }
}

TEST_F(Teletext, StoresRowsLinksAndTripletsAndCountsErrors) {
    const WstPage& page = decoder.page();
    const auto triplets = [](std::initializer_list<u32> values) {
        Bytes bytes;
        for (const u32 value : values) vbi_ham24p(&*bytes.insert(bytes.end(), 3, 0), value);
        return bytes;
    };
    const auto links = [](u8 designation, const Bytes& first) {
        return teletext_packet(3, 27, hamming_8_4({designation}) + first + hamming_8_4(Bytes(30, 0)));
    };
    decoder.watch(0x345);
    EXPECT_EQ(send(teletext_header(0x345, ERASE | SUBTITLE, 0x1234)), 0u);
    // Page number in the upper half, subcode in the lower.
    EXPECT_EQ(packHeaderPageId(page), 0x03451234u);

    Bytes spoiled = teletext_row(0x345, 24, "abc");
    // A letter with bad parity becomes a space and adds 256. One wrong bit in the address is
    // corrected and adds another 256. With two wrong bits the address is unreadable, so the packet
    // is dropped and counts as 1 alone.
    spoiled[3] ^= 1;
    EXPECT_EQ(send(spoiled), 256u);
    spoiled[1] ^= 4;
    EXPECT_EQ(send(spoiled), 512u);
    spoiled[1] ^= 1;
    EXPECT_EQ(send(spoiled), 1u);
    EXPECT_EQ(std::string((const char*)page.text[24], 4), "a c ");

    // Page 12 and subcode 3456, lowest digit first. The two eights are magazine bits that are
    // applied to the page's own magazine: 3 ^ 5 = 6.
    const Bytes link = hamming_8_4({2, 1, 6, 5 | 8, 4, 3 | 8});
    // Designation 4 leaves the links at the value for none, 0x80000000, whereas 3 sets them. An
    // unreadable first link then leaves the stored one alone, while links of zeros point to page 0
    // of the same magazine.
    EXPECT_EQ(send(links(4, link)), 0u);
    EXPECT_EQ(page.links[0], 0x80000000u);
    EXPECT_EQ(send(links(3, link)), 0u);
    EXPECT_EQ(send(links(0, Bytes{1} + hamming_8_4(Bytes(5, 0)))), 1u);
    EXPECT_EQ(page.links[0], (3u ^ 5) << 24 | 0x123456);
    EXPECT_EQ(page.links[5], 0x03000000u);

    EXPECT_EQ(send(teletext_packet(
                  3, 26, hamming_8_4({15}) + triplets({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 0x2ABCD}))),
              0u);
    EXPECT_EQ(page.enhancements[15][12], 0x2ABCDu);
    // The 5 of 0x35 is kept. Neither designation 1 nor a packet with an unreadable second triplet
    // may replace it.
    send(teletext_packet(3, 28, hamming_8_4({0}) + triplets({0x35, 0})));
    send(teletext_packet(3, 28, hamming_8_4({1}) + triplets({6, 0})));
    send(teletext_packet(3, 28, hamming_8_4({0}) + triplets({7}) + Bytes{0, 0, 0}));
    EXPECT_EQ(page.pageCoding, 5);

    // A header for the same page keeps all that was stored, unless it has the erase bit.
    send(teletext_header(0x345));
    EXPECT_EQ(page.text[24][0], 'a');
    send(teletext_header(0x345, ERASE));
    EXPECT_TRUE(page.text[24][0] == ' ' && page.links[0] == 0x80000000u && page.pageCoding == 0);
}

// Its last two bytes are the CRC, worked out bit by bit; `hidden` is a continuity indicator within them.
Bytes independent_data(u8 type, const Bytes& address, u8 gpi, u8 hidden) {
    // Bits of the type tell which optional bytes follow: bit 1 puts one behind the address, bits 2
    // and 3 one each before the data.
    const Bytes head = hamming_8_4(Bytes{type, u8(address.size())} + address) + Bytes(type >> 1 & 1, 0x5A);
    Bytes packet = teletext_packet(
        8, 31, head + Bytes((type >> 2 & 1) + (type >> 3), 0x07) + hamming_8_4({gpi, u8(gpi >> 4)}));
    u32 crc = 0;
    // The check covers everything behind the head up to byte 39, lowest bit of each byte first.
    for (u32 bit = 8 * (2 + head.size()); bit < 8 * 40; ++bit)
        crc = crc >> 1 ^ ((crc ^ packet[bit / 8] >> bit % 8) & 1 ? 0x8940 : 0);
    packet[40] = crc ^ hidden;
    packet[41] = crc >> 8 ^ hidden;
    return packet;
}

TEST_F(Teletext, TakesGpisFromIndependentDataWithAGoodCheck) {
    const auto gpis = [&] {
        u32 bits = 0;
        for (u32 n = 0; n < 8; ++n) bits |= decoder.getGpi(n) << n;
        return bits;
    };
    for (u8 type = 0; type < 16; type += 2) {
        // The two upper bits are set but are no GPIs, so only the lower six may come back.
        const u8 sent = 0xC0 | (4 * type + 1);
        Bytes packet = independent_data(type, Bytes(type / 2, 9), sent, type & 4 ? 0 : 0x33);
        EXPECT_EQ(send(packet), 0u);
        EXPECT_TRUE(decoder.isGpiValid());
        // Spoils the check in the way that suits the type. With bit 2 set, the indicator has a
        // byte of its own and none may be hidden in the CRC. Without it any hidden value would
        // pass, so a data bit is flipped instead. The old GPIs then stay but are no longer valid.
        packet = independent_data(type, {}, 0, type & 4 ? 0x33 : 0);
        packet[30] ^= type & 4 ? 0 : 1;
        EXPECT_EQ(send(packet), 1u);
        EXPECT_FALSE(decoder.isGpiValid());
        EXPECT_EQ(gpis(), sent & 63u);
    }
    run([&] {
        clear_console();
        wst_debug_gpi = wst_debug_headers = true;
        send(independent_data(4, {}, 0x23, 0) + teletext_header(0x8A1));
        // The GPIs are printed from the lowest on, so 0x23 reads 110001.
        EXPECT_EQ(lines(), "P31: 110001\ngot WST page: 0a1\n");
    });
}

}  // namespace
}  // namespace mv
