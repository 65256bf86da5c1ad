// The handler of a text of the object language: QoslParser calls the virtual operations, a subclass overrides
// the hooks it needs (x_...). Objects open a context while their body is read; the tokens of a statement wait
// in a stack until it is complete. Texts of tokens taken from there are valid until the next one is pushed.
#pragma once
#include "lib/util/containers/symbol_table.h"
#include "qosl/token.h"

namespace mv {

// An open object: type(name) { ... }
struct qosl_context_t {
    char name[256];  // empty when there was none
    char type[256];
    u32 id;  // of the name's token
    char path[256];
    u32 value;  // the handler's own
};

class Semantics {
  public:
    static constexpr u32 MAX_CONTEXTS = 6, MAX_ARRAYS = 8, MAX_PENDING = 32;

    // ---- For the parser.
    virtual void reset();
    virtual void pushToken(const token_t* token);  // of more than MAX_PENDING the oldest is lost
    virtual void command();
    virtual void assign();
    virtual void contextPush();  // the object's type and name are pending
    virtual void contextPop();
    virtual void markList();  // the arguments of a call follow
    virtual void collectList();
    virtual void beginParse() {}
    virtual void endParse(int) {}
    virtual void arrayBegin();
    virtual void arrayEnd();
    virtual void arrayElement();

    // ---- Hooks.
    virtual void x_startDef() {}  // a context was opened, or refused for there are too many
    virtual void x_endDef() {}    // the innermost context is about to close
    virtual void x_assign(const token_t* name, const token_t* op, const token_t* value);
    virtual void x_commandToken(const token_t* argument);
    virtual void x_assignText(const char*, const char*, const char*) {}  // name, operator, value
    virtual void x_command(const char*) {}  // its argument; the command's name is still pending
    virtual void x_startArray() {}
    virtual void x_endArray() {}
    virtual void x_arrayElement(const token_t*) {}

    // ---- For subclasses.
    u32 depth = 0;  // open contexts
    qosl_context_t* currentContext() { return depth ? &_contexts[depth - 1] : nullptr; }
    qosl_context_t* parentContext() { return depth > 1 ? &_contexts[depth - 2] : nullptr; }
    void contextPush(const char* type, const token_t* name);  // without a hook
    qosl_context_t* popContext();                             // the same
    void setContextValue(u32 value);
    qosl_context_t* findContext(bool (*fits)(const qosl_context_t*));  // from the innermost outwards

    const char* popToken();  // null when none is pending
    const token_t* popTokenRecord();

    // The call that collectList took last: name(items).
    const char* listName = nullptr;
    const char* listItems[MAX_PENDING] = {};
    u32 listCount = 0;

    const char* arrayName() const { return _outerArrayName; }  // of the outermost array
    u32 arrayIndex(u32 level) const;  // elements so far in the array that many levels out

    static u32 tokenValue(const token_t* token);
    static int findName(const char* text, const token_t* table, u32 count);  // its id, or -1

    // The names that the subclass knows.
    void setSymbolTable(const token_t** slots, u32 count) { _symbols = {slots, count}; }
    int addToken(const token_t* entry);
    const token_t* findSymbol(const char* text) const { return _symbols.find(text); }
    u32 hashOf(const char* text) const { return _symbols.hash(text); }
    int probe(u32 slot, const char* text) const { return _symbols.probe(slot, text); }

  private:
    qosl_context_t _contexts[MAX_CONTEXTS];
    char _outerArrayName[256] = "";
    u32 _arrayDepth = 0;
    u32 _arrayCount[MAX_ARRAYS] = {};  // elements so far, the outermost array first
    token_t _pending[MAX_PENDING];     // a ring: both ends only count modulo its size
    u32 _pendingBegin = 0, _pendingEnd = 0;
    u32 _listMark = 0;  // _pendingEnd when the list began
    SymbolTable<token_t> _symbols;
};

}  // namespace mv
