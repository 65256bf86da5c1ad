// The serial ports' own small formatter: %d %u %x %X %s %c with '-', '0', width, precision (digits or *) and
// one 'l', in this order. Arguments count as 32-bit values; %x without 'l' prints the low 16 bits only.
#pragma once
#include "lib/util/format.h"

namespace mv {

using port_putc_t = void (*)(int port, u8 c);
void port_format(int port, const char* f, format_args args, port_putc_t putc);

// A number as text, without leading zeros.
void decimal_text(char text[6], u32 value);  // up to 99,999
void hex_text(char text[9], u32 value);
void hex16_text(char text[5], u32 value);  // of its low 16 bits

}  // namespace mv
