
/*
 * Runs firmware upgrades of a DisplayPort converter against a simulated chip and checks the flash,
 * the resets and the console afterwards. A hook on the chip's replies counts commands and spoils
 * chosen answers, so each test decides where an upgrade stumbles. The card must already be
 * started, since the upgrade shares its locks, its links and its reset with the other threads. The
 * last test needs just the DisplayPort outputs and checks how six identification bytes become a
 * converter type.
 */
#include "board/fpga/outputs/dp_converter.h"
#include "board/host/core_link.h"
#include "bsp/board_support.h"
#include "mpi/mpi.h"
#include "tests/lib/dp/dp_test.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/texts.h"
#include "tests/support/threads.h"

namespace mv {
namespace {

using Bytes = std::vector<u8>;
using Converter = MegaChipConverter;
// Command bytes as the chip's hook receives them, used as keys for counting.
constexpr u8 DEBUG_ON = 0x09, WRITE_FLASH = 0x10, ERASE = 0x19, CRC = 0x1C, RESET = 0x20, WRITE_RAM = 0x53;

Bytes file(const std::string& name) { return text_bytes(file_bytes(build_path("converters/" + name))); }
bool flash_is_locked() { return board::core_link().memory()[4 * MPI_LOCK_FLASH_BIG] != 0; }

// Writes the device identification string in the sink's DPCD. The id needs six characters, as six
// are read whatever its length. Call it before the card starts, so that the first look at the sink
// finds it.
void identify_as(u32 output, const std::string& id) {
    for (u32 i = 0; i < 6; ++i) dp_sink(output).dpcd[0x503 + i] = id[i];
}

class Upgrade : public StartedCard {
  protected:
    Upgrade() { card.product = 10; }  // one bank
    static board::DpConverter& chip() { return board::dp_converter(1); }
    // Passes on the type the card has detected, which may be unknown. After any outcome, failure
    // included, neither the progress flag nor the flash lock may be left set, or later resets and
    // flash users would stay blocked.
    static Converter::upgrade_result upgrade() {
        TAVDP& dp = TAVDP::getInstance(1);
        const auto result = dp.upgrade_converter(dp.converter().type());
        EXPECT_FALSE(upgrade_in_progress || flash_is_locked());
        return result;
    }
};

TEST_F(Upgrade, WritesTheFileWhileTheOtherLinksAreTended) {
    start([] {
        std::map<u8, u32> commands;
        // Each fault here must be overcome by sending again: six refusals of the first command,
        // one missing answer, and one whose last byte no longer fits the checksum. The single
        // erase expected below shows that none of them starts the upgrade over.
        chip().on_reply = [&](u8 command, Bytes& reply) {
            const u32 nth = ++commands[command];
            if (command == DEBUG_ON && nth < 7) reply = {3, 0x0B, 0xF2};
            if (command == WRITE_RAM && nth == 9) reply.clear();
            if (command == WRITE_FLASH && nth == 100) reply[2] ^= 1;
            // From here on just the 500th flash write counts, in the middle of the upgrade, where
            // link 0 is dropped.
            if (command != WRITE_FLASH || nth != 500) return;
            EXPECT_TRUE(upgrade_in_progress && flash_is_locked());
            dp_sink(0).drop_link();
        };
        const unsigned resets = chip().resets;
        // The reset is asked for while the flash is being written, and must be refused with a
        // message, not carried out.
        start_thread("rebooter", 22, [] {
            sleep_s(5);
            board_reset();
        });

        EXPECT_EQ(upgrade(), Converter::UPGRADED);
        EXPECT_TRUE(chip().flash == file("mcdp2900_bin"));
        EXPECT_EQ(commands[ERASE], 1u);
        // One more than the failed upgrade in the next test makes, as a success ends by starting
        // the new firmware.
        EXPECT_EQ(chip().resets - resets, 2u);
        EXPECT_TRUE(dp_sink(1).gets_video());
        EXPECT_TRUE(printed("attempt to reset while upgrade in progress"));
        // Link 0 is trained again before the CRC is checked, so its repair did not wait for the
        // upgrade to end.
        EXPECT_LT(console().find("Link Training [0] successful"), console().find("CRC OK")) << lines();
        EXPECT_NE(lines().find("*  CRC OK\n*  Post-upgrade - Device ID (MC290), Firmware Version (1.4)\n"
                               "*  MegaChip Converter upgrade successful\nLink Training [1] successful\n"),
                  std::string::npos)
            << lines();
    });
}

// With its flash erased the chip can live only on the loader in its RAM. A failed upgrade must
// therefore not reset it, and the next one can carry on without loading or resetting first.
TEST_F(Upgrade, LeavesAnErasedConverterAloneAndGoesOnLater) {
    identify_as(1, "MC2850");
    start([] {
        std::map<u8, u32> commands;
        chip().on_reply = [&](u8 command, Bytes& reply) {
            ++commands[command];
            if (command == WRITE_FLASH) reply = {3, 0x0B, 0xF2};
        };
        const unsigned resets = chip().resets;
        EXPECT_EQ(upgrade(), Converter::UPGRADE_FAILED);
        EXPECT_EQ(commands[ERASE], 5u);
        // Five rounds, each an erase followed by seven attempts at the first write.
        EXPECT_EQ(commands[WRITE_FLASH], 5u * 7);
        EXPECT_EQ(chip().resets - resets, 1u);
        const std::string loader =
            host("srec_cat " + build_path("converters/mcdp2850_isp") + " -intel -o - -binary");
        // The expected bytes come from the Intel hex file, converted by srec_cat on the host,
        // which must have that program.
        EXPECT_TRUE(chip().loader == Bytes(loader.begin(), loader.end()));

        commands.clear();
        chip().on_reply = [&](u8 command, Bytes&) {
            // The count goes up for every command, as it stands first in the condition. The second
            // CRC command finds a changed byte, which leads to the warning and to a second erase
            // and write.
            if (++commands[command] == 2 && command == CRC) chip().flash[77] ^= 1;
        };
        EXPECT_EQ(upgrade(), Converter::UPGRADED);
        EXPECT_TRUE(printed("*  Warning! CRC expected: "));
        EXPECT_EQ(commands[RESET], 0u);
        EXPECT_EQ(commands[ERASE], 2u);
        EXPECT_TRUE(chip().flash == file("mcdp2850_bin"));
        EXPECT_TRUE(dp_sink(1).gets_video());
    });
}

// Then it is silent, so nobody can tell its type.
TEST_F(Upgrade, RepairsAConverterWhoseUpgradeLostItsPower) {
    // Done before the card starts, so that it never sees the converter alive. Detection then
    // yields the unknown type, which is rejected, while the same upgrade with the type named by
    // the caller succeeds.
    chip().erase();
    start([] {
        TAVDP& dp = TAVDP::getInstance(1);
        EXPECT_EQ(dp.converter().type(), Converter::TYPE_UNKNOWN);
        EXPECT_EQ(upgrade(), Converter::FILE_REJECTED);
        EXPECT_EQ(dp.upgrade_converter(Converter::TYPE_MC290), Converter::UPGRADED);
        EXPECT_TRUE(chip().flash == file("mcdp2900_bin"));
        EXPECT_EQ(dp.converter().type(), Converter::TYPE_MC290);
        sleep_s(3);
        EXPECT_TRUE(dp_sink(1).gets_video());
    });
}

TEST_F(Upgrade, SendsNoByteOfADamagedFileNorToAnUnknownConverter) {
    identify_as(0, "OTHER1");
    start([] {
        EXPECT_EQ(TAVDP::getInstance(0).upgrade_converter(Converter::TYPE_UNKNOWN), Converter::FILE_REJECTED);
        Bytes flipped = file("mcdp2900_bin"), cut = flipped;
        flipped.back() ^= 1;
        cut.pop_back();
        const unsigned resets = chip().resets;
        // A changed last byte, a missing last byte, and an archive without the wanted file all end
        // in the same message, before the converter is touched.
        for (const tools::ArchiveFile& damaged :
             {tools::ArchiveFile{"mcdp2900_bin", flipped}, {"mcdp2900_bin", cut}, {"other", {1}}}) {
            put_archive({damaged});
            clear_console();
            EXPECT_EQ(upgrade(), Converter::FILE_REJECTED);
            EXPECT_TRUE(printed("*  Invalid CRC provided, exiting"));
        }
        // The counters run from the start of the card, so detection may not have sent anything
        // either.
        EXPECT_EQ(chip().bytes_received + board::dp_converter(0).bytes_received, 0u);
        EXPECT_EQ(chip().resets, resets);
    });
}

TEST_F(DpTest, IdentifiesConverters) {
    identify_as(0, "2800IR");
    identify_as(1, "PUMA -");
    identify_as(2, "MC2901");
    run_linked([] {
        const u32 types[] = {Converter::TYPE_2800IR, Converter::TYPE_PUMA, Converter::TYPE_UNKNOWN,
                             Converter::TYPE_MC290};
        // Output 2 differs from a known name in one character and must stay unknown. Output 3
        // keeps the sink's default identity.
        for (u32 output = 0; output < 4; ++output) EXPECT_EQ(dp(output).converter().type(), types[output]);
        dp(2).reset_converter();  // it boots for a while
        dp(2).show_device_info();
        EXPECT_EQ(lines(),
                  "WARNING: Could not determine MegaChip Protocol Converter device type!!!\n"
                  "MegaChip Protocol Converter Device Info:\nIEEE OUI: 00-60-AD\nDevice ID String: MC2901\n"
                  "HW Revision: 1.0\nFW Revision: 1.4\n\n");
    });
}

}  // namespace
}  // namespace mv
