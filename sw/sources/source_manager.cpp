#include "sw/sources/source_manager.h"

#include <cstring>

#include "lib/util/text.h"
#include "sw/cardinfo.h"
#include "sw/sdi/visin_counts.h"
#include "sw/sources/scaler_pkt_handler.h"
#include "sw/sources/video_stream.h"

namespace mv {

namespace {

constexpr u32 LSIDS_PER_BANK = 36, CONFIGS_PER_INPUT = 36;

struct Request {
    s32 width, height;
    Rect inCrop, outCrop;
    bool osd;

    bool operator==(const Request&) const = default;
};

struct Config {
    u16 lsid;
    u16 references;  // 0: it is free
    Request request;
};

struct Bank {
    bool lsidUsed[LSIDS_PER_BANK];
    Config configs[MAX_VID_INPUTS][CONFIGS_PER_INPUT];
};

struct Table {
    Bank banks[MAX_BANKS];
};

}  // namespace

// A request changes `current`; the streams are as `applied` says. Outside of changes the two are equal.
static Table current, applied;
static u32 changes;  // under way
static u32 num_inputs;
static ScalerPktHandler packet_port;

static kmutex_t* request_mutex() {
    static ready_mutex mutex;
    return &mutex;
}

void SourceManager::lock() { mutex_lock(&ms_stream_mgr().mutex); }
void SourceManager::unlock() { mutex_unlock(&ms_stream_mgr().mutex); }

void SourceManager::init() {
    const mutex_guard guard(request_mutex());
    num_inputs = visinit_num_inputs();
    std::memset(&current, 0, sizeof current);
    applied = current;
    packet_port.setSpigotCount(num_inputs);
    const scaler_pkt_t reset = {.msg_type = scaler_pkt_t::RESET};
    const StreamsGuard streams;
    packet_port.dispatch(&reset);
}

// ---- The table

static u32 bank_of(u32 display) { return display % cardinfo_num_banks(); }

static int check(u32 input, const Request& r) {
    if (input >= num_inputs || !r.width || !r.height) return SRCMGR_INVALID_WINDOW;
    const bool fits =
        r.outCrop.w <= s32(cardinfo_max_line_pixels()) && r.outCrop.h <= s32(cardinfo_max_lines());
    return fits ? SRCMGR_OK : SRCMGR_WINDOW_TOO_BIG;
}

// Sets `lsid` only when it succeeds.
static int take(u32 bank, u32 input, const Request& request, u32& lsid) {
    if (const int error = check(input, request)) return error;
    Config* unused = nullptr;
    for (Config& config : current.banks[bank].configs[input]) {
        if (config.references && config.request == request) {
            ++config.references;
            lsid = config.lsid;
            return SRCMGR_OK;
        }
        if (!config.references && !unused) unused = &config;
    }
    if (!unused) return SRCMGR_SCALERS_EXHAUSTED;

    for (u32 n = 0; n < LSIDS_PER_BANK; ++n) {
        bool& used = current.banks[bank].lsidUsed[n];
        if (used) continue;
        used = true;
        lsid = bank * STREAMS_PER_BANK + n;
        *unused = {u16(lsid), 1, request};
        return SRCMGR_OK;
    }
    return SRCMGR_LSIDS_EXHAUSTED;
}

static Config* config_of(u32 bank, u32 lsid) {
    for (auto& of_input : current.banks[bank].configs)
        for (Config& config : of_input)
            if (config.references && config.lsid == lsid) return &config;
    return nullptr;
}

static void set_references(u32 bank, Config& config, u32 references) {
    config.references = u16(references);
    current.banks[bank].lsidUsed[config.lsid % STREAMS_PER_BANK] = references;
}

// ---- From the table to the streams

struct Portion {
    double start, size;
};

// Which part of one side of the input's picture lies in the visible part of the window.
static Portion visible_part(s32 in_start, s32 in_size, s32 out_start, s32 out_size, double window) {
    constexpr double UNIT = 1.0 / SourceManager::WHOLE;
    double start = (in_start + out_start / window * in_size) * UNIT;
    if (!(start >= 0)) start = 0;
    const double size = out_size / window * in_size * UNIT;
    return {start, start + size > 1 ? 1 - start : size};
}

static void configure(u32 input, u32 slot, const Config& config) {
    const Request& r = config.request;
    const scaler_pkt_t packet = {.msg_type = scaler_pkt_t::CONFIGURE,
                                 .lsid = config.lsid,
                                 .spigot = u8(input),
                                 .config = u8(slot),
                                 .final_rect = {.right = s16(r.outCrop.w), .bottom = s16(r.outCrop.h)}};
    if (packet_port.dispatch(&packet) < 0)
        kprintf("Src Mgr Err: failed to set scaler (sp:%d cfg:%d lsid:%d)\n", input, slot, config.lsid);

    const auto shown_in = [&r](const Rect& part) -> VideoStream::pctcrop_t {
        const Portion across = visible_part(r.inCrop.x, r.inCrop.w, part.x, part.w, r.width);
        const Portion down = visible_part(r.inCrop.y, r.inCrop.h, part.y, part.h, r.height);
        return {across.start, down.start, across.size, down.size};
    };
    if (VideoStream* const stream = ms_stream_mgr().findStream(config.lsid)) {
        stream->pctcrop = shown_in(r.outCrop);
        stream->window = {r.width, r.height, r.outCrop.x, r.outCrop.y, shown_in({0, 0, r.width, r.height})};
        stream->osd = r.osd;
        stream->changed = true;
    }
}

static void remove(u32 input, u32 slot, u16 lsid) {
    const scaler_pkt_t packet = {
        .msg_type = scaler_pkt_t::REMOVE, .lsid = lsid, .spigot = u8(input), .config = u8(slot)};
    packet_port.dispatch(&packet);
}

static void for_each_config(auto visit) {
    for (u32 bank = 0; bank < MAX_BANKS; ++bank) {
        for (u32 input = 0; input < num_inputs; ++input) {
            for (u32 slot = 0; slot < CONFIGS_PER_INPUT; ++slot)
                visit(input, slot, applied.banks[bank].configs[input][slot],
                      current.banks[bank].configs[input][slot]);
        }
    }
}

static bool same_stream(const Config& a, const Config& b) {
    return a.references && b.references && a.lsid == b.lsid;
}

// Removals go first: an LSID may pass from one input to another. No frame sees a part of it.
static void apply() {
    if (changes) return;
    const StreamsGuard streams;
    for_each_config([](u32 input, u32 slot, const Config& was, const Config& is) {
        if (was.references && !same_stream(was, is)) remove(input, slot, was.lsid);
    });
    for_each_config([](u32 input, u32 slot, const Config& was, const Config& is) {
        if (is.references && !(same_stream(was, is) && was.request == is.request)) configure(input, slot, is);
    });
    applied = current;
}

// ---- Requests

u32 SourceManager::allocateStream(u32 display, u32 input, s32 width, s32 height, const Rect& inCrop,
                                  const Rect& outCrop, bool osd, int* error) {
    return reallocateStream(display, NO_LSID, input, width, height, inCrop, outCrop, osd, error);
}

u32 SourceManager::reallocateStream(u32 display, u32 lsid, u32 input, s32 width, s32 height,
                                    const Rect& inCrop, const Rect& outCrop, bool osd, int* error) {
    const mutex_guard guard(request_mutex());
    const u32 bank = bank_of(display);
    Config* const old = config_of(bank, lsid);
    if (old) set_references(bank, *old, old->references - 1);
    *error = take(bank, input, {width, height, inCrop, outCrop, osd}, lsid);
    if (*error && old) set_references(bank, *old, old->references + 1);
    apply();
    return lsid;
}

int SourceManager::releaseLsid(u32 display, u32 lsid) {
    if (lsid == NO_LSID) return 0;
    const mutex_guard guard(request_mutex());
    const u32 bank = bank_of(display);
    if (Config* const config = config_of(bank, lsid)) set_references(bank, *config, config->references - 1);
    apply();
    return 0;
}

void SourceManager::beginChange() {
    const mutex_guard guard(request_mutex());
    ++changes;
}

void SourceManager::endChange() {
    const mutex_guard guard(request_mutex());
    --changes;
    apply();
}

// ---- Texts

const char* srcmgr_error_text(int code) {
    static constexpr const char* texts[] = {"Asid's exhausted",  "Lsid's exhausted",
                                            "Scalers exhausted", "Window too big",
                                            "Invalid window",    "Max pixels per line exceeded"};
    const bool known = code >= SRCMGR_ASIDS_EXHAUSTED && code <= SRCMGR_LINE_PIXELS_EXCEEDED;
    return known ? texts[code - SRCMGR_ASIDS_EXHAUSTED] : "unknown";
}

void srcmgr_dump() {
    puts("Source Manager");
    for (u32 bank = 0; bank < MAX_BANKS; ++bank) {
        kprintf("Display %d/%d\n", bank + 1, bank + 3);
        for (u32 input = 0; input < num_inputs; ++input) {
            kprintf("  Spigot %d\n", input + 1);
            for (u32 slot = 0; slot < CONFIGS_PER_INPUT; ++slot) {
                const Config& config = current.banks[bank].configs[input][slot];
                if (!config.references) continue;
                const auto& [width, height, in, out, osd] = config.request;
                kprintf("    Cfg %d size:(%dx%d) in_crop[%d,%d,%d,%d] out_crop[%d,%d,%d,%d] osd:%d\n",
                        slot + 1, width, height, in.x, in.y, in.w, in.h, out.x, out.y, out.w, out.h, osd);
            }
        }
    }
}

void srcmgr_dump_text(char* text, u32 size) {
    char line[48];
    strrcpy(text, "Source Manager", size);
    for (u32 input = 0; input < num_inputs; ++input) {
        ksnprintf(line, sizeof line, "  Spigot %d\n", input + 1);
        strrcat(text, line, size);
        for (u32 slot = 0; slot < CONFIGS_PER_INPUT; ++slot) {
            const Config& config = applied.banks[0].configs[input][slot];
            if (!config.references) continue;
            ksnprintf(line, sizeof line, "    Config %d size:%dx%d\n", slot + 1, config.request.width,
                      config.request.height);
            strrcat(text, line, size);
        }
    }
    puts("Returning from dump");
}

}  // namespace mv
