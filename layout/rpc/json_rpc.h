// The control interface of the displays. Hand it to a JsonParser over one request; when that returns, the
// method has run, and the reply and its notifications lie ready until the next request begins.
#pragma once
#include <string_view>

#include "json/json_semantic.h"
#include "json/json_writer.h"

namespace mv {

enum : int {
    RPC_OK = 0,
    RPC_INVALID_OUTPUT = -1,
    RPC_WINDOW_NOT_FOUND = -2,
    RPC_INPUT_NOT_FOUND = -3,
    RPC_VALIDATION_FAILED = -4,
    RPC_PARSE_ERROR = -32700,
    RPC_INVALID_REQUEST = -32600,
    RPC_UNKNOWN_METHOD = -32601,
    RPC_INVALID_PARAMETERS = -32602,
    RPC_INTERNAL_ERROR = -32603,
};

// The members of a request, and what the table in json_rpc.cpp says of each.
enum rpc_key_t : u32 {
    RPC_ID,
    RPC_METHOD,
    RPC_PARAMS,
    RPC_OUTPUT_ID,
    RPC_SCALE,
    RPC_WINDOW_ID,
    RPC_INPUT_ID,
    RPC_AUDIO_OUTPUT_ID,
    RPC_TEXT,
    RPC_REFRESH_RATE,
    RPC_RESOLUTION_ID,
    RPC_X_OFFSET,
    RPC_Y_OFFSET,
    RPC_WIDTH,
    RPC_HEIGHT,
    RPC_NAME,
    RPC_KEYS
};
struct RpcKey {
    json_token_t token;  // its number and name
    enum : u8 { REQUEST, PARAMS } place;
    enum : u8 { UNSIGNED, SIGNED, TEXT } form;  // in a notification
    enum : u8 { CLEARED, KEPT } next;           // by a request without it
};
const RpcKey& rpcKey(u32 key);

constexpr u32 RPC_TEXT_BYTES = 131'072;

struct RpcRequest {
    u32 number[RPC_KEYS];
    char method[96], text[256], name[32];
    u32 objectLength;              // 0: the parameters have no theme, layout, background or window
    char scratch[RPC_TEXT_BYTES];  // that object as a text, until the method needs the room
};

class JsonRpc final : public JsonSemantics {
  public:
    void init();

    std::string_view reply() const { return {_reply, _replyLength}; }
    std::string_view notification() const { return {_notification, _notificationLength}; }  // may be empty
    std::string_view furtherNotifications() const { return _further; }                      // a line each
    void refuse(int code);  // in place of a request that can't be read

    void startDocument() override;
    void endDocument(int error) override;
    void onPair(const json_token_t* name, const json_token_t* value, u32 number) override;
    void onArrayValue(const json_token_t* value) override;
    void onObjectBegin(const json_context_t* context) override;
    void onObjectEnd(const json_context_t* context) override;
    void onArrayBegin(const json_context_t* context) override;
    void onArrayEnd(const json_context_t* context) override;

    // With the one member of "data" that `detail` writes. A null message is the code's own.
    template <class Detail>
    static void writeError(JsonWriter& writer, int code, const char* message, Detail detail) {
        beginError(writer, code, message);
        detail();
        writer.endObject();
        writer.endObject();
    }
    static void writeError(JsonWriter& writer, int code, const char* message = nullptr) {
        writeError(writer, code, message, [] {});
    }

  private:
    static void beginError(JsonWriter& writer, int code, const char* message);
    void copyOpening(const json_context_t* context, const char* bracket);
    void dispatch(JsonWriter& reply, JsonBufferWriter& notification, JsonBufferWriter& further);
    void replyError(int code, const char* message);

    RpcRequest _request = {};
    const json_token_t* _slots[2 * RPC_KEYS] = {};
    bool _inParams = false;
    u32 _copyDepth = 0;  // of the object that is being copied; 0: none is
    EMemBuf _copied;
    JsonWriter _copy{&_copied, true};

    u32 _replyLength = 0, _notificationLength = 0;
    char _reply[RPC_TEXT_BYTES] = {}, _notification[RPC_TEXT_BYTES] = {}, _further[1024] = {};
};

// ---- For the notifications that no request causes

// Begins "update.METHOD" and its "params"; the second call ends both.
void rpcBeginUpdate(JsonWriter& writer, const char* method);
void rpcEndUpdate(JsonWriter& writer);
void rpcWriteSlot(JsonWriter& writer, u32 kind, u32 slot);  // "slot" and "checksum"; kinds as in LayoutEvent
std::string_view rpcText(const JsonBufferWriter& writer);   // empty when it did not fit

// What does not fit is written anew without the empty lists of faults, and if need be without all that the
// reader of a layout takes for granted.
bool rpcRestartTerser(JsonBufferWriter& writer);  // false: there is no more to leave out
template <class Write>
void rpcWriteToFit(JsonBufferWriter& writer, Write write) {
    do write(writer);
    while (rpcText(writer).empty() && rpcRestartTerser(writer));
}

}  // namespace mv
