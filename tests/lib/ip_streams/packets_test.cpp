// What the encoders and encapsulators are given, as tshark reads it.
#include <algorithm>
#include <span>

#include "board/fpga/fpga.h"
#include "board/fpga/outputs/fpga_encoders.h"
#include "lib/output/ip/tav_udpip_encap.h"
#include "lib/util/bytes.h"
#include "mpeg2/mpeg2_ts_mgr.h"
#include "tests/support/hardware_test.h"
#include "tests/support/host.h"
#include "zyk/clock.h"

namespace mv {

// Builds real frames from what was written to the simulated card: encoder packets as payload,
// behind the header of an encapsulator. tshark then judges them independently of the code that
// made them.
class Packets : public HardwareTest {
  protected:
    // The fields of an Ethernet frame.
    static std::string tshark(const std::string& frame, const std::string& fields) {
        // The frame needs a capture file around it. The first six words are the file header, with
        // Ethernet as link type 1; the last four are the record header, with a zero time and the
        // size twice.
        const u32 size = u32(frame.size()),
                  pcap[] = {0xA1B2C3D4, 0x00040002, 0, 0, 65535, 1, 0, 0, size, size};
        // printf repeats its format for each field, which turns the list into one -e option per
        // name. Checksum tests are switched on so that the status fields mean something, and port
        // 1234 is declared as RTP.
        return host(
            "tshark -r - -o mpeg_sect.verify_crc:TRUE -o ip.check_checksum:TRUE -d udp.port==1234,rtp "
            "-T fields -E separator=/s $(printf -- '-e %s ' " +
                fields + ") 2>/dev/null",
            std::string(reinterpret_cast<const char*>(pcap), sizeof pcap) + frame);
    }

    // As channel 3 of bank 1's port 2 would send them.
    static std::string sent(const std::string& payload) {
        // The setters only collect values; commitHeader writes them. The payload length has to be
        // set before, since the IP and UDP lengths depend on it.
        TAVUDPIPEncap& encap = *TAVUDPIPEncap::get(14);
        encap.init(1, 14, 2);
        encap.setSourceIP(3, 0xC0A80001);
        encap.setDestinationIP(3, 0xEF810203);
        encap.setTTL(3, 17);
        encap.setPayloadLength(3, u16(payload.size()));
        encap.setRTPEnable(3, true);
        EXPECT_EQ(encap.commitHeader(3), 0u);
        return board::encapsulator_header(1, 2, 3) + payload;
    }

    static std::string both_slots(unsigned memory) {
        return board::encoder_packet(1, 0, memory, 0) + board::encoder_packet(1, 0, memory, 1);
    }

    // Sets everything but the audio source, so a test can decide when the tables become complete.
    static void set_all_pids(MPEG2TSMgr& ts) {
        ts.setOutputPMTPID(1, 0x200);
        ts.setOutputVideoPID(1, 0x201);
        ts.setOutputPCRPID(1, 0x202);
        ts.setOutputVANCPID(1, 0x203);
    }
};

TEST_F(Packets, AHeaderAndTheTablesBehindItAreSound) {
    std::string frame;
    run_ready([&] {
        MPEG2TSMgr& ts = MPEG2TSMgr::getInstance();
        // Settings made before init are lost, which is why the same call is repeated after it.
        set_all_pids(ts);
        EXPECT_EQ(ts.getOutputPMTPID(1), 0u) << "not set up yet";
        ts.init();
        EXPECT_EQ(ts.getOutputPCRPID(1), 0x1FFFu);
        set_all_pids(ts);
        sleep_ms(50);
        EXPECT_EQ(both_slots(0), "") << "one setting is missing";
        ts.setOutputAudioSourceSelect(1, 2);
        sleep_ms(50);
        // A change after the tables were written has to write them again, hence the message twice.
        ts.setOutputVideoPID(1, 0x211);
        sleep_ms(50);
        EXPECT_EQ(lines(),
                  "updateOutputStream: PAT/PMT Written [1]!\nupdateOutputStream: PAT/PMT Written [1]!\n");
        EXPECT_EQ(board::fpga_registers(1).written(0x28302), 0x211u << 13 | 0x202);
        frame = sent(both_slots(0));
    });
    // Payload of 2 * 188 = 376 bytes, 12 for RTP and 8 for UDP make 396, and 20 for IP make 416.
    // The multicast MAC address takes the low 23 bits of the destination, so 129 becomes 01.
    EXPECT_EQ(
        tshark(frame,
               "eth.dst ip.src ip.dst ip.ttl ip.len ip.checksum.status udp.length rtp.p_type "
               "mpeg_sect.crc.status mpeg_pat.tsid mpeg_pat.prog_num mpeg_pat.prog_map_pid mpeg_pat.version "
               "mpeg_pmt.version mpeg_pmt.pcr_pid mpeg_pmt.stream.type mpeg_pmt.stream.elementary_pid "
               "mpeg_descr.tag _ws.malformed"),
        "01:00:5e:01:02:03 192.168.0.1 239.129.2.3 17 416 1 396 33 "
        "1,1 0x0001 0x0002 0x0200 0x00 "
        "0x01 0x0202 0x21,0x06 0x0211,0x0203 "
        "0x32,0x05 \n");
}

TEST_F(Packets, TellTheFrameRateOfTheVideo) {
    // The rate is in hundredths of a hertz and counts fields when the second line count is not 0:
    // 5994 with two fields is 30000/1001 frames, and 2500 with two fields is 25/2.
    static constexpr struct {
        u32 rate;
        u16 lines[2], frames, seconds;
    } cases[] = {
        {6000, {720, 0}, 60, 1},       {5994, {540, 540}, 30000, 1001}, {4795, {720, 0}, 48000, 1001},
        {2997, {720, 0}, 30000, 1001}, {2500, {720, 0}, 25, 1},         {2500, {540, 540}, 25, 2},
    };
    for (const auto& c : cases) {
        MPEG2Stream stream;
        stream.initialize(1);
        stream.addProgram(1, 100);
        stream.addJ2KElementaryStream(101, {{c.lines[0], c.lines[1]}, 1280, c.rate, 1});
        stream.updatePMTs();
        const std::span<const u8> packet(stream.getPMTBuffer(0), stream.getPMTSize(0));
        const u8 descriptor[] = {0x32, 24};
        const auto found = std::ranges::search(packet, descriptor);
        ASSERT_FALSE(found.empty());
        // The offsets count from the descriptor's tag byte, beyond the two bytes that were
        // searched for.
        EXPECT_EQ(load_be16(&found[20]), c.seconds) << c.rate;
        EXPECT_EQ(load_be16(&found[22]), c.frames) << c.rate;
    }
}

TEST_F(Packets, TablesWaitForAnEncoderThatIsNotReady) {
    run_ready([] {
        MPEG2TSMgr& ts = MPEG2TSMgr::getInstance();
        ts.init();
        board::fpga_registers(1).show(0x28302, 0);
        set_all_pids(ts);
        ts.setOutputAudioSourceSelect(1, 0);
        // The tables are complete but the encoder does not accept them. The waiting is told once,
        // and the tables follow without a new setting once the register changes.
        sleep_ms(1500);
        EXPECT_EQ(lines(), "Encoder[1] takes no packets\n");
        board::fpga_registers(1).show(0x28302, 3);
        sleep_ms(50);
        EXPECT_EQ(both_slots(0).size(), 2 * 188u);
    });
}

TEST_F(Packets, APayloadIdentifierTravelsAsAncillaryData) {
    run_ready([] {
        // Reads a bit field, highest bit first, from the last 14 bytes of the packet in the given
        // slot.
        const auto bits = [](unsigned slot, u32 first, u32 count) {
            const std::string payload = board::encoder_packet(1, 0, 1, slot).substr(188 - 14);
            u32 value = 0;
            for (u32 i = first; i < first + count; ++i)
                value = value << 1 | (payload[i / 8] >> (7 - i % 8) & 1);
            return value;
        };
        MPEG2TSMgr& ts = MPEG2TSMgr::getInstance();
        ts.init();
        ts.updateOutputVPID(1, 0x01020304, 9, 572, 5);
        EXPECT_EQ(bits(0, 0, 18), 9u);
        EXPECT_EQ(bits(1, 0, 18), 572u);
        EXPECT_EQ(bits(1, 18, 12), 5u);
        // Ten-bit words with parity in bit 8 and its inverse in bit 9. The identifier's bytes come
        // lowest first, 04 03 02 01. The last word is the sum of the low nine bits of the others:
        // 0x550, cut to 0x150. Two one-bits then fill up the 112 bits.
        const u32 words[] = {0x241, 0x101, 0x104, 0x104, 0x203, 0x102, 0x101, 0x150};
        for (u32 i = 0; i < 8; ++i) EXPECT_EQ(bits(1, 30 + 10 * i, 10), words[i]) << i;
        EXPECT_EQ(bits(1, 110, 2), 3u);

        // With both lines the same a single packet is enough, and the second slot gets a null
        // packet.
        ts.updateOutputVPID(1, 0x01020304, 9, 9, 0);
        EXPECT_EQ(tshark(sent(both_slots(1)), "mp2t.pid mpeg-pes.stream mpeg-pes.length _ws.malformed"),
                  "0x0000012c,0x00001fff 0xbd 22 \n");
        // 8191 is the identifier of null packets, so it is accepted by the setter but refused when
        // the data would be written.
        ts.setOutputVANCPID(1, 8191);
        EXPECT_EQ(writes([&] { ts.updateOutputVPID(1, 0, 9, 9, 0); }), "");
        EXPECT_TRUE(printed("updateOutputVPID: Bad VANC PID [1, 8191]!"));
    });
}

TEST_F(Packets, AHeaderIsWrittenWholeAndOnlyWhenItHasChanged) {
    run_ready([] {
        TAVUDPIPEncap& encap = *TAVUDPIPEncap::get(0);
        encap.setTTL(1, 5);
        EXPECT_EQ(encap.commitHeader(1), 4096u);
        EXPECT_EQ(writes([&] { EXPECT_EQ(encap.write_hdr(1), 0xFBFu); }), "");

        encap.init(0, 0, 1);
        encap.setEnableRegParams(0x204, 0x205, 1, 5, 0x207, 0x20A);
        const std::string first = writes([&] { encap.commitHeader(1); });
        // Register 0x224 is cleared first and gets channel 1's bit back last, so no packet leaves
        // with a half-written header. In between, 0x20900 takes the index and 0x20901 the word for
        // it.
        EXPECT_TRUE(first.starts_with("0:0x224=0 0:0x20900=0x20 0:0x20901=0x14 ")) << first;
        EXPECT_TRUE(first.ends_with(" 0:0x20900=0x26 0:0x20901=0 0:0x224=2")) << first;
        EXPECT_EQ(writes([&] { encap.commitHeader(1); }), "");

        const std::string checksum = board::encapsulator_header(0, 1, 1).substr(24, 2);
        encap.set_ipv4_hdr_identification(1, reinterpret_cast<const u8*>("id"));
        encap.write_hdr(1);
        // Offset 18 is the identification, behind 14 bytes of Ethernet and 4 of IP. The explicit
        // length 6 is needed because the text contains a zero byte. The lifetime is 0x40 and not
        // the 5 set before init.
        EXPECT_EQ(board::encapsulator_header(0, 1, 1).substr(18, 8),
                  std::string("id\x40\0\x40\x11", 6) + checksum);
    });
}

}  // namespace mv
