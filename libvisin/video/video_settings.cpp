// The settings of a video input, and their text in the object language.
#include "lib/util/unicode/hex_text.h"
#include "libvisin/audio/audio_settings_text.h"
#include "libvisin/video_input.h"
#include "qosl/writer.h"

namespace mv::visin {

void VideoInput::loadDefaults() { *changeSettings() = {}; }

void VideoInput::setParam(u32 page) {
    _param = page;
    _settingsChanged = true;
}

void VideoInput::setExpectedStandard(u32 rasterCode) {
    _expectedStandard = rasterCode;
    _settingsChanged = true;
}

static void write_text(const char* key, const InputLabels::Text& text, QoslWriter& writer) {
    char hex[296];
    ustr_to_hex_text(text, u32_array_length(text, InputLabels::TEXT_LENGTH), hex, sizeof hex);
    writer.writeString(key, hex, true);
}

// Objects "type(0)", "type(1)" ... with what content(n) writes.
template <class Content>
static void write_numbered(const char* type, u32 count, QoslWriter& writer, Content content) {
    for (u32 n = 0; n < count; ++n) {
        writer.beginObjectNumbered("obj", type, n, true);
        content(n);
        writer.endObject(true);
    }
}

static void write_labels(const InputLabels& labels, QoslWriter& writer) {
    writer.writeUInt("traptagselect", labels.getTrapTagSelect(), true);
    write_text("TrapTag", labels.trapTag, writer);
    write_numbered("UMDPcol", InputLabels::PROTOCOL_IDS, writer, [&](u32 n) {
        u16 id;
        labels.getProtocolId(n, id);
        writer.writeUInt("PcolId", id, true);
    });
    write_numbered("TrigSrc", InputLabels::TRIGGERS, writer, [&](u32 n) {
        u32 type;
        labels.getTriggerType(n, type);
        writer.writeUInt("TrigType", type, true);
    });
    write_numbered("Zaqid", InputLabels::TEXT_SLOTS, writer, [&](u32 n) {
        InputLabels::Text text;
        labels.getTextSlot(n, text);
        write_text("ZaqidVal", text, writer);
    });
}

void VideoInput::writeSettings(QoslWriter& writer) {
    const struct {
        const char* key;
        u32 value;
    } numbers[] = {
        {"VITCLine", _settings.vitcLine},
        {"CCLine", _settings.ccLine},
        {"HideCC", _settings.hideCC},
        {"CCChanDecSD", _settings.ccChanDecSD},
        {"CCChanDecHD", _settings.ccChanDecHD},
        {"WSTDecEnable", _settings.wstDecEnable},
        {"AspectMode", _settings.aspectMode},
        {"WSSLine", _settings.wssLine},
        {"WSSType", _settings.aspectSource},
        {"PALMode", _settings.palMode},
        {"StereoScopicMode", _settings.stereoscopicMode},
        {"WSTPage", _param},
        {"DesiredVidStd", _expectedStandard},
        {"Scte104TrigType", _settings.scte104TrigType},
    };
    writer.beginObject("obj", "Video", nullptr, true);
    for (const auto& number : numbers) writer.writeUInt(number.key, number.value, true);
    write_labels(_labels, writer);
    writer.endObject(true);
    writeAudioSettings(*getAudioInput(), writer);
    _settingsChanged = true;
}

}  // namespace mv::visin
