#include "snmp/fault_handlers.h"

#include "libvisin/audio/audio_alarm_cfg.h"
#include "libvisin/visin_init.h"
#include "sw/sdi/fpga/fpga_capabilities.h"

namespace mv::snmp_facade {

static IFaultMgr* faults_of(u32 input) {
    return input < hw_fpga_num_inputs() ? visinit_get_fault_mgr(input) : nullptr;
}

void FaultSetter::operator()(u32 input, s32 value) const {
    IFaultMgr* const faults = faults_of(input);
    for (u32 n = 0; n < _count; ++n)
        if (!faults || !faults->isRegistered(_ids[n])) return;
    for (u32 n = 0; n < _count; ++n) {
        if (_setting == LEVEL)
            faults->setLevel(_ids[n], value);
        else if (_setting == HOLD)
            faults->setHold(_ids[n], u32(value) * 1000);
        else
            faults->setWait(_ids[n], u32(value) * (_setting == WAIT ? 1000 : 1));
        faults->refresh(_ids[n]);
    }
}

void FaultSetter::operator()(u32 input, u32 sub, s32 value) const {
    if (sub < _count) FaultSetter(_setting, {_ids[sub]})(input, value);
}

// ---- With the audio monitor

template <class T>
static void tell_monitor(u32 input, void (AudioAlarmCfg::*set)(u32, T), u32 sub, s32 value) {
    if (AudioAlarmCfg* const monitor = faults_of(input) ? audio_alarm_cfg_for_input(input) : nullptr)
        (monitor->*set)(sub, T(value));
}

void setFaultList3Duration(u32 input, u32 sub, s32 value) {
    FaultSetter(WAIT, FAULT_AUDIO_TOO_LOUD)(input, sub, value);
    tell_monitor(input, &AudioAlarmCfg::ignoredSettingA, sub, value);
}
void setFaultList3DurationReset(u32 input, u32 sub, s32 value) {
    FaultSetter(HOLD, FAULT_AUDIO_TOO_LOUD)(input, sub, value);
    tell_monitor(input, &AudioAlarmCfg::ignoredSettingB, sub, value);
}
void setFaultList3Threshold(u32 input, u32 sub, s32 value) {
    FaultSetter(LEVEL, FAULT_AUDIO_TOO_LOUD)(input, sub, value);
    tell_monitor(input, &AudioAlarmCfg::setOverThreshold, sub, value);
}
void setFaultList4Duration(u32 input, u32 sub, s32 value) {
    constexpr s32 MONITORS_SECOND = 1;  // the fault waits for the rest
    FaultSetter(WAIT, FAULT_AUDIO_TOO_QUIET)(input, sub, value - MONITORS_SECOND);
    tell_monitor(input, &AudioAlarmCfg::setSilenceDuration, sub, MONITORS_SECOND);
}
void setFaultList4Threshold(u32 input, u32 sub, s32 value) {
    FaultSetter(LEVEL, FAULT_AUDIO_TOO_QUIET)(input, sub, value);
    tell_monitor(input, &AudioAlarmCfg::setSilenceThreshold, sub, value);
}
void setFaultList6Duration(u32 input, u32 sub, s32 value) {
    FaultSetter(WAIT, FAULT_AUDIO_MONO)(input, sub, value);
    tell_monitor(input, &AudioAlarmCfg::setSamePhaseDuration, sub, value);
}
void setFaultList6Threshold(u32 input, u32 sub, s32 value) {
    FaultSetter(LEVEL, FAULT_AUDIO_MONO)(input, sub, value);
    tell_monitor(input, &AudioAlarmCfg::setSamePhaseThreshold, sub, value);
}

u32 getFaultStatus(snmp_fault_type table, u32 input, u32 index) {
    const IFaultMgr* const faults = faults_of(input);
    return faults && faults->isSet(faults->faultIdOfSnmp(table, index));
}

}  // namespace mv::snmp_facade
