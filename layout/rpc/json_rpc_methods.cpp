// The methods of the control interface: a row each, which names the checks that a request must pass, the
// function that serves it and, for a change, what its notification repeats.
#include <cstring>

#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "layout/documents/window_writer.h"
#include "layout/layout_mgr.h"
#include "layout/layout_theme.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/video/video_display.h"
#include "layout/resources/resource_slots.h"
#include "layout/rpc/json_rpc.h"
#include "lib/util/unicode/utf8.h"
#include "libmv/protocols/names.h"
#include "libvisout/wall/display_wall_sys.h"
#include "sw/cardinfo.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

// One request on its way through a method.
struct Call {
    // These members carry the call through its checks, its method and its notification. The
    // request and the writers belong to the caller; the call itself owns the lock on its window
    // and the text of its errors.
    RpcRequest& request;
    JsonWriter& reply;
    // A pointer, since a method may use this writer for a notification about another window and
    // move the call's own to the next one, as setAudio does.
    JsonBufferWriter* notification;  // the next that is free
    JsonBufferWriter& further;
    GraphicsNode* window = nullptr;  // while it is set, its display is locked
    int error = RPC_OK;
    const char* message = nullptr;
    bool blamesInput = false;
    // It lives as long as the call, so `message` may point into it until dispatch has written the
    // error.
    char errors[1024] = {};  // of a text's reader

    u32 operator[](rpc_key_t key) const { return request.number[key]; }
    // Outputs count from 1 in requests and from 0 inside. An output_id of 0 wraps to 4294967295,
    // which the OUTPUT check turns down as too high.
    u32 display() const { return request.number[RPC_OUTPUT_ID] - 1; }
    // Null for a window of another kind, which is what the VIDEO check tests. The methods behind
    // that check use the result without testing it again; label() and LABEL work the same way.
    VideoDisplay* video() const { return objectAs<VideoDisplay>(window); }
    LabelObj* label() const { return objectAs<LabelObj>(window); }

    // The first failure is kept: later ones change neither the code nor the message. The result
    // tells whether the whole call is still without error, so after a failure even a condition
    // that is met returns false. Callers can therefore test the special cases first and act on the
    // general one last.
    bool require(bool met, int code, const char* text = nullptr) {
        if (!met && !error) {
            error = code;
            message = text;
        }
        return !error;
    }
    // Takes the dump lock first and the window's second, and gives the dump lock back at once if
    // there is no such window. So a `window` that is set means that both are held, and a null one
    // that neither is.
    bool lockWindow() {
        DisplayWallSys::instance().waitUntilApplied();
        LayoutTheme::lockDump();
        window = LayoutMgr::lockObject(display(), (*this)[RPC_WINDOW_ID]);
        if (!window) LayoutTheme::unlockDump();
        return window;
    }
    // Releases in the reverse order of lockWindow. It runs when dispatch returns, after the
    // notification, so the locks still cover the description of the window in it.
    ~Call() {
        if (!window) return;
        LayoutMgr::unlockObject(window);
        LayoutTheme::unlockDump();
    }

    // Call it only when nothing can fail any more: if `error` is set afterwards, dispatch writes
    // an error into the same reply.
    JsonWriter& success() {  // "result" is next
        reply.writeNull("error");
        return reply;
    }
};

// A null name is for an object that is an element of an array, as in writeResultObjects.
template <class Members>
void writeObject(JsonWriter& writer, const char* name, Members members) {
    writer.beginObject(name);
    members();
    writer.endObject();
}

template <class Element>
void writeResultArray(JsonWriter& writer, u32 count, Element element) {
    writer.beginArray("result");
    for (u32 i = 0; i < count; ++i) element(i);
    writer.endArray();
}

template <class Members>
void writeResultObjects(JsonWriter& writer, u32 count, Members members) {
    writeResultArray(writer, count, [&](u32 i) { writeObject(writer, nullptr, [&] { members(i); }); });
}

// For a value that is JSON already. Written as a string it would be quoted, and the reader would
// get a text in place of an object.
void writeText(JsonWriter& writer, const char* name, const char* json) {
    writer.nextElement();
    writer.writeKey(name);
    writer.writeRaw(json);
}

// ---- What the card has

void ping(Call& c) { c.success().writeString("result", "pong"); }

template <u32 KIND>
void getSlots(Call& c) {
    // KIND picks the row that knows the number of slots. Slots count from 0, unlike the ids of
    // inputs and outputs.
    writeResultObjects(c.reply, RESOURCE_KINDS[KIND].slots,
                       [&](u32 slot) { rpcWriteSlot(c.reply, KIND, slot); });
}

template <u32 (*count)()>
void getIds(Call& c) {
    // With 4 inputs this gives 1, 2, 3, 4. The methods that take such an id subtract the 1 again.
    writeResultArray(c.success(), count(), [&](u32 i) { c.reply.writeArrayUInt(i + 1); });
}

// ---- Themes and layouts

void getDefaultTheme(Call& c) {
    writeObject(c.success(), "result", [&] { LayoutTheme::writeDefault(c.reply); });
}

void getTheme(Call& c) {
    char* const text = c.request.scratch;
    // This method has no use for the request's object, so the scratch serves as its buffer. One
    // byte is held back for the closing null. A negative result counts as 0 and leaves an empty
    // text, in place of which {} is written.
    text[max(nvcfg_read(NV.themes[c.display()], text, RPC_TEXT_BYTES - 1), 0)] = 0;
    writeObject(c.success(), "result", [&] { writeText(c.reply, "theme", text[0] ? text : "{}"); });
}
void setTheme(Call& c) {
    LayoutTheme::setFromJson(c.display(), c.request.objectLength, c.request.scratch, sizeof c.errors,
                             c.errors);
}

void getLayout(Call& c) {
    writeObject(c.success(), "result", [&] { LayoutMgr::writeLayoutJson(c.display(), c.reply); });
}
void setLayout(Call& c) {
    const int result = LayoutMgr::setLayout(c.display(), c.request.scratch, c.request.objectLength,
                                            c[RPC_SCALE], c.errors, sizeof c.errors);
    // A result of 0 or more is a success. Otherwise what the reader wrote into `errors` becomes
    // the message of the reply.
    c.require(result >= 0, RPC_INTERNAL_ERROR, c.errors);
}

void getBackground(Call& c) {
    writeObject(c.success(), "result", [&] { LayoutMgr::writeBackgroundJson(c.display(), c.reply); });
}
void setBackground(Call& c) {
    const int result = LayoutMgr::setBackground(c.display(), c.request.scratch, c.request.objectLength,
                                                c.errors, sizeof c.errors);
    c.require(result >= 0, RPC_INTERNAL_ERROR, c.errors);
}

// ---- Windows

void getWindows(Call& c) {
    // This takes 16 KB of stack, 4096 ids of 4 bytes each; the call below is told the limit.
    u32 ids[4096];
    const u32 count = LayoutMgr::listObjectIds(c.display(), std::size(ids), ids);
    writeResultArray(c.success(), count, [&](u32 i) { c.reply.writeArrayUInt(ids[i]); });
}

void getWindow(Call& c) {
    NodeInfo* const info = c.window->getProperties();
    // Cuts the node off from its siblings and children, so that the writer is given this one
    // window and nothing that hangs on it.
    if (info) info->next = info->firstChild = nullptr;
    writeObject(c.success(), "result", [&] { writeWindowInline(c.reply, info); });
}

// Another window has taken its sound.
void tellOfSilencedWindow(Call& c, JsonWriter& notification, u32 window) {
    // A complete notification with the output of the request but the id of the other window.
    // setAudio puts it into the first writer, lockChangedWindow into `further`.
    rpcBeginUpdate(notification, "delete.output.layout.window.audio");
    notification.writeUInt("output_id", c[RPC_OUTPUT_ID]);
    notification.writeUInt("window_id", window);
    rpcEndUpdate(notification);
}

// Until the notification is written.
void lockChangedWindow(Call& c) {
    // To be called once the change is made: with the lock, writeNotifiedObject can describe the
    // window as it is now. If the window is gone again by then, that is no error; `window` stays
    // null and the notification repeats the object as it came.
    if (!c.lockWindow()) return;
    for (const u32 silenced : LayoutMgr::silencedWindows(c.display()))
        tellOfSilencedWindow(c, c.further, silenced);
}

void setWindow(Call& c) {
    // The row asks for no WINDOW check, so this call holds no window lock during the update and
    // takes one only afterwards.
    const int result = LayoutMgr::updateWindow(c.display(), c[RPC_WINDOW_ID], c.request.scratch,
                                               c.request.objectLength, c.errors, sizeof c.errors);
    // The special result comes first because the first error stays. The general test then returns
    // false as well, and no window is locked.
    c.require(result != LAYOUT_NO_OBJECT, RPC_WINDOW_NOT_FOUND);
    if (c.require(result >= 0, RPC_INTERNAL_ERROR, c.errors)) lockChangedWindow(c);
}

void createWindow(Call& c) {
    const int result = LayoutMgr::createWindow(c.display(), c[RPC_WINDOW_ID], c.request.scratch,
                                               c.request.objectLength, c.errors, sizeof c.errors);
    c.require(result != LAYOUT_BAD_DISPLAY, RPC_INVALID_OUTPUT);
    // An id that is already in use shares its code, -2, with a window that is missing; the message
    // tells them apart.
    c.require(result != LAYOUT_DUPLICATE_ID, RPC_WINDOW_NOT_FOUND, "Duplicate window id");
    if (c.require(result >= 0, RPC_INTERNAL_ERROR, c.errors)) lockChangedWindow(c);
}

void deleteWindow(Call& c) {
    // No window is locked here, and none needs to be for the notification, which repeats only the
    // two ids.
    const int result = LayoutMgr::deleteObject(c.display(), c[RPC_WINDOW_ID]);
    c.require(result != LAYOUT_BAD_DISPLAY, RPC_INVALID_OUTPUT);
    c.require(result >= 0, RPC_WINDOW_NOT_FOUND);
}

void getInput(Call& c) {
    const s32 source = c.video()->getSource();
    writeObject(c.success(), "result", [&] {
        // Sources count from 0 and a negative one means none: source 2 is answered as 3, source -1
        // as null.
        source < 0 ? c.reply.writeNull("input_id") : c.reply.writeInt("input_id", source + 1);
    });
}
void setInput(Call& c) {
    // Input 3 becomes source 2. The INPUT check sets only an upper bound, so an id of 0 gets here
    // too, as source -1.
    const int status = c.video()->setSource(s32(c[RPC_INPUT_ID]) - 1, false);
    c.blamesInput = !c.require(status == VIDEO_OK, RPC_INTERNAL_ERROR, videoStatusText(status));
}
void deleteInput(Call& c) { c.video()->setSource(VideoDisplay::NO_SOURCE, false); }

void getAudio(Call& c) { c.success().writeUInt("result", c.video()->getAudio()); }
void deleteAudio(Call& c) { c.video()->setAudio(0); }
void setAudio(Call& c) {
    const u32 audio = c[RPC_AUDIO_OUTPUT_ID];
    // The window that had this audio loses it first, and the news of that takes the first writer;
    // the call's own notification then goes to `further`. If audio 3 moves from window 7 to window
    // 9, the first tells of the deletion at 7 and the second of the change at 9. An audio of 0 is
    // taken from nobody.
    if (VideoDisplay* const before =
            audio ? LayoutMgr::findVideoWindowByAudio(c.display(), audio) : nullptr) {
        before->setAudio(0);
        tellOfSilencedWindow(c, *c.notification, before->id);
        c.notification = &c.further;
    }
    c.video()->setAudio(audio);
}

void getText(Call& c) {
    const auto& text = c.label()->getText();
    c.success().writeWideString("result", text.length, text.codes);
}
// Text and override change together: deleteText empties the one and lowers the other.
void setText(Call& c) {
    c.label()->setTextUtf8(c.request.text);
    c.label()->setTextOverride(true);
}
void deleteText(Call& c) {
    c.label()->setTextUtf8("");
    c.label()->setTextOverride(false);
}

// ---- Outputs

DisplayWallSys& wall() { return DisplayWallSys::instance(); }

void getResolutions(Call& c) {
    writeResultObjects(c.success(), RASTERS, [&](u32 i) {
        const RasterStd& raster = raster_std_entry(i);
        // The id is the index in the table of rasters, from 0, so RASTERS itself is one past the
        // last.
        c.reply.writeUInt("resolution_id", i);
        c.reply.writeUInt("width", raster.aspl);
        // The lines are stored in two parts, so 540 and 540 make a height of 1080.
        c.reply.writeUInt("height", raster.alpf[0] + raster.alpf[1]);
        c.reply.writeString("name", raster.name);
    });
}
void getRates(Call& c) {
    writeResultObjects(c.success(), FRAME_RATES, [&](u32 i) {
        c.reply.writeUInt("refresh_rate", frame_rate_value(i));
        c.reply.writeString("name", frame_rate_name(i));
    });
}
void getRotations(Call& c) {
    writeResultObjects(c.success(), 1, [&](u32) {
        c.reply.writeUInt("rotation", 0);
        c.reply.writeString("name", "0 Degrees");
    });
}

void getResolution(Call& c) {
    writeObject(c.success(), "result", [&] {
        c.reply.writeUInt("refresh_rate", frame_rate_value(wall().getRefreshRate()));
        c.reply.writeUInt("resolution_id", wall().getResolution(c.display()));
    });
}
void setResolution(Call& c) {
    if (!c.require(c[RPC_REFRESH_RATE] && c[RPC_RESOLUTION_ID] != RASTERS, RPC_INVALID_PARAMETERS)) return;
    // The rate arrives as its value while the wall works with its index; getResolution converts
    // the other way.
    wall().changeMode(c.display(), c[RPC_RESOLUTION_ID], frame_rate_index(c[RPC_REFRESH_RATE]));
}

void getCanvas(Call& c) {
    WallConfig config;
    wall().getActiveConfig(config);
    writeObject(c.reply, "result", [&] {
        c.reply.writeInt("x_offset", config.canvasX[c.display()]);
        c.reply.writeInt("y_offset", config.canvasY[c.display()]);
        c.reply.writeInt("width", int(config.canvasWidth[c.display()]));
        c.reply.writeInt("height", int(config.canvasHeight[c.display()]));
    });
}
void setCanvas(Call& c) {
    // The number is held unsigned, yet the test also works for negative offsets, because 2^32 is a
    // multiple of 4: -8 is held as 4294967288 and passes, -6 as 4294967290 and leaves 2.
    if (!c.require(c[RPC_X_OFFSET] % 4 == 0, RPC_VALIDATION_FAILED, "x offset not multiple of 4.")) return;
    wall().setCanvas(c.display(), s32(c[RPC_X_OFFSET]), s32(c[RPC_Y_OFFSET]), c[RPC_WIDTH], c[RPC_HEIGHT]);
}

// ---- Inputs

void getName(Call& c) {
    char name[64];
    // The rows of both name methods have no INPUT check; the result of the lookup decides whether
    // the input exists.
    if (c.require(input_name_get_utf8(c[RPC_INPUT_ID] - 1, sizeof name, name), RPC_INPUT_NOT_FOUND))
        writeObject(c.success(), "result", [&] { c.reply.writeString("name", name); });
}
void setName(Call& c) { c.require(input_name_set(c[RPC_INPUT_ID] - 1, c.request.name), RPC_INPUT_NOT_FOUND); }

// ---- The table

enum check_t : u32 {  // in the order in which they are made
    // A check that builds on others contains their bits: VIDEO is 16 + 8 + 1 = 25, so a row with
    // VIDEO also gets the output checked and the window locked.
    OUTPUT = 1,
    OBJECT = 2,  // the parameters have one
    INPUT = 4,
    WINDOW = 8 | OUTPUT,
    VIDEO = 16 | WINDOW,
    LABEL = 32 | WINDOW,
};

template <class... Keys>
constexpr u32 echo(Keys... keys) {
    // One bit for each key, by its number in rpc_key_t. ON_WINDOW has bits 3 and 5 and is 40.
    return ((1u << keys) | ...);
}
constexpr u32 ON_OUTPUT = echo(RPC_OUTPUT_ID), ON_WINDOW = echo(RPC_OUTPUT_ID, RPC_WINDOW_ID);

struct Method {
    const char* name;
    u32 checks;
    // Reports a failure through call.error. A method whose row has no echoed keys writes its own
    // result; for the others dispatch does it.
    void (*run)(Call& call);
    u32 echoed = 0;                // not 0: a change, which answers 0 and has a notification with these keys
    const char* object = nullptr;  // and with this one: window or layout as they are now, else as they came
};

// clang-format off
constexpr Method methods[] = {
    {"ping",                               0,               ping},
    {"get.fonts",                          0,               getSlots<LayoutEvent::FONT>},
    {"get.backgrounds",                    0,               getSlots<LayoutEvent::BACKGROUND>},
    {"get.images",                         0,               getSlots<LayoutEvent::IMAGE>},
    {"get.video.loss.images",              0,               getSlots<LayoutEvent::VIDEO_LOSS_IMAGE>},
    {"get.input.ids",                      0,               getIds<cardinfo_num_video_inputs>},
    {"get.output.ids",                     0,               getIds<cardinfo_num_video_outputs>},
    {"get.default.theme",                  0,               getDefaultTheme},
    {"get.output.theme",                   OUTPUT,          getTheme},
    {"set.output.theme",                   OUTPUT | OBJECT, setTheme,      ON_OUTPUT, "theme"},
    {"get.output.layout",                  OUTPUT,          getLayout},
    {"set.output.layout",                  OUTPUT | OBJECT, setLayout,     ON_OUTPUT, "layout"},
    {"get.output.layout.background",       OUTPUT,          getBackground},
    {"set.output.layout.background",       OUTPUT | OBJECT, setBackground, ON_OUTPUT, "background"},
    {"get.output.layout.windows",          OUTPUT,          getWindows},
    {"get.output.layout.window",           WINDOW,          getWindow},
    {"set.output.layout.window",           OUTPUT | OBJECT, setWindow,     ON_WINDOW, "window"},
    {"create.output.layout.window",        OUTPUT | OBJECT, createWindow,  ON_WINDOW, "window"},
    {"delete.output.layout.window",        OUTPUT,          deleteWindow,  ON_WINDOW},
    {"get.output.layout.window.input",     VIDEO,           getInput},
    {"set.output.layout.window.input",     VIDEO | INPUT,   setInput,      ON_WINDOW | echo(RPC_INPUT_ID)},
    {"delete.output.layout.window.input",  VIDEO,           deleteInput,   ON_WINDOW},
    {"get.output.layout.window.audio",     VIDEO,           getAudio},
    {"set.output.layout.window.audio",     VIDEO,           setAudio,      ON_WINDOW | echo(RPC_AUDIO_OUTPUT_ID)},
    {"delete.output.layout.window.audio",  VIDEO,           deleteAudio,   ON_WINDOW},
    {"get.output.layout.window.text",      LABEL,           getText},
    {"set.output.layout.window.text",      LABEL,           setText,       ON_WINDOW | echo(RPC_TEXT)},
    {"delete.output.layout.window.text",   LABEL,           deleteText,    ON_WINDOW},
    {"get.output.supported.resolutions",   0,               getResolutions},
    {"get.output.supported.refresh.rates", 0,               getRates},
    {"get.output.supported.rotations",     0,               getRotations},
    {"get.output.resolution",              OUTPUT,          getResolution},
    {"set.output.resolution",              OUTPUT,          setResolution, ON_OUTPUT | echo(RPC_REFRESH_RATE, RPC_RESOLUTION_ID)},
    {"get.output.canvas",                  OUTPUT,          getCanvas},
    {"set.output.canvas",                  OUTPUT,          setCanvas,     ON_OUTPUT | echo(RPC_X_OFFSET, RPC_Y_OFFSET, RPC_WIDTH, RPC_HEIGHT)},
    {"get.input.name",                     0,               getName},
    {"set.input.name",                     0,               setName,       echo(RPC_INPUT_ID, RPC_NAME)},
};
// clang-format on

const Method* findMethod(const char* name) {
    // The whole name must match, case included. The names have to differ, as the first match wins.
    for (const Method& method : methods)
        if (!std::strcmp(method.name, name)) return &method;
    return nullptr;
}

bool passes(Call& c, u32 checks) {
    // All bits of a check must be in the row, and nothing may have failed before. OUTPUT | OBJECT
    // is 3 and shares only bit 1 with WINDOW, which is 9, so no window is locked for it.
    const auto asked = [&](check_t check) { return !c.error && (checks & check) == check; };
    if (asked(OUTPUT)) c.require(c.display() < cardinfo_num_video_outputs(), RPC_INVALID_OUTPUT);
    if (asked(OBJECT)) c.require(c.request.objectLength, RPC_INVALID_PARAMETERS);
    if (asked(INPUT)) c.require(c[RPC_INPUT_ID] <= cardinfo_num_video_inputs(), RPC_INPUT_NOT_FOUND);
    // Relies on the OUTPUT check above, since lockWindow looks on that display. The locks stay
    // until the call ends, and the two checks below need the window.
    if (asked(WINDOW)) c.require(c.lockWindow(), RPC_WINDOW_NOT_FOUND);
    if (asked(VIDEO)) c.require(c.video(), RPC_VALIDATION_FAILED);
    if (asked(LABEL)) c.require(c.label(), RPC_VALIDATION_FAILED);
    return !c.error;
}

void writeNotifiedObject(Call& c, const Method& method, JsonWriter& writer) {
    // Layouts are read back, and so is a window that is locked. What remains, such as a theme or a
    // background, is repeated from the scratch, so its method must leave that text whole.
    if (method.run == setLayout)
        writeObject(writer, method.object, [&] { LayoutMgr::writeLayoutJson(c.display(), writer); });
    else if (c.window)
        writeObject(writer, method.object,
                    [&] { writeWindowInline(writer, collectWindowProperties(c.window)); });
    else
        writeText(writer, method.object, c.request.scratch);
}

// May run several times for one change, when the text does not fit at first, so it must change
// nothing in the call.
void notify(Call& c, const Method& method, JsonWriter& writer) {
    rpcBeginUpdate(writer, method.name);
    for (u32 key = 0; key < RPC_KEYS; ++key) {
        // The shift binds before the &: for ON_WINDOW, 40 >> 3 & 1 is 1 and output_id is written,
        // 40 >> 4 & 1 is 0 and scale is not.
        if (!(method.echoed >> key & 1)) continue;
        const auto& [token, place, form, next] = rpcKey(key);
        // The request keeps texts in fields of their own and not in `number`. Another key of this
        // form would need its own case here, or it would be written with the name.
        if (form == RpcKey::TEXT)
            writer.writeString(token.text, key == RPC_TEXT ? c.request.text : c.request.name);
        else if (form == RpcKey::SIGNED)
            writer.writeInt(token.text, int(c.request.number[key]));
        else
            writer.writeUInt(token.text, c.request.number[key]);
    }
    if (method.object) writeNotifiedObject(c, method, writer);
    rpcEndUpdate(writer);
}

}  // namespace

// Finds the row, makes its checks, runs the method and then completes the reply. After an error
// that is the error object and no update of the call's own; after a change it is the result 0 and
// the notification; after a query nothing is left to do.
void JsonRpc::dispatch(JsonWriter& reply, JsonBufferWriter& notification, JsonBufferWriter& further) {
    const Method* const method = findMethod(_request.method);
    if (!method) {
        kprintf("JSON RPC Error: unknown method '%s'\n", _request.method);
        return writeError(reply, RPC_UNKNOWN_METHOD, nullptr,
                          [&] { reply.writeString("method", _request.method); });
    }
    // Must outlive the notification below, as its destructor unlocks the window and `message` may
    // point into it.
    Call call{_request, reply, &notification, further};
    if (passes(call, method->checks)) method->run(call);
    if (call.error) {
        writeError(reply, call.error, call.message, [&] {
            if (call.blamesInput) reply.writeUInt("input_id", call[RPC_INPUT_ID]);
        });
    } else if (method->echoed) {
        call.success().writeInt("result", 0);
        // Goes through the pointer, which setAudio may have moved to `further`. The text is
        // written again in a terser form as long as it does not fit and there is something to
        // leave out.
        rpcWriteToFit(*call.notification, [&](JsonWriter& writer) { notify(call, *method, writer); });
    }
}

}  // namespace mv
