// One monitored input: its standard, its faults, its settings, and what the decoders find in it. Everybody
// finds it in the input table (sw/sdi/input_table.h). Each fault is fed by one thread. Single values are read
// without a lock; what is handed out as Locked holds the input's lock, which is not recursive:
//     video.ancillary()->afd = word;
#pragma once
#include <assert.h>

#include "lib/util/geometry/rect.h"
#include "libvisin/faults/fault_mgr.h"
#include "libvisin/nielsen/nielsen_data.h"
#include "libvisin/standards/input_standard.h"
#include "libvisin/video/ancillary_data.h"
#include "libvisin/video/input_labels.h"
#include "libvisin/video/video_settings.h"
#include "sw/standards/video_standard.h"
#include "zyk/kmutex.h"

namespace mv {
class QoslWriter;
}

namespace mv::visin {

class AudioInput;
class IVideoAPLCalculator;
class VideoDetection;
class VidPgMgr;

template <class T>
class Locked {
  public:
    Locked(T& data, kmutex_t* lock) : _data(data), _guard(lock) {}
    T* operator->() const { return &_data; }
    T& operator*() const { return _data; }

  private:
    T& _data;
    mutex_guard _guard;
};

// For a fault that tells of a change: `changed` is its raw state, and stays until the fault has risen.
struct ChangeLatch {
    u32 value = 0;
    bool changed = false;
};

class VideoInput {
  public:
    void init(u32 input, VidPgMgr& pages, IFaultMgr& faults, IVideoAPLCalculator& apl,
              VideoDetection& detection);
    void setAudioInput(AudioInput* audio) { _audio_input = audio; }

    u32 getInputNumber() const { return _input; }
    VidPgMgr& getPageMgr() const { return *_pages; }
    IFaultMgr& getFaultMgr() const { return *_faultMgr; }
    VideoDetection& getDetection() const { return *_detection; }
    AudioInput* getAudioInput() const {
        assert(_audio_input && "Must attach an AudioInput object.");
        return _audio_input;
    }

    void buildStatusPkt(input_status_t* pkt);  // into a zeroed one

    // ---- The signal, as of its last interrupt
    bool isVideoPresent() const { return _videoPresent; }
    rasstd_t getStandard() const { return _standard; }  // without video, the last one
    u32 getRasterCode() const { return _rasterCode; }   // its input standard
    const char* getStandardName() const;
    const vidstd_entry_t& getFormat() const { return *_format; }  // rate and scan; without video, 525's
    bool isDecoderOff() const { return _decoderOff; }             // HD: there is nothing to find in its lines
    u32 getField() const { return _field; }
    u32 getAPL() const { return _apl; }

    // ---- For the work on that interrupt
    void setField(u32 field) { _field = field; }
    void setVideoPresent(bool present) { _videoPresent = present; }
    void updateVideoStatus();
    void updateStandard();
    void setDetectionHold(bool hold) { _detectionHold = hold; }  // the receiver stays as it is
    bool isStandardChanged() const { return _standardChanged; }
    void clearStandardChanged() { _standardChanged = false; }
    void programFreezeWindow(u32 field) const;

    // ---- Faults. The setters return 0, or -1 for a bit that lies outside the set.
    void setEnabled(bool enabled) { _enabled = enabled; }
    int updateFaultState(visin_fault_id_t id, bool raw);  // -1 also while it is not enabled
    // For what may come less often than it is asked for: a miss doesn't restart a standing fault's hold.
    void updateLossFault(visin_fault_id_t id, bool seen);
    bool getFaultPresent(visin_fault_id_t id) const;  // in the registry
    bool getFaultPresent(visin_fault_id_t id, ChangeLatch& latch, u32 value) const;
    bool getFaultState(visin_fault_id_t id) const;  // in the packet
    int setFaultState(visin_fault_id_t id, bool state);
    void scanFaultChanges();  // onFaultChange for each that differs from the last scan
    void copyFaults(input_status_t* pkt) const { pkt->faults = _faults; }

    // ---- What the decoders find
    Locked<AncillaryData> ancillary() { return {_ancillary, &_lock}; }
    Locked<NielsenData> nielsen() { return {_nielsen, &_lock}; }
    SignalFlags& signalFlags() { return _signalFlags; }
    InputEvents& events() { return _events; }
    u32 getPayloadId() const { return _ancillary.payloadId; }
    bool isMacroblocking() const { return _macroblocking; }
    void setMacroblocking(bool blocky) { _macroblocking = blocky; }

    // ---- Aspect. The first two leave as it is what the chosen source says nothing about.
    void getAspectRatio(u32& numerator, u32& denominator) const;
    void getAfdCropRect(bool perField, Rect& crop, s32 width, s32 height) const;
    void getAspectModeText(char* text, u32 size);
    void getCropRect(u32 (&words)[4]) const;
    void setCropRect(const u32 (&words)[4]);
    void setCropRect(u32 a, u32 b, u32 c, u32 d) { setCropRect({a, b, c, d}); }

    // ---- Settings
    const VideoSettings& settings() const { return _settings; }
    Locked<VideoSettings> changeSettings() { return change(_settings); }
    void setAspectSource(u32 source) { _settings.aspectSource = source; }  // counts as no change
    void loadDefaults();                                                   // of VideoSettings
    const InputLabels& labels() const { return _labels; }
    Locked<InputLabels> changeLabels() { return change(_labels); }
    virtual void setParam(u32 page);  // of teletext, in hexadecimal; magazine 8 is 0
    u32 getParam() const { return _param; }
    void setExpectedStandard(u32 rasterCode);  // any other is FAULT_VIDEO_TYPE_MISMATCH
    u32 getExpectedStandard() const { return _expectedStandard; }
    bool isSettingsChanged() const { return _settingsChanged; }
    void writeSettings(QoslWriter& writer);  // those of the sound, too

  protected:
    virtual void onFaultChange(visin_fault_id_t, u32 /*word*/, u32 /*bit*/, bool /*state*/) {}

  private:
    template <class T>
    Locked<T> change(T& settings) {
        _settingsChanged = true;
        return {settings, &_lock};
    }

    bool _initialized = false, _enabled = false;
    u32 _input = 0;
    VidPgMgr* _pages = nullptr;
    IFaultMgr* _faultMgr = nullptr;
    IVideoAPLCalculator* _aplCalculator = nullptr;
    VideoDetection* _detection = nullptr;
    AudioInput* _audio_input = nullptr;
    kmutex_t _lock = {};

    bool _videoPresent = false, _decoderOff = false, _link = false, _detectionHold = false;
    u32 _field = 0, _apl = 0;
    rasstd_t _standard = VIDSTD_525;
    const vidstd_entry_t* _format = &vidStdEntry(VIDSTD_525);
    u32 _rasterCode = INPUTSTD_UNKNOWN, _codeBeforeChange = INPUTSTD_UNKNOWN;
    bool _standardChanged = false;

    FaultSet _faults, _scannedFaults;

    AncillaryData _ancillary = {};
    NielsenData _nielsen;
    SignalFlags _signalFlags = {};
    InputEvents _events;
    bool _macroblocking = false;
    u32 _cropRect[4] = {};

    VideoSettings _settings;
    InputLabels _labels;
    u32 _param = 0x088;
    u32 _expectedStandard = 2;  // 525-line SDI
    bool _settingsChanged = false;
};

}  // namespace mv::visin
