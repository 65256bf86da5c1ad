// The bytes of the flash, kept in a file that ends with the last byte in use: what lies behind it is erased.
#pragma once
#include <cstdint>
#include <string>

namespace board {

class FlashArray {
  public:
    static constexpr uint32_t SIZE = 0x08000000;
    explicit FlashArray(const std::string& file);  // empty: the bytes last as long as the process
    uint8_t* bytes() { return _bytes; }
    void keep(uint32_t end);  // call it before bytes below `end` change

  private:
    void map_file(uint32_t end);

    uint8_t* _bytes;
    int _file = -1;
    uint32_t _file_end = 0;
};

}  // namespace board
