// What receives a JSON document: a subclass of JsonSemantics overrides the calls it needs, one for each
// member, element and container, and asks the stack of open containers where it stands. The outermost object
// is not on the stack.
#pragma once
#include "json/json_lexer.h"
#include "lib/util/containers/symbol_table.h"

namespace mv {

enum json_kind_t : u32 { JSON_KIND_OBJECT, JSON_KIND_ARRAY };

struct json_context_t {
    char name[96];  // of the member that holds the container; empty within an array
    u32 kind;
    u32 count;  // elements of this array so far; nested arrays don't count
};

class JsonContextStack {
  public:
    json_context_t contexts[16] = {};  // the outermost first
    u32 depth = 0;
    json_token_t pending[2] = {};  // a name and a value on their way to the subclass
    u32 pendingCount = 0;

    void reset() { depth = pendingCount = 0; }
    void pushToken(const json_token_t* token);  // dropped when two are pending
    json_token_t* popToken() { return pendingCount ? &pending[--pendingCount] : nullptr; }
    bool contextPush(u32 kind);  // takes the pending name; false when too many are open
    json_context_t* contextPop() { return depth ? &contexts[--depth] : nullptr; }

    // Null when there is no such container.
    json_context_t* current() { return depth ? &contexts[depth - 1] : nullptr; }
    json_context_t* parent() { return depth > 1 ? &contexts[depth - 2] : nullptr; }
    json_context_t* enclosingArray() { return innermost(JSON_KIND_ARRAY); }
    json_context_t* enclosingObjectContext() { return innermost(JSON_KIND_OBJECT); }

    int enclosingArrayIndex();          // of the element being read; -1 outside arrays
    bool inArray(const char* name);     // the innermost array has this name
    int findContext(const char* name);  // the outermost one's index, or -1

  private:
    json_context_t* innermost(u32 kind);
};

class JsonSemantics : public JsonContextStack {
  public:
    virtual void startDocument() {}
    virtual void endDocument(int) {}  // 0, or -1 after an error
    // A member's name, its value and the value's tokenValue.
    virtual void onPair(const json_token_t*, const json_token_t*, u32) {}
    virtual void onArrayValue(const json_token_t*) {}
    virtual void onObjectBegin(const json_context_t*) {}
    virtual void onObjectEnd(const json_context_t*) {}
    virtual void onArrayBegin(const json_context_t*) {}
    virtual void onArrayEnd(const json_context_t*) {}

    // The names that the subclass knows; see lib/util/containers/symbol_table.h.
    void setSymbolTable(const json_token_t** slots, u32 count) { names = {slots, count}; }
    int addToken(const json_token_t* entry);  // 0; -1 without an entry, -2 without a table
    const json_token_t* findName(const char* name) const { return names.find(name); }
    const json_token_t* findToken(const json_token_t* t) const { return t ? findName(t->text) : nullptr; }
    u32 hashOf(const char* name) const { return names.hash(name); }
    int probe(u32 slot, const char* name) const { return names.probe(slot, name); }

    // A number without sign and fraction, 1 for true, 0 for everything else.
    static u32 tokenValue(const json_token_t* token);

    // What the parser calls.
    void objectBegin() { onObjectBegin(current()); }
    void objectEnd();
    void arrayBegin() { onArrayBegin(current()); }
    void arrayEnd() { onArrayEnd(current()); }
    void arrayValue();
    void elementDone();
    void pairValue();

  protected:
    ~JsonSemantics() = default;

  private:
    SymbolTable<json_token_t> names;
};

}  // namespace mv
