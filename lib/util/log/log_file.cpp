#include "lib/util/log/log_file.h"

#include <cstring>

#include "fs/streams/file_stream.h"

namespace mv {

static EFileStream log_file;

int log_file_open(const char* name) { return log_file.open(name, 'w'); }
void log_file_write(const char* text) { log_file.write(text, u32(strlen(text))); }
void log_file_close() { log_file.close(); }

}  // namespace mv
