// Where the time of a frame goes. FpsCounter counts frames; a ProfileSample times its scope, less the samples
// inside it, and relates it to the outermost one; ProfileOnce prints how long its scope took, Profile2 adds
// it to one of four sums. All samples of a frame belong to one thread.
#pragma once
#include "zyk/timebase.h"

namespace mv {

inline u32 profile_time_ms() { return tb_now_ms32(); }

class FpsCounter {
  public:
    FpsCounter() : _start(profile_time_ms()) {}
    void tick() { ++_frames; }
    void update();  // takes the rate since the last update
    void reset() { _fps = 0; }
    void print() const;
    float fps() const { return _fps; }

  private:
    u32 _frames = 0;
    u32 _start;
    float _fps = 0;
};

// Shares are in hundredths of the frame. `depth` counts the samples around this one.
class ProfileOutputHandler {
  public:
    virtual void beginOutput(u64 frame_ms) = 0;
    virtual void sample(s32 min, s32 average, s32 max, u64 own_ms, u32 instances, const char* name,
                        u32 depth) = 0;
    virtual void endOutput() = 0;

  protected:
    ~ProfileOutputHandler() = default;
};

class ProfileSample {
  public:
    explicit ProfileSample(const char* name);  // up to 31 characters
    ~ProfileSample();
    ProfileSample(const ProfileSample&) = delete;
    ProfileSample& operator=(const ProfileSample&) = delete;

    static void output();    // and begins anew; smallest, average and largest shares stay
    static void resetAll();  // forgets those
    static void reset(const char* name);

    static bool enabled;
    static ProfileOutputHandler* outputHandler;  // the console, unless set

  private:
    s32 _sampleIndex = -1;  // not taken: profiling was off
    s32 _parentIndex = -1;
};

class ProfileOnce {
  public:
    explicit ProfileOnce(const char* name);
    ~ProfileOnce();
    ProfileOnce(const ProfileOnce&) = delete;
    ProfileOnce& operator=(const ProfileOnce&) = delete;

  private:
    const char* _name;
    u64 _start;
};

class Profile2 {
  public:
    explicit Profile2(u32 id);  // 0 to 3
    ~Profile2();
    Profile2(const Profile2&) = delete;
    Profile2& operator=(const Profile2&) = delete;

    static void reset();
    static void output();

  private:
    u32 _id;
    u64 _start;
};

}  // namespace mv
