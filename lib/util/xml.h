// A very small XML reader: elements and text, no attributes, comments or entities. Names and pieces of text
// have 31 characters at most; elements nest eight deep, and deeper ones are skipped.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum { XML_NAME_SIZE = 32, XML_MAX_DEPTH = 8 };

enum xml_error : u32 {
    XML_OK,
    XML_TOO_MANY_CONTEXTS,
    XML_TOO_FEW_CONTEXTS,
    XML_WRONG_CONTEXT,
    XML_TOKEN_TOO_LONG,
    XML_INCORRECT_CONTEXT
};
const char* xml_error_text(u32 code);

// Texts that it gets or keeps are filled up with zeros.
class XmlHandler {
  public:
    u32 depth = 0;
    char contexts[XML_MAX_DEPTH][XML_NAME_SIZE] = {};  // the names of the open elements

    const char* currentElement() const { return depth ? contexts[depth - 1] : nullptr; }
    const char* parentElement() const { return depth > 1 ? contexts[depth - 2] : nullptr; }

    virtual void startElement(u32 level) = 0;  // 0 for the root
    virtual void endElement() = 0;             // it is still the current one
    virtual void characters(const char* text) = 0;

  protected:
    ~XmlHandler() = default;
};

u32 xml_push_context(XmlHandler* handler, const char* name);
u32 xml_pop_context(XmlHandler* handler, const char* name);
u32 xml_text(XmlHandler* handler, const char* text);

struct xml_input {
    XmlHandler* handler;
    u32 length;
    u32 position;
    const char* buffer;
};

void xml_input_init(xml_input* input, XmlHandler* handler, const char* buffer, u32 length);
char xml_peek(const xml_input* input);  // 0 at the end
char xml_next_char(xml_input* input);
void xml_skip_space(xml_input* input);
bool xml_in_element(const xml_input* input);

enum xml_token : u32 { XML_END, XML_LESS, XML_GREATER, XML_SLASH, XML_WORD };
enum xml_state : u32 { XML_OUTSIDE, XML_TAG, XML_CLOSING_TAG, XML_NAMED, XML_CLOSING_NAMED };

struct xml_parser {
    xml_input input;
    xml_token kind;
    char text[XML_NAME_SIZE];
    xml_state state;
    char name[XML_NAME_SIZE];  // of the tag being read
};

// Reads the whole input: 0, the first error, or 1 when elements are still open at its end.
u32 xml_parse(xml_parser* parser);

// Its steps: the next token, and what follows from "<", "/", a word and ">".
u32 xml_read_token(xml_parser* parser);
u32 xml_on_open(xml_parser* parser);
u32 xml_on_slash(xml_parser* parser);
u32 xml_on_word(xml_parser* parser);
u32 xml_on_close(xml_parser* parser);

}  // namespace mv
