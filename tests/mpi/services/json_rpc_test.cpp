/*
 * Speaks to a running card over its JSON-RPC channel and checks the replies, the notifications
 * that come with them and those that wait for a poll. Requests are either built here and sent raw
 * through the peer, or go through the `talk` commands, whose output is a layout, a list of updates
 * or a "refused:" line. What comes back is mostly judged by jq on the host. Steps within a test
 * share one card, so each relies on the layout, audio and sizes that earlier steps left. Tests
 * that read updates poll once first, to drop what is pending.
 */
#include "tests/support/controlled_card.h"

namespace mv {

class JsonRpcTest : public ControlledCard {
  protected:
    // Sends one request, split into chunks if it is long, and joins the data of all messages that
    // come back. A reply and its notifications therefore end up in one text, each closed by CR LF.
    // The request may use single quotes, since `json` turns them into double ones.
    static std::string exchange(const std::string& request, uint8_t type = tools::RPC_REQUEST) {
        std::string texts;
        for (const auto& message : peer().ask_in_chunks(tools::RPC_CHANNEL, {type, json(request)}))
            texts += message.data;
        return texts;
    }
};

// `answer` is a condition for jq: r is the reply's result, n the notifications as [method, params].
struct Exchange {
    // `params` is the inside of an object without its braces, so an empty string stands for {}. It
    // and `answer` are written with single quotes, which become double ones before use; that also
    // lets the jq text stand inside a single-quoted shell argument.
    const char *method, *params, *answer;
};
// These are string literals, joined to their neighbours by the compiler: VIDEO ",'input_id':7"
// gives 'output_id':1,'window_id':1,'input_id':7.
#define OUT "'output_id':1"
#define VIDEO OUT ",'window_id':1"
// Windows 1 and 2 of output 1 exist as video and label only after the set.output.layout row that
// creates them, and the label is gone after its delete row. Moving a row that uses these macros
// across those points changes its answer.
#define LABEL OUT ",'window_id':2"
// clang-format off
static constexpr Exchange exchanges[] = {
    {"ping", "", ". == [{id:1, error:null, result:'pong'}]"},
    {"get.fonts", "", "(r | length == 12 and .[11].slot == 12 and (.[0].checksum | length) == 64) and (.[0] | has('error') | not)"},
    {"get.backgrounds", "", "r == [range(1;9) | {slot:., checksum:null}]"},
    {"get.images", "", "r | length == 8 and .[0].checksum != null and .[1].checksum == null"},
    {"get.video.loss.images", "", "r | length == 8"},
    {"get.input.ids", "", "r == [range(1;37)]"},
    {"get.output.ids", "", "r == [1,2,3,4]"},
    {"get.default.theme", "", "r | length > 5"},
    {"get.output.theme", OUT, "r == {theme:{}}"},
    {"get.output.theme", "'output_id':5", "fails(-1; 'Invalid output')"},
    {"set.output.theme", OUT, "fails(-32602; 'Invalid parameters')"},
    {"set.output.theme", OUT ",'theme':{'a':1},'theme':{'a':[true,'x',{'params':{'window':{}}}],'b':null,'c':true}",
     "tells({output_id:1, theme:{a:[0,'x',{params:{window:{}}}], b:0, c:1}})"},
    {"set.output.theme", OUT ",'theme':{'':{'':[[1],{}]}}", "tells({output_id:1, theme:{'':{'':[[1],{}]}}})"},
    {"set.output.layout", OUT, "fails(-32602; 'Invalid parameters')"},
    {"set.output.layout", OUT ",'layout':{'windows':{'1':{'type':'video','width':320,'height':180,'src':2},"
                              "'2':{'type':'label','y':200,'width':99,'height':30}}}",
     "r == 0 and n[0][1].layout.windows.'1'.src == 2 and n[0][1].layout.width == 1280"},
    {"get.output.layout", OUT, "r | .height == 720 and (.windows | keys) == ['1','2']"},
    {"get.output.layout", "", "fails(-1; 'Invalid output')"},
    {"set.output.layout.background", OUT ",'background':{'bg_colour':'11223380'}",
     "tells({output_id:1, background:{bg_colour:'11223380'}})"},
    {"get.output.layout.background", OUT, "r.background.bg_colour == '11223380'"},
    {"create.output.layout.window", OUT ",'window_id':3,'window':{'type':'video','x':400,'width':320,'height':180}",
     "r == 0 and n[0][1].window_id == 3 and n[0][1].window.x == 400"},
    {"create.output.layout.window", VIDEO ",'window':{'type':'rect'}", "fails(-2; 'Duplicate window id')"},
    {"create.output.layout.window", "'output_id':5,'window_id':9,'window':{}", "fails(-1; 'Invalid output')"},
    {"get.output.layout.windows", OUT, "r | sort == [1,2,3]"},
    {"set.output.layout.window", LABEL ",'window':{'type':'label','x':8,'width':99,'height':30}", "n[0][1].window.x == 8"},
    {"set.output.layout.window", LABEL ",'window':{'type':'rect'}", ".[0].error | .code == -32603 and (.message | test('Wrong object type'))"},
    {"set.output.layout.window", OUT ",'window_id':9,'window':{}", "fails(-2; 'Window not found')"},
    {"get.output.layout.window", LABEL, "r | .type == 'label' and .x == 8"},
    {"get.output.layout.window", OUT, "fails(-2; 'Window not found')"},
    {"delete.output.layout.window", OUT ",'window_id':3.7", "fails(-2; 'Window not found')"},
    {"create.output.layout.window", OUT ",'window_id':-1,'window':{'type':'rect'}", ".[0].error.code == -32603"},
    {"get.output.layout", "'output_id':1.5", "fails(-1; 'Invalid output')"},
    {"set.output.layout.window.input", VIDEO ",'input_id':0.5", "fails(-3; 'Input not found')"},
    {"set.output.layout.window.input", VIDEO ",'input_id':'7'", "fails(-3; 'Input not found')"},
    {"set.output.layout.window.input", VIDEO ",'input_id':null", "tells({output_id:1, window_id:1, input_id:0})"},
    {"set.output.layout.window.input", "'output_id':1.0,'window_id':1.00,'input_id':6.0", "tells({output_id:1, window_id:1, input_id:6})"},
    {"set.output.layout.window.input", VIDEO ",'input_id':7", "tells({output_id:1, window_id:1, input_id:7})"},
    {"set.output.layout.window.input", VIDEO ",'input_id':37", "fails(-3; 'Input not found')"},
    {"set.output.layout.window.input", LABEL ",'input_id':1", "fails(-4; 'Validation failed')"},
    {"get.output.layout.window.input", VIDEO, "r == {input_id:7}"},
    {"set.output.layout.window.audio", VIDEO ",'audio_output_id':0", "n[0] == ['update.set.output.layout.window.audio', {output_id:1, window_id:1, audio_output_id:0}]"},
    {"set.output.layout.window.audio", OUT ",'window_id':3,'audio_output_id':1", "r == 0"},
    {"set.output.layout.window.audio", VIDEO ",'audio_output_id':1",
     "n[:2] == [['update.delete.output.layout.window.audio', {output_id:1, window_id:3}],"
     "['update.set.output.layout.window.audio', {output_id:1, window_id:1, audio_output_id:1}]]"
     " and n[2][0] == 'update.set.audio.output' and n[2][1].output_id == 1"},
    {"get.output.layout.window.audio", VIDEO, "r == 1"},
    {"set.output.layout.window", OUT ",'window_id':3,'window':{'type':'video','width':320,'height':180,'audio':1}",
     "n[0][1].window.audio == 1 and n[1] == ['update.delete.output.layout.window.audio', {output_id:1, window_id:1}]"},
    {"delete.output.layout.window.audio", VIDEO, "n[0][1] == {output_id:1, window_id:1}"},
    {"set.output.layout.window.audio", VIDEO ",'audio_output_id':7", "n[1] == ['update.set.audio.output', {output_id:1, audio:7}]"},
    {"delete.output.layout.window.input", VIDEO, "n[1] == ['update.set.audio.output', {output_id:1, audio:0}]"},
    {"get.output.layout.window.input", VIDEO, "r == {input_id:null}"},
    {"set.output.layout", "'output_id':2,'layout':{'windows':{'1':{'type':'video','width':99,'height':99,'src':4,'audio':1},'2':{'type':'x'}}}", ".[0].error.code == -32603"},
    {"create.output.layout.window", OUT ",'window_id':4,'window':{'type':'video','width':99,'height':99,'src':5,'audio':7,"
                                        "'children':{'5':{'type':'video','width':9,'height':9,'audio':1}}}",
     "n[1:] == [(1,3 | ['update.delete.output.layout.window.audio', {output_id:1, window_id:.}]),"
     "([1,5],[2,4] | ['update.set.audio.output', {output_id:.[0], audio:.[1]}])]"},
    {"set.output.layout.window.text", LABEL ",'text':'Caf\\u00e9 \\\\ 1'", "tells({output_id:1, window_id:2, text:'Caf\\u00e9 \\\\ 1'})"},
    {"get.output.layout.window.text", LABEL, "r == 'Caf\\u00e9 \\\\ 1'"},
    {"get.output.layout.window.text", VIDEO, "fails(-4; 'Validation failed')"},
    {"delete.output.layout.window.text", LABEL, "tells({output_id:1, window_id:2})"},
    {"get.output.layout.window.text", LABEL, "r == ''"},
    {"delete.output.layout.window", LABEL, "tells({output_id:1, window_id:2})"},
    {"delete.output.layout.window", LABEL, "fails(-2; 'Window not found')"},
    {"get.output.supported.resolutions", "", "r | length == 62 and .[8] == {resolution_id:8, width:1920, height:1080, name:'1080i60'}"},
    {"get.output.supported.refresh.rates", "", "r | length == 8 and .[7] == {refresh_rate:2500, name:'25.00 Hz'}"},
    {"get.output.supported.rotations", "", "r == [{rotation:0, name:'0 Degrees'}]"},
    {"set.output.resolution", OUT ",'refresh_rate':5000", "fails(-32602; 'Invalid parameters')"},
    {"set.output.resolution", OUT ",'refresh_rate':2400,'resolution_id':16", "tells({output_id:1, refresh_rate:2400, resolution_id:16})"},
    {"get.output.resolution", OUT, "r == {refresh_rate:5994, resolution_id:16}"},
    {"set.output.canvas", OUT ",'x_offset':6,'y_offset':-2,'width':640", "fails(-4; 'x offset not multiple of 4.')"},
    {"set.output.canvas", OUT ",'x_offset':8,'y_offset':2,'height':360", "tells({output_id:1, x_offset:8, y_offset:2, width:640, height:360})"},
    {"get.output.canvas", OUT, ". == [{id:1, result:{x_offset:8, y_offset:2, width:640, height:360}}]"},
    {"set.input.name", "'input_id':36,'more':{'name':'Studio'}", "tells({input_id:36, name:'Studio'})"},
    {"get.input.name", "'input_id':36", "r == {name:'Studio'}"},
    {"get.input.name", "'input_id':0", "fails(-3; 'Input not found')"},
    {"Ping", "", "fails(-32601; 'Unknown method') and .[0].error.data == {method:'Ping'}"},
};
// clang-format on

TEST_F(JsonRpcTest, AnswersEveryMethod) {
    start([] {
        // `answers` collects one JSON array for each row, and `program` one check for each row, in
        // the same order. In the helpers, `n` takes the messages after the first that have no id,
        // and `fails` also demands that no notification came with the error.
        std::string answers,
            program = json(
                "def r: .[0].result; def n: .[1:] | map(select(.id == null) | [.method, .params]);"
                "def fails(c; m): length == 1 and r == null and (.[0].error | [.code, .message]) == [c, m];"
                "empty");
        // The rows are a script, not independent cases. Window 3 gets the audio of output 1, for
        // example, so that giving it to window 1 next must report a delete for window 3 before the
        // set for window 1.
        for (const Exchange& e : exchanges) {
            std::string texts = exchange(tools::rpc_request(e.method, std::string("{") + e.params + "}"));
            ASSERT_TRUE(texts.ends_with("}\r\n")) << e.method;
            // Turns lines of objects into the inside of an array: {a} CR LF {b} CR LF becomes
            // {a},{b} CR LF. Only the two line-end bytes are replaced, so the brace stays, and the
            // last line end remains as white space that jq skips.
            for (size_t at; (at = texts.find("\r\n{")) != texts.npos;) texts.replace(at, 2, ",");
            answers += "[" + texts + "]";
            // Each check takes the next array with `input` and prints nothing if its condition
            // holds, or else the method and the array. `tells` is defined anew for each row
            // because the notification's name comes from the method: a result of 0 and exactly one
            // "update." message with these parameters.
            program += json(std::string(", (input | def tells(p): r == 0 and n == [['update.") + e.method +
                            "', p]]; if " + e.answer + " then empty else ['" + e.method + "', .] end)");
            // Gives a change of size a second to settle before the next row. The match is by
            // substring, so the get rows, the failing ones and get.output.supported.resolutions
            // wait as well.
            if (strstr(e.method, "resolution") || strstr(e.method, "canvas")) sleep_ms(1000);
        }
        // With -n jq reads nothing by itself, which leaves every array to the `input` calls;
        // without it the first array would be consumed and all checks would be off by one.
        // Failures show up as the text that should have been empty.
        EXPECT_EQ(host("jq -nc '" + program + "'", answers), "");
    });
}

TEST_F(JsonRpcTest, RefusesWhatItCannotRead) {
    start([] {
        // Builds the whole expected reply. `rest` begins with the code and runs on into the
        // message, so "-1,'message':'Invalid output'" fills both fields.
        const auto error = [](int id, const char* rest) {
            return json("{'id':" + std::to_string(id) + ",'result':null,'error':{'code':" + rest +
                        ",'data':{}}}\r\n");
        };
        // The text breaks off after the method, yet the reply carries the id -7 that stood before
        // the break.
        EXPECT_EQ(exchange("{'id':-7,'method':'ping',"), error(-7, "-32700,'message':'Parse error'"));
        // An id that is no number is answered as 0. The output_id beside `params` does not count,
        // and an array as `params` supplies none, hence the complaint about the output.
        EXPECT_EQ(exchange("{'id':'a','method':'get.output.layout','params':[1],'output_id':1}"),
                  error(0, "-1,'message':'Invalid output'"));
        const std::string ping = tools::rpc_request("ping");
        // Leading spaces bring the request to 131,068 bytes, four short of 128 KB, and it is still
        // answered. The 200,000 spaces of the next request are too many; its reply has the id 0,
        // as the ping behind them is not read.
        EXPECT_NE(exchange(std::string(131'068 - ping.size(), ' ') + ping).find("pong"), std::string::npos);
        EXPECT_EQ(exchange(std::string(200'000, ' ') + ping), error(0, "-32600,'message':'Invalid request'"));
    });
}

TEST_F(JsonRpcTest, ALayoutOfSeveralChunksGoesInAndComesBack) {
    start([&] {
        std::string windows;
        // Each label has its id as x, which makes the sum at the end a check on all of them. The
        // 80 spaces only lengthen the text that goes in.
        for (int id = 1; id <= 200; ++id)
            windows += (id > 1 ? ",'" : "'") + std::to_string(id) +
                       "':{'type':'label','x':" + std::to_string(id) + ",'width':10,'height':10,'name':'" +
                       std::string(32, 'n') + "','props':{'text':'" + std::string(32, 't') +
                       "'},'theme':{'bg_colour':'11223380','text_colour':'11223380'," +
                       "'bdr_colour':'11223380','minor':{'bg_colour':'11223380','bdr_colour':'11223380'}}}" +
                       std::string(80, ' ');
        // 65,535 is the most that the two length bytes of a chunk can tell, so a longer text needs
        // several chunks. The same is asked of the text that comes back, without which the way out
        // would go untested.
        ASSERT_GT(windows.size(), 65'535u);
        show(windows);
        const std::string back = talk({"layout", "1"});
        EXPECT_GT(back.size(), 65'535u);
        // 1 + 2 + ... + 200 = 200 * 201 / 2 = 20,100; a window that is lost or has a wrong x would
        // change the sum.
        EXPECT_EQ(host("jq '[.windows[].x] | add'", back), "20100\n");
    });
}

TEST_F(JsonRpcTest, AWallOfAllInputsIsReadBackAndSentAgain) {
    // Copies window 1 of an archived layout 36 times in a grid of six by six. For n = 7 the key is
    // 701, the input 8, x = 1 * 212 and y = 1 * 120, and a child with key 5 becomes 706. The last
    // column ends at 5 * 212 + 208 = 1268 and the last row at 5 * 120 + 116 = 716, inside 1280 by
    // 720.
    const std::string wall_of_36 = R"jq(
        .windows["1"] as $window | {width: 1280, height: 720, windows: ([range(36) | . as $n | {
            key: "\(100 * . + 1)",
            value: ($window | .src = $n + 1 | .name = "A name of thirty-two characters!" | .audio = 0
                | .x = $n % 6 * 212 | .y = ($n / 6 | floor) * 120 | .width = 208 | .height = 116
                | .props = {grat_safe_zone_90: 1, grat_safe_zone_80: 1, grat_crosshair: 1}
                | .children |= with_entries(.key |= "\(100 * $n + (. | tonumber) % 100 + 1)"))
        }] | from_entries)})jq";
    const std::string archive = source_path("tools/new-card/archive/layout_4x4.json");
    // Appended to the first filter, this makes the text longer still: the children get names of 32
    // characters too, and two more windows bring data of other types.
    const std::string more = R"jq( | .windows[].children[].name = "A name of thirty-two characters!"
        | .windows["7"] = {type: "analog_clock", width: 90, height: 90, data: {type: "sntp_time"}}
        | .windows["8"] = {type: "label", width: 90, height: 90, data: {type: "status"}})jq";
    start([&] {
        for (const std::string& wall : {wall_of_36, wall_of_36 + more}) {
            const std::string layout = host("jq -c '" + wall + "' " + archive);
            EXPECT_EQ(talk({"layout", "1", file_with(layout)}), "");
            const std::string back = talk({"layout", "1"});
            // The search goes through all depths and skips a missing or null source, so 36 means
            // that each input is there once and no child has one.
            EXPECT_EQ(host("jq -j '[.. | .src? // empty] | length'", back), "36");
            // Counts alarm levels with an empty list of faults; the card must leave such lists
            // out.
            EXPECT_EQ(
                host("jq -j '[.. | .minor?, .major?, .critical? | .faults? | select(. == [])] | length'",
                     back),
                "0");
            // In the first wall the zeros are written, 216 = 36 * 6 of them. The longer wall comes
            // back with none, and as a missing z_order is null to jq, it is not counted.
            EXPECT_EQ(host("jq -j '[.. | objects | select(.z_order == 0)] | length'", back),
                      wall == wall_of_36 ? "216" : "0");
            // What the card wrote must be accepted by it and then come back byte for byte, so
            // nothing that was left out may change the layout.
            EXPECT_EQ(talk({"layout", "1", file_with(back)}), "");
            EXPECT_EQ(talk({"layout", "1"}), back);
        }
    });
}

TEST_F(JsonRpcTest, ALayoutMayFollowANewSizeAtOnce) {
    start([&] {
        // True if the card took the change: a reply is an object, while a refusal begins with
        // "refused:".
        const auto change = [](const char* method, const char* params) {
            return talk({"rpc", std::string("set.output.") + method, json(params)}).starts_with("{");
        };
        const std::string whole = file_with(
            json("{'width':1280,'height':720,'windows':{'1':{'type':'rect','width':1280,'height':720}}}"));
        // Loads the same full-size rectangle and reads where it ended up. Nothing waits between
        // the change of size and this call, which is the point of the test.
        const auto place = [&](int output) {
            talk({"layout", std::to_string(output), whole});
            return host("jq -jc '.windows.\"1\" | [.x,.y,.width,.height]'",
                        talk({"layout", std::to_string(output)}));
        };
        EXPECT_TRUE(change("resolution", "{'output_id':1,'resolution_id':16,'refresh_rate':5994}"));
        // The text is made for 1280 by 720, so on the new size the rectangle grows by 1.5 to 1920
        // by 1080.
        EXPECT_EQ(place(1), "[0,0,1920,1080]");
        EXPECT_TRUE(change("canvas", "{'output_id':2,'x_offset':1280,'y_offset':720}"));
        EXPECT_EQ(place(2), "[0,0,1280,720]") << "where the text says, and to the left of the output";
        // This command counts outputs from 0, so its 2 is the output 3 of the next line.
        talk({"set", "outputResolution", "2", "1"});
        EXPECT_EQ(place(3), "[0,0,1920,1080]");

        // A size that no output can have leaves the one before, however quickly it comes.
        EXPECT_TRUE(change("resolution", "{'output_id':4,'resolution_id':16,'refresh_rate':5994}"));
        // The reply is good even for a size that is not going to be used, so success here does not
        // prove the change; only the layout read afterwards does.
        EXPECT_TRUE(change("resolution", "{'output_id':4,'resolution_id':56,'refresh_rate':5994}"));
        EXPECT_EQ(place(4), "[0,0,1920,1080]");

        // By now the changes have settled, and the layout that was loaded early on output 2 must
        // not have been moved or scaled by them.
        sleep_ms(1000);
        EXPECT_EQ(host("jq -jc '.windows.\"1\" | [.x,.y,.width,.height]'", talk({"layout", "2"})),
                  "[0,0,1280,720]");
    });
}

TEST_F(JsonRpcTest, OnlyOutputsOfTheCardHaveWindows) {
    // Has to be set before `start`, since the card runs from there on.
    card.product = 2;
    start([] {
        const std::string window = "{'output_id':3,'window_id':1,'window':{'type':'rect'}}";
        for (const char* method : {"create.output.layout.window", "delete.output.layout.window"})
            EXPECT_EQ(talk({"rpc", method, json(window)}), "refused: Invalid output");
    });
}

TEST_F(JsonRpcTest, NoTextThatWasCutLeavesTheCard) {
    start([&] {
        std::string escapes;  // a byte each on the card, and six in a text
        // 15 characters make 90 in the text, so the name and text of one window take 180, though
        // the card stores 30 bytes.
        for (int i = 0; i < 15; ++i) escapes += "\\u0001";
        const std::string window = "{'type':'label','width':10,'height':10,'name':'" + escapes +
                                   "','props':{'text':'" + escapes +
                                   "'},'theme':{'bg_colour':'11223380','text_colour':'11223380',"
                                   "'bdr_colour':'11223380','minor':{'bg_colour':'11223380'}}}";
        show("");
        talk({"updates"});
        // One window text has 364 characters, so 400 of them exceed the 128 KB that a layout sent
        // as one text may have. Sent singly they all fit on the card, but not in the text it would
        // have to write.
        for (int id = 1; id <= 400; ++id)
            tools::rpc_result(
                peer(), "create.output.layout.window",
                json("{'output_id':1,'window_id':" + std::to_string(id) + ",'window':" + window + "}"));
        EXPECT_EQ(talk({"layout", "1"}), "refused: Output buffer overflow");

        // A new size makes the card report the whole layout at the next poll. That report is too
        // long as well, and must be dropped with a warning instead of going out incomplete.
        talk(
            {"rpc", "set.output.resolution", json("{'output_id':1,'refresh_rate':5994,'resolution_id':16}")});
        sleep_ms(1000);
        EXPECT_EQ(talk({"updates"}), "");
        EXPECT_TRUE(printed("Warning: notification messages exceeds buffer size!"));
    });
}

TEST_F(JsonRpcTest, APollTellsOfANewSizeOnce) {
    start([] {
        talk({"updates"});
        talk(
            {"rpc", "set.output.resolution", json("{'output_id':2,'refresh_rate':5994,'resolution_id':16}")});
        sleep_ms(1000);
        // The change itself was reported along with the reply, so the poll holds only the layout
        // that follows from it, with its new width.
        EXPECT_EQ(host("jq -c '[.method, .params.output_id, .params.layout.width]'", talk({"updates"})),
                  json("['update.set.output.layout',2,1920]\n"));
        EXPECT_EQ(talk({"updates"}), "");
    });
}

TEST_F(JsonRpcTest, APollTellsOfTheSoundThatAnErrorChanged) {
    start([] {
        const auto heard = [] { return host("jq -c '[.method, .params.audio]'", talk({"updates"})); };
        talk({"updates"});
        // Window 1 is taken up with its audio before window 2 fails for want of a type. The reply
        // is an error without notifications, so the new audio source, input 3, can only be learnt
        // from a poll, and just once.
        EXPECT_EQ(talk({"rpc", "set.output.layout",
                        json("{'output_id':1,'layout':{'windows':{'1':{'type':'video','width':99,'height':99,"
                             "'src':3,'audio':1},'2':{}}}}")}),
                  "refused: Invalid object type ''. (window 2)");
        EXPECT_EQ(heard(), json("['update.set.audio.output',3]\n"));
        EXPECT_EQ(heard(), "");
    });
}

TEST_F(JsonRpcTest, WhatNobodyAcknowledgedIsToldAgain) {
    start([&] {
        // Both are bare four-byte chunk headers without data. The first tells the card that a
        // message arrived, the second asks for what is pending.
        const std::string acknowledgement(4, 0), poll = {tools::RPC_POLL, 0, 0, 0};
        // Takes a message that holds an update and then stays silent for 11 seconds without
        // acknowledging it, long enough for the card to give the client up.
        const auto client_goes_away = [](const std::string& after) {
            EXPECT_NE(peer().ask(tools::RPC_CHANNEL, after).find("update."), std::string::npos);
            sleep_ms(11'000);
        };
        talk({"updates"});
        tools::site_command(peer(), "reload", "image_1");
        client_goes_away(poll);
        EXPECT_EQ(host("jq -c '[.method, .params.slot]'", talk({"updates"})),
                  json("['update.set.image',1]\n"));

        talk({"set", "outputResolution", "1", "1"});
        client_goes_away(poll);
        EXPECT_EQ(host("jq -c '[.method, .params.output_id]'", talk({"updates"})),
                  json("['update.set.output.layout',2]\n"));
        EXPECT_EQ(talk({"updates"}), "");

        show(
            "'1': {'type': 'video', 'width': 99, 'height': 99, 'src': 3, 'audio': 1},"
            "'2': {'type': 'video', 'width': 99, 'height': 99, 'src': 5}");
        const std::string request = tools::rpc_request(
            "set.output.layout.window.audio", json("{'output_id':1,'window_id':2,'audio_output_id':2}"));
        // The header is written by hand so that nothing acknowledges the reply. Its length goes
        // into the last byte alone, which holds for requests below 256 bytes.
        peer().ask(tools::RPC_CHANNEL, std::string{tools::RPC_REQUEST, 0, 0, char(request.size())} + request);
        client_goes_away(acknowledgement);
        // The audio moved to window 2, so its input 5 is the news that was lost. It must arrive
        // with the next request, whatever that one is about; the filter drops messages without
        // audio.
        EXPECT_EQ(host("jq -c '.params.audio // empty'", talk({"rpc", "set.input.name", "{\"input_id\":1}"})),
                  "5\n");
    });
}

}  // namespace mv
