/*
 * Holds a fixed list of alarms, each with a bit, a key and a default name, and a writable table of
 * names with a slot for each bit. fault_names_init copies the defaults into the table; from then
 * on fault_name_set and fault_name_get work on the table alone. fault_key_lookup reads the fixed
 * list, so it works before init and renaming doesn't affect it. The names of numbered GPIs, VGPIs
 * and tallies are composed on request and leave the table as it is.
 */
#include "libvisin/faults/fault_names.h"

#include <cstring>

#include "lib/util/format.h"
#include "lib/util/number.h"

namespace mv {

struct alarm {
    // Counted through the whole FaultSet, word * 32 + bit: 232 is bit 8 of word 7. It indexes
    // fault_name_table unchecked in fault_names_init, so it must stay below FaultSet::BITS, which
    // is 288.
    u32 bit;
    // The key is matched exactly by fault_key_lookup, so changing one breaks the configurations
    // that use it. The name is only the default that a slot starts with.
    const char *key, *name;
};
// Bits may be left out, such as 110 to 115 and 216 to 223; their slots stay nameless until
// fault_name_set fills them. For loss, level, phase and mono alarms, groups C and D repeat the
// layout of A and B 96 bits higher: channel 1 loss is 32 in group A and 128 in group C. The
// longest name has 31 characters, so each fits in FAULT_NAME_LENGTH.
static constexpr alarm alarms[] = {
    {0, "vidSyncLoss", "Video Sync Loss"},
    {1, "vidBurstLoss", "Video Burst Loss"},
    {2, "lossOfVideo", "Loss of Video"},
    {3, "aplMax", "APL Max"},
    {4, "aplMin", "APL Min"},
    {5, "edhAP", "EDH AP"},
    {6, "edhFF", "EDH FF"},
    {7, "vidTypeChg", "Video Type Changed"},
    {8, "vidSrcChg", "Video Source Changed"},
    {9, "vidFrozAP", "Video Frozen (AP)"},
    {10, "vidFrozREG", "Video Frozen (REG)"},
    {11, "motionDetAP", "Motion Detected (AP)"},
    {12, "motionDetREG", "Motion Detected (REG)"},
    {13, "vidBlackAP", "Video Black (AP)"},
    {14, "vidBlackREG", "Video Black (REG)"},
    {15, "lossOfVITC", "Loss of VITC"},
    {16, "lossOfSrcID", "Loss of Source ID"},
    {17, "lossOfProgRating", "Loss of Program Rating"},
    {18, "lossOfCC1", "Loss of CC1"},
    {19, "lossOfCC2", "Loss of CC2"},
    {20, "lossOfCC3", "Loss of CC3"},
    {21, "lossOfCC4", "Loss of CC4"},
    {22, "lossOfT1", "Loss of T1"},
    {23, "lossOfT2", "Loss of T2"},
    {24, "lossOfT3", "Loss of T3"},
    {25, "lossOfT4", "Loss of T4"},
    {26, "lossOfXDS", "Loss of XDS"},
    {27, "lossOfCCWvfm", "Loss of CC Waveform"},
    {28, "lossOfVITCWvfm", "Loss of VITC Waveform"},
    {29, "prChanged", "PR Changed"},
    {30, "lossOfWrldStdTeleTxt", "Loss World Std. Teletext"},
    {31, "lossOfWSS", "Loss of WSS"},
    {32, "GrACh1AudLoss", "Gr. A Ch. 1 Audio Loss"},
    {33, "GrACh2AudLoss", "Gr. A Ch. 2 Audio Loss"},
    {34, "GrACh3AudLoss", "Gr. A Ch. 3 Audio Loss"},
    {35, "GrACh4AudLoss", "Gr. A Ch. 4 Audio Loss"},
    {36, "GrBCh1AudLoss", "Gr. B Ch. 1 Audio Loss"},
    {37, "GrBCh2AudLoss", "Gr. B Ch. 2 Audio Loss"},
    {38, "GrBCh3AudLoss", "Gr. B Ch. 3 Audio Loss"},
    {39, "GrBCh4AudLoss", "Gr. B Ch. 4 Audio Loss"},
    {40, "GrACh1AudTooQuiet", "Gr. A Ch. 1 Audio Too Quiet"},
    {41, "GrACh2AudTooQuiet", "Gr. A Ch. 2 Audio Too Quiet"},
    {42, "GrACh3AudTooQuiet", "Gr. A Ch. 3 Audio Too Quiet"},
    {43, "GrACh4AudTooQuiet", "Gr. A Ch. 4 Audio Too Quiet"},
    {44, "GrBCh1AudTooQuiet", "Gr. B Ch. 1 Audio Too Quiet"},
    {45, "GrBCh2AudTooQuiet", "Gr. B Ch. 2 Audio Too Quiet"},
    {46, "GrBCh3AudTooQuiet", "Gr. B Ch. 3 Audio Too Quiet"},
    {47, "GrBCh4AudTooQuiet", "Gr. B Ch. 4 Audio Too Quiet"},
    {48, "GrACh1AudTooLoud", "Gr. A Ch. 1 Audio Too Loud"},
    {49, "GrACh2AudTooLoud", "Gr. A Ch. 2 Audio Too Loud"},
    {50, "GrACh3AudTooLoud", "Gr. A Ch. 3 Audio Too Loud"},
    {51, "GrACh4AudTooLoud", "Gr. A Ch. 4 Audio Too Loud"},
    {52, "GrBCh1AudTooLoud", "Gr. B Ch. 1 Audio Too Loud"},
    {53, "GrBCh2AudTooLoud", "Gr. B Ch. 2 Audio Too Loud"},
    {54, "GrBCh3AudTooLoud", "Gr. B Ch. 3 Audio Too Loud"},
    {55, "GrBCh4AudTooLoud", "Gr. B Ch. 4 Audio Too Loud"},
    {56, "GrACh12AudPhaseRev", "Gr. A Ch. 1/2 Audio Phase Rev."},
    {57, "GrACh34AudPhaseRev", "Gr. A Ch. 3/4 Audio Phase Rev."},
    {58, "GrBCh12AudPhaseRev", "Gr. B Ch. 1/2 Audio Phase Rev."},
    {59, "GrBCh34AudPhaseRev", "Gr. B Ch. 3/4 Audio Phase Rev."},
    {60, "GrACh12AudMono", "Gr. A Ch. 1/2 Audio Mono"},
    {61, "GrACh34AudMono", "Gr. A Ch. 3/4 Audio Mono"},
    {62, "GrBCh12AudMono", "Gr. B Ch. 1/2 Audio Mono"},
    {63, "GrBCh34AudMono", "Gr. B Ch. 3/4 Audio Mono"},
    {64, "GrACh12ComprAudLoss", "Gr. A Ch. 1/2 Compr. Audio Loss"},
    {65, "GrACh34ComprAudLoss", "Gr. A Ch. 3/4 Compr. Audio Loss"},
    {66, "GrBCh12ComprAudLoss", "Gr. B Ch. 1/2 Compr. Audio Loss"},
    {67, "GrBCh34ComprAudLoss", "Gr. B Ch. 3/4 Compr. Audio Loss"},
    {68, "lossOf708Serv1", "Loss of 708 Service 1"},
    {69, "lossOf708Serv2", "Loss of 708 Service 2"},
    {70, "lossOf708Serv3", "Loss of 708 Service 3"},
    {71, "lossOf708Serv4", "Loss of 708 Service 4"},
    {72, "lossOf708Serv5", "Loss of 708 Service 5"},
    {73, "lossOf708Serv6", "Loss of 708 Service 6"},
    {74, "lossOf708Serv7", "Loss of 708 Service 7"},
    {75, "lossOf708Serv8", "Loss of 708 Service 8"},
    {76, "lossOf708Serv9", "Loss of 708 Service 9"},
    {77, "lossOf708Serv10", "Loss of 708 Service 10"},
    {78, "lossOf708Serv11", "Loss of 708 Service 11"},
    {79, "lossOf708Serv12", "Loss of 708 Service 12"},
    {80, "lossOf708Serv13", "Loss of 708 Service 13"},
    {81, "lossOf708Serv14", "Loss of 708 Service 14"},
    {82, "lossOf708Serv15", "Loss of 708 Service 15"},
    {83, "lossOf708Serv16", "Loss of 708 Service 16"},
    {84, "timecodeRctlGPI1", "Timecode RCTL GPI1"},
    {85, "timecodeRctlGPI2", "Timecode RCTL GPI2"},
    {86, "lossOfNaesSrc", "Loss of NAES Source"},
    {87, "lossOfNaesData", "Loss of NAES Data"},
    {88, "lossOfAmolSrc", "Loss of AMOL Source"},
    {89, "lossOfAmolData", "Loss of AMOL Data"},
    {90, "timecodeRctlGPI3", "Timecode RCTL GPI3"},
    {91, "timecodeRctlGPI4", "Timecode RCTL GPI4"},
    {92, "timecodeRctlGPI5", "Timecode RCTL GPI5"},
    {93, "timecodeRctlGPI6", "Timecode RCTL GPI6"},
    {94, "lossOfSMPTEAFD", "Loss of SMPTE AFD"},
    {95, "macroblockingDet", "Macroblocking Detected"},
    {96, "tally01", "Tally 01"},
    {97, "tally02", "Tally 02"},
    {98, "tally03", "Tally 03"},
    {99, "tally04", "Tally 04"},
    {100, "tally05", "Tally 05"},
    {101, "tally06", "Tally 06"},
    {102, "tally07", "Tally 07"},
    {103, "tally08", "Tally 08"},
    {104, "wstGPI01", "WST GPI 01"},
    {105, "wstGPI02", "WST GPI 02"},
    {106, "wstGPI03", "WST GPI 03"},
    {107, "wstGPI04", "WST GPI 04"},
    {108, "wstGPI05", "WST GPI 05"},
    {109, "wstGPI06", "WST GPI 06"},
    {116, "pplMax", "PPL Max"},
    {117, "pplMin", "PPL Min"},
    {118, "xlinkRedundant", "Xlink Redundant"},
    {119, "smpteAFDChg", "SMPTE AFD Change"},
    {120, "vidIdxLoss", "Video Index Loss"},
    {121, "GrCCh12ComprAudLoss", "Gr. C Ch. 1/2 Compr. Audio Loss"},
    {122, "GrCCh34ComprAudLoss", "Gr. C Ch. 3/4 Compr. Audio Loss"},
    {123, "GrDCh12ComprAudLoss", "Gr. D Ch. 1/2 Compr. Audio Loss"},
    {124, "GrDCh34ComprAudLoss", "Gr. D Ch. 3/4 Compr. Audio Loss"},
    {125, "vidIdxChg", "Video Index Change"},
    {126, "commIns", "Commercial Insert"},
    {127, "connErr", "Connection Error"},
    {128, "GrCCh1AudLoss", "Gr. C Ch. 1 Audio Loss"},
    {129, "GrCCh2AudLoss", "Gr. C Ch. 2 Audio Loss"},
    {130, "GrCCh3AudLoss", "Gr. C Ch. 3 Audio Loss"},
    {131, "GrCCh4AudLoss", "Gr. C Ch. 4 Audio Loss"},
    {132, "GrDCh1AudLoss", "Gr. D Ch. 1 Audio Loss"},
    {133, "GrDCh2AudLoss", "Gr. D Ch. 2 Audio Loss"},
    {134, "GrDCh3AudLoss", "Gr. D Ch. 3 Audio Loss"},
    {135, "GrDCh4AudLoss", "Gr. D Ch. 4 Audio Loss"},
    {136, "GrCCh1AudTooQuiet", "Gr. C Ch. 1 Audio Too Quiet"},
    {137, "GrCCh2AudTooQuiet", "Gr. C Ch. 2 Audio Too Quiet"},
    {138, "GrCCh3AudTooQuiet", "Gr. C Ch. 3 Audio Too Quiet"},
    {139, "GrCCh4AudTooQuiet", "Gr. C Ch. 4 Audio Too Quiet"},
    {140, "GrDCh1AudTooQuiet", "Gr. D Ch. 1 Audio Too Quiet"},
    {141, "GrDCh2AudTooQuiet", "Gr. D Ch. 2 Audio Too Quiet"},
    {142, "GrDCh3AudTooQuiet", "Gr. D Ch. 3 Audio Too Quiet"},
    {143, "GrDCh4AudTooQuiet", "Gr. D Ch. 4 Audio Too Quiet"},
    {144, "GrCCh1AudTooLoud", "Gr. C Ch. 1 Audio Too Loud"},
    {145, "GrCCh2AudTooLoud", "Gr. C Ch. 2 Audio Too Loud"},
    {146, "GrCCh3AudTooLoud", "Gr. C Ch. 3 Audio Too Loud"},
    {147, "GrCCh4AudTooLoud", "Gr. C Ch. 4 Audio Too Loud"},
    {148, "GrDCh1AudTooLoud", "Gr. D Ch. 1 Audio Too Loud"},
    {149, "GrDCh2AudTooLoud", "Gr. D Ch. 2 Audio Too Loud"},
    {150, "GrDCh3AudTooLoud", "Gr. D Ch. 3 Audio Too Loud"},
    {151, "GrDCh4AudTooLoud", "Gr. D Ch. 4 Audio Too Loud"},
    {152, "GrCCh12AudPhaseRev", "Gr. C Ch 1/2 Audio Phase Rev."},
    {153, "GrCCh34AudPhaseRev", "Gr. C Ch 3/4 Audio Phase Rev."},
    {154, "GrDCh12AudPhaseRev", "Gr. D Ch 1/2 Audio Phase Rev."},
    {155, "GrDCh34AudPhaseRev", "Gr. D Ch 3/4 Audio Phase Rev."},
    {156, "GrCCh12AudMono", "Gr. C Ch 1/2 Audio Mono"},
    {157, "GrCCh34AudMono", "Gr. C Ch 3/4 Audio Mono"},
    {158, "GrDCh12AudMono", "Gr. D Ch 1/2 Audio Mono"},
    {159, "GrDCh34AudMono", "Gr. D Ch 3/4 Audio Mono"},
    {160, "GrACh12AudChg", "Gr. A Ch. 12 Audio Type Change"},
    {161, "GrACh34AudChg", "Gr. A Ch. 34 Audio Type Change"},
    {162, "GrBCh12AudChg", "Gr. B Ch. 12 Audio Type Change"},
    {163, "GrBCh34AudChg", "Gr. B Ch. 34 Audio Type Change"},
    {164, "AudLoudOver1", "Audio Loud Over 1"},
    {165, "AudLoudOver2", "Audio Loud Over 2"},
    {166, "AudLoudOver3", "Audio Loud Over 3"},
    {167, "AudLoudOver4", "Audio Loud Over 4"},
    {168, "AudLoudOver5", "Audio Loud Over 5"},
    {169, "AudLoudOver6", "Audio Loud Over 6"},
    {170, "AudLoudOver7", "Audio Loud Over 7"},
    {171, "AudLoudOver8", "Audio Loud Over 8"},
    {172, "AudLoudSilnc1", "Audio Loud Silence 1"},
    {173, "AudLoudSilnc2", "Audio Loud Silence 2"},
    {174, "AudLoudSilnc3", "Audio Loud Silence 3"},
    {175, "AudLoudSilnc4", "Audio Loud Silence 4"},
    {176, "AudLoudSilnc5", "Audio Loud Silence 5"},
    {177, "AudLoudSilnc6", "Audio Loud Silence 6"},
    {178, "AudLoudSilnc7", "Audio Loud Silence 7"},
    {179, "AudLoudSilnc8", "Audio Loud Silence 8"},
    {180, "GrCCh12AudChg", "Gr. C Ch. 12 Audio Type Change"},
    {181, "GrCCh34AudChg", "Gr. C Ch. 34 Audio Type Change"},
    {182, "GrDCh12AudChg", "Gr. D Ch. 12 Audio Type Change"},
    {183, "GrDCh34AudChg", "Gr. D Ch. 34 Audio Type Change"},
    {184, "bitratelow", "Bitrate Low"},
    {185, "bitratehigh", "Bitrate High"},
    {186, "lossOfWatermark", "Loss of Watermark"},
    {187, "naesMismatch", "NAES Mismatch"},
    {188, "amolMismatch", "AMOL Mismatch"},
    {189, "watermarkCodeMismatch", "Watermark Code Mismatch"},
    {190, "videoStandardMismatch", "Video Standard Mismatch"},
    {191, "EncryptionPres", "Encryption Present"},
    {192, "GrACh1AudPres", "Gr. A Ch. 1 Audio Present"},
    {193, "GrACh2AudPres", "Gr. A Ch. 2 Audio Present"},
    {194, "GrACh3AudPres", "Gr. A Ch. 3 Audio Present"},
    {195, "GrACh4AudPres", "Gr. A Ch. 4 Audio Present"},
    {196, "GrBCh1AudPres", "Gr. B Ch. 1 Audio Present"},
    {197, "GrBCh2AudPres", "Gr. B Ch. 2 Audio Present"},
    {198, "GrBCh3AudPres", "Gr. B Ch. 3 Audio Present"},
    {199, "GrBCh4AudPres", "Gr. B Ch. 4 Audio Present"},
    {200, "GrCCh1AudPres", "Gr. C Ch. 1 Audio Present"},
    {201, "GrCCh2AudPres", "Gr. C Ch. 2 Audio Present"},
    {202, "GrCCh3AudPres", "Gr. C Ch. 3 Audio Present"},
    {203, "GrCCh4AudPres", "Gr. C Ch. 4 Audio Present"},
    {204, "GrDCh1AudPres", "Gr. D Ch. 1 Audio Present"},
    {205, "GrDCh2AudPres", "Gr. D Ch. 2 Audio Present"},
    {206, "GrDCh3AudPres", "Gr. D Ch. 3 Audio Present"},
    {207, "GrDCh4AudPres", "Gr. D Ch. 4 Audio Present"},
    {208, "Scte104Gpi01", "Scte104 GPI 01"},
    {209, "Scte104Gpi02", "Scte104 GPI 02"},
    {210, "Scte104Gpi03", "Scte104 GPI 03"},
    {211, "Scte104Gpi04", "Scte104 GPI 04"},
    {212, "Scte104Gpi05", "Scte104 GPI 05"},
    {213, "Scte104Gpi06", "Scte104 GPI 06"},
    {214, "DolbyE1LineLoss", "DolbyE-1 Line Loss"},
    {215, "DolbyE2LineLoss", "DolbyE-2 Line Loss"},
    {224, "SubtitleLoss01", "Loss of Subtitle 01"},
    {225, "SubtitleLoss02", "Loss of Subtitle 02"},
    {226, "SubtitleLoss03", "Loss of Subtitle 03"},
    {227, "SubtitleLoss04", "Loss of Subtitle 04"},
    {228, "SubtitleLoss05", "Loss of Subtitle 05"},
    {229, "SubtitleLoss06", "Loss of Subtitle 06"},
    {230, "SubtitleLoss07", "Loss of Subtitle 07"},
    {231, "SubtitleLoss08", "Loss of Subtitle 08"},
    {232, "dvbSubtitleLoss", "Loss of DVB Subtitle"},
};

// Indexed by the flat bit, not by fault id. Go by the length and not by a terminator when reading
// a slot, since a name of 32 characters fills the text completely.
fault_name_t fault_name_table[FaultSet::BITS];

// Turns plain text into the wide characters of a name and returns the length of the result. The
// reference to an array makes the compiler refuse a buffer of another size, so both calls can rely
// on FAULT_NAME_LENGTH.
static u32 widen(const char* text, fault_text_t& out) {
    ascii_to_ustrn(out, text, FAULT_NAME_LENGTH);
    // Counted in the converted text, with the array's size as the limit because there may be no
    // terminator to stop at.
    return u32(u32_array_length(out, FAULT_NAME_LENGTH));
}

// Calling it again brings back the defaults and drops the names set in between. Pointers handed
// out by fault_name_set still point at their slots, but then show the restored names.
void fault_names_init() {
    // Clears all 288 slots first, because the list below doesn't reach each of them: a name set
    // earlier on bit 110 would otherwise survive.
    for (fault_name_t& slot : fault_name_table) slot = {};
    for (const alarm& a : alarms)
        fault_name_table[a.bit].length = widen(a.name, fault_name_table[a.bit].text);
}

// Replaces the name of a bit, whether or not the list of alarms has it, and returns the slot
// itself. The pointer stays owned by the table, and writing through it changes the name.
fault_name_t* fault_name_set(fault_bit_t bit, const u_int32* text, u32 count) {
    // NO_FAULT_BIT is the largest u32 and fails this test as well, so the result of
    // fault_key_lookup can be passed on without a check of its own.
    if (u32(bit) >= FaultSet::BITS) return nullptr;
    // Built aside with a zeroed text, so nothing of a longer old name remains behind a shorter new
    // one. The length is the caller's count, cut to 32 and not measured: a count of 40 gives 32,
    // and a zero character within the count is counted, too.
    fault_name_t name = {.text = {}, .length = min(count, FAULT_NAME_LENGTH)};
    // The size is in bytes: 5 characters copy 20. With a count of 0 the length stays 0, but one
    // character is still copied, so text must point at something readable even then.
    memcpy(name.text, text, max(name.length, 1u) * sizeof *text);
    // Stored only after the copy is complete, so text may point into the slot that is being
    // replaced.
    return &(fault_name_table[u32(bit)] = name);
}

// Gives a copy, which later renaming doesn't change. A result of 0 has two causes: for a bit
// outside the set, out is left untouched; for a slot without a name, out is overwritten all the
// same.
u32 fault_name_get(fault_bit_t bit, fault_text_t& out) {
    if (u32(bit) >= FaultSet::BITS) return 0;
    const fault_name_t& slot = fault_name_table[u32(bit)];
    // out is a reference to an array, so sizeof gives all 32 characters and not the size of a
    // pointer. The part behind the name is copied along, which leaves nothing of the caller's old
    // text.
    memcpy(out, slot.text, sizeof out);
    return slot.length;
}

// Goes through the list from the start, comparing case too. key must not be null.
fault_bit_t fault_key_lookup(const char* key) {
    // The longest key has 21 characters, so the terminator always falls within the 32 compared and
    // a mere prefix doesn't match: "lossOfCC1" gives bit 18, "lossOfCC" gives none.
    for (const alarm& a : alarms)
        if (strncmp(key, a.key, FAULT_NAME_LENGTH) == 0) return fault_bit_t(a.bit);
    // Not 0, because 0 is a real bit, that of "vidSyncLoss".
    return NO_FAULT_BIT;
}

// Composes names that count from 1 out of numbers that count from 0: kind "VGPI" with n = 11 gives
// "VGPI 12" and returns 7.
static u32 numbered(const char* kind, u32 n, fault_text_t& out) {
    // Roomy enough for the three kinds used below: "Tally" with a number of ten digits takes 16
    // characters and the terminator.
    char text[FAULT_NAME_LENGTH];
    // The number isn't padded, so tally 0 reads "Tally 1" here, while the default name of bit 96
    // is "Tally 01".
    ksnprintf(text, sizeof text, "%s %u", kind, n + 1);
    return widen(text, out);
}
// n = 64 still gives "GPI 65". From 65 on the result is 0 and out keeps what it held, so look at
// the length before using the text.
u32 gpi_alarm_name(u32 n, fault_text_t& out) { return n <= 64 ? numbered("GPI", n, out) : 0; }
// The same rule with a higher limit: n = 4096 gives "VGPI 4097", and 4097 gives 0.
u32 vgpi_alarm_name(u32 n, fault_text_t& out) { return n <= 4096 ? numbered("VGPI", n, out) : 0; }
// Has no upper limit, unlike the two above, so the caller has to keep n within the tallies that
// exist.
u32 tally_alarm_name(u32 n, fault_text_t& out) { return numbered("Tally", n, out); }

}  // namespace mv
