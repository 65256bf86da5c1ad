// The times and levels of an input's faults, and their state by the tables of the agent. A Duration is how
// long a fault waits, a DurationReset how long it is held, a Threshold its level.
// Setting an input or a fault that the card lacks changes nothing.
#pragma once
#include <initializer_list>

#include "libvisin/faults/fault_ids.h"
#include "libvisin/faults/fault_mgr.h"

namespace mv::snmp_facade {

enum fault_setting_t {
    WAIT,        // from seconds
    WAIT_AS_IS,  // in the fault's own unit: frames, or milliseconds
    HOLD,        // from seconds
    LEVEL,
};

class FaultSetter {
  public:
    constexpr FaultSetter(fault_setting_t setting, std::initializer_list<visin_fault_id_t> ids)
        : _setting(setting) {
        for (const visin_fault_id_t id : ids) _ids[_count++] = id;
    }
    constexpr FaultSetter(fault_setting_t setting, const fault_group& group) : _setting(setting) {
        for (; _count < group.size; ++_count) _ids[_count] = group[_count];
    }
    void operator()(u32 input, s32 value) const;           // all its faults, if all are registered
    void operator()(u32 input, u32 sub, s32 value) const;  // one of them

  private:
    fault_setting_t _setting;
    u32 _count = 0;
    visin_fault_id_t _ids[16] = {};
};

// clang-format off
// ---- One fault: (input, value)
inline constexpr FaultSetter
    setFault2Duration{WAIT_AS_IS, {FAULT_VIDEO_LOSS}},
    setFault2DurationReset{HOLD, {FAULT_VIDEO_LOSS}},
    setFault7Duration{WAIT_AS_IS, {FAULT_VIDEO_TYPE_CHANGE}},
    setFault7DurationReset{HOLD, {FAULT_VIDEO_TYPE_CHANGE}},
    setFault9DurationReset{HOLD, {FAULT_VIDEO_FROZEN}},
    setFault11DurationReset{HOLD, {FAULT_MOTION}},
    setFault13Duration{WAIT_AS_IS, {FAULT_VIDEO_BLACK}},
    setFault13DurationReset{HOLD, {FAULT_VIDEO_BLACK}},
    setFault15Duration{WAIT, {FAULT_VITC_LOSS}},
    setFault15DurationReset{HOLD, {FAULT_VITC_LOSS}},
    setFault16Duration{WAIT, {FAULT_SOURCE_ID_LOSS}},
    setFault16DurationReset{HOLD, {FAULT_SOURCE_ID_LOSS}},
    setFault17Duration{WAIT, {FAULT_RATING_LOSS}},
    setFault17DurationReset{HOLD, {FAULT_RATING_LOSS}},
    setFault26Duration{WAIT, {FAULT_XDS_LOSS}},
    setFault26DurationReset{HOLD, {FAULT_XDS_LOSS}},
    setFault27Duration{WAIT, {FAULT_CC_WAVEFORM_LOSS}},
    setFault27DurationReset{HOLD, {FAULT_CC_WAVEFORM_LOSS}},
    setFault28Duration{WAIT, {FAULT_VITC_WAVEFORM_LOSS}},
    setFault28DurationReset{HOLD, {FAULT_VITC_WAVEFORM_LOSS}},
    setFault29DurationReset{HOLD, {FAULT_RATING_CHANGE}},
    setFault30Duration{WAIT, {FAULT_TELETEXT_LOSS}},
    setFault30DurationReset{HOLD, {FAULT_TELETEXT_LOSS}},
    setFault31Duration{WAIT, {FAULT_WSS_LOSS}},
    setFault31DurationReset{HOLD, {FAULT_WSS_LOSS}},
    setFault92Duration{WAIT, {FAULT_NAES_SOURCE_LOSS}},
    setFault92DurationReset{HOLD, {FAULT_NAES_SOURCE_LOSS}},
    setFault93Duration{WAIT, {FAULT_NAES_DATA_LOSS}},
    setFault93DurationReset{HOLD, {FAULT_NAES_DATA_LOSS}},
    setFault94Duration{WAIT, {FAULT_AMOL_SOURCE_LOSS}},
    setFault94DurationReset{HOLD, {FAULT_AMOL_SOURCE_LOSS}},
    setFault95Duration{WAIT, {FAULT_AMOL_DATA_LOSS}},
    setFault95DurationReset{HOLD, {FAULT_AMOL_DATA_LOSS}},
    setFault97Duration{WAIT, {FAULT_AFD_LOSS}},
    setFault97DurationReset{HOLD, {FAULT_AFD_LOSS}},
    setFault98DurationReset{HOLD, {FAULT_AFD_CHANGE}},
    setFault153Duration{WAIT_AS_IS, {FAULT_MACROBLOCKING}},
    setFault153DurationReset{HOLD, {FAULT_MACROBLOCKING}},
    setFault153Threshold{LEVEL, {FAULT_MACROBLOCKING}},
    setFault186Duration{WAIT, {FAULT_WATERMARK_LOSS}},
    setFault186DurationReset{HOLD, {FAULT_WATERMARK_LOSS}},
    setFault187Duration{WAIT, {FAULT_NAES_MISMATCH}},
    setFault187DurationReset{HOLD, {FAULT_NAES_MISMATCH}},
    setFault188Duration{WAIT, {FAULT_AMOL_MISMATCH}},
    setFault188DurationReset{HOLD, {FAULT_AMOL_MISMATCH}},
    setFault189Duration{WAIT, {FAULT_WATERMARK_MISMATCH}},
    setFault189DurationReset{HOLD, {FAULT_WATERMARK_MISMATCH}},
    setFault208DurationReset{HOLD, {visin_fault_id_t(208)}};

inline constexpr FaultSetter
    setScte104ProgramStartDurationReset{HOLD, {FAULT_SCTE104_EVENT[0]}},
    setScte104ProgramEndDurationReset{HOLD, {FAULT_SCTE104_EVENT[1]}},
    setScte104ChapterStartDurationReset{HOLD, {FAULT_SCTE104_EVENT[2]}},
    setScte104ChapterEndDurationReset{HOLD, {FAULT_SCTE104_EVENT[3]}},
    setScte104ProviderAdStartDurationReset{HOLD, {FAULT_SCTE104_EVENT[4]}},
    setScte104ProviderAdEndDurationReset{HOLD, {FAULT_SCTE104_EVENT[5]}},
    setScte104DistributorAdStartDurationReset{HOLD, {FAULT_SCTE104_EVENT[6]}},
    setScte104DistributorAdEndDurationReset{HOLD, {FAULT_SCTE104_EVENT[7]}},
    setScte104PlacementOpStartDurationReset{HOLD, {FAULT_SCTE104_EVENT[8]}},
    setScte104PlacementOpEndDurationReset{HOLD, {FAULT_SCTE104_EVENT[9]}},
    setScte104WebRestrictDurationReset{HOLD, {FAULT_SCTE104_EVENT[10]}},
    setScte104RgnBlackoutDurationReset{HOLD, {FAULT_SCTE104_EVENT[11]}},
    setScte104SpliceStartNormalDurationReset{HOLD, {FAULT_SCTE104_EVENT[12]}},
    setScte104SpliceStartImmediateDurationReset{HOLD, {FAULT_SCTE104_EVENT[13]}},
    setScte104SpliceEndNormalDurationReset{HOLD, {FAULT_SCTE104_EVENT[14]}},
    setScte104SpliceEndImmediateDurationReset{HOLD, {FAULT_SCTE104_EVENT[15]}},
    setScte104SpliceCancelDurationReset{HOLD, {FAULT_SCTE104_EVENT[16]}},
    setScte104BreakStartDurationReset{HOLD, {FAULT_SCTE104_EVENT[17]}},
    setScte104BreakEndDurationReset{HOLD, {FAULT_SCTE104_EVENT[18]}};

// ---- All of a list: (input, value)
inline constexpr FaultSetter
    setFaultList1DurationAll{WAIT, FAULT_LOUDNESS_SILENCE},
    setFaultList1DurationResetAll{HOLD, FAULT_LOUDNESS_SILENCE},
    setFaultList1ThresholdAll{LEVEL, FAULT_LOUDNESS_SILENCE},
    setFaultList2DurationAll{WAIT, FAULT_LOUDNESS_OVER},
    setFaultList2DurationResetAll{HOLD, FAULT_LOUDNESS_OVER},
    setFaultList2ThresholdAll{LEVEL, FAULT_LOUDNESS_OVER},
    setFaultList14ThresholdAll{LEVEL, {FAULT_VIDEO_FROZEN, FAULT_MOTION, FAULT_VIDEO_BLACK}},
    setFaultList15DurationAll{WAIT_AS_IS, {FAULT_VIDEO_FROZEN, FAULT_MOTION}};

// ---- One of a list: (input, sub, value)
inline constexpr FaultSetter
    setFaultList4DurationReset{HOLD, FAULT_AUDIO_TOO_QUIET},
    setFaultList5Duration{WAIT, FAULT_AUDIO_LOSS},
    setFaultList5DurationReset{HOLD, FAULT_AUDIO_LOSS},
    setFaultList6DurationReset{HOLD, FAULT_AUDIO_MONO},
    setFaultList7Duration{WAIT, FAULT_NON_PCM_LOSS},
    setFaultList7DurationReset{HOLD, FAULT_NON_PCM_LOSS},
    setFaultList8DurationReset{HOLD, FAULT_NON_PCM_CHANGE},
    setFaultList9Duration{WAIT, FAULT_708_SERVICE_LOSS},
    setFaultList9DurationReset{HOLD, FAULT_708_SERVICE_LOSS},
    setFaultList10Duration{WAIT, FAULT_CC_LOSS},
    setFaultList10DurationReset{HOLD, FAULT_CC_LOSS},
    setFaultList11Duration{WAIT, FAULT_CC_TEXT_LOSS},
    setFaultList11DurationReset{HOLD, FAULT_CC_TEXT_LOSS},
    setFaultList12DurationReset{HOLD, FAULT_SCTE104_GPI},
    setFaultList13DurationReset{HOLD, FAULT_TIMECODE_GPI};
// clang-format on

// These also tell the input's audio monitor.
void setFaultList3Duration(u32 input, u32 sub, s32 value);
void setFaultList3DurationReset(u32 input, u32 sub, s32 value);
void setFaultList3Threshold(u32 input, u32 sub, s32 value);
void setFaultList4Duration(u32 input, u32 sub, s32 value);
void setFaultList4Threshold(u32 input, u32 sub, s32 value);
void setFaultList6Duration(u32 input, u32 sub, s32 value);
void setFaultList6Threshold(u32 input, u32 sub, s32 value);

// ---- Whether the fault at an index of a table stands
u32 getFaultStatus(snmp_fault_type table, u32 input, u32 index);
inline u32 getFaultStatus501(u32 input, u32 index) { return getFaultStatus(SNMP_FAULTS_VIDEO, input, index); }
inline u32 getFaultStatus503(u32 input, u32 index) { return getFaultStatus(SNMP_FAULTS_SPARE, input, index); }
inline u32 getFaultStatus505(u32 input, u32 index) { return getFaultStatus(SNMP_FAULTS_AUDIO, input, index); }
inline u32 getFaultStatus509(u32 input, u32 index) {
    return getFaultStatus(SNMP_FAULTS_ANCILLARY, input, index);
}
inline u32 getFaultStatus511(u32 input, u32 index) {
    return getFaultStatus(SNMP_FAULTS_NON_PCM, input, index);
}
inline u32 getFaultStatus513(u32 input, u32 index) {
    return getFaultStatus(SNMP_FAULTS_LOUDNESS, input, index);
}
inline u32 getFaultStatus519(u32 input, u32 index) {
    return getFaultStatus(SNMP_FAULTS_EVENTS, input, index);
}

}  // namespace mv::snmp_facade
