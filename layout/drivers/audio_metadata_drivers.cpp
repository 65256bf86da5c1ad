// "sur_sound" moves a surround-sound display with an input's channels or its Dolby stream; "dolby_metadata"
// shapes a table for that stream's metadata.
#include "layout/drivers/audio_levels.h"
#include "layout/drivers/dolby_table.h"
#include "layout/drivers/pooled_driver.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "layout/objects/table_obj.h"

namespace mv {

namespace {

struct SurSoundBinding final : Binding<DRIVER_SUR_SOUND, SurSoundSettings> {
    void change(const Settings&) { start(); }
    void start() {
        settings.channelCount = min(settings.channelCount, SurSoundObj::NUM_POSITIONS);
        if (SurSoundObj* const display = objectAs<SurSoundObj>(node))
            display->setProgramConfig(SurSoundObj::CONFIG_5_1, true);
    }

    void step() {
        SurSoundObj* const display = objectAs<SurSoundObj>(node);
        const input_status_t* const status = inputStatus();
        if (!display || !status) return;
        const auto show = [display](u32 position, const MeterValues& sound) {
            display->setChannelValues(position, sound.level, sound.peak, sound.warn, sound.err);
        };
        if (const u32 stream = settings.dataSrc - DATA_SRC_DOLBY1; stream < std::size(status->dolbyMeters)) {
            // The status has a stream's channels in the order of the display's positions already.
            for (u32 i = 0; i < display->getChannels(); ++i)
                show(i, dolbyLevels(status->dolbyMeters[stream], i));
            display->setProgramConfig(status->dolbyProgramConfig[stream], true);
        } else {
            for (u32 i = 0; i < settings.channelCount; ++i)
                show(i, embeddedLevels(*status, settings.channels[i]));
        }
    }

    void dump() const {
        kprintf("object:    %d\n", node->id);
        kprintf("source:    %d\n", settings.win);
        kprintf("data src:  %d\n", settings.dataSrc);
        kprintf("config:    %d\n", settings.ssMode);
        kprintf("num chans: %d\n", settings.channelCount);
    }
};

struct DolbyMetadataBinding final : Binding<DRIVER_DOLBY_METADATA, DolbyMetadataSettings> {
    void start() {
        if (TableObj* const table = objectAs<TableObj>(node))
            table->setDimensions(DolbyTable::COLUMNS, DolbyTable::ROWS);
    }
    void step() {}  // see DolbyTable

    void dump() const {
        kprintf("object: %d\nsource: %d\nfaults: %d\n", node->id, settings.win, settings.fields);
    }
};

constinit PooledDriver<SurSoundBinding, 128> surSound;
constinit PooledDriver<DolbyMetadataBinding, 32> dolbyMetadata;

}  // namespace

DataDriver* const surSoundDriver = &surSound;
DataDriver* const dolbyMetadataDriver = &dolbyMetadata;

}  // namespace mv
