#include "captions/osd/caption_codes.h"

#include <string_view>

namespace mv {
namespace {

// From 0x20 to 0x7E the codes are ASCII.
constexpr std::u16string_view LOW_CODES = u" áéíóúç÷Ññ®°½¿™¢£♪àèâêîôû←→↑—¼‖¾";
constexpr u8 BLOCK_CODE = 0x7F;
static_assert(LOW_CODES.size() == 0x20);

constexpr std::string_view NATIONAL_BYTES = "#$@[\\]^_`{|}~";
// By the header's bits C12 (bit 0) to C14.
constexpr std::u16string_view NATIONAL_CHARACTERS[8] = {
    u"£$@←½→↑#—¼‖¾÷",  // English
    u"éïàëêùî#èâôûç",  // French
    u"#¤ÉÄÖÅÜ_éäöåü",  // Swedish, Finnish, Hungarian
    u"#ůčťžýířéáěúš",  // Czech, Slovak
    u"#$§ÄÖÜ^_°äöüß",  // German
    u"ç$¡áéíóú¿üñèà",  // Portuguese, Spanish
    u"£$é°ç→↑#ùàòèì",  // Italian
    u"£$@←½→↑#—¼‖¾÷",  // not assigned
};

char16_t national_character(u8 byte, u32 option) {  // 0: the byte is the same in all languages
    const size_t place = NATIONAL_BYTES.find(char(byte));
    return place == NATIONAL_BYTES.npos ? 0 : NATIONAL_CHARACTERS[option % 8][place];
}

}  // namespace

char16_t caption_character(u8 code, u32 nationalOption) {
    if (code < LOW_CODES.size()) return LOW_CODES[code];
    if (code == BLOCK_CODE) return SOLID_BLOCK;
    const char16_t national = nationalOption ? national_character(code, nationalOption) : 0;
    return national ? national : code;
}

u8 caption_code(char16_t character) {
    constexpr char16_t FIRST = 0xA0;
    constexpr std::u16string_view NEAREST =
        u" !___Y|_\"ca\"--_-_+23'u_.,1°\"____AAAAAAACEEEEIIIIDNOOOOOxOUUUUYPsaaaaaaaceeeeiiiidnooooo/"
        u"ouuuuypy";
    static_assert(NEAREST.size() == 0x100 - FIRST);
    if (character >= ' ' && character < BLOCK_CODE) return u8(character);
    if (character == SOLID_BLOCK) return BLOCK_CODE;
    if (const size_t code = LOW_CODES.find(character); code != LOW_CODES.npos) return u8(code);
    const u32 n = u32(character - FIRST);
    return caption_code(n < NEAREST.size() ? NEAREST[n] : u'_');
}

u8 teletext_code(u8 byte, u32 nationalOption) {
    const char16_t english = nationalOption ? 0 : national_character(byte, 0);
    return english ? caption_code(english) : byte;
}

}  // namespace mv
