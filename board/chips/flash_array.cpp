/*
 * Builds one address range of flash bytes whose start never moves. At first it is all private
 * mappings of a single erased piece; from the bottom up, shared mappings of the file replace them
 * as more of it comes into use. Changes below the file's end reach the file, while those above it
 * live only in this process.
 */
#include "board/chips/flash_array.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <vector>

#include "board/host/fail.h"

namespace board {

constexpr uint32_t PIECE = 0x100000;  // a multiple of the host's page

static void write_erased(int file, uint32_t from, uint32_t to) {
    const std::vector<uint8_t> erased(to - from, 0xFF);
    if (pwrite(file, erased.data(), erased.size(), from) != ssize_t(erased.size())) fail("The flash's file");
}

// MAP_FIXED replaces what was mapped there: pointers into the range stay good, but bytes already
// changed in a private page are lost, hence keep before a change.
static void map(uint8_t* to, uint32_t bytes, int kind, int file, uint32_t offset) {
    if (mmap(to, bytes, PROT_READ | PROT_WRITE, kind | MAP_FIXED, file, offset) == MAP_FAILED)
        fail("The flash's memory");
}

// Erased flash is one piece of it, seen again and again until somebody writes there.
FlashArray::FlashArray(const std::string& file) {
    void* place = mmap(nullptr, SIZE, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
    if (place == MAP_FAILED) fail("The flash's memory");
    _bytes = static_cast<uint8_t*>(place);
    const int erased = memfd_create("erased flash", 0);
    write_erased(erased, 0, PIECE);
    for (uint32_t at = 0; at < SIZE; at += PIECE) map(_bytes + at, PIECE, MAP_PRIVATE, erased, 0);
    // The mappings hold the piece without its descriptor.
    close(erased);

    if (file.empty()) return;
    _file = open(file.c_str(), O_RDWR | O_CREAT, 0666);
    if (_file < 0) fail(file);
    const off_t used = lseek(_file, 0, SEEK_END);
    _file_end = uint32_t(std::min<off_t>(used, SIZE));
    map_file(_file_end);
}

void FlashArray::keep(uint32_t end) {
    if (_file >= 0 && end > _file_end) map_file(end);
}

void FlashArray::map_file(uint32_t end) {
    // Whole pieces only: a file of 0x180000 bytes is filled up with 0xFF to 0x200000 before it is
    // mapped.
    end = (end + PIECE - 1) / PIECE * PIECE;
    if (end > _file_end) write_erased(_file, _file_end, end);
    if (end) map(_bytes, end, MAP_SHARED, _file, 0);
    _file_end = end;
}

}  // namespace board
