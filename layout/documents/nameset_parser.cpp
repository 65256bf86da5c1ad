/*
 * Feeds a document of name sets into the store while the parser walks it. A set's own name is
 * stored as soon as it is met, under the index read before it, while onPair only gathers a
 * source's number and name, in either order, and onObjectEnd stores the two together.
 */
#include "layout/documents/nameset_parser.h"

#include <string_view>

#include "lib/util/unicode/utf8.h"
#include "zyk/kprintf.h"

namespace mv {

void NamesetParser::startDocument() {
    _setIndex = NUM_NAMESETS;
    forgetSource();
}

void NamesetParser::endDocument(int status) {
    if (status < 0) puts("JSON source name parsing error.");
}

void NamesetParser::onPair(const json_token_t* name, const json_token_t* value, u32 number) {
    const std::string_view key = name->text;
    char text[NAME_LENGTH + 1];
    utf8_copy(text, value->text, sizeof text);
    if (inArray("namesets")) {
        if (key == "index") _setIndex = number;
        if (key == "name") nameset_set_name(_setIndex, text);
    } else if (inArray("names")) {
        if (key == "src") _sourceIndex = number;
        if (key == "name") std::memcpy(_pendingName, text, sizeof text);
    }
}

void NamesetParser::onObjectEnd(const json_context_t*) {
    // Without this, a set that lacks an index would write its names into the set before it.
    if (inArray("namesets")) _setIndex = NUM_NAMESETS;
    if (!inArray("names")) return;
    nameset_set_source_name(_setIndex, _sourceIndex, _pendingName);
    forgetSource();
}

}  // namespace mv
