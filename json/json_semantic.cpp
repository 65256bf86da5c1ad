/*
 * Tracks where the parser stands and passes its values on to the subclass. Tokens are copied into
 * two pending slots, because the lexer reuses its own; contextPush takes a container's name from
 * there, pairValue and arrayValue take the rest. The callbacks get pointers into these slots,
 * which later tokens overwrite.
 */
#include "json/json_semantic.h"

#include <assert.h>

#include "lib/util/number.h"
#include "lib/util/text.h"

namespace mv {

void JsonContextStack::pushToken(const json_token_t* token) {
    if (pendingCount < 2) pending[pendingCount++] = *token;
}

bool JsonContextStack::contextPush(u32 kind) {
    const json_token_t* name = popToken();
    if (depth == sizeof contexts / sizeof *contexts) return false;
    json_context_t& c = contexts[depth++];
    strrcpy(c.name, name ? name->text : "", sizeof c.name);
    c.kind = kind;
    c.count = 0;
    return true;
}

json_context_t* JsonContextStack::innermost(u32 kind) {
    for (u32 i = depth; i; --i) {
        if (contexts[i - 1].kind == kind) return &contexts[i - 1];
    }
    return nullptr;
}

int JsonContextStack::enclosingArrayIndex() {
    const json_context_t* array = enclosingArray();
    // The count covers finished elements, so it is the index of the one being read: 2 during the
    // third object.
    return array ? int(array->count) : -1;
}

bool JsonContextStack::inArray(const char* name) {
    const json_context_t* array = enclosingArray();
    return array && !strcmp(array->name, name);
}

int JsonContextStack::findContext(const char* name) {
    for (u32 i = 0; i < depth; ++i) {
        if (!strcmp(contexts[i].name, name)) return int(i);
    }
    return -1;
}

int JsonSemantics::addToken(const json_token_t* entry) {
    if (!entry) return -1;
    if (!names.nameSlots) return -2;
    const int hash_index = names.add(entry);
    assert_in("int JsonSemantics::addToken(json_token_t*)", hash_index != -1);
    return 0;
}

u32 JsonSemantics::tokenValue(const json_token_t* token) {
    // strtoul stops at the first character that is no digit: 12.9 gives 12, and 1e3 gives 1.
    return token->id == JSON_NUMBER ? strtoul(token->text, nullptr, 10) : token->id == JSON_TRUE;
}

void JsonSemantics::objectEnd() {
    if (depth) onObjectEnd(current());
}

void JsonSemantics::elementDone() {
    if (depth) ++current()->count;
}

void JsonSemantics::arrayValue() {
    // Counted only after the callback, so that enclosingArrayIndex gives this element's own index
    // there.
    onArrayValue(popToken());
    elementDone();
}

void JsonSemantics::pairValue() {
    // The value was pushed last, so it comes off first.
    const json_token_t* value = popToken();
    const json_token_t* name = popToken();
    onPair(name, value, tokenValue(value));
}

}  // namespace mv
