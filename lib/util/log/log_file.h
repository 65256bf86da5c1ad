// A log of its own in a file on the CompactFlash card; there is one.
#pragma once

namespace mv {

int log_file_open(const char* name);  // 0, or -1
void log_file_write(const char* text);
void log_file_close();

}  // namespace mv
