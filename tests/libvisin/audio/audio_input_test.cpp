/*
 * Sets levels, settings and decoder results on one audio input and checks what reaches its status
 * packet, settings text and registers. Apart from the last two, the tests build a Sound, which
 * prepares the input and the decibel tables, change it through setters and take a fresh packet.
 * Level bars come from the values set per channel, from the pair meters for a group given to Dolby
 * E, and from the decoder's levels for the Dolby meters.
 */
#include "board/fpga/fpga.h"
#include "libvisin/audio/audio_metadata_store.h"
#include "libvisin/audio/audio_settings_text.h"
#include "tests/libvisin/one_input.h"
#include "tests/qosl/call_log.h"

namespace mv {
namespace {

// Linear levels on a full scale of 65536: a tenth of it is -20 dB and a hundredth is -40 dB.
constexpr u32 INPUT = 20, MINUS_20_DB = 6554, MINUS_40_DB = 655;

struct Sound : OneInput<> {
    Sound() : OneInput(INPUT) { dbTables_init(); }
    input_status_t packet() const {
        input_status_t pkt = {};
        audio.updateStatusPkt(&pkt);
        return pkt;
    }
};

using AudioInputTest = HardwareTest;

TEST_F(AudioInputTest, ThePacketShowsTheMonitoredBarsThatTheTypeAsksFor) {
    run_ready([] {
        Sound s;
        s.audio.setChannelPeak(1000, 11);
        s.audio.setChannelRms(2000, 11);
        // Type 6 shows both bars, with the value from setChannelPeak in barA and that from
        // setChannelRms in barB. Type 2 keeps the first alone, type 0 puts the second into barA,
        // and type 3 blanks the bars and the error mark. Channel 11 is side 1 of meter 11 / 2 = 5.
        for (const auto& [type, a, b, errorMark] :
             {std::array{6, 1000, 2000, 58981}, {2, 1000, 0, 58981}, {0, 2000, 0, 58981}, {3, 0, 0, 0}}) {
            s.audio.setLevelBarType(type, AUDIO_EMBEDDED);
            const audio_meter_status_t meter = s.packet().meters[5];
            EXPECT_EQ(meter.mode, 1 << 6 | type << 3 | 2);
            EXPECT_EQ(meter.barA[1], a);
            EXPECT_EQ(meter.barB[1], b);
            EXPECT_EQ(meter.barA[0] + meter.barB[0], 0);
            EXPECT_EQ(meter.errorMark, errorMark);
        }
        // They are on the monitor's scale, and so are the marks.
        s.audio.setLevelBarType(6, AUDIO_EMBEDDED);
        for (const u32 ppm_type : {1, 2, 3}) {
            s.audio.setPpmType(ppm_type, AUDIO_EMBEDDED);
            const input_status_t pkt = s.packet();
            EXPECT_EQ(pkt.meters[5].errorMark, 58981) << ppm_type;
            EXPECT_EQ(pkt.meters[5].warnMark, 43690) << ppm_type;
            EXPECT_EQ(pkt.dolbyMeters[0].errorMark, 230) << ppm_type;
        }
    });
}

TEST_F(AudioInputTest, AGroupGivenToDolbyEShowsItsMeter) {
    run_ready([] {
        Sound s;
        // Group 2 covers pairs 4 and 5. Pair 3 therefore keeps its bar from setChannelRms, while
        // pair 4 is drawn from its AudioPairMeter: the peak of -20 dB stands at two thirds and the
        // rms of -40 dB at one third.
        s.audio.setDolbyEChannelOverride(1, 2);
        s.audio.setDolbyEChannelOverride(2, 1);  // there is no third
        for (const u32 pair : {3, 4}) {
            AudioPairMeter& meter = *audio_hw_instance()->pairMeter(INPUT, pair);
            meter.peak[0] = MINUS_20_DB;
            meter.rms[0].value = MINUS_40_DB;
            meter.phaseRatio = 256;
            meter.level[0] = 100;
            s.audio.setChannelRms(7, 2 * pair);
        }
        for (const u32 ppm_type : {1, 2, 3}) {
            s.audio.setPpmType(ppm_type, AUDIO_EMBEDDED);
            const input_status_t pkt = s.packet();
            EXPECT_EQ(pkt.meters[3].barB[0], 7);
            EXPECT_NEAR(pkt.meters[4].barB[0], 65535 * 2 / 3, 300) << ppm_type;
            EXPECT_NEAR(pkt.meters[4].barA[0], 65535 / 3, 600) << ppm_type;
            EXPECT_EQ(pkt.meters[4].warnMark, pkt.meters[3].warnMark) << ppm_type;
            // The phase comes from the pair meter even for pair 3, whose levels are the monitored
            // ones. Ratio 256 is half the scale, and with no level on the right the first value
            // takes all of its 32767.
            EXPECT_EQ(pkt.phases[3].value[0], 32767);
        }

        // Releasing the group and giving it back clears the peak and rms of its meter, so old
        // levels do not reappear.
        s.audio.setDolbyEChannelOverride(1, -1);
        s.audio.setDolbyEChannelOverride(1, 2);
        const input_status_t pkt = s.packet();
        EXPECT_EQ(pkt.meters[4].barB[0] + pkt.meters[4].barA[0], 0);
        EXPECT_EQ(pkt.phases[4].value[0], 32767);  // the rest of the meter stays
    });
}

TEST_F(AudioInputTest, DolbyEChannelsAreShownInTheOrderOfTheirProgramme) {
    run_ready([] {
        Sound s;
        dolby_e_decoder_levels(INPUT, 1)->peak[1] = MINUS_20_DB;  // the fourth channel
        const auto peaks = [&] {
            const dolby_meter_status_t meter = s.packet().dolbyMeters[0];
            EXPECT_EQ(meter.errorMark, 230);
            EXPECT_EQ(meter.warnMark, 170);
            EXPECT_EQ(meter.scale.peakLow, -60);
            std::string shown;
            // -20 dB is two thirds of the 8-bit scale, 170, and may be one step off; ? stands for
            // any other height.
            for (const u8 bar : meter.barB) shown += bar == 0 ? '.' : std::abs(bar - 170) <= 1 ? '#' : '?';
            return shown;
        };
        s.audio.setNonPcmStatus(2, true, 12);
        s.audio.setNonPcmStatus(3, true, 3);
        // No pair, a pair with coded type 3 and a pair number past the end all leave the bars
        // empty, although the decoder has a level.
        for (const s32 pair : {-1, 3, 8}) {
            s.audio.setDolbyEPair(pair);
            EXPECT_EQ(peaks(), "........") << pair;
        }
        s.audio.setDolbyEPair(2);
        EXPECT_EQ(s.packet().dolbyProgramConfig[0], 39);
        // By the speakers' places, clockwise from the centre, and then the low-frequency channel.
        for (const auto& [config, order] :
             {std::pair{39, "01234567"}, {0, "21540367"}, {11, "21540367"}, {22, "21576403"}}) {
            s.audio.setDolbyEProgramConfig(config);
            EXPECT_EQ(s.packet().dolbyProgramConfig[0], config);
            for (u32 channel = 0; channel < 8; ++channel) {
                for (u32 c = 0; c < 8; ++c)
                    dolby_e_decoder_levels(INPUT, c / 2)->peak[c % 2] = c == channel ? MINUS_20_DB : 0;
                std::string alone(8, '.');
                // The order names the channel that each bar shows, so channel 0 lights bar 4 under
                // config 0 and bar 6 under config 22.
                alone[std::string(order).find(char('0' + channel))] = '#';
                EXPECT_EQ(peaks(), alone) << config << " " << channel;
            }
        }
    });
}

TEST_F(AudioInputTest, LoudnessAndCodedSound) {
    run_ready([] {
        Sound s;
        s.audio.setLoudnessEnergy(7, -23);
        s.audio.setLoudnessEnergy(8, -99);
        s.audio.setLoudnessEnergy(16, 5);
        s.audio.setNonPcmStatus(7, true, 15);
        s.audio.setNonPcmStatus(8, true, 3);
        const input_status_t pkt = s.packet();
        EXPECT_EQ(pkt.loudness12[7], -23);
        // The energies are split into halves of eight, so channel 8 is the first of loudness34.
        // Channel 16 and pair 8 are out of range: setting them has no effect, and reading them
        // gives 0 or false.
        EXPECT_EQ(pkt.loudness34[0], -99);
        EXPECT_EQ(pkt.nonPcmType[7], 15);
        EXPECT_FALSE(s.audio.getLoudnessEnergy(16) || s.audio.isNonPcmPresent(8) ||
                     s.audio.isNonPcmChanged(8));

        // The rows build on each other: the same status again is no change, another type is one,
        // losing the signal is one, and its continued absence is not. Clearing first makes the
        // flag tell of this row's call alone.
        for (const auto& [present, type, changed] : {std::array{1, 15, 0}, {1, 3, 1}, {0, 3, 1}, {0, 3, 0}}) {
            s.audio.clearNonPcmChanged(7);
            s.audio.setNonPcmStatus(7, present, type);
            EXPECT_EQ(s.audio.isNonPcmChanged(7), changed);
        }

        s.audio.setAudioGroupType(3, 2);
        EXPECT_FALSE(s.audio.isLoudnessChanged());
        s.audio.setAudioGroupType(3, 1);
        EXPECT_TRUE(s.audio.isLoudnessChanged());
        EXPECT_EQ(s.audio.getAudioGroupType(1), 3);
        EXPECT_EQ(s.audio.getLoudnessAudType(), 26);
    });
}

TEST_F(AudioInputTest, AChannelIsPresentOnlyWithVideo) {
    run_ready([] {
        Sound s;
        const auto [bank, index] = hw_in_reg(INPUT, 0x0E);
        board::fpga_registers(bank).show(index, 1 << 6);
        EXPECT_FALSE(s.audio.isAudioPresent(6));
        s.video.setVideoPresent(true);
        // Channels 16 and 17 are past the end and must read as absent.
        for (u32 c = 0; c < 18; ++c) EXPECT_EQ(s.audio.isAudioPresent(c), c == 6) << c;
    });
}

TEST_F(AudioInputTest, SettingsAreKeptForDigitalAndAnalogApart) {
    run_ready([] {
        Sound s;
        const auto text = [&] {
            std::string all = written([&](QoslWriter& writer) { writeAudioSettings(s.audio, writer); });
            std::replace(all.begin(), all.end(), '\n', ';');
            return all;
        };
        const std::string defaults = text();
        s.audio.setEmbGroup(0, 5);
        // The pair has to reach a register as well, not just the settings text.
        EXPECT_NE(writes([&] { s.audio.setDolbyEPair(5); }).find("=0x14"), std::string::npos);
        s.audio.setWarnRegion(8, 4);
        s.audio.setErrorRegion(-9, 4);  // type 4 is analog only for the first
        s.audio.setPhaseBarType(1, AUDIO_ANALOG);
        s.audio.setPpmType(2, AUDIO_EMBEDDED);
        s.audio.setLoudnessGroupSel(1);
        s.audio.setLoudnessIntWinLen(9);
        EXPECT_EQ(text(),
                  "obj Audio() {;SrcType=2;ProcGrps=1;EmbGrp1=3;EmbGrp2=1;EmbGrp3=2;EmbGrp4=3;"
                  "DolbyEPair=5;DolbyEGroup1=-1;DolbyEGroup2=-1;};"
                  "obj Lvlbar() {;DgtlRef=-20;DgtlErrRgn=-9;DgtlLvlbarType=6;DgtlPpmMode=2;DgtlPhaseMode=0;"
                  "AnlgRef=8;AnlgErrRgn=16;AnlgLvlbarType=6;AnlgPpmMode=0;AnlgPhaseMode=1;};"
                  "obj Loudness() {;GroupSel=4;AudType=26;IntWinLen=9;};");

        s.audio.setSourceType(AUDIO_ANALOG);
        // The analog settings apply now: the scale starts at -41, and the phase mode is the 1
        // stored for analog above. Source type 6 is then refused, and the routing keeps analog.
        EXPECT_EQ(s.packet().meters[0].scale.peakLow, -41);
        EXPECT_EQ(s.packet().phases[0].mode, 1);
        s.audio.setSourceType(6);
        EXPECT_EQ(audio_hw_instance()->routing(INPUT).sourceType, AUDIO_ANALOG);
        s.audio.loadDefaults();
        EXPECT_EQ(text(), defaults);
    });
}

TEST_F(AudioInputTest, ThereIsNoPacketBeforeInit) {
    expect_panic("abort", [] {
        input_status_t pkt;
        BoardAudioInput().updateStatusPkt(&pkt);
    });
    EXPECT_TRUE(printed("assertion \"_initialized\" failed"));
}

TEST_F(AudioInputTest, TheMetadataSummaryGoesThroughTheProgrammes) {
    run([] {
        DolbyBlock& block = audio_metadata_record(INPUT)->metadata.blocks[0];
        block = {1, 0x1AB, 0x12345, 0, 3, {}};
        block.segments[0].config = {0xCB, 0x13, 0, 0};
        block.segments[2].program.xbsi = 1;

        dolby_metadata_status_t out = {};
        std::string shown;
        // 23 calls go through both programmes and wrap: the first is shown for 11 calls, the
        // second for 11, and the last call is back at the first. The upper digit of programs tells
        // which one is shown.
        for (int call = 0; call < 23; ++call) {
            fillAudioMetadataSummary(INPUT, false, out);
            shown += out.programs == 0x02 && out.programConfig == 0x0B   ? 'a'
                     : out.programs == 0x12 && out.programConfig == 0x8B ? 'b'
                                                                         : '?';
        }
        EXPECT_EQ(shown, "aaaaaaaaaaabbbbbbbbbbba");
        // Only the low bits fit: 0x1AB becomes 0xAB, and 0x12345 becomes 0x23 and 0x45, high byte
        // first.
        EXPECT_EQ(std::tuple(out.headerA, out.headerB[0], out.headerB[1], out.frameRateCode),
                  std::tuple(0xAB, 0x23, 0x45, 3));

        audioMetadataStore_init();
        fillAudioMetadataSummary(INPUT, true, out);
        EXPECT_EQ(out.programs + out.headerA, 0);
    });
}

}  // namespace
}  // namespace mv
