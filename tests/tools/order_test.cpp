// The order of requests is the order of effects: without a pause between them they leave the same wall.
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

// What moves by itself is left out, so that two walls can be compared at any time.
std::string at_rest(std::string document) {
    static constexpr const char* words[][2] = {
        {"sys_time", "trigger"},    {"sntp_time", "trigger"},   {"global_time", "trigger"},
        {"ltc_time", "trigger"},    {"lvl_bar_demo", "status"}, {"on_off", "none"},
        {"throb", "none"},          {"flip", "static"},         {"\"scroll\"", "\"static\""},
        {"\"faults\"", "\"none\""},
    };
    for (const auto& [moving, still] : words)
        for (size_t at; (at = document.find(moving)) != document.npos;)
            document.replace(at, std::strlen(moving), still);
    return document;
}

class Order : public ControlledCard, public testing::WithParamInterface<u32> {
  protected:
    struct Wall {
        std::string log, layouts;
        std::vector<board::Picture> pictures;
    };

    // Any method with parameters of every kind: each takes its own.
    static tools::Words any_request(Dice& dice, const std::vector<std::string>& digests) {
        static constexpr const char* methods[] = {
            "set.output.layout",
            "set.output.layout",
            "set.output.layout",
            "set.output.theme",
            "set.output.layout.background",
            "create.output.layout.window",
            "create.output.layout.window",
            "set.output.layout.window",
            "set.output.layout.window",
            "set.output.layout.window",
            "delete.output.layout.window",
            "set.output.layout.window.input",
            "set.output.layout.window.input",
            "delete.output.layout.window.input",
            "set.output.layout.window.audio",
            "set.output.layout.window.audio",
            "delete.output.layout.window.audio",
            "set.output.layout.window.text",
            "delete.output.layout.window.text",
            "set.output.resolution",
            "set.output.resolution",
            "set.output.canvas",
            "set.output.canvas",
            "set.input.name",
            "get.output.layout",
        };
        const std::string method = dice.of(methods);
        tools::Documents documents(dice, digests);
        tools::Members params;
        params.number("output_id", dice.between(1, 4)).number("scale", dice.between(0, 2));
        const std::string outputs = params.json();
        std::istringstream list(tools::rpc_result(peer(), "get.output.layout.windows", outputs));
        std::vector<int> ids = {dice.between(1, 60)};
        for (int id; list.ignore() >> id;) ids.push_back(id);
        const int id = method.starts_with("create") ? ids[0] : dice.of(ids);
        params.number("window_id", id).number("input_id", dice.between(0, 36));
        params.number("audio_output_id", dice.between(0, 5));
        params.text("text", documents.text()).text("name", documents.text());
        params.number("refresh_rate", int(frame_rate_value(dice.below(FRAME_RATES))));
        params.number("resolution_id", dice.one_in(3) ? int(dice.below(RASTERS)) : dice.of({5, 16}));
        for (const char* key : {"x_offset", "y_offset"}) params.number(key, 4 * int(dice.up_to(300)));
        if (method == "set.output.layout") params.raw("layout", documents.layout());
        if (method == "set.output.theme") params.raw("theme", documents.theme());
        if (method == "set.output.layout.background") params.raw("background", documents.background());
        if (method.ends_with("layout.window")) params.raw("window", documents.window(type_of(outputs, id)));
        return {"rpc", method, at_rest(params.json())};
    }

    static std::string type_of(const std::string& output, int id) try {
        const std::string window = tools::rpc_result(
            peer(), "get.output.layout.window",
            output.substr(0, output.size() - 1) + ",\"window_id\":" + std::to_string(id) + "}");
        return window.substr(9, window.find('"', 9) - 9);
    } catch (const std::exception&) {
        return "";
    }

    std::vector<board::Picture> play(const std::string& name, u32 pause_ms) {
        constexpr u32 REQUESTS = 20;
        start([&] {
            board::input_signal_set("all frozen audio=-20,-20");
            const std::vector<std::string> digests = {std::string(64, '1')};
            std::ofstream log(path(name));
            Dice dice(GetParam());
            for (u32 n = 0; n < REQUESTS; ++n) {
                const tools::Words request = any_request(dice, digests);
                log << request[1] << " " << request[2] << "\n";
                log << talk(request) << "\n";
                sleep_ms(pause_ms);
            }
            sleep_s(4);
            for (u32 output = 0; output < 4; ++output) {
                log << talk({"layout", std::to_string(output + 1)});
                write_png(board::output_picture(output), path(name + std::to_string(output)));
            }
        });
        return {};
    }
};

TEST_P(Order, OfRequestsIsThatOfEffects) {
    play("slow", 1000);
    play("fast", 0);
    for (const std::string output : {"", "0", "1", "2", "3"})
        EXPECT_EQ(host("cmp " + path("slow" + output) + " " + path("fast" + output) + " 2>&1"), "");
    if (getenv("KEEP"))
        host("rm -rf $KEEP; mkdir -p $KEEP; cp " + path("slow") + "* " + path("fast") + "* $KEEP");
}
INSTANTIATE_TEST_SUITE_P(, Order, testing::Range(1u, 40u));

}  // namespace
}  // namespace mv
