/*
 * Turns the words of one command into requests to a running card, and the card's answer into text.
 * A table gives each command its name, its pattern of arguments and its function; talk() runs the
 * first row that fits. The functions work through a Peer, with RPC requests, channel messages or
 * file transfers, and report failure by throwing, so a returned text, often empty, means success.
 * Files to be sent are looked for first in the folder that talk_reads_from() has set for the whole
 * process. talk_to() adds what a single command from outside needs: joining the link, waiting for
 * the turn and leaving.
 */
#include "tools/talk.h"

#include <ft2build.h>
#include <unistd.h>
#include FT_FREETYPE_H

#include <algorithm>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "layout/resources/image_manifest.h"
#include "lib/util/bmp_header.h"
#include "libvisout/scene/background.h"
#include "tools/agent.h"
#include "tools/services.h"

namespace tools {

using namespace std::string_literals;

// ---- Arguments

[[noreturn]] static void refuse(const std::string& why) { throw std::runtime_error(why); }
static void warn(const std::string& text) { std::fprintf(stderr, "%s\r\n", text.c_str()); }

// The result is cut to 255 bytes, so this suits table lines and short members, not contents of
// files or names of any length.
template <class... A>
static std::string formatted(const char* format, A... values) {
    char text[256];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

// Nine digits at most, so the largest value is 999999999, which fits 32 bits, and stoul can't
// overflow. Signs, blanks and hexadecimal are refused as well.
static unsigned number(const std::string& word) {
    if (word.empty() || word.size() > 9 || word.find_first_not_of("0123456789") != word.npos)
        refuse("Not a number: " + word);
    return unsigned(std::stoul(word));
}
// Gives a member without braces, such as "output_id":2 for the word 2. The callers join several
// with commas and add the braces, or leave them to change().
static std::string member(const char* name, const std::string& word) {
    return formatted("\"%s\":%u", name, number(word));
}

// Empty until talk_reads_from() is called, and then read_file() takes paths as they are. The start
// file's player sets it, so that names in that file are found beside it.
static std::filesystem::path first_folder;
void talk_reads_from(const std::string& folder) { first_folder = folder; }

static std::string read_file(const std::string& path) {
    // An absolute path replaces the folder when the two are joined, so it still means the same
    // file. A name that is not in the folder is tried as given, from the working directory.
    const bool is_there = !first_folder.empty() && std::filesystem::is_regular_file(first_folder / path);
    std::ifstream file(is_there ? first_folder / path : std::filesystem::path(path), std::ios::binary);
    // On Linux a directory can be opened as a stream and fails only when read, so it is tested for
    // by itself.
    if (!file || std::filesystem::is_directory(path)) refuse("Can't read " + path + ".");
    return (std::ostringstream() << file.rdbuf()).str();
}
// Some editors put a byte order mark in front, which is no JSON.
static std::string read_json(const std::string& path) {
    constexpr std::string_view MARK = "\xEF\xBB\xBF";
    std::string text = read_file(path);
    if (text.starts_with(MARK)) text.erase(0, MARK.size());
    return text;
}
static std::string write_file(const std::string& path, const std::string& content) {
    // The flush comes before the test, because a full disk may not show until the buffered bytes
    // are written out.
    if (!(std::ofstream(path, std::ios::binary) << content << std::flush))
        refuse("Can't write " + path + ".");
    return "";
}
static std::string base_name(const std::string& path) { return std::filesystem::path(path).filename(); }

// Finds a row by its name member. It returns a reference into the caller's table, and a refusal
// lists the names that would have been right.
template <class Row, size_t N>
static const Row& choose(const Row (&rows)[N], const std::string& word) {
    std::string names;
    for (const Row& row : rows) {
        if (word == row.name) return row;
        names += " "s + row.name;
    }
    refuse("Not " + word + ", but one of:" + names);
}

template <class Condition>
static void wait_until(Peer& peer, const char* otherwise, Condition condition) {
    // The condition is tested before the first rest, so what is already true costs no time. The
    // 1500th failure in a row gives up with the caller's text.
    for (unsigned tries = 0; !condition(); peer.rest(20))
        if (++tries == 1500) refuse(otherwise);
}

// ---- The link

static std::string text(Peer& peer, const Words& w) {
    // The closing null is part of the message, here and in reboot(). Waiting until it is read
    // keeps talk_to() from leaving the link with the text still under way.
    peer.send(0, w[1] + '\0');
    peer.wait_until_read(0);
    return "";
}

static std::string regions(Peer& peer, const Words&) {
    // Indexed by the two lowest bits of a mask, one bit for each core: 1 is core 0, 2 is core 1,
    // and 3 is both.
    constexpr const char* cores[] = {"", "0", "1", "0, 1"};
    std::string list =
        formatted("%6s  %-26s %8s  %-7s  %s\n", "handle", "name", "bytes", "open on", "news from");
    for (const Peer::Region& r : peer.regions())
        list += formatted("%6u  %-26s %8u  %-7s  %s\n", r.handle, r.name.c_str(), r.length,
                          cores[r.opened_by & 3], cores[r.written_by & 3]);
    return list;
}

static std::string set_time(Peer& peer, const Words&) {
    // Seconds since 1970, as eight bytes with the highest first.
    peer.ask(REBOOT_CHANNEL, big_endian(uint64_t(std::time(nullptr)), 8));
    return "";
}

static std::string reboot(Peer& peer, const Words&) {
    peer.send(REBOOT_CHANNEL, "REBOOT"s + '\0');
    peer.wait_until_read(REBOOT_CHANNEL);
    return "";
}

// ---- The wall

static std::string change(Peer& peer, const char* method, const std::string& members) {
    // For requests whose result says nothing of use. A refusal still reaches the caller as an
    // exception.
    rpc_result(peer, method, "{" + members + "}");
    return "";
}

static std::string layout(Peer& peer, const Words& w) {
    const std::string output = member("output_id", w[1]);
    if (w.size() == 2) return rpc_result(peer, "get.output.layout", "{" + output + "}") + "\n";
    // The word is tried as the name of a standard layout first: 2x2 becomes layout_2x2.json in
    // that folder. If there is no such file, the word is taken as a path.
    const std::string standard = DEFAULT_LAYOUTS "/layout_" + w[2] + ".json";
    std::string text = read_json(std::filesystem::exists(standard) ? standard : w[2]);
    try {
        // The text of the file goes in unparsed, as the value of the last member, so the card is
        // the one to judge its JSON. The two codes below are turned into advice for whoever wrote
        // the file.
        change(peer, "set.output.layout", output + R"(,"scale":2,"layout":)" + text);
    } catch (const RpcError& error) {
        constexpr int PARSE_ERROR = -32700, INVALID_REQUEST = -32600;
        if (error.code == INVALID_REQUEST) refuse(w[2] + " is too long: a layout has less than 128 KB.");
        if (error.code == PARSE_ERROR)
            refuse(error.what() + "; a string has over 95 bytes, or this shows the place: jq . "s + w[2]);
        throw;
    }
    // Serves the comparison below, since the layout has been sent by now. A file with "{ }" and a
    // line end shrinks to "{}", which clears the output on purpose and earns no warning.
    std::erase_if(text, [](char c) { return std::isspace(c); });
    if (text != "{}" && rpc_result(peer, "get.output.layout.windows", "{" + output + "}") == "[]")
        warn(w[2] + " has no windows.");
    return "";
}

static std::string source(Peer& peer, const Words& w) {
    return change(
        peer, "set.output.layout.window.input",
        member("output_id", w[1]) + "," + member("window_id", w[2]) + "," + member("input_id", w[3]));
}

static std::string name(Peer& peer, const Words& w) {
    // The text is free, so json_string() has to make a JSON value of it, while numbers go through
    // member(), which lets nothing but digits pass.
    return change(peer, "set.input.name", member("input_id", w[1]) + R"(,"name":)" + json_string(w[2]));
}

// Joins the pieces in the order of their arrival, as one text may be spread over several messages.
// Carriage returns are dropped.
static std::string all_of(const std::vector<Peer::Message>& messages) {
    std::string texts;
    for (const Peer::Message& message : messages) texts += message.data;
    std::erase(texts, '\r');
    return texts;
}

static std::string rpc(Peer& peer, const Words& w) {
    // Without a third word the parameters are an empty object. A word that starts with a brace is
    // the JSON itself, and another is the path of a file that holds it.
    const std::string params = w.size() < 3 ? "{}" : w[2].starts_with('{') ? w[2] : read_json(w[2]);
    const std::string texts =
        all_of(peer.ask_in_chunks(RPC_CHANNEL, {RPC_REQUEST, rpc_request(w[1], params)}));
    // Throws if the reply is an error. Otherwise the whole reply is printed as it came, not just
    // its result.
    rpc_check(texts);
    return texts;
}

static std::string updates(Peer& peer, const Words&) {
    return all_of(peer.ask_in_chunks(RPC_CHANNEL, {RPC_POLL, ""}));
}

// ---- Labels and tallies

static std::string tally(Peer& peer, const Words& w) {
    static constexpr struct {
        const char* name;
        uint8_t lamps;
    } tallies[] = {{"red", RED_LAMP}, {"green", GREEN_LAMP}, {"off", 0}};
    // The colour is looked up before anything is sent, so a misspelt one changes nothing on the
    // card.
    const uint8_t lamps = choose(tallies, w[2]).lamps;
    rpc_result(peer, "get.input.name", "{" + member("input_id", w[1]) + "}");  // refuses one that isn't there
    umd_light(peer, uint8_t(number(w[1])), lamps);
    return "";
}

// Over TCP a packet follows DLE STX, and has its own DLEs doubled.
static std::string unwrapped(const std::string& bytes) {
    constexpr char DLE = '\xFE', STX = 2;
    // A file that does not begin with this pair holds bare packets, in which a doubled FE is plain
    // data and must stay.
    if (!bytes.starts_with(std::string{DLE, STX})) return bytes;
    std::string packets;
    for (size_t at = 0; at < bytes.size(); ++at) {
        const char next = at + 1 < bytes.size() ? bytes[at + 1] : 0;
        // The bytes FE 02 04 00 FE FE 01 become 04 00 FE 01: the first pair is skipped whole, and
        // the second leaves one of its two bytes. An FE before any other byte, or at the very end,
        // is kept.
        const bool escaped = bytes[at] == DLE && (next == DLE || next == STX);
        at += escaped;
        if (!escaped || next == DLE) packets += bytes[at];
    }
    return packets;
}

static std::string feed(Peer& peer, const Words& w) {
    static constexpr struct {
        const char* name;
        uint8_t code;
        size_t packet;  // 0: each begins with the number of its other bytes
    } protocols[] = {{"tsl3.1", TSL_3_1, 18},
                     {"tsl4.0", TSL_4_0, 22},
                     {"tsl5.0", TSL_5_0, 0},
                     {"imagevideo", IMAGE_VIDEO, 4000}};
    const auto& protocol = choose(protocols, w[1]);
    std::string bytes = read_file(w[2]);
    if (protocol.code == TSL_5_0) bytes = unwrapped(bytes);
    umd_configure(peer, TSL_3_1, protocol.code);
    for (size_t at = 0, size; at < bytes.size(); at += size) {
        // For tsl5.0 the count is in two bytes, low byte first, and leaves itself out: 04 00 means
        // a packet of 6 bytes. A lone last byte is paired with the string's closing null, which
        // may be read. The size is at least 2, so the loop always moves on.
        size = protocol.packet ? protocol.packet : 2 + (uint8_t(bytes[at]) | uint8_t(bytes[at + 1]) << 8);
        // substr() stops at the end of the file, so a last packet that is cut short is sent as
        // short as it is.
        umd_send(peer, 2, bytes.substr(at, size));
    }
    return "";
}

// ---- Files

static std::string ls(Peer& peer, const Words& w) {
    std::string list;
    for (const std::string& file : file_list(peer, w.size() > 1 ? w[1] : "/")) list += file + "\n";
    return list;
}
static std::string get(Peer& peer, const Words& w) try {
    // The card's file is read before write_file() is entered, so a failed fetch leaves a local
    // file of that name untouched.
    return write_file(w.size() > 2 ? w[2] : base_name(w[1]), file_read(peer, w[1]));
} catch (const std::runtime_error& error) {
    // command_of() sends a word here when it names no object. With a dot or slash it was surely
    // meant as a file; without one it may be a misspelt object, so the message mentions those too.
    if (w[1].find_first_of("./") != std::string::npos) throw;
    refuse(error.what() + " Nor is that an object; ./talk objects lists those."s);
}
static std::string put(Peer& peer, const Words& w) {
    // Without a name the file loses its local directories: pictures/a.bmp is stored as a.bmp.
    file_write(peer, w.size() > 2 ? w[2] : base_name(w[1]), read_file(w[1]));
    return "";
}
static std::string rm(Peer& peer, const Words& w) {
    if (!file_remove(peer, w[1])) refuse("The card can't remove " + w[1] + ".");
    return "";
}

static void expect_picture(const std::string& name, const std::string& file, unsigned max_pixels) {
    // Indexed by mv::bmp_fault, so the texts must keep the order of its values. Zero means no
    // fault, and its empty text is not used.
    static constexpr const char* why[] = {
        "",
        "it ends too early",
        "it is no BMP with 24 or 32 bits a pixel",
        "its lines run from top to bottom",
        "it has no pixels",
        "it has too many pixels",
    };
    const auto* const bytes = reinterpret_cast<const uint8_t*>(file.data());
    if (const mv::bmp_fault fault = mv::bmp_judge(bytes, file.size(), max_pixels))
        refuse("The card can't show "s + name + ": " + why[fault] + ".");
}

static void expect_font(const std::string& name, const std::string& file) {
    FT_Library library;
    FT_Face face;
    FT_Init_FreeType(&library);
    const auto* const bytes = reinterpret_cast<const FT_Byte*>(file.data());
    // The face is looked at only if it could be opened, and before the library is closed. FreeType
    // reads from the given bytes without copying them, so the file must outlive the face. Fonts
    // made of bitmaps alone are refused.
    const bool is_font =
        !FT_New_Memory_Face(library, bytes, FT_Long(file.size()), 0, &face) && FT_IS_SCALABLE(face);
    FT_Done_FreeType(library);  // and its faces
    if (!is_font) refuse("The card can't show "s + name + ": it is no font.");
}

static std::string load(Peer& peer, const Words& w) {
    constexpr unsigned PIXELS = mv::ImageManifest::MAX_PIXELS,
                       BACKGROUND_PIXELS = mv::Background::MAX_WIDTH * mv::Background::MAX_HEIGHT;
    static constexpr struct {
        const char *name, *listing;
        unsigned slots, max_pixels;  // 0: it holds no pictures
    } kinds[] = {{"font_", "get.fonts", 12, 0},
                 {"background_", "get.backgrounds", 8, BACKGROUND_PIXELS},
                 {"image_", "get.images", 8, PIXELS},
                 {"video_loss_", "get.video.loss.images", 8, PIXELS}};
    // In video_loss_3 the last underscore is at 10, so digits is 11, the kind is "video_loss_" and
    // the slot is 3. Without an underscore npos + 1 wraps to 0, and choose() gets the whole word
    // and refuses it.
    const size_t digits = w[1].rfind('_') + 1;
    const auto& kind = choose(kinds, w[1].substr(0, digits ? digits : w[1].size()));
    const unsigned slot = number(w[1].substr(digits));
    if (slot < 1 || slot > kind.slots) refuse(formatted("There are %s1 to %u.", kind.name, kind.slots));
    const std::string file = read_file(w[2]);
    // A wrong file is refused here with its reason, before anything is sent to the card.
    kind.max_pixels ? expect_picture(w[2], file, kind.max_pixels) : expect_font(w[2], file);
    const std::string digest = slot_load(peer, kind.name + std::to_string(slot), file);
    // The listing is searched for this exact text, slot and checksum together, so an older file in
    // the slot does not pass for the new one. It relies on the card writing these members in this
    // order and without blanks.
    const std::string listed = formatted(R"({"slot":%u,"checksum":"%s"})", slot, digest.c_str());
    wait_until(peer, "The card does not take that file.",
               [&] { return rpc_result(peer, kind.listing).find(listed) != std::string::npos; });
    return digest + "\n";
}

// ---- Pictures

static std::string capture(Peer& peer, const Words& w) {
    // The output's number is checked here, before the old picture is removed.
    const std::string made = "cap_000.bmp", command = formatted("capture_%u", number(w[1]));
    const auto wait_until_idle = [&] {
        wait_until(peer, "The capture does not end.",
                   [&] { return !site_command(peer, "getcapturestatus").starts_with("Busy"); });
    };
    // A capture that somebody else has started must end first, or its status would be taken for
    // that of this one.
    wait_until_idle();
    // The name is the same each time. With the old file gone, one that is listed afterwards must
    // be new. Often there is none to remove, so the result is ignored.
    file_remove(peer, made);
    if (const std::string reply = site_command(peer, command, "single"); !reply.starts_with("Initiating"))
        refuse(reply);
    wait_until_idle();
    // Being idle again does not prove success, so the listing decides.
    if (std::ranges::count(file_list(peer, "/"), made) == 0) refuse("The card has no room for the picture.");
    return write_file(w[2], file_read(peer, made));
}

static std::string save_thumbnail(Peer& peer, const Words& w) {
    constexpr unsigned WIDTH = 320, HEIGHT = 180, PIXELS = 54;  // rows of that width have no padding
    // Inputs count from 1 in a command but from 0 in thumbnail().
    std::string file = thumbnail(peer, number(w[1]) - 1, WIDTH, HEIGHT);
    // Exchanges the first and third colour byte of each pixel, since BMP keeps blue first. A row
    // has 320 * 3 = 960 bytes, a multiple of 4, so the pixels follow each other without gaps from
    // byte 54 on.
    for (size_t at = PIXELS; at + 2 < file.size(); at += 3) std::swap(file[at], file[at + 2]);
    return write_file(w[2], file);
}

// ---- The commands

struct Command {
    // The arguments are more than help: command_of() counts their blanks and brackets. A new row
    // needs single blanks between arguments and one opening bracket for each that may be left out.
    const char *name, *arguments;  // those in brackets may be left out
    std::string (*run)(Peer& peer, const Words& words);
    const char* text;
};
// clang-format off
static constexpr Command commands[] = {
    {"layout",    "OUTPUT [FILE]",       layout,   "sends a layout, or demo, fullscreen, 2x2, 3x3, 4x4; else prints it"},
    {"source",    "OUTPUT WINDOW INPUT", source,   "switches a window to another input"},
    {"name",      "INPUT TEXT",          name,     "names an input"},
    {"tally",     "INPUT red|green|off", tally,    "lights its tally"},
    {"feed",      "PROTOCOL FILE",       feed,     "sends a mixer's bytes: tsl3.1, tsl4.0, tsl5.0 or imagevideo"},
    {"rpc",       "METHOD [PARAMS]",     rpc,      "any JSON-RPC request; PARAMS is a JSON object or a file"},
    {"updates",   "",                    updates,  "prints what has changed on the card since the last time"},
    {"objects",   "[WORD]",              list_objects, "lists the management objects, or those with WORD in their name"},
    {"get",       "OBJECT [INDEX]...",   get_object, "reads one, by its name or number; indexes count from 0"},
    {"set",       "OBJECT [INDEX]... VALUE", set_object, "sets one"},
    {"alarms",    "[TEXT]",              list_alarms, "lists the alarms that stand, or those with TEXT in their line"},
    {"ls",        "[DIRECTORY]",         ls,       "lists the files on the CompactFlash card"},
    {"get",       "NAME [FILE]",         get,      "fetches one"},
    {"put",       "FILE [NAME]",         put,      "puts one there"},
    {"rm",        "NAME",                rm,       "removes one"},
    {"load",      "SLOT FILE",           load,     "loads font_N, background_N, image_N or video_loss_N"},
    {"capture",   "OUTPUT FILE",         capture,  "saves what an output shows as a BMP file"},
    {"thumbnail", "INPUT FILE",          save_thumbnail, "saves a small picture of an input as a BMP file"},
    {"time",      "",                    set_time, "sets the wall's clocks by the clock chip: twice, if over ten minutes wrong"},
    {"reboot",    "",                    reboot,   "starts the card again"},
    {"text",      "TEXT",                text,     "prints TEXT on the card's console"},
    {"regions",   "",                    regions,  "lists the memory that both cores share"},
};
// clang-format on

static const Command* command_of(const Words& words) {
    for (const Command& command : commands) {
        const std::string_view arguments = command.arguments;
        // "OUTPUT [FILE]" has one blank and one bracket: at most 3 words with the command itself,
        // and at least 2. Dots lift the upper limit. No pattern allows fewer than one word, so an
        // empty command fits nowhere and words[0] is not touched.
        const size_t most = arguments.empty() ? 1 : 2 + size_t(std::ranges::count(arguments, ' '));
        const size_t least = most - size_t(std::ranges::count(arguments, '['));
        const bool fits =
            words.size() >= least && (words.size() <= most || arguments.find("...") != arguments.npos);
        if (!fits || words[0] != command.name) continue;
        // There are two rows named get, and the one for objects must come first. It is passed over
        // if the word names no object, and the search goes on to the one for files.
        if (command.run != get_object || names_object(words[1])) return &command;  // else it is a file
    }
    return nullptr;
}

bool talk_knows(const Words& command) { return command_of(command); }

std::string talk(Peer& peer, const Words& words) {
    const Command* const command = command_of(words);
    // Covers a wrong number of arguments as well as an unknown name, as command_of() does not tell
    // them apart.
    if (!command) refuse("There is no such command, or it has other arguments.");
    return command->run(peer, words);
}

Turn::Turn(board::CoreLink& link) : _link(link) {
    constexpr unsigned SILENT_MS = 3000;
    // Tries about every millisecond and doesn't give up. The warning comes once, after some three
    // seconds.
    for (unsigned ms = 0; !link.take_turn(); ++ms) {
        if (ms == SILENT_MS) warn("Waiting: another ./talk, or the card's start file, is not done yet.");
        usleep(1000);
    }
}

std::string talk_to(const std::string& folder, const Words& command) {
    if (!board::CoreLink::is_up(folder)) refuse("No card is running there; ./run starts one.");
    board::CoreLink link(folder, board::CoreLink::JOIN);
    // Held until the function is left, also by an exception. Locals go in reverse order, so the
    // peer goes first, then the turn, and the link that both use goes last.
    const Turn turn(link);
    Peer peer(link);
    peer.take_over();
    const std::string answer = talk(peer, command);
    peer.leave();
    return answer;
}

std::string talk_help(const Words& words) {
    std::string all, asked;
    for (const Command& c : commands) {
        const std::string line = formatted("  %-9s %-23s  %s\n", c.name, c.arguments, c.text);
        all += line;
        // A name with two rows, such as get, gives both lines. An unknown word gives the whole
        // list.
        if (!words.empty() && words[0] == c.name) asked += line;
    }
    if (!asked.empty()) return asked;
    return "Talks to the card that ./run has started, as the processor's other core does.\n"
           "./talk [--card DIR] COMMAND; outputs and inputs count from 1.\n" +
           all;
}

}  // namespace tools
