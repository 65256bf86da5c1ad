// A started card with the other core beside it, which has not said anything yet.
//     start([&] { talk({"layout", "1", "2x2"}); EXPECT_TRUE(shows_input(wall(), {72, 56, 560, 316}, 0)); });
#pragma once
#include <fstream>

#include "board/fpga/outputs/output_picture.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tests/support/texts.h"
#include "tools/services.h"
#include "tools/talk.h"
#include "zyk/clock.h"

namespace mv {

class ControlledCard : public StartedCard {
  protected:
    static tools::Peer& peer() {
        static auto* peer = new tools::Peer(board::core_link(), [] { sleep_ms(1); });
        return *peer;
    }
    // What ./talk prints, or "refused: " and why.
    static std::string talk(const tools::Words& command) try {
        return tools::talk(peer(), command);
    } catch (const std::exception& error) {
        return std::string("refused: ") + error.what();
    }
    static board::Picture wall(unsigned output = 0) {  // once what was said has reached it
        sleep_ms(200);
        return board::output_picture(output);
    }

    std::string path(const std::string& name) const { return card.folder + "/" + name; }
    std::string file_with(const std::string& content, const std::string& name = "file") const {
        std::ofstream(path(name), std::ios::binary) << content;
        return path(name);
    }
    void show(const std::string& windows) const {
        ASSERT_EQ(talk({"layout", "1", file_with(json("{'windows': {" + windows + "}}"))}), "");
    }
};

}  // namespace mv
