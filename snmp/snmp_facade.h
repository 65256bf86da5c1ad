// What the objects of objects.inc call where a handler alone won't do. With debug prints on, a setter prints
// its own name and arguments.
#pragma once
#include "lib/dp/tav_dp.h"
#include "snmp/fault_handlers.h"
#include "sw/card_status.h"

namespace mv::snmp_facade {

// ---- Outputs
void snmp_set_outputAudioSelect(u32 output, s32 input);  // from 1
void snmp_set_sdi4kFormat(u32 output, s32 format);
void snmp_set_destinationIPAddress(u32 output, u32 port, const char* text);
void snmp_set_destinationUDPPortNumber(u32 output, u32 port, s32 value);
void snmp_set_destinationTTL(u32 output, u32 port, s32 value);

// ---- Encoders
void snmp_set_encTsEnable(u32 encoder, s32 value);
void snmp_set_outputIPAddress(u32 encoder, u32 port, const char* text);
void snmp_set_outputUDPPortNumber(u32 encoder, u32 port, s32 value);
void snmp_set_outputTTL(u32 encoder, u32 port, s32 value);
void snmp_set_outputTSBitRate(u32 encoder, s32 value);
void snmp_set_encTsPacketsPerFrame(u32 encoder, s32 value);
void snmp_set_encPmtPID(u32 encoder, s32 value);
void snmp_set_encVideoPID(u32 encoder, s32 value);
void snmp_set_encVancPID(u32 encoder, s32 value);
void snmp_set_encPcrPID(u32 encoder, s32 value);
void snmp_set_latencyMode(u32 encoder, s32 value);
void snmp_set_encAudioInputSelect(u32 encoder, s32 value);
u32 snmp_get_outputTSBitRate(u32 encoder);
u32 snmp_get_encVideoBitRate(u32 encoder);
u32 snmp_get_encPmtPID(u32 encoder);
u32 snmp_get_encVideoPID(u32 encoder);

// ---- HDR metadata
enum hdr_part_t {
    HDR_WHOLE,
    HDR_FIRST,  // of a pair
    HDR_SECOND,
    HDR_X,  // the same, from units of 0.0001
    HDR_Y,
};
void setHdr(u32 output, hdr_attribute attribute, hdr_part_t part, s32 value,
            const char* name = __builtin_FUNCTION());
void snmp_set_hDRInfoframe(u32 output, s32 value);
// clang-format off
inline void snmp_set_hDRColorspace(u32 output, s32 v) { setHdr(output, HDR_COLOUR_SPACE, HDR_WHOLE, v); }
inline void snmp_set_hDREOTF(u32 output, s32 v) { setHdr(output, HDR_EOTF, HDR_WHOLE, v); }
inline void snmp_set_hDRGamut(u32 output, s32 v) { setHdr(output, HDR_GAMUT, HDR_WHOLE, v); }
inline void snmp_set_hDRDisplayMasteringLuminanceMin(u32 output, s32 v) { setHdr(output, HDR_MIN_LUMINANCE, HDR_WHOLE, v); }
inline void snmp_set_hDRDisplayMasteringLuminanceMax(u32 output, s32 v) { setHdr(output, HDR_MAX_LUMINANCE, HDR_WHOLE, v); }
inline void snmp_set_hDRWhiteX(u32 output, s32 v) { setHdr(output, HDR_WHITE_POINT, HDR_X, v); }
inline void snmp_set_hDRWhiteY(u32 output, s32 v) { setHdr(output, HDR_WHITE_POINT, HDR_Y, v); }
inline void snmp_set_hDRGreenX(u32 output, s32 v) { setHdr(output, HDR_GREEN, HDR_X, v); }
inline void snmp_set_hDRGreenY(u32 output, s32 v) { setHdr(output, HDR_GREEN, HDR_Y, v); }
inline void snmp_set_hDRBlueX(u32 output, s32 v) { setHdr(output, HDR_BLUE, HDR_X, v); }
inline void snmp_set_hDRBlueY(u32 output, s32 v) { setHdr(output, HDR_BLUE, HDR_Y, v); }
inline void snmp_set_hDRRedX(u32 output, s32 v) { setHdr(output, HDR_RED, HDR_X, v); }
inline void snmp_set_hDRRedY(u32 output, s32 v) { setHdr(output, HDR_RED, HDR_Y, v); }
inline void snmp_set_hDRMaxCLL(u32 output, s32 v) { setHdr(output, HDR_LIGHT_LEVELS, HDR_FIRST, v); }
inline void snmp_set_hDRMaxFALL(u32 output, s32 v) { setHdr(output, HDR_LIGHT_LEVELS, HDR_SECOND, v); }

// ---- SCTE-104 messages
void setScte104(const FaultSetter& handler, u32 input, s32 value, const char* name = __builtin_FUNCTION());
inline void snmp_set_scte104ProgramStartDurationReset(u32 input, s32 v) { setScte104(setScte104ProgramStartDurationReset, input, v); }
inline void snmp_set_scte104ProgramEndDurationReset(u32 input, s32 v) { setScte104(setScte104ProgramEndDurationReset, input, v); }
inline void snmp_set_scte104ChapterStartDurationReset(u32 input, s32 v) { setScte104(setScte104ChapterStartDurationReset, input, v); }
inline void snmp_set_scte104ChapterEndDurationReset(u32 input, s32 v) { setScte104(setScte104ChapterEndDurationReset, input, v); }
inline void snmp_set_scte104ProviderAdStartDurationReset(u32 input, s32 v) { setScte104(setScte104ProviderAdStartDurationReset, input, v); }
inline void snmp_set_scte104ProviderAdEndDurationReset(u32 input, s32 v) { setScte104(setScte104ProviderAdEndDurationReset, input, v); }
inline void snmp_set_scte104DistributorAdStartDurationReset(u32 input, s32 v) { setScte104(setScte104DistributorAdStartDurationReset, input, v); }
inline void snmp_set_scte104DistributorAdEndDurationReset(u32 input, s32 v) { setScte104(setScte104DistributorAdEndDurationReset, input, v); }
inline void snmp_set_scte104PlacementOpStartDurationReset(u32 input, s32 v) { setScte104(setScte104PlacementOpStartDurationReset, input, v); }
inline void snmp_set_scte104PlacementOpEndDurationReset(u32 input, s32 v) { setScte104(setScte104PlacementOpEndDurationReset, input, v); }
inline void snmp_set_scte104WebRestrictDurationReset(u32 input, s32 v) { setScte104(setScte104WebRestrictDurationReset, input, v); }
inline void snmp_set_scte104RgnBlackoutDurationReset(u32 input, s32 v) { setScte104(setScte104RgnBlackoutDurationReset, input, v); }
inline void snmp_set_scte104SpliceStartNormalDurationReset(u32 input, s32 v) { setScte104(setScte104SpliceStartNormalDurationReset, input, v); }
inline void snmp_set_scte104SpliceStartImmediateDurationReset(u32 input, s32 v) { setScte104(setScte104SpliceStartImmediateDurationReset, input, v); }
inline void snmp_set_scte104SpliceEndNormalDurationReset(u32 input, s32 v) { setScte104(setScte104SpliceEndNormalDurationReset, input, v); }
inline void snmp_set_scte104SpliceEndImmediateDurationReset(u32 input, s32 v) { setScte104(setScte104SpliceEndImmediateDurationReset, input, v); }
inline void snmp_set_scte104SpliceCancelDurationReset(u32 input, s32 v) { setScte104(setScte104SpliceCancelDurationReset, input, v); }
inline void snmp_set_scte104BreakStartDurationReset(u32 input, s32 v) { setScte104(setScte104BreakStartDurationReset, input, v); }
inline void snmp_set_scte104BreakEndDurationReset(u32 input, s32 v) { setScte104(setScte104BreakEndDurationReset, input, v); }
// clang-format on

// ---- The entries of the alarm tables: 0 or 1
inline u32 snmp_get_fault_status_501(u32 index, u32 input) { return getFaultStatus501(input, index); }
inline u32 snmp_get_fault_status_503(u32 index, u32 input) { return getFaultStatus503(input, index); }
inline u32 snmp_get_fault_status_505(u32 index, u32 input) { return getFaultStatus505(input, index); }
inline u32 snmp_get_fault_status_509(u32 index, u32 input) { return getFaultStatus509(input, index); }
inline u32 snmp_get_fault_status_511(u32 index, u32 input) { return getFaultStatus511(input, index); }
inline u32 snmp_get_fault_status_513(u32 index, u32 input) { return getFaultStatus513(input, index); }
inline u32 snmp_get_fault_status_519(u32 index, u32 input) { return getFaultStatus519(input, index); }
inline u32 snmp_get_status_507(u32 kind, u32 port) { return card_status_slot_byte(kind, port); }
inline u32 snmp_get_status_515(u32 kind, u32 port) { return card_status_slot_byte(kind, port); }

}  // namespace mv::snmp_facade
