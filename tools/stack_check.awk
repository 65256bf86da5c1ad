# Holds each thread's deepest chain of calls against its stack: awk -f tools/stack_check.awk THREADS CALLS REFERENCES
# THREADS has a line "NAME ENTRY BYTES" for each thread, CALLS the call graphs of g++ -fcallgraph-info=su, REFERENCES what
# objdump -r prints of the objects, in which each function and table has a section of its own. A virtual call may reach
# every function of that name, and who refers to a function, or to a table with it, may call it. A recursion counts once.
# What is called through pointers alone may be on any thread, unseen: without such calls of its own, it has three
# quarters of a usual stack.
BEGIN { usual = 128 * 1024 }
FNR == NR {
    if ($2 in stack && stack[$2] < $3) next
    thread[$2] = $1
    stack[$2] = $3
    next
}
function may_call(from, to) {
    if ((from, to) in seen) return
    seen[from, to]
    possible[from] = possible[from] to "\n"
}

/^node:/ {
    split($0, quoted, "\"")
    title = quoted[2]
    if (!match($0, /[0-9]+ bytes/)) next
    bytes = substr($0, RSTART, RLENGTH) + 0
    if (!(title in frame) || bytes > frame[title]) frame[title] = bytes
    if (title in name) next
    method = name[title] = quoted[4]
    sub(/\\n.*/, "", name[title])
    sub(/\(.*/, "", method)
    sub(/.*::/, "", method)
    if (quoted[4] ~ /^virtual/) virtuals[method] = virtuals[method] title "\n"
}
/^edge:/ {
    split($0, quoted, "\"")
    if (quoted[4] == "__indirect_call") {
        places[quoted[2]] = places[quoted[2]] quoted[6] "\n"
    } else {
        is_called[quoted[4]]
        if ((quoted[2], quoted[4]) in seen) next
        seen[quoted[2], quoted[4]]
        calls[quoted[2]] = calls[quoted[2]] quoted[4] "\n"
    }
}

# A local symbol goes by its file's name too, as in the call graphs.
function node_of(symbol) { return symbol in frame ? symbol : file ":" symbol }
/file format/ {
    file = $1
    sub(/\.o:$/, ".cpp", file)
}
/^RELOCATION RECORDS/ {
    owner = ""
    if (!match($4, /\._Z.*]/) || $4 ~ /_ZTV/) next
    symbol = substr($4, RSTART + 1, RLENGTH - 2)
    owner = node_of(symbol)
    if (owner != symbol) may_call(symbol, owner)
}
owner && $2 ~ /^R_PPC_ADDR/ && $3 ~ /_Z/ && $3 !~ /_ZTV/ {
    sub(/[-+]0x.*/, "", $3)
    target = $3
    if (sub(/^\..*\._Z/, "_Z", target)) target = node_of(target)
    if (!(target in name && entry_of(target) in stack)) may_call(owner, target)
}

# What stands before the parenthesis at FILE:LINE:COLUMN.
function called_at(place,    at, n, text) {
    split(place, at, ":")
    if (!((at[1], 1) in source))
        while ((getline text <at[1]) > 0) source[at[1], ++n] = text
    text = substr(source[at[1], at[2]], 1, at[3] - 1)
    return match(text, /[A-Za-z_0-9]+$/) ? substr(text, RSTART) : ""
}
function add_virtual_calls(f,    where, count, i, targets, j) {
    count = split(places[f], where, "\n")
    for (i = 1; i < count; ++i)
        for (j = split(virtuals[called_at(where[i])], targets, "\n") - 1; j > 0; --j) may_call(f, targets[j])
}
function depth(f,    callees, count, i, below, most) {
    if (f in deepest) return deepest[f]
    deepest[f] = 0
    if (f ~ /vpanic|__assert_func/) return 0  # nobody goes on after it
    count = split(calls[f] (on_threads ? possible[f] : ""), callees, "\n")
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
function check(f, room, who) {
    if (depth(f) <= room) return
    failed = 1
    printf "%s needs %d bytes of stack, and has %d:\n", who, depth(f), room
    for (; f; f = next_call[f]) printf "%8d %s\n", frame[f], f in name ? name[f] : f
}
END {
    for (f in name)
        if (!(f in is_called) && !(entry_of(f) in stack)) check(f, usual * 3 / 4, name[f])
    on_threads = 1
    split("", deepest)
    split("", next_call)
    for (f in places) add_virtual_calls(f)
    for (f in name) {
        entry = entry_of(f)
        if (!(entry in stack)) continue
        check(f, stack[entry], "\"" thread[entry] "\"")
        if (depth(f) / stack[entry] <= fullest) continue
        fullest = depth(f) / stack[entry]
        report = sprintf("The fullest stack is that of \"%s\", with %d of %d bytes.", thread[entry], depth(f), stack[entry])
    }
    print report
    exit failed
}
