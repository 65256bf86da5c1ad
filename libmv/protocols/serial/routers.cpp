#include "libmv/protocols/serial/routers.h"

#include <cstring>

#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "libmv/protocols/serial/pipe_uart.h"
#include "libmv/protocols/serial/router_config.h"
#include "libmv/protocols/umd_store.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {

constexpr u32 POLL_MS = 10, LINE_LIMIT_MS = 60'000, REMINDER_MS = 300'000;
constexpr s32 NOTHING = -1;
using Name = char[16];

struct Line {
    char text[32];
    u32 length = 0;

    void append(s32 c) {
        if (length + 1 < sizeof text) text[length++] = char(c);
    }
    const char* take() {
        text[length] = 0;
        length = 0;
        return text;
    }
};

// True at first, and then whenever five minutes have passed since it was.
struct Reminder {
    u64 next = 0;

    bool due() {
        const u64 now = uptime_ms();
        if (now < next) return false;
        next = now + REMINDER_MS;
        return true;
    }
};

s32 next_byte(bool wait = false) {
    u8 c;
    return aux_uart().read(&c, 1, wait) == 1 ? c : NOTHING;
}

// The next byte for a thread that polls. It rests when there is none, and now and then while they keep
// coming.
s32 poll_byte() {
    constexpr u32 MOST_WITHOUT_REST = 128;  // more than the fastest line brings meanwhile
    static u32 taken;
    const s32 c = next_byte();
    taken = c == NOTHING ? 0 : (taken + 1) % MOST_WITHOUT_REST;
    if (!taken) sleep_ms(POLL_MS);
    return c;
}

void send_text(const char* text) { router_send(text, s32(strlen(text))); }
void send_command(const char* text) {
    send_text(text);
    send_text("\r");
}

void show_name(u32 id, const char* name) {
    UmdUpdate update = {};
    umd_update_init(&update);
    update.text_length = strrcpy(update.text, name, sizeof update.text);
    update.line_select[0] = 1;
    update.justification[0] = 1;
    umd_apply_update_one(&update, id);
}

}  // namespace

// ---- The line

void router_send(const void* data, s32 length) { aux_uart().write(data, length, true); }
void router_send_keepalive() { send_command("ZW999"); }

s32 router_wait_cr() {
    for (const u64 limit = uptime_ms() + LINE_LIMIT_MS; uptime_ms() < limit;) {
        if (poll_byte() == '\r') return 0;
    }
    return -1;
}

void router_dump_string(const void* data, s32 length) {
    kprintf("Dumping string of length %d\n", length);
    for (s32 n = 0; n < length; ++n) kprintf("%02x ", static_cast<const u8*>(data)[n]);
    puts("");
}

void echo_test() {
    send_text("ECHO - Init Done\r\n");
    for (;;) {
        if (const s32 c = next_byte(true); c != NOTHING)
            kprintf("c = (0x%x)\n", c);
        else
            sleep_ms(POLL_MS);  // detached
    }
}

// ---- The ASCII protocol

constexpr u32 LAST_INPUT = 4096;
static Name input_names[LAST_INPUT + 1];
static bool acknowledge;

bool router_get_ack() { return acknowledge; }

void router_set_ack(bool on) {
    const u8 stored = acknowledge = on;
    nvcfg_store(NV.router_ack, &stored, 1);
    nvcfg_flush();
}

s32 read_router_file() {
    return config_read_pairs("read_router_file", "cf:router.cfg", [](const char* number, const char* name) {
        const s32 input = strtol(number, nullptr, 10);
        if (u32(input) > LAST_INPUT) {
            kprintf("%s: input_no %d is beyond maximum of %d\n", "read_router_file", input, LAST_INPUT);
            return;
        }
        strrcpy(input_names[input], name, sizeof(Name));
        kprintf("Input %d -> %s\n", input, input_names[input]);
    });
}

static s32 three_digits(const char* command, u32 at) {
    char digits[4] = "";
    if (at < strlen(command)) strrcpy(digits, command + at, sizeof digits);
    return strtol(digits, nullptr, 10);
}

static s32 process_route(const char* command) {
    const s32 output = three_digits(command, 2), input = three_digits(command, 5);
    kprintf("(%s): STATUS recv'd\n", command);
    kprintf("output %d <- input %d\n", output, input);
    if (u32(input) > LAST_INPUT) {
        kprintf("%s: cannot process command %s. input %d is beyond maximum of %d\n", "process_cmd", command,
                input, LAST_INPUT);
        return -1;
    }
    if (output < 0) return -1;
    if (acknowledge) send_text("ZY\r");
    kprintf("Output String %s\n", input_names[input]);
    show_name(u32(output), input_names[input]);
    return 0;
}

s32 process_cmd(const char* command) {
    if (str_starts_with(command, "ZR")) return process_route(command);
    if (!strcmp(command, "ZA")) {
        kprintf("(%s): ACKNOWLEDGE recv'd\n", command);
        send_text("ZA\r");
    } else if (!strcmp(command, "ZZ")) {
        kprintf("(%s): RESET recv'd\n", command);
        send_text("ZX\r");
    } else if (!strcmp(command, "ZY")) {
        kprintf("(%s): ACK recv'd\n", command);
    } else {
        kprintf("Unrecognized cmd %s\n", command);
    }
    return 0;
}

void ascii_router_main() {
    u8 stored = 0;
    if (nvcfg_read(NV.router_ack, &stored, 1) < 1)
        puts("Unable to recall ascii umd protocol properties -- using defaults");
    acknowledge = stored == 1;
    read_router_file();
    router_send_keepalive();
    kprintf("Ready to accept ASCII protocol (ack %s)\n", acknowledge ? "ENABLED" : "DISABLED");
    send_text("KWPT 7170 ASCII Protocol - Init Done\n");

    Line line;
    for (Reminder keep_alive;;) {
        const s32 c = poll_byte();
        if (c == '\r') process_cmd(line.take());
        if (c > ' ' && c <= '~') line.append(c);
        if (keep_alive.due()) router_send_keepalive();
    }
}

// ---- The passthrough protocol

namespace {

// Open addressing, by a number below 0xFFFF. The first entry for a number stays.
template <class Value, u32 SLOTS>
class NumberTable {
  public:
    void clear() {
        for (Slot& slot : _slots) slot.key = FREE;
    }
    Value* add(u16 key) {  // null: it is there already, or the table is full
        Slot* const slot = probe(key);
        if (!slot || slot->key != FREE) return nullptr;
        slot->key = key;
        return &slot->value;
    }
    const Value* find(u32 key) {
        const Slot* const slot = probe(key);
        return slot && slot->key == key ? &slot->value : nullptr;
    }

  private:
    static constexpr u16 FREE = 0xFFFF;
    struct Slot {
        u16 key;
        Value value;
    } _slots[SLOTS];

    Slot* probe(u32 key) {
        for (u32 n = 0; key < FREE && n < SLOTS; ++n)
            if (Slot& slot = _slots[(key + n) % SLOTS]; slot.key == key || slot.key == FREE) return &slot;
        return nullptr;
    }
};

NumberTable<u16, 4096> destinations;  // to the ids of their displays
NumberTable<Name, 1024> sources;

u32 decimal(const char* text) { return u32(strtol(text, nullptr, 10)); }

void read_dst_file() {
    config_read_pairs("read_dst_file", "cf:router_dst.cfg", [](const char* display, const char* destination) {
        if (decimal(display) >= UMD_IDS) return;
        if (u16* const id = destinations.add(u16(decimal(destination)))) *id = u16(decimal(display));
    });
}

void read_src_file() {
    config_read_pairs("read_src_file", "cf:router_src.cfg", [](const char* source, const char* text) {
        if (Name* const name = sources.add(u16(decimal(source)))) strrcpy(*name, text, sizeof(Name));
    });
}

// "S:", a level, the destination, a comma and the source or "X"; the numbers are hexadecimal.
void process_status(const char* line) {
    constexpr u32 LONGEST_FIELD = 4;
    if (!str_starts_with(line, "S:") || !line[2]) return;
    const char *const destination = line + 3, *const comma = strchr(destination, ',');
    if (!comma || u32(comma - destination) > LONGEST_FIELD || strlen(comma + 1) > LONGEST_FIELD) return;
    const u16* const id = destinations.find(strtoul(destination, nullptr, 16));
    if (!id) return;
    if (comma[1] == 'X') return show_name(*id, "");
    if (const Name* const name = sources.find(strtoul(comma + 1, nullptr, 16))) show_name(*id, *name);
}

}  // namespace

void passthrough_main() {
    constexpr const char* QUERY = "@ ?";
    puts("Initializing tables");
    destinations.clear();
    sources.clear();
    read_dst_file();
    read_src_file();
    send_command(QUERY);
    puts("Ready to accept Passthrough protocol");
    send_text("Passthrough Protocol - Init Done\n");

    Line line;
    u64 line_limit = 0;
    bool may_ask = false;
    for (Reminder query;;) {
        const s32 c = poll_byte();
        if (c == '\r') {
            process_status(line.take());
        } else if (c == '>') {  // the router's prompt
            may_ask = true;
        } else if (c == '@') {  // the echo of a command
            if (!line.length) router_wait_cr();
            line.length = 0;
        } else if (c != NOTHING && c != '\n') {
            if (!line.length) line_limit = uptime_ms() + LINE_LIMIT_MS;
            line.append(c);
        }
        if (uptime_ms() >= line_limit) line.length = 0;
        may_ask |= !line.length;
        if (may_ask && query.due()) {
            send_command(QUERY);
            may_ask = false;
        }
    }
}

}  // namespace mv
