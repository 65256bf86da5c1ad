/*
 * Lays out an archive and an image with identification as bytes, numbers with the most significant
 * byte first. The helpers append to the end of the buffer they are given, so the order of the
 * calls fixes each field's offset. An archive is a header with the file count, then for each file
 * a header and its data; each header ends in its own checksum.
 */
#include "tools/archive.h"

#include <stdexcept>

namespace tools {

// Polynomial 0x1021, most significant bit first; no zeros follow the last byte.
static uint32_t crc16(const Bytes& bytes, size_t from) {
    uint32_t crc = 0xFFFF;
    for (size_t i = from; i < bytes.size(); ++i)
        for (int bit = 7; bit >= 0; --bit) {
            crc = crc << 1 | (bytes[i] >> bit & 1);
            // The constant has bit 16 set as well, so this also clears the overflow and keeps the
            // sum within 16 bits.
            if (crc & 0x10000) crc ^= 0x11021;
        }
    return crc;
}

static void append32(Bytes& to, uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) to.push_back(uint8_t(value >> shift));
}

static void append_text(Bytes& to, const std::string& text, size_t width) {
    if (text.size() > width) throw std::length_error(text + " is too long");
    to.insert(to.end(), text.begin(), text.end());
    // Fills up with zeros; a text of the full width has none behind it.
    to.resize(to.size() + width - text.size());
}

// The sum of a header takes in the upper half of its own word, which is zero.
static void append_header_crc(Bytes& to, size_t header) {
    to.resize(to.size() + 2);
    const uint32_t crc = crc16(to, header);
    to.resize(to.size() - 2);
    append32(to, crc);
}

Bytes make_archive(const std::vector<ArchiveFile>& files) {
    // The count has a single byte in the header.
    if (files.size() > 255) throw std::length_error("too many files");
    Bytes archive(108);
    archive[107] = uint8_t(files.size());
    append_header_crc(archive, 0);
    for (const ArchiveFile& file : files) {
        const size_t header = archive.size();
        append_text(archive, file.name, 52);
        append32(archive, uint32_t(file.data.size()));
        append32(archive, crc16(file.data, 0));
        archive.resize(header + 112);
        append_header_crc(archive, header);
        archive.insert(archive.end(), file.data.begin(), file.data.end());
    }
    return archive;
}

Bytes identified_image(Bytes image, const std::vector<std::pair<std::string, std::string>>& keys) {
    const auto table = uint32_t(image.size());
    for (const auto& [key, value] : keys)
        for (const std::string& text : {key, value}) {
            if (text.size() > 127) throw std::length_error(text + " is too long");
            image.push_back(uint8_t(text.size()));
            image.insert(image.end(), text.begin(), text.end());
        }
    // With an image of 100 bytes, the key "A" and the value "bc" take bytes 100 to 104, and this
    // word holds 100.
    append32(image, table);
    append32(image, 0);
    append_text(image, "kqr1.0", 8);
    return image;
}

}  // namespace tools
