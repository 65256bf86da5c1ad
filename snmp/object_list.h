// What objects.inc says of each managed variable, apart from its work.
// The tools that play the agent use this too.
#pragma once
#include <string_view>

#include "lib/util/types.h"

namespace mv {

enum class VarID : u16 {
#define READ_INTEGER(id, name, ...) name = id,
#define READ_TEXT READ_INTEGER
#define INTEGER READ_INTEGER
#define TEXT READ_INTEGER
#include "snmp/objects.inc"
};
constexpr u32 NUM_VAR_IDS = 598;

// The sizes of a variable's indexes, from a text such as "channel 16, input 36".
struct IndexForm {
    constexpr IndexForm(const char* form) : text(form) {
        for (const char* c = form; *c; ++c) {
            count += c == form || *c == ',';
            if (*c >= '0' && *c <= '9') sizes[count - 1] = sizes[count - 1] * 10 + u32(*c - '0');
        }
    }
    const char* text;
    u32 count = 0, sizes[3] = {};
};

// Whether the agent's requests come through. It gets only what is read-only, and sets only the others.
enum reach_t : u8 { LOCAL, AGENT, AGENT_SETS_TOO };

struct SnmpObjectInfo {
    u16 id;
    const char* name;
    IndexForm index;
    reach_t reach;
    bool is_text, writable = false;
    s32 least = 0, most = 0;

    constexpr bool agent_gets() const { return reach != LOCAL && !writable; }
    constexpr bool agent_sets() const { return reach == AGENT_SETS_TOO || (reach == AGENT && writable); }
};

inline constexpr SnmpObjectInfo SNMP_OBJECTS[] = {
#define READ_INTEGER(id, name, index, reach, ...) {id, #name, index, reach, false},
#define READ_TEXT(id, name, index, reach, ...) {id, #name, index, reach, true},
#define INTEGER(id, name, index, reach, least, most, ...) {id, #name, index, reach, false, true, least, most},
#define TEXT(id, name, index, reach, ...) {id, #name, index, reach, true, true},
#include "snmp/objects.inc"
};

constexpr const SnmpObjectInfo* snmp_object_info(u32 id) {  // null: there is none
    u32 first = 0;
    for (u32 end = std::size(SNMP_OBJECTS); end - first > 1;) {
        const u32 middle = (first + end) / 2;
        (SNMP_OBJECTS[middle].id <= id ? first : end) = middle;
    }
    return SNMP_OBJECTS[first].id == id ? &SNMP_OBJECTS[first] : nullptr;
}

// The tables that the trap channel hands over whole, a byte for each entry; the first index runs fastest.
constexpr u16 ALARM_TABLES[] = {501, 503, 505, 507, 509, 511, 513, 515, 519};

}  // namespace mv
