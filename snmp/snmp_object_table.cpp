// An object for each line of objects.inc, and the way to them by VarID.
#include <array>

#include "layout/drivers/data_driver.h"
#include "lib/input/input_ip.h"
#include "lib/output/display_output.h"
#include "libmv/protocols/names.h"
#include "snmp/handlers.h"
#include "snmp/snmp_facade.h"
#include "snmp/snmp_object.h"
#include "sw/sdi/audio_hardware.h"
#include "sw/sdi/fpga/temperatures.h"
#include "sw/sdi/reference/genlock.h"

namespace mv {
namespace {

using namespace snmp_facade;

// What the agent keeps in a table of flags.
template <u32 ID>
s32& flags(u32 i, u32 j = 0) {
    // The template gives each ID an array of its own, sized at compile time from that ID's index
    // form and zero at the start. A form with a single index gets a second dimension of 1, so j
    // can stay at its default of 0. Callers must keep i and j below these sizes.
    constexpr IndexForm form = snmp_object_info(ID)->index;
    static s32 words[form.sizes[0]][form.count > 1 ? form.sizes[1] : 1];
    return words[i][j];
}

// With the numbers below, these fifteen holders fill the table from id 0 and get their values in
// snmp_objects_init.
SnmpStringHolder first_texts[6], second_texts[5];
SnmpIntHolder first_numbers[3], last_number;

// clang-format off
#pragma GCC diagnostic ignored "-Wunused-parameter"
#define GETS_INTEGER(...) {__VA_OPT__([](u32 i, u32 j) { return s32(__VA_ARGS__); })}
// The lambdas of these four macros capture nothing. Where the list leaves a getter or setter
// empty, __VA_OPT__ drops the lambda and the constructor gets {}.
#define GETS_TEXT(...)    {__VA_OPT__([](u32 i, u32 j, char* text, u32 size) { __VA_ARGS__; })}
#define SETS_INTEGER(...) {__VA_OPT__([](u32 i, u32 j, s32 value) { __VA_ARGS__; })}
#define SETS_TEXT(...)    {__VA_OPT__([](u32 i, u32 j, const char* text) { __VA_ARGS__; })}
#define READ_INTEGER(id, name, index, reach, getter) \
    constinit SnmpReadOnlyInteger name##_object(snmp_object_info(id), GETS_INTEGER(getter));
#define READ_TEXT(id, name, index, reach, getter) \
    constinit SnmpReadOnlyText name##_object(snmp_object_info(id), GETS_TEXT(getter));
#define INTEGER(id, name, index, reach, least, most, getter, setter) \
    constinit SnmpInteger name##_object(snmp_object_info(id), GETS_INTEGER(getter), SETS_INTEGER(setter));
#define TEXT(id, name, index, reach, getter, setter) \
    constinit SnmpText name##_object(snmp_object_info(id), GETS_TEXT(getter), SETS_TEXT(setter));
#include "snmp/objects.inc"
// clang-format on

constinit std::array<SnmpMibObject*, NUM_VAR_IDS> snmp_object_table = [] {
    // A slot that neither the holders nor the list fill stays null, and snmp_object_call answers
    // SNMP_NO_SUCH for it until an object is registered there.
    std::array<SnmpMibObject*, NUM_VAR_IDS> table = {};
    u32 id = 0;
    for (auto& holder : first_texts) table[id++] = &holder;
    for (auto& holder : first_numbers) table[id++] = &holder;
    for (auto& holder : second_texts) table[id++] = &holder;
    // The loops have used 0 to 5, 6 to 8 and 9 to 13, so this is slot 14.
    table[id] = &last_number;
#define READ_INTEGER(id, name, ...) table[id] = &name##_object;
#define READ_TEXT READ_INTEGER
#define INTEGER READ_INTEGER
#define TEXT READ_INTEGER
#include "snmp/objects.inc"
    return table;
}();

}  // namespace

// Reaches the objects by name, not through the table, so one that snmp_object_register has put in
// their place gets neither a value nor a reset.
void snmp_objects_init(const SnmpHolderValues& values) {
    for (u32 n = 0; n < std::size(first_texts); ++n) first_texts[n].setValue(values.first_texts[n]);
    for (u32 n = 0; n < std::size(first_numbers); ++n) first_numbers[n].setValue(values.first_numbers[n]);
    for (u32 n = 0; n < std::size(second_texts); ++n) second_texts[n].setValue(values.second_texts[n]);
    last_number.setValue(values.last_number);
#define READ_INTEGER(id, name, ...) name##_object.reset();
#define READ_TEXT READ_INTEGER
#define INTEGER READ_INTEGER
#define TEXT READ_INTEGER
#include "snmp/objects.inc"
}

// Only the pointer is stored: the object must live as long as its slot may be called. Null takes
// the id out of service.
int snmp_object_register(u32 var_id, SnmpMibObject* object) {
    if (var_id >= NUM_VAR_IDS) return SNMP_NO_SUCH;
    snmp_object_table[var_id] = object;
    return 0;
}

int snmp_object_call(void* buffer, u32* length, u32 operation, u32 var_id, const s32* index) {
    SnmpMibObject* const object = var_id < NUM_VAR_IDS ? snmp_object_table[var_id] : nullptr;
    if (!object) return SNMP_NO_SUCH;
    switch (operation) {
        case SNMP_GET:
            return object->get(buffer, length, index);
        case SNMP_TEST: {
            u8 scratch[256];
            const int result = object->test(buffer, *length, index);
            // This read goes to scratch, so the value under test stays as it is in the caller's
            // buffer. It must follow the test, since it is handed the length itself and could
            // change it.
            object->get(scratch, length, index);
            return result;
        }
        // Commit and undo take no arguments, so buffer, length and index aren't looked at.
        case SNMP_COMMIT:
            object->commit();
            return 0;
        case SNMP_UNDO:
            object->undo();
            return 0;
        case SNMP_SET:
            return object->set(buffer, *length, index);
    }
    return SNMP_NO_SUCH;
}

}  // namespace mv
