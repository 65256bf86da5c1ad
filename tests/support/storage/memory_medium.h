// A block medium in memory: an image file that other programs see at the same time. A test that uses one has
// its media_read and media_write from here and needs no controller.
#pragma once
#include <string>

#include "fs/media/media.h"

namespace mv {

struct MemoryMedium : media {
    explicit MemoryMedium(const std::string& image);  // the file of an existing image
    MemoryMedium(const std::string& image, u32 sectors);

    void restore();  // the image as it was; from now on its file no longer sees changes

    u8* bytes;
    u32 transfers_until_failure = ~0u;              // one fails, then it works again
    u32 written = 0;                                // sectors
    u32 sectors_until_pulled = ~0u;                 // written ones; then every transfer fails
    u32 first_writable = 0, end_of_writable = ~0u;  // a write elsewhere stops the test

  private:
    void map(int flags);

    const std::string _image;
};

}  // namespace mv
