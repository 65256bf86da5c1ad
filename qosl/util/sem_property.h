// A handler for texts that set named properties: it keeps the first error, as a number with its message, and
// a text for the answer. By itself it only checks the syntax.
#pragma once
#include "lib/util/format.h"
#include "qosl/semantic.h"

namespace mv {

enum sem_error : u32 {
    SEM_SYNTAX_ERROR = 4,
    SEM_REDEFINITION = 7,
    SEM_PROPERTY_TOO_LONG = 10,
    SEM_SYSTEM_ERROR = 11,
    SEM_NAME_TOO_LONG = 13,
};

class SemProperty : public Semantics {
  public:
    virtual void init(u8 option);  // before each text
    virtual void clear();          // forgets the error and the answer

    // Only the first error counts until it is cleared.
    void vreport(u32 code, const char* f, format_args args);
    template <class... A>
    void report(u32 code, format_text<A...> f, A... a) {
        FORMAT_FORWARD(vreport, code);
    }
    void systemError(int number, const char* text);

    // Both copy what fits into `size` bytes. A property without a value begins with NO_VALUE; one that has a
    // value keeps it.
    static constexpr char NO_VALUE = 2;
    void setProperty(char* destination, u32 size, const char* name, const char* value);
    void setName(char* destination, u32 size, const char* name);

    u32 errorCode() const { return _errorCode; }  // 0: none
    const char* errorText() const { return _errorText; }
    int errorLength() const { return _errorLength; }  // of the whole message
    const char* output() const { return _output; }
    u32 outputLength() const { return _outputLength; }

    void endParse(int result) override;

  protected:
    char _output[32768] = "";  // the answer; a subclass writes it
    u32 _outputLength = 0;
    u8 _option = 0;

  private:
    u32 _errorCode = 0;
    char _errorText[256] = "";
    int _errorLength = 0;
};

}  // namespace mv
