#!/bin/bash
# Writes the CompactFlash card of a new card: tools/make_compactflash.sh OUTPUT MAKE_PICTURES
set -euo pipefail
PATH=$PATH:/usr/sbin
output=$1 make_pictures=$2

open_sans=/usr/share/fonts/truetype/open-sans/OpenSans
fonts=(
    "$open_sans-Semibold.ttf"                        # all text takes the first by default
    /usr/share/fonts/truetype/dejavu/DejaVuSans.ttf  # has Hebrew and Arabic
    "$open_sans"-{Regular,Bold,ExtraBold,Light,CondBold,CondLight,Italic,SemiboldItalic,BoldItalic,LightItalic}.ttf
)

files=$(mktemp -d)
trap 'rm -rf "$files" "$output.new"' EXIT
cp /usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf "$files/cc_font.ttf"  # its letters fill their cells
for i in "${!fonts[@]}"; do cp "${fonts[i]}" "$files/font_$((i + 1)).knt"; done
"$make_pictures" "$files" "${fonts[0]}"
(cd "$files" && for file in font_*.knt image_*.bmp; do sha256sum "$file" >"${file%.*}.sha256"; done)

rm -f "$output.new"
mkfs.fat -n MULTIVIEWER -C "$output.new" 65536 >/dev/null
mcopy -i "$output.new" "$files"/* ::
mv "$output.new" "$output"
