/*
 * Reads and programs the registers of the data ports: links, error counters, host addresses,
 * stream sources and rates. Calls for a port first ask whether this card has it. Calls for an
 * input's stream go through stream_of, which finds the stream's number, its bank and its two
 * ports; both ports are then written alike, or their counts are added. Host addresses and the
 * choice of path are remembered in memory, because a change needs the earlier value.
 */
#include "sw/sdi/data_ports.h"

#include <assert.h>

#include "board/door.h"
#include "lib/util/number.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"

namespace mv {

enum port_register : u32 {
    LINK_STATUS = 0,    // read
    STREAM_SOURCE = 0,  // written
    HOST_ADDRESS = 1,   // written
    LINK_ERRORS = 1,    // read: four counters, and two in the next register
    CLEAR_ERRORS = 6,
    RTP_ERRORS = 7,
    RTP_COMMAND = 9,
};

static bool exists(u32 data_port) {
    // A number that no card can have stops here. One that only this card lacks gives false, and
    // the callers then do nothing or return 0 or false.
    assert(data_port < MAX_XGE_PORTS);
    return data_port < cardinfo_num_data_ports();
}

// ---- Links

bool hw_is_xge_link_up(u32 port) {
    constexpr u32 FAULT = 6;
    // Either of bits 1 and 2 means that the link is down, so a status of 2, 4 or 6 is down and 1
    // is up.
    return exists(port) && !(fpga_read(hw_port_reg(port, LINK_STATUS)) & FAULT);
}

u32 hw_get_rx_link_errors(u32 port) {
    if (!exists(port)) return 0;
    const u64 four = fpga_read(hw_port_reg(port, LINK_ERRORS));
    const u32 two = u32(fpga_read(hw_port_reg(port, LINK_ERRORS + 1)));
    // Each counter is cut to 16 bits before adding, so none carries into another; six full ones
    // make 393210, well within 32 bits.
    return u16(four) + u16(four >> 16) + u16(four >> 32) + u16(four >> 48) + u16(two) + u16(two >> 16);
}

void hw_clear_rx_link_errors(u32 port) {
    if (!exists(port)) return;
    fpga_write(hw_port_reg(port, CLEAR_ERRORS), 1);
    fpga_write(hw_port_reg(port, CLEAR_ERRORS), 0);
}

void hw_xge_mgt_rxreset(u32 port) {
    if (!exists(port)) return;
    const u32 per_bank = cardinfo_data_ports_per_bank();
    hw_indirect_write(port / per_bank, 0x12 + port % per_bank, 0x42, 2);
}

void hw_set_xge_host_ip_addr(u32 ipv4_address, u32 port) {
    constexpr u64 ADD = u64(1) << 56, REMOVE = u64(2) << 56;
    static u32 host_addresses[MAX_XGE_PORTS];
    if (!exists(port)) return;
    u32& current = host_addresses[port];
    // The register takes commands in its top byte, not a plain value, so the old address has to be
    // removed by name before the new one is added. Setting the same address again only repeats the
    // ADD.
    if (ipv4_address != current) fpga_write(hw_port_reg(port, HOST_ADDRESS), REMOVE | current);
    current = ipv4_address;
    fpga_write(hw_port_reg(port, HOST_ADDRESS), ADD | current);
}

int hw_get_xge_total_rx_rate(u32 port) {
    return exists(port) ? int(fpga_read(hw_port_reg(port, TOTAL_RX_RATE))) : 0;
}

// Two of four ports send, and the counters of those follow each other.
int hw_get_xge_total_tx_rate(u32 port) {
    if (!exists(port) || port > 7) return 0;
    const u32 in_bank = port % cardinfo_data_ports_per_bank();
    if (in_bank & 2) return 0;
    // Ports 0, 1, 4 and 5 of a bank send and use counters 0, 1, 2 and 3: for port 5 that is 5 / 2
    // + 5 % 2 = 3. Ports 2, 3, 6 and 7 have left above with 0.
    const u32 counter = in_bank / 2 + in_bank % 2;
    return int(fpga_read(hw_port_reg(port - in_bank + counter, TOTAL_TX_RATE)));
}

// ---- Streams

constexpr u32 PORTS_PER_GROUP = 4;

u32 hw_xge_streams_per_group() {
    const u32 inputs = cardinfo_num_video_inputs();
    // 16 inputs give 6 streams a group and 8 give 4. A single input gives 1 rather than 0, because
    // stream_of divides by the result.
    return inputs < 12 ? max(inputs / 2, 1u) : 6;
}

// An input's stream: its number in its group, and the two ports of its bank whose registers receive it. A
// bank has those registers even where it has fewer ports.
struct input_stream {
    u32 number, bank, ports[2];
};
static input_stream stream_of(u32 src, u32 enet) {
    assert(src < MAX_VID_INPUTS);
    assert(enet < 2);
    const u32 per_bank = cardinfo_data_ports_per_bank();
    // per_bank is a divisor below, so a card without data ports must leave here. MAX_BANKS is one
    // past the last bank number.
    if (!per_bank || src >= cardinfo_num_video_inputs()) return {0, MAX_BANKS, {}};
    const u32 streams = hw_xge_streams_per_group();
    // With 16 inputs and 8 ports a bank, input 7 on path 1 is stream 1 of the second group: 7 / 6
    // * 4 + 1 = 5, so its ports are 5 and 7.
    const u32 first = src / streams * PORTS_PER_GROUP % per_bank + enet;
    return {src % streams, src / cardinfo_inputs_per_bank(), {first, first + 2}};
}
static hw_reg reg_in_bank(u32 bank, u32 port, u32 r) { return {bank, PORT_REGS | port << PORT_SHIFT | r}; }

void hw_set_xge_vid_strm_src(u32 input, u32 enet, u32 ipv4_address, u32 udp_port) {
    const input_stream s = stream_of(input, enet);
    // Stream 1 and UDP port 5004 make the upper half 0x0101138C; the lower half is the IPv4
    // address.
    const u64 source = u64(0x01000000 | s.number << 16 | (udp_port & 0xFFFF)) << 32 | ipv4_address;
    for (const u32 port : s.ports) fpga_write(reg_in_bank(s.bank, port, STREAM_SOURCE), source);
}

void hw_set_input_data_port(u32 src, bool second) {
    constexpr u32 SELECTION = 55;
    static u32 selections[MAX_BANKS];
    assert(src < MAX_VID_INPUTS);
    if (src >= cardinfo_num_video_inputs()) return;
    const u32 bank = src / cardinfo_inputs_per_bank();
    // One bit for each input of the bank. The register is written whole, so the remembered word
    // keeps the choices of the other inputs.
    set_field(selections[bank], src % cardinfo_inputs_per_bank(), 1, second);
    fpga_write({bank, SELECTION}, selections[bank]);
}

int hw_get_xge_strm_rx_rate(u32 strm_phy, u32 strm_abs, u32 enet) {
    assert(strm_phy < MAX_VID_INPUTS);
    assert(strm_abs < MAX_VID_INPUTS);
    const input_stream s = stream_of(strm_phy, enet);
    u32 rate = 0;
    for (const u32 port : s.ports)
        rate += u32(fpga_read(reg_in_bank(s.bank, port, STREAM_RX_RATE + s.number)));
    return int(rate);
}

int hw_get_xge_strm_tx_rate(u32 strm, u32 enet) {
    assert(strm < MAX_VID_OUTPUTS);
    assert(enet < 2);
    if (enet >= cardinfo_num_data_ports() || strm >= cardinfo_num_video_outputs()) return 0;
    return int(fpga_read(reg_in_bank(strm / cardinfo_outputs_per_bank(), hw_xge_port_index(strm, enet),
                                     STREAM_TX_RATE + hw_xge_port_sub(strm))));
}

u32 hw_get_rtp_error_cnt(u32 input, u32 enet) {
    constexpr u32 READ = 0x100;
    constexpr u64 BUSY = u64(1) << 48;
    const input_stream s = stream_of(input, enet);
    u32 errors = 0;
    for (const u32 port : s.ports) {
        fpga_write(reg_in_bank(s.bank, port, RTP_COMMAND), s.number | READ);
        // Starting as busy makes the loop read at least once.
        u64 result = BUSY;
        for (u32 round = 0; result & BUSY && round < 10'000; ++round) {
            cpu_relax();
            result = fpga_read(reg_in_bank(s.bank, port, RTP_ERRORS));
        }
        // A port still busy after 10,000 reads adds nothing, so the sum can then be that of the
        // other port alone. The limit keeps the wait from going on for ever.
        if (!(result & BUSY)) errors += u32(result);
    }
    return errors;
}

void hw_clear_rtp_error_cnt(u32 input, u32 enet) {
    constexpr u32 CLEAR = 0x200;
    const input_stream s = stream_of(input, enet);
    for (const u32 port : s.ports) fpga_write(reg_in_bank(s.bank, port, RTP_COMMAND), s.number | CLEAR);
}

}  // namespace mv
