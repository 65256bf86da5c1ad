/*
 * Serves the device's functions from the map in memory_card(), which tests fill and inspect
 * directly. A handle holds only a path, and content() looks it up anew in each call, so a file
 * removed while open fails from then on.
 */
#include "tests/support/storage/memory_card.h"

#include <algorithm>

#include "fs/devfile/devfile.h"

namespace mv {

MemoryCard& memory_card() {
    // Never deleted, so it stays usable while other statics are destroyed at exit.
    static auto* card = new MemoryCard;
    return *card;
}

static std::string& open_file(devfile_private* p) {
    static auto* open = new std::map<devfile_private*, std::string>;
    return (*open)[p];
}
static std::string* content(devfile_private* p) {
    const auto file = memory_card().files.find(open_file(p));
    return file == memory_card().files.end() ? nullptr : &file->second;
}

const devfile_dev_t cf_device{
    .name = "cf",
    .open =
        [](devfile_private* p, const char* path) {
            open_file(p) = path;
            return content(p) ? 0 : -1;
        },
    .read =
        [](devfile_private* p, u32 offset, void* buffer, u32 count) {
            // Noted before the lookup, so failed reads and reads behind the end are in the list
            // too.
            memory_card().reads.push_back(std::to_string(offset) + "+" + std::to_string(count));
            const std::string* file = content(p);
            if (!file) return -1;
            // copy stops at the end of the file but throws for an offset beyond it. Of 10 bytes, a
            // read of 4 at 8 returns 2, and one at 10 returns 0.
            return offset < file->size() ? int(file->copy(static_cast<char*>(buffer), count, offset)) : 0;
        },
    .close =
        [](devfile_private* p) {
            const int result = content(p) ? 0 : -1;
            open_file(p).clear();
            return result;
        },
    .size = [](devfile_private* p) { return content(p) ? int(content(p)->size()) : -1; },
    .write =
        [](devfile_private* p, u32 offset, const void* data, u32 count) {
            std::string* file = content(p);
            if (!file) return -1;
            // With a limit of 100, a write of 20 at 90 keeps 10 and returns 10. The limit also
            // keeps offset + count from wrapping.
            count =
                std::min(count, memory_card().largest_file - std::min(offset, memory_card().largest_file));
            // Grown first, as replace needs its offset inside the string; a gap before the offset
            // fills with zero bytes. A write within the file never shortens it.
            file->resize(std::max<size_t>(file->size(), offset + count));
            file->replace(offset, count, static_cast<const char*>(data), count);
            return int(count);
        },
    .create =
        [](devfile_private*, const char* path) {
            if (memory_card().read_only) return -1;
            // Empties a file that exists already. The handle isn't tied to the path until it is
            // opened.
            memory_card().files[path].clear();
            return 0;
        },
    .remove = [](const char* path) { return memory_card().files.erase(path) ? 0 : -1; },
};

}  // namespace mv
