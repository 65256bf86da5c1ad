#!/bin/bash
# Compiles firmware sources for the card's processor, warnings as errors: tools/cross_check.sh [SOURCE...]
# Without arguments all of them, and then no thread may need more stack than it has. Nothing is linked or run; the
# libraries' headers are the host's.
set -euo pipefail
cd "$(dirname "$0")/.."
firmware=$(git ls-files '*.cpp' | grep -Ev '^(board|tools|tests|bench)/')
folder=$(mktemp -d)
trap 'rm -r "$folder"' EXIT

compile() {
    mkdir -p "$1/${2%/*}"
    powerpc-linux-gnu-g++ -mcpu=7450 -std=gnu++20 -c -o "$1/${2%.cpp}.o" \
        -fcallgraph-info=su -fno-pie -ffunction-sections -fdata-sections \
        -Wall -Wextra -Werror -fno-rtti -fno-exceptions -I zyk/libc -I . \
        -idirafter /usr/include/freetype2 -idirafter /usr/include "$2"
}
export -f compile
printf '%s\n' "${@:-$firmware}" | xargs -P "$(nproc)" -I '{}' bash -c 'compile "$@"' bash "$folder" '{}'
[ $# -eq 0 ] || exit 0

# kthread_create(&thread, "name", priority, entry, argument[, stack]);
threads() {
    local form='\([^,]*, "([^"]*)", [^,]*, ([A-Za-z_]*::)?([A-Za-z_]*), [^,)]*(, ([0-9A-Fa-fx'\''* ]*))?\);'
    cat $firmware | tr -s '\n ' '  ' | grep -oE 'kthread_create[a-z_]*\( ?&[^;]*;' | while read -r call; do
        if [[ $call =~ $form ]]; then
            size=${BASH_REMATCH[5]//\'/}
            echo "${BASH_REMATCH[1]// /_} ${BASH_REMATCH[3]} $((${size:-0x20000}))"
        elif [[ $call =~ ^kthread_create_(stack|init) ]]; then
            echo "The stack can't be checked unless name, entry and size stand in the call: $call" >&2
            return 1
        fi
    done
}
threads >"$folder/threads"
(
    cd "$folder"
    find . -name '*.ci' -exec cat {} + >calls
    find -- * -name '*.o' -exec powerpc-linux-gnu-objdump -r {} + >references
)
awk -f tools/stack_check.awk "$folder"/{threads,calls,references}
