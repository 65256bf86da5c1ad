/*
 * Checks the grammar by recursive descent and turns what it recognises into calls on the
 * semantics. members and elements loop over the content of a container and reach nested ones
 * through container. Names and scalars travel by pushToken, which has to come before the
 * pairValue, arrayValue or contextPush that takes them. The rules share the error flag: once it is
 * set, their loops run out and parse returns -1.
 */
#include "json/json_parser.h"

#include "lib/util/unicode/utf8.h"
#include "zyk/kprintf.h"

namespace mv {

int JsonParser::parse() {
    semantics->reset();
    result = 0;
    error = 0;
    read();
    semantics->startDocument();
    // The outermost object bypasses container, so it takes no context and its begin is not
    // announced. members leaves the closing brace as the current token, which expect then checks.
    if (token->id == JSON_OBJECT) {
        members();
    } else {
        fail({JSON_OBJECT});
    }
    if (!error) expect(JSON_OBJECT_END);
    if (!error) expect(JSON_END_OF_FILE);
    semantics->endDocument(result);
    return result;
}

void JsonParser::expect(u32 id) {
    if (token->id == id) {
        read();
    } else {
        fail({id});
    }
}

// The current token opens the object; its last one closes it.
void JsonParser::members() {
    for (bool first = true; !error; first = false) {
        read();
        if (token->id == JSON_OBJECT_END) {
            semantics->objectEnd();
            semantics->contextPop();
            return;
        }
        if (!first) {
            if (token->id != JSON_COMMA) return fail({JSON_OBJECT_END, JSON_COMMA});
            // Behind a comma only a name will do, so {"a":1,} is refused at the brace.
            read();
        }
        if (token->id == JSON_STRING) {
            pair();
        } else if (first) {
            fail({JSON_OBJECT_END, JSON_STRING});
        } else {
            fail({JSON_STRING});
        }
    }
}

// A pair without its colon is delivered, too, before the parse ends.
void JsonParser::pair() {
    semantics->pushToken(token);
    read();
    if (token->id == JSON_COLON) {
        read();
    } else {
        fail({JSON_COLON});
    }
    if (token->id == JSON_ARRAY || token->id == JSON_OBJECT) {
        container();
    } else if (json_is_scalar(token->id)) {
        semantics->pushToken(token);
        semantics->pairValue();
    } else {
        fail({JSON_OBJECT, JSON_ARRAY, JSON_STRING, JSON_NUMBER, JSON_TRUE, JSON_FALSE, JSON_NULL});
    }
}

void JsonParser::container() {
    const bool array = token->id == JSON_ARRAY;
    // The context has to come first: arrayBegin and objectBegin pass on the innermost one, and the
    // pending name moves into it.
    if (!semantics->contextPush(array ? JSON_KIND_ARRAY : JSON_KIND_OBJECT)) {
        return stop("Semantic error. Too many embedded contexts.");
    }
    if (array) {
        semantics->arrayBegin();
    } else {
        semantics->objectBegin();
    }
    // An error stands here already when pair missed its colon. The begin has then been delivered,
    // but no end follows.
    if (error) {
        kprintf("Parser halting.");
    } else if (array) {
        elements();
    } else {
        members();
    }
}

// A nested array needs no comma before it.
void JsonParser::elements() {
    for (bool first = true; !error; first = false) {
        read();
        if (token->id == JSON_ARRAY_END) {
            semantics->arrayEnd();
            semantics->contextPop();
            return;
        }
        if (!first && token->id != JSON_ARRAY) {
            if (token->id != JSON_COMMA) return fail({JSON_ARRAY_END, JSON_COMMA});
            read();
        }
        if (token->id == JSON_ARRAY) {
            container();
        } else if (token->id == JSON_OBJECT) {
            container();
            // The object's context is popped by now and the array is innermost again. After an
            // error it may not be, and the wrong container would be counted.
            if (!error) semantics->elementDone();
        } else if (json_is_scalar(token->id)) {
            semantics->pushToken(token);
            semantics->arrayValue();
        } else if (first) {
            fail({JSON_ARRAY, JSON_ARRAY_END, JSON_STRING, JSON_NUMBER, JSON_OBJECT, JSON_TRUE, JSON_FALSE,
                  JSON_NULL});
        } else {
            fail({JSON_STRING, JSON_NUMBER, JSON_OBJECT, JSON_TRUE, JSON_FALSE, JSON_NULL});
        }
    }
}

void JsonParser::fail(std::initializer_list<u32> expected) {
    // Keeps the first syntax error: in {"a"} the missing colon is reported, not the brace that is
    // no value.
    if (error) return;
    char text[192];  // a token and the rest fit
    if (expected.size() == 1) {
        ksnprintf(text, sizeof text, "Line %d:%d: Syntax error (%s) expecting '%s' \n", lexer->line,
                  lexer->column, token->text, json_token_name(*expected.begin()));
        return stop(text);
    }
    ksnprintf(text, sizeof text, "Line %d:%d: Syntax error (%s) expecting ", lexer->line, lexer->column,
              token->text);
    stop(text);
    for (const u32& id : expected) {
        // The list is one contiguous array, so the address tells which item is last: two ids read
        // '}', or ','.
        const bool last = &id + 1 == expected.end();
        ksnprintf(text, sizeof text, runtime_format{last ? "or '%s'\n" : "'%s', "}, json_token_name(id));
        kprintf("%s", text);
        if (errorText) utf8_append(errorText, text, errorSize);
    }
}

void JsonParser::stop(const char* text) {
    result = -1;
    error = 1;
    kprintf("%s", text);
    if (errorText) utf8_copy(errorText, text, errorSize);
}

}  // namespace mv
