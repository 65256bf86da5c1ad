#include "dualcores/mpc8641d/tilo/device_tree/dt_writer.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace tilo {

// The words of the header; the last is the writer's own.
enum Field : u32 {
    MAGIC,
    TOTAL,
    STRUCT,
    STRINGS,
    RESERVE,
    VERSION,
    COMPATIBLE,
    CPU,
    STRINGS_SIZE,
    STRUCT_SIZE,
    RESERVE_SIZE
};
enum Token : u32 { BEGIN_NODE = 1, END_NODE = 2, PROPERTY = 3, END = 9 };
constexpr u32 HEADER_BYTES = 48;

static u32 get(const u8* blob, Field field) { return load_be32(blob + 4 * field); }
static void set(u8* blob, Field field, u32 value) { store_be32(blob + 4 * field, value); }
static u32 bytes_of(const char* text) { return u32(std::strlen(text)) + 1; }
static const char* text_at(const u8* place) { return reinterpret_cast<const char*>(place); }

// Makes room at the end of a block.
static u8* grow(u8* blob, Field block, Field size, u32 bytes) {
    u8* place = blob + get(blob, block) + get(blob, size);
    set(blob, size, get(blob, size) + bytes);
    return place;
}
static u8* add_bytes(u8* blob, u32 bytes) { return grow(blob, STRUCT, STRUCT_SIZE, round_up(bytes, 4)); }
static void add_word(u8* blob, u32 word) { store_be32(add_bytes(blob, 4), word); }

void dt_init(u8* blob, u32 size) {
    const u32 header[HEADER_BYTES / 4] = {0xD00DFEED, size, HEADER_BYTES, size, HEADER_BYTES, 17, 16};
    for (u32 i = 0; i < std::size(header); ++i) set(blob, Field(i), header[i]);
}

void dt_begin_node(u8* blob, const char* name) {
    add_word(blob, BEGIN_NODE);
    std::memcpy(add_bytes(blob, bytes_of(name)), name, bytes_of(name));
}
void dt_end_node(u8* blob) { add_word(blob, END_NODE); }
void dt_end(u8* blob) { add_word(blob, END); }

void dt_finish_struct(u8* blob) {
    set(blob, RESERVE, round_up(get(blob, STRUCT) + get(blob, STRUCT_SIZE), 8));
    kprintf("OFF_DT_STRUCT %u, SIZE_DT_STRUCT %u, OFF_MEM_RSVMAP %u\n", get(blob, STRUCT),
            get(blob, STRUCT_SIZE), get(blob, RESERVE));
}

void dt_add_reserve(u8* blob, u64 address, u64 size) {
    for (const u64 value : {address, size}) store_be64(grow(blob, RESERVE, RESERVE_SIZE, 8), value);
}
void dt_end_reserve(u8* blob) { dt_add_reserve(blob, 0, 0); }

u32 dt_find_add_string(u8* blob, const char* name) {
    const u32 start = get(blob, STRINGS), size = get(blob, STRINGS_SIZE), bytes = bytes_of(name);
    for (u32 at = 0; at < size; at += bytes_of(text_at(blob + start + at)))
        if (!std::strcmp(text_at(blob + start + at), name)) return at;
    if (start + size + bytes > get(blob, TOTAL)) {
        set(blob, STRINGS, start - round_up(bytes, 128));
        std::memmove(blob + get(blob, STRINGS), blob + start, size);
    }
    std::memcpy(grow(blob, STRINGS, STRINGS_SIZE, bytes), name, bytes);
    return size;
}

// Returns the place of the value.
static u8* add_property(u8* blob, const char* name, u32 length) {
    for (const u32 word : {u32(PROPERTY), length, dt_find_add_string(blob, name)}) add_word(blob, word);
    return add_bytes(blob, length);
}

void dt_add_property(u8* blob, const char* name, const void* value, u32 length) {
    u8* place = add_property(blob, name, length);
    if (length) std::memcpy(place, value, length);
}

void dt_add_property_integers(u8* blob, const char* name, std::span<const u32> cells) {
    u8* place = add_property(blob, name, u32(cells.size_bytes()));
    for (u32 i = 0; i < cells.size(); ++i) store_be32(place + 4 * i, cells[i]);
}
void dt_add_property_integer(u8* blob, const char* name, u32 cell) {
    dt_add_property_integers(blob, name, {&cell, 1});
}

void dt_add_property_strings(u8* blob, const char* name, std::initializer_list<const char*> texts) {
    u32 length = 0;
    for (const char* text : texts) length += bytes_of(text);
    u8* place = add_property(blob, name, length);
    for (const char* text : texts) {
        std::memcpy(place, text, bytes_of(text));
        place += bytes_of(text);
    }
}
void dt_add_property_string(u8* blob, const char* name, const char* text) {
    dt_add_property_strings(blob, name, {text});
}

void dt_add_property_bytes(u8* blob, const char* name, std::span<const u8> bytes) {
    dt_add_property(blob, name, bytes.data(), u32(bytes.size()));
}
void dt_add_property_tuples(u8* blob, const char* name, u32 a, u32 b, u32 count, const u32* cells) {
    dt_add_property_integers(blob, name, {cells, count * (a + b)});
}

void cells_set(u32* cells, u32 address, u32 size, u32 address_cells, u32 size_cells) {
    std::memset(cells, 0, 4 * (address_cells + size_cells));
    if (address_cells) cells[address_cells - 1] = address;
    if (size_cells) cells[address_cells + size_cells - 1] = size;
}
void space_cells(const space_t* node, u32* cells, u32 address_cells, u32 size_cells) {
    cells_set(cells, u32(space_base(node)), u32(space_size(node)), address_cells, size_cells);
}

u32 dt_add_phandle(u8* blob) {
    static u32 handle;
    dt_add_property_integer(blob, "linux,phandle", handle += 4);
    return handle;
}

// ---- Printing. Each of these returns the offset of the next token.

static bool is_texts(const u8* value, u32 length) {
    u32 printable = 0;
    for (u32 i = 0; i < length; ++i) {
        if (value[i] && (value[i] < ' ' || value[i] > '~')) return false;
        printable += value[i] != 0;
    }
    return value[length - 1] == 0 && (printable || length == 1);
}

static u32 dt_dump_property(const u8* blob, u32 offset, u32 indent) {
    const u32 length = load_be32(blob + offset + 4);
    const u8* value = blob + offset + 12;
    kprintf("%*s    %s%s", indent, "", text_at(blob + get(blob, STRINGS) + load_be32(blob + offset + 8)),
            length ? " =" : "");
    if (length && is_texts(value, length)) {
        for (u32 at = 0; at < length; at += bytes_of(text_at(value + at))) kprintf(" \"%s\"", value + at);
    } else if (length) {
        kprintf(" <");
        for (u32 i = 0; i < length; ++i) kprintf("%s%02x", i % 4 ? "" : " ", value[i]);
        kprintf(" >");
    }
    kprintf("\n");
    return offset + 12 + round_up(length, 4);
}

static u32 dt_dump_node(const u8* blob, u32 offset, u32 indent) {
    auto token = [&] { return load_be32(blob + offset); };
    const char* name = text_at(blob + offset + 4);
    kprintf("%*s+ %s\n", indent, "", name);
    offset += 4 + round_up(bytes_of(name), 4);
    while (token() == PROPERTY) offset = dt_dump_property(blob, offset, indent);
    if (token() == BEGIN_NODE) {
        kprintf("%*s    {\n", indent, "");
        while (token() == BEGIN_NODE) offset = dt_dump_node(blob, offset, indent + 4);
        kprintf("%*s    }\n", indent, "");
    }
    if (token() == END_NODE) return offset + 4;
    kprintf("invalid value 0x%08x at %u\n", token(), offset);
    return offset;
}

void dt_dump(const u8* blob) {
    kprintf("magic 0x%08x\n", get(blob, MAGIC));
    u32 field = TOTAL;
    for (const char* name : {"totalsize", "off_dt_struct", "off_dt_strings", "off_mem_rsvmap", "version",
                             "last_comp_version", "boot_cpuid_phys", "size_dt_strings", "size_dt_struct"})
        kprintf("%s %u\n", name, get(blob, Field(field++)));
    u32 offset = get(blob, STRUCT);
    while (load_be32(blob + offset) == BEGIN_NODE) offset = dt_dump_node(blob, offset, 0);
    if (load_be32(blob + offset) != END)
        kprintf("invalid value 0x%08x at offset %u\n", load_be32(blob + offset), offset);
    puts("RESERVED MEMORY LIST:");
    for (const u8* entry = blob + get(blob, RESERVE); load_be64(entry + 8); entry += 16)
        kprintf("%016llX %016llX\n", load_be64(entry), load_be64(entry + 8));
}

}  // namespace tilo
