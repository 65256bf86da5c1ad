// The set commands of the menu channel: most run an engineers' page and reply with what it has printed.
#include <algorithm>
#include <cstring>
#include <iterator>

#include "bsp/board_support.h"
#include "bsp/serial/console.h"
#include "bsp/spartan.h"
#include "layout/layout_mgr.h"
#include "lib/util/number.h"
#include "libmv/protocols/time/sntp_time.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/links/retimers.h"
#include "sw/menus/engineering/pages.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/menus/remote/menu_request.h"
#include "sw/sources/source_manager.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

// A request that is being served. Its arguments count from 0.
struct Call {
    menu_shm_request_state* state;
    const MenuRequest& request;

    u32 operator[](u32 n) const { return request.word(MenuRequest::ARGUMENTS + 4 * n); }
    void reply(u32 length) const { menu_reply_result(state, request, length); }
};

void reply_captured(Call c) {
    const u32 length = u32(strnlen(console_capture, MenuRequest::REPLY_BYTES - MenuRequest::ARGUMENTS));
    std::memcpy(c.request.result(), console_capture, length);
    c.reply(length);
}

// ---- Registers

constexpr u32 ALL_REGISTERS = ~0u, SPARTAN_STRIDE = 8;

bool is_writable(Call c) {
    return c[0] == SPARTAN_DEVICE ? c[2] < SPARTAN_WORDS / SPARTAN_STRIDE : fpga_has({c[0], c[2]});
}
void write_register(Call c) {
    const u32 device = c[0], reg = c[2];
    const u64 value = u64(c[4]) << 32 | c[5];
    kprintf("Processing set command!\nhw_num = %u\n", device);
    hardware_register_write(device, device == SPARTAN_DEVICE ? reg * SPARTAN_STRIDE : reg, value);
    kprintf("debug SET_HW_REG: %u, %u, %llu\n", device, reg, value);
}

bool is_bank(Call c) { return fpga_has({c[0], 0}); }
bool is_readable(Call c) { return fpga_has({c[0], c[1]}); }
void read_register(Call c) {
    store_be64(c.request.result(), fpga_read({c[0], c[1]}));
    c.reply(sizeof(u64));
}

template <bool numbered>
void fill_input_table(Call) {
    constexpr u32 HALF = 16, FIRST_HALF = 13, SECOND_HALF = 32;
    for (u32 i = 0; i < min(cardinfo_num_video_inputs(), 2 * HALF); ++i)
        fpga_write({0, (i < HALF ? FIRST_HALF : SECOND_HALF) + i % HALF}, numbered ? i : 0);
}

// ---- Data ports

template <bool with_port>
void subscribe(Call c) {
    const char* const address = reinterpret_cast<char*>(c.request.result());  // in the first four arguments
    ip_command_write(with_port, menu_ip_command_word(with_port, address, c[4], c[5], c[6]));
}

bool is_retimer_channel(Call c) { return c[0] < DS100DF410Dev::RETIMERS && c[1] < DS100DF410Dev::CHANNELS; }
bool is_retimer_register(Call c) { return c[0] < DS100DF410Dev::RETIMERS && c[1] <= 0xFF; }

void show_eye(Call c) {
    const PollingPause pause;
    retimer_table().eomEyeMap(c[0], c[1]);
}
void write_retimer(Call c) {
    const PollingPause pause;
    if (retimer_table().write(c[0], c[1], c[2]) == 0) puts("Done");
}
void read_retimer(Call c) {
    const PollingPause pause;
    if (retimer_register_show(c[0], c[1]) == 0) puts("Finished reading!");
}

// ---- The others

void nothing(Call) {}
template <auto page>
void show(Call) {
    page();
}

void show_fps(Call c) {
    if (c[1]) LayoutMgr::setShowFps(true);
}
void show_theme(Call c) {
    const bool has_type = c[0] == THEME_TEXT;
    theme_dump(c[0], c[1], has_type ? c[2] : 0, has_type ? c[3] : c[2], FOR_REMOTE);
}

void send_sources(Call c) {
    srcmgr_dump_text(console_capture, sizeof console_capture);
    kprintf("RemoteMenu_buf:\n%s\n", console_capture);
    reply_captured(c);
}

void start_led_test(Call) {
    constexpr int PRIORITY = 22;
    static kthread_t thread;
    puts("Running LED Hardware Test...");
    if (!thread.stack)
        kthread_create(&thread, "led_test", PRIORITY, led_walk_test, nullptr);
    else if (thread.state == KTHREAD_EXITED)
        kthread_restart(&thread, PRIORITY, led_walk_test, nullptr);
    puts("DONE");
}

void toggle_time_debug(Call c) {
    sntp_time_debug = !sntp_time_debug;
    store_be32(c.request.result(), sntp_time_debug);
    puts("Changing time debug");
    c.reply(sizeof(u32));
    puts(sntp_time_debug ? "YES" : "NO");
}

// ---- The table

enum Reply {
    CAPTURED,
    CAPTURED_LATE,  // with what the renderer prints meanwhile
    OWN,            // or none
};
constexpr u32 RENDERER_MS = 200;

struct SubCode {  // an argument with this value; none: any request of the code
    s32 argument = -1;
    u32 value = 0;
};
constexpr SubCode ANY;
constexpr SubCode sub(u32 value) { return {0, value}; }

struct SetCommand {
    u32 code;
    SubCode when;
    u32 arguments;  // that the request must have
    Reply reply;
    void (*run)(Call);
    bool (*is_on_card)(Call) = nullptr;  // what its arguments name
};

// The first row that fits counts.
// clang-format off
constexpr SetCommand commands[] = {
    { 1, ANY,                6, CAPTURED,      write_register, is_writable},
    { 2, {1, ALL_REGISTERS}, 2, CAPTURED,      [](Call c) { project_registers_dump(c[0]); }, is_bank},
    { 2, ANY,                2, OWN,           read_register, is_readable},
    { 3, ANY,                0, CAPTURED,      show<video_config_dump>},
    { 4, ANY,                0, CAPTURED,      show<ip_config_dump>},
    { 5, ANY,                0, CAPTURED,      show<video_crc_show>},
    { 6, ANY,                0, CAPTURED,      nothing},
    { 7, ANY,                0, CAPTURED,      nothing},
    { 8, ANY,                0, CAPTURED_LATE, nothing},
    { 9, ANY,                0, CAPTURED,      show<sdram_performance_show>},
    {10, ANY,                0, CAPTURED,      show<xge_performance_show>},
    {11, ANY,                0, CAPTURED,      nothing},
    {12, ANY,                0, CAPTURED,      nothing},
    {13, sub(1),             1, CAPTURED,      show<asid_state_dump>},
    {13, ANY,                1, CAPTURED,      nothing},
    {14, sub(1),             1, CAPTURED,      show<window_properties_dump>},
    {14, ANY,                1, CAPTURED,      nothing},
    {15, sub(1),             2, CAPTURED_LATE, show_fps},
    {15, sub(2),             4, CAPTURED_LATE, [](Call c) { pixel_print(c[1], s32(c[2]), s32(c[3])); }},
    {15, ANY,                1, CAPTURED_LATE, nothing},
    {16, ANY,                0, OWN,           nothing},
    {17, ANY,                0, OWN,           [](Call) { console_capture_on = 0; }},
    {18, sub(1),             2, CAPTURED_LATE, [](Call c) { LayoutMgr::dumpDisplay(c[1]); }},
    {18, sub(2),             3, CAPTURED_LATE, [](Call c) { display_object_dump(c[1], c[2]); }},
    {18, sub(3),             2, CAPTURED_LATE, [](Call c) { driver_state_dump(c[1]); }},
    {18, sub(4),             3, CAPTURED_LATE, [](Call c) { driver_object_dump(c[1], c[2]); }},
    {18, sub(5),             2, CAPTURED_LATE, [](Call c) { display_file_dump(c[1]); }},
    {18, ANY,                1, CAPTURED_LATE, nothing},
    {19, sub(THEME_VIDEO),   3, CAPTURED,      show_theme},
    {19, sub(THEME_RECT),    3, CAPTURED,      show_theme},
    {19, sub(THEME_TEXT),    4, CAPTURED,      show_theme},
    {19, ANY,                2, CAPTURED,      show_theme},
    {20, ANY,                0, OWN,           send_sources},
    {21, ANY,                7, CAPTURED,      subscribe<true>},
    {22, ANY,                7, CAPTURED,      subscribe<false>},
    {23, ANY,                0, CAPTURED,      show<temperatures_show>},
    {24, ANY,                0, OWN,           fill_input_table<false>},
    {25, ANY,                0, OWN,           fill_input_table<true>},
    {26, ANY,                2, CAPTURED,      show_eye, is_retimer_channel},
    {27, ANY,                3, CAPTURED,      write_retimer, is_retimer_register},
    {28, ANY,                2, CAPTURED,      read_retimer, is_retimer_register},
    {30, ANY,                0, CAPTURED,      start_led_test},
    {31, ANY,                0, OWN,           toggle_time_debug},
    {32, ANY,                0, CAPTURED,      show<j2k_output_stream_dump>},
    {33, sub(1),             1, CAPTURED,      [](Call) { vgpi_group_dump(true); }},
    {33, sub(2),             3, CAPTURED,      [](Call c) { vgpi_set_checked(s32(c[1]), s32(c[2])); }},
    {33, ANY,                1, OWN,           nothing},
    {35, ANY,                0, OWN,           [](Call) { board_reset2(); }},
};
// clang-format on

const SetCommand* find_command(Call c) {  // null: the request is invalid
    const SetCommand* const row = std::ranges::find_if(commands, [c](const SetCommand& r) {
        return r.code == c.request.word(MenuRequest::CODE) &&
               (r.when.argument < 0 || c[u32(r.when.argument)] == r.when.value);
    });
    if (row == std::end(commands)) return nullptr;
    const u32 last_word =
        row->arguments ? MenuRequest::ARGUMENTS + 4 * (row->arguments - 1) : MenuRequest::CODE;
    return c.request.has(last_word) && (!row->is_on_card || row->is_on_card(c)) ? row : nullptr;
}

}  // namespace

void menu_shm_set_command(menu_shm_request_state* state, const MenuRequest& request) {
    const Call call = {state, request};
    const SetCommand* const command = find_command(call);
    if (!command) return menu_reply_invalid(state);
    if (command->reply == OWN) return command->run(call);

    console_capture[0] = 0;
    console_capture_on = 1;
    command->run(call);
    if (command->reply == CAPTURED_LATE) sleep_ms(RENDERER_MS);
    console_capture_on = 0;
    reply_captured(call);
}

}  // namespace mv
