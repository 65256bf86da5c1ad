/*
 * Plays a file of commands against the card, one line at a time. Each line is split into words and
 * handed to talk(); a refusal that merely shows that the card has fewer inputs or outputs is
 * passed over, another error is printed, and the next line follows either way. For the start file
 * this happens in a SideBySide that holds the link's turn from before the first request until
 * after the last.
 */
#include "tools/start_player.h"

#include <fstream>
#include <iomanip>
#include <sstream>

#include "tools/services.h"
#include "tools/side_by_side.h"
#include "tools/talk.h"

namespace tools {
namespace {

// Quoted as for a shell.
Words words_of(const std::string& line) {
    // A # begins a comment only where a word would begin. So name 3 "Cam 1" # left gives the three
    // words name, 3 and Cam 1. Within single quotes a backslash is an ordinary character.
    std::istringstream stream(line);
    Words words;
    for (std::string word; (stream >> std::ws).peek() != '#'; words.push_back(word)) {
        const bool literal = stream.peek() == '\'';
        if (!(stream >> std::quoted(word, literal ? '\'' : '"', literal ? '\0' : '\\'))) break;
    }
    return words;
}

// A wall that is made for more inputs than the card has is right but for their windows.
bool tells_only_of_missing_inputs(const std::string& errors) {
    // One line of another kind is enough for false, so that a real mistake in a layout is still
    // reported.
    std::istringstream lines(errors);
    for (std::string line; std::getline(lines, line);)
        if (!line.starts_with("No picture in window ") || !line.ends_with(": invalid.")) return false;
    return true;
}

void play_line(Peer& peer, const std::string& line) try {
    if (const Words words = words_of(line); !words.empty()) talk(peer, words);
} catch (const RpcError& error) {
    constexpr int NO_SUCH_OUTPUT = -1, NO_SUCH_INPUT = -3;
    if (error.code == NO_SUCH_OUTPUT || error.code == NO_SUCH_INPUT) return;
    if (!tells_only_of_missing_inputs(error.what())) throw;
}

}  // namespace

void play_file(Peer& peer, const std::string& path) {
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        try {
            play_line(peer, line);
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s: %s: %s\r\n", path.c_str(), line.c_str(), error.what());
        }
    }
    if (!file.is_open() || file.bad()) std::fprintf(stderr, "Can't read %s.\r\n", path.c_str());
}

void play_start_file(const std::string& folder) {
    new SideBySide([folder] {
        while (!board::core_link().take_turn()) SideBySide::pause_ms(50);  // so ./talk comes after the file
        // Errors end in this block, so that end_turn() below is reached and others get the link.
        try {
            Peer peer(board::core_link(), [] { SideBySide::pause_ms(1); });
            while (!peer.has_channel(REBOOT_CHANNEL))
                SideBySide::pause_ms(50);  // it opens last, and in safe mode too
            talk_reads_from(folder);
            if (peer.has_channel(RPC_CHANNEL)) play_file(peer, folder + "/start");
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s\r\n", error.what());
        }
        board::core_link().end_turn();
    });
}

}  // namespace tools
