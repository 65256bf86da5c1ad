#!/bin/bash
# Writes the default layouts from layouts.jq, into the archive or another folder: tools/new-card/layouts.sh [DIR]
here=$(dirname "$0")
for name in fullscreen 2x2 3x3 4x4 demo; do
  jq -nrf "$here/layouts.jq" --arg name $name > "${1:-$here/archive}/layout_$name.json" || exit
done
