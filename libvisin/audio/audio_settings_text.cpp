/*
 * Writes an input's audio settings as up to three objects in a row: "Audio", "Lvlbar" and
 * "Loudness". The last two can also be written alone. The first two take their values from the
 * settings structure, the loudness part from the input's getters.
 */
#include "libvisin/audio/audio_settings_text.h"

#include "qosl/writer.h"

namespace mv {

void writeAudioSettings(visin::AudioInput& input, QoslWriter& writer) {
    static constexpr const char* group_keys[AUDIO_GROUPS] = {"EmbGrp1", "EmbGrp2", "EmbGrp3", "EmbGrp4"};
    const visin::AudioSettings& s = input.settings();
    writer.beginObject("obj", "Audio", nullptr, true);
    writer.writeUInt("SrcType", s.sourceType, true);
    writer.writeUInt("ProcGrps", s.procGroups, true);
    for (u32 n = 0; n < AUDIO_GROUPS; ++n) writer.writeUInt(group_keys[n], s.embGroup[n], true);
    // These three fields are signed, unlike the ones above, and are written as such.
    writer.writeInt("DolbyEPair", s.dolbyEPair, true);
    writer.writeInt("DolbyEGroup1", s.dolbyEGroup[0], true);
    writer.writeInt("DolbyEGroup2", s.dolbyEGroup[1], true);
    writer.endObject(true);
    // Both calls also mark the settings as changed, which is why this method does not do so
    // itself. They come after endObject, so their objects stand beside "Audio" and not inside it.
    writeLevelBarSettings(input, writer);
    writeLoudnessSettings(input, writer);
}

// The keys are matched to the fields by position: warning, error, level bar, PPM, phase. A list
// with fewer than five would still compile and leave null keys at its end.
static void write_display(const AudioDisplay& d, const char* const (&keys)[5], QoslWriter& writer) {
    writer.writeInt(keys[0], d.warnRegion, true);
    writer.writeInt(keys[1], d.errorRegion, true);
    writer.writeUInt(keys[2], d.levelBarType, true);
    writer.writeUInt(keys[3], d.ppmType, true);
    writer.writeUInt(keys[4], d.phaseBarType, true);
}

void writeLevelBarSettings(visin::AudioInput& input, QoslWriter& writer) {
    const visin::AudioSettings& s = input.settings();
    writer.beginObject("obj", "Lvlbar", nullptr, true);
    write_display(s.digital, {"DgtlRef", "DgtlErrRgn", "DgtlLvlbarType", "DgtlPpmMode", "DgtlPhaseMode"},
                  writer);
    write_display(s.analog, {"AnlgRef", "AnlgErrRgn", "AnlgLvlbarType", "AnlgPpmMode", "AnlgPhaseMode"},
                  writer);
    writer.endObject(true);
    // The mark is set even though writing alters no setting, and the caller need not set it again.
    input.setSettingsChanged();
}

void writeLoudnessSettings(visin::AudioInput& input, QoslWriter& writer) {
    writer.beginObject("obj", "Loudness", nullptr, true);
    writer.writeInt("GroupSel", s32(input.getLoudnessGroupSel()), true);
    writer.writeInt("AudType", input.getLoudnessAudType(), true);
    writer.writeInt("IntWinLen", input.getLoudnessIntWinLen(), true);
    writer.endObject(true);
    input.setSettingsChanged();
}

}  // namespace mv
