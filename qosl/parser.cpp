/*
 * Parses the object language by recursive descent: _token is the one token looked at, and the
 * rules read on past what they have recognised. Names and values are pushed to Semantics as they
 * come, and a further call tells it what they form. The first syntax error sets _result to -1,
 * which stops the loop in statements and is returned by parse; the rules under way still run to
 * their ends and may print further errors.
 */
#include "qosl/parser.h"

#include "lib/util/number.h"
#include "lib/util/text.h"
#include "qosl/semantic.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

constexpr u32 TOO_MANY_OBJECTS = 32;                       // nested; the handler keeps fewer
constexpr u32 MAX_ARGUMENTS = Semantics::MAX_PENDING - 1;  // of a call, whose name is pending too

// Sets of token ids, one bit for each, so an id must be below 32.
constexpr u32 NUMBER_OR_STRING = 1 << QOSL_NUMBER | 1 << QOSL_STRING;
constexpr u32 ELEMENTS = NUMBER_OR_STRING | 1 << QOSL_HEX;
constexpr u32 VALUES = ELEMENTS | 1 << QOSL_IDENTIFIER | 1 << QOSL_GLOBAL_VAR;

constexpr token_t END_OF_FILE = {QOSL_END_OF_FILE, ""};

}  // namespace

int QoslParser::parse(u32 argCount, const char* const* args) {
    _semantics->reset();
    _semantics->beginParse();
    _result = 0;
    _argCount = argCount;
    _args = args;
    read();
    statements(0);
    // statements returns at a token that begins none; at the outermost level only the end is
    // right, so a stray } is caught here.
    if (!_result) expect(QOSL_END_OF_FILE);
    _semantics->endParse(_result);
    return _result;
}

void QoslParser::expect(u32 id) {
    if (is(id)) {
        read();
    } else {
        error(id);
    }
}

void QoslParser::error(u32 expected) {
    kprintf("Line %d: Syntax error (%s) expecting '%s' \n", _input->position.line + 1, _token->text,
            qosl_token_name(int(expected)));
    _result = -1;
}

bool QoslParser::halted() const {
    if (_result) puts("Parser halting.");
    return _result;
}

// Nothing more is read, so that the rules under way end soon.
void QoslParser::tooDeep(u32 expected) {
    error(expected);
    _token = &END_OF_FILE;
}

void QoslParser::statements(u32 objects) {
    while (!_result) {
        switch (_token->id) {
            case QOSL_OBJECT:
                object(objects + 1);
                break;
            case QOSL_CMD:
                command();
                break;
            case QOSL_IDENTIFIER:
                identifier();
                break;
            default:
                return;
        }
    }
}

// type(name) { statements }
void QoslParser::object(u32 objects) {
    // The outermost object counts 1, so 31 can be nested and the 32nd is refused.
    if (objects == TOO_MANY_OBJECTS) return tooDeep(QOSL_BODY_CLOSE);
    read();
    _semantics->pushToken(_token);
    expect(QOSL_IDENTIFIER);
    expect(QOSL_LIST_OPEN);
    const u32 outside = _semantics->depth;
    if (!halted()) {
        argument();
        _semantics->contextPush();
    }
    // contextPush may not have run, or not have added a level; popping then would take away the
    // context of an outer object.
    const bool opened = _semantics->depth > outside;
    expect(QOSL_LIST_CLOSE);
    expect(QOSL_BODY_OPEN);
    if (!halted()) statements(objects);
    expect(QOSL_BODY_CLOSE);
    if (opened) _semantics->contextPop();
}

// The one argument of an object or command; without one an empty text takes its place.
void QoslParser::argument() {
    if (isOneOf(NUMBER_OR_STRING)) {
        _semantics->pushToken(_token);
        read();
    } else {
        const token_t none = {_token->id, ""};
        _semantics->pushToken(&none);
    }
}

// cmd name(argument)
void QoslParser::command() {
    read();
    _semantics->pushToken(_token);
    expect(QOSL_IDENTIFIER);
    expect(QOSL_LIST_OPEN);
    if (halted()) return;
    argument();
    expect(QOSL_LIST_CLOSE);
    _semantics->command();
}

// name = value, name = [ ... ] or name(values)
void QoslParser::identifier() {
    _semantics->pushToken(_token);
    read();
    if (is(QOSL_ASSIGN)) {
        // The sign is pushed as well, so name, sign and value are there when assign is called.
        _semantics->pushToken(_token);
        read();
        if (is(QOSL_ARRAY_OPEN)) return array(1);
        value();
        if (!halted()) _semantics->assign();
    } else if (is(QOSL_LIST_OPEN)) {
        call();
    } else {
        error(QOSL_UNKNOWN);
    }
}

void QoslParser::call() {
    _semantics->markList();
    read();
    // f() and f(1,) are accepted. Beyond the limit the loop just ends, and the next value fails at
    // the closing bracket.
    for (u32 count = 0; !is(QOSL_LIST_CLOSE) && count < MAX_ARGUMENTS; ++count) {
        value();
        if (!is(QOSL_COMMA)) break;
        read();
    }
    expect(QOSL_LIST_CLOSE);
    _semantics->collectList();
}

void QoslParser::array(u32 arrays) {
    if (arrays > Semantics::MAX_ARRAYS) return tooDeep(QOSL_ARRAY_CLOSE);
    _semantics->arrayBegin();
    read();
    for (;;) {
        if (is(QOSL_ARRAY_OPEN)) {
            array(arrays + 1);
            if (is(QOSL_COMMA)) read();
        } else if (is(QOSL_ARRAY_CLOSE)) {
            read();
            return _semantics->arrayEnd();
        } else if (halted()) {
            // element leaves a wrong token unread, so without this exit the loop would not end.
            return;
        } else {
            element();
        }
    }
}

void QoslParser::element() {
    _semantics->pushToken(_token);
    if (isOneOf(ELEMENTS)) {
        read();
    } else {
        error(QOSL_UNKNOWN);
    }
    _semantics->arrayElement();
    if (is(QOSL_COMMA)) {
        read();
    } else if (!is(QOSL_ARRAY_CLOSE)) {
        error(QOSL_UNKNOWN);
    }
}

void QoslParser::value() {
    if (halted()) return;
    if (is(QOSL_SCRIPT_ARGUMENT)) return scriptArgument();
    // Pushed before it is read past, because the input reuses the token's storage.
    _semantics->pushToken(_token);
    if (isOneOf(VALUES)) {
        read();
    } else {
        error(QOSL_UNKNOWN);
    }
}

// $1 is the first argument.
void QoslParser::scriptArgument() {
    if (!_token->text[0]) return error(QOSL_SCRIPT_ARGUMENT);
    const u32 number = strtoul(_token->text, nullptr, 10);
    token_t text = {QOSL_STRING, ""};
    // With two arguments $2 is args[1]; $0 and $3 give an empty text and no error. The token is a
    // string even if digits were passed.
    if (number && number <= _argCount) strrcpy(text.text, _args[number - 1], sizeof text.text);
    _semantics->pushToken(&text);
    read();
}

}  // namespace mv
