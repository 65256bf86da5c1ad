#include "libvisout/areas/asid_mgr.h"

#include "libvisout/areas/asid_lookup.h"
#include "zyk/kprintf.h"

namespace mv {

AsidMgr& AsidMgr::instance() {
    static constinit AsidMgr manager;
    return manager;
}

s32 asid_of_lsid(u16 lsid) { return AsidMgr::instance().findByLsid(lsid); }

void AsidMgr::init(AsidSpaceInterface& space) {
    _space = &space;
    for (u32 asid = 0; asid < AREAS; ++asid) clearEntry(asid);
}

template <class Test>
int AsidMgr::find(Test test) const {
    for (u32 asid = 0; asid < AREAS; ++asid)
        if (test(_entries[asid])) return asid;
    return -1;
}
int AsidMgr::findByLsid(u32 lsid) const {
    return find([=](const Entry& e) { return e.lsid == lsid && lsid != NO_LSID; });
}
int AsidMgr::findByDomain(u32 domain) const {
    return find([=](const Entry& e) { return e.domain == domain; });
}
int AsidMgr::findFree() const {
    return find([](const Entry& e) { return e.lsid == NO_LSID; });
}

// ---- Users

void AsidMgr::attach(u32 asid, u32 lsid) {
    _entries[asid].lsid = lsid;
    ++_entries[asid].refs;
}

int AsidMgr::acquire(u32 lsid) {
    if (!isValidLsid(lsid)) return -1;
    int asid = findByLsid(lsid);
    if (asid < 0) asid = findFree();
    if (asid >= 0) attach(asid, lsid);
    return asid;
}

int AsidMgr::release(u32 asid) {
    if (!isUsed(asid) || --_entries[asid].refs > 0) return 0;
    setDomain(asid, 0);
    freeSpace(asid);
    clearEntry(asid);
    return 0;
}

// ---- Space

void AsidMgr::freeSpace(u32 asid) {
    Entry& e = _entries[asid];
    if (e.allocated) _space->fbmap_end(e.lsid, asid);
    e.allocated = false;
    e.width = e.height = 0;
}

int AsidMgr::setDims(u32 asid, u32 width, u32 height) {
    constexpr u32 PAGES = 2;
    if (!isUsed(asid)) return -1;
    Entry& e = _entries[asid];
    if (e.allocated && e.width == width && e.height == height) return 0;
    freeSpace(asid);
    if (s32(width) <= 0 || s32(height) <= 0) return -1;
    if (_space->fbmap_query(e.lsid, asid, width, height, PAGES) < 0) {
        kprintf("Couldn't yet allocate asid space for asid %u (lsid %u) (%u x %u).\n", asid, e.lsid, width,
                height);
        return -1;
    }
    e.width = width;
    e.height = height;
    e.allocated = true;
    return 0;
}

// ---- Domains

void AsidMgr::setDomainMaster(u32 domain, u32 master) {
    for (u32 asid = 0; asid < AREAS; ++asid)
        if (domain ? _entries[asid].domain == domain : asid == master) asid_masters().setMaster(asid, master);
}

int AsidMgr::setDomain(u32 asid, u32 domain) {
    if (!isUsed(asid)) return -1;
    const u32 old = _entries[asid].domain;
    _entries[asid].domain = domain;
    if (old) setDomainMaster(old, findByDomain(old));
    setDomainMaster(domain, domain ? findByDomain(domain) : asid);
    return 0;
}

void AsidMgr::dump() const {
    puts("AsidMgr - Table Dump");
    for (u32 asid = 0; asid < AREAS; ++asid) {
        const Entry& e = _entries[asid];
        kprintf("Asid: %u Lsid: %u Dim: %ux%u Ref: %d Alloc: %s Domain: %u\n", asid, e.lsid, e.width,
                e.height, e.refs, e.allocated ? "true" : "false", e.domain);
    }
}

}  // namespace mv
