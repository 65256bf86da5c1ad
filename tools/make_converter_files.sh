#!/bin/bash
# Makes up the DisplayPort converters' loader and firmware for a new card: make_converter_files.sh FOLDER
# Their sizes and CRCs are those in libmv/dp/megachip_converter.cpp.
set -euo pipefail
mkdir -p "$1" && cd "$1"
srec_cat -generate 0 0x4A91 -repeat-string 'No loader at all.' -o mcdp2850_isp -intel -address_length=3
srec_cat -generate 0 0x80000 -repeat-string 'No firmware for an MCDP2850. ' -o mcdp2850_bin -binary
srec_cat -generate 0 0x80072 -repeat-string 'No firmware for an MCDP2900. ' -o mcdp2900_bin -binary
