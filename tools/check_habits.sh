#!/bin/bash
# Fails where firmware does what compiles and passes the tests, until somebody changes it:
#   - a lock given back by hand, which an early return would keep. Its guard stands beside it (lib/util/lock_scope.h)
#   - a record of the settings under an id that fs/settings/nv_ids.h doesn't know, and may give to another
set -euo pipefail
cd "$(dirname "$0")/.."

# Who waits between two locks, gives one back before its memory, or has a single thread.
by_hand='^(libmv/protocols/serial/pipe_uart|net/netproc|net/tcp/socket|mpi/mpi|dualcores/.*)\.cpp$'

git ls-files -co --exclude-standard '*.cpp' '*.h' | grep -Ev '^(board|tools|tests|bench|fs/settings)/' |
    by_hand=$by_hand xargs awk '
function refuse(why) { print FILENAME ":" FNR ": " why; failed = 1 }
FNR == 1 { in_function = "" }
/^[A-Za-z].*\(/ || (/^    [A-Za-z~].*\(.*\{$/ && !/^    (if|for|while|switch|do) /) { in_function = $0 }
/^ .*([Uu]nlock(All|Dump|Display|Object)?|([Ll]ock|[Mm]utex)(\.|->)release)\(.*\);$/ && !/^ *(static|virtual|void|int) / {
    if (in_function !~ /~|[Ll]ock|[Rr]elease|Pause/ && FILENAME !~ ENVIRON["by_hand"])
        refuse("a lock is given back by hand, and not by a guard")
}
/nv(cfg)?_(store|read|recall|recall_size|delete)\(([0-9]|[A-Z][A-Z0-9_]+[,)])/ { refuse("an id of the settings that is not in NV") }
END { exit failed }'
