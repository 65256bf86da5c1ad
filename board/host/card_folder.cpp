#include "board/host/card_folder.h"

#include <fcntl.h>
#include <sys/sendfile.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace board {

namespace fs = std::filesystem;

// What is still empty on a new card takes no room in the copy either.
static void copy_with_holes(const fs::path& from, const fs::path& to) {
    const int source = open(from.c_str(), O_RDONLY), target = open(to.c_str(), O_WRONLY | O_CREAT, 0666);
    bool copied = ftruncate(target, off_t(fs::file_size(from))) == 0;
    for (off_t at = 0; copied && (at = lseek(source, at, SEEK_DATA)) >= 0;) {
        const off_t end = lseek(source, at, SEEK_HOLE);
        lseek(target, at, SEEK_SET);
        while (copied && at < end) copied = sendfile(target, source, &at, size_t(end - at)) > 0;
    }
    if (!copied) throw fs::filesystem_error("copy", from, to, {errno, std::generic_category()});
    close(source);
    close(target);
}

void card_folder_make(const std::string& folder) {
    fs::create_directories(folder);
    for (const auto& file : fs::directory_iterator(NEW_CARD))
        if (const fs::path copy = folder / file.path().filename(); !fs::exists(copy))
            copy_with_holes(file.path(), copy);
}

std::vector<std::string> card_environment(const CardOptions& options) {
    std::vector<std::string> lines = {"PROD=MV-" + std::to_string(options.product)};
    std::ifstream file(fs::path(options.folder.empty() ? NEW_CARD : options.folder) / "environment");
    for (std::string line; std::getline(file, line);)
        if (!line.starts_with("PROD=")) lines.push_back(line);
    return lines;
}

}  // namespace board
