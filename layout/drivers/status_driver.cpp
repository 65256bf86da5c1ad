// "status": one item of an input's status as the text of a label.
#include "layout/drivers/pooled_driver.h"
#include "layout/drivers/status_text.h"
#include "layout/objects/label_obj.h"

namespace mv {

namespace {

struct StatusBinding final : Binding<DRIVER_STATUS, StatusSettings> {
    CodeLatch latch;

    void change(const Settings&) { latch = {}; }

    void step() {
        LabelObj* const label = objectAs<LabelObj>(node);
        const input_status_t* const status = inputStatus();
        StatusText item;
        if (label && status && statusText(settings.statusMode, video->getSource(), *status, latch, item))
            label->setTextUtf32(item.codes, item.length);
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
