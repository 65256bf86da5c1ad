/*
 * Turns one Dolby status record per call into table cells: a heading row, then a row for each
 * requested field with a column per programme. A record carries a single programme, so the parsed
 * ones are kept between calls and the columns are filled from that memory. A record without
 * programmes clears both the memory and the table.
 */
#include "layout/drivers/dolby_table.h"

#include <cstring>
#include <iterator>

#include "layout/objects/table_obj.h"
#include "lib/util/metadata/dolby_text.h"

namespace mv {

static void emptyRowsFrom(TableObj& table, u32 row) {
    for (; row < DolbyTable::ROWS; ++row)
        for (u32 column = 0; column < DolbyTable::COLUMNS; ++column) table.setCellText(column, row, "");
}

void DolbyTable::fill(TableObj& table, u32 fields, const dolby_metadata_status_t& metadata) {
    if (metadata.programs == 0) {
        *this = {};
        return emptyRowsFrom(table, 0);
    }
    const u8 header[] = {metadata.programConfig, metadata.frameRateCode};
    table.setCellText(0, 0, "Prog Conf");
    table.setCellText(1, 0, dolby_program_config_text(header));
    table.setCellText(3, 0, "Frame Rate");
    table.setCellText(4, 0, dolby_frame_rate_text(header));

    // The high four bits tell which programme this record carries, the low four how many there
    // are: 0x12 means two programmes, with number 1 in this record.
    const u32 count = metadata.programs & 15, carried = metadata.programs >> 4;
    if (carried < PROGRAMS) {
        u8 payload[16] = {};  // the record has no room for its end
        std::memcpy(payload, metadata.segment, sizeof metadata.segment);
        dolby_metadata_parse_segment(payload, metadata.programConfig >> 7, &_programs[carried].emplace());
    }

    // Row 1 is left as it is. With all 12 fields asked for, the last one lands in row 13, the last
    // of ROWS.
    u32 row = 2;
    for (u32 bit = 0; bit < std::size(dolby_fields); ++bit) {
        if (!(fields >> bit & 1)) continue;
        table.setCellText(0, row, dolby_fields[bit].label);
        for (u32 n = 0; n < PROGRAMS; ++n)
            table.setCellText(1 + n, row,
                              n < count && _programs[n] ? dolby_fields[bit].text(*_programs[n]) : "");
        ++row;
    }
    emptyRowsFrom(table, row);
}

}  // namespace mv
