// A data driver feeds one kind of live data into the objects that are bound to it, once a frame. Nothing here
// locks: hold all four displays' locks, or for removeObject that of the object's display.
#pragma once
#include "layout/drivers/driver_settings.h"
#include "libvisout/scene/graphics_node.h"

namespace mv {

enum driver_type_t : u32 {
    DRIVER_SYS_TIME,
    DRIVER_GLOBAL_TIME,
    DRIVER_LTC_TIME,
    DRIVER_UMD_DATA,
    DRIVER_LVL_BAR_DEMO,
    DRIVER_LVL_BAR_PLINK,
    DRIVER_INPUT_NAME,
    DRIVER_STATUS,
    DRIVER_SUR_SOUND,
    DRIVER_LVL_BAR_WSR,
    DRIVER_SNTP_TIME,
    DRIVER_TRIGGER,
    DRIVER_DOLBY_METADATA,
    NO_DRIVER,
};
constexpr u32 NUM_DRIVERS = NO_DRIVER;

// In documents.
constexpr const char* DRIVER_TYPE_NAMES[NUM_DRIVERS] = {
    "sys_time", "global_time", "ltc_time",    "umd_data",  "lvl_bar_demo", "lvl_bar_plink", "input_name",
    "status",   "sur_sound",   "lvl_bar_wsr", "sntp_time", "trigger",      "dolby_metadata"};

class DataDriver {
  public:
    virtual void init() = 0;
    virtual const char* getName() const = 0;  // on the console
    virtual void validate() = 0;  // finds the bindings' video windows, and feeds the objects that are new
    virtual void clearDisplay(u32 display) = 0;
    virtual void removeObject(GraphicsNode* object) = 0;  // and all that follow it, if it is a video window
    virtual void update() = 0;
    virtual void dumpObjects() const = 0;
    virtual void dumpObject(u32 index) const = 0;

    virtual u32 getTypeId() const = 0;
    virtual u32 getCount() const = 0;  // of its bindings
    // The object has no binding yet. The index of its new one, or -1 when the pool is full.
    virtual int bind(GraphicsNode* object, const DriverParams& params) = 0;
    virtual void rebind(GraphicsNode* object, const DriverParams& params) = 0;
    virtual void unbind(GraphicsNode* object) = 0;
    virtual void unbindAt(u32 index) = 0;  // the last binding takes its place

  protected:
    ~DataDriver() = default;
};

struct DataDriverMgr {
    static void registerAll();
    static u32 registerDriver(DataDriver* driver);  // its index, which is not its type
    static u32 getDriverCount();
    static const char* getDriverName(u32 index);
    static DataDriver* findDriver(u32 type);  // null for NO_DRIVER

    // Binds, rebinds or, with NO_DRIVER, unbinds, whatever the object had before. Call validateAll once the
    // objects lie in their trees. False: the driver's pool is full, and the object goes without data.
    static bool setDriver(GraphicsNode* object, u32 type, const DriverParams& params);

    static void validateAll();
    static void clearDisplay(u32 display);
    static void removeObject(GraphicsNode* object);
    static void updateAll();

    // These two need no lock.
    static void dumpDriverObjects(u32 index);
    static void dumpDriverObject(u32 index, u32 binding);

    // Exactly "hh:mm:ss", with any digits: 1. Else 0, and `time` stays.
    static int parseTime(TimeHms* time, const char* text);
};

// While it is off, the labels of "sntp_time" say so and its timers see no trigger. It starts on.
void setSntpTimeEnabled(bool on);
bool isSntpTimeEnabled();

}  // namespace mv
