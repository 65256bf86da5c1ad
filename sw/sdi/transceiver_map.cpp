#include "sw/sdi/transceiver_map.h"

#include <assert.h>

#include "lib/util/number.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/interlinks.h"
#include "zyk/kprintf.h"

namespace mv {

// What a transceiver can carry, by the FPGA's numbers. One can receive for a port and send for another.
enum : u32 { DP_TX = 6, PCIE = 7, NOTHING = 8 };
static constexpr struct {
    const char* name;
    bool sends;
    u32 channels;       // logical ones that it takes
    u32 count_bit = 0;  // where the answer to a query has the number of a bank's ports
    u32 max = 0;        // of them, and what the panic says of more
    const char* bound = "";
} kinds[] = {
    // clang-format off
    {"XGE",     false, 2,  8, 16, "xge < MAX_XGE_PORTS"},
    {"ICON",    false, 2, 16, 15, "icon < MAX_ICONS_PER_BANK"},
    {"SDI TX",  true,  2, 24,  4, "sdi_tx < MAX_SDI_TXS_PER_BANK"},
    {"SDI RX",  false, 1, 32, 32, "sdi_rx < MAX_VID_INPUTS_PER_BANK"},
    {}, {},
    {"DPx4 TX", true,  5, 56},
    {"PCIE",    false, 5},
    // clang-format on
};

using enum TransceiverMap::kind_t;

struct carried_port {
    u32 kind = NOTHING, port = 0;
};
struct transceiver {
    carried_port rx, tx;
};
enum : u32 { NUM_MGT_TOTAL = 36, PCIE_MGT = 18 };
constexpr u32 SECOND_CONTROLLER = 18;  // has the transceivers from there on

// ---- What the FPGA tells

enum : u32 { QUERY = 95, ANSWER = 223 };

static u32 count_of(u32 kind, u64 answer) { return u32(answer >> kinds[kind].count_bit) & 0xFF; }

static void query(transceiver (&mgts)[NUM_MGT_TOTAL], u32 kind, u32 count) {
    for (u32 port = 0; port < count; ++port) {
        fpga_write({0, QUERY}, (port & 63) | kind << 6);
        const u32 mgt = u32(fpga_read({0, ANSWER})) & 0xFF;
        assert(mgt < NUM_MGT_TOTAL);
        (kinds[kind].sends ? mgts[mgt].tx : mgts[mgt].rx) = {kind, port};
    }
}

static void print(const carried_port& p, const char* end) {
    kprintf("%s[%lu]%s", kinds[p.kind].name, p.port, end);
}
static void print(const transceiver& t) {
    if (t.rx.kind == XGE || t.rx.kind == ICON) return print(t.rx, "\n");
    if (t.rx.kind == SDI_RX) print(t.rx, " ");
    const carried_port& last = t.rx.kind == PCIE && t.tx.kind != SDI_TX ? t.rx : t.tx;
    if (last.kind != NOTHING) return print(last, "\n");
    puts(t.rx.kind == SDI_RX ? "" : "-");
}

// ---- The map

u32 TransceiverMap::checked(kind_t kind, u32 port) {
    if (port >= kinds[kind].max) __assert_func(__FILE__, __LINE__, __func__, kinds[kind].bound);
    return port;
}

void TransceiverMap::print(kind_t kind, u32 count) const {
    for (u32 port = 0; port < count; ++port) {
        const auto [gxb, lch] = at(kind, port);
        kprintf("%s[%lu] gxb=%lu ", kinds[kind].name, port, gxb);
        if (kind == SDI_TX)
            kprintf("pma_lch=%lu pll_lch=%lu\n", lch, lch + 1);
        else
            kprintf("lch=%lu\n", lch);
    }
}

void TransceiverMap::init(u32 max_sdi_rx) {
    const u64 answer = fpga_read({0, ANSWER});
    transceiver mgts[NUM_MGT_TOTAL];
    mgts[PCIE_MGT].rx = {PCIE, 4};
    for (const u32 kind : {u32(XGE), u32(SDI_RX), u32(SDI_TX), u32(ICON), u32(DP_TX)})
        query(mgts, kind, count_of(kind, answer));
    kprintf("ch num x=%lu i=%lu st=%lu sr=%lu dp4t=%lu 0x%016llx\n", count_of(XGE, answer),
            count_of(ICON, answer), count_of(SDI_TX, answer), count_of(SDI_RX, answer),
            count_of(DP_TX, answer), answer);
    for (u32 mgt = 0; mgt < NUM_MGT_TOTAL; ++mgt) {
        kprintf("MGT[%lu] = ", mgt);
        mv::print(mgts[mgt]);
    }

    place next = {0, 0};
    for (u32 mgt = 0; mgt < NUM_MGT_TOTAL; ++mgt) {
        if (mgt == SECOND_CONTROLLER) next = {1, 0};
        for (const carried_port& p : {mgts[mgt].rx, mgts[mgt].tx}) {
            if (p.kind == NOTHING) continue;
            if (p.kind < KINDS) _places[p.kind][checked(kind_t(p.kind), p.port)] = next;
            next.lch += kinds[p.kind].channels;
        }
    }
    for (const kind_t kind : {XGE, SDI_RX, SDI_TX, ICON}) print(kind, count_of(kind, answer));

    for (const kind_t kind : {XGE, SDI_TX, SDI_RX}) _per_bank[kind] = count_of(kind, answer);
    _per_bank[SDI_RX] = min(_per_bank[SDI_RX], max_sdi_rx);
    _per_bank[ICON] = hw_num_interlink_channels();
}

}  // namespace mv
