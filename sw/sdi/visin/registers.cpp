#include "sw/sdi/visin/registers.h"

#include "lib/util/number.h"
#include "sw/tav_dma.h"

namespace mv::visin {

u32 bank_of(u32 src) {
    const u32 bank = visinit_input_to_bank(src);
    assert(bank < cardinfo_num_banks());
    return bank;
}

hw_reg reg_in_bank_of(u32 src, u32 r) {
    return {bank_of(src), IN_REGS | visinit_input_in_bank(src) << IN_SHIFT | r};
}

hw_reg reg_of(u32 src, u32 r) {
    assert(src < visinit_num_video_inputs());
    return reg_in_bank_of(src, r);
}

bool read_block(hw_reg first, u64* block, u32 count) {
    for (u32 i = 0; i < count; ++i) block[i] = UNREAD;
    return dma0_reg_read(block, first, count * sizeof *block);
}

bool read_24_bit_words(hw_reg first, u32* words, u32 count) {
    constexpr u32 AT_ONCE = 144;
    alignas(32) u64 block[AT_ONCE];
    for (u32 done = 0; done < count; done += AT_ONCE) {
        const u32 now = min(count - done, AT_ONCE);
        if (!read_block({first.bank, first.index + done}, block, now)) return false;
        for (u32 i = 0; i < now; ++i) words[done + i] = bits(block[i], 0, 24);
    }
    return true;
}

}  // namespace mv::visin
