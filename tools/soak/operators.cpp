/*
 * Disturbs the card at random through its cables, its CompactFlash slot and its network services,
 * and brings it back to its first state afterwards. Each action draws its details from the dice it
 * is handed and works on the board directly or through the workshop's peer. take_stock() has to
 * run before the actions, as it collects the files they send and the requests that restore the
 * first state. Actions note the variables and slots they touch in the workshop, and put_back()
 * works through these notes and clears them.
 */
#include "tools/soak/operators.h"

#include <fstream>
#include <sstream>
#include <utility>

#include "board/chips/pci/ata_controller.h"
#include "board/fpga/inputs/input_signal.h"
#include "board/fpga/outputs/dp_sink.h"
#include "fs/media/media.h"
#include "lib/util/bmp_header.h"
#include "libmv/protocols/time/global_timers.h"
#include "snmp/object_list.h"
#include "sw/standards/raster_std.h"
#include "tools/agent.h"
#include "tools/services.h"
#include "tools/side_by_side.h"
#include "tools/soak/documents.h"

namespace tools {
namespace {

using namespace std::string_literals;
using W = Workshop&;
using D = Dice&;

constexpr int INPUTS = board::INPUT_SIGNALS, OUTPUTS = 4;

// The first walls show the lower half.
std::string any_input(D d) { return d.number(1, d.one_in(2) ? INPUTS : 16); }
std::string some_inputs(D d) { return d.one_in(12) ? "all" : any_input(d); }

// ---- Cables

void plug_input(W, D d) { board::input_signal_set(some_inputs(d) + (d.one_in(2) ? " on" : " off")); }

// The line also says "on", so an input that was pulled comes back with its new standard.
void change_standard(W, D d) {
    const std::string inputs = some_inputs(d);
    board::input_signal_set(
        inputs + " on " +
        d.of({"525i59.94",   "625i50",     "720p60",     "720p59.94",  "720p50",      "720p30",
              "720p29.97",   "720p25",     "1080i60",    "1080i59.94", "1080i50",     "1080sf24",
              "1080sf23.98", "1080p30",    "1080p29.97", "1080p25",    "1080p24",     "1080p23.98",
              "1080p60",     "1080p59.94", "1080p50",    "1080p60b",   "1080p59.94b", "1080p50b"}));
}

void change_content(W, D d) {
    std::string line = some_inputs(d) + " ";
    line += d.of({"moving", "moving", "frozen", "black", "audio=none", "audio=-90,-90", "coded=1:28",
                  "coded=2:1", "audio=0,-3,-6,-9,-12,-15,-18,-21,-24,-27,-30,-40,-50,-60,-70,-80",
                  "coded=off", "afd=off", "afd=4", "afd=9", "afd=10", "afd=15"});
    // Each switch is named one time in three, so a line may carry none of them or all, as in "7
    // frozen captures=on teletext=off".
    for (const std::string key : {" blocky=", " captions=", " teletext=", " timecode="})
        if (d.one_in(3)) line += key + d.of({"on", "off"});
    board::input_signal_set(line);
}

void shake_input(W, D d) {
    const std::string input = any_input(d);
    // Counts down to 1, and odd rounds say "on", so the input ends up plugged in. If 0 is drawn,
    // it stays as it was.
    for (unsigned times = d.up_to(20); times > 0; --times) {
        board::input_signal_set(input + (times % 2 ? " on" : " off"));
        SideBySide::pause_ms(d.up_to(60));
    }
}

void replug_display(W, D d) {
    board::DpSink& sink = board::dp_sink(d.below(OUTPUTS));
    // One time in three only the link is lost and the plug stays in; otherwise the display is gone
    // for up to half a second.
    if (d.one_in(3)) return sink.drop_link();
    sink.plug(false);
    SideBySide::pause_ms(d.up_to(500));
    sink.plug(true);
}

// ---- The CompactFlash slot

void pull_card(W w, D d) {
    board::AtaSocket& socket = board::compact_flash_socket();
    // Cuts a wait short at the end of the round. The inner min keeps the unsigned difference from
    // wrapping once the round is over: the wait is then 0, and the steps after it still follow, so
    // the card is put in again.
    const auto wait = [&](uint64_t ms) {
        SideBySide::pause(
            std::min(ms * board::TICKS_PER_MS, w.round_end - std::min(w.round_end, board::clock_now)));
    };
    // The lambda owns its count: with 3 drawn, three sectors pass and the fourth finds the card
    // pulled.
    socket.on_sector = [left = d.up_to(2000)](uint32_t) mutable {  // amid a transfer, if one comes
        return left-- ? board::AtaSocket::NONE : board::AtaSocket::PULLED;
    };
    wait(d.up_to(4000));
    // The hook goes before the card is inserted again, or what is left of its count would pull the
    // card a second time. The pull below serves the case that no transfer got that far.
    socket.on_sector = nullptr;
    socket.pull();
    wait(d.up_to(4000));
    socket.insert(w.folder + "/compactflash");
    wait(d.below(40'000));  // the firmware looks for a card every 10 s
}

// ---- JSON-RPC

Members on_output(D d) { return Members().number("output_id", d.between(1, OUTPUTS)); }
// Drops the answer, so a request that the card refuses counts no differently from one that it
// carries out.
void ask(W w, const std::string& method, const Members& params) {
    talk(w.peer, {"rpc", method, params.json()});
}

// One that is there, as a rule.
Members on_window(W w, D d) {
    Members params = on_output(d);
    std::istringstream list(rpc_result(w.peer, "get.output.layout.windows", params.json()));
    // The drawn number keeps the list from being empty on an output without windows, and lets a
    // window that may not exist be asked for now and then.
    std::vector<int> ids = {int(d.up_to(200))};
    // Each round skips one character and reads a number: in "[3,7]" it skips the bracket, takes 3,
    // skips the comma and takes 7, then fails at the end.
    for (int id; list.ignore() >> id;) ids.push_back(id);
    return params.number("window_id", d.of(ids));
}

std::string type_of(W w, const Members& window) {
    const std::string text = rpc_result(w.peer, "get.output.layout.window", window.json()),
                      key = R"("type":")";
    const size_t at = text.find(key) + key.size();
    // `at` is the first character behind the key, and the next quote ends the value:
    // "type":"label" gives label.
    return text.substr(at, text.find('"', at) - at);
}

void send_standard_layout(W w, D d) {
    talk(w.peer, {"layout", d.number(1, OUTPUTS), d.of({"demo", "fullscreen", "2x2", "3x3", "4x4"})});
}
void send_layout(W w, D d) {
    Members params = on_output(d);
    params.number("scale", d.between(0, 2));
    ask(w, "set.output.layout", params.raw("layout", Documents(d, w.digests).layout()));
}
// The output is drawn twice, once to read and once to write, so a layout may go to another output
// or back to its own.
void send_layout_back(W w, D d) {
    const std::string layout = rpc_result(w.peer, "get.output.layout", on_output(d).json());
    ask(w, "set.output.layout", on_output(d).raw("layout", layout));
}
void send_theme(W w, D d) {
    ask(w, "set.output.theme", on_output(d).raw("theme", Documents(d, w.digests).theme()));
}
void send_background(W w, D d) {
    ask(w, "set.output.layout.background",
        on_output(d).raw("background", Documents(d, w.digests).background()));
}

void create_window(W w, D d) {
    Members params = on_output(d);
    // Not held against the windows that are there, so a number in use may come up as well.
    params.number("window_id", int(d.up_to(1000)));
    ask(w, "create.output.layout.window", params.raw("window", Documents(d, w.digests).window()));
}
void replace_window(W w, D d) {
    Members params = on_window(w, d);
    // Nine times in ten the new window is written for the type that the old one has on the card.
    const std::string type = d.one_in(10) ? "" : type_of(w, params);
    ask(w, "set.output.layout.window", params.raw("window", Documents(d, w.digests).window(type)));
}
void delete_window(W w, D d) { ask(w, "delete.output.layout.window", on_window(w, d)); }

void switch_source(W w, D d) {
    talk(w.peer, {"source", d.number(1, OUTPUTS), std::to_string(1 + d.up_to(15)), any_input(d)});
}
void change_window(W w, D d) {
    Members params = on_window(w, d);
    const std::string what = type_of(w, params) == "label" ? "text" : d.of({"input", "audio"});
    // All the parameters are sent, whichever method is called: "set.output.layout.window.text"
    // gets an input and an audio output along with its text.
    params.number("input_id", d.between(0, INPUTS)).number("audio_output_id", d.between(0, 5));
    params.text("text", Documents(d, {}).text());
    const std::string verb = d.of({"set", "set", "delete", "get"});
    ask(w, verb + ".output.layout.window." + what, params);
}
void name_input(W w, D d) { talk(w.peer, {"name", any_input(d), Documents(d, {}).text()}); }

void set_resolution(W w, D d) {
    Members params = on_output(d);
    // Two times in three the default raster is named, so that mostly the refresh rate alone is
    // random.
    params.number("resolution_id", d.one_in(3) ? int(d.below(mv::RASTERS)) : int(mv::DEFAULT_RASTER));
    ask(w, "set.output.resolution",
        params.number("refresh_rate", int(mv::frame_rate_value(d.below(mv::FRAME_RATES)))));
}
void set_canvas(W w, D d) {
    Members params = on_output(d);
    // Offsets are multiples of 4 from -2000 to 2000. The sizes below aren't rounded, and half of
    // the time they are 0.
    for (const char* key : {"x_offset", "y_offset"})
        params.number(key, 4 * int(d.up_to(500)) * d.of({1, -1}));
    for (const char* key : {"width", "height"}) params.number(key, d.one_in(2) ? 0 : d.between(0, 4000));
    ask(w, "set.output.canvas", params);
}
void read_back(W w, D d) {
    if (d.one_in(2)) return void(talk(w.peer, {"updates"}));
    ask(w, d.of({"get.fonts", "get.images", "get.default.theme", "get.output.theme", "get.output.layout"}),
        on_output(d));
}

// ---- Management

// What a variable is put back to, if not to the least of its range. Only those that show on the walls matter.
// clang-format off
constexpr struct {
    mv::VarID id;
    int value;
} FIRST_VALUES[] = {
    {mv::VarID::systemFlag100,          1},
    {mv::VarID::inputPortEnable,        1},
    {mv::VarID::videoPictureFaultLevel, 8},
    {mv::VarID::audioSilenceThreshold,  -60},
    {mv::VarID::errorRegion,            -6},
    {mv::VarID::warnRegion,             -20},
};
// clang-format on

int first_value(unsigned id) {
    // A row of the table goes before the range: audioSilenceThreshold returns to -60, whatever its
    // least value is.
    for (const auto& row : FIRST_VALUES)
        if (unsigned(row.id) == id) return row.value;
    return mv::snmp_object_info(id)->least;
}

template <class Test>
const mv::SnmpObjectInfo& any_variable(D d, Test fits) {
    // Draws until one fits, which gives each fitting object the same chance. It doesn't return if
    // none fits, so a word that is searched for must occur in the name of a variable that can be
    // set.
    for (;;)
        if (const auto& object = mv::SNMP_OBJECTS[d.below(std::size(mv::SNMP_OBJECTS))]; fits(object))
            return object;
}

// The instances are the product of the index sizes: 4 and 8 make 32, numbered from 0. Half of the
// draws keep to the lower half, here 0 to 15. Rounding up keeps that half from being empty when
// there is one instance.
unsigned any_instance(D d, const mv::SnmpObjectInfo& object) {
    unsigned count = 1;
    for (const unsigned size : std::span(object.index.sizes, object.index.count)) count *= size;
    return d.below(d.one_in(2) ? count : (count + 1) / 2);
}

// One that has a word in its name.
void set_variable(W w, D d, std::string_view word) {
    const auto& object = any_variable(d, [=](const mv::SnmpObjectInfo& o) {
        return o.agent_sets() && std::string_view(o.name).find(word) != word.npos;
    });
    const unsigned instance = any_instance(d, object);
    // Text returns before the note in changed_variables, as first_value() knows numbers only.
    if (object.is_text)
        return void(
            varid_set(w.peer, object.id, instance, d.one_in(2) ? "239.1.2.3" : Documents(d, {}).text()));
    // Favours the ends of the range and goes one beyond them: for 0 to 10, both -1 and 11 can come
    // up.
    const int value = d.of({object.least, object.most, d.between(object.least - 1, object.most + 1),
                            object.least + int(d.up_to(object.most - object.least))});
    // Noted before it is sent, so put_back() restores the variable even if the sending throws.
    w.changed_variables.emplace(object.id, instance);
    // Negative values go out in two's complement: -60 becomes FF FF FF C4.
    varid_set(w.peer, object.id, instance, big_endian(uint32_t(value), 4));
}
void set_any_variable(W w, D d) { set_variable(w, d, ""); }
void set_fault_time(W w, D d) {
    set_variable(w, d, d.of({"Duration", "videoLoss", "videoFrozen", "videoBlack"}));
}
void set_input(W w, D d) {
    // The search minds capitals, so "aption" lacks its first letter to match a name with either a
    // small or a capital one.
    set_variable(w, d, d.of({"aspect", "aption", "wst", "blur", "Type", "dolby", "Region"}));
}
void set_output(W w, D d) {
    set_variable(w, d, d.of({"outputResolution", "outputR", "layout", "sdi4k", "enc"}));
}

void get_variable(W w, D d) {
    const auto& object = any_variable(d, [](const mv::SnmpObjectInfo& o) { return o.agent_gets(); });
    varid_get(w.peer, object.id, any_instance(d, object));
}
void get_alarms(W w, D) { talk(w.peer, {"alarms"}); }

// ---- Packets: mixers and files

void light_tally(W w, D d) {
    const int input = std::stoi(any_input(d));
    umd_light(w.peer, uint8_t(input), d.of<uint8_t>({RED_LAMP, GREEN_LAMP, 0}));
}

void feed_labels(W w, D d) {
    const uint8_t protocol = d.of({IMAGE_VIDEO, TSL_3_1, TSL_4_0, TSL_5_0});
    // The protocol is set before the first message, and the 1 to 21 messages of this call keep to
    // it.
    umd_configure(w.peer, TSL_3_1, protocol);
    for (unsigned count = 1 + d.up_to(20); count > 0; --count) {
        const char id = char(d.up_to(INPUTS));
        // With 100 bytes at most, the length fits into the one byte that is filled for it in the
        // TSL_5_0 message.
        const std::string text = Documents(d, {}).text().substr(0, 100);
        std::string bytes;
        if (protocol == IMAGE_VIDEO) {
            // to_string() turns the char into decimal digits: id 5 with drawn number 3 begins as
            // "%5D%3S".
            bytes = "%" + std::to_string(id) + "D%" + d.number(1, 7) + "S" + text;
            for (const char* command : {"C", "F", "T", "J", "O"})
                bytes += "%" + std::to_string(d.up_to(255)) + command;
            bytes += "%16S" + d.number(0, 8) + "=";
            bytes += d.number(0, 1) + "%Z";
        } else if (protocol == TSL_5_0) {
            // The zeros are added as characters, since a string literal "\0" would add nothing.
            bytes = std::string(6, 0) + id + '\0' + d.bytes(1) + '\0' + char(text.size()) + '\0' + text;
        } else {
            // Always 18 bytes: two in front and 16 of text. The spaces are added before the cut,
            // so "CAM 1" gets 11 of them and a longer text is cut off.
            bytes = char(0x80 + id) + d.bytes(1) + (text + std::string(16, ' ')).substr(0, 16);
        }
        if (protocol == TSL_4_0) {
            // The sum is taken over these 18 bytes, before anything is added behind them. With it
            // they come to a multiple of 128: bytes that add up to 453 get 59, which makes 512.
            // The 2 behind the sum is the number of bytes that follow it.
            char sum = 0;
            for (const char c : bytes) sum = char(sum - c);
            bytes += std::string{char(sum & 0x7F), 2} + d.bytes(2);
        }
        umd_send(w.peer, 2, bytes);
    }
}

void set_timers(W w, D d) { packet(w.peer, TIMER_PACKET, 0, d.bytes(mv::GLOBAL_TIMERS_BYTES)); }

void load(W w, const std::string& slot, const std::string& content) {
    // Noted before the transfer, so a slot is restored even if its loading breaks off.
    w.loaded_slots.insert(slot);
    slot_load(w.peer, slot, content);
}
void load_font(W w, D d) {
    const std::string slot = "font_" + d.number(1, 12);
    load(w, slot, d.of(w.fonts));
}
void load_picture(W w, D d) {
    std::string slot = d.of({"background_", "image_", "video_loss_"});
    slot += d.number(1, 8);
    load(w, slot, d.of(w.pictures));
}

void remove_captures(Peer& peer) {
    for (const std::string& name : file_list(peer, "/"))
        if (name.starts_with("cap_")) file_remove(peer, name);
}
void capture(W w, D d) {
    if (d.one_in(2)) remove_captures(w.peer);
    std::string options = d.of({"single", "single", "single_NORGB", "burst_2", "burst_3_NTP"});
    // Each edge is named three times in four. The third character tells the first edge of a pair,
    // up to 200, from the second, up to 2000; the second may still lie before the first.
    for (const std::string edge : {"_y1_", "_y2_", "_x1_", "_x2_"})
        if (!d.one_in(4)) options += edge + std::to_string(d.up_to(edge[2] == '1' ? 200 : 2000));
    site_command(w.peer, "capture_" + d.number(1, OUTPUTS), options);
}

void use_file(W w, D d) {
    // Three names only, so that files are often written over, and a removal may find one or none.
    const std::string name = "note " + d.number(1, 3) + ".txt";
    if (d.one_in(3)) return void(file_remove(w.peer, name));
    file_write(w.peer, name, d.bytes(d.up_to(100'000)));
    file_read(w.peer, name);
}

void take_thumbnail(W w, D d) {
    // Drawn in a statement of their own, which fixes their order. The arguments of a call may be
    // evaluated in any order, and the same seed could then give other sizes.
    const unsigned input = d.below(INPUTS + 1), width = 1 + d.up_to(640);
    thumbnail(w.peer, input, width, 1 + d.up_to(480));
}
void set_clock(W w, D) { talk(w.peer, {"time"}); }

// clang-format off
constexpr Action actions[] = {
    {"input plugged or pulled",  CABLES,     6, plug_input},
    {"standard changed",         CABLES,     8, change_standard},
    {"content changed",          CABLES,     8, change_content},
    {"loose contact",            CABLES,     1, shake_input},
    {"display replugged",        CABLES,     1, replug_display},
    {"CompactFlash pulled",      SLOT,       1, pull_card},
    {"menus walked",             CONSOLE,    1, walk_menus},
    {"standard layout",          CONTROL,    2, send_standard_layout},
    {"random layout",            CONTROL,    4, send_layout},
    {"layout copied",            CONTROL,    1, send_layout_back},
    {"theme",                    CONTROL,    1, send_theme},
    {"background",               CONTROL,    1, send_background},
    {"window created",           CONTROL,    4, create_window},
    {"window replaced",          CONTROL,    6, replace_window},
    {"window deleted",           CONTROL,    3, delete_window},
    {"source switched",          CONTROL,    6, switch_source},
    {"input, sound or text",     CONTROL,    6, change_window},
    {"input named",              CONTROL,    3, name_input},
    {"resolution",               CONTROL,    1, set_resolution},
    {"canvas",                   CONTROL,    1, set_canvas},
    {"state read",               CONTROL,    3, read_back},
    {"any variable set",         AGENT,      8, set_any_variable},
    {"fault time set",           AGENT,      8, set_fault_time},
    {"input's variable set",     AGENT,      8, set_input},
    {"output's variable set",    AGENT,      1, set_output},
    {"variable read",            AGENT,      6, get_variable},
    {"alarms read",              AGENT,      1, get_alarms},
    {"tally",                    PACKETS,   12, light_tally},
    {"mixer's labels",           PACKETS,    6, feed_labels},
    {"timers",                   PACKETS,    2, set_timers},
    {"font loaded",              PACKETS,    2, load_font},
    {"picture loaded",           PACKETS,    3, load_picture},
    {"capture",                  PACKETS,    1, capture},
    {"file written or removed",  PACKETS,    2, use_file},
    {"thumbnail",                THUMBNAILS, 1, take_thumbnail},
    {"time set",                 CLOCK,      1, set_clock},
};
// clang-format on

std::string noise_picture(D d, unsigned width, unsigned height) {
    // The whole file is noise at first, and the header is then written over its beginning: the
    // sizes are right and the pixels random.
    std::string file = d.bytes(mv::bmp_file_bytes(width, height));
    mv::bmp_write_header(reinterpret_cast<uint8_t*>(file.data()), width, height, mv::BMP_BOTTOM_UP);
    return file;
}

// The card is still busy for a while with what it was told last.
template <class Try>
void insist(Try attempt) {
    // The pause belongs to the loop's step, so it comes only after a failure. The 120th failure is
    // passed on, after 119 pauses or about 30 s besides the attempts themselves.
    for (unsigned tries = 0;; SideBySide::pause_ms(250)) {
        try {
            return attempt();
        } catch (const LinkError&) {
            // A lost link isn't tried again. This handler has to stand first, because the first
            // one that matches is taken.
            throw;
        } catch (const std::runtime_error&) {
            if (++tries == 120) throw;
        }
    }
}

}  // namespace

const std::span<const Action> ACTIONS = actions;

void Workshop::take_stock() {
    // Looking a key up creates it: these lines only name the slots, and the loop below reads their
    // files.
    for (int n = 1; n <= 12; ++n) first_files["font_" + std::to_string(n)];
    first_files["image_1"];
    for (auto& [slot, content] : first_files) content = file_read(peer, slot_file(slot));

    // A fixed seed, apart from the dice of the actions, so the noise files and their digests are
    // the same in each run.
    Dice d(0);
    // Whole fonts, one that is cut off and one of plain noise. The pictures below are mixed
    // likewise, so the card also gets files that it can't use.
    fonts = {first_files["font_1"],
             first_files["font_2"],
             first_files["font_7"],
             first_files["font_9"],
             first_files["font_4"].substr(0, 30'000),
             d.bytes(5000)};
    pictures = {first_files["image_1"],      noise_picture(d, 1, 1),
                noise_picture(d, 33, 250),   noise_picture(d, 640, 480),
                noise_picture(d, 1400, 300), first_files["image_1"].substr(0, 9000)};
    // Only after both lists are filled, as the digests are taken from the very bytes that the load
    // actions send.
    for (const auto* files : {&fonts, &pictures})
        for (const std::string& file : *files) digests.push_back(sha256(file));

    // What a "get" answers are the parameters of its "set".
    const auto remember = [&](const std::string& what, const std::string& id) {
        const std::string state = rpc_result(peer, "get." + what, "{" + id + "}");
        // Puts the id in front of the answer, whose own opening brace is cut off: {"name":"A"}
        // becomes {"input_id":3,"name":"A"}.
        first_requests.push_back({"rpc", "set." + what, "{" + id + "," + state.substr(1)});
    };
    for (int n = 1; n <= INPUTS; ++n) remember("input.name", R"("input_id":)" + std::to_string(n));
    // These three keys have no default: they stay as the last theme that named them has left them.
    const std::string theme = R"({"sur_sound":{"bdr_shape":"flat","bdr_elevation":"none","win_shape":0}})";
    for (int n = 1; n <= OUTPUTS; ++n) {
        for (const char* what : {"output.resolution", "output.canvas"})
            remember(what, R"("output_id":)" + std::to_string(n));
        first_requests.push_back(
            {"rpc", "set.output.theme", Members().number("output_id", n).raw("theme", theme).json()});
    }
}

void Workshop::put_back() {
    // A picture that stands still is counted down from the time that was set when it stopped.
    board::input_signal_set("all on moving coded=off blocky=off captions=off teletext=off afd=off");
    // The exchange leaves the set empty, so the next round notes only its own changes.
    for (const auto& [id, instance] : std::exchange(changed_variables, {}))
        varid_set(peer, id, instance, big_endian(uint32_t(first_value(id)), 4));
    for (const Words& request : first_requests) talk(peer, request);
    SideBySide::pause_ms(2000);  // windows move with a canvas, and that waits for the new raster
    // The line at the top has made all inputs plain; now the file's settings are laid over that,
    // once the variables and requests are through.
    board::input_signal_set((std::ostringstream() << std::ifstream(folder + "/inputs").rdbuf()).str());
    for (int n = 1; n <= INPUTS; ++n) talk(peer, {"tally", std::to_string(n), "off"});

    // A capture that still runs could write files after remove_captures() has been through.
    // Throwing makes insist() ask again.
    insist([&] {
        if (site_command(peer, "getcapturestatus").starts_with("Busy"))
            throw std::runtime_error("A capture does not end.");
    });
    // Files can't be restored without the card. After 119 pauses, about 12 s, it gives up;
    // loaded_slots is still full then, so the next put_back() restores them.
    for (unsigned tries = 0; !mv::media_first_mounted(); SideBySide::pause_ms(100))
        if (++tries == 120) return;  // for the judges to find
    remove_captures(peer);
    for (const std::string& slot : std::exchange(loaded_slots, {})) {
        // Fonts and image_1 get their first content back. Others, such as image_5 or background_2,
        // are emptied.
        if (first_files.contains(slot)) {
            insist([&] { slot_load(peer, slot, first_files[slot]); });
        } else {
            // The file goes first, so that the reload no longer finds it.
            file_remove(peer, slot_file(slot));
            site_command(peer, "reload", slot);
        }
    }
}

}  // namespace tools
