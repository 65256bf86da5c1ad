// A port that plays out a buffer of packets, over the registers of its block. This card has none. Its users
// count addresses in units of 1 << addressShift from addressBase.
#pragma once
#include <assert.h>

#include "libmv/pkt_tdm/mv_pkt_rport/mv_pkt_rport_reg_intf.h"

namespace mv {

class ZAQacketReadPort {
  public:
    ZAQacketReadPort(ZAQacketReadPortRegIntf* registers, u32 addressShift, u32 addressBase)
        : _registers(*registers), _addressShift(addressShift), _addressBase(addressBase) {
        assert(addressShift < 64);
    }
    virtual ~ZAQacketReadPort() = default;

    void setAddress(u64 address) {
        _registers.setAddress((address << _addressShift) + _addressBase);
        notify();
    }
    void setSize(u64 size) {
        _registers.setSize(size);
        notify();
    }
    void start() {
        _registers.start();
        notify();
    }

  protected:
    virtual void notify() {}

  private:
    ZAQacketReadPortRegIntf& _registers;
    const u32 _addressShift, _addressBase;
};

}  // namespace mv
