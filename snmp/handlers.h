// What the management does to the card. A handler checks its input, output or data port against what the card
// has: beyond that a getter answers 0 or an empty text, and a setter changes nothing. In safe mode the card
// has no inputs and outputs. The times and levels of faults are in fault_handlers.h.
#pragma once
#include "lib/util/types.h"

namespace mv::visin {
class VideoInput;
class AudioInput;
}  // namespace mv::visin

namespace mv::snmp_facade {

inline bool snmp_debug_prints;  // handlers print their calls
u32 snmp_debug_prints_show();
inline void snmp_debug_prints_toggle() { snmp_debug_prints = !snmp_debug_prints; }

bool fpgas_are_running();  // not in safe mode

// ---- Conversions
struct ParsedIPAddress {
    u32 address;
    bool valid;
};
ParsedIPAddress parseIPAddress(const char* text, const char* complaint = "Invalid IP address");
template <class Setter>
void applyParsedIPAddress(u32 input, u32 sub, const char* text, Setter setter) {
    if (const auto [address, valid] = parseIPAddress(text); valid) setter(input, sub, address);
}
u32 inputFrameRateCode(const visin::VideoInput& video);
void levelBarTypeSet(visin::AudioInput& audio, u32 value);
void ppmTypeSet(visin::AudioInput& audio, u32 value);
u32 sfpMediaCode(u32 port);
using conversion_t = u32 (*)(u32 value);
u32 outputResolutionCode(u32 value);  // a raster; 62: none
u32 outputStandardCode(u32 value);
u32 outputRefreshRateCode(u32 value);

// ---- Data ports: number 2 * card + sub
void setDataIPAddress(u32 card, u32 sub, const char* text);
void setClearEthernetStats(u32 card, u32 sub, s32 value);
u32 getDataPortSfpType(u32 card, u32 sub);
u32 getDataPortSfpMedia(u32 card, u32 sub);
u32 getDataPortLinkUp(u32 card, u32 sub);
void getDataPortSpeed(u32 card, u32 sub, char* text, u32 size);
u32 getDataPortRxRate(u32 card, u32 sub);
u32 getDataPortTxRate(u32 card, u32 sub);
u32 getDataPortRxErrors(u32 card, u32 sub);
constexpr u32 getSfpPollFlag() { return 0; }
void setSfpPollFlag(s32 value);

// ---- IP inputs; `sub` is the data port
void setInputPortSelect(u32 input, s32 value, void (*setter)(u32 input, u32 value));
void setInputPortEnable(u32 input, s32 value);
void setClearRTPErrorCount(u32 input, s32 value);
void setInputUDPPort(u32 input, u32 sub, s32 port);
void setAncIPPortNumber(u32 input, u32 sub, s32 port);
void setInputIPAddress(u32 input, u32 sub, const char* text);
void setAncIPAddress(u32 input, u32 sub, const char* text);
void setAudioIPAddress(u32 input, u32 sub, u32 group, const char* text);
using audio_flow_setter_t = void (*)(u32 input, u32 a, u32 b, u32 c);
void setAudioIPPortNumber(u32 input, u32 a, u32 b, u32 c, audio_flow_setter_t setter);
void setAudioPIDSelect(u32 input, u32 a, u32 b, u32 c, audio_flow_setter_t setter);
u32 getInputPortEnable(u32 input);
u32 getInputPortSelect(u32 input, u32 (*getter)(u32 input));
inline u32 getInputPortSelectStatus(u32 input, u32 (*getter)(u32)) {
    return getInputPortSelect(input, getter);
}
u32 getRTPErrorCount(u32 input);
u32 getInputStatusReg5(u32 input);
u32 getStreamRxRate(u32 input);
u32 getVideoStreamRxRate(u32 input);
u32 getAncStreamRxRate(u32 input);
u32 getAudioStreamRxRate(u32 input, u32 group);
u32 getInputUDPPort(u32 input, u32 sub);
void getInputIPAddress(u32 input, u32 sub, char* text, u32 size);  // ends with a line feed

// ---- Outputs
u32 getLayout(u32 output);  // a number that is only kept
void setLayout(u32 output, s32 value);
void setOutputRotation(u32 output, s32 value);
void setOutputSelect(u32 output, s32 value);  // these two only print
void setOutputAudioEnable(u32 output, s32 value);
void setOutputResolution(u32 output, s32 value, conversion_t conversion);
void setOutputRefreshRate(s32 value, conversion_t conversion);
void setOutTsPacketsPerFrame(u32 output, s32 value);
void hdmiOutputAudioChannelSetter(u32 output, u32 dpChannel, u32 audioChannel);
inline void setOutputAudioChannelMap(u32 a, u32 b, u32 c, void (*setter)(u32, u32, u32)) { setter(a, b, c); }

// ---- The picture of an input. Its texts are "-" without a signal.
void getAspectDecode(u32 input, char* text, u32 size);
void getVideoResolution(u32 input, char* text, u32 size);
void getVitcData(u32 input, char* text, u32 size);
void getProgramRating(u32 input, char* text, u32 size);
u32 getVideoBitRate(u32 input);  // despite its name: the frame rate
u32 getWSTDecode(u32 input);
u32 getWSTPageNumber(u32 input);
u32 getDesiredVideoType(u32 input);
void setAspectRatioAdjust(u32 input, s32 value);
void setAspectRatioControl(u32 input, s32 value);
void setWSSLinePosition(u32 input, s32 value);
void setWSTDecode(u32 input, s32 value);
void setSDCaptionDecode(u32 input, s32 value);
void setVitcLinePosition(u32 input, s32 value);
void setHideCCLine(u32 input, s32 value);
void setCCLinePosition(u32 input, s32 value);
void setDesiredVideoType(u32 input, s32 value);
void setScte104GpiTriggerType(u32 input, s32 value);
void setWSTPageNumber(u32 input, s32 value);
void setVideoTypeMismatchDuration(u32 input, s32 value);
void setVideoTypeMismatchDurationReset(u32 input, s32 value);
void setCaptionDecodeService(u32 input, s32 value);
u32 getBlurVideo(u32 input);
void setBlurVideo(u32 input, s32 value);

// ---- Its sound
void setAudioGroupType(u32 input, u32 meter, s32 type);
u32 getAudioGroupType(u32 input, u32 meter);
s32 getAudLoudEnergy(u32 input, u32 channel);  // 255 beyond the card's inputs
void setAudLoudIntWinLen(u32 input, s32 value);
void setDolbyEChannelOverride(u32 input, u32 group, s32 value);
void setDolbyEPair(u32 input, s32 value);
void setWarnRegion(u32 input, s32 value);
void setErrorRegion(u32 input, s32 value);
void setPPMType(u32 input, s32 value);
void setLevelBarType(u32 input, s32 value);
void setPhaseBarType(u32 input, s32 value);
void setAudioShufflingChannel(u32 input, u32 a, s32 b);  // these two only print
void setAudioShufflingStream(u32 input, u32 a, s32 b);

// ---- Its Nielsen codes
void setNielsenIpAddress(u32 input, const char* text);
void setNielsenAudioChannel(u32 input, s32 value);
void setNielsenCodeType(u32 input, s32 value);

}  // namespace mv::snmp_facade
