// Reading a request, and the frames of what answers it. The methods are in json_rpc_methods.cpp.
#include "layout/rpc/json_rpc.h"

#include <cstring>
#include <utility>

#include "layout/documents/window_writer.h"
#include "layout/layout_mgr.h"
#include "layout/resources/resource_slots.h"
#include "lib/util/digests/bytes32.h"
#include "lib/util/number.h"
#include "lib/util/unicode/utf8.h"
#include "sw/standards/raster_std.h"
#include "zyk/kprintf.h"

namespace mv {

// clang-format off
static constexpr RpcKey keys[RPC_KEYS] = {
    {{RPC_ID, "id"},                             RpcKey::REQUEST, RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_METHOD, "method"},                     RpcKey::REQUEST, RpcKey::TEXT,     RpcKey::CLEARED},
    {{RPC_PARAMS, "params"},                     RpcKey::REQUEST, RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_OUTPUT_ID, "output_id"},               RpcKey::PARAMS,  RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_SCALE, "scale"},                       RpcKey::PARAMS,  RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_WINDOW_ID, "window_id"},               RpcKey::PARAMS,  RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_INPUT_ID, "input_id"},                 RpcKey::PARAMS,  RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_AUDIO_OUTPUT_ID, "audio_output_id"},   RpcKey::PARAMS,  RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_TEXT, "text"},                         RpcKey::PARAMS,  RpcKey::TEXT,     RpcKey::CLEARED},
    {{RPC_REFRESH_RATE, "refresh_rate"},         RpcKey::PARAMS,  RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_RESOLUTION_ID, "resolution_id"},       RpcKey::PARAMS,  RpcKey::UNSIGNED, RpcKey::CLEARED},
    {{RPC_X_OFFSET, "x_offset"},                 RpcKey::PARAMS,  RpcKey::SIGNED,   RpcKey::KEPT},
    {{RPC_Y_OFFSET, "y_offset"},                 RpcKey::PARAMS,  RpcKey::SIGNED,   RpcKey::KEPT},
    {{RPC_WIDTH, "width"},                       RpcKey::PARAMS,  RpcKey::SIGNED,   RpcKey::KEPT},
    {{RPC_HEIGHT, "height"},                     RpcKey::PARAMS,  RpcKey::SIGNED,   RpcKey::KEPT},
    {{RPC_NAME, "name"},                         RpcKey::PARAMS,  RpcKey::TEXT,     RpcKey::CLEARED},
};
// clang-format on
const RpcKey& rpcKey(u32 key) { return keys[key]; }

void JsonRpc::init() {
    std::memset(_slots, 0, sizeof _slots);
    setSymbolTable(_slots, std::size(_slots));
    for (const RpcKey& key : keys) addToken(&key.token);
}

// ---- Reading

void JsonRpc::startDocument() {
    for (const RpcKey& key : keys)
        if (key.next == RpcKey::CLEARED) _request.number[key.token.id] = 0;
    _request.number[RPC_RESOLUTION_ID] = RASTERS;
    _request.method[0] = _request.text[0] = _request.name[0] = _notification[0] = _further[0] = 0;
    _request.objectLength = _copyDepth = _notificationLength = 0;
    _inParams = false;
}

// An id that is no whole number becomes one that nothing has. Those of outputs and inputs may be 0 or null.
static u32 readNumber(u32 key, json_token_t value, u32 number) {
    char* const point = std::strchr(value.text, '.');
    if (point && !point[1 + std::strspn(point + 1, "0")]) *point = 0;  // some languages write 7 as 7.0
    const bool isNumber = value.id == JSON_NUMBER;
    if (key == RPC_WINDOW_ID) return isNumber ? LayoutMgr::readId(value.text) : 0;
    const bool isId = key == RPC_OUTPUT_ID || key == RPC_INPUT_ID;
    const bool isWhole = isNumber ? !std::strpbrk(value.text, ".eE") : value.id == JSON_NULL;
    return isId && !isWhole ? UINT32_MAX : number;
}

void JsonRpc::onPair(const json_token_t* name, const json_token_t* value, u32 number) {
    if (_copyDepth)
        return value->id == JSON_STRING ? _copy.writeString(name->text, value->text)
                                        : _copy.writeInt(name->text, int(number));
    const json_token_t* const key = findToken(name);
    if (!key || _inParams != (keys[key->id].place == RpcKey::PARAMS)) return;
    _request.number[key->id] = readNumber(key->id, *value, number);
    if (key->id == RPC_METHOD) utf8_copy(_request.method, value->text, sizeof _request.method);
    if (key->id == RPC_TEXT) utf8_copy(_request.text, value->text, sizeof _request.text);
    if (key->id == RPC_NAME) utf8_copy(_request.name, value->text, sizeof _request.name);
}

void JsonRpc::onArrayValue(const json_token_t* value) {
    if (!_copyDepth) return;
    value->id == JSON_STRING ? _copy.writeArrayString(value->text)
                             : _copy.writeArrayInt(strtol(value->text, nullptr, 10));
}

static bool named(const json_context_t* context, std::initializer_list<const char*> names) {
    for (const char* name : names)
        if (context && !std::strcmp(context->name, name)) return true;
    return false;
}

// The writer takes an empty name for an array's element, but a member may have that name too.
void JsonRpc::copyOpening(const json_context_t* context, const char* bracket) {
    _copy.nextElement();
    if (parent()->kind == JSON_KIND_OBJECT) _copy.writeKey(context->name);
    _copy.writeRaw(bracket);
    _copy.hasElement = 0;
}

void JsonRpc::onObjectBegin(const json_context_t* context) {
    if (_copyDepth) return copyOpening(context, "{");
    if (named(context, {"params"})) _inParams = true;
    if (!named(context, {"theme", "layout", "background", "window"}) || !named(parent(), {"params"})) return;
    _copyDepth = depth;
    _copied.attach(_request.scratch, sizeof _request.scratch)->open('w');
    _copy = {&_copied, true};
    _copy.beginDocument();
}

void JsonRpc::onObjectEnd(const json_context_t* context) {
    if (!_copyDepth) {
        if (named(context, {"params"})) _inParams = false;
    } else if (context != &contexts[_copyDepth - 1]) {
        _copy.endObject();
    } else {
        _copy.endDocument();
        const bool fits = _copied.pptr < _copied.epptr;
        _request.objectLength = fits ? u32(_copied.pptr - _copied.pbase) : 0;
        _copy.terminate();
        _copyDepth = 0;
    }
}

void JsonRpc::onArrayBegin(const json_context_t* context) {
    if (_copyDepth) copyOpening(context, "[");
}
void JsonRpc::onArrayEnd(const json_context_t*) {
    if (_copyDepth) _copy.endArray();
}

// ---- Answering

static bool is_full(const JsonBufferWriter& writer) { return writer.mem.pptr == writer.mem.epptr; }

std::string_view rpcText(const JsonBufferWriter& writer) {
    return {writer.buffer, is_full(writer) ? 0 : u32(writer.mem.pptr - writer.mem.pbase)};
}

bool rpcRestartTerser(JsonBufferWriter& writer) {
    if (!writer.leftOut.empty()) return false;
    writer.restart();
    if (std::exchange(writer.terse, 1)) writer.leftOut = LAYOUT_DEFAULTS;
    return true;
}

void JsonRpc::beginError(JsonWriter& writer, int code, const char* message) {
    static constexpr struct {
        int code;
        const char* message;
    } defaults[] = {
        {RPC_PARSE_ERROR, "Parse error"},
        {RPC_INVALID_REQUEST, "Invalid request"},
        {RPC_UNKNOWN_METHOD, "Unknown method"},
        {RPC_INVALID_PARAMETERS, "Invalid parameters"},
        {RPC_INTERNAL_ERROR, "Internal error"},
        {RPC_INVALID_OUTPUT, "Invalid output"},
        {RPC_WINDOW_NOT_FOUND, "Window not found"},
        {RPC_INPUT_NOT_FOUND, "Input not found"},
        {RPC_VALIDATION_FAILED, "Validation failed"},
        {RPC_OK, "Ok"},
    };
    for (const auto& d : defaults)
        if (!message && d.code == code) message = d.message;
    writer.writeNull("result");
    writer.beginObject("error");
    writer.writeInt("code", code);
    writer.writeString("message", message ? message : "unknown");
    writer.beginObject("data");
}

void JsonRpc::replyError(int code, const char* message) {
    JsonBufferWriter reply(sizeof _reply, _reply);
    reply.beginRpcReply(int(_request.number[RPC_ID]));
    writeError(reply, code, message);
    reply.endRpcBuffer();
    _replyLength = u32(rpcText(reply).size());
}

void JsonRpc::refuse(int code) {
    startDocument();
    replyError(code, nullptr);
}

void JsonRpc::endDocument(int error) {
    if (error) return replyError(RPC_PARSE_ERROR, nullptr);
    JsonBufferWriter reply(sizeof _reply, _reply), notification(sizeof _notification, _notification),
        further(sizeof _further, _further);
    // Only a method that changes nothing has so much to tell that it must run again.
    rpcWriteToFit(reply, [&](JsonWriter&) {
        reply.beginRpcReply(int(_request.number[RPC_ID]));
        dispatch(reply, notification, further);
        reply.endRpcBuffer();
    });
    _replyLength = u32(rpcText(reply).size());
    _notificationLength = u32(rpcText(notification).size());
    if (is_full(reply)) {
        puts("Json Rpc Error: output buffer overflow!");
        replyError(RPC_INTERNAL_ERROR, "Output buffer overflow");
    }
    if (is_full(notification)) {
        puts("Json Rpc Error: notification buffer overflow!");
        replyError(RPC_INTERNAL_ERROR, "Notification buffer overflow");
    }
}

void rpcBeginUpdate(JsonWriter& writer, const char* method) {
    char name[64];
    ksnprintf(name, sizeof name, "update.%s", method);
    writer.beginRpcNotification(name);
    writer.beginObject("params");
}

void rpcEndUpdate(JsonWriter& writer) {
    writer.endObject();
    writer.endRpcMessage();
}

void rpcWriteSlot(JsonWriter& writer, u32 kind, u32 slot) {
    u8 digest[32];
    char text[65];
    writer.writeUInt("slot", slot + 1);
    if (RESOURCE_KINDS[kind].getInfo(slot, digest))
        writer.writeString("checksum", hex_encode32(digest, text));
    else
        writer.writeNull("checksum");
}

}  // namespace mv
