// Reads a text of the object language and tells a handler of each statement. The input and the handler
// belong to the caller; one text is read by one thread.
//
//     QoslStreamInput input;
//     if (input.attachInput(&stream) == 0) QoslParser(&input, &handler).parse();
#pragma once
#include "qosl/input.h"

namespace mv {

class Semantics;

class QoslParser {
  public:
    QoslParser(QoslLineInput* input, Semantics* semantics) : _input(input), _semantics(semantics) {}

    // 0, or -1 after a syntax error, which the console shows. $1 in the text stands for the first argument.
    int parse(u32 argCount = 0, const char* const* args = nullptr);

  private:
    bool is(u32 id) const { return _token->id == id; }
    bool isOneOf(u32 ids) const { return ids >> _token->id & 1; }
    void read() { _token = _input->nextToken(); }
    void expect(u32 id);
    void error(u32 expected);
    bool halted() const;
    void tooDeep(u32 expected);

    void statements(u32 objects);  // the numbers say how many are open
    void object(u32 objects);
    void argument();
    void command();
    void identifier();
    void call();
    void array(u32 arrays);
    void element();
    void value();
    void scriptArgument();

    QoslLineInput* _input;
    Semantics* _semantics;
    const token_t* _token = nullptr;
    int _result = 0;
    u32 _argCount = 0;
    const char* const* _args = nullptr;
};

}  // namespace mv
