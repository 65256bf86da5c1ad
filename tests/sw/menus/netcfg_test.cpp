/*
 * Covers the network settings behind the configuration menu: which changes count, when they reach
 * the flash, and when they reach the interface. Setters change a working copy, netcfg_save stores
 * it and applies it, netcfg_init reads the stored one back, and netcfg_show takes over the
 * interface's address unless a change is pending. The first four tests compare the console text of
 * a save; the last one asks a running stack by echo requests.
 */
#include "sw/netcfg.h"

#include "board/chips/flash.h"
#include "fs/settings/nvcfg.h"
#include "net/ifmgr.h"
#include "net/ip/route.h"
#include "net/net_config.h"
#include "net/netutil.h"
#include "tests/support/card_test.h"
#include "tests/support/net/net_test.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class NetcfgTest : public CardTest {
  protected:
    // The settings have to be open before netcfg_init can read them. The console is cleared last,
    // so that nothing printed during the set-up gets into a comparison.
    void run_with_store(Body body) {
        run([&] {
            open_settings();
            netcfg_init();
            Routemgr::instance();
            clear_console();
            body();
        });
    }
    static std::string text_of(u32 record) {
        char text[16];
        netcfg_format_ip(text, sizeof text, record);
        return text;
    }
    static std::string save() {
        clear_console();
        netcfg_save();
        return lines();
    }
    // The text of a save while there is no interface: the complaint about unit 0 is expected
    // there. It is an array and not a pointer, because a test below takes its length from sizeof.
    static constexpr char BEGIN[] =
        "Saving network information ....... please wait\ncannot set_address for unit 0, no such unit\n"
        " Routemgr: set default gateway \n";
    static constexpr char DONE[] =
        "Saving complete.....\nPlease restart your system to allow new settings to take effect....\n";
};

TEST_F(NetcfgTest, KeepWhatIsSavedAndNothingElse) {
    run_with_store([] {
        EXPECT_EQ(save(), "No changes, not saving............\n");
        // Setting record 1 alone doesn't count as a change to save, yet the address is found again
        // after the netcfg_init further down.
        netcfg_set_ip_text("10.1.2.3", 1);
        EXPECT_EQ(save(), "No changes, not saving............\n");
        // 256 doesn't fit an octet, so the text is refused as a whole and there is still nothing
        // to save.
        netcfg_set_ip_text("10.1.2.256", 0);
        EXPECT_EQ(save(), "No changes, not saving............\n");
        netcfg_set_ip_text("192.168.1.9", 0);
        // Three octets are refused too, and the valid address from the line before stays.
        netcfg_set_ip_text("192.168.1", 0);
        // Only the low byte counts: 0x1C1 becomes 0xC1, which is 193, and so the address checked
        // below is 193.168.1.9. Octet 4 in the next line is past the last, 3, and has no effect.
        netcfg_set_ip_octet(0, 0x1C0 + 1);
        netcfg_set_ip_octet(4, 5);
        netcfg_set_gateway_octet(3, 1);
        netcfg_set_dhcp(2);
        EXPECT_EQ(netcfg_get_dhcp(), 2);
        EXPECT_EQ(save(), std::string(BEGIN) + "Routemgr: add gw, no matching interface\n" + DONE);
        EXPECT_EQ(save(), "No changes, not saving............\n");

        // Changed but not saved. netcfg_init must bring back the stored values, so neither this 0
        // nor the DHCP setting may survive.
        netcfg_set_ip_octet(0, 0);
        netcfg_set_dhcp(0);
        netcfg_init();  // as at the next start
        EXPECT_EQ(text_of(0), "193.168.1.9");
        EXPECT_EQ(text_of(1), "10.1.2.3");
        EXPECT_EQ(netcfg_get_gateway_octet(3), 1);
        net_settings_t stored;
        EXPECT_EQ(net_settings_recall(&stored, 0), 36);
        EXPECT_EQ(stored.flags, 3u);
    });
}

TEST_F(NetcfgTest, AreStillChangedWhenTheFlashRefusedThem) {
    run_with_store([] {
        netcfg_set_ip_text("10.0.0.9", 0);
        // From here on each flash step reports a failed programming, until the hook is removed
        // again.
        board::flash_on_step([](auto, auto) { return board::FLASH_PROGRAM_FAILED; });
        EXPECT_EQ(save().substr(0, sizeof BEGIN - 1), BEGIN);
        EXPECT_TRUE(printed("Saving failed.....\r"));
        EXPECT_FALSE(printed("complete"));
        board::flash_on_step(nullptr);
        // No setter has been called since the failure, so this save finds work to do only because
        // the failed one left the change pending.
        EXPECT_EQ(save(), std::string(BEGIN) + DONE);
    });
}

TEST_F(NetcfgTest, AreSavedWhileOthersStoreTheirs) {
    run_with_store([] {
        netcfg_set_ip_text("10.0.0.9", 0);
        // Fifty stores of another record, 100 us apart, meant to fall into the middle of the save.
        start_thread("other", 5, [] {
            for (u32 value = 0; value < 50; ++value) {
                nvcfg_store(100, &value, sizeof value);
                sleep_us(100);
            }
        });
        EXPECT_EQ(save(), std::string(BEGIN) + DONE);
        // Guards the test itself: without an overlap of the two writers the comparison above would
        // prove nothing.
        EXPECT_NE(nv_next_due(), 0x7FFFFFFFu) << "the other thread was too late or too early";
    });
}

TEST_F(NetcfgTest, ComeFromTheInterfaceWhenThereIsOne) {
    run_with_store([] {
        netcfg_set_ip_text("10.0.0.9", 0);
        save();
        netcfg_show();
        EXPECT_EQ(text_of(0), "10.0.0.9");  // there is none

        // Static, as the interface manager is handed its address and a later save changes the
        // address in it.
        static ether_softc port;
        ether_aton("2:0:0:0:0:ab", port.hwaddr);
        Ifmgr::instance().Init_add_if(1, &port, false);
        netcfg_show();
        EXPECT_EQ(text_of(0), "10.0.0.9");  // it isn't the management port's
        Ifmgr::instance().Init_add_if(1, &port, true);
        set_address(0xAC100001, 0xFFFFFF00, DEFAULT_UNIT);
        netcfg_set_ip_octet(3, 8);
        netcfg_show();
        EXPECT_EQ(text_of(0), "10.0.0.8");  // somebody is changing it
        save();
        EXPECT_EQ(port.address, 0x0A000008u);
        set_address(0xAC100001, 0xFFFFFF00, DEFAULT_UNIT);
        clear_console();
        netcfg_show();
        EXPECT_EQ(text_of(0), "172.16.0.1");
        const std::string rule = " " + std::string(48, '-') + " \n";
        EXPECT_EQ(lines(), rule + "ENET: 0  MAC: 02:00:00:00:00:ab\n\n" + rule);
    });
}

TEST_F(NetTest, ARunningStackTakesTheMenusSettingsWhenTheyAreSaved) {
    constexpr u32 NEW_ADDRESS = ipv4(10, 0, 2, 16), FAR_AWAY = ipv4(192, 0, 2, 1);
    run_network([&] {
        // True if the last frame heard carries the payload of the echo request. With no frame at
        // all it is false, which has to be settled before back is called.
        const auto answers = [&](u32 from, u32 to) {
            const Frames heard = answers_to({echo_request("are you there", from, to).frame()});
            return !heard.empty() && heard.back().find("are you there") != Frame::npos;
        };
        // Takes over the address of the running interface first, as only the last octet is
        // replaced: the others must already be 10.0.2.
        netcfg_show();
        netcfg_set_ip_octet(3, 16);
        netcfg_set_gateway_text("10.0.2.2");
        EXPECT_TRUE(answers(HOST_ADDRESS, CARD_ADDRESS));
        // Nothing may change before the save: the new address is silent, and a host outside the
        // network gets no answer without the gateway.
        EXPECT_FALSE(answers(HOST_ADDRESS, NEW_ADDRESS) || answers(FAR_AWAY, CARD_ADDRESS));

        netcfg_save();
        EXPECT_FALSE(answers(HOST_ADDRESS, CARD_ADDRESS));
        EXPECT_TRUE(answers(HOST_ADDRESS, NEW_ADDRESS));
        EXPECT_TRUE(answers(FAR_AWAY, NEW_ADDRESS)) << "through the gateway";
    });
}

}  // namespace
}  // namespace mv
