// Writes the flash of a new card: make_flash OUTPUT FOLDER [NAME=FILE]...
// The folder's files go into the archive under their names. NAME.keys, lines of KEY=VALUE, becomes the image
// NAME with that identification, behind the bytes of NAME=FILE if there is one.
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <sstream>

#include "tools/archive.h"

using namespace tools;
namespace fs = std::filesystem;

constexpr size_t ARCHIVE_OFFSET = 0x40000;  // behind the boot area and the settings, which are erased

static Bytes read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("can't read " + path.string());
    return Bytes(std::istreambuf_iterator<char>(file), {});
}

static ArchiveFile archive_file(const fs::path& path, std::map<std::string, Bytes>& given) {
    if (path.extension() != ".keys") return {path.filename(), read(path)};
    std::vector<std::pair<std::string, std::string>> keys;
    std::ifstream lines(path);
    for (std::string key, value; std::getline(lines, key, '=') && std::getline(lines, value);)
        keys.emplace_back(key, value);
    auto image = given.extract(path.stem());
    return {path.stem(), identified_image(image ? image.mapped() : Bytes(), keys)};
}

int main(int argc, char** argv) try {
    if (argc < 3) throw std::runtime_error("make_flash OUTPUT FOLDER [NAME=FILE]...");
    std::map<std::string, Bytes> given;
    for (int i = 3; i < argc; ++i) {
        const std::string argument = argv[i];
        const size_t equals = argument.find('=');
        given[argument.substr(0, equals)] = read(argument.substr(equals + 1));
    }
    std::vector<ArchiveFile> files;
    for (const auto& entry : fs::directory_iterator(argv[2]))
        files.push_back(archive_file(entry.path(), given));
    for (const auto& [name, bytes] : given) files.push_back({name, bytes});
    std::ranges::sort(files, {}, &ArchiveFile::name);

    Bytes flash(ARCHIVE_OFFSET, 0xFF);
    const Bytes archive = make_archive(files);
    flash.insert(flash.end(), archive.begin(), archive.end());
    std::ofstream output(argv[1], std::ios::binary);
    output.write(reinterpret_cast<const char*>(flash.data()), flash.size());
    output.close();
    if (!output) throw std::runtime_error(std::string("can't write ") + argv[1]);
} catch (const std::exception& e) {
    std::fprintf(stderr, "%s\n", e.what());
    return 1;
}
