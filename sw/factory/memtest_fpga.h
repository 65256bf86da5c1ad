// Tests of a memory that the processor can't map: it is written and read word after word, from an address
// that is set before. They overwrite what it holds, and take no lock.
#pragma once
#include <optional>

#include "lib/util/types.h"

namespace mv {

class MemTestFPGA {
  public:
    // Bytes a word, KiB in all, and the lowest address of the walk.
    MemTestFPGA(u32 unit, u32 span_k, u32 min_step);

    u64 addressWalkTest();  // 0, or the address bit that fails + 1

    // These two cover the span divided by `divisor`, and return the first word that is wrong, if one is.
    std::optional<u64> ownAddressTest(u64 divisor);
    std::optional<u64> movingInversionTest(u64 pattern, u64& got, u64& expected, u64 divisor);

    static u32 log2(u32 v);  // rounded down; 0 for 0

  protected:
    ~MemTestFPGA() = default;
    virtual void writeData(u64 value) = 0;
    virtual void readData(u64& value) = 0;
    virtual void setWriteAddress(u64 address) = 0;
    virtual void setReadAddress(u64 address) = 0;
    virtual void delay() = 0;

  private:
    u64 words(u64 divisor) const;
    void writeWord(u64 address, u64 value);
    void rewind();

    const u32 _unit, _span_k, _min_step;
};

// One of the four DDR3 memories of a bank. One that stays busy is reported and reads all ones from then on,
// until the next selection.
class MemTestFPGABank final : public MemTestFPGA {
  public:
    static constexpr u32 INTERFACES = 4;

    using MemTestFPGA::MemTestFPGA;
    void setBank(u32 bank) {
        _bank = bank;
        _silent = false;
    }
    void setInterface(u32 interface) {
        _interface = interface;
        _silent = false;
    }

  private:
    void writeData(u64 value) override;
    void readData(u64& value) override;
    void setWriteAddress(u64 address) override;
    void setReadAddress(u64 address) override;
    void delay() override;
    void waitWhile(u32 first_busy_bit);

    u32 _bank = 0, _interface = 0;
    bool _read_pending = true, _silent = false;
};

}  // namespace mv
