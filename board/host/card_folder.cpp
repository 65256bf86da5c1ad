/*
 * Makes a folder into a card's by copying from NEW_CARD what it lacks, and reserves it for one
 * process. Taking it goes from checks through the lock to removal and completion, so nothing is
 * removed before the folder is known to be a card's and free. The last two functions only read,
 * and fall back on NEW_CARD when the options name no folder.
 */
#include "board/host/card_folder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/sendfile.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace board {

namespace fs = std::filesystem;

// What is still empty on a new card takes no room in the copy either.
static void copy_with_holes(const fs::path& from, const fs::path& to) {
    const int source = open(from.c_str(), O_RDONLY),
              target = open(to.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0666);
    // Setting the length first keeps a hole at the end, which the loop never reaches.
    bool copied = source >= 0 && target >= 0 && ftruncate(target, off_t(fs::file_size(from))) == 0;
    // Jumps from one stretch of data to the next. Past the last one lseek gives -1, which ends the
    // loop with `copied` still true. sendfile moves `at` on by itself and may send less than
    // asked, hence the inner loop.
    for (off_t at = 0; copied && (at = lseek(source, at, SEEK_DATA)) >= 0;) {
        const off_t end = lseek(source, at, SEEK_HOLE);
        lseek(target, at, SEEK_SET);
        while (copied && at < end) copied = sendfile(target, source, &at, size_t(end - at)) > 0;
    }
    if (!copied) throw fs::filesystem_error("copy", from, to, {errno, std::generic_category()});
    close(source);
    close(target);
}

// A card's folder carries a mark, so that nobody else's files are ever removed or written over.
static fs::path mark_of(const fs::path& folder) { return folder / ".virtual-card"; }

// What a new card does not need: not "start", which people write, nor any file of theirs.
static void remove_card(const fs::path& folder) {
    for (const auto& file : fs::directory_iterator(NEW_CARD))
        if (const fs::path name = file.path().filename(); name != "start") fs::remove(folder / name);
    for (const char* made : {"clock", "converter-1", "converter-2", "converter-3", "converter-4"})
        fs::remove(folder / made);
}

void card_folder_make(const std::string& folder) {
    fs::create_directories(folder);
    // The mark comes before the files, so that a folder left half filled is still accepted next
    // time.
    std::ofstream(mark_of(folder))
        << "What the virtual card keeps. ./run --fresh makes it anew, but for the file start.\n";
    for (const auto& file : fs::directory_iterator(NEW_CARD)) {
        // The temporary name is in the same folder, so the rename is one step and a file under its
        // final name is complete. The next copy overwrites a leftover.
        const fs::path copy = folder / file.path().filename(), unfinished = fs::path(folder) / ".copying";
        // Follows links, so a link that works is kept. What is a link after this leads nowhere,
        // and the rename would replace it.
        if (fs::exists(copy)) continue;
        if (fs::is_symlink(copy)) throw std::runtime_error(copy.string() + " is a link to nothing.");
        copy_with_holes(file.path(), unfinished);
        fs::rename(unfinished, copy);
    }
}

void card_folder_take(const std::string& folder, bool fresh) try {
    if (folder.empty()) throw std::runtime_error("The card's folder needs a name.");
    if (fs::exists(folder) && !fs::is_directory(folder))
        throw std::runtime_error(folder + " is not a folder.");
    fs::create_directories(folder);
    // Two cards would write over each other's flash and CompactFlash.
    if (flock(open(folder.c_str(), O_RDONLY | O_CLOEXEC), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
        throw std::runtime_error("Another card runs in " + folder + ".");
    if (!fs::exists(mark_of(folder)) && !fs::is_empty(folder))
        throw std::runtime_error(folder + " is not a card's folder.");
    if (fresh) remove_card(folder);
    card_folder_make(folder);
} catch (const fs::filesystem_error& error) {
    // Only errors of the file system come here; the messages thrown above pass unchanged.
    if (error.code() == std::errc::no_space_on_device)
        throw std::runtime_error("No space in " + folder + ".");
    throw std::runtime_error(folder + " can't hold a card: " + error.code().message() + ".");
}

std::string card_file(const CardOptions& options, const std::string& name) {
    return fs::path(options.folder.empty() ? NEW_CARD : options.folder) / name;
}

// PROD comes from the options alone, as the file's own PROD lines are dropped: product 7 gives
// PROD=MV-7. If the file is missing, that is the only line.
std::vector<std::string> card_environment(const CardOptions& options) {
    std::vector<std::string> lines = {"PROD=MV-" + std::to_string(options.product)};
    std::ifstream file(card_file(options, "environment"));
    for (std::string line; std::getline(file, line);) {
        if (line.ends_with('\r')) line.pop_back();
        if (!line.starts_with("PROD=")) lines.push_back(line);
    }
    return lines;
}

}  // namespace board
