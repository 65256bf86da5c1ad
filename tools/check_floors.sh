#!/bin/bash
# Fails where a file includes from a floor above its own (docs/architecture.md), but for the small headers
# listed here, and where firmware includes anything of board/ but the door.
set -euo pipefail
cd "$(dirname "$0")/.."

# A file is on the floor of the longest path that it begins with.
floors='
0 board/
1 zyk/ bsp/ lib/util/
2 fs/ net/ mpi/ json/ qosl/ lib/util/images/ lib/util/log/
3 sw/
4 libvisin/ captions/ sw/sources/ scaler/ lib/ libmv/ mpeg2/
5 libvisout/
6 layout/
7 snmp/ mpi/services/
8 sw/app/ sw/menus/ sw/leddm/ sw/factory/ dualcores/
9 tools/ tests/ bench/ board/host/card_program.cpp board/host/loader_program.cpp board/host/firmware_heap.cpp'

# What any floor may call. They declare calls, never a class.
small_headers='
lib/input/input_ip_calls.h
lib/output/output_calls.h
libvisin/input_calls.h
libvisout/areas/asid_lookup.h
libvisout/wall/wall_calls.h
mpi/services/input_states.h
sw/app/init_main.h
sw/app/output_vertical_isr.h
sw/leddm/leddm.h
sw/menus/remote/menu_calls.h'

git ls-files -co --exclude-standard '*.cpp' '*.h' '*.inc' |
    floors=$floors small_headers=$small_headers xargs awk -F '"' '
function refuse(why) { print FILENAME ":" FNR ": " why; failed = 1 }
function floor_of(path,    start, longest) {
    for (start in floor)
        if (index(path, start) == 1 && length(start) > length(longest)) longest = start
    if (longest == "") refuse(path " is on no floor")
    return floor[longest] + 0
}
BEGIN {
    for (i = split(ENVIRON["floors"], rows, "\n"); i; --i)
        for (j = split(rows[i], words, " "); j > 1; --j) floor[words[j]] = words[1]
    for (i = split(ENVIRON["small_headers"], words, "\n"); i; --i) small[words[i]]
}
FILENAME in small && /^class [^;]*$/ { refuse("a class in a header that lower floors include") }
/^#include "/ {
    own = floor_of(FILENAME); other = floor_of($2)
    if (other > own && !(own > 0 && $2 in small)) refuse("floor " own " includes " $2 " of floor " other)
    if (other == 0 && own > 0 && own < 9 && $2 != "board/door.h") refuse("firmware includes " $2)
}
END { exit failed }'
