// The folder that keeps what outlasts a card's power: "flash", "compactflash", the image of the card in the
// slot, "environment", lines of NAME=VALUE, "inputs", the signals on its cables, and "converter-1" to "-4", the
// flash of DisplayPort converters that were upgraded.
#pragma once
#include <string>
#include <vector>

#include "board/card.h"

namespace board {

// Adds what a new card has and this one misses. A kill at any moment leaves a folder that this completes.
void card_folder_make(const std::string& folder);
// Makes the folder this process's own, until it ends or starts another program, and complete; `fresh` first
// removes the card, but no file of a person. Throws what is wrong with it, in words for a person.
void card_folder_take(const std::string& folder, bool fresh);

// The path of a file that the card only reads. A card without a folder has a new card's.
std::string card_file(const CardOptions& options, const std::string& name);

// What the loader hands over to the firmware: the folder's environment, and in PROD the product that the
// options name.
std::vector<std::string> card_environment(const CardOptions& options);

}  // namespace board
