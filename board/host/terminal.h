// The person at the card: the host's terminal on a UART, and the host's clock that the card keeps to.
// Raw keys go in, with the one that erases as a backspace, and whole lines come out; Ctrl-] leaves.
#pragma once
#include <string>

namespace board {

// `paced`: the card waits for the host's clock. `stop_at`: ends the card once the console has printed it.
// Without `keys` the standard input is left unread, for the next program.
void terminal_open(bool paced, const std::string& stop_at, unsigned uart = 0, bool keys = true);
void terminal_close();  // leaves the terminal as it was found

}  // namespace board
