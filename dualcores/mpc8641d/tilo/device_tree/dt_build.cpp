#include "dualcores/mpc8641d/tilo/device_tree/dt_build.h"

#include <cstring>

#include "bsp/boot_env.h"
#include "dualcores/mpc8641d/tilo/device_tree/dt_writer.h"
#include "dualcores/mpc8641d/tilo/image/boot.h"
#include "dualcores/mpc8641d/tilo/image/image.h"

namespace tilo {
namespace {

// One row of a node's table: cells, one or two texts, or nothing.
struct Property {
    const char* name;
    std::span<const u32> cells = {};
    const char *text = nullptr, *second_text = nullptr;
    u32 cell = 0;
    bool is_cell = false;

    Property(const char* n) : name(n) {}
    Property(const char* n, std::integral auto c) : name(n), cell(u32(c)), is_cell(true) {}
    Property(const char* n, std::initializer_list<u32> c) : name(n), cells(c.begin(), c.size()) {}
    Property(const char* n, const char* t, const char* second = nullptr)
        : name(n), text(t), second_text(second) {}
};
using Table = std::initializer_list<Property>;

constexpr const char* SERIAL0 = "/soc8641@e0000000/serial@4500";

struct Builder {
    u8* blob;
    u32 intc = 0, phys[4] = {};

    void add(Table table) {
        for (const Property& p : table) {
            if (p.second_text)
                dt_add_property_strings(blob, p.name, {p.text, p.second_text});
            else if (p.text)
                dt_add_property_string(blob, p.name, p.text);
            else
                dt_add_property_integers(blob, p.name, p.is_cell ? std::span(&p.cell, 1) : p.cells);
        }
    }
    // `number` goes into the name.
    void open(const char* name, Table table, u32 number = 0) {
        char text[40];
        ksnprintf(text, sizeof text, runtime_format{name}, number, number);
        dt_begin_node(blob, text);
        add(table);
    }
    void close() { dt_end_node(blob); }
    void leaf(const char* name, Table table, u32 number = 0) {
        open(name, table, number);
        close();
    }

    // clang-format off
    void processor_and_memory() {
        open("cpus", {{"#address-cells", 1}, {"#size-cells", 0}});
        leaf("PowerPC,8641@0", {
            {"device_type", "cpu"}, {"reg", 0}, {"d-cache-line-size", 32}, {"i-cache-line-size", 32},
            {"d-cache-size", 32768}, {"i-cache-size", 32768}, {"timebase-frequency", (PLATFORM_HZ + 2) / 4},
            {"bus-frequency", PLATFORM_HZ}, {"clock-frequency", PROCESSOR_HZ}, {"32-bit"}});
        close();

        u32 cells[2 * MemoryMap::MAX_SEGMENTS];
        for (u32 i = 0; i < memory_map.segment_count; ++i) space_cells(&memory_map.segments[i], cells + 2 * i, 1, 1);
        open("memory", {{"device_type", "memory"}});
        dt_add_property_tuples(blob, "reg", 1, 1, memory_map.segment_count, cells);
        close();
    }

    void dma() {
        open("dma@21000", {{"#address-cells", 1}, {"#size-cells", 1}, {"compatible", "fsl,mpc8540-dma"},
                           {"reg", {0x21300, 4}}, {"ranges", {0, 0x21100, 0x200}}});
        for (u32 n = 0; n < 4; ++n)
            leaf("dma-channel@%x", {{"compatible", "fsl,mpc8540-dma-channel"}, {"reg", {0x80 * n, 0x80}},
                                    {"interrupt-parent", intc}, {"interrupts", {20 + n, 2}}}, 0x80 * n);
        close();
    }

    void mdio() {
        open("mdio@24520", {{"#address-cells", 1}, {"#size-cells", 0}, {"device_type", "mdio"},
                            {"compatible", "gianfar"}, {"reg", {0x24520, 0x20}}});
        for (u32 n = 0; n < 4; ++n) {
            open("phy%u: ethernet-phy@%u", {{"interrupt-parent", intc}, {"interrupts", {10, 1}}, {"reg", n},
                                            {"device_type", "ethernet-phy"}}, n);
            phys[n] = dt_add_phandle(blob);
            close();
        }
        close();
    }

    void ethernet(u32 n, u32 transmit, u32 receive, u32 error) {
        const u32 offset = 0x24000 + 0x1000 * n;
        open("ethernet@%x", {{"#address-cells", 1}, {"#size-cells", 0}, {"device_type", "network"},
                             {"model", "TSEC"}, {"compatible", "gianfar"}, {"reg", {offset, 0x1000}}}, offset);
        u8 mac[6] = {}, zeros[6] = {};
        const char* variable = n == 1 ? "MAC1" : boot_getenv("MAC") ? "MAC" : "MAC0";
        if (n > 1 || mac_from_environment(variable, mac)) dt_add_property_bytes(blob, "mac-address", mac);
        dt_add_property_bytes(blob, "local-mac-address", zeros);
        add({{"interrupts", {transmit, 2, receive, 2, error, 2}}, {"interrupt-parent", intc},
             {"phy-handle", phys[n]}, {"phy-connection-type", "rgmii-id"}});
        close();
    }

    void serial(u32 offset, u32 source) {
        leaf("serial@%x", {{"device_type", "serial"}, {"compatible", "ns16550"}, {"reg", {offset, 0x100}},
                           {"clock-frequency", PLATFORM_HZ}, {"interrupts", {source, 2}},
                           {"interrupt-parent", intc}, {"current-speed", 115200}}, offset);
    }

    void soc() {
        open("soc8641@e0000000", {
            {"#address-cells", 1}, {"#size-cells", 1}, {"#interrupt-cells", 2}, {"device_type", "soc"},
            {"compatible", "simple-bus"},
            {"ranges", {0, 0xE0000000, 0x100000,  0x80000000, 0x80000000, 0x20000000,
                        0xE2000000, 0xE2000000, 0x100000,  0xA0000000, 0xA0000000, 0x20000000,
                        0xE3000000, 0xE3000000, 0x100000}},
            {"reg", {0xE0000000, 0x1000}}, {"bus-frequency", PLATFORM_HZ}});
        open("mpic: pic@40000", {
            {"clock-frequency", PLATFORM_HZ}, {"interrupt-controller"}, {"#address-cells", 0},
            {"#interrupt-cells", 2}, {"reg", {0x40000, 0x40000}}, {"built-in"}, {"compatible", "chrp,open-pic"},
            {"device_type", "open-pic"}, {"big-endian"}});
        intc = dt_add_phandle(blob);
        close();
        for (const u32 offset : {0x3000, 0x3100})
            leaf("i2c@%x", {{"device_type", "i2c"}, {"compatible", "fsl-i2c"}, {"reg", {offset, 0x100}},
                            {"interrupts", {43, 2}}, {"interrupt-parent", intc}, {"dfsrr"}}, offset);
        dma();
        mdio();
        ethernet(0, 29, 30, 34);
        ethernet(1, 35, 36, 40);
        ethernet(2, 31, 32, 33);
        ethernet(3, 37, 38, 39);
        serial(0x4500, 42);
        serial(0x4600, 28);
        close();
    }

    void local_bus() {
        const space_t &boot = memory_map.boot, &cpld = memory_map.cpld;
        open("localbus@e0005000", {
            {"#address-cells", 2}, {"#size-cells", 1}, {"compatible", "fsl,mpc8641-localbus", "simple-bus"},
            {"reg", {0xE0005000, 0x1000}}, {"interrupts", {19, 2}}, {"interrupt-parent", intc},
            {"ranges", {0, 0, u32(boot.base), u32(boot.size),  1, 0, u32(cpld.base), u32(cpld.size)}}});
        open("flash@0,0", {{"compatible", "cfi-flash"}, {"reg", {0, 0, 0x800000}}, {"bank-width", 2},
                           {"device-width", 2}, {"#address-cells", 1}, {"#size-cells", 1}});
        leaf("partition@0",      {{"label", "kernel"},     {"reg", {0, 0x300000}}});
        leaf("partition@300000", {{"label", "firmware b"}, {"reg", {0x300000, 0x100000}}, {"read-only"}});
        leaf("partition@400000", {{"label", "fs"},         {"reg", {0x400000, 0x300000}}});
        leaf("partition@700000", {{"label", "firmware a"}, {"reg", {0x700000, 0x100000}}, {"read-only"}});
        close();
        leaf("cpld@1,0", {{"reg", {1, 0, u32(cpld.size)}}, {"bank-width", 1}, {"device-width", 1}});
        close();
    }

    void pci_express() {
        leaf("pci0: pcie@e0008000", {
            {"compatible", "fsl,mpc8641-pcie"}, {"device_type", "pci"}, {"#interrupt-cells", 1},
            {"#size-cells", 2}, {"#address-cells", 3}, {"reg", {0xE0008000, 0x1000}}, {"bus-range", {0, 255}},
            {"ranges", {0x02000000, 0, 0x80000000, 0x80000000, 0, 0x20000000,
                        0x01000000, 0, 0, 0xE2000000, 0, 0x100000}},
            {"clock-frequency", 33333333}, {"interrupt-parent", intc}, {"interrupts", {24, 2}},
            {"interrupt-map-mask", {0xFB00, 0, 0, 0}},
            {"interrupt-map", {0x8800, 0, 0, 1, intc,  9, 2,  0x8800, 0, 0, 2, intc, 10, 2,
                               0x8800, 0, 0, 3, intc, 11, 2,  0x8800, 0, 0, 4, intc, 12, 2}}});
        puts("0 PCI devices:");  // the loader scans no bus
    }

    void root(const mem_region& initrd) {
        open("", {{"model", "MPC8641 7190PROC"}, {"compatible", "mpc86xx", "fsl,mpc8641hpcn"},
                  {"#address-cells", 1}, {"#size-cells", 1}});
        processor_and_memory();
        soc();
        local_bus();
        pci_express();
        leaf("aliases", {
            {"ethernet0", "/soc8641@e0000000/ethernet@24000"}, {"ethernet1", "/soc8641@e0000000/ethernet@25000"},
            {"ethernet2", "/soc8641@e0000000/ethernet@26000"}, {"ethernet3", "/soc8641@e0000000/ethernet@27000"},
            {"serial0", SERIAL0}, {"serial1", "/soc8641@e0000000/serial@4600"},
            {"pci0", "/pcie@e0008000"}, {"pci1", "/pcie@e0009000"}});
        leaf("chosen", {{"bootargs", "root=/dev/ram0 rw console=ttyS0,115200"}, {"linux,initrd-start", initrd.start},
                        {"linux,initrd-end", initrd.end + 1}, {"linux,stdout-path", SERIAL0}});
        close();
    }
    // clang-format on
};

}  // namespace

int dt_build(mem_region* region, const mem_region* initrd) {
    if (const int result = allocate_dt(region); result < 0) return result;
    u8* blob = memory_at(region->start);
    std::memset(blob, 0, DEVICE_TREE_BYTES);
    dt_init(blob, DEVICE_TREE_BYTES);
    Builder{blob}.root(*initrd);
    dt_end(blob);
    dt_finish_struct(blob);
    dt_end_reserve(blob);
    return 0;
}

int load_linux_built_dt(const char* kernel, const char* rootfs) {
    LinuxImages images{};
    if (linux_load_images(&images, kernel, rootfs, 2) < 0) return -1;
    if (dt_build(&images.device_tree, &images.initrd) < 0) {
        linux_release_images(&images);
        return -1;
    }
    return linux_enter(&images);
}

}  // namespace tilo
