#!/bin/bash
# Installs what this machine misses and builds: tools/build.sh FOLDER TARGET...
#     run     the optimised programs
#     test    programs and tests with the sanitizers
#     soak    the optimised programs, whose threads can lose the processor anywhere
#     bench   programs, tests and bench/, optimised
# ./run, ./test and .ci/run all build through this script; the package lists below are the only ones.
set -euo pipefail
cd "$(dirname "$0")/.."

for_running=(
    g++ cmake ninja-build
    libfreetype-dev libicu-dev libpng-dev libbz2-dev libfdt-dev
    fonts-open-sans fonts-dejavu-core
    dosfstools mtools srecord
    device-tree-compiler u-boot-tools bzip2 binutils-powerpc-linux-gnu
    jq  # shows people where their layout is no JSON
)
for_testing=(
    libgtest-dev
    pciutils netpbm tshark tzdata
    libcairo2-dev libzvbi-dev libslirp-dev
    iproute2 iputils-ping iputils-arping
    libdbus-1-3 libhogweed6 libnetfilter-conntrack3 libnftables1  # for dnsmasq
    libnfs-utils fakeroot libtirpc3 libwrap0 libnfsidmap1 libntirpc4.3 liburcu8 libwbclient0  # for NFS
)
# Only unpacked, below the build folder: installed, they might be started.
servers_for_testing=(dnsmasq-base rpcbind nfs-ganesha nfs-ganesha-mem)
for_measuring_and_ci=(
    libbenchmark-dev libpixman-1-dev
    g++-powerpc-linux-gnu
)

if [ "$(uname -m)" != x86_64 ]; then
    echo "The virtual card needs an x86-64 host, and this one is $(uname -m)." >&2
    exit 1
fi

folder=build/$1 options=() packages=("${for_running[@]}")
case $1 in
    test) packages+=("${for_testing[@]}") options+=(-DSANITIZE=ON -DTESTS=ON) ;;
    soak) options+=(-DPREEMPTIBLE=ON) ;;
    bench) packages+=("${for_testing[@]}" "${for_measuring_and_ci[@]}") options+=(-DTESTS=ON -DBENCH=ON) ;;
esac

# People look at a card while it is still being built: the second build of a folder waits for the first.
mkdir -p "$folder"
exec {first}<"$folder"
if ! flock -w 3 "$first"; then
    echo "Waiting for another build in $folder" >&2
    flock "$first"
fi

unpack() (  # the package lies above "new" once all its files do
    mkdir -p "$folder/servers/new" && cd "$folder/servers/new"
    compgen -G "../$1_*.deb" >/dev/null && return
    rm -f "$1"_*.deb
    apt-get -qq -o APT::Sandbox::User="$(id -un)" download "$1" && dpkg -x "$1"_*.deb .. && mv "$1"_*.deb .. ||
        echo "$1 could not be fetched (try apt-get update): the tests that need it will fail." >&2
)

missing=()
installed=$(dpkg-query -W -f '${db:Status-Status} ${Package}\n' "${packages[@]}" 2>/dev/null || true)
for package in "${packages[@]}"; do
    grep -qxF "installed $package" <<<"$installed" || missing+=("$package")
done
if [ ${#missing[@]} -gt 0 ]; then
    echo "Installing ${missing[*]}"
    as_root=$([ "$(id -u)" = 0 ] || echo sudo)
    $as_root apt-get -qq update
    $as_root env DEBIAN_FRONTEND=noninteractive \
        apt-get -qq -o DPkg::Lock::Timeout=600 install -y --no-install-recommends "${missing[@]}" >/dev/null
fi

if [ ! -e "$folder/build.ninja" ]; then
    echo "Building in $folder for the first time"
    cmake -G Ninja -S . -B "$folder" "${options[@]}" >/dev/null
fi
if [ "$1" = test ] || [ "$1" = bench ]; then
    for package in "${servers_for_testing[@]}"; do unpack "$package"; done
fi

# What ninja says; on a terminal, how far it is too, always in the same line.
show() {
    local line over=
    [ ! -t 1 ] || over=$'\r\e[K'
    while IFS= read -r line; do
        case $line in
            "["[0-9]*/[0-9]*"] "*) [ -z "$over" ] || printf '%s%.70s' "$over" "$line" ;;
            "-- "* | "ninja: Entering directory "* | "ninja: no work to do.") ;;
            *) printf '%s%s\n' "$over" "$line" ;;
        esac
    done
    printf '%s' "$over"
}
ninja -C "$folder" "${@:2}" 2>&1 | show
