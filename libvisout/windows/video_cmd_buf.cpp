/*
 * Collects window commands in two pairs of lists and hands them to the DMA. _current picks the
 * pair that status and dump treat as current, and transfer takes the other one. What has just been
 * filled is therefore sent only after requestSwap and swap, in that order.
 */
#include "libvisout/windows/video_cmd_buf.h"

#include "libvisout/windows/video_win_mgr.h"
#include "sw/tav_dma.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

void PaCmdBuf::genCmd(u32 word) {
    assert(_cmd_count < MAX_PA_CMDS);
    _words[_cmd_count++] = word;
}

void EdCmdBuf::genCmd(u32 first, u32 second) {
    assert(_cmd_count < MAX_ED_CMDS);
    // The count is in commands of two words: command 5 takes words 10 and 11. It goes up only in
    // the second statement, after its old value was used for the index.
    _words[2 * _cmd_count] = first;
    _words[2 * _cmd_count++ + 1] = second;
}

WindowCmdBufs& WindowCmdBufs::instance() {
    static constinit WindowCmdBufs lists;
    return lists;
}

void WindowCmdBufs::initLists() {
    _current = 0;
    if (ED_CMD_BUF_SIZE != MAX_ED_CMDS)
        panic("ED_CMD_BUF_SIZE (%d) != MAX_ED_CMDS (%d)\n", ED_CMD_BUF_SIZE, MAX_ED_CMDS);
}

void WindowCmdBufs::generate() {
    if (PA_CMD_BUF_SIZE != MAX_PA_CMDS)
        panic("PA_CMD_BUF_SIZE (%d) != MAX_PA_CMDS (%d)\n", PA_CMD_BUF_SIZE, MAX_PA_CMDS);
}

void WindowCmdBufs::swap() {
    // A request serves for one swap; further calls change nothing until the next, and
    // requestSwap(false) withdraws it.
    if (_swapRequested) _current = !_current;
    _swapRequested = false;
}

void WindowCmdBufs::transfer() const {
    dma0_noop_d(_pa[!_current]._words, _pa[!_current]._cmd_count);
    dma0_noop_e(_ed[!_current]._words, _ed[!_current]._cmd_count);
}

void WindowCmdBufs::status() const {
    kprintf("PA (cur: %u xfer %u) ", _pa[_current]._cmd_count, _pa[!_current]._cmd_count);
    kprintf("ED (cur: %u xfer: %u)", _ed[_current]._cmd_count, _ed[!_current]._cmd_count);
    putchar('\n');
}

void WindowCmdBufs::dump() const {
    constexpr u32 PAUSE_MS = 10;  // for the console to keep up
    const CmdBuf &pa = _pa[_current], &ed = _ed[_current];
    const WindowsGuard windows;
    kprintf("Window Commands\n");
    kprintf("PA Command List (%d cmds)\n", pa._cmd_count);
    for (u32 i = 0; i < pa._cmd_count; ++i) {
        kprintf("%u: %08x\n", i, pa._words[i]);
        sleep_ms(PAUSE_MS);
    }
    kprintf("ED Command List (%d cmds)\n", ed._cmd_count);
    for (u32 i = 0; i < ed._cmd_count; ++i) {
        kprintf("%u: %08x %08x\n", i, ed._words[2 * i], ed._words[2 * i + 1]);
        sleep_ms(PAUSE_MS);
    }
}

}  // namespace mv
