#include "qosl/util/sem_property.h"

#include "lib/util/text.h"

namespace mv {

void SemProperty::init(u8 option) {
    reset();
    _option = option;
    clear();
}

void SemProperty::clear() {
    _errorCode = 0;
    _errorText[0] = 0;
    _errorLength = 0;
    _output[0] = 0;
    _outputLength = 0;
}

void SemProperty::vreport(u32 code, const char* f, format_args args) {
    if (_errorCode) return;
    _errorCode = code;
    _errorLength = kvsnprintf(_errorText, sizeof _errorText, f, args);
}

void SemProperty::systemError(int number, const char* text) {
    report(SEM_SYSTEM_ERROR, "System Error (%d): %s", number, text);
}

void SemProperty::endParse(int result) {
    if (result) report(SEM_SYNTAX_ERROR, "Syntax error.");
}

void SemProperty::setProperty(char* destination, u32 size, const char* name, const char* value) {
    if (destination[0] != NO_VALUE) {
        report(SEM_REDEFINITION, "Redefinition of property: '%s' = '%s'. Was '%s'.", name, value,
               destination);
        return;
    }
    const u32 length = strrcpy(destination, value, size);
    if (length >= size) {
        report(SEM_PROPERTY_TOO_LONG, "Property too long: '%s' was given %d bytes, max is %d.", name, length,
               size - 1);
    }
}

void SemProperty::setName(char* destination, u32 size, const char* name) {
    const u32 length = strrcpy(destination, name, size);
    if (length >= size) {
        report(SEM_NAME_TOO_LONG, "Name too long: '%s' was given %d bytes, max is %d.", name, length,
               size - 1);
    }
}

}  // namespace mv
