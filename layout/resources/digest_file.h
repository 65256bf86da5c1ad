// Fonts and pictures are known by the SHA-256 of their file NAME.EXT, which NAME.sha256 holds as its first 64
// characters.
#pragma once
#include "fs/media/cf_file.h"
#include "lib/util/digests/bytes32.h"

namespace mv {

// False: the file does not open. What a short one lacks is zero.
inline bool readDigestFile(const char* path, u8 digest[32]) {
    CFFileStream file;
    if (file.open(path, 'r') < 0) return false;
    char text[65] = {};
    file.read(text, 64);
    clear32(digest);
    hex_decode32(digest, text);
    return true;
}

}  // namespace mv
