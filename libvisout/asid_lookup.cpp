#include "libvisout/asid_lookup.h"

namespace mv {

s32 asid_of_lsid(u16) { return -1; }  // stands in for AsidMgr::findByLsid: no stream has an area yet

}  // namespace mv
