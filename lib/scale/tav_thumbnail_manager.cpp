#include "lib/scale/tav_thumbnail_manager.h"

#include <assert.h>

#include <cstring>

#include "lib/scale/stream_pipeline.h"
#include "lib/scale/tav_scaler_container.h"
#include "lib/util/number.h"
#include "sw/sdi/visin_counts.h"
#include "sw/sources/vidcfg.h"
#include "sw/tav_dma.h"
#include "zyk/clock.h"
#include "zyk/critical.h"

namespace mv {

constexpr u32 PIPELINE = 0;
constexpr u32 PAGE = 160, PAGE_OFFSET = 0x50000000, LINE_PITCH = 4096;  // in the bank's frame memory
constexpr u32 BURST_BYTES = 64;

TAVThumbnailManager& TAVThumbnailManager::getInstance() {
    static constinit TAVThumbnailManager manager;
    return manager;
}

void TAVThumbnailManager::init() {
    puts("Initializing Thumbnail Manager ");
    std::memset(_line, 0, sizeof _line);
    cache_flush(_line, sizeof _line);
}

// ---- The requester's side

// With eight scalers a bank the slots are used up, and its registers would be the first output scaler's.
static bool has_thumbnail_scaler() {
    return ScalerContainer_t::getNumThumbScalers() && ScalerContainer_t::getNumOutScalersPerBank() < 8;
}

int TAVThumbnailManager::request(u32 input, u32 width, u32 height, void* destination) {
    const auto fits = [](u32 side) { return side > 0 && side <= MAX_SIDE; };
    if (input >= visinit_num_inputs() || !fits(width) || !fits(height) || !has_thumbnail_scaler()) return -1;
    const critical_section whole;
    if (_busy) return -1;
    _input = input;
    _width = width;
    _height = height;
    _destination = static_cast<u8*>(destination);
    _done = false;
    _busy = _pending = true;
    return 0;
}

int TAVThumbnailManager::requestSync(u32 input, u32 width, u32 height, void* destination) {
    if (request(input, width, height, destination) < 0) return -1;
    while (!isDone()) wait();
    release();
    return 0;
}

void TAVThumbnailManager::wait() { sleep_ms(10); }

// ---- The side of the output frames

void TAVThumbnailManager::assign() {
    if (!_pending) return;
    _ready = true;
    _pending = false;
    const InputPage page = input_read_page(_input);  // shrunk to what the input's windows need
    const visin::rasstd_t standard = vidcfg_get_raster_standard(_input);
    const TAVScaler::SimpleScaleSettings request = {.CropHeight = 100,
                                                    .CropWidth = 100,
                                                    .InWidth = page.width,
                                                    .InHeight = page.height,
                                                    .OutWidth = _width,
                                                    .OutHeight = _height,
                                                    .AspectMode = MVScalerTopType::ASPECT_FIT_CUSTOM,
                                                    .AspectNum = vidStdGetAspectNum(standard),
                                                    .AspectDen = vidStdGetAspectDen(standard)};
    TAVScaler& scaler = *ScalerContainer_t::getThumbScaler(visinit_input_to_bank(_input));
    scaler.calcFieldIn(PIPELINE, page.field);
    calc_black_border(scaler, PIPELINE);
    scaler.calcScaleSettings(PIPELINE, &request);
    scaler.calcWportAddr(PIPELINE, PAGE);
    scaler.calcRportAddr(PIPELINE, page.number);
    scaler.setFullScaleSettings(PIPELINE);
    scaler.setScalerCoefficients(PIPELINE, false);
    scaler.setRportEnableIfUnmasked(true);
    scaler.setWportEnableIfUnmasked(true);
    scaler.setPipelineDepth(1);
    scaler.setVrst();
}

void TAVThumbnailManager::read() {
    if (!_ready) return;
    _ready = false;
    assert(_width > 0 && _width <= MAX_THUMBNAIL_WIDTH);
    const u32 bank = visinit_input_to_bank(_input), bytes = 2 * _width;
    for (u32 y = 0; y < _height; ++y) {
        if (dma0_read(_line, PAGE_OFFSET + y * LINE_PITCH, round_up(bytes, BURST_BYTES), bank))
            std::memcpy(_destination + y * bytes, _line, bytes);
    }
    _done = true;
}

}  // namespace mv
