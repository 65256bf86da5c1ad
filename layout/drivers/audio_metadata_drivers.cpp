// "sur_sound" moves a surround-sound display with an input's channels or its Dolby stream; "dolby_metadata"
// shapes a table for that stream's metadata.
#include "layout/drivers/audio_levels.h"
#include "layout/drivers/dolby_table.h"
#include "layout/drivers/pooled_driver.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "layout/objects/table_obj.h"

namespace mv {

namespace {

// Shows either a Dolby stream, position by position, or embedded channels that the settings assign
// to the positions.
struct SurSoundBinding final : Binding<DRIVER_SUR_SOUND, SurSoundSettings> {
    // Going through start again keeps the limit on the channel count after a rebind too.
    void change(const Settings&) { start(); }
    void start() { settings.channelCount = min(settings.channelCount, SurSoundObj::NUM_POSITIONS); }

    void step() {
        SurSoundObj* const display = objectAs<SurSoundObj>(node);
        if (!display) return;
        const input_status_t* const status = inputStatus();
        // The subtraction is unsigned: a data source below DATA_SRC_DOLBY1 wraps to a huge number,
        // fails the size test below and is treated as embedded sound.
        const u32 stream = settings.dataSrc - DATA_SRC_DOLBY1;
        const bool dolby = status && stream < std::size(status->dolbyMeters);
        const auto soundAt = [&](u32 position) -> MeterValues {
            // The status has a stream's channels in the order of the display's positions already.
            if (dolby) return dolbyLevels(status->dolbyMeters[stream], position);
            // Positions beyond the configured channels stay silent, as do all of them while the
            // input has no status.
            if (!status || position >= settings.channelCount) return {};
            return embeddedLevels(*status, settings.channels[position]);
        };
        display->setProgramConfig(dolby ? status->dolbyProgramConfig[stream] : SurSoundObj::CONFIG_5_1, true);
        // Every position is set in each step, so that one which loses its channel or its input
        // falls silent instead of keeping its last level.
        for (u32 i = 0; i < SurSoundObj::NUM_POSITIONS; ++i) {
            const MeterValues sound = soundAt(i);
            display->setChannelValues(i, sound.level, sound.peak, sound.warn, sound.err);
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
    void change(const Settings&) { start(); }
    // Only the table's shape is set here, once on binding and again on a rebind; an object that is
    // not a table is left alone.
    void start() {
        if (TableObj* const table = objectAs<TableObj>(node))
            table->setDimensions(DolbyTable::COLUMNS, DolbyTable::ROWS);
    }
    void step() {}  // see DolbyTable

    void dump() const {
        kprintf("object: %d\nsource: %d\nfaults: %d\n", node->id, settings.win, settings.fields);
    }
};

// Constant initialisation has these ready before any dynamic initialiser runs, so start-up code
// elsewhere can use the pointers below at any time.
constinit PooledDriver<SurSoundBinding, 128> surSound;
constinit PooledDriver<DolbyMetadataBinding, 32> dolbyMetadata;

}  // namespace

// A const pointer at namespace scope is local to its file by default, so other files can link to
// these only through an extern declaration in an included header.
DataDriver* const surSoundDriver = &surSound;
DataDriver* const dolbyMetadataDriver = &dolbyMetadata;

}  // namespace mv
