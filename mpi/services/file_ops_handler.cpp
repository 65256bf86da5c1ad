#include "mpi/services/file_ops_handler.h"

#include <cstring>
#include <utility>

#include "layout/layout_mgr.h"
#include "layout/resources/resource_slots.h"
#include "lib/output/output_capture.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

enum operation_t : u8 { OPEN_DIR, CLOSE_DIR, READ_DIR, OPEN, CLOSE, DELETE, READ, SIZE, WRITE, SITE };
enum status_t : u8 {
    DONE,
    NOT_OPENED,
    NOT_CLOSED,
    NO_ENTRY,
    NOT_DELETED,
    NOT_READ,
    NOT_WRITTEN = 7,
    FONT_LOCKED
};

constexpr u32 REPLY_BYTES = ProtShmPacket::REPLY_BYTES, COMMAND_BYTES = 32;

static u32 number_behind(const char* key, const char* text) {
    const char* const found = std::strstr(text, key);
    return found ? strtoul(found + std::strlen(key), nullptr, 10) : 0;
}

// ---- Files

void FileOpsHandler::init() {
    _mutex.reset();
    _filesys.init(&_mutex);
    _filesys.addFile(&_file);
    _filesys.addDir(&_dir);
    _fontHeld = false;
}

bool FileOpsHandler::procureFontFile(const char* path) {
    const char* const prefix = RESOURCE_KINDS[LayoutEvent::FONT].prefix;
    if (!str_starts_with(path, prefix)) return true;
    _fontSlot = number_behind(prefix, path) - 1;
    if (_fontSlot >= FontManager::NUM_SLOTS) return true;
    return _fontHeld = FontManager::procure(_fontSlot);
}

void FileOpsHandler::releaseFontFile() {
    if (std::exchange(_fontHeld, false)) FontManager::release(_fontSlot);
}

u8 FileOpsHandler::openFile(char mode, const char* path) {
    if (_file.is_open()) return NOT_OPENED;
    if (!procureFontFile(path)) return FONT_LOCKED;
    if (!_filesys.openFile(path, mode)) {
        releaseFontFile();
        return NOT_OPENED;
    }
    _file.rdbuf()->setbuf(_buffer, sizeof _buffer);
    return DONE;
}

u8 FileOpsHandler::closeFile() {
    const int failed = _file.close();
    releaseFontFile();
    return failed ? NOT_CLOSED : DONE;
}

u8 FileOpsHandler::readFile(ProtShmPacket& packet) {
    if (!_file.is_open()) return NOT_READ;
    packet.replyLength = u16(_file.read(packet.reply, min<u32>(load_be16(packet.data), REPLY_BYTES)));
    return DONE;
}

u8 FileOpsHandler::writeFile(ProtShmPacket& packet) {
    if (!_file.is_open()) return NOT_WRITTEN;
    store_be16(packet.reply, u16(_file.write(packet.data, packet.length)));
    packet.replyLength = 2;
    return DONE;
}

static u8 reply_is_text(ProtShmPacket& packet) {
    packet.replyLength = u16(std::strlen(reinterpret_cast<char*>(packet.reply)) + 1);
    return DONE;
}

u8 FileOpsHandler::readDirectory(ProtShmPacket& packet) {
    cf_dirent entry = {};
    if (_dir.read(&entry) < 1) return NO_ENTRY;
    strrcpy(reinterpret_cast<char*>(packet.reply), entry.name, REPLY_BYTES);
    return reply_is_text(packet);
}

static void print_operation(const ProtShmPacket& packet) {
    switch (packet.argument) {
        // clang-format off
        case OPEN_DIR:  kprintf("FTP OPEN DIR[%s]\n", packet.text()); break;
        case CLOSE_DIR: puts("FTP CLOSE DIR"); break;
        case READ_DIR:  puts("FTP GET DIRENT"); break;
        case OPEN:      kprintf("FTP OPEN FILE[%s]\n", packet.text(1)); break;
        case CLOSE:     puts("FTP CLOSE FILE"); break;
        case DELETE:    kprintf("FTP DELETE FILE[%s]\n", packet.text()); break;
        case SIZE:      puts("FTP READ FILE SIZE"); break;
        case WRITE:     kprintf("FTP WRITE FILE[%d]\n", packet.length); break;
        case SITE:      puts("FTP SITE COMMAND"); break;
            // clang-format on
    }
}

u8 FileOpsHandler::handle(ProtShmPacket& packet) {
    if (packet.print) print_operation(packet);
    switch (packet.argument) {
        case OPEN_DIR:
            return _filesys.openDirectory(packet.text()) ? DONE : NOT_OPENED;
        case CLOSE_DIR:
            return _dir.close() ? NOT_CLOSED : DONE;
        case READ_DIR:
            return readDirectory(packet);
        case OPEN:
            return openFile(char(packet.data[0]), packet.text(1));
        case CLOSE:
            return closeFile();
        case DELETE:
            return _filesys.removeFile(packet.text()) ? NOT_DELETED : DONE;
        case READ:
            return readFile(packet);
        case SIZE:
            store_be32(packet.reply, _file.is_open() ? _file.size() : 0);
            packet.replyLength = 4;
            return DONE;
        case WRITE:
            return writeFile(packet);
        case SITE: {
            char command[COMMAND_BYTES + 1];
            strrcpy(command, packet.text(), sizeof command);
            siteCommand(command, packet.text(COMMAND_BYTES), reinterpret_cast<char*>(packet.reply));
            return reply_is_text(packet);
        }
    }
    return DONE;
}

// ---- Site commands

static void reload_slot(u32 kind, u32 slot) {
    const ResourceKind& resource = RESOURCE_KINDS[kind];
    LayoutEvent event = {kind, slot, {}, {}};
    resource.getInfo(slot, event.before);
    resource.reload(slot);
    resource.getInfo(slot, event.after);
    LayoutMgr::broadcastEvent(event);
}

static void reload(const char* name, char* reply) {
    strrcpy(reply, "Unknown resource\n", REPLY_BYTES);
    for (u32 kind = 0; kind < std::size(RESOURCE_KINDS); ++kind) {
        if (!str_starts_with(name, RESOURCE_KINDS[kind].prefix)) continue;
        const u32 slot = number_behind(RESOURCE_KINDS[kind].prefix, name) - 1;
        if (slot >= RESOURCE_KINDS[kind].slots) return;
        const bool font = kind == LayoutEvent::FONT;
        if (font && !FontManager::procure(slot))
            return (void)ksnprintf(reply, REPLY_BYTES, "Font %s locked!", name);
        reload_slot(kind, slot);
        if (font) FontManager::release(slot);
        ksnprintf(reply, REPLY_BYTES, "Reloaded %s", name);
    }
}

static const char* capture_obstacle() {
    return output_capture_busy()        ? "Busy: capture in progress"
           : output_capture_encrypted() ? "Capture Disabled: Outputs are Encrypted"
                                        : nullptr;
}

static void set_crop(const char* options, char* text, u32 size) {
    constexpr const char* keys[] = {"y1_", "y2_", "x1_", "x2_"};
    u32 edges[4];
    char texts[4][5];
    for (u32 i = 0; i < 4; ++i) {
        edges[i] = number_behind(keys[i], options);
        strrcpy(texts[i], i % 2 && !edges[i] ? "End" : number_text(edges[i]).text, sizeof texts[i]);
    }
    output_capture_set_crop(edges[0], edges[1], edges[2], edges[3]);
    ksnprintf(text, size, "y1=%s y2=%s x1=%s x2=%s", texts[0], texts[1], texts[2], texts[3]);
}

static void capture(u32 output, const char* options, char* reply) {
    const bool ntp = std::strstr(options, "NTP"), bypass = std::strstr(options, "NORGB");
    const bool burst = str_starts_with(options, "burst_");
    const u32 frames = burst ? number_behind("burst_", options) : 0;
    const char* const prefix = bypass ? "Bypassing RGB conv. " : "";
    char crop[40];
    output_capture_set_ntp_mark(ntp);
    output_capture_set_bypass_rgb(bypass);
    set_crop(options, crop, sizeof crop);
    if (!burst && !std::strstr(options, "single")) return;
    output_capture_request(output, burst, frames);
    if (!output_capture_busy())
        strrcpy(reply, "Capture refused", REPLY_BYTES);
    else if (burst)
        ksnprintf(reply, REPLY_BYTES, "%sInitiating %u frame burst capture marked %s, crop values:%s", prefix,
                  frames, ntp ? "with NTP timestamps with crop values " : "by capture order", crop);
    else
        ksnprintf(reply, REPLY_BYTES, "%sInitiating single frame capture marked %s, crop values:%s", prefix,
                  ntp ? "with NTP timestamp with crop values " : "by capture order", crop);
}

void FileOpsHandler::siteCommand(const char* command, const char* parameter, char* reply) {
    const char* const obstacle = capture_obstacle();
    const auto say = [&](const char* text) { strrcpy(reply, text, REPLY_BYTES); };
    say("");
    if (!std::strcmp(command, "reload"))
        reload(parameter, reply);
    else if (str_starts_with(command, "capture_"))
        obstacle ? say(obstacle) : capture(number_behind("capture_", command), parameter, reply);
    else if (!std::strcmp(command, "getcapturestatus"))
        say(obstacle ? obstacle : "No active captures");
    else
        say("Unknown command");
}

}  // namespace mv
