#include "fs/devfile.h"

namespace mv {

// The CompactFlash card has no files yet.
const devfile_dev_t cf_device{.name = "cf"};

}  // namespace mv
