// "status": one item of an input's status as the text of a label.
#include "layout/drivers/pooled_driver.h"
#include "layout/drivers/status_text.h"
#include "layout/objects/label_obj.h"

namespace mv {

namespace {

struct StatusBinding final : Binding<DRIVER_STATUS, StatusSettings> {
    CodeLatch latch;
    s32 source = VideoDisplay::NO_SOURCE;  // whose codes it has latched

    void change(const Settings&) { latch = {}; }

    void step() {
        LabelObj* const label = objectAs<LabelObj>(node);
        if (!label || !video) return;
        if (std::exchange(source, video->getSource()) != source) latch = {};
        const input_status_t* const status = inputStatus();
        if (StatusText item; !status || statusText(settings.statusMode, u32(source), *status, latch, item))
            label->setTextUtf32(item.codes, item.length);
        else
            label->dropText();
    }

    void dump() const {
        const char* const name = statusModeName(settings.statusMode);
        kprintf("object: %d\n", node->id);
        kprintf("source: %d\n", settings.win);
        kprintf("mode:   %s (%d)\n", name ? name : "", settings.statusMode);
    }
};

constinit PooledDriver<StatusBinding, 400> status;

}  // namespace

DataDriver* const statusDriver = &status;

}  // namespace mv
