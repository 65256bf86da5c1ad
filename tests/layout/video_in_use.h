// What the video windows of all displays hold.
#pragma once
#include <array>

#include "libvisout/areas/asid_mgr.h"
#include "libvisout/windows/video_win_mgr.h"
#include "sw/sources/video_stream.h"

namespace mv {

// Streams, areas and visible windows.
inline std::array<u32, 3> in_use() {
    std::array<u32, 3> count = {};
    for (u32 lsid = 0; lsid < MAX_VID_STREAMS; ++lsid)
        count[0] += ms_stream_mgr().findStream(lsid) != nullptr;
    for (u32 asid = 0; asid < AsidMgr::AREAS; ++asid) count[1] += AsidMgr::instance().isUsed(asid);
    const WindowsGuard windows;
    for (plist_elem* e = getVideoWinMgr().getWindowList(); e; e = plistElemNext(e)) ++count[2];
    return count;
}
constexpr std::array<u32, 3> NOTHING = {0, 0, 0};

}  // namespace mv
