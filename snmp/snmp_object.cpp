#include "snmp/snmp_object.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/text.h"

namespace mv {

int SnmpMibObject::set(const void* buffer, u32 length, const s32* index) {
    const int result = test(buffer, length, index);
    if (result == 0) commit();
    return result;
}

static int check(const IndexForm& form, const s32* index) {
    if (!index || u32(index[0]) != form.count + 1) return SNMP_NO_SUCH;
    for (u32 n = 0; n < form.count; ++n)
        if (u32(index[1 + n]) >= form.sizes[n]) return SNMP_BAD_INDEX;
    return index[1 + form.count] == 1 ? 0 : SNMP_BAD_INDEX;
}

// ---- Integers

static int give_integer(u32 value, void* buffer, u32* length) {
    store_be32(buffer, value);
    *length = sizeof value;
    return 0;
}

int SnmpIntHolder::get(void* buffer, u32* length, const s32*) { return give_integer(_value, buffer, length); }

int SnmpReadOnlyInteger::get(void* buffer, u32* length, const s32* index) {
    if (const int error = check(_info->index, index)) return error;
    return give_integer(_getter ? u32(_getter(index[1], index[2])) : 0, buffer, length);
}

int SnmpInteger::test(const void* buffer, u32 length, const s32* index) {
    if (const int error = check(_info->index, index)) return error;
    if (length < sizeof _value) return SNMP_BAD_VALUE;
    const s32 value = s32(load_be32(buffer));
    if (value < _info->least || value > _info->most) return SNMP_BAD_VALUE;
    _value = value;
    _i = index[1];
    _j = index[2];
    return 0;
}

void SnmpInteger::commit() {
    if (_setter) _setter(_i, _j, _value);
}

// ---- Texts

static int give_text(const char* text, void* buffer, u32* length) {
    *length = min(*length, u32(std::strlen(text)));
    std::memcpy(buffer, text, *length);
    return 0;
}

void SnmpStringHolder::setValue(const char* text) { strrcpy(_value, text, sizeof _value); }
int SnmpStringHolder::get(void* buffer, u32* length, const s32*) { return give_text(_value, buffer, length); }

int SnmpReadOnlyText::get(void* buffer, u32* length, const s32* index) {
    if (const int error = check(_info->index, index)) return error;
    char text[256] = {};
    if (_getter) _getter(index[1], index[2], text, sizeof text - 1);
    return give_text(text, buffer, length);
}

int SnmpText::test(const void* buffer, u32 length, const s32* index) {
    if (const int error = check(_info->index, index)) return error;
    if (!validate(buffer, length)) return SNMP_BAD_VALUE;
    std::memset(_value, 0, sizeof _value);
    std::memcpy(_value, buffer, min<u32>(length, sizeof _value - 1));
    _i = index[1];
    _j = index[2];
    return 0;
}

void SnmpText::commit() {
    if (_setter) _setter(_i, _j, _value);
}

}  // namespace mv
