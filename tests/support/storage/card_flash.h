// What is in the card's flash, for tests and benchmarks. Both calls find the flash first.
#pragma once
#include <vector>

#include "tools/archive.h"

namespace mv {

void put_archive(const std::vector<tools::ArchiveFile>& files);
void open_settings();

}  // namespace mv
