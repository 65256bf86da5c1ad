/*
 * Runs the write and read packet ports against a register block held in memory, and compares the
 * register accesses, console lines and return values with what is expected. A test presets what
 * the registers read, then calls the port or the register interface beneath it; both work on the
 * one block. The block itself says how many registers and streams it has, so the stream registers
 * are found from two preset numbers. Taking the log empties it, which makes the order of calls and
 * checks matter.
 */
#include <deque>
#include <map>

#include "lib/util/print.h"
#include "libmv/pkt_tdm/mv_pkt_rport/mv_pkt_rport.h"
#include "libmv/pkt_tdm/mv_pkt_wport/mv_pkt_wport.h"
#include "tests/support/card_test.h"

namespace mv {
namespace {

// A block whose registers read what the test says. It lists its accesses: "30?" is a read, "95=20" a write in
// hexadecimal.
template <class Interface>
struct Block : Interface {
    // A register that was not preset reads 0, because the map creates the missing entry. Register
    // 8 hands out the queued values one by one and falls back to its preset value once the queue
    // is empty.
    void readReg(u32 reg, u64* out) override {
        note(std::to_string(reg) + "?");
        *out = shown[reg];
        if (reg != 8 || fifo.empty()) return;
        *out = fifo.front();
        fifo.pop_front();
    }
    void writeReg(u32 reg, u32 high, u32 low) override {
        note((std::ostringstream() << reg << "=" << std::hex << (u64(high) << 32 | low)).str());
    }
    void note(const std::string& access) { log += (log.empty() ? "" : " ") + access; }
    std::string accesses() { return std::exchange(log, ""); }

    std::map<u32, u64> shown;
    std::deque<u64> fifo;
    std::string log;
};

class WritePort : public CardTest {
  protected:
    // These follow from the 11 and 16 preset below: 11 fixed registers, then groups of 16 stream
    // registers. A is 11 + 16 = 27, B is 11 + 3 * 16 = 59, LINKED is 11 + 4 * 16 = 75, and the
    // bitmaps begin at 11 + 5 * 16 = 91.
    enum : u32 { A = 27, B = 59, LINKED = 75, GAPS = 91, STATES = 92, AUDIO = 96 };  // of stream 0
    WritePort() { block.shown = {{3, 11}, {4, 16}, {7, 156'250'000}}; }

    Block<ZAQacketWritePortRegIntf> block;
    ZAQacketWritePort port{&block, 6, 0x1000};
};

// The cases run in order on one port, and later strings contain what earlier calls left in the
// control word, the enable mask and the packet time fields. A case added in the middle can change
// the strings after it.
TEST_F(WritePort, FindsItsRegistersByTheLayout) {
    run([this] {
        const u8 selected[] = {1, 0, 1};
        // The control word has the enable in bit 0 and the packet time from bit 2: 156'250'000 *
        // 1'000'000 / 10^9 = 156250, and 156250 * 4 + 1 = 0x98969. Twice that time gives 312500,
        // of which 18 bits remain: 312500 - 262144 = 50356, hence 0x312d1. Stream requests go out
        // as single bits, then bit 63 of the control word commits them; a commit with nothing
        // pending writes nothing.
        const std::pair<std::function<void()>, const char*> calls[] = {
            {[&] { port.init(); }, "3? 4? 7? 5=2 9=6 9=300006 9=600300006"},
            {[&] { port.enable(true); }, "5=1"},
            {[&] { port.setPacketTime(1'000'000); }, "5=98969"},
            {[&] { port.requestStreams(3, 3, selected); }, "93=8 93=20 5=8000000000098969"},
            {[&] { block.commitControl(); }, ""},
            {[&] { port.setPacketTime(2'000'000); }, "5=312d1"},  // too long for its field
            {[&] { port.enable(false); }, "5=312d0"},
            {[&] { port.requestStream(15); }, "93=8000 5=80000000000312d0"},
            {[&] { port.setStreamAddress(3, 0x4000003); }, "14=1000010c0"},
            {[&] {
                 // Stream 3 is the offset into each group: 27 + 3, 43 + 3 and 59 + 3. Its address
                 // register above is likewise 11 + 3 = 14, and the value there is 0x4000003 * 64 +
                 // 0x1000 = 0x1000010c0.
                 block.readCounterA(3);
                 block.readValue(3);
                 block.readCounterB(3);
             },
             "30? 46? 62?"},
            {[&] {
                 // The mask is remembered, not read back: bit 5 joins the low half as 0x21 while
                 // the high half keeps its 1.
                 block.setEnableMask(1, 1);
                 block.enableStream(5, true);
             },
             "95=100000001 95=100000021"},
            {[&] { block.enableStream(0, false); }, "95=100000020"},
            {[&] { block.command(3, 7); }, "94=0 94=30007 94=80030007 94=ffffffffffffffff"},
            {[&] { block.setValidPacketTime(0x1000C, 1); }, "9=6000c0006"},
        };
        for (const auto& [call, accesses] : calls) {
            call();
            EXPECT_EQ(block.accesses(), accesses);
        }
        EXPECT_FALSE(printed("ZAQacket"));
    });
}

TEST_F(WritePort, RefusesWhatTheBlockLacks) {
    run([this] {
        u8 bytes[17] = {};
        u32 word;
        const char* const no_stream = "Stream index (16) is out of bounds!";
        const std::pair<std::function<void()>, const char*> calls[] = {
            {[&] { port.setStreamAddress(16, 0); }, no_stream},
            {[&] { port.requestStream(16); }, no_stream},
            {[&] { block.enableStream(16, true); }, no_stream},
            {[&] { block.command(16, 1); }, no_stream},
            {[&] { EXPECT_FALSE(port.getStreamState(16)); }, no_stream},
            {[&] { EXPECT_EQ(block.readCounterA(16), 0u); }, no_stream},
            {[&] { EXPECT_EQ(block.readAudioStatus(16, &word, &word), -1); }, no_stream},
            {[&] { EXPECT_EQ(port.getAudioPacketTime(16), 0u); }, no_stream},
            {[&] { EXPECT_EQ(port.getStreamFill(16, nullptr, nullptr, nullptr), -1); }, no_stream},
            {[&] { block.setValidPacketTime(6, 3); }, "index of valid PacketTime (3) is out of bounds!"},
            {[&] { EXPECT_EQ(port.getStreamStates(0, 17, bytes), -1); }, "Too many streams requested (17)!"},
            {[&] { EXPECT_EQ(port.getStreamStates(16, 0, bytes), -1); }, "Invalid stream start (16)!"},
            {[&] { EXPECT_EQ(port.requestStreams(9, 8, bytes), -1); }, "Invalid streams requested (9,8)!"},
        };
        // The limits come from the block, so the layout has to be read first. Its reads are then
        // dropped from the log, since a refused call must not touch a register.
        block.readLayout();
        block.accesses();
        for (const auto& [call, message] : calls) {
            clear_console();
            call();
            EXPECT_TRUE(printed(message)) << lines();
            EXPECT_EQ(block.accesses(), "") << message;
        }
    });
}

// 70 streams need two 64-bit words in each bitmap. The bitmaps begin at 12 + 5 * 70 = 362, which
// puts the states at 364 and 365. The 2 preset in register 365 is bit 1 of the second word, so it
// marks stream 64 + 1 = 65.
TEST_F(WritePort, FollowsABlockOfAnotherSize) {
    block.shown = {{3, 12}, {4, 70}, {12 + 5 * 70 + 3, 2}};
    run([this] {
        EXPECT_EQ(block.getBitmapWords(), 2u);
        EXPECT_TRUE(printed("SW and HW disagree on number of static registers, using HW"));
        block.accesses();
        u8 states[4];
        EXPECT_EQ(port.getStreamStates(62, 4, states), 0);
        EXPECT_EQ(std::vector(states, states + 4), (std::vector<u8>{0, 0, 0, 1}));
        block.requestStream(65);
        block.enableStream(65, true);  // beyond the mask
        u64 entry;
        EXPECT_EQ(block.drainInterrupts(&entry, 1), 1u);
        EXPECT_EQ(block.accesses(), "364? 365? 367=2 8?");
    });
}

TEST_F(WritePort, StatesAreFreshAndTheInterruptsEnd) {
    run([this] {
        EXPECT_FALSE(port.getStreamState(4));
        block.shown[STATES] = 0x10;
        EXPECT_TRUE(port.getStreamState(4));

        u64 entries[4] = {};
        // The value 0x10000 ends a drain and is neither stored nor counted, whereas 0x8000 is
        // still an ordinary entry. The second drain therefore returns 2 although it has room for
        // 3.
        block.fifo = {1, 2, 0x8000, 0x10000, 4};
        EXPECT_EQ(block.drainInterrupts(entries, 1), 1u);
        EXPECT_EQ(block.drainInterrupts(entries + 1, 3), 2u);
        EXPECT_EQ(std::vector(entries, entries + 4), (std::vector<u64>{1, 2, 0x8000, 0}));
    });
}

TEST_F(WritePort, ALinkedStreamSharesTheFillOfItsLeader) {
    block.shown.insert(
        {{LINKED + 2, 2}, {LINKED + 3, 2}, {LINKED + 4, 99}, {A + 2, 0x1500}, {B + 2, 0x1140}});
    run([this] {
        for (const u32 s : {2, 3}) {
            u64 time, level;
            bool linked;
            EXPECT_EQ(port.getStreamFill(s, &time, &level, &linked), 0);
            EXPECT_EQ(std::tuple(time, level, linked), std::tuple(5u, 0x3C0u, s == 3));
            // B now lies past A, yet stream 3 still gets the fill found for stream 2, 0x1500 -
            // 0x1140 = 0x3C0. Reading the counters again would fail, as the check after the loop
            // shows.
            block.shown[B + 2] = 0x1501;
        }
        EXPECT_EQ(port.getStreamFill(2, nullptr, nullptr, nullptr), -1) << "B has passed A";
        EXPECT_EQ(port.getStreamFill(4, nullptr, nullptr, nullptr), -1) << "there is no such leader";
    });
}

TEST_F(WritePort, RecognisesAudioPacketTimes) {
    block.shown[LINKED + 1] = 3;
    run([this] {
        // A measured time counts as a known one up to 2 away: 4 and 8 become 6, but 3 and 9 give
        // 0. Length 37 means (37 - 1) * 8 = 288 bytes, the payload printed below, and 288 / 3 /
        // time gives the channels: 16 at 6, 1 at 96.
        const struct {
            u32 measured, length, time, channels;
        } packets[] = {{3, 37, 0, 0},  {4, 37, 6, 16},  {8, 0, 6, 0},    {9, 37, 0, 0}, {10, 37, 12, 8},
                       {15, 37, 0, 0}, {47, 37, 48, 2}, {98, 37, 96, 1}, {99, 37, 0, 0}};
        for (const auto& p : packets) {
            block.shown[AUDIO + 3] = p.measured << 16 | p.length;
            EXPECT_EQ(port.getAudioPacketTimeAndChannels(1), p.time) << p.measured;
            EXPECT_EQ(port.getChannels(), p.channels) << p.measured;
        }
        EXPECT_EQ(port.getLastPacketTime(), 96u);
        EXPECT_FALSE(printed("ZAQacket"));
        port.setDebugPrint(true);
        EXPECT_EQ(port.getAudioPacketTime(1), 0u);
        EXPECT_TRUE(printed("Packet Time 99 is received . from stream=1 payload lenght=288"));
        port.dump();
        EXPECT_TRUE(printed("Stream Gap Error: none\r"));
        // The table holds four packets with an unknown time, and the query made with printing
        // switched on is the fifth.
        EXPECT_TRUE(printed("Audio Page Count with invalid packet time     = 5\r"));
    });
}

TEST_F(WritePort, DumpsItsFlags) {
    // In register 6 the 7 starts at bit 32 and the 2 at bit 48; the single flags are in the low
    // bits. 0x8012 has bits 1, 4 and 15 set, the streams listed as gaps.
    block.shown.insert({{6, 0x2'0007'0000'0D49}, {10, 21}, {GAPS, 0x8012}});
    run([this] {
        clear_console();
        port.dump();
        EXPECT_EQ(lines(), R"(Debug Flags:
Interface Dropped           = 2
Interface Drop FIFO Error   = 1
Data Buffer Overflow        = 1
Data Buffer Underflow       = 0
Data Buffer Push Back Error = 0
Command Buffer Overflow     = 1
Command Buffer Underflow    = 0
Data Buffer Starved         = 0
Data Buffer Starved Count   = 7
IRQ Buffer Overflow         = 1
IRQ Buffer Underflow        = 0
Handshake Error             = 1
Stream Gap Error: 1, 4, 15
Audio Packet Count with invalid packet time   = 21
Audio Page Count with invalid packet time     = 0
Audio Wrong Packet Time Debug Print           = 0
)");
        EXPECT_EQ(block.accesses(), "3? 4? 7? 6? 10? 91?");
    });
}

class ReadPort : public CardTest {
  protected:
    Block<ZAQacketReadPortRegIntf> block;
};

TEST_F(ReadPort, IsGivenABuffer) {
    run([this] {
        ZAQacketReadPort port(&block, 6, 0x1000);
        port.setAddress(3);
        // The register takes the size less one, so 1 is written as 0 and 2^32 still fits as
        // ffffffff. Zero has no such form and is refused without a write. The count below works
        // the same way: (4 - 1) << 16 | 9 = 0x30009.
        for (const u64 size : {u64(1), u64(0), u64(1) << 32}) port.setSize(size);
        block.setCount(9, 4);
        port.start();
        EXPECT_EQ(block.accesses(), "5=10c0 6=0 6=ffffffff 12=30009 3=1");
        EXPECT_TRUE(printed("Size cannot be zero!"));
    });
}

TEST_F(ReadPort, DumpsFreshFlags) {
    run([this] {
        EXPECT_FALSE(block.getDebugFlag(block.DATA_UNDERFLOW));
        block.shown = {{4, 0x12},          {7, 70}, {8, 80}, {9, 90}, {10, 0xA'0000000B}, {11, 0xC},
                       {13, 0x5'0004'0003}};
        // Bit 4 of 0x12 is set by now, but a single flag is answered from the reading taken
        // earlier. The dump reads the registers again and shows it.
        EXPECT_FALSE(block.getDebugFlag(block.SKID_POP_BACK_ERROR));
        clear_console();
        print_box_title(nullptr);
        print_box_title("A title that is too long");
        block.dump();
        EXPECT_EQ(lines(), R"(********** A title that is to *************
Debug Flags:
Data Buffer Overflow        = 0
Data Buffer Underflow       = 1
Skid Buffer Overflow        = 0
Skid Buffer Underflow       = 0
Skid Buffer Pop Back Error  = 1
Debug Counts:
Flush Count                 = 70
Abort Count                 = 80
Drop Count Error            = 3
Drop Count Any              = 4
RTP Sequence Error Count    = 90
Debug Memory Count          = 0000000a0000000b
Debug Output Count          = 000000000000000c
)");
    });
}

}  // namespace
}  // namespace mv
