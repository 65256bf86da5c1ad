/*
 * Drives the serial port code through simulated ports and checks the bytes sent, the console text
 * and the display records changed. AuxPort mounts a card with the given files, attaches the port
 * and empties the record store before the body runs; says then feeds bytes to port 0, lets the
 * threads work and returns the changed records. Reading the output or the changed records uses
 * them up, so the order of the checks matters. The last test passes frames through a connection in
 * memory instead.
 */
#include "tests/support/serial_test.h"

#include <random>

#include "board/fpga/pipe_uart_ports.h"
#include "fs/devfile/devfile.h"
#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "libmv/protocols/serial/pipe_uart.h"
#include "libmv/protocols/serial/routers.h"
#include "libmv/protocols/vortil.h"
#include "sw/menus/serial_menu.h"
#include "tests/libmv/protocols/umd_test.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/storage/compact_flash_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using namespace std::string_literals;

// About one character in eight is a random byte, so the input looks nearly valid. The fixed seed
// repeats the same text on each run.
std::string noise(size_t size, const std::string& letters, unsigned seed = 1) {
    std::mt19937 random(seed);
    std::string text;
    while (text.size() < size) text += random() % 8 ? letters[random() % letters.size()] : char(random());
    return text;
}

class AuxPort : public CompactFlashTest {
  protected:
    // The files must be on the volume before it is mounted. The ports exist before attach, so that
    // they record its register writes, and the store is emptied last.
    void run_port(const std::map<std::string, std::string>& files, Body body) {
        make_volume("", 8192);
        for (const auto& [name, text] : files) put({{name, {text.begin(), text.end()}}});
        card.time_limit = 0;
        run_mounted([&] {
            devfile_init();
            open_settings();
            ports.emplace();
            aux_uart().attach(0, 10);
            empty_the_store();
            body();
        });
    }
    // The wait grows with the input: 3001 bytes get 790 ms, two get 40. written() takes the
    // pending marks away, so the next call reports new changes alone.
    std::string says(const std::string& bytes) {  // the records that it changes
        ports->receive(0, bytes);
        sleep_ms(bytes.size() / 4 + 40);
        return written();
    }
    std::optional<board::PipeUartPorts> ports;
};

TEST_F(AuxPort, MoreBytesThanTheRingsHoldPassInOrder) {
    run_port({}, [&] {
        PipeUart& uart = aux_uart();
        const std::string text = noise(3000, "abc");
        ports->hold(0, true);
        // While the port is held nothing drains, so a write that may not wait takes 1024 bytes and
        // returns. The other 1976 need a waiting write on another thread, which returns once all
        // are accepted.
        EXPECT_EQ(uart.write(text.data(), 3000, false), 1024);
        s32 rest = 0;
        start_thread("writer", 15, [&] { rest = uart.write(text.data() + 1024, 1976, true); });
        sleep_ms(50);
        EXPECT_EQ(rest, 0);
        ports->hold(0, false);
        sleep_ms(5);
        EXPECT_EQ(rest, 1976);
        EXPECT_EQ(ports->sent(0), text);

        uart.hw_suspend();
        uart.hw_resume();
        std::string got(3000, 0);
        EXPECT_EQ(uart.read(got.data(), 5, false), 0);
        ports->receive(0, text.substr(0, 2999));
        sleep_ms(5);
        s32 count = 0;
        // A waiting read returns when it has the full count, so 2999 bytes leave it blocked. It
        // needs its own thread because this one supplies the last byte.
        start_thread("reader", 15, [&] { count = uart.read(got.data(), 3000, true); });
        sleep_ms(50);
        EXPECT_EQ(count, 0);
        ports->receive(0, text.substr(2999));
        sleep_ms(2);
        EXPECT_EQ(count, 3000);
        EXPECT_EQ(got, text);

        uart.detach();
        EXPECT_EQ(uart.write("x", 1, true), -1);
        EXPECT_EQ(uart.read(got.data(), 1, true), -1);
        uart.attach(1, 10);
        uart.write("second", 6, true);
        EXPECT_EQ(ports->sent(1), "second");
    });
}

TEST_F(AuxPort, TheMenuStoresAndAppliesTheLineSettings) {
    run_port({}, [&] {
        constexpr u32 DIVISOR = 0xF100B200, PARITY = 0xF1008010;
        EXPECT_EQ(ports->written(DIVISOR), 0x210000u + 108);
        start_serial_ports();
        for (const auto& [item, keys] : {std::pair(0, "1\r"), {1, "9\r"}, {2, "2\r"}}) {
            // The answer is typed ahead, since the handler reads it on this same thread.
            type(keys);
            serial_menu.children[item]->handler(nullptr);
        }
        serial_menu.save();
        aux_uart().configure(0, 7, 0, 1, 0, 0);
        EXPECT_EQ(ports->written(DIVISOR), 0x210000u + 1301);
        EXPECT_EQ(ports->written(PARITY), 0x800A000A);
        // The 28 bytes are seven big-endian words: 1, 9600, 8, 2, 2, 0, 0. The 7 given to
        // configure is not among them: that call leaves the stored record alone.
        std::string record(28, 0);
        nvcfg_read(NV.aux_serial, record.data(), 28);
        EXPECT_EQ(record, "\0\0\0\1\0\0\x25\x80\0\0\0\x08\0\0\0\2\0\0\0\2\0\0\0\0\0\0\0\0"s);
    });
}

TEST_F(AuxPort, ARouteShowsItsInputsName) {
    const std::string names = "12 \"CAM 12\" # a remark\r\n1 a b\n-1 x\n5000 y\n7 abcdefghijklmnopqrstuvwxyz";
    run_port({{"router.cfg", names}}, [&] {
        router_set_ack(true);
        start_thread("router", 20, ascii_router_main);
        sleep_ms(500);
        EXPECT_TRUE(printed("Invalid number of tokens 3"));
        EXPECT_EQ(ports->sent(0), "ZW999\rKWPT 7170 ASCII Protocol - Init Done\nZW999\r");

        EXPECT_EQ(says("ZR005 012\x11\r\n"), "5: line0='CAM 12' length=6 just=1");
        EXPECT_EQ(says("ZA\rZZ\rZY\r"), "");
        // sent returns the output since its last call, so these replies also cover the route set
        // before the three commands.
        EXPECT_EQ(ports->sent(0), "ZY\rZA\rZX\r");
        EXPECT_EQ(says("ZR-01-01\rZR-01012\rZR001-12\r"), "");
        EXPECT_EQ(ports->sent(0), "");
        // The added return ends any partial command left by the noise, so the next route starts on
        // a line of its own.
        says(noise(3000, "ZR0123-\r") + "\r");
        empty_the_store();
        EXPECT_EQ(says("ZR999007\r"), "999: line0='abcdefghijklmno' length=15 just=1");
        ports->sent(0);
        sleep_s(300);
        EXPECT_EQ(ports->sent(0), "ZW999\r");
    });
}

TEST_F(AuxPort, AStatusLineShowsItsSourcesName) {
    // The files use decimal and the protocol hexadecimal: 31 is 01F, 4127 is 0101F, 42 is 2A and
    // 1066 is 42A. Displays 3 and 5 both name 31, but only 3 changes.
    const std::string displays = "3 31\n4 4127\n5 31\n4096 32\n6 65535\n", sources = "42 VTR\n1066 SAT\n";
    run_port({{"router_dst.cfg", displays}, {"router_src.cfg", sources}}, [&] {
        start_thread("router", 20, passthrough_main);
        sleep_ms(500);
        EXPECT_EQ(ports->sent(0), "@ ?\rPassthrough Protocol - Init Done\n@ ?\r");
        // In the first case two lines arrive together and the later source, SAT, stays. Source X
        // blanks the text but leaves the length at 3. The last group must change nothing.
        const std::pair<const char*, const char*> cases[] = {
            {"@ S:01F,2A\r>S:01F,42A\r\n", "3: line0='SAT' length=3 just=1"},
            {"S:0101F,2A\r", "4: line0='VTR' length=3 just=1"},
            {"S:01F,X\r", "3: length=3 just=1"},
            {"S:020,2A\rS:0FFFF,2A\rS:01F,FFFF\rS:01F,2B\rS:01F\rS:00001F,2A\rS:01F,0002A\rS:\rS:01F,@2A\r",
             ""},
        };
        for (const auto& [bytes, records] : cases) EXPECT_EQ(says(bytes), records) << bytes;
        // After a minute of silence the half line has been dropped, so the rest cannot complete
        // it.
        says("S:01F,");
        sleep_s(60);
        EXPECT_EQ(says("2A\r"), "");
        says(noise(3000, "S:01F,X>\r") + "\r\r");
        empty_the_store();
        EXPECT_EQ(says("S:01F,2A\r"), "3: line0='VTR' length=3 just=1");
    });
}

TEST_F(AuxPort, TheEchoTestPrintsEachByte) {
    run_port({}, [&] {
        start_thread("echo", 20, echo_test);
        says("A\xFF");
        EXPECT_EQ(ports->sent(0), "ECHO - Init Done\r\n");
        EXPECT_TRUE(printed("c = (0x41)"));
        EXPECT_TRUE(printed("c = (0xff)"));
    });
}

// ---- Vortil

struct Echo : SemProperty {
    void x_assignText(const char* name, const char*, const char* value) override {
        // The s suffix makes this compare text; two plain char pointers would be compared by
        // address.
        if (name == "bad"s) return report(42, "not %s", value);
        _outputLength = u32(ksnprintf(_output, sizeof _output, "%s", value));
    }
};

TEST_F(CardTest, VortilAnswersEachFrame) {
    run([] {
        // Static storage lets ask use both objects without a capture, and the connection keeps
        // unfinished input between calls.
        static VortilConn connection;
        static Echo handler;
        vortil_conn_init(&connection);
        const auto ask = [](const std::string& bytes) {
            std::vector<char> memory(1 << 20);
            EMemBuf in, out;
            in.attach_content(bytes.data(), u32(bytes.size()));
            out.attach(memory.data(), u32(memory.size()));
            connection.process(&in, &out, &handler);
            return std::string(out.pbase, out.pptr);
        };
        const auto framed = [](const std::string& text) { return "\2" + text + "\3"; };
        // The first two digits are the version and the next four a number that the reply repeats.
        // A request of 13 characters with 524276 spaces makes 524289 and passes; one space more is
        // refused.
        const std::pair<std::string, std::string> cases[] = {
            {"010001get(){a=\"a long value\"}", "010001OK() { data = a long value }"},
            {"010007get(){}", "010007OK()"},
            {"010008get(){bad=1}", "010008ER(42) { reason = \"not 1\" }"},
            {"010009get(){", "010009ER(04) { reason = \"Syntax error.\" }"},
            {"020007get(){}",
             "010007ER(01) { reason = \"Protocol _version 02 is not supported, please use _version 01.\" }"},
            {"010002get(){}" + std::string(524276, ' '), "010002OK()"},
            {"010003get(){}" + std::string(524277, ' '),
             "010003ER(02) { reason = \"Too much data for input buffer, skipping\" }"},
        };
        for (const auto& [request, reply] : cases) EXPECT_EQ(ask("junk" + framed(request)), framed(reply));
        EXPECT_EQ(ask("\3" + framed("0") + framed("01000")), "");
        // No reply is compared: process has to return for each random body and leave the
        // connection usable for the request below.
        for (unsigned seed = 0; seed < 200; ++seed) ask(framed("010000" + noise(60, "a=(){}[],\"1 ", seed)));

        char text[80];
        VortilWriter w;
        vortil_writer_init(&w, sizeof text, text);
        vortil_put_header(&w, "set", 1, 12);
        vortil_put_array_begin(&w, "n");
        const s32 numbers[] = {1, 2};
        vortil_put_int_items(&w, 2, numbers);
        vortil_put_subarray_begin(&w);
        vortil_put_string_item(&w, "s");
        vortil_put_subarray_end(&w);
        vortil_put_array_end(&w);
        vortil_put_formatted_pair(&w, "v", "%d", 5);
        vortil_put_trailer(&w);
        const std::string request = text;
        EXPECT_EQ(request, framed("010012set(){n=[1,2,[\"s\"]] v=5 }"));
        // The first nine characters end inside the word set, so no reply comes until the rest
        // arrives.
        EXPECT_EQ(ask(request.substr(0, 9)), "");
        EXPECT_EQ(ask(request.substr(9)), framed("010012OK() { data = 5 }"));

        vortil_writer_init(&w, 10, text);
        vortil_put_string(&w, "twelve chars");
        EXPECT_EQ(std::pair(w.status, w.length), std::pair(-1, 0u));
    });
}

}  // namespace
}  // namespace mv
