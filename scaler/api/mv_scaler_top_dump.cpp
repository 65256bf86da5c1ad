// A scaler's configuration, shadows and debug registers on the console.
#include "scaler/api/mv_scaler_fields.h"
#include "scaler/api/mv_scaler_top.h"
#include "zyk/kprintf.h"

namespace mv {

using namespace scaler_fields;

// Prints a scaler's state as lines of label and value. Configuration and shadows are printed by
// walking the tables CONFIG_FIELDS and PIPELINE_FIELDS, where an entry without a label is left
// out, so a new field shows up once its table has it. The dump methods for single stages all go
// through dump, which picks one stage's entries from the shared table. The debug dumps instead
// fetch live values through the read methods first, and then print them as one compact line or as
// a labelled list.
static void print(const char* label, u32 value, Style style = NUMBER) {
    // Addresses come out as eight hexadecimal digits. The other styles, the two burst styles among
    // them, print as plain decimal numbers.
    if (style == ADDRESS) {
        kprintf("  %-28s = %08lx\n", label, value);
    } else {
        kprintf("  %-28s = %lu\n", label, value);
    }
}

void MVScalerTop::dumpConfiguration() const {
    puts("Configuration:");
    for (const ConfigField& field : CONFIG_FIELDS) {
        if (field.label) print(field.label, field.member.get(m_config));
        // This asks which member the entry stands for, not what it holds, so OSDBeforeScale
        // follows IncOSD in the list even when IncOSD is false.
        if (field.member == &Config::IncOSD) print("OSDBeforeScale", m_config.OSDBeforeScale);
    }
}

// Shows the copy kept in m_status, so the numbers are as old as the last update of that copy.
void MVScalerTop::dumpStatus() const {
    puts("Status:");
    print("VrstCount", m_status.VrstCount);
    print("SDRAMRportEnable", m_status.SDRAMRportEnable);
    print("SDRAMRportMask", m_status.SDRAMRportMask);
    print("SDRAMWportEnable", m_status.SDRAMWportEnable);
    print("SDRAMWportMask", m_status.SDRAMWportMask);
    print("PipelineDepth", m_status.PipelineDepth);
}

// An index out of bounds prints nothing, not even the title.
void MVScalerTop::dump(u32 p, u32 stage, const char* title) const {
    if (!inBounds(p)) return;
    puts(title);
    for (const PipelineField& field : PIPELINE_FIELDS) {
        // The table holds the fields of all stages together. The lines appear in table order.
        if (field.stage != stage || !field.label) continue;
        print(field.label, field.member.get(m_shadow[p]), field.style);
        // A length kept in bursts is followed by the same length in pixels, which is easier to
        // compare with a picture width.
        if (field.style == READ_BURSTS) print("SDRAMReadLength (Pixels)", getSDRAMRportLengthPixels(p));
        if (field.style == WRITE_BURSTS) print("SDRAMWriteLength (Pixels)", getSDRAMWportLengthPixels(p));
    }
}

void MVScalerTop::dumpCropSettings(u32 p) const { dump(p, CROP, "Crop Settings:"); }
void MVScalerTop::dumpScalerSettings(u32 p) const { dump(p, SCALER, "Scaler Settings:"); }
void MVScalerTop::dumpBorderSettings(u32 p) const { dump(p, BORDER, "Border Settings:"); }
void MVScalerTop::dumpWritePortSettings(u32 p) const { dump(p, WRITE_PORT, "Write Port Settings:"); }
void MVScalerTop::dumpReadPortSettings(u32 p) const { dump(p, READ_PORT, "Read Port Settings:"); }
void MVScalerTop::dumpOSDSettings(u32 p) const { dump(p, OSD, "OSD Settings:"); }
void MVScalerTop::dumpPipelineSettings(u32 p) const { dump(p, PIPELINE, "Pipeline Settings:"); }
void MVScalerTop::dumpInputSettings(u32 p) const { dump(p, INPUT, "Input Settings:"); }

// ---- Debug registers

u32 MVScalerTop::readDebug(u32 p, u32 k) { return inBounds(p) ? u32(readReg(debugReg(p, k))) : 0; }

// The two forms disagree on which of the last two flags is which.
void MVScalerTop::dumpSharedDebugRegisters(bool compact) {
    // All values are fetched before the first print, so the time the console takes does not come
    // between the reads. Both forms then show the same sample.
    const u32 aborts = readAbortCount();
    const bool underflow = readRportUnderflow(), overflow = readRportOverflow();
    const bool flag2 = readDebugFlag2(), flag3 = readDebugFlag3();
    if (compact) {
        kprintf("abort %lu rport uflow %u oflow %u ipr %u wport starve %u\n", aborts, underflow, overflow,
                flag2, flag3);
        return;
    }
    puts("Shared Debug Registers:");
    print("Abort Count", aborts);
    print("Rport Underflow", underflow);
    print("Rport Overflow", overflow);
    print("Wport Starved", flag2);
    print("Rport IPR", flag3);
}

void MVScalerTop::dumpPipelineDebugRegisters(u32 p, bool compact) {
    // Leaves before any register is read, as the index selects which pipeline's registers are
    // meant.
    if (!inBounds(p)) return;
    // Read together, ahead of the printing, to keep the counts and addresses close in time to one
    // another.
    const u32 video = readVideoCount(p), scaled = readScalerCount(p);
    const u32 wport = readWportCount(p), rport = readRportCount(p);
    const u32 write_address = readLastWriteAddress(p), read_address = readLastReadAddress(p);
    // The compact form prints the counts in decimal and the two addresses in hexadecimal, in the
    // order named in its brackets.
    if (compact) {
        kprintf("pipeline %lu (in sc wport rport waddr raddr) %lu %lu %lu %lu %08lx %08lx\n", p, video,
                scaled, wport, rport, write_address, read_address);
        return;
    }
    puts("Pipeline Debug Registers:");
    print("Video Count", video);
    print("Scaler Count", scaled);
    print("Wport Count", wport);
    print("Rport Count", rport);
    print("Last Write Address", write_address, ADDRESS);
    print("Last Read Address", read_address, ADDRESS);
}

}  // namespace mv
