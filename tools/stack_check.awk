# Holds each thread's deepest chain of calls against its stack: awk -f tools/stack_check.awk THREADS CALLS
# THREADS has a line "NAME ENTRY BYTES" for each thread, CALLS the call graphs of g++ -fcallgraph-info=su. A chain ends
# at a call through a pointer, and a recursion counts once. What is only called through pointers may run on any thread:
# it has three quarters of a usual stack.
BEGIN { usual = 128 * 1024 }
FNR == NR {
    if ($2 in stack && stack[$2] < $3) next
    thread[$2] = $1
    stack[$2] = $3
    next
}
/^node:/ {
    split($0, quoted, "\"")
    title = quoted[2]
    if (!match($0, /[0-9]+ bytes/)) next
    bytes = substr($0, RSTART, RLENGTH) + 0
    if (!(title in frame) || bytes > frame[title]) frame[title] = bytes
    name[title] = quoted[4]
    sub(/\\n.*/, "", name[title])
}
/^edge:/ {
    split($0, quoted, "\"")
    is_called[quoted[4]]
    if ((quoted[2], quoted[4]) in seen) next
    seen[quoted[2], quoted[4]]
    calls[quoted[2]] = calls[quoted[2]] quoted[4] "\n"
}
function depth(f,    callees, count, i, below, most) {
    if (f in deepest) return deepest[f]
    deepest[f] = 0
    count = split(calls[f], callees, "\n")
    for (i = 1; i < count; ++i) {
        below = depth(callees[i])
        if (below <= most) continue
        most = below
        next_call[f] = callees[i]
    }
    return deepest[f] = frame[f] + most
}
function entry_of(f,    plain) {
    plain = name[f]
    sub(/\(void\*\).*/, "", plain)
    sub(/.*[ :]/, "", plain)
    return plain
}
END {
    for (f in frame) {
        if (f in is_called) continue
        entry = entry_of(f)
        room = entry in stack ? stack[entry] : usual * 3 / 4
        if (depth(f) > room) {
            failed = 1
            printf "%s needs %d bytes of stack, and has %d:\n", entry in thread ? "\"" thread[entry] "\"" : name[f], depth(f), room
            for (; f; f = next_call[f]) printf "%8d %s\n", frame[f], name[f]
        } else if (entry in thread && depth(f) / room > fullest) {
            fullest = depth(f) / room
            report = sprintf("The fullest stack is that of \"%s\", with %d of %d bytes.", thread[entry], depth(f), room)
        }
    }
    print report
    exit failed
}
