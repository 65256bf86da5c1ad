// The system's log: the console, and a syslog server once one is opened. Messages have syslog's priorities,
// 0 (emergency) to 7 (debug), and bring their own line end. The calls return 0, or -2 for a message that was
// cut to 1023 characters.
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
int mlog_perror(const char* prefix);  // the text of errno; the prefix may be null

// ---- Thresholds: messages up to this priority go out. At start that is all.
void mlog_set_level(u32 level);  // all three
void mlog_set_stderr_level(u32 level);
void mlog_set_file_level(u32 level);
void mlog_set_syslog_level(u32 level);

// ---- The console
void mlog_stderr_on();
void mlog_stderr_off();
int mlog_stderr_is_on();
void mlog_threadstamp_on();  // lines begin with the thread's name
void mlog_threadstamp_off();
int mlog_threadstamp_is_on();
void mlog_timestamp_on();  // kept, without an effect
void mlog_timestamp_off();
int mlog_timestamp_is_on();

// ---- The syslog server. An address text that is none leaves no server, and then opening fails.
u32 mlog_set_syslog_server(const char* dotted, u16 port);  // port 0: as before; returns the address or 0
int mlog_open_syslog(const char* ident);                   // null: "dravon"
void mlog_close_syslog();
int mlog_syslog_is_open();
const char* mlog_get_ident();
void mlog_set_hostname(const char* name);

// ---- A log file is not kept.
inline int mlog_open_file(const char*) { return -1; }
inline void mlog_close_file() {}
inline void mlog_flush() {}

int mlog_is_active();
void mlog_close_all();
void mlog_init_from_env();  // the keys MLOG_...

}  // namespace mv
