// The managed variables, by VarID. An instance is named by an array {n, index ..., 1} of at least five words,
// and a value is the wire's bytes: a big-endian integer or a text without its end. A get may come from any
// thread; the other operations share a pending value and come from one alone.
#pragma once
#include "snmp/object_list.h"

namespace mv {

enum : int {
    SNMP_NO_SUCH = -1,  // object, operation, or number of indexes
    SNMP_BAD_VALUE = -2,
    SNMP_BAD_INDEX = -3,  // or the object can't be written
};

class SnmpMibObject {
  public:
    // `length` is the room on entry, and then the value's.
    virtual int get(void* /*buffer*/, u32* /*length*/, const s32* /*index*/) { return SNMP_BAD_INDEX; }
    // Keeps a value that it accepts for `commit`.
    virtual int test(const void* /*buffer*/, u32 /*length*/, const s32* /*index*/) { return SNMP_BAD_INDEX; }
    virtual void commit() {}
    virtual int set(const void* buffer, u32 length, const s32* index);
    virtual void undo() {}
    virtual int validate(const void* /*text*/, u32 /*length*/) { return 1; }

  protected:
    ~SnmpMibObject() = default;
};

enum snmp_operation_t : u32 { SNMP_GET, SNMP_TEST, SNMP_COMMIT, SNMP_UNDO, SNMP_SET };
int snmp_object_call(void* buffer, u32* length, u32 operation, u32 var_id, const s32* index);
int snmp_object_register(u32 var_id, SnmpMibObject* object);  // 0, or -1

// Sets the holders, VarID 0 to 14, and clears what the other objects keep for `commit`.
struct SnmpHolderValues {
    const char* first_texts[6];
    u32 first_numbers[3];
    const char* second_texts[5];
    u32 last_number;
};
void snmp_objects_init(const SnmpHolderValues& values);

// ---- The kinds of objects

class SnmpIntHolder final : public SnmpMibObject {
  public:
    void setValue(u32 value) { _value = value; }
    int get(void* buffer, u32* length, const s32*) override;

  private:
    u32 _value = 0;
};

class SnmpStringHolder final : public SnmpMibObject {
  public:
    void setValue(const char* text);
    int get(void* buffer, u32* length, const s32*) override;

  private:
    char _value[256] = {};
};

// Getters and setters may be null.
class SnmpReadOnlyInteger : public SnmpMibObject {
  public:
    using Getter = s32 (*)(u32 i, u32 j);
    constexpr SnmpReadOnlyInteger(const SnmpObjectInfo* info, Getter getter) : _info(info), _getter(getter) {}
    int get(void* buffer, u32* length, const s32* index) override;
    void reset() {}

  protected:
    const SnmpObjectInfo* _info;
    Getter _getter;
};

class SnmpInteger final : public SnmpReadOnlyInteger {
  public:
    using Setter = void (*)(u32 i, u32 j, s32 value);
    constexpr SnmpInteger(const SnmpObjectInfo* info, Getter getter, Setter setter)
        : SnmpReadOnlyInteger(info, getter), _setter(setter) {}
    int test(const void* buffer, u32 length, const s32* index) override;
    void commit() override;
    void reset() { _value = 0; }

  private:
    Setter _setter;
    s32 _value = 0;
    u32 _i = 0, _j = 0;
};

class SnmpReadOnlyText : public SnmpMibObject {
  public:
    using Getter = void (*)(u32 i, u32 j, char* text, u32 size);
    constexpr SnmpReadOnlyText(const SnmpObjectInfo* info, Getter getter) : _info(info), _getter(getter) {}
    int get(void* buffer, u32* length, const s32* index) override;
    void reset() {}

  protected:
    const SnmpObjectInfo* _info;
    Getter _getter;
};

class SnmpText final : public SnmpReadOnlyText {
  public:
    using Setter = void (*)(u32 i, u32 j, const char* text);
    constexpr SnmpText(const SnmpObjectInfo* info, Getter getter, Setter setter)
        : SnmpReadOnlyText(info, getter), _setter(setter) {}
    int test(const void* buffer, u32 length, const s32* index) override;
    void commit() override;
    void reset() { _value[0] = 0; }

  private:
    Setter _setter;
    char _value[255] = {};
    u32 _i = 0, _j = 0;
};

}  // namespace mv
