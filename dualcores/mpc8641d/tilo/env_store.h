// The loader's own variables, in the flash's second 64 KB: records NAME=VALUE that grow downward from its
// last byte and are only ever appended or cancelled. The last record of a name decides. Without a flash
// driver, and the loader binds none, writing does nothing.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

enum : u8 { ENV_VALID = '=', ENV_CANCELLED = 0x1D };  // what stands between name and value

// Null, or the default, when the name is not set. A value is cut to fit.
char* env_get_into(const char* name, char* buffer, u32 size);
const char* env_get_into_or(const char* name, char* buffer, u32 size, const char* otherwise);
const char* env_get(const char* name);  // until the next call
const char* env_get_or(const char* name, const char* otherwise);
u32 env_get_number(u32 index);  // of the list in "C"

// Fills entries from `first` up to `capacity` with texts in the buffer; returns the index behind the last.
u32 env_list(char** entries, u32 first, u32 capacity, char* buffer, u32 size);

int env_set(const char* name, const char* value);  // -1 when the record does not fit
int env_write(const char* name, const char* value, u8 separator);

}  // namespace tilo
