// Builds the archive of files that the boot flash holds. No firmware code is used: it reads what this writes.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

namespace tools {

using Bytes = std::vector<uint8_t>;

struct ArchiveFile {
    std::string name;  // up to 52 characters
    Bytes data;
};
Bytes make_archive(const std::vector<ArchiveFile>& files);  // up to 255

// A program image that says what it is: the keys and their values stand behind it, then where they begin.
Bytes identified_image(Bytes image, const std::vector<std::pair<std::string, std::string>>& keys);

}  // namespace tools
