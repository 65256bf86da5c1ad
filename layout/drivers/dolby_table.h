// Lists the Dolby metadata of up to four programmes in a table. A status record carries one programme at a
// time, so the others are remembered. No input delivers that metadata, and the driver leaves its table empty.
#pragma once
#include <optional>

#include "lib/util/metadata/dolby_metadata.h"
#include "libvisin/input_status.h"

namespace mv {

class TableObj;

class DolbyTable {
  public:
    static constexpr u32 PROGRAMS = 4, COLUMNS = 1 + PROGRAMS, ROWS = 14;

    void fill(TableObj& table, u32 fields, const dolby_metadata_status_t& metadata);  // a bit for each field

  private:
    std::optional<DolbyProgram> _programs[PROGRAMS];
};

}  // namespace mv
