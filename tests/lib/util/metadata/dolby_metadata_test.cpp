/*
 * Builds Dolby metadata streams byte by byte, parses them and compares the unpacked fields with
 * bits picked from the payload by hand. A stream holds up to two blocks, each a sync pair, a
 * header and a chain of segments with checksums. The helpers block, add_segment and joined compose
 * streams, and parsed fills the result with 0xEE first, so that a field the parser leaves alone
 * can be told from one it sets to 0. Further tests rewrite dialogue levels in place and check the
 * limit on a chain's length.
 */
#include "lib/util/metadata/dolby_metadata.h"

#include <vector>

#include "tests/support/card_test.h"

namespace mv {
namespace {

using Bytes = std::vector<u8>;

// The sync pair of block k and its header; the id of the first segment comes next.
Bytes block(int k) {
    Bytes bytes = {u8(k ? 0x3F : 0xCF), u8(k ? 0xF3 : 0xFC)};
    // The header's fields lie half a byte off: after the version nibble 1 come AB, 2345 and 6789.
    bytes.insert(bytes.end(), {0x1A, 0xB2, 0x34, 0x56, 0x78, 0x90, 0xFF});
    return bytes;
}

// Size, payload and checksum add up to 0 modulo 256; the id isn't part of the sum. For the payload
// 28 07 the sum is 2 + 0x28 + 0x07 = 0x31 and the checksum 0xCF. An error other than 0 spoils it.
void add_segment(Bytes& stream, u8 id, const Bytes& payload, u8 error = 0) {
    u8 sum = u8(payload.size());
    for (u8 byte : payload) sum = u8(sum + byte);
    stream.push_back(id);
    stream.push_back(u8(payload.size()));
    stream.insert(stream.end(), payload.begin(), payload.end());
    stream.push_back(u8(error - sum));
}

Bytes joined(Bytes a, const Bytes& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// The vector has exactly the stream's bytes, so that the sanitizer sees a read past them.
DolbyMetadata parsed(const Bytes& stream) {
    DolbyMetadata metadata;
    memset(&metadata, 0xEE, sizeof metadata);
    dolby_metadata_parse(stream.data(), u32(stream.size()), &metadata);
    return metadata;
}

// The expectations below cut fields out of these bytes, highest bit first. A field may cross a
// byte: dialnorm takes the last bit of 0xB7 and the upper half of 0x4C, which makes 16 + 4 = 20.
const Bytes p = {0x9D, 0x5E, 0xB7, 0x4C, 0xE9, 0x36, 0xDB, 0x71,
                 0xAE, 0xC5, 0x5A, 0x93, 0x6D, 0xB8, 0x27, 0xF4};

TEST(DolbyMetadata, ProgramsAreUnpackedInBothForms) {
    Bytes stream = block(0);
    add_segment(stream, 3, p);
    add_segment(stream, 5, p);
    // An id of 0 ends the chain. It is stored in the entry after the last segment but isn't
    // counted.
    stream.push_back(0);
    const DolbyMetadata metadata = parsed(stream);
    const DolbyBlock& found = metadata.blocks[0];
    EXPECT_EQ(found.version, 1u);
    EXPECT_EQ(found.headerA, 0xABu);
    EXPECT_EQ(found.headerB, 0x2345u);
    EXPECT_EQ(found.headerC, 0x6789u);
    ASSERT_EQ(found.segmentCount, 2u);
    EXPECT_EQ(found.segments[1].size, 16u);
    EXPECT_EQ(found.segments[2].id, 0u);
    EXPECT_EQ(metadata.blocks[1].version, 0u);
    EXPECT_EQ(metadata.blocks[1].segmentCount, 0u);

    // Ids 3 and 5 share one layout except for 30 bits, from the last bit of p[5] to bit 3 of p[9].
    // Id 3 holds the extended mix fields there, id 5 two time codes, and the fields of the other
    // form keep their 0xEE. Both forms continue at p[9] & 7.
    const DolbyProgram &with = found.segments[0].program, &without = found.segments[1].program;
    EXPECT_EQ(with.xbsi, 1);
    EXPECT_EQ(with.xbsi1e, p[5] & 1);
    EXPECT_EQ(with.dmixmod, p[6] >> 6);
    EXPECT_EQ(with.ltrtcmixlev, p[6] >> 3 & 7);
    EXPECT_EQ(with.ltrtsurmixlev, p[6] & 7);
    EXPECT_EQ(with.lorocmixlev, p[7] >> 5);
    EXPECT_EQ(with.lorosurmixlev, p[7] >> 2 & 7);
    EXPECT_EQ(with.xbsi2e, p[7] >> 1 & 1);
    EXPECT_EQ(with.dsurexmod, (p[7] & 1) << 1 | p[8] >> 7);
    EXPECT_EQ(with.dheadphonmod, p[8] >> 5 & 3);
    EXPECT_EQ(with.adconvtyp, p[8] >> 4 & 1);
    EXPECT_EQ(with.timecod1, 0xEEEE);

    EXPECT_EQ(without.xbsi, 0);
    EXPECT_EQ(without.timecod1e, p[5] & 1);
    EXPECT_EQ(without.timecod1, p[6] << 6 | p[7] >> 2);
    EXPECT_EQ(without.timecod2e, p[7] >> 1 & 1);
    EXPECT_EQ(without.timecod2, (p[7] & 1) << 13 | p[8] << 5 | p[9] >> 3);
    EXPECT_EQ(without.dmixmod, 0xEEEE);

    for (const DolbyProgram& both : {with, without}) {
        EXPECT_EQ(both.program, p[0] >> 3);
        EXPECT_EQ(both.bsmod, p[1] >> 3 & 7);
        EXPECT_EQ(both.acmod, p[1] & 7);
        EXPECT_EQ(both.cmixlev, p[2] >> 6);
        EXPECT_EQ(both.surmixlev, p[2] >> 4 & 3);
        EXPECT_EQ(both.dsurmod, p[2] >> 2 & 3);
        EXPECT_EQ(both.lfeon, p[2] >> 1 & 1);
        EXPECT_EQ(both.dialnorm, (p[2] & 1) << 4 | p[3] >> 4);
        EXPECT_EQ(both.langcode, p[3] >> 3 & 1);
        EXPECT_EQ(both.langcod, (p[3] & 7) << 5 | p[4] >> 3);
        EXPECT_EQ(both.audprodie, p[4] >> 2 & 1);
        EXPECT_EQ(both.mixlevel, (p[4] & 3) << 3 | p[5] >> 5);
        EXPECT_EQ(both.roomtyp, p[5] >> 3 & 3);
        EXPECT_EQ(both.cprtb, p[5] >> 2 & 1);
        EXPECT_EQ(both.origbs, p[5] >> 1 & 1);
        EXPECT_EQ(both.hpfon << 2 | both.bwlpfon << 1 | both.lfelpfon, p[9] & 7);
        EXPECT_EQ(both.sur90on << 3 | both.suratton << 2 | both.rfpremphon << 1 | both.compre, p[10] >> 4);
        EXPECT_EQ(both.compr, (p[10] & 15) << 4 | p[11] >> 4);
        EXPECT_EQ(both.dynrnge, p[11] >> 3 & 1);
        EXPECT_EQ(both.dynrng1, (p[11] & 7) << 5 | p[12] >> 3);
        EXPECT_EQ(both.dynrng2, (p[12] & 7) << 5 | p[13] >> 3);
        EXPECT_EQ(both.dynrng3, (p[13] & 7) << 5 | p[14] >> 3);
        EXPECT_EQ(both.dynrng4, (p[14] & 7) << 5 | p[15] >> 3);
    }
}

TEST(DolbyMetadata, OtherSegments) {
    Bytes stream = block(1);
    add_segment(stream, 1, p);
    add_segment(stream, 2, p);
    add_segment(stream, 6, p);
    add_segment(stream, 9, p);
    // The bytes in front contain halves of sync pairs: CF 3F and 3F 3F don't match, and the pair
    // 3F F3 begins at the very next byte. The search must advance one byte at a time to find it.
    const DolbyBlock found = parsed(joined({0, 0xCF, 0x3F}, stream)).blocks[1];
    ASSERT_EQ(found.segmentCount, 4u) << "the stream may end right after a segment";
    const DolbyConfig& config = found.segments[0].config;
    EXPECT_EQ(config.programConfig, p[0] >> 2);
    EXPECT_EQ(config.frameRateCode, (p[0] & 3) << 2 | p[1] >> 6);
    EXPECT_EQ(config.timeCode1, u32(p[2] & 3) << 30 | p[3] << 22 | p[4] << 14 | p[5] << 6 | p[6] >> 2);
    EXPECT_EQ(config.timeCode2, u32(p[6] & 3) << 30 | p[7] << 22 | p[8] << 14 | p[9] << 6 | p[10] >> 2);
    EXPECT_EQ(found.segments[1].config.programConfig, p[0] >> 2);
    // Id 2 is the configuration without time codes, so these keep the fill pattern.
    EXPECT_EQ(found.segments[1].config.timeCode1, 0xEEEEEEEE);
    const u16* fields = found.segments[2].short_program;
    const int expected[12] = {p[0] >> 3,
                              p[1] >> 3 & 7,
                              p[1] & 7,
                              p[2] >> 7,
                              p[2] >> 2 & 31,
                              p[2] >> 1 & 1,
                              (p[2] & 1) << 7 | p[3] >> 1,
                              p[3] >> 1 & 1,
                              (p[3] & 1) << 7 | p[4] >> 1,
                              (p[4] & 1) << 7 | p[5] >> 1,
                              (p[5] & 1) << 7 | p[6] >> 1,
                              (p[6] & 1) << 7 | p[7] >> 1};
    for (int i = 0; i < 12; ++i) EXPECT_EQ(fields[i], expected[i]) << i;
    // An unknown id is stored and counted, but its payload isn't unpacked.
    EXPECT_EQ(found.segments[3].id, 9u);
    EXPECT_EQ(found.segments[3].program.xbsi, 0xEEEE);
}

TEST(DolbyMetadata, DamagedSegments) {
    Bytes stream = block(0);
    add_segment(stream, 5, p, 1);  // a wrong checksum: counted, not unpacked
    // The block's start takes 9 bytes and this segment 1 + 1 + 16 + 1, so first is 28; the next
    // segment has 5 bytes, so second is 33.
    const size_t first = stream.size();
    add_segment(stream, 5, {0x28, 0x07});  // what is missing counts as 0
    const size_t second = stream.size();
    add_segment(stream, 5, p);
    // Each shorter stream is a stream cut off at that byte. A segment counts once its checksum is
    // there too, and the header counts from 10 bytes on, when the first id follows it.
    for (size_t length = 0; length < stream.size(); ++length) {
        const DolbyBlock found = parsed(Bytes(stream.begin(), stream.begin() + long(length))).blocks[0];
        EXPECT_EQ(found.segmentCount, length < first ? 0u : length < second ? 1u : 2u) << length;
        EXPECT_EQ(found.version, length < 10 ? 0u : 1u) << length;
    }
    const DolbyBlock found = parsed(stream).blocks[0];
    EXPECT_EQ(found.segments[0].program.acmod, 0xEEEE);
    // 0x28 >> 3 is 5 and 0x07 & 7 is 7: the two bytes present are unpacked, and the fields after
    // them read as 0.
    EXPECT_EQ(found.segments[1].program.program, 5);
    EXPECT_EQ(found.segments[1].program.acmod, 7);
    EXPECT_EQ(found.segments[1].program.dynrng4, 0);
}

TEST(DolbyMetadata, DialogueLevelsAreRewrittenInPlace) {
    Bytes stream;
    for (int k : {0, 1}) {
        Bytes chain = block(k);
        add_segment(chain, 1, p);  // takes no value
        add_segment(chain, 5, p);
        add_segment(chain, 4, p);
        add_segment(chain, 3, p, 1);          // damaged
        // A full program's level ends in its fourth byte, so three bytes can't hold it. In the
        // short form it lies within the third byte, where 0xFF gives 31 before the change.
        add_segment(chain, 3, {1, 2, 3});     // too short
        add_segment(chain, 6, {1, 2, 0xFF});  // just long enough
        add_segment(chain, 3, p);
        chain.push_back(0);
        stream = joined(stream, chain);
    }
    const Bytes before = stream;
    // The values go to the program segments in turn, starting again with each block: 24 to id 5, 1
    // to id 4, 9 to the damaged and 9 to the short one, 10 to id 6 and 0 to the last. The two that
    // can't be rewritten still use up their value, and 0 leaves a level as it is.
    const u8 none[11] = {}, values[11] = {24, 1, 9, 9, 10, 0};
    dolby_metadata_set_dialnorm(stream.data(), u32(stream.size()), none);
    EXPECT_EQ(stream, before);
    dolby_metadata_set_dialnorm(stream.data(), u32(stream.size()), values);

    const DolbyMetadata metadata = parsed(stream), old = parsed(before);
    for (int k : {0, 1}) {
        const DolbySegment *now = metadata.blocks[k].segments, *then = old.blocks[k].segments;
        // This also shows that the checksum was renewed: with the old one the segment wouldn't be
        // unpacked and would read 0xEEEE.
        EXPECT_EQ(now[1].program.dialnorm, 24);
        // lfeon and langcode are the bits right before and after dialnorm, which the rewriting
        // must not touch.
        EXPECT_EQ(now[1].program.lfeon, then[1].program.lfeon);
        EXPECT_EQ(now[1].program.langcode, then[1].program.langcode);
        EXPECT_EQ(now[2].short_program[4], 1);
        EXPECT_EQ(now[3].program.dialnorm, 0xEEEE);
        EXPECT_EQ(now[4].program.dialnorm, then[4].program.dialnorm);
        EXPECT_EQ(now[5].short_program[4], 10);
        EXPECT_EQ(now[6].program.dialnorm, then[6].program.dialnorm);
    }
}

using DolbyMetadataOnTheCard = CardTest;

TEST_F(DolbyMetadataOnTheCard, ALongChainIsCutWithAWarning) {
    run([] {
        Bytes stream = block(0);
        // The configuration is the upper six bits of the byte, so segment i reads back as i and
        // entry 10 proves that the first 11 were kept in order.
        for (int i = 0; i < 13; ++i) add_segment(stream, 2, {u8(i << 2)});
        stream.push_back(0);
        clear_console();
        const DolbyBlock found = parsed(stream).blocks[0];
        EXPECT_EQ(found.segmentCount, 11u);
        EXPECT_EQ(found.segments[10].config.programConfig, 10);
    });
    EXPECT_EQ(lines(), "WARNING exceeded max number of dolby metadata segments (12)\n");
}

}  // namespace
}  // namespace mv
