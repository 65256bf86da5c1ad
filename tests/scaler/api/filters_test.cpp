/*
 * Checks the scaler's filter tables and what programming a pipeline makes of them. The first tests
 * read the tables directly through TestedFamily and test their symmetry, gain and frequency
 * response. The ScalerFilters tests let program() set up a pipeline and replay the captured
 * register writes into a map from address to word; filter_at() and record_at() then decode that
 * map. The coefficient and logarithm tables must be attached before the coefficients are set,
 * which program() does.
 */
#include <algorithm>
#include <cmath>

#include "scaler/api/coef_impl/mv_scaler_coef_lut.h"
#include "scaler/api/coef_impl/mv_scaler_ln_lut.h"
#include "tests/scaler/api/scaler_test.h"

namespace mv {

using Numbers = std::vector<int>;
// The values serve as signs too: a comparison multiplied by them turns round for SOFT.
constexpr s32 SOFT = -1, NEUTRAL = 0, SHARP = 1;

// One family of filters for a number of taps and phases. Filter n is a row of taps x phases
// coefficients, in which entry t x phases + f belongs to tap t and phase f. The gain is the sum of
// one phase's coefficients.
struct TestedFamily {
    u32 taps, phases, gain;
    MVScalerCoefIf::Table luma = nullptr, chroma = nullptr;
    u32 bits = 0, count = 0, max_ratio = 0;

    TestedFamily(u32 taps, u32 phases, s32 sharpness)
        : taps(taps), phases(phases), gain(phases == 8 ? 1024 : 8192) {
        const bool linear = phases == 8;
        EXPECT_EQ(getCoefInfo(taps, phases, sharpness, gain, linear, MVScalerCoefIf::FilterSet(linear), &luma,
                              &chroma, &bits, &count, &max_ratio),
                  0);
    }
    // Goes up to and including the centre entry, 17 of 32 for 4 x 8. The remaining entries mirror
    // these.
    Numbers first_half(u32 n) const { return Numbers(luma[n], luma[n] + taps * phases / 2 + 1); }
    Numbers phase(u32 n, u32 f) const {
        Numbers row;
        for (u32 t = 0; t < taps; ++t) row.push_back(luma[n][t * phases + f]);
        return row;
    }
    // Of a wave of so many cycles a pixel.
    double response(u32 n, double frequency) const {
        double sum = 0;
        // Weighs each coefficient with the wave at its distance from the centre, in pixels. A
        // cosine is enough because the filters are symmetric. Dividing by gain and phases makes
        // the response to a flat picture 1.
        for (u32 j = 0; j < taps * phases; ++j)
            sum += luma[n][j] * std::cos(2 * M_PI * frequency * (double(j) / phases - taps / 2));
        return sum / gain / phases;
    }
};

TEST(FilterFamilies, AreSymmetricKeepTheLevelAndPassEverLess) {
    const int kinds[][3] = {{4, 8, NEUTRAL}, {4, 8, SHARP}, {8, 32, SOFT},    {8, 32, NEUTRAL},
                            {8, 32, SHARP},  {4, 32, SOFT}, {4, 32, NEUTRAL}, {4, 32, SHARP}};
    for (auto [taps, phases, sharpness] : kinds) {
        SCOPED_TRACE(testing::Message() << taps << "x" << phases << " " << sharpness);
        const TestedFamily f(taps, phases, sharpness), neutral(taps, phases, NEUTRAL);
        EXPECT_EQ((Numbers{int(f.bits), int(f.count), int(f.max_ratio)}),
                  phases == 8 ? (Numbers{6, 64, 5}) : (Numbers{8, 193, 8}));
        // Compares pointers, so chroma must use the very same table. With SHARP, chroma stays
        // neutral while luma is sharpened.
        EXPECT_EQ(f.chroma, sharpness == SHARP ? neutral.luma : f.luma);
        const int size = taps * phases;
        for (u32 n = 0; n < f.count; ++n) {
            const s16* c = f.luma[n];
            Numbers sums(phases);
            for (int j = 0; j < size; ++j) sums[j % phases] += c[j];
            // Equal sums keep a flat area at its level whichever phase a pixel falls on.
            ASSERT_EQ(sums, Numbers(phases, f.gain)) << n;
            // Entry j equals entry size - j, for example 1 and 31 of 32. Entry 0 has no partner
            // and is left out.
            ASSERT_TRUE(std::equal(c + 1, c + size, std::reverse_iterator(c + size))) << n;
            ASSERT_TRUE(sharpness != SOFT || *std::min_element(c, c + size) >= 0) << n;

            const double fine = 0.8 / taps;
            // Later filters are for stronger shrinking, so once fine detail has begun to fade it
            // must fade further. The comparison is with the filter eight places before, not with
            // the neighbour.
            if (n >= 8 && f.response(n, fine) < 0.95) {
                ASSERT_LT(f.response(n, fine), f.response(n - 8, fine)) << n;
            }
            if (sharpness != NEUTRAL) {
                ASSERT_GT(sharpness * (f.response(n, 0.1) - neutral.response(n, 0.1)), 0) << n;
            }
        }
    }
}

TEST(FilterFamilies, HaveTheirKnownRows) {
    const TestedFamily small(4, 8, NEUTRAL), wide(8, 32, NEUTRAL), narrow(4, 32, NEUTRAL);
    EXPECT_EQ(small.first_half(0),
              (Numbers{0, -9, -25, -47, -71, -87, -88, -62, 0, 101, 239, 405, 583, 753, 898, 994, 1024}));
    EXPECT_EQ(small.first_half(63),
              (Numbers{21, 36, 56, 80, 109, 142, 179, 220, 264, 301, 338, 372, 403, 430, 451, 467, 475}));
    EXPECT_EQ(TestedFamily(4, 8, SHARP).first_half(0), (Numbers{0, -13, -37, -71, -109, -143, -159, -145, -85,
                                                                31, 197, 400, 621, 838, 1023, 1151, 1194}));
    EXPECT_EQ(wide.phase(0, 0), (Numbers{0, 0, 0, 0, 8192, 0, 0, 0}));
    // Phase 16 of 32 lies halfway between two pixels, so the row is its own mirror: -3 + 99 - 792
    // + 4792 is 4096, half of the gain of 8192.
    EXPECT_EQ(wide.phase(0, 16), (Numbers{-3, 99, -792, 4792, 4792, -792, 99, -3}));
    EXPECT_EQ(wide.phase(192, 0), (Numbers{70, 414, 1027, 1657, 1926, 1657, 1027, 414}));
    EXPECT_EQ(narrow.phase(0, 0), (Numbers{0, 0, 8192, 0}));
    EXPECT_EQ(narrow.phase(0, 16), (Numbers{-565, 4661, 4661, -565}));
    EXPECT_EQ(TestedFamily(4, 32, SOFT).phase(0, 0), (Numbers{147, 2379, 3287, 2379}));
    EXPECT_EQ(TestedFamily(4, 32, SHARP).phase(0, 0), (Numbers{0, -683, 9558, -683}));
}

TEST(Logarithms, HaveTheirKnownEntries) {
    MVScalerLnLut ln;
    EXPECT_EQ(ln.getSize(), 16384u);
    // The entries fit 3377 x ln(x + 1): x = 1 gives 2341. They are signed 16-bit numbers, so after
    // 32767 at 16367 the next one continues at -32768. An index of -1 wraps round to the last
    // entry, 16383.
    const int entries[][2] = {{0, 0},         {1, 2341},      {2, 3710},       {4, 5435},
                              {8, 7420},      {1024, 23411},  {7970, 30337},   {10294, 31201},
                              {15848, 32658}, {16367, 32767}, {16368, -32768}, {16383, -32765},
                              {-1, -32765}};
    for (auto [x, entry] : entries) EXPECT_EQ(ln.lookup(x), entry) << x;
}

class ScalerFilters : public ScalerTest {
  protected:
    static constexpr int F = 65536;

    // Programs pipeline p and keeps what the coefficient memory then holds.
    void program(u32 p, ScalerSettings counts, bool blur = false) {
        // The settings hold the last index instead of the count, 1919 for 1920. The argument is a
        // copy, so the caller's numbers stay.
        --counts.InHLength;
        --counts.OutHLength;
        --counts.InVLines;
        --counts.OutVLines;
        scaler.setCoefIntf(&filters);
        scaler.setLnIntf(&logarithms);
        scaler.setScalerSettings(p, &counts);
        // Drops what the settings wrote, so that the map holds the coefficient words alone.
        scaler.written.clear();
        memory.clear();
        scaler.setScalerCoefficients(p, blur);
        // The upper half of a captured word is the address, the lower half the data.
        for (auto [reg, word] : scaler.written) memory[word >> 32] = u32(word);
    }

    // The number of the family's filter that lies at an address, or -1.
    int filter_at(u32 address, const TestedFamily& f) {
        for (u32 n = 0; n < f.count; ++n) {
            u32 j = 0;
            // A word holds chroma above luma. The u16 casts keep a negative luma from spreading
            // its sign into the chroma half. Looking up a missing address adds a zero word to the
            // map, so this search can make it grow.
            while (j < f.taps * f.phases &&
                   memory[address + j] == (u32(u16(f.chroma[n][j])) << 16 | u16(f.luma[n][j])))
                ++j;
            if (j == f.taps * f.phases) return n;
        }
        return -1;
    }

    // Of a build with 8 taps: two steps, five phases and two prescales.
    Numbers record_at(u32 address) {
        u32 next = 0;
        auto take = [&](u32 width) {
            int value = 0;
            // Fields follow each other from the lowest bit up and may cross into the next word, so
            // take() must be called in the order of the record.
            for (u32 i = 0; i < width; ++i, ++next)
                value |= (memory.at(address + next / 32) >> next % 32 & 1) << i;
            return value;
        };
        Numbers values{take(22), take(22)};
        for (int i = 0; i < 5; ++i) {
            // Extends the sign of the four-bit integer part; the fraction counts upwards from it.
            // For -0.5 the field holds 15, which becomes -1, and the fraction adds 32768.
            const int integer = (take(4) ^ 8) - 8;
            values.push_back(integer * F + take(16));
        }
        values.push_back(take(2));
        values.push_back(take(2));
        return values;
    }

    MVScalerCoefLut filters;
    MVScalerLnLut logarithms;
    std::map<u32, u32> memory;
};

TEST_F(ScalerFilters, StepsPhasesAndFiltersFollowTheSizes) {
    run_started([&] {
        constexpr int H = F / 2;
        // A prescale of 3 divides the step by 8: 1920 / 16 is 120, which leaves 15. Shrinking
        // starts at (step - 1) / 2 pixels, so a step of 2 starts at 0.5, while the enlargements
        // here start at -0.5.
        const struct {
            ScalerSettings sizes;
            // The last four phases are vertical. With the second flag set, the last two are half a
            // pixel lower; with the third, the second and fourth are half a step higher. For a
            // step of 4 F, 3 H thus becomes 7 H.
            Numbers record;
            // Without shrinking it is filter 0, a step of 4 gives 120, and a step of 15 gets 192,
            // the last one.
            int h_filter, v_filter;
        } cases[] = {
            {{1920, 1920, 1080, 1080}, {F, F, 0, 0, 0, 0, 0, 0, 0}, 0, 0},
            {{1920, 960, 540, 1080}, {2 * F, H, H, -H, -H, -H, -H, 0, 0}, 60, 0},
            {{8639, 960, 2000, 400}, {589755, 5 * H, 262109, 49152, 49152, 49152, 49152, 0, 1}, 191, 79},
            {{8640, 960, 64, 64, false, false, false, true}, {9 * H, F, 114688, 0, 0, 0, 0, 1, 0}, 131, 59},
            {{1920, 16, 1080, 30}, {15 * F, 9 * H, 7 * F, 114688, 114688, 114688, 114688, 3, 3}, 192, 129},
            {{64, 128, 540, 135, false, true, true}, {H, 4 * F, -H, 3 * H, 7 * H, F, 3 * F, 0, 0}, 0, 120},
            {{64, 64, 540, 135, false, true, false}, {F, 4 * F, 0, 3 * H, 3 * H, F, F, 0, 0}, 0, 120},
            {{64, 64, 540, 135, false, false, true}, {F, 4 * F, 0, 3 * H, 7 * H, 3 * H, 7 * H, 0, 0}, 0, 120},
            {{64, 64, 540, 1080, false, true, true}, {F, H, 0, -H, -H / 2, -F, -F + H / 2, 0, 0}, 0, 0},
        };
        for (const auto& c : cases) {
            for (bool blur : {false, true}) {
                SCOPED_TRACE(&c - cases);
                program(2, c.sizes, blur);
                EXPECT_EQ(scaler.written.size(), 256 + 256 + 8u);
                // Horizontal filters lie at 256 words a pipeline, vertical ones from 2048 in the
                // same way, and records of eight words from 4096.
                EXPECT_EQ(record_at(4096 + 2 * 8), c.record);
                const TestedFamily family(8, 32, blur ? SOFT : SHARP);
                EXPECT_EQ(filter_at(2 * 256, family), c.h_filter);
                EXPECT_EQ(filter_at(2048 + 2 * 256, family), c.v_filter);
            }
        }
    });
}

TEST_F(ScalerFilters, TheMemoryIsLaidOutByTheBuild) {
    run_started([&] {
        scaler.start(as_input_scaler);
        program(0, {1920, 960, 1080, 1080});
        EXPECT_EQ(record_at(512)[0], 2 * F);

        scaler.start([](Config& c) { c.PipelineDepth = 10; });
        program(1, {1920, 960, 1080, 1080});
        // A depth of 10 is laid out as 16: with 256 words each, the vertical filters start at 4096
        // and the records at 8192. Pipeline 1 has its filter at 4352 and its record at 8200 to
        // 8207.
        EXPECT_EQ(filter_at(4352, {8, 32, SHARP}), 0);
        EXPECT_EQ(memory.rbegin()->first, 8207u);

        // Four taps, filters in linear steps, and a record of 103 bits.
        scaler.start([](Config& c) {
            c.HFiltDepth = c.VFiltDepth = 4;
            c.FiltPhasesBits = 3;
            c.FiltGainBits = 10;
            c.StepFracBits = 10;
            c.IncPrescaler = false;
        });
        program(1, {1920, 960, 1080, 2000});
        // Linear steps put 16 filters between whole ratios: 1920 / 960 gives (2 - 1) x 16 = 16.
        // The ratio of 8 further down would pass the end of the table and gets the last filter,
        // 63.
        EXPECT_EQ(filter_at(32, {4, 8, SHARP}), 16);
        EXPECT_EQ(filter_at(256 + 32, {4, 8, SHARP}), 0);
        // Three bits of integer and ten of fraction make a phase. The first is 0 and 512 / 1024,
        // or 0.5; the next has 7, which is -1, and 512, so -0.5. The 7 at the top begins the
        // third.
        EXPECT_EQ(memory.at(512 + 4 + 1), 512u << 3 | 7u << 13 | 512u << 16 | 7u << 26);
        EXPECT_EQ(memory.rbegin()->first, 512 + 7u);
        program(1, {1920, 240, 1080, 1080});
        EXPECT_EQ(filter_at(32, {4, 8, SHARP}), 63);

        program(1, {1920, 960, 1080, 1080}, true);
        EXPECT_EQ(said(), "ERROR Scaler coefficient table not found! Exiting.\n\n");
        EXPECT_EQ(scaler.writes(), "");
        program(1, {1920, 960, 1080, 0});
        EXPECT_EQ(said(), "ERROR Invalid scale dimensions (1920 960 1080 0)! Exiting.\n\n");
        EXPECT_EQ(scaler.writes(), "");
        scaler.setScalerCoefficients(10, false);
        EXPECT_EQ(said(), OUT_OF_BOUNDS);
    });
}

TEST_F(ScalerFilters, DmaLeavesTheSameWords) {
    run_started([&] {
        auto all_to = [&](u32 reg) {
            return std::ranges::all_of(scaler.written, [=](auto w) { return w.reg == reg; });
        };
        program(3, {1920, 700, 1080, 400});
        EXPECT_TRUE(all_to(8));
        const auto by_register = memory;

        scaler.start([](Config& c) { c.DmaUserProgram = true; });
        program(3, {1920, 700, 1080, 400});
        EXPECT_TRUE(all_to(618));
        // The two filters go as blocks of 256 words, while the short record causes no such call.
        EXPECT_EQ(scaler.calls, "dma256 dma256 ");
        EXPECT_EQ(memory, by_register);

        scaler.start([](Config& c) { c.WideCPUBus = false; });
        scaler.written.clear();
        const s16 luma[] = {-1, 2}, chroma[] = {3, -4};
        scaler.writeCoefBlock(0x20, luma, chroma, 2, 12);
        // The narrow bus gets address and data as separate writes. With 12 bits a coefficient,
        // luma -1 is fff and chroma 3 stands above it: 3fff.
        EXPECT_EQ(scaler.writes(), "618=20 618=3fff 618=21 618=ffc002");
    });
}

TEST_F(ScalerFilters, BitsBeyondTheRecordAreReported) {
    run_started([&] {
        u32 words[2] = {};
        MVScalerTop::packParamBits(words, 2, 0xFF, 62, 64);
        EXPECT_EQ(said(), "ERROR Reg address being truncated!\n\n");
        EXPECT_EQ(words[0], 1u);
        EXPECT_EQ(words[1], 0xC0000000);
    });
}

TEST_F(ScalerFilters, NeedTheirTables) {
    scaler.start();
    // Calls the scaler directly, since program() would attach the tables first.
    expect_panic("abort", [&] { scaler.setScalerCoefficients(0, false); });
    EXPECT_TRUE(printed("\"m_coefIntf\""));
}

}  // namespace mv
