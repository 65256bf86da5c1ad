/*
 * Keeps an input's faults in one array indexed by id, with two reverse maps that lead from a bit,
 * or from a table and index, back to the id. Building fills these in three independent calls per
 * fault. After that, state calls go on to the fault's debouncer and settings calls to its type,
 * once isRegistered has found a type for the id.
 */
#include "libvisin/faults/fault_mgr.h"

#include "libvisin/faults/fault_hysteresis.h"
#include "libvisin/faults/fault_type.h"
#include "zyk/kprintf.h"

namespace mv {

struct snmp_table {
    u32 type, size;
};
// The position of a table here is its row in _idAtSnmpIndex, and no size may exceed the row width,
// MAX_SNMP_INDEXES. Audio, with 60, fills its row.
static constexpr snmp_table snmp_tables[FaultMgr::SNMP_TABLES] = {
    {SNMP_FAULTS_VIDEO, 4},      {SNMP_FAULTS_SPARE, 1},    {SNMP_FAULTS_AUDIO, FaultMgr::MAX_SNMP_INDEXES},
    {SNMP_FAULTS_ANCILLARY, 59}, {SNMP_FAULTS_NON_PCM, 16}, {SNMP_FAULTS_LOUDNESS, 32},
    {SNMP_FAULTS_EVENTS, 32},
};

// Returns a pointer into the array, not a copy, so that callers get the row by subtracting
// snmp_tables.
static const snmp_table* find_snmp_table(u32 type) {
    for (const snmp_table& table : snmp_tables)
        if (table.type == type) return &table;
    return nullptr;
}

u32 snmp_fault_table_size(u32 type) {
    const snmp_table* table = find_snmp_table(type);
    return table ? table->size : 0;
}

// ---- Building

int FaultMgr::registerFault(visin_fault_id_t id, FaultType* type, FaultHysteresis* debouncer) {
    if (id >= MAX_FAULTS) return -1;
    // Must not be null when the type is set: isRegistered tests the type alone, and update then
    // calls the debouncer.
    _faults[id].debouncer = debouncer;
    _faults[id].type = type;
    return 0;
}

void FaultMgr::setFaultBit(visin_fault_id_t id, u32 word, u32 bit) {
    if (id >= MAX_FAULTS || !FaultSet::holds(word, bit)) return;
    _faults[id].word = word;
    _faults[id].bit = bit;
    _idAtBit[word][bit] = id;
}

// Index 58 of SNMP_FAULTS_ANCILLARY is the last that fits its 59 and lands in row 3. For an
// unknown type or too large an index the fault still keeps both values, but the reverse map stays
// as it was.
void FaultMgr::setSnmpIndex(visin_fault_id_t id, u32 index, u32 type) {
    if (id >= MAX_FAULTS) return;
    _faults[id].snmpIndex = index;
    _faults[id].snmpType = type;
    const snmp_table* table = find_snmp_table(type);
    if (!table)
        puts("Type not recognized ");
    else if (index >= table->size)
        kprintf("snmp_fault_index %u out of range(%u) \n", index, table->size - 1);
    else
        _idAtSnmpIndex[table - snmp_tables][index] = id;
}

visin_fault_id_t FaultMgr::faultIdAt(u32 word, u32 bit) const {
    return FaultSet::holds(word, bit) ? _idAtBit[word][bit] : visin_fault_id_t{};
}

visin_fault_id_t FaultMgr::faultIdOfSnmp(u32 type, u32 index) const {
    const snmp_table* table = find_snmp_table(type);
    return table && index < table->size ? _idAtSnmpIndex[table - snmp_tables][index] : visin_fault_id_t{};
}

// ---- State

void FaultMgr::update(visin_fault_id_t id, bool raw) {
    if (!isRegistered(id)) return;
    const Fault& fault = _faults[id];
    // Wait and hold are asked from the type with each sample, so setWait and setHold need not tell
    // the debouncer.
    fault.debouncer->update(raw, fault.type->getWait(), fault.type->getHold());
}

bool FaultMgr::isSet(visin_fault_id_t id) const { return isRegistered(id) && _faults[id].debouncer->isSet(); }

void FaultMgr::resetFault(visin_fault_id_t id) {
    if (isRegistered(id)) _faults[id].debouncer->reset();
}

void FaultMgr::resetAll() {
    for (u32 id = 0; id < MAX_FAULTS; ++id) resetFault(visin_fault_id_t(id));
}

// ---- Settings

u32 FaultMgr::getWait(visin_fault_id_t id) const {
    return isRegistered(id) ? _faults[id].type->getWait() : 0;
}
u32 FaultMgr::getHold(visin_fault_id_t id) const {
    return isRegistered(id) ? _faults[id].type->getHold() : 0;
}
s32 FaultMgr::getLevel(visin_fault_id_t id) const {
    return isRegistered(id) ? _faults[id].type->getLevel() : 0;
}

void FaultMgr::setWait(visin_fault_id_t id, u32 wait) {
    if (isRegistered(id)) _faults[id].type->setWait(wait);
}
void FaultMgr::setHold(visin_fault_id_t id, u32 hold) {
    if (isRegistered(id)) _faults[id].type->setHold(hold);
}
void FaultMgr::setLevel(visin_fault_id_t id, s32 level) {
    if (isRegistered(id)) _faults[id].type->setLevel(level);
}

void FaultMgr::refresh(visin_fault_id_t id) {
    if (isRegistered(id)) _faults[id].type->refresh();
}

void FaultMgr::refreshAll() {
    for (u32 id = 0; id < MAX_FAULTS; ++id) refresh(visin_fault_id_t(id));
}

}  // namespace mv
