// The registry of an input's faults: their settings, their debounced state, their bits and their places in
// the management's tables. An id that is not registered changes nothing and answers 0. Each fault is fed by
// one thread; a changed setting reaches the hardware with `refresh`.
#pragma once
#include "libvisin/faults/fault_ids.h"
#include "libvisin/faults/fault_set.h"

namespace mv {

class FaultHysteresis;
class FaultType;

class IFaultMgr {
  public:
    virtual void update(visin_fault_id_t id, bool raw) = 0;
    virtual bool isSet(visin_fault_id_t id) const = 0;

    // Milliseconds. Loss of video, type change, frozen, motion and black count their wait in frames.
    virtual u32 getWait(visin_fault_id_t id) const = 0;
    virtual u32 getHold(visin_fault_id_t id) const = 0;
    virtual s32 getLevel(visin_fault_id_t id) const = 0;
    virtual void setWait(visin_fault_id_t id, u32 wait) = 0;
    virtual void setHold(visin_fault_id_t id, u32 hold) = 0;
    virtual void setLevel(visin_fault_id_t id, s32 level) = 0;
    virtual void refresh(visin_fault_id_t id) = 0;
    virtual void refreshAll() = 0;

    virtual visin_fault_id_t faultIdAt(u32 word, u32 bit) const = 0;  // 0, never registered, for a free bit
    virtual u32 wordOf(visin_fault_id_t id) const = 0;
    virtual u32 bitOf(visin_fault_id_t id) const = 0;

    virtual void resetAll() = 0;  // they fall at once
    virtual void resetFault(visin_fault_id_t id) = 0;
    virtual void setEnabled(bool enabled) = 0;

    virtual bool isRegistered(visin_fault_id_t id) const = 0;
    virtual visin_fault_id_t faultIdOfSnmp(u32 type, u32 index) const = 0;  // 0 for a free index, too

  protected:
    ~IFaultMgr() = default;
};

// The management's tables of faults.
enum snmp_fault_type : u32 {
    SNMP_FAULTS_VIDEO = 500,
    SNMP_FAULTS_SPARE = 502,
    SNMP_FAULTS_AUDIO = 504,
    SNMP_FAULTS_ANCILLARY = 508,
    SNMP_FAULTS_NON_PCM = 510,
    SNMP_FAULTS_LOUDNESS = 512,
    SNMP_FAULTS_EVENTS = 518,
};
u32 snmp_fault_table_size(u32 type);  // 0 for another type

class FaultMgr final : public IFaultMgr {
  public:
    int registerFault(visin_fault_id_t id, FaultType* type, FaultHysteresis* debouncer);  // 0, or -1
    void setFaultBit(visin_fault_id_t id, u32 word, u32 bit);
    void setSnmpIndex(visin_fault_id_t id, u32 index, u32 type);

    void update(visin_fault_id_t id, bool raw) override;
    bool isSet(visin_fault_id_t id) const override;
    u32 getWait(visin_fault_id_t id) const override;
    u32 getHold(visin_fault_id_t id) const override;
    s32 getLevel(visin_fault_id_t id) const override;
    void setWait(visin_fault_id_t id, u32 wait) override;
    void setHold(visin_fault_id_t id, u32 hold) override;
    void setLevel(visin_fault_id_t id, s32 level) override;
    void refresh(visin_fault_id_t id) override;
    void refreshAll() override;
    visin_fault_id_t faultIdAt(u32 word, u32 bit) const override;
    u32 wordOf(visin_fault_id_t id) const override { return id < MAX_FAULTS ? _faults[id].word : 0; }
    u32 bitOf(visin_fault_id_t id) const override { return id < MAX_FAULTS ? _faults[id].bit : 0; }
    void resetAll() override;
    void resetFault(visin_fault_id_t id) override;
    void setEnabled(bool enabled) override { _enabled = enabled; }
    bool isRegistered(visin_fault_id_t id) const override { return id < MAX_FAULTS && _faults[id].type; }
    visin_fault_id_t faultIdOfSnmp(u32 type, u32 index) const override;

    static constexpr u32 SNMP_TABLES = 7, MAX_SNMP_INDEXES = 60;

  private:
    struct Fault {
        FaultType* type;
        FaultHysteresis* debouncer;
        u32 word, bit;
        u32 snmpIndex, snmpType;
    };

    bool _enabled = true;
    Fault _faults[MAX_FAULTS] = {};
    visin_fault_id_t _idAtBit[FaultSet::WORDS][FaultSet::BITS_PER_WORD] = {};
    visin_fault_id_t _idAtSnmpIndex[SNMP_TABLES][MAX_SNMP_INDEXES] = {};
};

}  // namespace mv
