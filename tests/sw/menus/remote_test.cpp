// The menu channel, as the other core sees it.
#include <random>

#include "board/fpga/fpga.h"
#include "board/fpga/spartan.h"
#include "bsp/spartan.h"
#include "layout/layout_mgr.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libmv/protocols/umd_store.h"
#include "mpi/services/menu_shm.h"
#include "sw/menus/engineering/pages.h"
#include "tests/support/controlled_card.h"
#include "tests/support/hardware_test.h"
#include "tests/support/threads.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

using namespace std::string_literals;
using Words = std::vector<u32>;

// REPLY is the fixed size of a long reply, the 20 bytes of header and 65279 of result. Registers
// are 8 bytes wide, so REGISTERS is the first number past the last one.
constexpr u32 CHANNEL = 8, HEADER = 20, REPLY = 65299, SET = 4, REGISTERS = board::FPGA_REGISTERS_BYTES / 8;
// The text includes its terminating zero, which belongs to the short reply and would be lost
// without the s suffix.
const std::string INVALID = "Invalid request\0"s, NO_REPLY = "(no reply)";

std::string bytes(const Words& words) {
    std::string all;
    // The channel carries words with the high byte first, whatever the order of the host.
    for (const u32 word : words) all += tools::big_endian(word, 4);
    return all;
}
std::string request(u32 command, u32 code, const Words& arguments = {}) {
    // The header is five words: command, code and three that have no meaning to these tests but
    // must come back in the reply.
    return bytes({command, code, 0xA1, 0xA2, 0xA3}) + bytes(arguments);
}
std::string set(u32 code, const Words& arguments = {}) { return request(SET, code, arguments); }
std::string subscription(u32 code, std::string address, u32 port, u32 stream, u32 on) {
    // The address fills exactly 16 bytes, padded with zeros, so that the words behind it start at
    // a fixed offset.
    address.resize(16);
    return set(code) + address + bytes({port, stream, on});
}

// A short reply as it is. Of a long one the result, without the zeros behind it.
std::string ask(tools::Peer& peer, const std::string& message, u32 patience_ms) {
    peer.send(CHANNEL, message);
    const auto reply = peer.receive(CHANNEL, patience_ms);
    // Only a reply of the full fixed size is taken apart. Any other is returned unchanged, and
    // silence as NO_REPLY.
    if (!reply || reply->size() != REPLY) return reply.value_or(NO_REPLY);
    // A long reply repeats the request's header. A shorter request is filled up with zeros, so
    // {SET, 12} comes back as its 8 bytes and 12 zeros.
    EXPECT_EQ(reply->substr(0, HEADER), (message + std::string(HEADER, '\0')).substr(0, HEADER));
    // The lower bound of HEADER gives an empty result when only zeros follow the header. Without
    // it the subtraction could go below zero and wrap.
    return reply->substr(HEADER, std::max<size_t>(reply->find_last_not_of('\0') + 1, HEADER) - HEADER);
}

// ---- On a card that does nothing else

class MenuChannel : public HardwareTest {
  protected:
    void run_open(Body body) {
        run_ready([&] {
            mpi_init();
            utils_init();
            menu_shm_init();
            body();
        });
    }
    static std::string ask(const std::string& message, u32 patience_ms = 1000) {
        // Made at the first call and kept, so that all requests of a run go through one peer. Its
        // callback sleeps while it waits, which lets the card's threads work on the reply.
        static auto* peer = new tools::Peer(board::core_link(), [] { sleep_ms(1); });
        putchar(' ');  // takes the line feed that the console still owes
        std::string reply = mv::ask(*peer, message, patience_ms);
        // A reply that ends in a carriage return lacks the line feed the console still holds back.
        // It is added here, and then all carriage returns go, so that the expected texts can use
        // plain "\n".
        if (reply.ends_with('\r')) reply += '\n';
        std::erase(reply, '\r');
        return reply;
    }
};

TEST_F(MenuChannel, RepliesAndWrites) {
    std::string input_numbers, input_zeros;
    for (u32 i = 0; i < 32; ++i) {
        // The 32 inputs lie in two runs of registers, 13 to 28 and 32 to 47. Input 17, for
        // example, gives " 0:33=0x11".
        const std::string reg = (i ? " 0:" : "0:") + std::to_string(i < 16 ? 13 + i : 16 + i) + "=";
        // Values from 10 on are written in hex without leading zeros, so one digit is cut from the
        // eight for 10 to 15 and two from 16 on.
        input_numbers += reg + (i < 10 ? std::to_string(i) : "0x" + hex(i).substr(i < 16 ? 7 : 6));
        input_zeros += reg + "0";
    }
    const std::string address = "IP address (hex) = 0x0A000001\n";
    // The cases share one card and run in order: the value written to the last register of FPGA 1
    // is read back by the next request as the words 1 and 2. Register numbers are tried at the
    // last valid one and just past it; 1 << 29 is there because times 8 bytes it makes 2^32, which
    // is 0 in 32 bits.
    const struct {
        std::string request, reply, writes = "";
    } cases[] = {
        {bytes({1}), "network setup\0"s},
        {request(2, 1), NO_REPLY},
        {request(2, 0), INVALID},
        {request(3, 2, {0}), INVALID},
        {request(3, 1, {4096}), NO_REPLY},
        {request(0, 1), INVALID},
        {request(5, 1), INVALID},
        {set(0), INVALID},
        {set(29), INVALID},
        {set(34), INVALID},
        {set(36), INVALID},
        {set(6) + "what is not needed", ""},
        {bytes({SET, 12}), ""},
        {set(13, {2}), ""},
        {set(16), NO_REPLY},
        {set(17), NO_REPLY},
        {set(33, {3}), NO_REPLY},

        {set(1, {1, 0, REGISTERS - 1, 0, 1, 2}),
         "Processing set command!\nhw_num = 1\ndebug SET_HW_REG: 1, 262143, 4294967298\n",
         "1:0x3ffff=0x100000002"},
        {set(2, {1, REGISTERS - 1}) + "rest", bytes({1, 2})},
        {set(1, {2, 0, 12, 0, 1, 2}),
         "Processing set command!\nhw_num = 2\ndebug SET_HW_REG: 2, 12, 4294967298\n", "S:96=2"},
        {set(1, {3, 0, 5, 0, 0, 1}), INVALID},
        {set(1, {0, 0, REGISTERS, 0, 0, 1}), INVALID},
        {set(1, {2, 0, 0x400, 0, 0, 1}), INVALID},
        {set(1, {2, 0, 1 << 29, 0, 0, 1}), INVALID},
        {set(2, {2, 0}), INVALID},
        {set(2, {2, ~0u}), INVALID},
        {set(2, {0, REGISTERS}), INVALID},
        {set(24), NO_REPLY, input_zeros},
        {set(25), NO_REPLY, input_numbers},

        {subscription(21, "10.0.0.1", 5000, 2, 1), address + "Port number (hex) = 0x1388\n",
         "0:0x20000=0x10213880a000001"},
        {subscription(22, "10.0.0.1", 10000, 7, 0), address, "0:0x20001=0x20700000a000001"},
        {subscription(21, "ten", 5000, 2, 1), "Invalid IP address\n"},
        {subscription(21, "10.0.0.1", 10000, 2, 1), address + "Invalid port number\n"},
        {subscription(22, "10.0.0.1", 0, 8, 1), address + "Invalid stream ID\n"},

        {set(26, {2, 0}), INVALID},
        {set(26, {0, 4}), INVALID},
        {set(27, {2, 0x60, 1}), INVALID},
        {set(27, {0, 0x160, 1}), INVALID},
        {set(28, {~0u, 0x60}), INVALID},

        {set(31, {7, 7}), bytes({1})},
        {set(31), ""},
        {set(33, {2, 4096, 1}), "Vgpi 4096 out of range\n"},
    };
    run_open([&] {
        for (const auto& c : cases) {
            SCOPED_TRACE(&c - cases);
            // The reply is checked inside the recording, so the request has been dealt with when
            // the traffic is compared.
            EXPECT_EQ(writes([&] { EXPECT_EQ(ask(c.request), c.reply); }), c.writes);
        }
        // These requests got no reply above; what they have to say goes to the console of the
        // card.
        EXPECT_TRUE(printed("protocol_id = 4096\r\nInvalid protocol id!\r"));
        EXPECT_TRUE(printed("Changing time debug\r\nYES\r\n Changing time debug\r\nNO\r"));

        EXPECT_EQ(ask(set(27, {1, 0x60, 0x5A})), "Done\n");
        // Reads back what the request before wrote, so the two must stay in this order.
        EXPECT_EQ(ask(set(28, {1, 0x60})), "Register 0x60 = 0x5a\nFinished reading!\n");
        // Two lines of text and 64 rows of the eye. The scan takes long, hence the patience of a
        // minute.
        EXPECT_EQ(std::ranges::count(ask(set(26, {1, 3}), 60'000), '\n'), 2 + 64);
        // 256 has a low byte of 0 but must count as on. Input 33 is bit 1 of the second group of
        // 32, which the next line finds as 00000002.
        EXPECT_EQ(ask(set(33, {2, 33, 256})), "");
        EXPECT_TRUE(ask(set(33, {1})).starts_with("VGPI Group  0 = 00000000\nVGPI Group  1 = 00000002\n"));
    });
}

// Each of these is the shortest form its command accepts. It must be taken as it is, and with one
// byte less be refused without a write to the hardware. {SET, 6} shows that a command without
// arguments needs only its first two words, not the full header.
TEST_F(MenuChannel, RefusesARequestThatLacksItsLastByte) {
    const std::string whole[] = {
        bytes({1}),
        bytes({2, 1}),
        request(3, 1, {0x100}),
        bytes({SET, 6}),
        set(2, {0, 0x100}),
        set(27, {0, 0x60, 1}),
        set(33, {2, 0, 0x100}),
        set(1, {0, 0, 0x100, 0, 1, 1}),
        subscription(21, "10.0.0.1", 1, 1, 1),
    };
    run_open([&] {
        for (const std::string& message : whole) {
            SCOPED_TRACE(&message - whole);
            EXPECT_NE(ask(message), INVALID);
            EXPECT_EQ(writes([&] { EXPECT_EQ(ask(message.substr(0, message.size() - 1)), INVALID); }), "");
        }
    });
}

TEST_F(MenuChannel, SendsADisplaysRecordAsBigEndianWords) {
    run_open([] {
        UmdUpdate update = {};
        umd_update_init(&update);
        update.line_select[0] = 1;
        update.text_length = u32(ksnprintf(update.text, sizeof update.text, "Aé"));
        update.tally[3] = 5;
        umd_apply_update_one(&update, 4095);
        umd_mark_serviced(4095);
        // Filled up to 65535 bytes in all, 24 of them the request proper, to show that a very long
        // message does no harm to the record.
        const std::string record = ask(request(3, 1, {4095}) + std::string(65535 - 24, 'x'));
        ASSERT_EQ(record.size(), 812u);
        // One word for each character: the two UTF-8 bytes of "é" have become the single code
        // 0xE9. The fourth tally state is the last word of the 812 bytes.
        EXPECT_EQ(record.substr(396, 8), bytes({'A', 0xE9}));
        EXPECT_EQ(record.substr(808), bytes({5}));
    });
}

TEST_F(MenuChannel, CapturesOtherThreadsAndCutsWhatDoesNotFit) {
    run_open([] {
        start_thread("chatter", 10, [] {
            // The wait puts the output after the request below has arrived, so that it comes from
            // another thread while the capture is running.
            sleep_ms(100);
            for (int i = 0; i < 700; ++i) kprintf("%100s", ".");
        });
        const std::string text = ask(set(8));
        // 700 pieces of 100 characters are more than the 65279 that fit. With the dot at the end
        // of each, 652 whole pieces remain, and 79 characters of the next.
        EXPECT_EQ(std::ranges::count(text, '.'), 652);
        EXPECT_EQ(text.size(), 65279u);
        // What was cut is gone and must not turn up in the following reply.
        EXPECT_EQ(ask(set(8)), "");
    });
}

TEST_F(MenuChannel, WalksThroughTheLedsOnceAtATime) {
    run_open([] {
        const auto lit = [](u32 word) {
            // Joins two neighbouring 32-bit words into one mask of 64 LEDs, the higher word on
            // top.
            return board::spartan().written(word + 1) << 32 | board::spartan().written(word);
        };
        // The second round shows that the walk can be started again once it has ended.
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(ask(set(30)), "Running LED Hardware Test...\nDONE\n");
            sleep_ms(2500);
            // The same answer comes while the walk is running, but a second walk must not start:
            // it would upset the one-second steps checked below.
            EXPECT_EQ(ask(set(30)), "Running LED Hardware Test...\nDONE\n");
            clear_console();
            // 2.5 seconds in, all LEDs of both masks are still lit. The later looks, each a second
            // on, keep this half-second distance from the changes.
            EXPECT_EQ(lit(48) & lit(50), ~u64(0));
            for (u32 led = 0; led < 64; ++led) {
                sleep_ms(1000);
                ASSERT_EQ(std::pair(lit(48), lit(50)), std::pair(u64(1) << led, u64(1) << led));
            }
            sleep_ms(1000);
            EXPECT_EQ(lit(48) | lit(50), 0u);
            // The console was cleared after both replies, so this is the walk's own end message.
            EXPECT_TRUE(printed("DONE"));
        }
    });
}

TEST_F(MenuChannel, ResetsTheCard) {
    EXPECT_EQ(end_of([] {
                  make_ready();
                  mpi_init();
                  utils_init();
                  menu_shm_init();
                  // The neighbouring codes 34 and 36 are refused in the table above; this one
                  // resets the card, which has five seconds to do so.
                  ask(set(35));
                  sleep_s(5);
              }),
              board::End::RESET);
}

// ---- On a running card

class RemoteMenus : public ControlledCard {
  protected:
    // The service takes the channel before the start-up comes to the thumbnails.
    void start_open(Body body) {
        const board::End end = PowerTest::start([&] {
            start_thread("opener", 22, [] {
                sleep_ms(100);
                menu_shm_init();
            });
            start_firmware();
            // One video and one label give the dumps something to find: 640 is the video's width,
            // and [0 400 400 60] the label's place.
            show(
                "'1':{'type':'video','width':640,'height':360,'src':1},"
                "'2':{'type':'label','y':400,'width':400,'height':60,'data':{'type':'umd_data','prot_id':1}"
                "}");
            sleep_ms(200);
            body();
        });
        EXPECT_EQ(end, board::End::FINISHED);
    }
};

TEST_F(RemoteMenus, StayClosedBesideTheThumbnails) {
    start([] {
        const kthread_t* const last = all_threads_tail;
        menu_shm_init();
        // No thread has been added to the end of the list, so the call has started no service. The
        // thumbnail request shows that the channel still belongs to the other one.
        EXPECT_EQ(all_threads_tail, last);
        EXPECT_FALSE(tools::thumbnail(peer(), 0, 64, 36).empty());
    });
}

TEST_F(RemoteMenus, ReplyWithWhatThePagePrints) {
    const struct {
        std::string request;
        const char* part;
        // With a page given, the reply must equal what that function prints on the console.
        // Without one, only the part is looked for.
        void (*page)() = nullptr;
    } cases[] = {
        {set(2, {1, ~0u}), "\n127 0x"},
        {set(3), "Video Detection Inputs", video_config_dump},
        {set(4), "IP Inputs", ip_config_dump},
        {set(5), "Input 35 : CRC Errors", video_crc_show},
        {set(9), "SDRAM Bank 3", sdram_performance_show},
        {set(10), "Data Port 12B", xge_performance_show},
        {set(13, {1}), "sid", asid_state_dump},
        {set(14, {1}), "640", window_properties_dump},
        {set(15, {2, 0, 5, 700}), "700"},
        {set(18, {1, 0}), "[0 400 400 60]", [] { LayoutMgr::dumpDisplay(0); }},
        {set(18, {2, 0, 2}), "400", [] { display_object_dump(0, 2); }},
        {set(18, {2, 1, 2}), "Object does not exist!"},
        {set(18, {3, 0}), "", [] { driver_state_dump(0); }},
        {set(18, {3, 13}), "Invalid choice!"},
        {set(18, {4, 0, 0}), "", [] { driver_object_dump(0, 0); }},
        {set(18, {4, 13, 0}), "Invalid choice!"},
        {set(18, {5, 3}), "Not implemented."},
        {set(18, {5, 4}), "Invalid display."},
        {set(19, {1, 0}), "Not implemented."},
        {set(19, {2, 4}), "Invalid display."},
        {set(19, {3, 0, 2}), "\nborder width:  ", [] { theme_dump(THEME_VIDEO, 0, 0, 2, FOR_REMOTE); }},
        {set(19, {4, 0, 4}), "Error: invalid state!"},
        {set(19, {5, 0, 4, 3}), "Text Label", [] { theme_dump(THEME_TEXT, 0, 4, 3); }},
        {set(19, {9, 3}), "Table", [] { theme_dump(THEME_TABLE, 3, 0, 0); }},
        {set(20), "Source Manager  Spigot 1\n    Config"},
        {set(23), "Sensor (u63)", temperatures_show},
        {set(32), "Output ", j2k_output_stream_dump},
        {set(15, {1, 1}), ""},
    };
    start_open([&] {
        for (const auto& c : cases) {
            SCOPED_TRACE(&c - cases);
            // Ends the console's current line, here and again before the page, so that both texts
            // start from the same state and can be compared to the last character.
            puts("");
            const std::string reply = ask(peer(), c.request, 20'000);
            EXPECT_NE(reply.find(c.part), std::string::npos) << reply;
            if (!c.page) continue;
            puts("");
            clear_console();
            c.page();
            EXPECT_EQ(reply, console());
        }
        // The last request in the table has an empty part that fits any reply. Its effect is the
        // "FPS: " line, which appears on the card's console and may take up to three seconds.
        for (int i = 0; i < 30 && !printed("FPS: "); ++i) sleep_ms(100);
        EXPECT_TRUE(printed("FPS: "));
    });
}

TEST_F(RemoteMenus, OutlastRandomRequests) {
    start_open([] {
        // A fixed seed gives the same requests in every run, so a failure can be repeated.
        std::mt19937 random(1);
        const auto one_of = [&](const Words& list) { return list[random() % list.size()]; };
        for (int i = 0; i < 400; ++i) {
            // Stops at 34, since code 35 would reset the card.
            const u32 code = random() % 35;
            Words arguments(8);
            for (u32& a : arguments)
                a = one_of({0, 1, 2, u32(random() % 14), u32(random() % 14), u32(random()), ~0u});
            // At the windows' ends: a register further in may stop the card, as it would from the console.
            if (code == 1) arguments[2] = one_of({0x3FF, REGISTERS - 1, REGISTERS, u32(random()) | 1 << 30});
            // Makes the second argument at least 4, which the service refuses, so no scan starts.
            if (code == 26) arguments[1] |= 4;  // an eye takes long
            std::string message = request(one_of({SET, SET, SET, SET, u32(random() % 6)}), code, arguments);
            // A request is 52 bytes, the header and eight arguments. About a quarter are cut at a
            // random length to reach the length checks.
            message.resize(one_of({52, 52, 52, u32(1 + random() % 52)}));
            peer().send(CHANNEL, message);
            // Every request is followed by one with a known reply, and all that arrives before it
            // is skipped. If the service hangs, receive returns nothing after five seconds and
            // value() throws, which ends the test.
            peer().send(CHANNEL, bytes({1}));
            while (peer().receive(CHANNEL, 5000).value() != "network setup\0"s) {
            }
        }
    });
}

}  // namespace
}  // namespace mv
