// The system's log. Messages have syslog's priorities, 0 (emergency) to 7 (debug), and bring their own line
// end. The calls return 0, or -2 for a message that was cut to 1023 characters.
#pragma once
#include "lib/util/format.h"

namespace mv {

int mlog_v(const char* tag, u32 priority, const char* f, format_args args);

template <class... A>
int mlog(const char* tag, u32 priority, format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, tag, priority);
}
template <class... A>
int mlog_emerg(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, nullptr, 0);
}
template <class... A>
int mlog_crit(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, nullptr, 2);
}
template <class... A>
int mlog_error(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, nullptr, 3);
}
template <class... A>
int mlog_warning(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, nullptr, 4);
}
template <class... A>
int mlog_notice(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, nullptr, 5);
}
template <class... A>
int mlog_info(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, nullptr, 6);
}
template <class... A>
int mlog_debug(format_text<A...> f, A... a) {
    FORMAT_FORWARD(mlog_v, nullptr, 7);
}

}  // namespace mv
