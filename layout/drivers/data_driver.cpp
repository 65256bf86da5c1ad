/*
 * Keeps the table of data drivers and passes each event on to them in the order of registration.
 * registerAll comes first: until then the table is empty and findDriver finds nothing. setDriver
 * moves a single object between drivers, while the other calls let every driver validate, clear,
 * remove or update its own bindings.
 */
#include "layout/drivers/data_driver.h"

#include <assert.h>

#include "layout/drivers/pooled_driver.h"
#include "layout/layout_mgr.h"

namespace mv {

static DataDriver* drivers[NUM_DRIVERS];
static u32 driverCount;

static std::span<DataDriver* const> registered() { return {drivers, driverCount}; }

void DataDriverMgr::registerAll() {
    // Starting over at 0 lets a repeated call refill the table instead of overrunning it.
    driverCount = 0;
    for (DataDriver* driver :
         {sysTimeDriver, globalTimeDriver, umdDataDriver, levelBarDemoDriver, levelBarPlinkDriver,
          statusDriver, inputNameDriver, ltcTimeDriver, triggerDriver, surSoundDriver, levelBarWsrDriver,
          sntpTimeDriver, dolbyMetadataDriver})
        registerDriver(driver);
}

u32 DataDriverMgr::registerDriver(DataDriver* driver) {
    // registerAll fills the table to its last place, so a further driver needs a new type in the
    // enum first.
    assert(driverCount < NUM_DRIVERS);
    driver->init();
    drivers[driverCount] = driver;
    return driverCount++;
}

u32 DataDriverMgr::getDriverCount() { return driverCount; }
// The index is the place in the table and is not checked; keep it below getDriverCount.
const char* DataDriverMgr::getDriverName(u32 index) { return drivers[index]->getName(); }
void DataDriverMgr::dumpDriverObjects(u32 index) { drivers[index]->dumpObjects(); }
void DataDriverMgr::dumpDriverObject(u32 index, u32 binding) { drivers[index]->dumpObject(binding); }

DataDriver* DataDriverMgr::findDriver(u32 type) {
    for (DataDriver* driver : registered())
        if (driver->getTypeId() == type) return driver;
    return nullptr;
}

// Not by removeObject: a video window that changes its own driver stays, and so do those that follow it.
bool DataDriverMgr::setDriver(GraphicsNode* object, u32 type, const DriverParams& params) {
    LayoutMgr::assertAllLocked();
    object->clearData();
    DataDriver* const before = object->binding ? findDriver(object->binding->getTypeId()) : nullptr;
    DataDriver* const driver = findDriver(type);
    // The same driver keeps its binding and only takes the new parameters.
    if (driver && driver == before) {
        driver->rebind(object, params);
        return true;
    }
    // Must come before bind, which expects an object without a binding. If the new pool is full,
    // the old binding is therefore gone already.
    if (before) before->unbind(object);
    return !driver || driver->bind(object, params) >= 0;
}

void DataDriverMgr::validateAll() {
    LayoutMgr::assertAllLocked();
    for (DataDriver* driver : registered()) driver->validate();
}

void DataDriverMgr::clearDisplay(u32 display) {
    LayoutMgr::assertAllLocked();
    for (DataDriver* driver : registered()) driver->clearDisplay(display);
}

void DataDriverMgr::removeObject(GraphicsNode* object) {
    LayoutMgr::assertLocked(object->output);
    for (DataDriver* driver : registered()) driver->removeObject(object);
}

void DataDriverMgr::updateAll() {
    LayoutMgr::assertAllLocked();
    for (DataDriver* driver : registered()) driver->update();
}

int DataDriverMgr::parseTime(TimeHms* time, const char* text) {
    constexpr char FORM[] = "00:00:00";
    // The size includes the terminator, so "12:34:567" fails at its ninth character, and a short
    // text fails at its own end before anything beyond it is read.
    for (u32 i = 0; i < sizeof FORM; ++i)
        if (FORM[i] == '0' ? text[i] < '0' || text[i] > '9' : text[i] != FORM[i]) return 0;
    const auto number = [text](u32 at) { return (text[at] - '0') * 10 + (text[at + 1] - '0'); };
    *time = {number(0), number(3), number(6)};
    return 1;
}

}  // namespace mv
