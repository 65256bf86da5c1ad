// Which media there are: the slots, and the thread "iomedia" that mounts what is in them.
#include <cstring>

#include "bsp/time/ts_printf.h"
#include "fs/media/file_sys_handler.h"
#include "fs/media/ioxpt.h"
#include "fs/media/media.h"
#include "lib/util/bytes.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/kthread.h"

namespace mv {

static media table[2];
static u32 media_count;
static kmutex_t media_lock;  // of both
static procure_object media_wake, media_inserted, media_mounted;

// Who waits for the first scan: their number, or -1 once it is over.
static s32 first_scan_waiters;
static procure_object first_scan_over;

static void set_medium(media* m, const media& medium) {
    critical_section guard;  // transfers of other threads see the old medium or the new one
    m->sec_size = medium.sec_size;
    m->num_sec = medium.num_sec;
    m->cylinders = medium.cylinders;
    m->heads = medium.heads;
    m->sectors = medium.sectors;
}

static bool ask_capacity(media* m) {
    alignas(32) u8 answer[IO_CAPACITY_BYTES];
    const io_result result = ioxpt_execute(u32(m->bus), IO_READ_CAPACITY, 0, 0, answer, sizeof answer);
    if (result.request || result.command) return false;
    media medium{};
    medium.num_sec = load_be32(answer) + 1;
    medium.sec_size = load_be32(answer + 4);
    medium.cylinders = u16(load_be32(answer + 8));
    medium.heads = u8(load_be32(answer + 12));
    medium.sectors = u8(load_be32(answer + 16));
    set_medium(m, medium);
    return true;
}

static void set_unreadable(media* m, bool unreadable) {
    m->unreadable = unreadable;
    ioxpt_set_known_bad(u32(m->bus), unreadable);
}

static void print_insertion(const media* m) {
    ts_printf("insert media %d: %d,%d,%d\n", int(m - table), m->bus, m->unit, m->lun);
}

static void insert(media* m) {
    if (!m->unreadable) print_insertion(m);
    if (!ask_capacity(m)) return;
    media_signal_inserted();
    m->mounted = FileSysHandler::mount(m->slot, m->mount_name, m, FS_FAT);
    if (m->mounted) media_signal_mounted();
    if (m->mounted && m->unreadable) print_insertion(m);
    set_unreadable(m, !m->mounted);
}

static void remove(media* m) {
    FileSysHandler::media_removed(m->slot);
    m->mounted = 0;
    set_unreadable(m, false);
    set_medium(m, {});
}

// False: it has a card that can't be read yet. One that is pushed in may lose contact for a moment.
static bool scan(media* m) {
    ioxpt_status status;
    const bool found = ioxpt_unit_status(u32(m->bus), u32(m->unit), u32(m->lun), &status) == 0;
    const bool present = found && status.present && status.ready;
    if (present && (!m->mounted || m->unreadable)) insert(m);
    if (present || !m->num_sec) return present == bool(m->mounted);
    if (found)
        ts_printf("remove media %d,%d,%d\n", m->bus, m->unit, m->lun);
    else
        ts_printf("detect media %d,%d,%d, query failed\n", m->bus, m->unit, m->lun);
    remove(m);
    return true;
}

static void wait_for_change(u32 limit_s) {
    timeout_t limit;
    timeout_in_s(&limit, limit_s);
    procure_until(&media_wake, &limit, "procure");
}

static u32 iomedia_main(void*) {
    constexpr u32 RETRY_S = 10;
    static ioxpt_notify listener{nullptr, &media_wake};
    ioxpt_notify_register(&listener);
    for (;;) {
        bool settled = true;
        for (u32 i = 0; i < media_count; ++i) {
            mutex_guard guard(&media_lock);
            settled &= scan(&table[i]);
        }
        media_release_first_scan();
        settled ? procure_one(&media_wake, "procure") : wait_for_change(RETRY_S);
    }
}

void iomedia_start() {
    first_scan_waiters = 0;
    for (procure_object* o : {&media_wake, &media_inserted, &media_mounted, &first_scan_over})
        procure_object_init(o, 0);
    mutex_init(&media_lock);
    static kthread_t thread;
    kthread_create_stack(&thread, "iomedia", 31, iomedia_main, nullptr, 0x80000);
}

void media_register(int bus, int unit, int lun, const char* slot_name, const char* mount_name) {
    mutex_guard guard(&media_lock);
    if (media_count == sizeof table / sizeof *table) return;
    media* const m = &table[media_count];
    *m = {};
    m->bus = bus;
    m->unit = unit;
    m->lun = lun;
    m->slot_name = slot_name;
    m->mount_name = mount_name;
    m->slot = FileSysHandler::attach_media(slot_name);
    m->sec_size = 512;
    ++media_count;
    procure_signal_one(&media_wake);
}

void media_mount_again(int slot) {
    for (u32 i = 0; i < media_count; ++i) {
        media& m = table[i];
        if (m.slot != slot) continue;
        mutex_guard guard(&media_lock);
        if (m.num_sec) set_unreadable(&m, true);
        procure_signal_one(&media_wake);
    }
}

media* media_find(const char* name) {
    for (const char* media::*kind : {&media::mount_name, &media::slot_name})
        for (u32 i = 0; i < media_count; ++i)
            if (strcmp(table[i].*kind, name) == 0) return &table[i];
    return nullptr;
}

media* media_first_mounted() {
    for (media& m : table)
        if (m.mounted) return &m;
    return nullptr;
}

// ---- Events

void media_signal_inserted() { procure_signal_one(&media_inserted); }
void media_signal_mounted() { procure_signal_one(&media_mounted); }
void media_wait_mounted() { procure_one(&media_mounted, "procure"); }
int media_wait_inserted() {
    procure_one(&media_inserted, "procure");
    return 1;
}

void media_wait_first_scan() {
    {
        critical_section guard;
        if (first_scan_waiters < 0) return;
        ++first_scan_waiters;
    }
    procure_one(&first_scan_over, "procure");
}

void media_release_first_scan() {
    for (s32 n = __atomic_exchange_n(&first_scan_waiters, -1, __ATOMIC_ACQ_REL); n > 0; --n)
        procure_signal_one(&first_scan_over);
}

}  // namespace mv
