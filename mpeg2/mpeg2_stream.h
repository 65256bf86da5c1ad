// What a transport stream says of itself: one program with JPEG 2000 video and ancillary data. Changes mark
// its two tables, and updatePAT and updatePMTs compose those anew, each with its next version.
#pragma once
#include "mpeg2/mpeg2_composer.h"

namespace mv {

struct J2KVideoInfo {
    u32 lines[2];  // of each field; 0 in the second: progressive
    u32 width;
    u32 frameRate;  // in 0.01 Hz
    u32 tiles;
    u8 coding[7] = {4, 1, 0, 1, 1, 4, 0};  // kept for those who ask; no descriptor carries them
};

class MPEG2ElementaryStream {
  public:
    u16 getPID() const { return _pid; }

  private:
    friend class MPEG2Program;
    friend class MPEG2Stream;
    bool _present = false;
    u16 _pid = 0;
};

class MPEG2Program {
  public:
    u16 getPMTPID() const { return _pmtPid; }
    u16 getPCRPID() const { return _pcrPid; }
    // Null: there is none.
    const MPEG2ElementaryStream* getVideoES() const { return _video._present ? &_video : nullptr; }
    const MPEG2ElementaryStream* getVANCES(u32 index) const {
        return _vanc._present && !index ? &_vanc : nullptr;
    }
    const MPEG2ElementaryStream* getAudioES(u32 /*index*/) const { return nullptr; }

  private:
    friend class MPEG2Stream;
    u16 _number = 0, _pmtPid = 0, _pcrPid = MPEG2_NULL_PID;
    MPEG2ElementaryStream _video, _vanc;
};

class MPEG2Stream {
  public:
    void initialize(u16 transportStreamId);
    bool isInitialized() const { return _initialized; }
    void addProgram(u16 number, u16 pmtPid);
    const MPEG2Program* getProgram(u32 index) const { return _hasProgram && !index ? &_program : nullptr; }

    void addJ2KElementaryStream(u16 pid, const J2KVideoInfo& info);  // in place of the one there is
    void addVANCElementaryStream(u16 pid);
    const J2KVideoInfo& videoInfo() const { return _videoInfo; }
    void updateVideoPID(u16 pid) { changeInPMT(_program._video._pid, pid); }
    void updateVANCPID(u16 pid) { changeInPMT(_program._vanc._pid, pid); }
    void updatePCRPID(u16 pid) { changeInPMT(_program._pcrPid, pid); }
    void updatePMTPID(u16 pid);

    bool updatePAT();  // true: it had changed
    bool updatePMTs();
    const u8* getPATBuffer() const { return _pat.packet; }
    const u8* getPMTBuffer(u32 /*program*/) const { return _pmt.packet; }
    u32 getPATSize() const { return sizeof _pat.packet; }
    u32 getPMTSize(u32 /*program*/) const { return sizeof _pmt.packet; }

    void dump() const;

  private:
    struct Table {
        bool changed = false;
        u8 version = 0;  // of the next packet
        u8 packet[MPEG2_CONST_BYTES_PER_PACKET] = {};
    };
    void changeInPMT(u16& setting, u16 value);

    bool _initialized = false, _hasProgram = false;
    u16 _id = 0;
    MPEG2Program _program;
    J2KVideoInfo _videoInfo = {};
    Table _pat, _pmt;
};

namespace MPEG2StreamMgr {
bool getJ2KVideoInfo(const MPEG2Stream* stream, J2KVideoInfo* info);  // false: no such video
}

}  // namespace mv
