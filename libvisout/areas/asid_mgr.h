// The frame-buffer areas (ASIDs) of the video streams (LSIDs): who holds which, how many use it, and at what
// size. There is no lock: the layout changes it, and the output frame's work only asks getLsid.
#pragma once
#include "libvisout/areas/asid_master.h"
#include "sw/frame_buffer_map.h"

namespace mv {

class AsidMgr {
  public:
    static constexpr u32 AREAS = FIRST_GRAPHICS_ASID;
    static constexpr u32 MAX_LSID = 2048, NO_LSID = 0xFFFF;

    static AsidMgr& instance();
    static AsidMgr& instanceRef() { return instance(); }

    void init(AsidSpaceInterface& space);

    int acquire(u32 lsid);  // the stream's area, with one more user; -1: there is none to be had
    int release(u32 asid);  // always 0: an area that nobody holds stays as it is
    // -1 leaves the area without space: a side is 0, or there is no room just now.
    int setDims(u32 asid, u32 width, u32 height);
    // The areas of a domain make up one picture and follow the lowest of them. 0: it stands alone.
    int setDomain(u32 asid, u32 domain);
    void setDomainMaster(u32 domain, u32 master);

    s32 getBase(u32 asid) const { return _space->fbmap_asid_address(asid); }
    u32 getLsid(u32 asid) const { return isValidAsid(asid) ? _entries[asid].lsid : NO_LSID; }
    void dump() const;

    // These three answer the lowest such area, or -1.
    int findByLsid(u32 lsid) const;
    int findByDomain(u32 domain) const;
    int findFree() const;

    static bool isValidLsid(u32 lsid) { return lsid <= MAX_LSID; }
    static bool isValidAsid(u32 asid) { return asid < AREAS; }
    bool isUsed(u32 asid) const { return getLsid(asid) != NO_LSID; }
    bool isAllocated(u32 asid) const { return isValidAsid(asid) && _entries[asid].allocated; }

  private:
    struct Entry {
        u16 lsid = NO_LSID;
        u32 width = 0, height = 0;
        s32 refs = 0;
        bool allocated = false;
        u32 domain = 0;
    };
    template <class Test>
    int find(Test test) const;
    void attach(u32 asid, u32 lsid);
    void freeSpace(u32 asid);
    void clearEntry(u32 asid) { _entries[asid] = {}; }

    Entry _entries[AREAS];
    AsidSpaceInterface* _space = nullptr;
};

}  // namespace mv
