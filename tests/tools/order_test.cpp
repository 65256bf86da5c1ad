// The order of requests is the order of effects: sent without a pause, they leave the wall that they leave
// with a second between them.
#include <cstring>
#include <sstream>

#include "board/fpga/inputs/input_signal.h"
#include "sw/standards/raster_std.h"
#include "tests/support/controlled_card.h"
#include "tools/png_file.h"
#include "tools/soak/documents.h"

namespace mv {
namespace {

using tools::Dice;
using tools::Members;
using tools::Words;

// Two walls can be compared at any time when nothing on them moves or waits for its alarm.
std::string at_rest(std::string document) {
    // Each word on the left is replaced until none is left, so its substitute must not contain it,
    // or the loop would not end. Those with quotes match only a whole JSON string: "flip" as a
    // value is changed, but not a longer word with flip in it.
    static constexpr const char* words[][2] = {
        {"sys_time", "trigger"},    {"sntp_time", "trigger"},   {"global_time", "trigger"},
        {"ltc_time", "trigger"},    {"lvl_bar_demo", "status"}, {"on_off", "none"},
        {"throb", "none"},          {"\"flip\"", "\"static\""}, {"\"scroll\"", "\"static\""},
        {"\"faults\"", "\"none\""},
    };
    for (const auto& [moving, still] : words)
        for (size_t at; (at = document.find(moving)) != document.npos;)
            document.replace(at, std::strlen(moving), still);
    return document;
}

// The parameter is the seed of the dice, so each value stands for another list of requests.
class Order : public ControlledCard, public testing::WithParamInterface<u32> {
  protected:
    // Two outputs get all of them, and a layout to begin with.
    static Words any_request(Dice& dice, u32 n) {
        if (n < 2) return rpc(dice, "set.output.layout", int(n) + 1);
        const int output = dice.between(1, 2);
        // This command counts outputs from 0, the rpc methods from 1.
        if (dice.one_in(8)) return {"set", "outputResolution", std::to_string(output - 1), dice.number(0, 2)};
        if (dice.one_in(20)) return {"set", "outputRefreshRate", dice.number(0, 2)};
        return rpc(dice, any_method(dice), output);
    }

    // A name is listed as often as its weight says, and one entry is drawn. The weights add up to
    // 40, so set.output.layout comes up 8 times in 40, one time in five.
    static std::string any_method(Dice& dice) {
        static constexpr struct {
            const char* name;
            u32 weight;
        } methods[] = {
            {"set.output.layout", 8},
            {"set.output.theme", 1},
            {"set.output.layout.background", 1},
            {"create.output.layout.window", 3},
            {"set.output.layout.window", 4},
            {"delete.output.layout.window", 1},
            {"set.output.layout.window.input", 2},
            {"delete.output.layout.window.input", 1},
            {"set.output.layout.window.audio", 2},
            {"delete.output.layout.window.audio", 1},
            {"set.output.layout.window.text", 1},
            {"delete.output.layout.window.text", 1},
            {"set.output.resolution", 8},
            {"set.output.canvas", 4},
            {"set.input.name", 1},
            {"get.output.layout", 1},
        };
        std::vector<std::string> choices;
        for (const auto& method : methods) choices.insert(choices.end(), method.weight, method.name);
        return dice.of(choices);
    }

    // With parameters of every kind: each method takes its own.
    static Words rpc(Dice& dice, const std::string& method, int output) {
        tools::Documents documents(dice, {std::string(64, '1')});
        Members params;
        // The order matters: any_window() sends what is in params so far as its own question,
        // which is the output alone, and type_of() needs output and window.
        params.number("output_id", output);
        // A new window gets any number from 1 to 60, which may be taken; the other methods mostly
        // get one that exists.
        const int window = method.starts_with("create") ? dice.between(1, 60) : any_window(dice, params);
        params.number("window_id", window).number("scale", dice.between(0, 2));
        if (method == "set.output.layout") params.raw("layout", documents.layout());
        if (method == "set.output.theme") params.raw("theme", documents.theme());
        if (method == "set.output.layout.background") params.raw("background", documents.background());
        // The document is made for the type the window has now. For a window that is not there the
        // type is empty.
        if (method.ends_with("layout.window")) params.raw("window", documents.window(type_of(params)));
        params.number("input_id", dice.between(0, 36)).number("audio_output_id", dice.between(0, 5));
        params.text("text", documents.text()).text("name", documents.text());
        params.number("refresh_rate", int(frame_rate_value(dice.below(FRAME_RATES))));
        params.number("resolution_id", dice.one_in(3) ? int(dice.below(RASTERS)) : dice.of({5, 16}));
        for (const char* key : {"x_offset", "y_offset"}) params.number(key, 4 * int(dice.up_to(300)));
        return {"rpc", method, at_rest(params.json())};
    }

    // Asks the card which windows the output has. From [3,12] the loop skips the bracket and reads
    // 3, skips the comma and reads 12, skips the last bracket and fails. With an empty list, and
    // one time in ten anyway, the number is made up.
    static int any_window(Dice& dice, const Members& output) {
        std::istringstream list(tools::rpc_result(peer(), "get.output.layout.windows", output.json()));
        std::vector<int> ids;
        for (int id; list.ignore() >> id;) ids.push_back(id);
        return ids.empty() || dice.one_in(10) ? dice.between(1, 60) : dice.of(ids);
    }
    static std::string type_of(const Members& window) try {
        // Relies on the type being the first member of the answer: {"type":"video", ... gives
        // video, the text between the key and the next quote.
        const std::string text = tools::rpc_result(peer(), "get.output.layout.window", window.json()),
                          key = R"({"type":")";
        return text.substr(key.size(), text.find('"', key.size()) - key.size());
    } catch (const tools::RpcError&) {
        return "";
    }

    // Leaves the answers in the file of that name, and a picture of each output beside it. Requests come from
    // the file "requests", a line each, or else they are made up and noted there.
    void play(const std::string& name, u32 pause_ms) {
        constexpr u32 REQUESTS = 16, SETTLING_MS = 4000;
        start([&] {
            board::input_signal_set("all frozen audio=-20,-20");
            std::ofstream answers(path(name));
            // Opened for appending, which creates it in the first run and keeps its lines in the
            // second.
            std::fstream requests(path("requests"), std::ios::in | std::ios::out | std::ios::app);
            Dice dice(GetParam());
            for (u32 n = 0; n < REQUESTS; ++n) {
                Words request;
                // Only the run without pauses reads them back. It could not make up the same ones
                // itself, as they depend on the windows that exist when each is drawn. Words are
                // separated by tabs, since the JSON in them may have spaces; the tab at the end of
                // a line adds no empty word.
                if (std::string line; pause_ms == 0 && std::getline(requests, line)) {
                    std::istringstream words(line);
                    for (std::string word; std::getline(words, word, '\t');) request.push_back(word);
                } else {
                    request = any_request(dice, n);
                    for (const std::string& word : request) requests << word << '\t';
                    requests << std::endl;
                }
                // The answers are compared as well, so a request must also be answered alike at
                // both speeds.
                answers << talk(request) << "\n";
                sleep_ms(pause_ms);
            }
            // The same wait in both runs, so that the last requests have taken effect before the
            // pictures are taken.
            sleep_ms(SETTLING_MS);
            for (u32 output = 0; output < 2; ++output) {
                answers << talk({"layout", std::to_string(output + 1)});
                write_png(board::output_picture(output), path(name + std::to_string(output)));
            }
        });
    }
};

TEST_P(Order, OfRequestsIsThatOfEffects) {
    // The slow run has to come first: it writes the requests that the fast one repeats.
    play("slow", 1000);
    play("fast", 0);
    // Compares the answers and the pictures of both outputs. cmp prints nothing for equal files;
    // any difference, or a file that is not there, becomes text, and cat at the end makes the
    // status of the pipeline its own.
    for (const std::string file : {"", "0", "1"})
        EXPECT_EQ(host("cmp " + path("slow" + file) + " " + path("fast" + file) + " 2>&1 | cat"), "");
}
INSTANTIATE_TEST_SUITE_P(, Order, testing::Values(1u, 2u));

}  // namespace
}  // namespace mv
