#!/bin/bash
# Compiles firmware sources for the card's processor, warnings as errors: tools/cross_check.sh [SOURCE...]
# Without arguments all of them. Nothing is linked or run; the libraries' headers are the host's.
set -euo pipefail
cd "$(dirname "$0")/.."
[ $# -gt 0 ] || set -- $(git ls-files '*.cpp' | grep -Ev '^(board|tools|tests|bench)/')
printf '%s\n' "$@" | xargs -P "$(nproc)" -n 1 powerpc-linux-gnu-g++ -mcpu=7450 -std=gnu++20 -c -o /dev/null \
    -Wall -Wextra -Werror -fno-rtti -fno-exceptions -I zyk/libc -I . \
    -idirafter /usr/include/freetype2 -idirafter /usr/include
