#include "tools/start_player.h"

#include <fstream>
#include <iomanip>
#include <memory>
#include <semaphore>
#include <sstream>
#include <thread>

#include "board/processor/clock.h"
#include "tools/services.h"
#include "tools/talk.h"

namespace tools {
namespace {

// A host thread that runs by turns with the card: only within an event, until it pauses or ends.
class SideBySide {
  public:
    explicit SideBySide(std::function<void(SideBySide&)> body) {
        std::thread([this, body] {
            _its_turn.acquire();
            body(*this);
            _cards_turn.release();
        }).detach();
        _resume.in(0);
    }
    void pause(unsigned card_ms) {
        _resume.in(card_ms * board::TICKS_PER_MS);
        _cards_turn.release();
        _its_turn.acquire();
    }

  private:
    std::binary_semaphore _its_turn{0}, _cards_turn{0};
    board::Event _resume{[this] {
        _its_turn.release();
        _cards_turn.acquire();
    }};
};

Words words_of(const std::string& line) {
    std::istringstream stream(line);
    Words words;
    for (std::string word; (stream >> std::ws).peek() != '#' && stream >> std::quoted(word);)
        words.push_back(word);
    return words;
}

void play_line(Peer& peer, const std::string& line) try {
    if (const Words words = words_of(line); !words.empty()) talk(peer, words);
} catch (const RpcError& error) {
    constexpr int NO_SUCH_OUTPUT = -1, NO_SUCH_INPUT = -3;
    if (error.code != NO_SUCH_OUTPUT && error.code != NO_SUCH_INPUT) throw;
}

void play(Peer& peer, const std::string& path) {
    std::ifstream file(path);
    for (std::string line; std::getline(file, line);) {
        try {
            play_line(peer, line);
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s: %s: %s\r\n", path.c_str(), line.c_str(), error.what());
        }
    }
}

}  // namespace

void play_start_file(const std::string& folder) {
    // Taken now, so that ./talk comes after the file.
    new SideBySide([folder, turn = new Turn(folder)](SideBySide& self) {
        const std::unique_ptr<Turn> until_played(turn);
        try {
            Peer peer(board::core_link(), [&] { self.pause(1); });
            while (!peer.has_channel(REBOOT_CHANNEL)) self.pause(50);  // it opens last, and in safe mode too
            if (peer.has_channel(RPC_CHANNEL)) play(peer, folder + "/start");
        } catch (const std::exception& error) {
            std::fprintf(stderr, "%s\r\n", error.what());
        }
    });
}

}  // namespace tools
