/*
 * Parses elements and text from a buffer in memory and hands them to an XmlHandler through its
 * callbacks. xml_parse reads a token at a time and lets it move a small state machine: "<" opens a
 * tag, "/" makes it a closing one, a word names it, and ">" pushes the name on the handler's stack
 * or pops it. The input must be set up before, because xml_parse sets only the state.
 */
#include "lib/util/xml.h"

#include <cstring>

namespace mv {

const char* xml_error_text(u32 code) {
    // In the order of xml_error, whose values are the indexes.
    static const char* const texts[] = {"ok",
                                        "too many contexts",
                                        "too few contexts",
                                        "wrong context",
                                        "token too long",
                                        "incorrect context"};
    return code < sizeof texts / sizeof *texts ? texts[code] : "unknown error";
}

u32 xml_push_context(XmlHandler* handler, const char* name) {
    if (handler->depth == XML_MAX_DEPTH) return XML_TOO_MANY_CONTEXTS;
    char* const to = handler->contexts[handler->depth++];
    // An earlier element at this depth may have left a longer name, whose tail would remain.
    memset(to, 0, XML_NAME_SIZE);
    memcpy(to, name, strnlen(name, XML_NAME_SIZE));
    // The depth is raised before the call, so the root gets level 0 and currentElement() already
    // names the new element.
    handler->startElement(handler->depth - 1);
    return XML_OK;
}

u32 xml_pop_context(XmlHandler* handler, const char* name) {
    if (!handler->depth) return XML_TOO_FEW_CONTEXTS;
    // Only the innermost open element can be closed.
    if (strncmp(handler->currentElement(), name, XML_NAME_SIZE)) return XML_WRONG_CONTEXT;
    handler->endElement();
    --handler->depth;
    return XML_OK;
}

u32 xml_text(XmlHandler* handler, const char* text) {
    if (!handler->depth) return XML_TOO_FEW_CONTEXTS;
    handler->characters(text);
    return XML_OK;
}

void xml_input_init(xml_input* input, XmlHandler* handler, const char* buffer, u32 length) {
    *input = {handler, length, 0, buffer};
}

char xml_peek(const xml_input* input) {
    return input->position < input->length ? input->buffer[input->position] : 0;
}

char xml_next_char(xml_input* input) {
    return input->position < input->length ? input->buffer[input->position++] : 0;
}

void xml_skip_space(xml_input* input) {
    for (char c = xml_peek(input); c == ' ' || c == '\t' || c == '\n'; c = xml_peek(input)) ++input->position;
}

bool xml_in_element(const xml_input* input) { return input->handler->depth; }

static xml_token kind_of(char c) {
    switch (c) {
        case 0:
            return XML_END;
        case '<':
            return XML_LESS;
        case '>':
            return XML_GREATER;
        case '/':
            return XML_SLASH;
    }
    // Spaces count as part of a word once it has begun, so "one two" is a single token.
    return XML_WORD;
}

u32 xml_read_token(xml_parser* parser) {
    xml_input* const input = &parser->input;
    xml_skip_space(input);
    memset(parser->text, 0, sizeof parser->text);
    parser->kind = kind_of(xml_peek(input));
    if (parser->kind != XML_WORD) {
        // At the end this stores 0 and the position stays, so a further read gives XML_END again.
        parser->text[0] = xml_next_char(input);
        return XML_OK;
    }
    for (u32 i = 0; kind_of(xml_peek(input)) == XML_WORD; ++i) {
        // Tested before the 32nd character is taken, which keeps the last byte 0 as the
        // terminator.
        if (i == XML_NAME_SIZE - 1) return XML_TOKEN_TOO_LONG;
        parser->text[i] = xml_next_char(input);
    }
    return XML_OK;
}

static u32 step(xml_parser* parser, xml_state from, xml_state to) {
    // A token that doesn't suit the state leaves it unchanged: in "<<" the second finds XML_TAG
    // and ends the parse.
    if (parser->state != from) return XML_INCORRECT_CONTEXT;
    parser->state = to;
    return XML_OK;
}

u32 xml_on_open(xml_parser* parser) { return step(parser, XML_OUTSIDE, XML_TAG); }

u32 xml_on_slash(xml_parser* parser) { return step(parser, XML_TAG, XML_CLOSING_TAG); }

u32 xml_on_word(xml_parser* parser) {
    if (parser->state == XML_OUTSIDE) {
        xml_text(parser->input.handler, parser->text);  // dropped outside the elements
        return XML_OK;
    }
    // Copied because the next token overwrites the text before ">" makes use of the name.
    memcpy(parser->name, parser->text, sizeof parser->name);
    if (parser->state == XML_TAG) return step(parser, XML_TAG, XML_NAMED);
    return step(parser, XML_CLOSING_TAG, XML_CLOSING_NAMED);
}

// Tags that nest too deep or close another element are dropped.
u32 xml_on_close(xml_parser* parser) {
    if (parser->state == XML_NAMED) {
        // The result isn't passed on. Text inside a dropped tag goes to the element that is still
        // open.
        xml_push_context(parser->input.handler, parser->name);
    } else if (parser->state == XML_CLOSING_NAMED) {
        xml_pop_context(parser->input.handler, parser->name);
    } else {
        return XML_INCORRECT_CONTEXT;
    }
    parser->state = XML_OUTSIDE;
    return XML_OK;
}

u32 xml_parse(xml_parser* parser) {
    parser->state = XML_OUTSIDE;
    // "<a>hi</a>" makes the tokens <, a, >, hi, <, /, a and >, and the handler gets
    // startElement(0), characters("hi") and endElement().
    for (;;) {
        u32 error = xml_read_token(parser);
        if (error) return error;
        switch (parser->kind) {
            case XML_END:
                return xml_in_element(&parser->input);
            case XML_LESS:
                error = xml_on_open(parser);
                break;
            case XML_SLASH:
                error = xml_on_slash(parser);
                break;
            case XML_WORD:
                error = xml_on_word(parser);
                break;
            case XML_GREATER:
                error = xml_on_close(parser);
                break;
        }
        if (error) return error;
    }
}

}  // namespace mv
