/*
 * Tests how the network settings are stored, found again and applied to the interfaces, and then
 * the locks that guard the stack. NetConfigTest opens a settings store on the card and reads
 * records back both through the settings functions and by their raw numbers; attach() adds
 * interfaces without a driver. The lock tests take locks under made-up names and line numbers,
 * which the console must show again. Wrong use has to end in a panic, so those cases run inside
 * expect_panic().
 */
#include "net/net_config.h"

#include "fs/settings/nvcfg.h"
#include "net/ifmgr.h"
#include "net/net_lock.h"
#include "tests/support/card_test.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/threads.h"
#include "zyk/kernel.h"

namespace mv {
namespace {

class NetConfigTest : public CardTest {
  protected:
    // The environment is in place before the store is opened, and the console is cleared after it,
    // so that the body sees only its own messages.
    void run_with_store(Body body, const std::vector<std::string>& environment = {}) {
        run([&] {
            boot_envp = board::card_low_copy(environment);
            open_settings();
            clear_console();
            body();
        });
    }
    static void attach(u32 unit, bool management_port) {
        // Static, since Ifmgr goes on using the interface after this returns.
        static ether_softc ports[S_MAX_IF];
        ports[unit].hwaddr[5] = u8(0x10 + unit);
        Ifmgr::instance().Init_add_if(unit, &ports[unit], management_port);
    }
};

// The stored form of SETTINGS: 16 reserved bytes, then address, mask, gateway, broadcast and flags
// as four bytes each with the highest first, 36 in all.
constexpr u8 RECORD[36] = {1, 2, 3,   4, 5, 6, 7,  8, 9, 10, 11, 12,  13,  14,  15, 16, 10, 1,
                           2, 3, 255, 0, 0, 0, 10, 1, 0, 1,  10, 255, 255, 255, 0,  0,  0,  1};
constexpr net_settings_t SETTINGS = {{1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16},
                                     0x0A010203,
                                     0xFF000000,
                                     0x0A010001,
                                     0x0AFFFFFF,
                                     1};

TEST_F(NetConfigTest, StoresARecordForEachPort) {
    run_with_store([] {
        EXPECT_EQ(net_settings_store(&SETTINGS, 3), 0);
        // Larger than a record, so that the 36 returned is the record's own length and not that of
        // the buffer.
        u8 record[40] = {};
        // The record's number is 6000 plus the port, just as a route's is 6300 plus its entry:
        // 6329 for entry 29.
        EXPECT_EQ(nv_recall(6003, record, sizeof record), 36);
        EXPECT_EQ(memcmp(record, RECORD, sizeof RECORD), 0);
        net_settings_t read = {};
        EXPECT_EQ(net_settings_recall(&read, 3), 36);
        EXPECT_EQ(memcmp(&read, &SETTINGS, sizeof read), 0);
        net_settings_delete(3);
        EXPECT_EQ(net_settings_recall(&read, 3), -1);

        constexpr nvcfg_route_t route = {0xAC100000, 0, 0x0A000001};
        nvcfg_route_t read_route;
        EXPECT_EQ(commit_route_settings(&route, 29), 0);
        EXPECT_EQ(recall_route_settings(&read_route, 29), 12);
        EXPECT_EQ(memcmp(&read_route, &route, sizeof route), 0);
        EXPECT_EQ(nv_recall(6329, record, sizeof record), 12);
    });
}

TEST_F(NetConfigTest, FindsTheManagementPortWhereItOnceWas) {
    run_with_store(
        [] {
            net_settings_t read = {};
            EXPECT_EQ(net_settings_recall(&read, 1), -1);
            EXPECT_TRUE(
                printed("net_settings: no legacy nv location for port 1, length -1\r\n"
                        "net_settings: no preset found for port 1 0x"));
            // Port 1, which ENET names, falls back to record 1 as long as it has none of its own.
            // Port 0 gets nothing from it.
            nv_store(1, RECORD, sizeof RECORD, 0, 0);
            EXPECT_EQ(net_settings_recall(&read, 0), -1);  // another port
            EXPECT_EQ(net_settings_recall(&read, 1), 36);
            EXPECT_EQ(read.address, SETTINGS.address);
            EXPECT_TRUE(
                printed("net_settings: found legacy nv location for port 1, length 36\r\n"
                        "net_settings: preset found for port 1 0x"));
        },
        {"ENET=1"});
}

TEST_F(NetConfigTest, OnlyStoresWithoutInterfaces) {
    run_with_store([] {
        // Succeeds without an interface: the settings are stored for port 0, and the console says
        // that they could not be applied.
        EXPECT_EQ(net_set_config(&SETTINGS), 0);
        EXPECT_TRUE(printed("cannot set_address for unit 0, no such unit\r"));
        // Filled with ones to show that the six bytes asked for are cleared and the seventh is
        // left alone.
        u8 mac[7] = {1, 1, 1, 1, 1, 1, 1};
        get_hwaddr(mac, 6, DEFAULT_UNIT);
        EXPECT_EQ(mac[0] | mac[5], 0);
        EXPECT_EQ(mac[6], 1);
        net_settings_t now = {};
        get_interface_config(&now, DEFAULT_UNIT);
        // The address belongs to an interface and reads as 0 without one, while the gateway and
        // flags just set are still returned.
        EXPECT_EQ(now.address, 0u);
        EXPECT_EQ(now.gateway, SETTINGS.gateway);
        EXPECT_EQ(now.broadcast, 0xFFFFFFFF);
        EXPECT_EQ(now.flags, 1u);
        EXPECT_EQ(net_settings_recall(&now, 0), 36);
    });
}

TEST_F(NetConfigTest, SaysWhenTheStoreRefuses) {
    run_with_store(
        [] {
            // 6000 + 59536 is 65536, which is 0 in 16 bits.
            EXPECT_EQ(net_set_config(&SETTINGS), -1);  // the port's record would have the id 0
            EXPECT_TRUE(printed("nvcfg_store: -1\r"));
        },
        {"ENET=59536"});
}

TEST_F(NetConfigTest, SetsTheInterfacesThatThereAre) {
    run_with_store([] {
        attach(1, false);
        set_address(0x0A000002, 0xFFFF0000, 0);  // the first one's settings go to the second
        // The broadcast address follows the class of the address and not the mask given: 10 is
        // class A, 191 (0xBF) the last of class B and 192 (0xC0) the first of class C.
        EXPECT_EQ(get_broadcast(1), 0x0AFFFFFFu);
        set_address(0xBF000002, 0xFFFFFF00, 1);
        EXPECT_EQ(get_broadcast(1), 0xBF00FFFFu);
        set_address(0xC0A80002, 0xFFFFFF00, 1);
        EXPECT_EQ(get_broadcast(1), 0xC0A800FFu);
        attach(2, true);
        EXPECT_EQ(net_if_count(), 2u);
        // The settings go to the management port, unit 2, and leave unit 1 as it was.
        EXPECT_EQ(net_set_config(&SETTINGS), 0);
        EXPECT_EQ(get_broadcast(2), SETTINGS.broadcast);

        // Without settings to apply, the present ones of the interfaces are stored. The reserved
        // bytes of unit 1 are then filled with 0xFF.
        EXPECT_EQ(net_set_config(nullptr), 0);
        net_settings_t stored;
        EXPECT_EQ(net_settings_recall(&stored, 1), 36);
        EXPECT_EQ(stored.address, 0xC0A80002u);
        EXPECT_EQ(stored.reserved[15], 0xFF);
        EXPECT_EQ(net_settings_recall(&stored, 2), 36);
        EXPECT_EQ(stored.mask, SETTINGS.mask);
        EXPECT_EQ(stored.flags, 1u);
        EXPECT_EQ(net_settings_recall(&stored, 0), 36);
        net_settings_clear();
        EXPECT_EQ(net_settings_recall(&stored, 0), -1);
    });
}

// ---- The locks

class NetLockTest : public CardTest {};

TEST_F(NetLockTest, AreReleasedInReverseOrder) {
    expect_panic("unlock: lock 0x", [] {
        // Each lock returns a token that its unlock must hand back. After "inner" is released
        // "again" takes its place, so using the token of "outer" skips a level, and the list of
        // holders shows outer and again.
        const s32 outer = net_lock("outer", 1), inner = net_lock("inner", 2);
        net_unlock("inner", 3, inner);
        net_lock("again", 4);
        net_unlock("wrong", 5, outer);
    });
    EXPECT_TRUE(printed("released out of order"));
    EXPECT_TRUE(printed("from wrong:5\r"));
    EXPECT_TRUE(printed("0. outer:1\r"));
    EXPECT_TRUE(printed("1. again:4\r"));
}

TEST_F(NetLockTest, KeepTheirOrder) {
    expect_panic("lock_check_free: lock 0x", [] {
        // Each lock may be taken and released alone. Together the net lock has to come first:
        // taking it with the ARP lock held panics.
        arp_unlock("", 0, arp_lock("", 0));
        { const net_guard guard; }
        arp_lock("inner", 1);
        net_lock("outer", 2);
    });
    EXPECT_TRUE(printed("still held"));
}

TEST_F(NetLockTest, LetOthersInDuringASleep) {
    run([] {
        std::vector<s32> tokens;
        // Seventeen levels are one more than the list of holders keeps, so the dump ends at 15;
        // the deepest still counts and has to be released.
        for (s32 line = 0; line < 17; ++line) tokens.push_back(net_lock("deep", line));
        net_lock_dump();
        EXPECT_TRUE(printed("15. deep:15\r") && !printed("16. "));
        for (; tokens.size() > 2; tokens.pop_back()) net_unlock("", 0, tokens.back());

        bool entered = false;
        start_thread("other", 5, [&] { entered = (net_guard(), true); });
        EXPECT_FALSE(entered);
        // Gives up both remaining levels at once, which lets the waiting thread in, and returns
        // what the rewind needs to restore them.
        const s32 level = net_lock_unwind("", 0);
        EXPECT_TRUE(entered);
        net_lock_rewind(level, "awake", 7);
        clear_console();
        net_lock_dump();
        // The rewind restores the depth but not the old names: the top level gets the new one and
        // those below are unknown. The old tokens still fit.
        EXPECT_TRUE(printed("0. unknown\r") && printed("1. awake:7\r"));
        for (; !tokens.empty(); tokens.pop_back()) net_unlock("", 0, tokens.back());
        net_lock_check_free("", 0);
    });
}

// One wrong use: the function's name, which also begins the panic message, the reason printed, and
// the call itself. The call gets one lock that is held and one that is not, and uses the one that
// is wrong for it.
struct Misuse {
    const char *operation, *failure;
    void (*commit)(checked_lock* held, checked_lock* free);
};
// Lets GoogleTest show the operation's name for a failed case instead of the bytes of the struct.
void PrintTo(const Misuse& misuse, std::ostream* to) { *to << misuse.operation; }
class NetLockMisuse : public CardTest, public testing::WithParamInterface<Misuse> {};

TEST_P(NetLockMisuse, Panics) {
    expect_panic(std::string(GetParam().operation) + ": lock 0x", [] {
        checked_lock held, free;
        lock_init(&held);
        lock(&held, "first", 1);
        GetParam().commit(&held, &free);
    });
    EXPECT_TRUE(printed(GetParam().failure));
}

const Misuse misuses[] = {
    {"lock", "non-recursive, already held", [](auto* held, auto*) { lock(held, "", 0); }},
    {"lock_rewind", "non-recursive, already held", [](auto* held, auto*) { lock_rewind(held, 0, "", 0); }},
    {"lock_check", "not held", [](auto*, auto* free) { lock_check(free, "", 0); }},
    {"lock_unwind", "not held", [](auto*, auto* free) { lock_unwind(free, "", 0); }},
    {"unlock", "not held", [](auto*, auto* free) { unlock(free, "", 0, -1); }},
};
INSTANTIATE_TEST_SUITE_P(, NetLockMisuse, testing::ValuesIn(misuses));

}  // namespace
}  // namespace mv
