// Messages as the equipment would send them, from the protocol channel's handler to packets and faults.
#include <random>
#include <set>

#include "lib/util/bytes.h"
#include "libvisin/nielsen/nielsen_decoder.h"
#include "libvisin/nielsen/nielsen_shm_handler.h"
#include "tests/libvisin/inputs_test.h"
#include "tests/support/started_card.h"

namespace mv {
namespace {

using Bytes = std::vector<u8>;
constexpr u32 SOURCE = 0x0A000001, OTHER_SOURCE = 0x0A000002;
constexpr u32 AUDIO = NielsenDecoder::AUDIO_CODES, VIDEO = NielsenDecoder::VIDEO_CODES;

// Each message gets a fresh handler, so whatever must last from one message to the next has to be
// kept outside it. The reply starts at 1 and must end equal to the returned status, which exposes
// a handler that returns any other status without storing it.
u8 receive(const Bytes& message, bool debug = false) {
    u16 reply = 1;
    const u8 status = NielsenShmHandler().receive(4, u16(message.size()), message.data(), reply, debug);
    EXPECT_EQ(reply, status);
    return status;
}

// Puts six header bytes, the source and the length in big-endian order, in front of the scrambled
// packet. The header itself stays plain, and each call starts again from the given key.
void send(const Bytes& packet, u32 source = SOURCE, u32 key = 0) {
    Bytes message(6);
    store_be32(&message[0], source);
    store_be16(&message[4], u16(packet.size()));
    for (const u8 byte : packet) {
        // The key moves on by the clear byte, so a receiver must restore each byte before it can
        // find the key of the next. Key 0 does not mean plain text: after a first byte of 0 the
        // key becomes ~0, and the second byte goes out inverted.
        message.push_back(byte ^ u8(key));
        key = key & 0x80000000 ? key << 1 ^ byte : ~(key << 1 ^ byte);
    }
    receive(message);
}

// The builders give each kind its own length: 28 bytes here, 24 for a watermark, 40 for AMOL and
// traps. Callers count channels from 1, the packet from 0.
Bytes naes(u8 channel, u8 index, u16 code, u32 time = 0) {
    Bytes p(28);
    p[0] = channel - 1;
    p[26] = index;
    store_be32(&p[4], time);
    store_be16(&p[24], code);
    return p;
}
Bytes watermark(u8 channel, u8 index, u16 code, u32 time = 0, u8 type = 0) {
    Bytes p(24);
    p[0] = channel - 1;
    p[1] = 1;
    p[9] = index;
    p[11] = type;
    store_be16(&p[4], code);
    store_be32(&p[12], time);
    return p;
}
Bytes amol(u8 sequence, u8 line, u8 field, u8 sub_index, u8 block, u32 code) {
    Bytes p(40);
    p[0] = sequence;
    p[1] = line;
    // Three numbers share this byte: the field in bit 7, the sub-record in bits 3 to 6, the block
    // in bits 0 to 2. Field 1, sub-record 4 and block 3 give 0x80 | 0x20 | 0x03 = 0xA3.
    p[2] = u8(field << 7 | sub_index << 3 | block);
    // The code stands at two offsets, so a test gets the same number whichever of them is read for
    // its block.
    store_be32(&p[15], code);
    store_be32(&p[28], code);
    return p;
}
// As long as an AMOL packet, but its first byte is 1, where the AMOL packets of these tests have a
// sequence number of 16 or more.
Bytes trap(u8 type, u32 place = 2, u8 value = 0) {
    Bytes p(40);
    p[0] = 1;
    p[1] = type;
    p[place] = value;
    return p;
}

// An input shows a packet only if all three settings fit it: the source, the channel and the type
// of code.
void listen(u32 input, u32 channel, u32 type, u32 source = SOURCE) {
    nielsen_set_audio_channel(input, channel);
    nielsen_set_code_type(input, type);
    nielsen_set_ip_address(input, source);
}

// All that the input's packets show in one round.
std::string codes(u32 input) {
    // The set merges what twelve status packets show: repeats collapse and the items come out
    // sorted, so expected texts list A, B, N, W in this order whatever the order of sending.
    std::set<std::string> found;
    const auto n = [](s64 value) { return std::to_string(value); };
    for (u32 round = 0; round < 12; ++round) {
        const input_status_t p = status_of(input);
        // A code of 0 counts as none, so a test cannot tell an empty place from one that holds 0.
        if (p.naes.valid && p.naes.code)
            found.insert("N" + n(p.naes.kind) + "=" + n(p.naes.code) + "@" + n(p.naes.time));
        if (const auto& w = p.watermark; w.valid && w.code)
            found.insert("W" + n(w.kind) + "=" + n(w.code) + "@" + n(w.time) + "t" + n(w.type));
        for (u32 r = 0; r < 4; ++r)
            if (p.amolA[r].header[3] != 0xFF) found.insert("A" + n(r) + "=" + n(p.amolA[r].words[0]));
        // Sub-records count from 1 in the text, as they do for amol(): amol(16, 20, 1, 1, 1, 3)
        // comes out as "B1.1=3".
        for (u32 r = 0; r < 5; ++r)
            for (u32 sub = 0; sub < 4; ++sub)
                if (const u32 word = p.amolB[r].data[4 * sub])
                    found.insert("B" + n(r) + "." + n(sub + 1) + "=" + n(word));
    }
    std::string text;
    for (const std::string& item : found) text += (text.empty() ? "" : " ") + item;
    return text;
}

using Nielsen = InputsTest;

TEST_F(Nielsen, PacketsReachTheInputsThatAskForThem) {
    run_inputs([] {
        constexpr u32 SEED = 0xC0FFEE42;
        // The decoder must start from the same key as send(), or every byte after the header would
        // be read wrongly.
        set_environment({"NIELSEN_SEED=0xC0FFEE42"});
        listen(0, 3, AUDIO);
        listen(17, 3, VIDEO);
        listen(35, 3, AUDIO | VIDEO);
        listen(1, 2, AUDIO);
        listen(2, 3, AUDIO | VIDEO, OTHER_SOURCE);
        listen(36, 3, AUDIO);
        for (const Bytes& p : {naes(3, 2, 77, 86400), watermark(3, 3, 88, 500, 2), amol(16, 22, 1, 0, 0, 99)})
            send(p, SOURCE, SEED);
        EXPECT_EQ(codes(0), "N2=77@86400 W3=88@500t2");
        EXPECT_EQ(codes(17), "A3=99");
        EXPECT_EQ(codes(35), "A3=99 N2=77@86400 W3=88@500t2");
        // Input 1 asks for another channel, input 2 for another source, and input 3 for nothing at
        // all.
        EXPECT_EQ(codes(1) + codes(2) + codes(3), "");
        // The decoder counts inputs from 1, so these are inputs 1 and 2. A packet from the input's
        // own source that it does not take is unknown to it; one from another source is offered
        // but not counted as unknown.
        EXPECT_EQ(nielsen_decoder().counters(2).unknownPackets, 3u);
        EXPECT_EQ(nielsen_decoder().counters(3).unknownPackets, 0u);
        EXPECT_EQ(nielsen_decoder().counters(3).packetsOffered, 3u);
        EXPECT_EQ(lines(), "");

        nielsen_decoder().clearSource(36);
        EXPECT_EQ(codes(35), "");
        NielsenShmHandler().resetAll();
        send(naes(1, 0, 5), SOURCE, SEED);
        // Only the source is set, so the channel and the code type are the defaults, which must
        // admit NAES codes of channel 1. The packet sent before this line is lost to the input,
        // not kept for it.
        nielsen_set_ip_address(4, SOURCE);
        EXPECT_EQ(codes(4), "");
        send(naes(1, 0, 6), SOURCE, SEED);
        EXPECT_EQ(codes(4), "N0=6@0");
    });
}

// A place that does not exist and a code of 0 must leave the rest alone: in the first case indexes
// 3 and 4 and the zero code change nothing, and 5 stays. The later cases end with packets that
// clear some codes and spare others, such as the trap of type 0 that removes the NAES code only if
// its value is 1.
TEST_F(Nielsen, EachPacketChangesItsOwnPlace) {
    const struct {
        std::vector<Bytes> packets;
        const char* codes;
    } cases[] = {
        {{naes(1, 0, 5), naes(1, 3, 6), naes(1, 0, 0), watermark(1, 4, 7)}, "N0=5@0"},
        {{amol(16, 20, 0, 0, 0, 1), amol(16, 21, 1, 4, 3, 2), amol(16, 20, 1, 1, 1, 3)},
         "A0=1 B1.1=3 B4.4=2"},
        // No such sub-record, line, record of block A or block
        {{amol(16, 20, 1, 0, 1, 1), amol(16, 20, 0, 5, 1, 1), amol(16, 21, 0, 1, 1, 1),
          amol(16, 21, 0, 1, 0, 1), amol(16, 21, 1, 1, 0, 1), amol(16, 20, 0, 1, 4, 1)},
         ""},
        {{amol(16, 20, 0, 1, 1, 1),
          amol(16, 20, 0, 2, 1, 2),
          amol(16, 20, 1, 4, 1, 3),
          amol(16, 21, 1, 1, 1, 4),
          {2, 0, 1, 4, 0, 0, 0, 9}},
         "B0.1=1 B1.4=3"},
        {{naes(1, 0, 5), watermark(1, 0, 6), trap(0, 2, 2)}, "N0=5@0 W0=6@0t0"},
        {{naes(1, 0, 5), watermark(1, 0, 6), trap(0, 2, 1)}, "W0=6@0t0"},
        {{naes(1, 0, 5), amol(16, 20, 0, 0, 0, 1), amol(16, 20, 0, 1, 1, 1), trap(1)}, "N0=5@0"},
        {{naes(1, 0, 5), watermark(1, 0, 6), trap(2), trap(4)}, "N0=5@0"},
    };
    run_inputs([&] {
        for (u32 n = 0; n < std::size(cases); ++n) {
            // Each case has its own input and source, so no case can see or clear the codes of
            // another.
            listen(n, 1, AUDIO | VIDEO, SOURCE + n);
            for (const Bytes& packet : cases[n].packets) send(packet, SOURCE + n);
            EXPECT_EQ(codes(n), cases[n].codes) << "case " << n;
        }
    });
}

TEST_F(Nielsen, OnlyAmolPacketsThatAreALittleBehindAreDropped) {
    run_inputs([] {
        listen(0, 1, VIDEO);
        std::string taken;
        // Sequence 96 after 128 is 32 behind and is dropped, while 95 is 33 behind and is taken as
        // a new start. This also shows that a dropped packet does not become the reference, since
        // 95 is only one behind 96. The step from 255 to 16 is a wrap forwards, so 255 after it is
        // late.
        for (const u8 sequence : {40, 30, 40, 127, 128, 96, 95, 255, 16, 255, 17}) {
            const u32 before = nielsen_decoder().counters(1).amolReceived;
            send(amol(sequence, 20, 0, 0, 0, 1));
            if (nielsen_decoder().counters(1).amolReceived > before) taken += std::to_string(sequence) + " ";
        }
        EXPECT_EQ(taken, "40 40 127 128 95 255 16 17 ");
        // The three are 30, 96 and the second 255.
        EXPECT_EQ(nielsen_decoder().outOfOrder(), 3u);
    });
}

// The cases run in order on one decoder, and the counters at the end add them up. The case that
// switches on debugging must stay last, because the setting lasts and would add lines to the
// others.
TEST_F(Nielsen, WhatIsWrongIsSaid) {
    const struct {
        void (*call)();
        const char* text;
    } cases[] = {
        {[] { send(Bytes(30)); }, "Unknown nielsen packet received, len 30\n"},
        {[] { send(Bytes(300)); }, "Unknown nielsen packet received, len 256\n"},
        {[] { send(Bytes(40, 5)); },
         "Nielsen decoder: unknown packet, len 40\nNielsen decoder: unknown packet type 00\n"},
        {[] { send(naes(1, 0, 0)); }, "Nielsen decoder: unknown packet type 01\n"},
        {[] { receive({}); }, "Nielsen packet is null \n"},
        {[] {
             // Shorter than the six header bytes, so no data is left and the length is reported as
             // 0.
             receive({1, 2, 3});
         },
         "Unknown nielsen packet received, len 0\n"},
        {[] {
             // The header claims eight bytes but only one follows it, so the length is cut to 7 -
             // 6 = 1.
             receive({0, 0, 0, 1, 0, 8, 0xAB}, true);
         },
         "Nielsen packet adjusting size: in_len:7 data_len:8 \nNielsen RECV pkt type:4 size:7 "
         "(data_len:1)\nab \n"
         "Unknown nielsen packet received, len 1\n"},
        {[] {
             nielsen_decoder().setDebug(true);
             send(naes(1, 0, 5));
             send(naes(2, 0, 5));
         },
         "Valid Nielsen Packet Received. type:1 \nNIELSEN_NAES_TYPE src:6 \n"
         "Valid Nielsen Packet Received. type:1 \nNIELSEN UNKNOWN PACKET \n"},
    };
    run_inputs([&] {
        listen(6, 1, AUDIO);
        for (const auto& c : cases) {
            c.call();
            EXPECT_EQ(lines(), c.text);
            clear_console();
        }
        send(naes(1, 0, 5), 0);
        // Four packets were offered: the 40 bytes of 5 and the one for channel 2 are unknown, one
        // NAES packet is empty and one is received. Messages of a wrong length never get this far,
        // and source 0 has a counter of its own.
        const NielsenDecoder::Counters count = nielsen_decoder().counters(7);
        EXPECT_EQ(std::vector({count.packetsOffered, count.unknownPackets, count.naesEmpty,
                               count.naesReceived, nielsen_decoder().noSourcePackets()}),
                  std::vector<u32>({4, 2, 1, 1, 1}));
    });
}

TEST_F(Nielsen, RandomMessagesDoNoHarm) {
    card.product = 10;  // which has no object for most inputs
    run_inputs([] {
        for (const u32 input : {0, 15, 35}) listen(input, input + 1, AUDIO | VIDEO);
        std::mt19937 random(1);
        const auto bytes = [&](u32 length, bool plausible) {
            // Three bytes in four come from these values, which the packet builders also use for
            // lines, types and indexes; purely random bytes would seldom pass the first checks.
            constexpr u8 telling[] = {0, 1, 1, 2, 3, 15, 20, 21, 22, 0x81, 0x89};
            Bytes made(length);
            for (u8& byte : made)
                byte = plausible && random() % 4 ? telling[random() % sizeof telling] : u8(random());
            return made;
        };
        // Each length goes once with a random header and once with a proper one, up to lengths
        // beyond the 256 bytes at which a packet is cut.
        for (u32 length = 1; length < 300; ++length) {
            receive(bytes(length, false));
            send(bytes(length, false));
        }
        for (u32 round = 0; round < 1500; ++round)
            for (const u32 length : {8, 24, 28, 40, 40}) send(bytes(length, true));
        const NielsenDecoder::Counters count = nielsen_decoder().counters(1);
        // Proves that the plausible packets got as far as being stored, for each of the three
        // kinds.
        EXPECT_TRUE(count.naesReceived && count.amolReceived && count.watermarkReceived);
        EXPECT_EQ(codes(1) + codes(14), "");
    });
}

TEST_F(StartedCard, KeepsNielsenSettingsOfAllInputsWhenAsked) {
    constexpr u16 RECORD = 7100;
    start([] {
        nielsen_decoder().init(RECORD);
        EXPECT_TRUE(printed("Failed to retrieve configuration from NV"));
        listen(35, 7, AUDIO);
        nielsen_decoder().save();
    });
    // No listen() here: the code can reach input 35 only through the settings that the first start
    // saved under the same record number.
    start([] {
        nielsen_decoder().init(RECORD);
        send(naes(7, 0, 5));
        EXPECT_EQ(codes(35), "N0=5@0");
    });
}

TEST_F(StartedCard, NielsenFaultsFollowThePackets) {
    constexpr u32 INPUT = 21;
    start([] {
        settle_faults();
        const visin_fault_id_t losses[] = {FAULT_NAES_SOURCE_LOSS, FAULT_NAES_DATA_LOSS,
                                           FAULT_AMOL_SOURCE_LOSS, FAULT_AMOL_DATA_LOSS,
                                           FAULT_WATERMARK_LOSS};
        for (const auto id : {losses[0], losses[1], losses[2], losses[3], losses[4], FAULT_NAES_MISMATCH,
                              FAULT_AMOL_MISMATCH, FAULT_WATERMARK_MISMATCH}) {
            // The wait is the time before a fault rises, the hold the time before it falls, both
            // in milliseconds here.
            video_input(INPUT).getFaultMgr().setWait(id, 1000);
            video_input(INPUT).getFaultMgr().setHold(id, 500);
        }
        listen(INPUT, 2, AUDIO | VIDEO);
        FaultLog log;
        // Codes for 1.5 s, with reports of a mismatch; packets without a code for 2.1 s more; then nothing.
        std::string shown;
        for (u32 time = 0; time <= 3600; time += 100) {
            log.watch_until(time);
            const u8 code = time <= 1500;
            for (const Bytes& p : {naes(2, 0, code), watermark(2, 0, code), amol(16, 20, 0, 1, 1, code)})
                send(p);
            if (time == 1500) shown = codes(INPUT);
            // One report does not raise the mismatch by itself; the second, 1200 ms later and so
            // past the wait of 1000, does. It then falls 500 ms after that report.
            if (time == 0 || time == 1200) send(trap(3, 14 + 2, 1));
        }
        EXPECT_EQ(shown, "B0.1=1 N0=1@0 W0=1@0t0");
        // Packets with code 0 keep coming, yet the NAES and watermark codes of 1500 ms have gone
        // by now, while the AMOL code is still shown. It disappears only after the packets stop.
        EXPECT_EQ(codes(INPUT), "B0.1=1");
        log.watch_until(5800);
        EXPECT_EQ(codes(INPUT), "");

        std::vector<FaultLog::Expected> expected = {{FAULT_WATERMARK_MISMATCH, RISES, 1200, 1260},
                                                    {FAULT_WATERMARK_MISMATCH, FALLS, 1700, 1840}};
        for (const auto id : losses) {
            const bool of_source = id == FAULT_NAES_SOURCE_LOSS || id == FAULT_AMOL_SOURCE_LOSS;
            expected.push_back({id, FALLS, 490, 700});
            // Data is lost 1000 ms after the last code, at 1500 + 1000 = 2500. The source is lost
            // only when no packets come at all, so from 3600 + 1000 = 4600.
            expected.push_back({id, RISES, of_source ? 4600u : 2500u, of_source ? 5700u : 2650u});
        }
        log.expect(INPUT, expected, {FAULT_NAES_MISMATCH, FAULT_AMOL_MISMATCH});
    });
}

}  // namespace
}  // namespace mv
