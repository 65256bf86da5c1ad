/*
 * Prepares a card's folder from the template NEW_CARD and builds the firmware's environment lines
 * from the options and the folder's file.
 */
#include "board/card_folder.h"

#include <filesystem>
#include <fstream>

namespace board {

namespace fs = std::filesystem;

void card_folder_make(const std::string& folder) {
    fs::create_directories(folder);
    // Files already in the folder win over the template, so calling this again keeps what a card
    // has saved.
    fs::copy(NEW_CARD, folder, fs::copy_options::recursive | fs::copy_options::skip_existing);
}

std::vector<std::string> card_environment(const CardOptions& options) {
    std::vector<std::string> lines = {"PROD=MV-" + std::to_string(options.product)};
    std::ifstream file(fs::path(options.folder) / "environment");
    // The product code from the options replaces any in the file. A file that cannot be opened
    // yields no lines, which leaves PROD alone.
    for (std::string line; std::getline(file, line);)
        if (!line.starts_with("PROD=")) lines.push_back(line);
    return lines;
}

}  // namespace board
