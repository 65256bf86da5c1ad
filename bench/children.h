// The processor time of the programs that a benchmark has started and that have ended.
#pragma once
#include <sys/resource.h>

namespace mv {

inline double children_seconds() {
    rusage used;
    getrusage(RUSAGE_CHILDREN, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) +
           double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

}  // namespace mv
