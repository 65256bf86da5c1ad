// A handler that writes down the calls it gets.
#pragma once
#include <gtest/gtest.h>

#include <string>

#include "qosl/parser.h"
#include "qosl/semantic.h"
#include "qosl/writer.h"
#include "tests/support/texts.h"

namespace mv {

// What `write` writes with a writer of its own.
template <class Write>
std::string written(Write write) {
    static char memory[8192];
    EMemBuf stream;
    stream.attach(memory, sizeof memory);
    QoslWriter w;
    w.setStream(&stream);
    write(w);
    return {memory, size_t(stream.pptr - stream.pbase)};
}

// "Window('w1'){ x=5 m[0:1 1:2 ] f(a,b) } 0": an object with an assignment, an array whose elements have
// their indexes, and a call; then the parser's result.
struct CallLog : Semantics {
    std::string calls;

    void beginParse() override {
        calls.clear();
        _arrays = 0;
    }
    void endParse(int result) override { calls += std::to_string(result); }
    void x_startDef() override {
        const qosl_context_t* c = currentContext();
        calls += std::string(c->type) + "(" + show(c->id, c->name) + "){ ";
    }
    void x_endDef() override { calls += "} "; }
    void x_assign(const token_t* name, const token_t* op, const token_t* value) override {
        calls += name->text + std::string(op->text) + show(value->id, value->text) + " ";
    }
    void x_command(const char* argument) override { calls += popToken() + std::string("!") + argument + " "; }
    void x_startArray() override { calls += (_arrays++ ? "" : arrayName()) + std::string("[ "); }
    void x_endArray() override {
        --_arrays;
        calls += "] ";
    }
    void x_arrayElement(const token_t* element) override {
        for (u32 level = _arrays; level; --level) {
            calls += std::to_string(arrayIndex(level - 1)) + (level > 1 ? "." : ":");
        }
        calls += show(element->id, element->text) + " ";
    }
    void collectList() override {
        Semantics::collectList();
        calls += listName + std::string("(");
        for (u32 i = 0; i < listCount; ++i) calls += (i ? "," : "") + std::string(listItems[i]);
        calls += ") ";
    }

    // The calls of a whole text.
    std::string of(const std::string& text, std::initializer_list<const char*> args = {}) {
        TextStream stream(text);
        QoslStreamInput input;
        EXPECT_EQ(input.attachInput(&stream), 0);
        const int result = QoslParser(&input, this).parse(u32(args.size()), args.begin());
        EXPECT_EQ(std::to_string(result), calls.substr(calls.find_last_of(' ') + 1));
        return calls;
    }

  private:
    static std::string show(u32 id, const char* text) {
        return id == QOSL_STRING ? "'" + std::string(text) + "'"
               : id == QOSL_HEX  ? "&" + std::string(text)
                                 : text;
    }

    u32 _arrays = 0;
};

}  // namespace mv
