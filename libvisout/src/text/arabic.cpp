#include "libvisout/src/text/arabic.h"

#include <unicode/uclean.h>
#include <unicode/ushape.h>

#include <algorithm>

#include "lib/util/number.h"

namespace mv {

// ICU asks for one block at a time, a copy of the text, when it joins two letters. There is no heap to give
// it.
static void lend_scratch_to_icu() {
    alignas(std::max_align_t) static UChar scratch[2 * MAX_ARABIC_LENGTH];
    static bool lent;
    const auto allocate = [](const void*, size_t size) -> void* {
        if (lent || size > sizeof scratch) return nullptr;
        lent = true;
        return scratch;
    };
    const auto reallocate = [](const void*, void*, size_t) -> void* { return nullptr; };
    const auto release = [](const void*, void*) { lent = false; };
    UErrorCode status = U_ZERO_ERROR;
    u_setMemoryFunctions(nullptr, allocate, reallocate, release, &status);
}

u32 shape_arabic(u32 count, const u32* codes, u32 (&shaped)[MAX_ARABIC_LENGTH]) {
    UChar plain[MAX_ARABIC_LENGTH], joined[MAX_ARABIC_LENGTH];
    count = min(count, MAX_ARABIC_LENGTH);
    std::copy_n(codes, count, plain);

    lend_scratch_to_icu();
    UErrorCode status = U_ZERO_ERROR;
    const s32 length =
        u_shapeArabic(plain, s32(count), joined, MAX_ARABIC_LENGTH, U_SHAPE_LETTERS_SHAPE, &status);
    const UChar* const text = U_SUCCESS(status) ? joined : plain;
    if (U_SUCCESS(status)) count = u32(length);

    std::copy_n(text, count, shaped);
    return count;
}

}  // namespace mv
