#include "tools/png_file.h"

#include <png.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>

namespace fs = std::filesystem;

[[noreturn]] static void refuse(const std::string& name) {
    throw std::runtime_error("Can't write " + name + ".");
}

static void write_in_place(const board::Picture& picture, const std::string& path, const std::string& name) {
    png_image image = {};
    image.version = PNG_IMAGE_VERSION;
    image.width = picture.width;
    image.height = picture.height;
    image.format = PNG_FORMAT_RGB;
    image.flags = PNG_IMAGE_FLAG_FAST;
    std::FILE* const file = std::fopen(path.c_str(), "wb");
    const bool written =
        file && png_image_write_to_stdio(&image, file, false, picture.pixels.data(), 0, nullptr);
    if (!file || std::fclose(file) != 0 || !written) refuse(name);
}

void write_png(const board::Picture& picture, const std::string& path) try {
    if (fs::exists(path) && !fs::is_regular_file(path)) return write_in_place(picture, path, path);  // a pipe
    const std::string target = fs::weakly_canonical(path),
                      unfinished = target + "." + std::to_string(getpid());
    try {
        write_in_place(picture, unfinished, path);
        fs::rename(unfinished, target);
    } catch (...) {
        unlink(unfinished.c_str());
        throw;
    }
} catch (const fs::filesystem_error&) {
    refuse(path);
}
