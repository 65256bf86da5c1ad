// A block medium in memory: an image file that other programs see at the same time. A test that uses one has
// its media_read and media_write from here and needs no controller.
#pragma once
#include <string>

#include "fs/media.h"

namespace mv {

struct MemoryMedium : media {
    explicit MemoryMedium(const std::string& image);  // the file of an existing image
    MemoryMedium(const std::string& image, u32 sectors);

    u8* bytes;
    u32 sectors_until_pulled = ~0u;  // written ones; then every transfer fails
    u32 transfers = 0;
};

}  // namespace mv
