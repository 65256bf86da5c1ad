// What all drivers have in common: the pool, the removals, the search for video windows and the listing. A
// driver is a class derived from Binding, with its `step` and its `dump`, and one PooledDriver of that class.
#pragma once
#include <optional>
#include <utility>

#include "layout/drivers/data_driver.h"
#include "layout/layout_mgr.h"
#include "layout/objects/video/video_display.h"
#include "mpi/services/input_states.h"
#include "zyk/kprintf.h"

namespace mv {

template <driver_type_t DRIVER, class SETTINGS>
class Binding : public DataBinding {
  public:
    static constexpr driver_type_t TYPE = DRIVER;
    using Settings = SETTINGS;

    GraphicsNode* node = nullptr;
    VideoDisplay* video = nullptr;  // null until it is found, and for settings without WindowKeys
    Settings settings;

    // ---- A driver hides those that it needs.
    static void initDriver() {}
    static bool beginPass(u32 /*bindings*/) { return true; }  // false: no steps in this one
    void start() {}                                           // with its first settings
    void change(const Settings& /*before*/) {}                // with later ones
    bool needsVideo() const { return true; }

    // Of the window's input; null when this frame has none.
    const input_status_t* inputStatus() const {
        return video ? umd_input_state(video->getSource()) : nullptr;
    }

    u32 getTypeId() const final { return TYPE; }
    const DataProps* getProps() final { return _props.settings = settings, &_props; }

  private:
    struct Props final : DataProps {
        Settings settings;

        void writeJson(JsonWriter& writer) const override {
            writer.writeString("type", DRIVER_TYPE_NAMES[TYPE]);
            settings.write(writer);
        }
    } _props;
};

template <class B, u32 N>
class PooledDriver final : public DataDriver {
  public:
    constexpr explicit PooledDriver(const char* name = DRIVER_TYPE_NAMES[B::TYPE]) : _name(name) {}

    void init() override {
        while (_count > 0) unbindAt(0);
        B::initDriver();
    }
    const char* getName() const override { return _name; }
    u32 getTypeId() const override { return B::TYPE; }
    u32 getCount() const override { return _count; }

    int bind(GraphicsNode* object, const DriverParams& params) override {
        for (Slot& slot : _pool) {
            if (slot) continue;
            B& binding = slot.emplace();
            binding.node = object;
            binding.settings = typename B::Settings(params);
            binding.start();
            object->setBinding(&binding);
            _active[_count] = &slot;
            return int(_count++);
        }
        return -1;
    }

    void rebind(GraphicsNode* object, const DriverParams& params) override {
        if (!object->binding || object->binding->getTypeId() != B::TYPE) return;
        B& binding = static_cast<B&>(*object->binding);
        binding.video = nullptr;
        binding.change(std::exchange(binding.settings, typename B::Settings(params)));
    }

    void unbindAt(u32 index) override {
        if (index >= _count) return;
        Slot* const slot = std::exchange(_active[index], _active[--_count]);
        (*slot)->node->setBinding(nullptr);
        slot->reset();
    }
    void unbind(GraphicsNode* object) override {
        dropIf([=](const B& b) { return b.node == object; });
    }
    void removeObject(GraphicsNode* object) override {
        dropIf([=](const B& b) { return b.node == object || b.video == object; });
    }
    void clearDisplay(u32 display) override {
        dropIf([=](const B& b) { return b.node->output == display; });
    }

    void validate() override {
        if constexpr (std::is_base_of_v<WindowKeys, typename B::Settings>) {
            for (u32 i = 0; i < _count; ++i)
                if (B& b = at(i); !b.video && b.needsVideo()) b.video = findVideo(b.node, b.settings.win);
        }
    }

    void update() override {
        if (!B::beginPass(_count)) return;
        for (u32 i = 0; i < _count; ++i) at(i).step();
    }

    void dumpObjects() const override {
        puts(" Index | Object");
        puts("-------|--------");
        for (u32 i = 0; i < _count; ++i) kprintf(" %5d | %d\n", i, at(i).node->id);
    }
    void dumpObject(u32 index) const override {
        if (index < _count) at(index).dump();
    }

  private:
    using Slot = std::optional<B>;

    static B& at(u32 index) { return **_active[index]; }

    static VideoDisplay* findVideo(GraphicsNode* node, u32 win) {
        GraphicsNode* const named = LayoutMgr::findObject(node->output, win);
        return objectAs<VideoDisplay>(named ? named : node->findAncestorOfType(OBJECT_VIDEO));
    }

    template <class Test>
    void dropIf(Test matches) {
        for (u32 i = 0; i < _count;) matches(at(i)) ? unbindAt(i) : void(++i);
    }

    // Apart from the driver, they are all zeros and take no room in the program's file.
    static inline constinit Slot _pool[N];
    static inline constinit Slot* _active[N];
    u32 _count = 0;
    const char* const _name;
};

extern DataDriver* const sysTimeDriver;
extern DataDriver* const globalTimeDriver;
extern DataDriver* const ltcTimeDriver;
extern DataDriver* const sntpTimeDriver;
extern DataDriver* const umdDataDriver;
extern DataDriver* const inputNameDriver;
extern DataDriver* const triggerDriver;
extern DataDriver* const statusDriver;
extern DataDriver* const levelBarDemoDriver;
extern DataDriver* const levelBarPlinkDriver;
extern DataDriver* const levelBarWsrDriver;
extern DataDriver* const surSoundDriver;
extern DataDriver* const dolbyMetadataDriver;

}  // namespace mv
