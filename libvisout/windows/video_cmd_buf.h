// Lists of commands for FPGAs that are told their windows line by line: one pair is filled while the other is
// sent. This card's outputs have slots instead, so its lists have no room, and to set them up is a panic.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 MAX_PA_CMDS = 276608, MAX_ED_CMDS = 276608;
constexpr u32 PA_CMD_BUF_SIZE = 0, ED_CMD_BUF_SIZE = 0;  // commands

struct CmdBuf {
    u32 _cmd_count = 0;
    u32* _words = nullptr;  // room for the most commands there can be
};
struct PaCmdBuf : CmdBuf {
    void genCmd(u32 word);
};
struct EdCmdBuf : CmdBuf {
    void genCmd(u32 first, u32 second);
    void genSyncCmd() { genCmd(~0u, 0); }
};

class WindowCmdBufs {
  public:
    static WindowCmdBufs& instance();

    void setup() { initLists(); }
    void generate();
    void requestSwap(bool wanted) { _swapRequested = wanted; }
    void swap();  // when one was requested
    void transfer() const;
    void status() const;
    void dump() const;

  private:
    void initLists();

    PaCmdBuf _pa[2];
    EdCmdBuf _ed[2];
    bool _current = 0;  // the other pair is being sent
    bool _swapRequested = false;
};

}  // namespace mv
