// The handlers of an input's picture, sound and Nielsen codes.
#include "lib/avm/avm.h"
#include "lib/util/metadata/metadata_text.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/faults/fault_mgr.h"
#include "libvisin/nielsen/nielsen_decoder.h"
#include "libvisin/standards/input_standard.h"
#include "libvisin/video_input.h"
#include "snmp/debug_prints.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "sw/sdi/input_table.h"
#include "sw/sources/input_scaler.h"

namespace mv::snmp_facade {

using visin::AudioInput;
using visin::VideoInput;
using visin::VideoSettings;

static VideoInput* video_of(u32 input) {
    return input < hw_fpga_num_inputs() ? visin_input_table()->get(input) : nullptr;
}

// ---- The picture

// The object that is to take the value; null when there is none.
static VideoInput* videoInputPropertySet(u32 input, s32 value, const char* name = __builtin_FUNCTION()) {
    return video_of(input) && print_call(name, input, value) ? video_of(input) : nullptr;
}

static void store(u32 input, u32 VideoSettings::*field, s32 value, const char* name = __builtin_FUNCTION()) {
    if (VideoInput* const video = videoInputPropertySet(input, value, name))
        (*video->changeSettings()).*field = u32(value);
}

template <class Getter>
static u32 videoInputPropertyGet(u32 input, Getter getter, const char* name = __builtin_FUNCTION()) {
    if (!video_of(input)) return 0;
    const u32 value = getter(*video_of(input));
    print_call(name, input, value);
    return value;
}

template <class Filler>
static void videoInputTextGet(u32 input, char* text, u32 size, Filler filler,
                              const char* name = __builtin_FUNCTION()) {
    VideoInput* const video = video_of(input);
    if (!video) return;
    strrcpy(text, "-", size);
    if (video->isVideoPresent()) filler(*video);
    print_call(name, input, text);
}

void getAspectDecode(u32 input, char* text, u32 size) {
    videoInputTextGet(input, text, size, [&](VideoInput& video) { video.getAspectModeText(text, size); });
}
void getVideoResolution(u32 input, char* text, u32 size) {
    videoInputTextGet(input, text, size,
                      [&](VideoInput& video) { strrcpy(text, video.getStandardName(), size); });
}
void getVitcData(u32 input, char* text, u32 size) {
    videoInputTextGet(input, text, size, [&](VideoInput& video) {
        if (!video.signalFlags().vitc) return;
        const auto data = video.ancillary();
        char characters[std::size(visin::AncillaryData().vitcText) + 1] = {};
        for (u32 i = 0; i < std::size(data->vitcText); ++i) characters[i] = char(data->vitcText[i]);
        strrcpy(text, characters, size);
    });
}
void getProgramRating(u32 input, char* text, u32 size) {
    videoInputTextGet(input, text, size, [&](VideoInput& video) {
        const auto [system, level, flags] = video.ancillary()->xds.contentAdvisory;
        rating_text(system, level, flags, text, min(size, 32u));
    });
}

u32 inputFrameRateCode(const VideoInput& video) {
    const u32 standard = inputStdGetVidStd(video.getRasterCode());
    const rate_class_t rate = inputStdGetRateClass(video.getRasterCode());
    if (rate == RATE_HD || rate == RATE_3G) return vidStdGetRate(standard);
    return rate == RATE_HD_1001 || rate == RATE_3G_1001 || standard == 0 ? 59 : 50;
}

u32 getVideoBitRate(u32 input) { return videoInputPropertyGet(input, inputFrameRateCode); }
u32 getWSTDecode(u32 input) {
    return videoInputPropertyGet(input, [](VideoInput& video) { return video.settings().wstDecEnable; });
}
u32 getWSTPageNumber(u32 input) {
    return videoInputPropertyGet(input, [](VideoInput& video) { return video.getParam(); });
}
u32 getDesiredVideoType(u32 input) {
    return videoInputPropertyGet(input, [](VideoInput& video) { return video.getExpectedStandard(); });
}

void setAspectRatioControl(u32 input, s32 value) { store(input, &VideoSettings::aspectMode, value); }
void setWSSLinePosition(u32 input, s32 value) { store(input, &VideoSettings::wssLine, value); }
void setWSTDecode(u32 input, s32 value) { store(input, &VideoSettings::wstDecEnable, value); }
void setSDCaptionDecode(u32 input, s32 value) { store(input, &VideoSettings::ccChanDecSD, value); }
void setVitcLinePosition(u32 input, s32 value) { store(input, &VideoSettings::vitcLine, value); }
void setHideCCLine(u32 input, s32 value) { store(input, &VideoSettings::hideCC, value); }
void setCCLinePosition(u32 input, s32 value) { store(input, &VideoSettings::ccLine, value); }

void setAspectRatioAdjust(u32 input, s32 value) {
    if (auto* video = videoInputPropertySet(input, value)) video->setAspectSource(u32(value));
}
void setDesiredVideoType(u32 input, s32 value) {
    if (auto* video = videoInputPropertySet(input, value)) video->setExpectedStandard(u32(value));
}
void setVideoTypeMismatchDuration(u32 input, s32 value) {
    if (auto* video = videoInputPropertySet(input, value))
        video->getFaultMgr().setWait(FAULT_VIDEO_TYPE_MISMATCH, u32(value) * 1000);
}
void setVideoTypeMismatchDurationReset(u32 input, s32 value) {
    if (auto* video = videoInputPropertySet(input, value))
        video->getFaultMgr().setHold(FAULT_VIDEO_TYPE_MISMATCH, u32(value) * 1000);
}

void setScte104GpiTriggerType(u32 input, s32 value) {
    constexpr u32 TYPES = 8;
    VideoInput* const video = videoInputPropertySet(input, value);
    if (video && u32(value) < TYPES)
        video->changeSettings()->scte104TrigType = u32(value);
    else if (video && snmp_debug_prints)
        kprintf("Not supported scte104 Trigger type(1-%u): %u \n", TYPES, u32(value) + 1);
}

void setWSTPageNumber(u32 input, s32 value) {
    VideoInput* const video = videoInputPropertySet(input, value);
    if (!video) return;
    video->setParam(u32(value));
    wst_apply_page_number(input);
}

// 1 to 4 are the channels of line 21, and 5 is the first digital service, which is stored as 10.
void setCaptionDecodeService(u32 input, s32 value) {
    const bool digital = value > 4;
    if (!video_of(input)) return;
    video_of(input)->changeSettings()->ccChanDecHD = u32(value) + (digital ? 5 : 0);
    selectDecodeServiceNum(input, digital ? u32(value) - 4 : 0);
}

u32 getBlurVideo(u32 input) {
    print_call(__func__, input, input_blur_get(input));
    return input_blur_get(input);
}
void setBlurVideo(u32 input, s32 value) {
    print_call(__func__, input, value);
    input_blur_set(input, value == 1);
}

// ---- The sound

static AudioInput* audio_of(u32 input) {
    return video_of(input) ? video_of(input)->getAudioInput() : nullptr;
}

static AudioInput* audioInputPropertySet(u32 input, s32 value, const char* name = __builtin_FUNCTION()) {
    return videoInputPropertySet(input, value, name) ? audio_of(input) : nullptr;
}
static AudioInput* audioInputPropertySet2(u32 input, u32 a, s32 b, const char* name = __builtin_FUNCTION()) {
    if (audio_of(input) && snmp_debug_prints) kprintf("%s: %d(%d) %d\n", name, input, a, b);
    return audio_of(input);
}
static s32 audioInputPropertyGet(u32 input, u32 a, s32 (AudioInput::*getter)(u32) const,
                                 const char* name = __builtin_FUNCTION()) {
    const s32 value = audio_of(input) ? (audio_of(input)->*getter)(a) : 0;
    audioInputPropertySet2(input, a, value, name);  // it prints the same line
    return value;
}

void levelBarTypeSet(AudioInput& audio, u32 value) {
    constexpr u32 types[] = {6, 0, 2};
    if (value < std::size(types)) audio.setLevelBarType(types[value], audio.settings().sourceType);
}
void ppmTypeSet(AudioInput& audio, u32 value) {
    if (value < 3) audio.setPpmType(value + 1, audio.settings().sourceType);
}

u32 getAudioGroupType(u32 input, u32 meter) {
    return u32(audioInputPropertyGet(input, meter, &AudioInput::getAudioGroupType));
}
s32 getAudLoudEnergy(u32 input, u32 channel) {
    return input < hw_fpga_num_inputs()
               ? audioInputPropertyGet(input, channel, &AudioInput::getLoudnessEnergy)
               : 255;
}

void setAudioGroupType(u32 input, u32 meter, s32 type) {
    if (auto* audio = audioInputPropertySet2(input, meter, type)) audio->setAudioGroupType(type, meter);
}
void setDolbyEChannelOverride(u32 input, u32 group, s32 value) {
    if (auto* audio = audioInputPropertySet2(input, group, value))
        audio->setDolbyEChannelOverride(group, value - 1);
}
void setAudioShufflingChannel(u32 input, u32 a, s32 b) { audioInputPropertySet2(input, a, b); }
void setAudioShufflingStream(u32 input, u32 a, s32 b) { audioInputPropertySet2(input, a, b); }

void setAudLoudIntWinLen(u32 input, s32 value) {
    if (auto* audio = audio_of(input)) audio->setLoudnessIntWinLen(value);
}
void setDolbyEPair(u32 input, s32 value) {
    if (auto* audio = audioInputPropertySet(input, value)) audio->setDolbyEPair(value - 1);
}
void setWarnRegion(u32 input, s32 value) {
    if (auto* audio = audioInputPropertySet(input, value))
        audio->setWarnRegion(value, audio->settings().sourceType);
}
void setErrorRegion(u32 input, s32 value) {
    if (auto* audio = audioInputPropertySet(input, value))
        audio->setErrorRegion(value, audio->settings().sourceType);
}
void setPPMType(u32 input, s32 value) {
    if (auto* audio = audioInputPropertySet(input, value)) ppmTypeSet(*audio, u32(value));
}
void setLevelBarType(u32 input, s32 value) {
    if (auto* audio = audioInputPropertySet(input, value)) levelBarTypeSet(*audio, u32(value));
}
void setPhaseBarType(u32 input, s32 value) {
    if (auto* audio = audioInputPropertySet(input, value))
        audio->setPhaseBarType(value > 0, audio->settings().sourceType);
}

// ---- Nielsen codes

void setNielsenIpAddress(u32 input, const char* text) {
    const auto [a, valid] = parseIPAddress(text, "Invalid Nielsen IP address");
    if (!valid || !fpgas_are_running()) return;
    nielsen_set_ip_address(input, a);
    if (snmp_debug_prints)
        kprintf("%s for input %d ip address: %lu.%lu.%lu.%lu \n", __func__, input, a >> 24, a >> 16 & 0xFF,
                a >> 8 & 0xFF, a & 0xFF);
}

static void set_nielsen(u32 input, s32 value, void (*setter)(u32, u32),
                        const char* name = __builtin_FUNCTION()) {
    if (snmp_debug_prints) kprintf("%s for input %d val:%d\n", name, input, value);
    if (fpgas_are_running()) setter(input, u32(value));
}
void setNielsenAudioChannel(u32 input, s32 value) { set_nielsen(input, value, nielsen_set_audio_channel); }
void setNielsenCodeType(u32 input, s32 value) { set_nielsen(input, value, nielsen_set_code_type); }

}  // namespace mv::snmp_facade
