#include "libvisout/profile.h"

#include <assert.h>

#include <cstring>
#include <iterator>

#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- FpsCounter

void FpsCounter::update() {
    const u32 now = profile_time_ms();
    if (now == _start) return;  // too soon to tell
    _fps = float(_frames * 1000.0 / (now - _start));
    _frames = 0;
    _start = now;
}

void FpsCounter::print() const {
    const s32 hundredths = to_integer<s32>(_fps * 100.0 + 0.5);
    kprintf("FPS: %d.%02d\n", hundredths / 100, hundredths % 100);
}

// ---- ProfileSample

namespace {

struct ConsoleHandler final : ProfileOutputHandler {
    void beginOutput(u64 frame_ms) override {
        kprintf("Begin Profile output %qu\n", frame_ms);
        puts("Min\t Avg\t Max\t Time\t #\t Name");
        puts("----------------------------------------------------");
    }
    void sample(s32 min, s32 average, s32 max, u64 own_ms, u32 instances, const char* name,
                u32 depth) override {
        kprintf("%3d.%02d\t %3d.%02d\t %3d.%02d\t %6qu\t %3d\t %*s%s\n", min / 100, min % 100, average / 100,
                average % 100, max / 100, max % 100, own_ms, instances, depth, "", name);
    }
    void endOutput() override { putchar('\n'); }
};
constinit ConsoleHandler console_handler;

struct sample_slot {
    bool valid;
    bool isOpen;
    u32 instances;  // openings since the last output, as are the times
    char name[32];
    u64 startTime;
    u64 accumulated;
    u64 childTime;  // of the samples inside it
    u32 numParents;
    s32 averagePct = -1;  // shares of the frame; -1: none
    s32 minPct = -1;
    s32 maxPct = -1;
    u32 dataCount;  // outputs in the average

    void add_share(s32 share) {
        averagePct = s32((u32(averagePct) * dataCount + u32(share)) / (dataCount + 1));
        ++dataCount;
        if (minPct == -1 || minPct > share) minPct = share;
        if (maxPct == -1 || maxPct < share) maxPct = share;
    }
    void forget_shares() {
        dataCount = 0;
        minPct = maxPct = -1;
    }
};
constinit sample_slot samples[100] = {};

s32 lastOpenedSample = -1;
u32 openSampleCount;
u64 startProfile, endProfile;  // of the outermost sample

bool has_name(const sample_slot& s, const char* name) {
    return s.valid && !std::strncmp(s.name, name, sizeof s.name - 1);
}

s32 slot_for(const char* name) {
    s32 storeIndex = -1;
    for (s32 i = s32(std::size(samples)) - 1; i >= 0; --i) {
        if (has_name(samples[i], name)) return i;
        if (!samples[i].valid) storeIndex = i;
    }
    assert(storeIndex >= 0 && "Profiler has run out of sample slots!");
    samples[storeIndex].valid = true;
    strrcpy(samples[storeIndex].name, name, sizeof samples[storeIndex].name);
    return storeIndex;
}

}  // namespace

bool ProfileSample::enabled = true;
ProfileOutputHandler* ProfileSample::outputHandler = &console_handler;

ProfileSample::ProfileSample(const char* name) {
    if (!enabled) return;
    const s32 i = slot_for(name);
    assert(!samples[i].isOpen && "Tried to profile a sample which was already being profiled");
    _sampleIndex = i;
    _parentIndex = lastOpenedSample;
    lastOpenedSample = i;
    samples[i].isOpen = true;
    ++samples[i].instances;
    samples[i].numParents = openSampleCount++;
    samples[i].startTime = tb_now_ms();
    if (_parentIndex < 0) startProfile = samples[i].startTime;
}

ProfileSample::~ProfileSample() {
    if (_sampleIndex < 0) return;
    sample_slot& s = samples[_sampleIndex];
    const u64 now = tb_now_ms(), elapsed = now - s.startTime;
    s.isOpen = false;
    s.accumulated += elapsed;
    if (_parentIndex < 0)
        endProfile = now;
    else
        samples[_parentIndex].childTime += elapsed;
    lastOpenedSample = _parentIndex;
    --openSampleCount;
}

void ProfileSample::output() {
    if (!enabled) return;
    assert(outputHandler && "Profiler has no output handler set");
    // The outermost sample may be open again, and times of samples inside an open one have no frame yet.
    const u64 frame = endProfile - min(startProfile, endProfile);
    outputHandler->beginOutput(frame);
    for (sample_slot& s : samples) {
        if (!s.valid) continue;
        const u64 own = s.accumulated - min(s.childTime, s.accumulated);
        s.add_share(frame ? s32(own * 100 / frame) : 0);
        outputHandler->sample(s.minPct, s.averagePct, s.maxPct, own, s.instances, s.name, s.numParents);
        s.instances = 0;
        s.accumulated = s.childTime = 0;
    }
    outputHandler->endOutput();
}

void ProfileSample::resetAll() {
    for (sample_slot& s : samples) s.forget_shares();
}
void ProfileSample::reset(const char* name) {
    for (sample_slot& s : samples)
        if (has_name(s, name)) s.forget_shares();
}

// ---- ProfileOnce

ProfileOnce::ProfileOnce(const char* name) : _name(name), _start(tb_now_us()) {}
ProfileOnce::~ProfileOnce() { kprintf("ProfileOnce[%s] = %u\n", _name, u32(tb_now_us() - _start)); }

// ---- Profile2

static u64 sums[4];  // in ticks of the time base

Profile2::Profile2(u32 id) : _id(id), _start(tb_now()) { assert(id < std::size(sums)); }
Profile2::~Profile2() { sums[_id] += tb_elapsed(_start); }
void Profile2::reset() { std::memset(sums, 0, sizeof sums); }

void Profile2::output() {
    puts("BEGIN PROFILE2");
    for (u32 id = 0; id < std::size(sums); ++id) {
        if (!sums[id]) continue;
        kprintf("  ID[%u] = %u\n", id, u32(ticks_to_ns(sums[id]) / 1'000'000));
        sums[id] = 0;
    }
    puts("END");
}

}  // namespace mv
