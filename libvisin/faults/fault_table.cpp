/*
 * Describes the faults of an input as a table of runs and fills a FaultMgr from it.
 * fault_pools_install sets the allocators for fault types, debouncers and factories, and so
 * belongs before the first of these is created. visinit_build_fault_mgr then expands each run into
 * single faults, gives each a type and a debouncer, enters them in the registry with their bit and
 * SNMP index, and finally refreshes them all.
 */
#include "libvisin/faults/fault_table.h"

#include <assert.h>

#include "libvisin/faults/fault_hysteresis.h"
#include "sw/fpga_reg_if.h"

namespace mv {

// A run of faults with the same settings: id, bit and SNMP index go up together.
struct fltmgr_spec_t {
    // The ids of a run are first + n, so they must be consecutive. Where ids, bits or indexes
    // jump, a new run is needed: the sixteen FAULT_AUDIO_LOSS faults take two, as their bits lie
    // in words 1 and 4.
    visin_fault_id_t first;
    u32 count;
    u32 wait, hold;  // see IFaultMgr for the units
    s32 level;
    // Only the bit goes up within a run, never the word, so bit + count must not exceed 32;
    // setFaultBit ignores what lies beyond. FAULT_708_SERVICE_LOSS takes bits 4 to 19 of word 2.
    // Two runs must not share a bit, or faultIdAt knows only the later one.
    u32 word, bit;
    // snmpIndex + count must stay within the size of the table in fault_mgr.cpp.
    // FAULT_AUDIO_LOSS[8] with its 8 faults takes 52 to 59, the last of the 60 for audio. Indexes
    // may be left free, such as 36 to 43 there, for which faultIdOfSnmp gives 0.
    u32 snmpIndex, snmpType;
};

// clang-format off
static constexpr fltmgr_spec_t fault_specs[] = {
    //                         count    wait    hold level word bit index
    {FAULT_VIDEO_LOSS,             1,      0,  3'000,    0,   0,  2,    0, SNMP_FAULTS_VIDEO},
    {FAULT_VIDEO_FROZEN,           1,     42,  3'000,    8,   0,  9,    1, SNMP_FAULTS_VIDEO},
    {FAULT_VIDEO_BLACK,            1,     42,  3'000,    8,   0, 13,    2, SNMP_FAULTS_VIDEO},
    {FAULT_MOTION,                 1,     42,  3'000,    8,   0, 11,    3, SNMP_FAULTS_VIDEO},
    {FAULT_AUDIO_TOO_LOUD[0],      8,      0,  3'000,    0,   1, 16,    4, SNMP_FAULTS_AUDIO},
    {FAULT_AUDIO_TOO_LOUD[8],      8,      0,  3'000,    0,   4, 16,   12, SNMP_FAULTS_AUDIO},
    {FAULT_AUDIO_TOO_QUIET[0],     8,     10,  3'000,  -60,   1,  8,   20, SNMP_FAULTS_AUDIO},
    {FAULT_AUDIO_TOO_QUIET[8],     8,     10,  3'000,  -60,   4,  8,   28, SNMP_FAULTS_AUDIO},
    {FAULT_AUDIO_LOSS[0],          8,      0,  3'000,    0,   1,  0,   44, SNMP_FAULTS_AUDIO},
    {FAULT_AUDIO_LOSS[8],          8,      0,  3'000,    0,   4,  0,   52, SNMP_FAULTS_AUDIO},
    {FAULT_CC_LOSS[0],             4, 30'000,  3'000,    0,   0, 18,    4, SNMP_FAULTS_ANCILLARY},
    {FAULT_CC_TEXT_LOSS[0],        4, 30'000,  3'000,    0,   0, 22,    8, SNMP_FAULTS_ANCILLARY},
    {FAULT_708_SERVICE_LOSS[0],   16, 30'000,  3'000,    0,   2,  4,   12, SNMP_FAULTS_ANCILLARY},
    {FAULT_AFD_CHANGE,             1,      0,  3'000,    0,   3, 23,   28, SNMP_FAULTS_ANCILLARY},
    {FAULT_AFD_LOSS,               1, 30'000,  3'000,    0,   2, 30,   29, SNMP_FAULTS_ANCILLARY},
    {FAULT_CC_WAVEFORM_LOSS,       1, 15'000,  3'000,    0,   0, 27,   32, SNMP_FAULTS_ANCILLARY},
    {FAULT_RATING_LOSS,            1, 45'000,  3'000,    0,   0, 17,   33, SNMP_FAULTS_ANCILLARY},
    {FAULT_RATING_CHANGE,          1,      0,  3'000,    0,   0, 29,   34, SNMP_FAULTS_ANCILLARY},
    {FAULT_SOURCE_ID_LOSS,         1, 30'000,  3'000,    0,   0, 16,   35, SNMP_FAULTS_ANCILLARY},
    {FAULT_VITC_LOSS,              1, 30'000,  3'000,    0,   0, 15,   36, SNMP_FAULTS_ANCILLARY},
    {FAULT_VITC_WAVEFORM_LOSS,     1, 30'000,  3'000,    0,   0, 28,   37, SNMP_FAULTS_ANCILLARY},
    {FAULT_WSS_LOSS,               1, 60'000,  3'000,    0,   0, 31,   38, SNMP_FAULTS_ANCILLARY},
    {FAULT_XDS_LOSS,               1, 30'000,  3'000,    0,   0, 26,   39, SNMP_FAULTS_ANCILLARY},
    {FAULT_TELETEXT_LOSS,          1, 30'000,  3'000,    0,   0, 30,   41, SNMP_FAULTS_ANCILLARY},
    {FAULT_VIDEO_TYPE_CHANGE,      1,     30,  3'000,    0,   0,  7,   43, SNMP_FAULTS_ANCILLARY},
    {FAULT_MACROBLOCKING,          1,     50,  6'000,    9,   2, 31,   44, SNMP_FAULTS_ANCILLARY},
    {FAULT_SCTE104_GPI[0],         6,      0,  3'000,    0,   6, 16,   45, SNMP_FAULTS_ANCILLARY},
    {FAULT_NAES_SOURCE_LOSS,       1, 20'000, 10'000,  -60,   2, 22,   51, SNMP_FAULTS_ANCILLARY},
    {FAULT_NAES_DATA_LOSS,         1, 20'000, 10'000,  -60,   2, 23,   52, SNMP_FAULTS_ANCILLARY},
    {FAULT_AMOL_SOURCE_LOSS,       1, 20'000, 10'000,  -60,   2, 24,   53, SNMP_FAULTS_ANCILLARY},
    {FAULT_AMOL_DATA_LOSS,         1, 20'000, 10'000,  -60,   2, 25,   54, SNMP_FAULTS_ANCILLARY},
    {FAULT_WATERMARK_LOSS,         1, 30'000, 10'000,    0,   5, 26,   55, SNMP_FAULTS_ANCILLARY},
    {FAULT_NAES_MISMATCH,          1, 30'000, 10'000,    0,   5, 27,   56, SNMP_FAULTS_ANCILLARY},
    {FAULT_AMOL_MISMATCH,          1, 30'000, 10'000,    0,   5, 28,   57, SNMP_FAULTS_ANCILLARY},
    {FAULT_WATERMARK_MISMATCH,     1, 30'000, 10'000,    0,   5, 29,   58, SNMP_FAULTS_ANCILLARY},
    {FAULT_NON_PCM_LOSS[0],        4,      0,  3'000,    0,   2,  0,    0, SNMP_FAULTS_NON_PCM},
    {FAULT_NON_PCM_LOSS[4],        4,      0,  3'000,    0,   3, 25,    4, SNMP_FAULTS_NON_PCM},
    {FAULT_NON_PCM_CHANGE[0],      4,      0,  3'000,    0,   5,  0,    8, SNMP_FAULTS_NON_PCM},
    {FAULT_NON_PCM_CHANGE[4],      4,      0,  3'000,    0,   5, 20,   12, SNMP_FAULTS_NON_PCM},
    {FAULT_LOUDNESS_OVER[0],       8,  3'000,  3'000,  -27,   5,  4,    0, SNMP_FAULTS_LOUDNESS},
    {FAULT_LOUDNESS_OVER[8],       8,  3'000,  3'000,  -27,   7, 11,    8, SNMP_FAULTS_LOUDNESS},
    {FAULT_LOUDNESS_SILENCE[0],    8,  3'000,  3'000,  -52,   5, 12,   16, SNMP_FAULTS_LOUDNESS},
    {FAULT_LOUDNESS_SILENCE[8],    8,  3'000,  3'000,  -52,   7, 19,   24, SNMP_FAULTS_LOUDNESS},
    {FAULT_TIMECODE_GPI[0],        2,      0,  3'000,    0,   2, 20,    0, SNMP_FAULTS_EVENTS},
    {FAULT_TIMECODE_GPI[2],        4,      0,  3'000,    0,   2, 26,    2, SNMP_FAULTS_EVENTS},
    {FAULT_VIDEO_TYPE_MISMATCH,    1,  3'000,  3'000,    0,   5, 30,    7, SNMP_FAULTS_EVENTS},
    {FAULT_SCTE104_EVENT[0],      19,      0,  3'000,    0,   8,  0,    8, SNMP_FAULTS_EVENTS},
};
// clang-format on

void fault_pools_install() {
    // The second half is for those who have debouncers of their own.
    static SafeAllocOnlyArena<FaultHystTime, 2 * MAX_VID_INPUTS * MAX_FAULTS> debouncers;
    // Room for one factory per video input. Like the debouncers it is static, because the classes
    // are given its address and use it after this function has returned.
    static SafeAllocOnlyArena<FaultTypeFactory, MAX_VID_INPUTS> factories;
    FaultType::setAllocator(FaultTypeFactory::typePool());
    FaultHysteresis::setAllocator(&debouncers);
    FaultTypeFactory::setAllocator(&factories);
}

// Fills the registry of one input. The settings come from the table, so a fault is added there and
// not here.
void visinit_build_fault_mgr(FaultTypeFactory& factory, FaultMgr& registry) {
    for (const fltmgr_spec_t& run : fault_specs) {
        for (u32 n = 0; n < run.count; ++n) {
            // With n = 2 the run of FAULT_CC_LOSS gives its third id, bit 20 of word 0, which
            // fault_names.cpp calls "Loss of CC3", and SNMP index 6.
            const auto id = visin_fault_id_t(run.first + n);
            FaultType* ft = factory.create(id, run.wait, run.hold, run.level);
            // With a null type the id would count as unregistered, and the registry would silently
            // pass over the fault.
            assert(ft);
            FaultHysteresis* fh = FaultHystFactory::create(id, visinit_aux_object());
            // A null debouncer would go unnoticed until the first update, as the registry looks
            // only at the type.
            assert(fh);
            registry.registerFault(id, ft, fh);
            registry.setFaultBit(id, run.word, run.bit + n);
            registry.setSnmpIndex(id, run.snmpIndex + n, run.snmpType);
        }
    }
    // Comes after the loop because refresh skips ids that have no type yet. Until then the
    // settings from the table haven't been sent on by the registry.
    registry.refreshAll();
}

}  // namespace mv
