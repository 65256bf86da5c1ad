#include "lib/util/log/mlog.h"

#include <cstring>

#include "bsp/boot_env.h"
#include "lib/util/log/syslog.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/libc/libc_glue.h"

namespace mv {

enum : u32 { ERROR = 3, LOWEST = 7 };

static int stderrEnabled = 1, syslogOpen, threadStamp, timeStamp;
static u32 stderrLevel = LOWEST, fileLevel = LOWEST, syslogLevel = LOWEST;
static bool atLineStart = true;
constexpr int fileLogEnabled = 0;  // a log file is not kept

// ---- Messages

static void put(const char* tag, u32 priority, const char* text) {
    const u32 p = priority & LOWEST;
    if (syslogOpen && p <= syslogLevel) syslog(tag, priority, "%s", text);
    if (!stderrEnabled) return;
    char stamp[20] = "";
    if (threadStamp && atLineStart) ksnprintf(stamp, sizeof stamp, "<%.16s> ", kthread_name(kthread_self()));
    const size_t length = strlen(text);
    atLineStart = length && text[length - 1] == '\n';
    if (p <= stderrLevel) kprintf("%s%s", stamp, text);
}

int mlog_v(const char* tag, u32 priority, const char* f, format_args args) {
    char text[1024];
    const int length = kvsnprintf(text, sizeof text, f, args);
    if (length == 0) return 0;
    const bool cut = length >= int(sizeof text);
    if (cut) put(tag, ERROR, "Could not allocate memory for log-message\n");
    put(tag, priority, text);
    return cut ? -2 : 0;
}

int mlog_perror(const char* prefix) {
    const char* error = strerror(*__errno());
    return prefix ? mlog_error("%s: %s\n", prefix, error) : mlog_error("%s\n", error);
}

// ---- Settings

void mlog_set_stderr_level(u32 level) { stderrLevel = level & LOWEST; }
void mlog_set_file_level(u32 level) { fileLevel = level & LOWEST; }
void mlog_set_syslog_level(u32 level) { syslogLevel = level & LOWEST; }
void mlog_set_level(u32 level) {
    mlog_set_stderr_level(level);
    mlog_set_file_level(level);
    mlog_set_syslog_level(level);
}

void mlog_stderr_on() { stderrEnabled = 1; }
void mlog_stderr_off() { stderrEnabled = 0; }
int mlog_stderr_is_on() { return stderrEnabled; }
void mlog_threadstamp_on() { threadStamp = 1; }
void mlog_threadstamp_off() { threadStamp = 0; }
int mlog_threadstamp_is_on() { return threadStamp; }
void mlog_timestamp_on() { timeStamp = 1; }
void mlog_timestamp_off() { timeStamp = 0; }
int mlog_timestamp_is_on() { return timeStamp; }

u32 mlog_set_syslog_server(const char* dotted, u16 port) {
    syslog_set_port(port);
    return syslog_set_server_text(dotted);
}

int mlog_open_syslog(const char* ident) {
    mlog_close_syslog();
    const int result = syslog_open(ident ? ident : "dravon", SYSLOG_THREAD_NAME | SYSLOG_ATTACH, 0);
    syslogOpen = result == 0;
    return result;
}

void mlog_close_syslog() {
    if (syslogOpen) syslog_close();
    syslogOpen = 0;
}

int mlog_syslog_is_open() { return syslogOpen; }
const char* mlog_get_ident() { return syslog_ident(); }
void mlog_set_hostname(const char* name) { syslog_set_hostname(name); }

int mlog_is_active() { return syslogOpen || fileLogEnabled || stderrEnabled; }
void mlog_close_all() {
    mlog_close_syslog();
    mlog_stderr_off();
}

static void switch_from_env(const char* name, int* flag) {
    const char* value = boot_getenv(name);
    if (!value) return;
    if (!strcasecmp(value, "on")) *flag = 1;
    if (!strcasecmp(value, "off")) *flag = 0;
}

void mlog_init_from_env() {
    switch_from_env("MLOG_STDERR", &stderrEnabled);
    switch_from_env("MLOG_TIMESTAMP", &timeStamp);
    switch_from_env("MLOG_THREADSTAMP", &threadStamp);
    if (const char* server = boot_getenv("MLOG_SYSLOGIP")) mlog_set_syslog_server(server, 514);
}

}  // namespace mv
