// What the mount needs of FileHandler::service, which reclaims the space of stale blocks.
#pragma once

namespace mv::sffs {

void resetService();  // forgets the erase that it has yet to check

}  // namespace mv::sffs
