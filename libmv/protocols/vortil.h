// Vortil: requests in the object language over a byte stream. A frame is STX, two characters of version, four
// of sequence id, a text and ETX; its reply has the same id. An object belongs to one thread.
#pragma once
#include "fs/streams/stream_buf.h"
#include "qosl/util/sem_property.h"

namespace mv {

// ---- The receiving side

enum : u32 { VORTIL_OK, VORTIL_WRONG_VERSION, VORTIL_TOO_MUCH_DATA };  // other codes are the handler's

struct VortilConn {
    bool in_frame;
    u32 version_count, sequence_count;
    char version[2], sequence[4];
    u32 body_length;  // stops at the buffer's size, which is too much
    char body[524288];

    // Until `in` is exhausted; a frame may go on in the next call.
    void process(EStreamBuf* in, EStreamBuf* out, SemProperty* handler);

  private:
    void answer(EStreamBuf* out, SemProperty* handler);
};

void vortil_conn_reset(VortilConn* c);
inline void vortil_conn_init(VortilConn* c) { vortil_conn_reset(c); }
// The text is the data of a success or the reason of an error, or null.
void vortil_reply(VortilConn* c, EStreamBuf* out, const char* version, const char* sequence, u32 error,
                  const char* text);

// ---- Texts in a caller's buffer. A piece that doesn't fit is left out whole.

struct VortilWriter {
    s32 status;  // 0, or -1 once something did not fit
    u32 length, capacity;
    char* buffer;
    bool after_item;
};

void vortil_writer_init(VortilWriter* w, u32 capacity, char* buffer);
void vortil_writer_reset(VortilWriter* w);
void vortil_put_bytes(VortilWriter* w, const void* bytes, u32 length);
void vortil_put_string(VortilWriter* w, const char* text);
void vortil_put_header(VortilWriter* w, const char* command, u32 version, u32 sequence);
void vortil_put_trailer(VortilWriter* w);  // with a terminator behind the frame

void vortil_put_string_pair(VortilWriter* w, const char* name, const char* text);
void vortil_put_uint_pair(VortilWriter* w, const char* name, u32 value);
void vortil_put_int_pair(VortilWriter* w, const char* name, s32 value);
void vortil_vput_formatted_pair(VortilWriter* w, const char* name, const char* f, format_args args);
template <class... A>
void vortil_put_formatted_pair(VortilWriter* w, const char* name, format_text<A...> f, A... a) {
    FORMAT_FORWARD(vortil_vput_formatted_pair, w, name);
}

void vortil_put_array_begin(VortilWriter* w, const char* name);
void vortil_put_list_begin(VortilWriter* w);
void vortil_put_subarray_begin(VortilWriter* w);
void vortil_put_string_item(VortilWriter* w, const char* text);
void vortil_put_uint_item(VortilWriter* w, u32 value);
void vortil_put_int_item(VortilWriter* w, s32 value);
void vortil_put_int_items(VortilWriter* w, u32 count, const s32* values);
void vortil_put_subarray_end(VortilWriter* w);
void vortil_put_array_end(VortilWriter* w);

}  // namespace mv
