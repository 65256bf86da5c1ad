// The transport stream of each encoder's output. Until `init`, which the start-up does not call, PIDs can't
// be set and read 0. After it the thread "ts_mon" hands an encoder its tables when they have changed, but not
// before all four PIDs and the audio source have been set once.
#pragma once
#include "mpeg2/mpeg2_stream.h"
#include "sw/fpga_reg_if.h"

namespace mv {

class MPEG2TSMgr {
  public:
    static MPEG2TSMgr& getInstance();
    void init();
    MPEG2Stream* getOutputStream(u32 output);  // null where all others assert

    void setOutputVideoPID(u32 output, u32 pid) {
        setPID(output, VIDEO_PID, &MPEG2Stream::updateVideoPID, pid);
    }
    void setOutputPMTPID(u32 output, u32 pid) { setPID(output, PMT_PID, &MPEG2Stream::updatePMTPID, pid); }
    void setOutputPCRPID(u32 output, u32 pid) { setPID(output, PCR_PID, &MPEG2Stream::updatePCRPID, pid); }
    void setOutputVANCPID(u32 output, u32 pid) { setPID(output, VANC_PID, &MPEG2Stream::updateVANCPID, pid); }
    u32 getOutputVideoPID(u32 output);
    u32 getOutputPMTPID(u32 output);
    u32 getOutputPCRPID(u32 output);
    u32 getOutputVANCPID(u32 output);
    u32 getOutputAudioPID(u32 output, u32 index);

    // The streams carry no sound: only the source is kept.
    void setOutputAudioSourceSelect(u32 output, u32 source);
    u32 getOutputAudioSourceSelect(u32 output) { return at(output).audioSource; }
    void setOutputAudioPID(u32 output, u32 /*index*/, u32 /*pid*/) { at(output); }
    void setOutputAudioAssignmentMode(u32 output, u32 /*mode*/) { at(output); }
    u32 getOutputAudioAssignmentMode(u32 output);

    void updateOutputJ2KDescriptor(u32 output, u32 tiles);
    void updateOutputStream(u32 output);
    // Has the encoder send a payload identifier on these lines of the two fields.
    void updateOutputVPID(u32 output, u32 vpid, u32 line1, u32 line2, u32 hoffset);

  private:
    enum Setting : u32 { VIDEO_PID = 1, PMT_PID = 2, PCR_PID = 4, VANC_PID = 8, AUDIO_SOURCE = 16, ALL = 31 };
    struct Output {
        MPEG2Stream stream;
        u32 audioSource = 0, settingsMade = 0;
        bool psiChanged = false;
        bool psiUnsent = false;  // composed, but the encoder was not ready for it
    };
    Output& at(u32 output);
    const MPEG2Program* program(u32 output) { return at(output).stream.getProgram(0); }
    void setPID(u32 output, Setting setting, void (MPEG2Stream::*update)(u16), u32 pid);

    Output _outputs[MAX_J2K_ENCODERS];
};

u32 ts_mon_thread(void*);
u32 vanc_parity8(u32 value);  // of its low byte

}  // namespace mv
