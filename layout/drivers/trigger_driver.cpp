// "trigger": three lists of faults become the border of a window, the colour and text of a label, or a GPO.
#include "layout/drivers/pooled_driver.h"
#include "layout/objects/gpo_obj.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/rect_obj.h"
#include "libmv/protocols/gpo_mgr.h"

namespace mv {

namespace {

struct TriggerBinding final : Binding<DRIVER_TRIGGER, TriggerSettings> {
    FaultTriggerState states[NUM_TRIGGER_LEVELS];
    u32 told = NUM_TRIGGER_LEVELS;  // the level whose faults its label names, if any

    // Outputs are on where any object of this pass asks for it. Each word is stored once, so that one which
    // the next layout sets again never drops out in between.
    struct Outputs {
        u32 driven, on;

        void add(u32 n, bool state) {
            if (n < 32) {
                driven |= 1u << n;
                on |= u32(state) << n;
            }
        }
    };
    static inline Outputs gpos, vgpos;

    static void beginPass(u32) { gpos = vgpos = {}; }
    static void endPass() {
        GPOMgr::driveGpos(gpos.driven, gpos.on);
        GPOMgr::driveVgpos(vgpos.driven, vgpos.on);
    }

    void change(const Settings&) { told = NUM_TRIGGER_LEVELS; }

    bool isTrue(u32 level) { return evaluateTrigger(states[level], settings.levels[level], video); }

    u32 alarmLevel() {
        u32 alarm = LEVEL_CRITICAL;
        while (alarm != LEVEL_NORMAL && !isTrue(alarm - LEVEL_MINOR)) --alarm;
        return alarm;
    }

    // The first text comes together with its level's colour. Then the faults that stand take turns, as fast
    // as the label takes their texts.
    void nameFault(LabelObj& label, u32 level) {
        if (label.getScrollMode() == SCROLL_STATIC) return;
        const bool isFirst = std::exchange(told, level) != level;
        if (!isFirst && label.getNextText().length > 0) return;
        const FaultTrigger& list = settings.levels[level];
        FaultTriggerState& state = states[level];
        do state.cursor = state.cursor + 1 < list.count ? state.cursor + 1 : 0;
        while (!state.results[state.cursor]);  // a list that is true has one
        char text[32];
        faultText(text, sizeof text, list.entries[state.cursor], video);
        isFirst ? label.startTexts(text) : label.setNextTextC(text);
    }

    void showOn(LabelObj& label) {
        bool higher = false;
        for (u32 level = NUM_TRIGGER_LEVELS; level-- > 0;) {
            const bool on = isTrue(level);
            label.setAlarm(level, on);
            if (on && !std::exchange(higher, true)) nameFault(label, level);
        }
        if (!higher && std::exchange(told, NUM_TRIGGER_LEVELS) < NUM_TRIGGER_LEVELS) label.dropText();
    }

    void step() {
        if (LabelObj* const label = objectAs<LabelObj>(node)) {
            showOn(*label);
        } else if (VideoDisplay* const window = objectAs<VideoDisplay>(node)) {
            window->setPendingState(alarmLevel());
        } else if (RectObj* const box = objectAs<RectObj>(node)) {
            box->setAlarmLevel(alarmLevel());
        } else if (const GPOObj* const gpo = objectAs<GPOObj>(node)) {
            (gpo->isVirtual ? vgpos : gpos).add(gpo->gpoIndex, isTrue(LEVEL_CRITICAL - LEVEL_MINOR));
        }
    }

    void dump() const {
        constexpr s32 NAME_COLUMNS = 9;
        const auto orEmpty = [](const char* name) { return name ? name : ""; };
        kprintf("object:         %d\n", node->id);
        kprintf("video:          %d\n", settings.win);
        for (u32 level = 0; level < NUM_TRIGGER_LEVELS; ++level) {
            const char* const name = alarmLevelName(level);
            const FaultTrigger& list = settings.levels[level];
            kprintf("%s fault:%*s%d\n", name, NAME_COLUMNS - s32(std::strlen(name)), "", list.count);
            for (const auto& [type, index] : list.inUse()) {
                if (type == TRIGGER_VIDEO)
                    kprintf("  [video %s(%d)]\n", orEmpty(faultKeyName(index)), index);
                else
                    kprintf("  [%s %d]\n", orEmpty(faultTypeName(type)), index);
            }
        }
    }
};

constinit PooledDriver<TriggerBinding, 400> trigger;

}  // namespace

DataDriver* const triggerDriver = &trigger;

}  // namespace mv
