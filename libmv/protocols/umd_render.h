// What an under-monitor display would show of its record: the one of a line's four colours that two tallies
// choose, and the line's text with its fields filled in. Reading leaves the record pending.
#pragma once
#include "libmv/protocols/umd_store.h"

namespace mv {

using umd_pcol_color_t = u32;  // 0 to 3
using umd_tally_mode_t = u32;  // 0 to 7
enum umd_tally_cond_t : u8 { UMD_ALWAYS, UMD_IF_OFF, UMD_IF_ON };

constexpr bool umd_tally_cond_match(u32 condition, bool flag) {
    return condition == UMD_ALWAYS || condition == (flag ? UMD_IF_ON : UMD_IF_OFF);
}
// The id must exist.
umd_pcol_color_t umd_get_color(u32 display_id, u32 line, bool a, bool b, umd_tally_mode_t mode);

using UmdFieldContext = u32[32];  // what the fields show; the first word is the hour

u8 umd_field_char(u32 code, const UmdFieldContext& context, u32 id);
// Writes up to `maximum` characters and then a 0. Returns their number, or -1 when there is no such line.
int umd_line_render(u32* out, u32 maximum, const UmdFieldContext& context, u32 id, u32 line);

}  // namespace mv
