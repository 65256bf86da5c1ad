/*
 * Takes requests apart byte by byte and builds messages of the same framing. On the receiving
 * side, process collects a frame in the connection, which carries a half-read one over to the next
 * call; at ETX, answer parses the body and sends the handler's result through vortil_reply. The
 * writer is separate: it appends pieces to a caller's buffer, with a header first and a trailer
 * last, and remembers in its status whether one was left out.
 */
#include "libmv/protocols/vortil.h"

#include <cstring>
#include <initializer_list>

#include "lib/util/log/mlog.h"
#include "qosl/parser.h"

namespace mv {

constexpr char STX = 2, ETX = 3;
// The number and the text below are one version in two forms: frames are compared with the text,
// and the refusal prints the number. Change them together.
constexpr u32 VERSION = 1;
constexpr const char *VERSION_TEXT = "01", *TOO_MUCH = "Too much data for input buffer, skipping";

// ---- The receiving side

void vortil_conn_reset(VortilConn* c) {
    c->in_frame = false;
    c->version_count = c->sequence_count = c->body_length = 0;
}

// Version and sequence are taken by their fixed sizes, 2 and 4, and need no terminator. Error 1
// with the text x gives ER(01) { reason = "x" } between STX and ETX; a success without text is
// just OK().
void vortil_reply(VortilConn*, EStreamBuf* out, const char* version, const char* sequence, u32 error,
                  const char* text) {
    const auto put = [out](const char* piece) { out->xsputn(piece, u32(strlen(piece))); };
    char result[16] = "OK()";
    if (error) ksnprintf(result, sizeof result, "ER(%02d)", error);
    out->sputc(STX);
    out->xsputn(version, sizeof VortilConn::version);
    out->xsputn(sequence, sizeof VortilConn::sequence);
    put(result);
    if (text)
        for (const char* piece : {error ? " { reason = \"" : " { data = ", text, error ? "\" }" : " }"})
            put(piece);
    out->sputc(ETX);
}

void VortilConn::process(EStreamBuf* in, EStreamBuf* out, SemProperty* handler) {
    constexpr char PREFIX[] = {'o', 'b', 'j', ' '};  // makes an object of the request
    for (int c; (c = in->sbumpc()) >= 0;) {
        // An STX starts afresh at any point, so a frame that was cut off is dropped without a
        // reply.
        if (c == STX) {
            vortil_conn_reset(this);
            in_frame = true;
            memcpy(body, PREFIX, body_length = sizeof PREFIX);
        } else if (c == ETX) {
            // Stray bytes outside a frame are counted like those of a frame, so in_frame has to be
            // asked first; the counts alone could look complete.
            const char* const missing = !in_frame                          ? "STX"
                                        : version_count < sizeof version   ? "Version"
                                        : sequence_count < sizeof sequence ? "Sequence ID"
                                                                           : nullptr;
            if (missing)
                mlog_error("Vortil: ETX seen before %s", missing);
            else
                answer(out, handler);
            vortil_conn_reset(this);
        } else if (version_count < sizeof version) {
            version[version_count++] = char(c);
        } else if (sequence_count < sizeof sequence) {
            sequence[sequence_count++] = char(c);
        } else if (body_length < sizeof body) {
            body[body_length++] = char(c);
        }
    }
}

void VortilConn::answer(EStreamBuf* out, SemProperty* handler) {
    const auto reply = [&](u32 error, const char* text) {
        vortil_reply(this, out, VERSION_TEXT, sequence, error, text);
    };
    // The version is judged before the size or the content. The refusal carries our version but
    // the sender's sequence id, so that it can be matched to its request.
    if (memcmp(version, VERSION_TEXT, sizeof version)) {
        const char theirs[] = {version[0], version[1], 0};
        char reason[80];
        ksnprintf(reason, sizeof reason, "Protocol _version %s is not supported, please use _version %02d.",
                  theirs, VERSION);
        return reply(VORTIL_WRONG_VERSION, reason);
    }
    if (body_length == sizeof body) {
        mlog_error("Vortil: %s", TOO_MUCH);
        return reply(VORTIL_TOO_MUCH_DATA, TOO_MUCH);
    }

    EMemBuf stream;
    stream.attach_content(body, body_length);
    QoslStreamInput input;
    input.attachInput(&stream);  // memory is always open
    handler->init(0);
    QoslParser(&input, handler).parse();
    // The outcome is read from the handler, not from the parser. An empty text is passed as null,
    // which leaves the braces out of the reply.
    if (const u32 error = handler->errorCode())
        reply(error, handler->errorLength() ? handler->errorText() : nullptr);
    else
        reply(VORTIL_OK, handler->outputLength() ? handler->output() : nullptr);
}

// ---- The writer

constexpr u32 SHORT_PIECE = 32, LONG_PIECE = 256;  // what is formatted is cut to one of them

template <u32 SIZE, class... A>
static void put_piece(VortilWriter* w, format_text<A...> f, A... a) {
    char piece[SIZE];
    ksnprintf(piece, SIZE, f, a...);
    vortil_put_string(w, piece);
}

// Puts a comma before each item but the first of its array. Begin, 1, 2, a subarray of 3, then 4
// and end give a=[1,2,[3],4] because a subarray clears after_item when it opens and sets it when
// it closes.
static void begin_item(VortilWriter* w) {
    if (w->after_item) vortil_put_string(w, ",");
    w->after_item = true;
}

void vortil_writer_init(VortilWriter* w, u32 capacity, char* buffer) { *w = {0, 0, capacity, buffer, false}; }
void vortil_writer_reset(VortilWriter* w) { vortil_writer_init(w, w->capacity, w->buffer); }

void vortil_put_bytes(VortilWriter* w, const void* bytes, u32 length) {
    // The length never exceeds the capacity, so this difference can't wrap, while a sum of the
    // lengths could. After a failure shorter pieces may still go in, so the status has to be
    // checked before the text is used.
    if (length > w->capacity - w->length) {
        w->status = -1;
        return;
    }
    memcpy(w->buffer + w->length, bytes, length);
    w->length += length;
}
void vortil_put_string(VortilWriter* w, const char* text) { vortil_put_bytes(w, text, u32(strlen(text))); }

// The digits are minimum widths: a version from 100 or a sequence from 10000 would shift the
// fields. All but the command takes 10 of the 31 characters, which leaves 21 for it. Version 1,
// sequence 7 and get make 010007get(){ behind the STX.
void vortil_put_header(VortilWriter* w, const char* command, u32 version, u32 sequence) {
    put_piece<SHORT_PIECE>(w, "%c%02d%04d%s(){", STX, version, sequence, command);
}
void vortil_put_trailer(VortilWriter* w) {
    constexpr char TRAILER[] = {'}', ETX, 0};
    // The terminator is counted, so the writer's length is then one more than the frame's.
    vortil_put_bytes(w, TRAILER, sizeof TRAILER);
}

void vortil_put_string_pair(VortilWriter* w, const char* name, const char* text) {
    put_piece<LONG_PIECE>(w, "%s=\"%s\" ", name, text);
}
void vortil_put_uint_pair(VortilWriter* w, const char* name, u32 value) {
    put_piece<SHORT_PIECE>(w, "%s=%u ", name, value);
}
void vortil_put_int_pair(VortilWriter* w, const char* name, s32 value) {
    put_piece<SHORT_PIECE>(w, "%s=%d ", name, value);
}
// Only the value is formatted into the local buffer. The name goes out apart from it and takes
// nothing from the value's 255 characters.
void vortil_vput_formatted_pair(VortilWriter* w, const char* name, const char* f, format_args args) {
    char value[LONG_PIECE];
    kvsnprintf(value, sizeof value, f, args);
    for (const char* piece : std::initializer_list<const char*>{name, "=", value, " "})
        vortil_put_string(w, piece);
}

void vortil_put_array_begin(VortilWriter* w, const char* name) {
    put_piece<LONG_PIECE>(w, "%s=[", name);
    w->after_item = false;
}
void vortil_put_list_begin(VortilWriter* w) {
    vortil_put_string(w, "[");
    w->after_item = false;
}
void vortil_put_subarray_begin(VortilWriter* w) {
    // Comma and bracket are one piece, so they go in together or not at all.
    vortil_put_string(w, w->after_item ? ",[" : "[");
    w->after_item = false;
}
void vortil_put_string_item(VortilWriter* w, const char* text) {
    begin_item(w);
    put_piece<LONG_PIECE>(w, "\"%s\"", text);
}
void vortil_put_uint_item(VortilWriter* w, u32 value) {
    begin_item(w);
    put_piece<SHORT_PIECE>(w, "%u", value);
}
void vortil_put_int_item(VortilWriter* w, s32 value) {
    begin_item(w);
    put_piece<SHORT_PIECE>(w, "%d", value);
}
void vortil_put_int_items(VortilWriter* w, u32 count, const s32* values) {
    for (u32 n = 0; n < count; ++n) vortil_put_int_item(w, values[n]);
}
void vortil_put_subarray_end(VortilWriter* w) {
    vortil_put_string(w, "]");
    w->after_item = true;
}
// Ends with a space, as pairs do, so that another pair can follow. after_item may stay set, since
// the next begin clears it.
void vortil_put_array_end(VortilWriter* w) { vortil_put_string(w, "] "); }

}  // namespace mv
