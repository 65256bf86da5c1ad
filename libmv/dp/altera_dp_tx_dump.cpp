// What a transmitter and its sink show on the console. A row is a text and the fields of one register or DPCD
// byte that go into it; rows of one address that follow each other share a read.
#include <span>

#include "lib/util/bytes.h"
#include "libmv/dp/altera_dp_tx.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

struct field {
    u8 shift = 0, bits = 32;
    format_arg (*meaning)(u32 value) = nullptr;  // null: the number itself

    format_arg of(u32 word) const {
        const u32 value = u32(word >> shift & ((u64(1) << bits) - 1));
        return meaning ? meaning(value) : value;
    }
};
struct row {
    u32 address;
    const char* text;
    field a = {}, b = {};
};

format_arg is(u32 v) { return v ? "is" : "is not"; }
format_arg are_not(u32 v) { return v ? "are not" : "are"; }
format_arg does(u32 v) { return v ? "does" : "does not"; }
format_arg has(u32 v) { return v ? "has" : "does not have"; }
format_arg port_use(u32 v) { return v ? "secondary" : "main"; }
format_arg plus_1(u32 v) { return v + 1; }
format_arg buffer_bytes(u32 v) { return (v + 1) * 32; }
format_arg pixel_rate(u32 v) { return v * 8; }
format_arg clock_rate(u32 v) { return v * 2 / 5; }
format_arg bpc(u32 v) { return v == 3 ? 16 : 8 + 2 * v; }
format_arg rate_name(u32 v) {
    return v == 30   ? "8.1 Gbps/Lane"
           : v == 20 ? "5.4 Gbps/Lane"
           : v == 10 ? "2.7 Gbps/Lane"
           : v == 6  ? "1.62 Gbps/Lane"
                     : "Unknown";
}
format_arg port_kind(u32 v) {
    static constexpr const char* names[] = {"DisplayPort", "Analog VGA or Analog video over DVI-I",
                                            "DVI, HDMI or DP++", "Unknown"};
    return names[v];
}
format_arg sink_count(u32 v) { return (v & 0x3F) | (v >> 7) << 6; }

using Tx = AlteraDPTx;
// clang-format off
constexpr row TRANSMITTER[] = {
    {Tx::CONTROL, "DPTX Control Register=0x%x \tLink Rate=0x%x  ", {}, {21, 8}},
    {Tx::CONTROL, "Lane Count=0x%x\n", {5, 5}},
    {Tx::STATUS, "DPTX Status=0x%x \tHPD Level=%x\n", {}, {2, 1}},
    {Tx::MVID, "DPTX MVID=%u \t"},
    {Tx::NVID, "NVID=%u \t"},
    {Tx::HTOTAL, "HTOTAL=%u \t"},
    {Tx::VTOTAL, "VTOTAL=%u\n"},
    {Tx::HSYNC_POLARITY, "DPTX HsyncPolarity=%x \t", {0, 1}},
    {Tx::HSYNC_WIDTH, "HsyncWidth=%u \t", {0, 15}},
    {Tx::HSTART, "HsyncStart=%u \t", {0, 16}},
    {Tx::HWIDTH, "HWidth=%u\n", {0, 16}},
    {Tx::VSYNC_POLARITY, "DPTX VsyncPolarity=%u \t", {0, 1}},
    {Tx::VHEIGHT, "VHeight=%u \t", {0, 15}},
    {Tx::VSTART, "VsyncStart=%u \t", {0, 16}},
    {Tx::VSYNC_WIDTH, "VsyncWidth=%u\n", {0, 15}},
    {Tx::MSA_COLOR, "DPTX MSA Color=0x%x \tColorimetry=0x%x \t", {}, {8, 4}},
    {Tx::MSA_COLOR, "Encoding=0x%x \tBPC=0x%x\n", {4, 4}, {0, 3}},
    {Tx::AUX_CONTROL, "DPTX AUX Control Color=0x%x\n"},
};
constexpr row SINK[] = {
    {0x000, "Capability of Remote DP Sink\nDPCD Version=0x%x\t"},
    {0x001, "MaxLinkRate=0x%x\t"},
    {0x002, "MaxLinkCount=0x%x \n"},
    {0x100, "Link Configure of Remote DP sink\nLinkRate=0x%x\t"},
    {0x101, "LinkCount=0x%x\n"},
    {0x200, "SinkCount=0x%x\t "},
    {0x202, "CR_DONE--CH_EQ_DONE--SYM_LOCKED=0x%x\n"},
    {0x204, "Interlane-align-done=0x%x \t POST_LT_ADJ_REQ_IN_PROGRESS=0x%x\n", {0, 1}, {1, 1}},
    {0x205, "RX_Port0_Status=%x\t RX_PORT1_Stuatus=%x\n", {0, 1}, {1, 1}},
    {0x206, "ADJUST_REQUEST_LANE0=%x\t ADJUST_REQUEST_LANE1=%x\n", {0, 4}, {4, 4}},
    {0x207, "ADJUST_REQUEST_LANE2=%x\t ADJUST_REQUEST_LANE3=%x\n", {0, 4}, {4, 4}},
};
constexpr u32 DOWNSTREAM_PORT = 0x005, RECEIVE_PORTS = 0x008, CAPABILITIES_END = 0x00C;
constexpr row CAPABILITIES[] = {
    {0x000, "-- DPCD Revision %x.%x\n", {4, 4}, {0, 4}},
    {0x001, "-- MAX Link Rate = %s\n", {0, 8, rate_name}},
    {0x002, "-- MAX Lane Count = %d\n", {0, 5}},
    {0x002, "-- Post-Link Training Adjust Request %s supported\n", {5, 1, is}},
    {0x002, "-- Link Training TPS3 %s supported\n", {6, 1, is}},
    {0x002, "-- Enhanced Framing %s supported\n", {7, 1, is}},
    {0x003, "-- MAX Downspread %d\n", {0, 1}},
    {0x003, "-- AUX transactions %s required to synchronize\n", {6, 1, are_not}},
    {0x003, "-- Link Training TPS4 %s supported\n", {7, 1, is}},
    {0x004, "-- Number of Receiver Ports = %d\n", {0, 1, plus_1}},
    {0x005, "-- Downstream device %s a downstream-facing port (DFP)\n", {0, 1, has}},
    {0x006, "-- Receiver %s support ANSI 8b/10b\n", {0, 1, does}},
    {0x007, "-- DFP_COUNT = %d\n", {0, 4}},
    {0x007, "-- MS_TIMING_PAR_IGNORED = %d\n", {6, 1}},
    {0x007, "-- OUI Support = %d\n", {7, 1}},
    {0x008, "-- DFP0 LOCAL_EDID_PRESENT = %d\n", {1, 1}},
    {0x008, "-- DFP0 is %s\n", {2, 1, port_use}},
    {0x009, "-- DFP0 BUFFER_SIZE = %d bytes/lane\n", {0, 8, buffer_bytes}},
    {0x00A, "-- DFP1 LOCAL_EDID_PRESENT = %d\n", {1, 1}},
    {0x00A, "-- DFP1 is %s\n", {2, 1, port_use}},
    {0x00B, "-- DFP1 BUFFER_SIZE = %d bytes/lane\n", {0, 8, buffer_bytes}},
};
constexpr row PORT_PRESENT[] = {
    {DOWNSTREAM_PORT, "-- DFP is type %d:%s\n", {1, 2}, {1, 2, port_kind}},
    {DOWNSTREAM_PORT, "-- DFP %s contain a format conversion block\n", {3, 1, does}},
    {DOWNSTREAM_PORT, "--  Detailed Capability Info [%d]\n", {4, 1}},
};

// A downstream port's details, by their place behind its type.
constexpr row CLOCK_RATE = {1, "--   Maximum TMDS Character Clock Rate = %u Mbps\n", {0, 8, clock_rate}};
constexpr row COMPONENT = {2, "--   Maximum Bits per Component %d bpc\n", {0, 2, bpc}};
constexpr row VGA[] = {{1, "--   Maximum Pixel Rate = %u MP/s\n", {0, 8, pixel_rate}}, COMPONENT};
constexpr row DVI[] = {
    CLOCK_RATE, COMPONENT,
    {3, "--   Dual-Link = %d\n", {1, 1}},
    {3, "--   High Color Depth = %d\n", {2, 1}},
};
constexpr row HDMI[] = {
    CLOCK_RATE, COMPONENT,
    {3, "--   YCbCr 4:2:2 Passthrough = %d\n", {1, 1}},
    {3, "--   YCbCr 4:2:0 Passthrough = %d\n", {2, 1}},
    {3, "--   YCbCr 4:4:4 to 4:2:2 = %d\n", {3, 1}},
    {3, "--   YCbCr 4:4:4 to 4:2:0 = %d\n", {4, 1}},
};
constexpr row DUAL_MODE[] = {CLOCK_RATE, COMPONENT};
constexpr struct {
    const char* name = "Unknown";
    std::span<const row> details = {};
    bool only_detailed = false;
} PORT_TYPES[8] = {{"DisplayPort"}, {"Analog VGA", VGA}, {"DVI", DVI}, {"HDMI", HDMI}, {}, {"DP++", DUAL_MODE, true}};

// The link's status has one form of line: the text of these rows is the field's name.
struct status_row : row {
    const char* value = "%d";
    int bytes = 1;
};
format_arg error_count(u32 v) { return v & 0x8000 ? s32(v & 0x7FFF) : -1; }
constexpr status_row LINK_STATUS[] = {
    {{0x200, "SINK_COUNT", {0, 8, sink_count}}},
    {{0x200, "CP_READY", {6, 1}}},
    {{0x201, "REMOTE_CONTROL_COMMAND_PENDING", {0, 1}}},
    {{0x201, "AUTOMATED_TEST_REQUEST", {1, 1}}},
    {{0x201, "CP_IRQ", {2, 1}}},
    {{0x201, "MCCS_IRQ", {3, 1}}},
    {{0x201, "DOWN_REP_MSG_RDY", {4, 1}}},
    {{0x201, "UP_REQ_MSG_RDY", {5, 1}}},
    {{0x201, "SINK_SPECIFIC_IRQ", {6, 1}}},
    {{0x2004, "RX_GTC_MSTR_REQ_STATUS_CHANGE", {0, 1}}},
    {{0x2004, "LOCK_AQUISITION_REQUEST", {1, 1}}},
    {{0x2004, "CEC_IRQ", {2, 1}}},
    {{0x2005, "RX_CAP_CHANGED", {0, 1}}},
    {{0x2005, "LINK_STATUS_CHANGED", {1, 1}}},
    {{0x2005, "STREAM_STATUS_CHANGED", {2, 1}}},
    {{0x2005, "HDMI_LINK_STATUS_CHANGED", {3, 1}}},
    {{0x202, "LANE0_STATUS", {0, 3}}, "%x"},
    {{0x202, "LANE1_STATUS", {4, 3}}, "%x"},
    {{0x203, "LANE2_STATUS", {0, 3}}, "%x"},
    {{0x203, "LANE3_STATUS", {4, 3}}, "%x"},
    {{0x204, "INTERLANE_ALIGN_DONE", {0, 1}}},
    {{0x204, "POST_LT_ADJ_REQ_IN_PROGRESS", {1, 1}}},
    {{0x204, "DOWNSTREAM_PORT_STATUS_CHANGED", {6, 1}}},
    {{0x204, "LINK_STATUS_UPDATED", {7, 1}}},
    {{0x205, "RECIEVE_PORT_0_STATUS", {0, 1}}},
    {{0x205, "RECIEVE_PORT_1_STATUS", {1, 1}}},
    {{0x206, "ADJUST_REQUEST_LANE0 (P,V)", {2, 2}, {0, 2}}, "(%d,%d)"},
    {{0x206, "ADJUST_REQUEST_LANE1 (P,V)", {6, 2}, {4, 2}}, "(%d,%d)"},
    {{0x207, "ADJUST_REQUEST_LANE2 (P,V)", {2, 2}, {0, 2}}, "(%d,%d)"},
    {{0x207, "ADJUST_REQUEST_LANE3 (P,V)", {6, 2}, {4, 2}}, "(%d,%d)"},
    {{0x208, "TRAINING_SCORE_LANE_0"}},
    {{0x209, "TRAINING_SCORE_LANE_1"}},
    {{0x20A, "TRAINING_SCORE_LANE_2"}},
    {{0x20B, "TRAINING_SCORE_LANE_3"}},
    {{0x210, "SYMBOL_ERROR_COUNT_LANE0", {0, 16, error_count}}, "%d", 2},
    {{0x212, "SYMBOL_ERROR_COUNT_LANE1", {0, 16, error_count}}, "%d", 2},
    {{0x214, "SYMBOL_ERROR_COUNT_LANE2", {0, 16, error_count}}, "%d", 2},
    {{0x216, "SYMBOL_ERROR_COUNT_LANE3", {0, 16, error_count}}, "%d", 2},
    {{0x218, "TEST_REQUEST", {0, 1}}},
    {{0x218, "TEST_PATTERN", {1, 1}}},
    {{0x218, "TEST_EDID_READ", {2, 1}}},
    {{0x218, "PHY_TEST_PATTERN", {3, 1}}},
    {{0x219, "TEST_LINK_RATE"}, "0x%x"},
    {{0x220, "TEST_LANE_COUNT", {0, 4}}},
    {{0x221, "TEST_PATTERN"}},
};
// clang-format on

void print(const char* text, const row& r, u32 word) {
    const format_arg fields[] = {r.a.of(word), r.b.of(word)};
    vkprintf(text, {fields, 2});
}

class DpcdReader {
  public:
    explicit DpcdReader(AlteraDPTx& tx) : _tx(tx) {}

    u32 at(u32 address, int bytes = 1) {
        if (address != _last) _tx.aux_read(address, bytes, nullptr);
        _last = address;
        return bytes == 1 ? _tx.aux_buf[0] : load_le16(_tx.aux_buf);
    }
    void dump(std::span<const row> rows, u32 base = 0) {
        for (const row& r : rows) print(r.text, r, at(base + r.address));
    }
    void dump_capabilities(u32 first, u32 end) {
        for (const row& r : CAPABILITIES)
            if (first <= r.address && r.address < end) dump({&r, 1});
    }

  private:
    AlteraDPTx& _tx;
    u32 _last = ~0u;
};

}  // namespace

void AlteraDPTx::dump_registers() {
    u32 last = ~0u, word = 0;
    for (const row& r : TRANSMITTER) {
        if (r.address != last) word = r.address == STATUS ? read_status() : reg_read(r.address);
        last = r.address;
        print(r.text, r, word);
    }
    DpcdReader(*this).dump(SINK);
}

void AlteraDPTx::print_capability(u32 address) { DpcdReader(*this).dump_capabilities(address, address + 1); }
void AlteraDPTx::dump_receive_ports() {
    DpcdReader(*this).dump_capabilities(RECEIVE_PORTS, CAPABILITIES_END);
}

void AlteraDPTx::dump_receiver_capabilities() {
    puts("-- DP Receiver Capabilities --");
    DpcdReader(*this).dump_capabilities(0, DOWNSTREAM_PORT);
    dump_downstream_ports();
    DpcdReader(*this).dump_capabilities(DOWNSTREAM_PORT + 1, CAPABILITIES_END);
}

void AlteraDPTx::dump_downstream_ports() {
    constexpr u32 PRESENT = 0x01, DETAILED = 0x10, FIRST_PORT = 0x080, UNKNOWN_TYPE = 7;
    DpcdReader dpcd(*this);
    dpcd.dump_capabilities(DOWNSTREAM_PORT, DOWNSTREAM_PORT + 1);
    if (!(dpcd.at(DOWNSTREAM_PORT) & PRESENT)) return;
    dpcd.dump(PORT_PRESENT);
    const bool detailed = dpcd.at(DOWNSTREAM_PORT) & DETAILED;
    for (u32 port = 0; port < 2; ++port) {
        const u32 address = FIRST_PORT + port * (detailed ? 4 : 1), byte = dpcd.at(address), code = byte & 7;
        const auto& type = PORT_TYPES[PORT_TYPES[code].only_detailed && !detailed ? UNKNOWN_TYPE : code];
        kprintf("--   DFP%u_TYPE = %u : %s\n", port, code, type.name);
        kprintf("--   DFP%u_HPD = %u\n", port, byte >> 3 & 1);
        if (detailed) dpcd.dump(type.details, address);
    }
}

void AlteraDPTx::dump_link_status() {
    puts("-- DP Link/Sink Status --");
    DpcdReader dpcd(*this);
    for (const status_row& r : LINK_STATUS) {
        const u32 word = dpcd.at(r.address, r.bytes);
        kprintf("-- %-31s= ", r.text);
        print(r.value, r, word);
        putchar('\n');
    }
}

}  // namespace mv
