// Pictures as PNG files. A file appears whole: a viewer that reloads it never finds half of it.
#pragma once
#include <string>

#include "board/fpga/picture.h"

void write_png(const board::Picture& picture, const std::string& path);  // throws when it can't
