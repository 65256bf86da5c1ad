// Classes and rules have the names of Unicode's Standard Annex 9. ICU knows the characters' classes.
#include "libvisout/src/text/bidi.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <span>

namespace mv {
namespace {

enum : u8 {
    L = U_LEFT_TO_RIGHT,
    R = U_RIGHT_TO_LEFT,
    AL = U_RIGHT_TO_LEFT_ARABIC,
    EN = U_EUROPEAN_NUMBER,
    ES = U_EUROPEAN_NUMBER_SEPARATOR,
    ET = U_EUROPEAN_NUMBER_TERMINATOR,
    AN = U_ARABIC_NUMBER,
    CS = U_COMMON_NUMBER_SEPARATOR,
    NSM = U_DIR_NON_SPACING_MARK,
    BN = U_BOUNDARY_NEUTRAL,
    B = U_BLOCK_SEPARATOR,
    S = U_SEGMENT_SEPARATOR,
    WS = U_WHITE_SPACE_NEUTRAL,
    ON = U_OTHER_NEUTRAL,
    LRE = U_LEFT_TO_RIGHT_EMBEDDING,
    LRO = U_LEFT_TO_RIGHT_OVERRIDE,
    RLE = U_RIGHT_TO_LEFT_EMBEDDING,
    RLO = U_RIGHT_TO_LEFT_OVERRIDE,
    PDF = U_POP_DIRECTIONAL_FORMAT,
    LRI = U_LEFT_TO_RIGHT_ISOLATE,
    RLI = U_RIGHT_TO_LEFT_ISOLATE,
    FSI = U_FIRST_STRONG_ISOLATE,
    PDI = U_POP_DIRECTIONAL_ISOLATE,
};

using Classes = u32;  // a set of them
template <class... Class>
constexpr Classes classes(Class... c) {
    return ((1u << c) | ...);
}
constexpr bool in(u8 c, Classes set) { return set >> c & 1; }

constexpr Classes EMBEDDINGS = classes(LRE, LRO, RLE, RLO), ISOLATES = classes(LRI, RLI, FSI);
constexpr Classes REMOVED = EMBEDDINGS | classes(PDF, BN);
constexpr Classes BLANKS = ISOLATES | classes(PDI, WS);
constexpr Classes NEUTRALS = BLANKS | classes(B, S, ON);

constexpr u8 BASE_LEVEL = 1, MAX_LEVEL = 125;
constexpr u8 direction_of(u8 level) { return level % 2 ? R : L; }

u8 class_of(u32 code) { return u8(u_charDirection(UChar32(code))); }

// FSI: whether the first letter up to the isolate's end runs from right to left.
bool begins_from_right(std::span<const u32> codes) {
    u32 inside = 0;
    for (const u32 code : codes) {
        const u8 c = class_of(code);
        if (in(c, ISOLATES)) ++inside;
        if (c == PDI && inside-- == 0) return false;
        if (inside == 0 && in(c, classes(L, R, AL))) return c != L;
    }
    return false;
}

constexpr u16 NONE = 0xFFFF;

struct Character {
    u32 code;
    u8 given;      // the character's class
    u8 type;       // and what the rules make of it
    u8 embedding;  // the level of the text that it stands in
    u8 level;      // and its own
    u16 partner;   // of an isolate's beginning and end: the other one
};

// ---- Explicit levels: rules X1 to X9

struct Embedding {
    u8 level;
    u8 override;  // ON: none
    bool isolate;
};

class Embeddings {
  public:
    const Embedding& now() const { return *_top; }

    void open(u8 c, bool from_right) {
        const u8 level = u8(from_right ? (_top->level + 1) | 1 : (_top->level + 2) & ~1);
        const bool isolate = in(c, ISOLATES);
        if (level <= MAX_LEVEL && !_lostIsolates && !_lostEmbeddings) {
            *++_top = {level, c == LRO ? L : c == RLO ? R : ON, isolate};
            _isolates += isolate;
        } else if (isolate) {
            ++_lostIsolates;
        } else if (!_lostIsolates) {
            ++_lostEmbeddings;
        }
    }
    void closeEmbedding() {
        if (_lostIsolates) return;
        if (_lostEmbeddings)
            --_lostEmbeddings;
        else if (!_top->isolate && _top != _stack)
            --_top;
    }
    void closeIsolate() {
        if (_lostIsolates) return void(--_lostIsolates);
        if (_isolates == 0) return;
        --_isolates;
        _lostEmbeddings = 0;
        while (!_top->isolate) --_top;
        --_top;
    }

  private:
    Embedding _stack[MAX_LEVEL + 2] = {{BASE_LEVEL, ON, false}};
    Embedding* _top = _stack;
    u32 _isolates = 0, _lostIsolates = 0, _lostEmbeddings = 0;
};

u32 embed(std::span<const u32> codes, Character* text) {
    Embeddings embeddings;
    u16 open[MAX_BIDI_LENGTH];
    u32 count = 0, open_count = 0;
    for (u32 i = 0; i < codes.size(); ++i) {
        const u8 c = class_of(codes[i]);
        if (c == PDI) embeddings.closeIsolate();
        if (c == PDF) embeddings.closeEmbedding();
        if (!in(c, REMOVED)) {
            const auto [level, override, isolate] = embeddings.now();
            text[count] = {codes[i], c, override == ON ? c : override, level, level, NONE};
            if (in(c, ISOLATES)) open[open_count++] = u16(count);
            if (c == PDI && open_count) {
                text[count].partner = open[--open_count];
                text[open[open_count]].partner = u16(count);
            }
            ++count;
        }
        if (in(c, EMBEDDINGS | ISOLATES))
            embeddings.open(
                c, in(c, classes(RLE, RLO, RLI)) || (c == FSI && begins_from_right(codes.subspan(i + 1))));
    }
    return count;
}

// ---- Isolating run sequences: text of one embedding, without the isolates in it

class Sequence {
  public:
    Sequence(std::span<Character> text, u32 start) : _level(text[start].embedding) {
        u32 next = start;
        do {
            do _characters[_count++] = &text[next++];
            while (next < text.size() && text[next].embedding == _level);
            const Character& last = text[next - 1];
            if (!in(last.given, ISOLATES)) break;
            next = last.partner;
        } while (next != NONE);
        const auto border = [&](u32 beside) {
            return direction_of(std::max(beside < text.size() ? text[beside].embedding : BASE_LEVEL, _level));
        };
        _before = border(start - 1);
        _after = border(next);
    }

    void resolve() {
        resolveMarksAndLetters();
        resolveNumbers();
        resolveBrackets();
        resolveNeutrals();
        for (Character* c : characters()) c->level = levelOf(c->type);
    }

  private:
    std::span<Character*> characters() { return {_characters, _count}; }
    u8& type(u32 i) { return _characters[i]->type; }
    // Numbers count as R. ON: neither.
    u8 strongType(u32 i) { return type(i) == L ? L : in(type(i), classes(R, EN, AN)) ? R : ON; }

    // W1 to W3
    void resolveMarksAndLetters() {
        u8 previous = _before, letter = _before;
        for (Character* c : characters()) {
            if (c->type == NSM) c->type = in(previous, ISOLATES | classes(PDI)) ? u8(ON) : previous;
            previous = c->type;
            if (in(c->type, classes(L, R, AL))) letter = c->type;
            if (c->type == EN && letter == AL) c->type = AN;
            if (c->type == AL) c->type = R;
        }
    }

    // W4 to W7
    void resolveNumbers() {
        for (u32 i = 1; i + 1 < _count; ++i) {
            const u8 number = type(i - 1);
            if (number != type(i + 1)) continue;
            if ((number == EN && in(type(i), classes(ES, CS))) || (number == AN && type(i) == CS))
                type(i) = number;
        }
        for (u32 i = 1; i < _count; ++i)
            if (type(i) == ET && type(i - 1) == EN) type(i) = EN;
        for (u32 i = _count; i-- > 1;)
            if (type(i - 1) == ET && type(i) == EN) type(i - 1) = EN;
        u8 letter = _before;
        for (Character* c : characters()) {
            if (in(c->type, classes(ES, ET, CS))) c->type = ON;
            if (in(c->type, classes(L, R))) letter = c->type;
            if (c->type == EN && letter == L) c->type = L;
        }
    }

    // N0
    void resolveBrackets() {
        constexpr u32 DEEPEST = 63;
        struct {
            u32 closing, at;
        } open[DEEPEST];
        u32 depth = 0;
        u16 closedAt[MAX_BIDI_LENGTH] = {};
        for (u32 i = 0; i < _count; ++i) {
            const u32 code = _characters[i]->code;
            const s32 kind = u_getIntPropertyValue(UChar32(code), UCHAR_BIDI_PAIRED_BRACKET_TYPE);
            if (kind == U_BPT_NONE || type(i) != ON) continue;
            if (kind == U_BPT_OPEN) {
                if (depth == DEEPEST) break;
                open[depth++] = {canonical(u32(u_getBidiPairedBracket(UChar32(code)))), i};
                continue;
            }
            u32 match = depth;
            while (match > 0 && open[match - 1].closing != canonical(code)) --match;
            if (match == 0) continue;
            depth = match - 1;
            closedAt[open[depth].at] = u16(i);
        }
        for (u32 i = 0; i < _count; ++i)
            if (closedAt[i]) resolvePair(i, closedAt[i]);
    }

    static u32 canonical(u32 bracket) { return bracket == 0x232A ? 0x3009 : bracket; }

    void resolvePair(u32 opening, u32 closing) {
        const u8 own = direction_of(_level);
        u8 found = ON;
        for (u32 i = opening + 1; i < closing && found != own; ++i)
            if (strongType(i) != ON) found = strongType(i);
        if (found == ON) return;
        if (found != own && strongBefore(opening) != found) found = own;
        for (u32 i : {opening, closing}) {
            do type(i++) = found;
            while (i < _count && _characters[i]->given == NSM);
        }
    }

    u8 strongBefore(u32 i) {
        while (i-- > 0)
            if (strongType(i) != ON) return strongType(i);
        return _before;
    }

    // N1 and N2
    void resolveNeutrals() {
        for (u32 i = 0, end; i < _count; i = end + 1) {
            for (end = i; end < _count && in(type(end), NEUTRALS);) ++end;
            const u8 before = i ? strongType(i - 1) : _before,
                     after = end < _count ? strongType(end) : _after;
            for (; i < end; ++i) type(i) = before == after ? before : direction_of(_level);
        }
    }

    // I1 and I2
    u8 levelOf(u8 type) const {
        if (type == direction_of(_level)) return _level;
        return u8(_level + (_level % 2 == 0 && type != R ? 2 : 1));  // numbers lie deepest
    }

    Character* _characters[MAX_BIDI_LENGTH];
    u32 _count = 0;
    u8 _level;
    u8 _before, _after;  // the directions at both ends
};

// ---- The order of a line: rules L1, L2 and L4

void level_blanks(std::span<Character> text) {
    bool at_end = true;
    for (u32 i = u32(text.size()); i-- > 0;) {
        const bool separates = in(text[i].given, classes(B, S));
        at_end = separates || (at_end && in(text[i].given, BLANKS));
        if (at_end) text[i].level = BASE_LEVEL;
    }
}

void reverse_runs(std::span<Character> text) {
    for (u8 level = std::ranges::max(text, {}, &Character::level).level; level >= BASE_LEVEL; --level) {
        const auto inside = [=](const Character& c) { return c.level >= level; };
        for (auto at = text.begin(); at != text.end();) {
            const auto start = std::find_if(at, text.end(), inside);
            at = std::find_if_not(start, text.end(), inside);
            std::reverse(start, at);
        }
    }
}

}  // namespace

u32 order_line(u32* codes, u32 count) {
    Character characters[MAX_BIDI_LENGTH];
    const std::span text(characters, embed({codes, count}, characters));
    if (text.empty()) return 0;
    for (u32 i = 0; i < text.size(); ++i) {
        const bool begins = i == 0 || text[i].embedding != text[i - 1].embedding;
        if (begins && !(text[i].given == PDI && text[i].partner != NONE)) Sequence(text, i).resolve();
    }
    level_blanks(text);
    reverse_runs(text);
    u32 left = 0;
    for (const auto& [code, given, type, embedding, level, partner] : text) {
        const UChar32 c = level % 2 ? u_charMirror(UChar32(code)) : UChar32(code);
        if (!u_hasBinaryProperty(c, UCHAR_BIDI_CONTROL)) codes[left++] = u32(c);
    }
    return left;
}

}  // namespace mv
