/*
 * Brings the card up by running tables of steps, one after the other, in a single thread.
 * init_main runs first_steps, reads the DIP switches and then runs either safe_mode_steps or
 * normal_steps. Steps return nothing, so one that can fail has to print, assert or fall back by
 * itself. What they set up must outlast the thread, which ends after the last step: it lives in
 * static objects, other threads and interrupts. A step can build on those above it in its table,
 * and both later tables can build on first_steps.
 */
#include "sw/app/init_main.h"

#include <assert.h>

#include "bsp/board_support.h"
#include "bsp/serial/serial_ports.h"
#include "bsp/time/ts_printf.h"
#include "fs/flash/archive.h"
#include "fs/flash/flash.h"
#include "fs/media/file_sys_handler.h"
#include "fs/media/ioxpt.h"
#include "fs/media/media.h"
#include "fs/settings/nvcfg.h"
#include "layout/drivers/data_driver.h"
#include "layout/layout_mgr.h"
#include "layout/layout_theme.h"
#include "layout/objects/analog_clock.h"
#include "layout/renderer.h"
#include "layout/resources/font_manager.h"
#include "layout/resources/image_manifest.h"
#include "lib/dp/tav_dp.h"
#include "lib/output/display_output.h"
#include "lib/scale/tav_scaler_container.h"
#include "lib/util/images/kobu.h"
#include "libmv/protocols/names.h"
#include "libmv/protocols/time/global_timers.h"
#include "libmv/protocols/time/ltc.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libmv/protocols/umd_store.h"
#include "libmv/protocols/vgpi_store.h"
#include "libvisin/fault_status.h"
#include "libvisin/input_vertical_isr.h"
#include "libvisin/visin_init.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/areas/frbufctrl.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/windows/video_manager.h"
#include "libvisout/windows/video_win_mgr.h"
#include "mpi/channel.h"
#include "mpi/services/json_rpc_shm.h"
#include "mpi/services/prot_shm.h"
#include "mpi/services/rbt_shm.h"
#include "mpi/services/thumb_shm.h"
#include "mpi/services/trap_shm.h"
#include "mpi/services/varid_client.h"
#include "sw/app/output_vertical_isr.h"
#include "sw/card_status.h"
#include "sw/cardinfo.h"
#include "sw/frame_buffer_map.h"
#include "sw/leddm/leddm.h"
#include "sw/links/retimers.h"
#include "sw/menus/menu.h"
#include "sw/netcfg.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "sw/sdi/fpga/fpga_start.h"
#include "sw/sdi/reference/genlock.h"
#include "sw/sdi/spartan_words.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/sdi/visin_hardware.h"
#include "sw/sdi/visout_hardware.h"
#include "sw/sources/source_manager.h"
#include "sw/sources/vidcfg.h"
#include "sw/tav_dma.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

u32 nv_reset_requested;

// ---- What the console says of a step

static void init_print_name(const char* text) { kprintf("%-40s", text); }
// "Starting " takes 9 of the 29 characters that fit, which leaves 20 for the name: "Interrupt
// Service Routines" comes out as "Starting Interrupt Service Ro". init_print_name then pads to 40
// columns, so that the marks line up.
static void init_print_starting(const char* name) {
    char text[30];  // which cuts the longest names
    ksnprintf(text, sizeof text, "Starting %s", name);
    init_print_name(text);
}
static void init_print_ok() { puts("\t\t[ OK ]"); }
static void init_print_fail(const char* text) { kprintf("\t\t[FAIL] %s\n", text ? text : ""); }
// True means failure. The text is used only then, and may be null.
static void init_print_result(bool failed, const char* text) {
    failed ? init_print_fail(text) : init_print_ok();
}

// ---- Steps that are more than a call

static void open_flash() {
    // The flash driver and the archive get the same base address, so a change of it must reach
    // both calls.
    constexpr u32 FLASH = 0xF0000000;
    bf_init();
    flash_init(FLASH, 0x10000000);
    bflf_set_base(FLASH, ARCHIVE_OFFSET);
}

static void identify_build() {
    static constexpr kobu_info built_in = {1, 0, 0, 1, ""};
    // A negative result doesn't stop the start: the built-in record takes over, before
    // print_identification prints the banner. The record is static, so a pointer to it stays
    // valid.
    if (kobu_init("runtime") >= 0) return;
    puts("kobu_init failed");
    kobu_set_default(&built_in);
}

static void print_identification() {
    kobu_print_banner(cardinfo_build_date());
    kprintf("%s FAMILY SOFTWARE\n", cardinfo_family_name());
    kprintf("Version %s Date %s Build Number %u\n", cardinfo_build_version(), cardinfo_build_date(),
            cardinfo_build_number());
}

static void start_serial_ports() {
    // The ports are enabled last, when their defaults have been applied.
    serial_ports_init();
    serial_ports_apply_defaults();
    serial_ports_enable(1);
}

enum : u32 { SETTINGS = 0x20000, SETTINGS_BLOCK = 0x10000 };  // two blocks in the flash

static void reset_settings() {
    // Has to run before the step "NV Storage", so that nvcfg_init finds the blocks already erased.
    // The flag comes from the start argument "nvreset", which main reads before it creates this
    // thread.
    if (!nv_reset_requested) return;
    puts("reset NV settings");
    // This call covers 0x20000 to 0x2FFFF, the next one 0x30000 to 0x3FFFF.
    nv_erase_block(SETTINGS, SETTINGS_BLOCK);
    nv_erase_block(SETTINGS + SETTINGS_BLOCK, SETTINGS_BLOCK);
    puts("NV settings reset");
}

static void start_settings() {
    // Static, so that it outlasts this step and its 64 KB stay off the thread's stack.
    static u8 cache[SETTINGS_BLOCK];
    nvcfg_init(22, cache, SETTINGS_BLOCK, nullptr, 20'000, 60'000, SETTINGS);
}

static void load_fpgas() {
    puts("Loading FPGA(s)...");
    if (fpga_init()) ts_printf("FPGA load error\n");
    init_print_ok();
}

static void check_fpgas() {
    fpga_debug_build_check();
    assert_in("int init_main(void*)", fpga_type_check());
}

// Pictures, fonts and clock faces are read once. The threads that mount their card run only while this one
// rests, and the slot may be empty.
static void wait_for_compactflash() {
    constexpr u32 LIMIT_MS = 2000, STEP_MS = 10;
    // The card is looked for before the first sleep, so one that is already mounted costs no time.
    // With an empty slot the loop makes 200 sleeps of 10 ms and the start goes on after about two
    // seconds.
    for (u32 ms = 0; ms < LIMIT_MS && !media_first_mounted(); ms += STEP_MS) sleep_ms(STEP_MS);
}

static void font_system_init() {
    FontManager::loadFallbackFont("UTRG____.pfa");
    FontManager::init(25);
}

static void apply_display_wall() {
    // The pause lasts to the end of the scope, so it covers the whole update.
    const DrawingPause pause;
    DisplayWallSys::instance().update();
}

static void start_scalers() {
    // Prints its own name and mark, because the mark depends on the result; run would print OK in
    // any case. A result other than zero counts as a failure.
    init_print_starting(" Scalers");
    scaler_noop_hook();
    init_print_result(scaler_container_init(), ":(");
}

static void print_version() {
    kprintf("%s FAMILY SOFTWARE\n", cardinfo_family_name());
    kprintf("Version %s Date: %s\n", cardinfo_build_version(), cardinfo_build_date());
}

// ---- Pauses, in which threads and interrupts catch up before others build on them

static void let_windows_find_slots() { sleep_s(1); }  // "video_manager" works, and no output shows them yet
static void let_old_messages_pass() { sleep_s(1); }   // sent before the start, they find no service open
static void let_services_begin() { sleep_s(1); }      // the last ones have just been started

// ---- The steps. Their order is binding: later ones use what earlier ones set up.

struct start_step {
    void (*print)(const char* text);  // null: the step prints what it has to say itself, and there is no mark
    const char* text;
    void (*run)();
};
constexpr auto starting = init_print_starting, plain = init_print_name;
// The null print keeps run from printing a name or a mark. A lambda passed here must capture
// nothing, or it wouldn't convert to a function pointer.
constexpr start_step own_text(void (*run)()) { return {nullptr, nullptr, run}; }

// clang-format off
static constexpr start_step first_steps[] = {
    {starting, "Configuring DBATs", dbat_configure},
    {starting, "File System", devfile_init},
    own_text(open_flash),
    own_text(identify_build),
    own_text(print_identification),
    {starting, "Board Status Thread", board_status_print},
    {plain, "Configuring Serial Ports", start_serial_ports},
    own_text(reset_settings),
    {starting, "NV Storage", start_settings},
    own_text(netcfg_init),
    {starting, "LTC settings", ltc_init},
    own_text([] { ioxpt_init(); FileSysHandler::init(0, 0); }),
    own_text([] { puts("Loading Spartan FPGA..."); fpga_spartan_init(); }),
    {plain, "Initializing DS100DF410s...", retimers_init},
    {starting, "Card Edge Display", [] { leddm_start(30); }},
};

// Runs in place of normal_steps, so it loads no FPGAs beyond the Spartan of first_steps and starts
// no video, layouts or displays. Apart from the line it prints, its steps recur in the same order
// at the end of normal_steps; a change to one, such as the arguments of cfg_client_init, should be
// weighed for the other.
static constexpr start_step safe_mode_steps[] = {
    own_text([] { utils_init(); }),
    own_text(let_old_messages_pass),
    own_text([] { kprintf("%s FAMILY SOFTWARE - Safe Mode\n", cardinfo_family_name()); }),
    own_text([] { cfg_client_init(31, 14); }),
    own_text(varid_client_init),
    own_text(rbt_shm_init),
    own_text(mpi_flash_big_unlock_delayed),
};

// Hardware comes first, then what the displays show, then the interrupts, then the services for
// the other core. oisr_init starts the threads that a frame's interrupt asks for work, so
// oisr_enable must stay behind it. VideoManager is started early but woken only after VideoWinMgr
// has committed, and the pause after that gives it time before the output interrupts are enabled.
static constexpr start_step normal_steps[] = {
    // The FPGAs
    own_text(load_fpgas),
    own_text([] { fpga_ddr3_check(); }),
    own_text(check_fpgas),
    {starting, "ASID Allocator", init_asid_space},
    own_text([] { dma_init({11, 6, 11, 11}); }),
    own_text([] { starting("Video Manager"); VideoManager::instance().start(22); }),
    {starting, "Input HW", visin_hw_init},
    {starting, "TAV HW", hw_init},
    {starting, "TAV Reference", tav_reference_init},
    {starting, "Output HW", visout_hw_init},
    own_text(hw_read_dp_config),
    {starting, "DP HW", [] { dp_init(hw_dp_link_value()); }},
    // What the displays show
    {starting, "Visin Settings", visinit_init},
    {plain, "Initializing ASID Manager", [] { AsidMgr::instance().init(asid_space()); }},
    own_text(wait_for_compactflash),
    {starting, "Image System", ImageManifest::init},
    {starting, "Font System", font_system_init},
    {starting, "Backgrounds", [] { Background::allocBuffers(); Background::startReader(28); }},
    own_text([] { vidcfg_init(cardinfo_num_video_inputs()); }),
    {starting, "Source Manager", [] { SourceManager::init(); names_init(); }},
    own_text([] { sntp_set_enabled(1); }),
    {starting, "Global Timers", global_timers_init},
    {starting, "Driver Manager", DataDriverMgr::registerAll},
    {starting, "Theme", LayoutTheme::initAll},
    {starting, "Database", [] { LayoutMgr::init(64); }},
    {starting, "Renderer", [] { render_init(24); }},
    {starting, "Input Vertical ISR", ivisr_init},
    own_text(umd_store_init),
    {starting, "VGPI System    ", [] { vgpi_store_init(); vgpi_store_clear(); }},
    {starting, "Display Manager", [] { DisplayWallSys::instance().init(cardinfo_num_video_outputs()); }},
    own_text(apply_display_wall),
    own_text([] { puts("Initializing Displays...\t\t"); display_outputs_init(); }),
    own_text([] { hw_set_spartan_word97(0); hw_set_spartan_word98(1, cardinfo_num_banks() > 1); }),
    {starting, "Output Vertical ISR", oisr_init},
    {starting, "Loading Clocks", AnalogClock::loadFaces},
    own_text(start_scalers),
    own_text([] { VideoWinMgr::instance().commit(); VideoManager::instance().wake(); }),
    own_text(let_windows_find_slots),
    // From here on the card works
    {starting, "Fault Collector", fault_status_start},
    {starting, "Interrupt Service Routines", ivisr_attach_interrupts},
    own_text([] { puts("Enabling Output Interrupts"); oisr_enable(); }),
    own_text([] { puts("Starting Card Status Thread"); card_status_init(); }),
    own_text([] { utils_init(); }),
    own_text(let_old_messages_pass),
    {starting, "JSON RPC Interface", [] { json_rpc_shm_init(19); }},
    {starting, "Protocol Interface", [] { prot_shm_init(24); }},
    {starting, "Thumbnail Interface", [] { thumb_shm_init(23); }},
    own_text(print_version),
    own_text([] { cfg_client_init(31, 14); }),
    own_text(varid_client_init),
    own_text(rbt_shm_init),
    own_text(trap_shm_init),
    own_text(let_services_begin),
    own_text(mpi_flash_big_unlock_delayed),
};
// clang-format on

template <u32 N>
static void run(const start_step (&steps)[N]) {
    // The table's length is deduced from the array, so steps can be added without a count to keep.
    for (const start_step& step : steps) {
        if (step.print) step.print(step.text);
        step.run();
        // The mark means only that the step has returned. A name without a mark at the end of the
        // console's output thus shows the step that didn't come back. What a step prints itself
        // appears between the two.
        if (step.print) init_print_ok();
    }
}

// ---- Safe mode

static bool safe_mode;
// False until init_main has read the switches. A thread that first_steps start could still see
// false on a card that is about to enter safe mode.
bool in_safe_mode() { return safe_mode; }

// One list serves both the warning and the choice of safe mode, so the two can't disagree. An
// entry here erases nothing by itself; nv_clear_prompt in mode 1 acts on 10 and 14.
static constexpr struct {
    u32 dip;
    const char *warning, *advice;
} erases[] = {
    {9, "ALL SETTINGS", "Please using Linux end serial port to confirm this reset by typing 'Y' or 'N'"},
    {10, "LOW LEVEL", "The card will perform LOW Level NV clear and manually power cycle hardware later"},
    {14, "HIGH LEVEL", "The card will perform HIGH Level NV clear and manually power cycle hardware later"},
};

u32 check_dip_nv_erase() {
    const u32 dip = hw_get_dip_nv_erase();
    kprintf("dip=0x%x\n", dip);
    // A value that isn't listed prints no warning. The switches are printed in hexadecimal above,
    // so 14 shows as 0xe.
    for (const auto& erase : erases)
        if (erase.dip == dip)
            kprintf("\n\n\tWARNING: DIP SWITCHES CONFIGURED FOR %s NV ERASE\n\n%s\n", erase.warning,
                    erase.advice);
    return dip;
}

u32 init_main(void*) {
    run(first_steps);
    // The switches are read after first_steps, which include the loading of the Spartan FPGA, and
    // before anything that safe mode leaves out.
    const u32 dip = check_dip_nv_erase();
    // A match is kept while the loop goes on: with 10 the second entry sets the flag, and the
    // third, 14, leaves it set.
    for (const auto& erase : erases) safe_mode |= erase.dip == dip;
    safe_mode ? run(safe_mode_steps) : run(normal_steps);
    return 0;
}

}  // namespace mv
