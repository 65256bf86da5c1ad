#!/bin/bash
# Fails where a library of the firmware refers to a heap, since the card has none: tools/check_heap.sh LIBRARY
# The linker would not tell: it may take the functions of std::string from the virtual card, which has a heap.
heap='malloc|calloc|realloc|reallocarray|free|aligned_alloc|posix_memalign|strn?dup|v?asprintf|operator new[^\t]*'
uses=$(nm -ACul "$1" 2>/dev/null | sed -En "s/^[^:]*:(.*)\.o: +U ($heap)(\t(build\/\w*\/)?(.*))?$/    \1: \2, at \5/p")
[ -z "$uses" ] && exit
echo "The card has no heap, but its firmware wants one (a std::string, std::vector or std::function does, too):" >&2
echo "$uses" >&2
exit 1
