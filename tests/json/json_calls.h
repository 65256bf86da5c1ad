// Writes down the calls that a JSON document produces: "<" and ">result" for the document,
// "name=text#number", "index:text" for an array's element, "name{", "name}", "name[" and "name]count".
#pragma once
#include <string>

#include "json/json_parser.h"

namespace mv {

class JsonCalls : public JsonSemantics {
  public:
    std::string calls;

    void startDocument() override { calls = "<"; }
    void endDocument(int result) override { calls += " >" + std::to_string(result); }
    void onPair(const json_token_t* name, const json_token_t* value, u32 number) override {
        add(name->text) += "=" + kind(value) + "#" + std::to_string(number);
    }
    void onArrayValue(const json_token_t* value) override {
        add(std::to_string(enclosingArrayIndex())) += ":" + kind(value);
    }
    void onObjectBegin(const json_context_t* c) override { add(c->name) += '{'; }
    void onObjectEnd(const json_context_t* c) override { add(c->name) += '}'; }
    void onArrayBegin(const json_context_t* c) override { add(c->name) += '['; }
    void onArrayEnd(const json_context_t* c) override { add(c->name) += ']' + std::to_string(c->count); }

  private:
    std::string& add(const std::string& text) { return calls += " " + text; }
    static std::string kind(const json_token_t* t) {
        return t->id == JSON_STRING ? "'" + std::string(t->text) + "'"
               : t->id == JSON_NULL ? "null"
                                    : t->text;
    }
};

}  // namespace mv
