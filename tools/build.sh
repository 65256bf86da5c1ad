#!/bin/bash
# Installs what this machine misses and builds: tools/build.sh FOLDER TARGET... [-DOPTION=VALUE...]
# ./run, ./test and .ci/run all build through this script; the package list below is the only one.
set -euo pipefail
cd "$(dirname "$0")/.."

packages=(g++ cmake ninja-build libgtest-dev libbenchmark-dev pciutils fonts-open-sans dosfstools mtools jq srecord)
installed=$(dpkg-query -W -f '${db:Status-Status}\n' "${packages[@]}" 2>/dev/null | grep -cx installed || true)
if [ "$installed" -lt ${#packages[@]} ]; then
    echo "Installing ${packages[*]}"
    as_root=$([ "$(id -u)" = 0 ] || echo sudo)
    $as_root apt-get -qq update
    $as_root env DEBIAN_FRONTEND=noninteractive \
        apt-get -qq install -y --no-install-recommends "${packages[@]}" >/dev/null
fi

folder=build/$1 targets=() options=()
for word in "${@:2}"; do
    case $word in
        -D*) options+=("$word") ;;
        *) targets+=("$word") ;;
    esac
done
if [ ! -e "$folder/build.ninja" ]; then
    echo "Building in $folder for the first time"
    cmake -G Ninja -S . -B "$folder" "${options[@]}" >/dev/null
fi
ninja --quiet -C "$folder" "${targets[@]}" 2>&1 | sed '/^-- /d; /no work to do/d'
