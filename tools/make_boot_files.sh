#!/bin/bash
# Makes what the loader reads from a new card's flash: tools/make_boot_files.sh FOLDER
# PowerPC code can't run on the virtual card, so the kernel and the runtime only have the right form.
set -euo pipefail
trees=$(cd "$(dirname "$0")" && pwd)/new-card/boot
mkdir -p "$1" && cd "$1"

dtc -q -o system.conf "$trees/system.dts"
dtc -q -p 2048 -o linux.dtb "$trees/linux.dts"
dtc -q -p 2048 -o zyk.dtb "$trees/zyk.dts"

image() { SOURCE_DATE_EPOCH=0 mkimage -A ppc -O linux "$@" >/dev/null; }
seq -f 'kernel line %g' 5000 >kernel && bzip2 -1kf kernel
image -T kernel -C bzip2 -a 0 -e 0 -n kernel -d kernel.bz2 uImage
seq -f 'root file system line %g' 1000 >rootfs
image -T ramdisk -C none -n rootfs -d rootfs rootfs_image

# The card knows the runtime by this text at its entry point.
printf '.globl _start\n_start: .asciz "multiviewer runtime"\n.lcomm zeros, 4096\n' | powerpc-linux-gnu-as -o runtime.o
powerpc-linux-gnu-ld -s -N --no-warn-rwx-segments -Ttext=0x100000 -o runtime runtime.o
