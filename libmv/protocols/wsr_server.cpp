/*
 * A thread receives UDP datagrams, looks the sender up among the listed sources and joins the
 * fragments of its message. The first schema message that parses fixes where the known fields lie
 * in a record. Data messages are then copied through those offsets into that source's share of
 * wsr_data.values. A source's index in the list is also the index of its share. The start must
 * come before the list is filled or loaded, because it empties the list and sets the settings id.
 */
#include "libmv/protocols/wsr_server.h"

#include <algorithm>
#include <iterator>
#include <span>

#include "fs/settings/nvcfg.h"
#include "lib/util/bytes.h"
#include "lib/util/containers/frag_buffer.h"
#include "lib/util/number.h"
#include "lib/util/print.h"
#include "lib/util/text.h"
#include "lib/util/xml.h"
#include "libmv/protocols/wsr_data.h"
#include "net/udp.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"

namespace mv {

namespace {

constexpr u32 MAX_FIELDS = 32, SOURCE_BYTES = WSR_CHANNELS * sizeof(WsrValue);
// The index here is used as the byte offset within a WsrValue, so the order matters: "Audio Traps"
// goes to byte 2.
constexpr const char* KNOWN_FIELDS[] = {"Audio Rms", "Audio Peak", "Audio Traps"};  // as in a WsrValue

struct FieldDescription {
    u32 type;  // an element has 1 << type bytes
    u32 elements;
    char name[XML_NAME_SIZE];

    // Widened before the shift, because elements comes from the sender and could overflow 32 bits.
    // Type 1 with 3 elements gives 3 << 1 = 6 bytes.
    u64 bytes() const { return u64(elements) << type; }
};

// The text of an element goes to the field opened last. "elem" has two meanings, told apart by the
// parent: records under "schema", array size under "field".
class SchemaReader final : public XmlHandler {
  public:
    u32 records = 0, field_count = 0;  // it counts those too that it has no room for
    FieldDescription fields[MAX_FIELDS] = {};

  private:
    static bool is(const char* element, const char* name) { return element && !strcmp(element, name); }

    void endElement() override {}
    void startElement(u32) override { field_count += is(currentElement(), "field"); }
    void characters(const char* text) override {
        const char* const element = currentElement();
        const u32 number = strtoul(text, nullptr, 10);
        if (is(parentElement(), "schema") && is(element, "elem")) records = number;
        // With no field open yet, 0 - 1 wraps to the largest u32, so this one test covers both no
        // field and too many.
        if (!is(parentElement(), "field") || field_count - 1 >= MAX_FIELDS) return;
        FieldDescription& field = fields[field_count - 1];
        if (is(element, "name")) strrcpy(field.name, text, sizeof field.name);
        // Sizes 1 and 2 become types 0 and 1. Any other number, or text that is no number, counts
        // as 4 bytes.
        if (is(element, "size")) field.type = number == 1 ? 0 : number == 2 ? 1 : 2;
        if (is(element, "elem")) field.elements = number;
    }
};

struct Field : FieldDescription {
    u64 source_offset;
    u32 destination_offset;
};

struct Source {
    bool has_schema, was_heard;
    u32 address;
    u32 records, field_count;
    // The bytes of all fields, known or not, and so the distance from one record to the next.
    u64 record_bytes;
    Field fields[MAX_FIELDS];
    frag_buffer fragments;
    u8 message[4096];
};

Source sources[WSR_MAX_SOURCES];
ready_mutex sources_lock;  // taken before that of the table
u32 source_count;
u16 sources_nv_id;
udp_endpoint endpoint;

// The memset has to come first, or it would wipe the fragment buffer's set-up. It also drops the
// schema, so the next one is accepted. Once the thread runs, the caller must hold sources_lock.
void clear_place(Source& source, u32 address) {
    constexpr u32 RESTART_WINDOW = 200;
    memset(&source, 0, sizeof source);
    source.address = address;
    frag_buffer_init(&source.fragments, RESTART_WINDOW, sizeof source.message, source.message);
}

// What a place has learned belongs to its address.
void set_address(Source& source, u32 address) {
    mutex_guard place_guard(&sources_lock);
    // An unchanged address keeps its schema, so loading the same list again does not interrupt a
    // source.
    if (source.address == address) return;
    clear_place(source, address);
    mutex_guard table_guard(&wsr_data.mutex);
    std::fill_n(wsr_data.values + (&source - sources) * WSR_CHANNELS, WSR_CHANNELS, WsrValue());
}

void print_address(u32 address, const char* prefix, const char* suffix) {
    u8 bytes[4];
    store_be32(bytes, address);
    print_quad(bytes, prefix, suffix);
}

// Offsets and counts are added up in the source, which must therefore be freshly cleared;
// has_schema ensures this by admitting only one successful schema. Nothing is stored on an error,
// so a later schema gets another try.
void take_schema(Source& source, const u8* text, u32 length) {
    SchemaReader reader;
    xml_parser parser = {};
    xml_input_init(&parser.input, &reader, reinterpret_cast<const char*>(text), length);
    // The count has to be tested before the span below, as it includes fields beyond the array.
    if (const u32 error = xml_parse(&parser); error || reader.field_count > MAX_FIELDS) {
        print_address(source.address, "WSR: error processing xml schema from ", nullptr);
        kprintf(" with message [%s]\n", error ? xml_error_text(error) : "too many fields");
        return;
    }
    for (const FieldDescription& field : std::span(reader.fields, reader.field_count)) {
        // Unknown fields are not stored but still move the offset. With a 1-byte "Audio Rms", an
        // unknown field of 6 bytes and then "Audio Peak", the peak is read at 7 and written at 1.
        for (u32 known = 0; known < std::size(KNOWN_FIELDS); ++known)
            if (!strcmp(field.name, KNOWN_FIELDS[known]))
                source.fields[source.field_count++] = {field, source.record_bytes, known};
        source.record_bytes += field.bytes();
    }
    source.records = reader.records;
    source.has_schema = true;
}

// The schema's numbers are the sender's: only what lies in the message and in the source's share is copied.
// A value of several bytes overlaps its neighbours.
void take_data(const Source& source, const u8* message, u32 length) {
    mutex_guard guard(&wsr_data.mutex);
    u8* const table = reinterpret_cast<u8*>(wsr_data.values) + (&source - sources) * SOURCE_BYTES;
    // Without a schema there are no fields, so early data is dropped. Each field is copied for all
    // records before the next, so where values overlap the later field wins.
    for (const Field& field : std::span(source.fields, source.field_count)) {
        for (u32 record = 0; record < min(source.records, WSR_CHANNELS); ++record) {
            const u64 from = field.source_offset + record * source.record_bytes;
            const u64 to = field.destination_offset + record * sizeof(WsrValue);
            // Later records lie further on, so none of them can fit either. The test also keeps
            // length - from from wrapping. With 20 bytes and records of 7, a field at offset 0 is
            // read at 0, 7 and 14, and 21 ends the loop.
            if (from >= length) break;
            memcpy(table + to, message + from, min(field.bytes(), min(length - from, SOURCE_BYTES - to)));
        }
    }
}

void take_datagram(Source& source, const u8* datagram, u32 length) {
    // Byte offsets in a datagram. The frame is the 13 bytes before the data and the closing ETX.
    enum : u32 { MESSAGE = 5, FRAGMENT = 9, KIND = 10, TOTAL = 11, DATA = 13, FRAME_BYTES = 14 };
    constexpr u8 STX = 2, ETX = 3, SCHEMA = 0;
    // The length is tested first, so that the header reads below stay within what was received.
    if (length < FRAME_BYTES || datagram[0] != STX || datagram[length - 1] != ETX) return;
    source.was_heard = true;
    const u32 total = load_be16(datagram + TOTAL);
    // The total includes one frame, so 114 means 100 bytes of data. A smaller total than the frame
    // would wrap in the subtraction.
    if (total < FRAME_BYTES) return;
    frag_buffer_add(&source.fragments, load_be32(datagram + MESSAGE), datagram[FRAGMENT], total - FRAME_BYTES,
                    length - FRAME_BYTES, datagram + DATA);
    u8* message;
    // From here on length is that of the whole message, no longer of the datagram.
    if (!frag_buffer_take(&source.fragments, &length, &message)) return;
    if (datagram[KIND] != SCHEMA)
        take_data(source, message, length);
    else if (!source.has_schema)
        take_schema(source, message, length);
}

u32 wsr_thread(void*) {
    for (;;) {
        u8 datagram[2048];
        sockaddr_in from;
        u32 from_length = sizeof from;
        const int length = udp_recvfrom(&endpoint, datagram, sizeof datagram, 0, &from, &from_length);
        // Taken only after the wait, so the list can be changed while nothing arrives, and held
        // until the datagram is dealt with, so its place can't be cleared meanwhile.
        mutex_guard guard(&sources_lock);
        // A failed or empty receive skips the search. The first match ends it, so an address
        // listed twice fills only its first place.
        for (u32 n = 0; length > 0 && n < source_count; ++n) {
            if (sources[n].address != from.address) continue;
            take_datagram(sources[n], datagram, u32(length));
            break;
        }
    }
}

}  // namespace

bool wsr_server(s32 priority, u16 nv_id) {
    {
        mutex_guard guard(&wsr_data.mutex);
        std::ranges::fill(wsr_data.values, WsrValue());
    }
    // Done without sources_lock, before the thread is created below, so that its first datagram
    // finds the buffers ready.
    for (Source& source : sources) clear_place(source, 0);
    source_count = 0;
    sources_nv_id = nv_id;
    const sockaddr_in local = socket_address(0, WSR_PORT);
    udp_attach(&endpoint);
    if (udp_bind(&endpoint, &local, sizeof local) < 0) {
        puts("WSR Error: failed to bind socket!");
        udp_detach(&endpoint);
        return false;
    }
    static kthread_t thread;
    kthread_create(&thread, "wsr_server", priority, wsr_thread, nullptr);
    return true;
}

// ---- The list of sources

using SourcesRecord = u8[1 + WSR_MAX_SOURCES][4];  // their number, then the addresses

bool wsr_add_source(u32 address) {
    if (source_count == WSR_MAX_SOURCES) return false;
    set_address(sources[source_count++], address);
    return true;
}

// The places keep their addresses and schemas, so adding the same address at the same place
// carries on where it was.
void wsr_clear_sources() { source_count = 0; }

void wsr_load_sources() {
    SourcesRecord record;
    // A missing record, or one of another size, leaves the list as it is.
    if (nvcfg_read(sources_nv_id, record, sizeof record) != sizeof record) return;
    for (u32 n = 0; n < WSR_MAX_SOURCES; ++n) set_address(sources[n], load_be32(record[1 + n]));
    // The stored number is limited, since it bounds the loops over sources.
    source_count = min(load_be32(record[0]), WSR_MAX_SOURCES);
}

void wsr_save_sources() {
    SourcesRecord record;
    store_be32(record[0], source_count);
    for (u32 n = 0; n < WSR_MAX_SOURCES; ++n) store_be32(record[1 + n], sources[n].address);
    nvcfg_store(sources_nv_id, record, sizeof record);
}

// ---- Dumps

void wsr_dump_schema() {
    // Runs over every place, not just those in the list. One without a schema prints only its
    // begin and end.
    for (const Source& source : sources) {
        print_address(source.address, "BEGIN SOURCE", "\n");
        for (const Field& f : std::span(source.fields, source.field_count)) {
            kprintf("BEGIN FIELD\nNAME = %s\nTYPE = %d\nARRAY SIZE = %d\nNUM = %d\n", f.name, f.type,
                    f.elements, source.records);
            kprintf("SRC[%d %d]\nDST[%d %d]\nEND FIELD\n", f.source_offset, source.record_bytes,
                    f.destination_offset, sizeof(WsrValue));
        }
        puts("END SOURCE");
    }
}

void wsr_dump_sources() {
    puts(" Index |   IP address    | Recieved Data");
    puts("-------|-----------------|---------------");
    for (u32 n = 0; n < source_count; ++n) {
        const u32 a = sources[n].address;
        kprintf(" %5d | %03d.%03d.%03d.%03d | %7s\n", n, u8(a >> 24), u8(a >> 16), u8(a >> 8), u8(a),
                sources[n].was_heard ? "yes" : "no");
    }
}

void wsr_dump_faults() {
    constexpr u32 PER_LINE = 16;
    puts(" WSR |  Channels | Faults Masks");
    puts("-----|-----------|--------------");
    for (u32 source = 0; source < source_count; ++source) {
        // The inner loop prints 16 masks regardless, so WSR_CHANNELS has to be a multiple of
        // PER_LINE. The second number in a row's label is one past its last channel.
        for (u32 first = 0; first < WSR_CHANNELS; first += PER_LINE) {
            kprintf("  %d  | %03d - %03d |", source, first, first + PER_LINE);
            for (u32 n = 0; n < PER_LINE; ++n)
                kprintf(" %02X", wsr_data.values[wsr_field_key(source, first + n)].traps);
            puts("");
        }
    }
}

}  // namespace mv
