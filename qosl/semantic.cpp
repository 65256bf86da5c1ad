#include "qosl/semantic.h"

#include <assert.h>

#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

void Semantics::reset() {
    depth = 0;
    _arrayDepth = 0;
    _outerArrayName[0] = 0;
    _pendingBegin = _pendingEnd = 0;
}

// ---- Pending tokens.
void Semantics::pushToken(const token_t* token) {
    token_t& slot = _pending[_pendingEnd++ % MAX_PENDING];
    slot.id = token->id;
    char* to = slot.text;  // short texts: copied faster than measured
    for (const char* from = token->text; (*to = *from); ++from) ++to;
    if (_pendingEnd - _pendingBegin > MAX_PENDING) ++_pendingBegin;
}

const token_t* Semantics::popTokenRecord() {
    return _pendingEnd == _pendingBegin ? nullptr : &_pending[--_pendingEnd % MAX_PENDING];
}

const char* Semantics::popToken() {
    const token_t* const token = popTokenRecord();
    return token ? token->text : nullptr;
}

u32 Semantics::tokenValue(const token_t* token) {
    if (token->id == QOSL_HEX) return strtoul(token->text, nullptr, 16);
    if (token->id == QOSL_STRING && token->text[0] == '&') return strtoul(token->text + 1, nullptr, 16);
    return strtoul(token->text, nullptr, 10);
}

// ---- Statements.
void Semantics::command() { x_command(popToken()); }

void Semantics::assign() {
    const token_t* const value = popTokenRecord();
    const token_t* const op = popTokenRecord();
    const token_t* const name = popTokenRecord();
    if (name) x_assign(name, op, value);
}

void Semantics::x_assign(const token_t* name, const token_t* op, const token_t* value) {
    x_assignText(name->text, op->text, value->text);
}

void Semantics::x_commandToken(const token_t* argument) { x_command(argument->text); }

void Semantics::markList() { _listMark = _pendingEnd; }

void Semantics::collectList() {
    listCount = u32(clamp(s32(_pendingEnd - _listMark), 0, s32(MAX_PENDING)));
    for (u32 i = listCount; i; --i) listItems[i - 1] = popToken();
    listName = popToken();
}

// ---- Objects.
void Semantics::contextPush() {
    const token_t* const name = popTokenRecord();
    if (!name) return;
    const char* const type = popToken();
    contextPush(type ? type : "", name);
    x_startDef();
}

void Semantics::contextPush(const char* type, const token_t* name) {
    if (depth == MAX_CONTEXTS) {
        kprintf("%s: Semantic error. Too many embedded contexts (%u)\n", "contextPush", depth);
        return;
    }
    qosl_context_t& context = _contexts[depth++];
    strrcpy(context.name, name->text, sizeof context.name);
    strrcpy(context.type, type, sizeof context.type);
    strrcpy(context.path, name->text, sizeof context.path);
    context.id = name->id;
    context.value = 0;
}

void Semantics::contextPop() {
    x_endDef();
    popContext();
}

qosl_context_t* Semantics::popContext() { return depth ? &_contexts[--depth] : nullptr; }

void Semantics::setContextValue(u32 value) {
    if (depth) currentContext()->value = value;
}

qosl_context_t* Semantics::findContext(bool (*fits)(const qosl_context_t*)) {
    for (u32 i = depth; i; --i) {
        if (fits(&_contexts[i - 1])) return &_contexts[i - 1];
    }
    return nullptr;
}

// ---- Arrays.
void Semantics::arrayBegin() {
    if (_arrayDepth == MAX_ARRAYS) return;
    if (!_arrayDepth) {
        popToken();
        const char* const name = popToken();
        strrcpy(_outerArrayName, name ? name : "", sizeof _outerArrayName);
    }
    _arrayCount[_arrayDepth++] = 0;
    x_startArray();
}

void Semantics::arrayElement() {
    const token_t* const element = popTokenRecord();
    if (!element) return;
    x_arrayElement(element);
    if (_arrayDepth) ++_arrayCount[_arrayDepth - 1];
}

void Semantics::arrayEnd() {
    x_endArray();
    if (_arrayDepth) --_arrayDepth;
    if (_arrayDepth) ++_arrayCount[_arrayDepth - 1];
}

u32 Semantics::arrayIndex(u32 level) const {
    return level < _arrayDepth ? _arrayCount[_arrayDepth - 1 - level] : 0;
}

// ---- Names.
int Semantics::findName(const char* text, const token_t* table, u32 count) {
    for (const token_t* t = table; t != table + count; ++t) {
        if (!strcmp(t->text, text)) return int(t->id);
    }
    return -1;
}

int Semantics::addToken(const token_t* entry) {
    if (!entry) return -1;
    if (!_symbols.nameSlots) return -2;
    const int hashidx = _symbols.add(entry);
    assert_in("int Semantics::addToken(token_t*)", hashidx != -1);
    return 0;
}

}  // namespace mv
