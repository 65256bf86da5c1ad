#include "qosl/util/sem_preset.h"

#include <cstring>
#include <iterator>

#include "lib/util/log/mlog.h"
#include "lib/util/number.h"
#include "lib/util/unicode/hex_text.h"
#include "qosl/writer.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

const token_t* symbols[688];  // of all handlers
bool symbols_filled = false;

constexpr u16 MESSAGE_OBJECT = 8, MESSAGE_VIDEO = 0xFFF0, MESSAGE_VGPI_LIST = 56, MESSAGE_TALLY_LIST = 67;
constexpr u16 CODE_VIDEO = 255, NO_CODE = 0xFFFF;

enum window_state : s32 { IN_ROOT, IN_MONITOR, IN_CLOCK, IN_LABEL = 4, IN_AUDIO = 7, IN_SUBTITLE_MON = 10 };

constexpr struct {
    s32 state;
    bool has_hook;
} WINDOWS[] = {
    // by type
    {IN_MONITOR, false},
    {IN_CLOCK, true},
    {IN_LABEL, true},
    {5, true},  // image
    {6, true},  // ticker
    {IN_AUDIO, false},
    {9, true},  // sticky note
    {IN_SUBTITLE_MON, false},
    {11, true},  // table
    {IN_ROOT, false},
};

constexpr struct {
    s32 state;
    u32 type;
    u16 code;
} SUBCOMPONENTS[] = {
    {IN_ROOT, PRESET_BACKGROUND, 2},
    {IN_ROOT, PRESET_SEVERITY, 1},
    {IN_MONITOR, PRESET_FAULT, 3},
    {IN_MONITOR, PRESET_UMD, 8},
    {IN_MONITOR, PRESET_LEVEL_BAR, 1},
    {IN_MONITOR, PRESET_PHASE_BAR, 2},
    {IN_MONITOR, PRESET_TALLY, 9},
    {IN_MONITOR, PRESET_VIDEO, CODE_VIDEO},
    {IN_MONITOR, PRESET_GENERIC_LABEL, 10},
    {IN_MONITOR, PRESET_GPO, 11},
    {IN_MONITOR, PRESET_DOLBY_META, 12},
    {IN_MONITOR, PRESET_ASI_SD, 13},
    {IN_MONITOR, PRESET_AMOL_DATA, 14},
    {IN_MONITOR, PRESET_SUR_SOUND, 15},
    {IN_MONITOR, PRESET_STICKY_NOTE_COMP, 16},
    {IN_CLOCK, PRESET_ACLOCK, 1},
    {IN_CLOCK, PRESET_DCLOCK, 2},
    {IN_CLOCK, PRESET_LABEL, 4},
    {IN_LABEL, ~0u, NO_CODE},  // has none
    {IN_AUDIO, PRESET_AUDIO_LABEL, 2},
    {IN_AUDIO, PRESET_LEVEL_BAR, 1},
    {IN_AUDIO, PRESET_SUR_SOUND, 4},
    {IN_AUDIO, PRESET_AUDIO_FAULT, 3},
    {IN_SUBTITLE_MON, PRESET_VIDEO, CODE_VIDEO},
    {IN_SUBTITLE_MON, PRESET_SUBTITLE_INFO, 1},
};

constexpr struct {
    u32 type;
    u16 message;
} DATA[] = {
    {PRESET_TRIGGER, 24},  {PRESET_AUDIO_TRIGGER, 62}, {PRESET_FONT, 16},    {PRESET_COLOR, 17},
    {PRESET_TEXT_FMT, 23}, {PRESET_BORDER, 18},        {PRESET_BG_MODE, 19},
};

enum group { WINDOW, SUBCOMPONENT, SEVERITY, DATA_OBJECT, STREAM, ILLEGAL };

group group_of(const token_t* type) {
    if (!type) return ILLEGAL;
    for (const auto& data : DATA) {
        if (data.type == type->id) return DATA_OBJECT;
    }
    switch (type->id) {
        case PRESET_GENERIC_LABEL:
        case PRESET_DOLBY_META:
        case PRESET_ASI_SD:
        case PRESET_AMOL_DATA:
        case PRESET_SUR_SOUND:
        case PRESET_GPO:
        case PRESET_BACKGROUND:
            return SUBCOMPONENT;
        case PRESET_SEVERITY:
            return SEVERITY;  // begins like a subcomponent, ends like data
        case PRESET_STREAM:
        case PRESET_DEST_FOLLOW:
            return STREAM;
    }
    return type->id <= PRESET_ROOT ? WINDOW : type->id <= PRESET_SUBTITLE_INFO ? SUBCOMPONENT : ILLEGAL;
}

}  // namespace

int SemPreset::init(QoslWriter* writer) {
    message = {};
    message.windowMarker = -1;
    windowState = pendingDataType = -1;
    level = 0;
    inValidContext = false;
    _writer = writer;
    _started = 0;
    reset();
    setSymbolTable(symbols, u32(std::size(symbols)));
    if (!symbols_filled) {
        for (const token_t& name : PRESET_PROPERTIES) addToken(&name);
        for (const token_t& name : PRESET_TYPES) addToken(&name);
        symbols_filled = true;
    }
    return 0;
}

// ---- Objects begin.
void SemPreset::x_startDef() {
    const qosl_context_t* const c = currentContext();
    if (!c) {
        inValidContext = false;
        mlog_info("Strange.. starting NULL context\n");
        puts("Null context from SemPreset::x_startDef");
        return;
    }
    if (depth == _started) return;  // one object too many, which has no context
    _started = depth;
    inValidContext = true;
    const token_t* const type = findSymbol(c->type);
    switch (group_of(type)) {
        case WINDOW:
            if (type->id == PRESET_ROOT) {
                _writer->beginObject("obj", c->type, "", true);
            } else {
                writeHeader("obj", true);
            }
            startWindow(type->id);
            break;
        case SUBCOMPONENT:
        case SEVERITY:
            newSubcomponent(type->id, strtoul(c->name, nullptr, 10));
            writeHeader("obj", c->id == QOSL_STRING);
            break;
        case STREAM:
            stream = {};
            [[fallthrough]];
        case DATA_OBJECT:
            writeHeader("data", c->id == QOSL_STRING);
            pendingDataType = s32(type->id);
            break;
        case ILLEGAL:
            mlog_info("Entering Illegal Context\n");
            inValidContext = false;
    }
}

void SemPreset::writeHeader(const char* keyword, bool quoted) {
    const qosl_context_t* const c = currentContext();
    char name[sizeof c->name + 2];
    ksnprintf(name, sizeof name, "%s%s%s", quoted ? "\"" : "", c->name, quoted ? "\"" : "");
    _writer->beginObject(keyword, c->type, name, true);
}

void SemPreset::startWindow(u32 type) {
    message.subCode = 0;
    windowState = WINDOWS[type].state;
    if (type == PRESET_ROOT) message.windowMarker = 0;
    if (WINDOWS[type].has_hook) x_startWindow();
    if (type == PRESET_AUDIO_OBJ) {
        stream = {};
        x_stream();
    }
}

void SemPreset::newSubcomponent(u32 type, u32 value) {
    message.subValue = u16(value);
    message.subCode = NO_CODE;
    bool known = false;
    for (const auto& part : SUBCOMPONENTS) {
        if (part.state != windowState) continue;
        known = true;
        if (part.type == type) message.subCode = part.code;
    }
    if (!known) mlog_error("SemPreset::newSubcomponent: unknown window type(%d)\n", windowState);
}

// ---- Objects end.
void SemPreset::x_endDef() {
    const qosl_context_t* const c = currentContext();
    if (!c) {
        mlog_info("Strange.. ending NULL context\n");
        return;
    }
    const token_t* const type = findSymbol(c->type);
    switch (group_of(type)) {
        case WINDOW:
            _writer->endObject(true);
            send(MESSAGE_OBJECT, 1);
            windowState = message.windowMarker = -1;
            break;
        case SUBCOMPONENT:
            send(MESSAGE_OBJECT, 1);
            if (message.subCode == CODE_VIDEO) send(MESSAGE_VIDEO, 0);
            message.subValue = message.subCode = 0;
            _writer->endObject(true);
            break;
        case SEVERITY:
        case DATA_OBJECT:
            _writer->endObject(true);
            endDataObject();
            break;
        case STREAM:
            _writer->endObject(true);
            endStream(type->id);
            break;
        case ILLEGAL:
            mlog_info("Ending Illegal Context\n");
    }
    const qosl_context_t* const outer = parentContext();
    inValidContext = outer && group_of(findSymbol(outer->type)) != ILLEGAL;
    if (outer && !inValidContext) mlog_info("Re-entering Illegal Context\n");
    _started = depth - 1;
}

void SemPreset::endStream(u32 type) {
    if (type == PRESET_DEST_FOLLOW) {
        x_destFollow();
    } else if (windowState == IN_MONITOR) {
        x_stream();
    } else if (windowState == IN_AUDIO) {
        x_audioStream();
    }
    pendingDataType = -1;
}

void SemPreset::endDataObject() {
    if (pendingDataType == PRESET_TRIGGER) sendTriggerLists();
    for (const auto& data : DATA) {
        if (s32(data.type) == pendingDataType) message.type = data.message;
    }
    if (findContext(isBackground)) {
        x_backgroundData(message.type, message.flag, message.count);
    } else if (findContext(isSeverity)) {
        x_severityData();
    } else {
        x_message();
    }
    pendingDataType = -1;
}

void SemPreset::sendTriggerLists() {
    if (level < 2) {
        sendList(MESSAGE_VGPI_LIST, message.trigger.vgpiMask, 320);
        for (u32& mask : message.trigger.vgpiMask) mask = 0;
    }
    if (level < 3) sendList(MESSAGE_TALLY_LIST, &message.trigger.tallyMask, 8);
    if (level < 2) message.trigger.tallyMask &= ~0xFFu;
}

// The numbers of the bits that are set, in a message of their own.
void SemPreset::sendList(u16 type, const u32* mask, u32 bits) {
    u32 list[32] = {}, count = 0;
    for (u32 bit = 0; bit < bits; ++bit) {
        if (!(mask[bit / 32] >> bit % 32 & 1)) continue;
        if (count == std::size(list)) {
            puts("Error: numOfVGPIs exceeds limit");
        } else {
            list[count++] = bit;
        }
    }
    if (!count) return;
    const preset_message saved = message;  // the list lies over the masks
    message.type = type;
    message.count = count;
    memcpy(message.list, list, sizeof list);
    x_message();
    message = saved;
}

void SemPreset::send(u16 type, u32 flag) {
    message.type = type;
    message.flag = flag;
    x_message();
}

// ---- Properties and commands.
void SemPreset::x_assign(const token_t* name, const token_t*, const token_t* value) {
    const token_t* const known = findSymbol(name->text);
    if (!known) {
        puts("No token in SemPreset::x_assign");
    } else if (preset_property_is_text(known->id)) {
        _writer->writeString(name->text, value->text, true);
    } else {
        char text[sizeof value->text + 1];
        ksnprintf(text, sizeof text, "%s%s", value->id == QOSL_HEX ? "&" : "", value->text);
        _writer->writeAssign(name->text, text, true);
    }
}

void SemPreset::x_command(const char* argument) {
    const char* const name = popToken();
    if (name && !strcmp(name, "wait")) sleep_ms(strtoul(argument, nullptr, 10));
}

// ---- Helpers for subclasses.
int SemPreset::findObjectType(const char* name) {
    return findName(name, PRESET_TYPES, u32(std::size(PRESET_TYPES)));
}

bool SemPreset::isBackground(const qosl_context_t* c) { return findObjectType(c->type) == PRESET_BACKGROUND; }
bool SemPreset::isSeverity(const qosl_context_t* c) { return findObjectType(c->type) == PRESET_SEVERITY; }
bool SemPreset::isFault(const qosl_context_t* c) { return findObjectType(c->type) == PRESET_FAULT; }

int SemPreset::readList(const char* text) {
    return readList(text, message.list, s32(std::size(message.list)));
}

int SemPreset::readList(const char* text, u32* output, int maximum) {
    memset(output, 0, u32(maximum) * sizeof *output);
    return min(hex_text_to_ustr(text, output, maximum), maximum);
}

}  // namespace mv
