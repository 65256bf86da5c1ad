/*
 * Checks the lookup from key to fault bit, the names behind the bits and the numbered alarm names.
 * The name table is shared by all tests, so those that use it fill it first with
 * fault_names_init().
 */
#include "libvisin/faults/fault_names.h"

#include <gtest/gtest.h>

namespace mv {

// The fill function returns how many characters it wrote, and that count alone marks the end of
// the text.
template <class Fill, class Which>
static std::string text_of(Fill fill, Which which) {
    fault_text_t text = {};
    return {text, text + fill(which, text)};
}
static std::string name(u32 bit) { return text_of(fault_name_get, fault_bit_t(bit)); }

TEST(FaultNames, AKeyLeadsToItsName) {
    fault_names_init();
    EXPECT_EQ(u32(fault_key_lookup("pplMax")), 116u);
    EXPECT_EQ(name(116), "PPL Max");
    EXPECT_EQ(name(u32(fault_key_lookup("GrDCh34ComprAudLoss"))), "Gr. D Ch. 3/4 Compr. Audio Loss");
    // Only an exact match counts, including upper and lower case.
    for (const char* key : {"", "pplMa", "pplMaxx", "PPLMax"}) EXPECT_EQ(fault_key_lookup(key), NO_FAULT_BIT);
    for (u32 bit = 0; bit < 300; ++bit)
        EXPECT_EQ(name(bit).empty(), (bit >= 110 && bit <= 115) || (bit >= 216 && bit <= 223) || bit > 232)
            << bit;
}

TEST(FaultNames, ANewNameIsCutToItsSlot) {
    const std::vector<u_int32> text(40, 'x');
    fault_names_init();
    EXPECT_EQ(fault_name_set(fault_bit_t(2), text.data(), 40), &fault_name_table[2]);
    EXPECT_EQ(name(2), std::string(32, 'x'));
    EXPECT_EQ(name(3), "APL Max");
    fault_name_set(fault_bit_t(2), text.data(), 3);
    EXPECT_EQ(name(2), "xxx");
    // A shorter name is ended by a zero, so nothing of the longer one shows.
    EXPECT_EQ(fault_name_table[2].text[3], 0u);
    EXPECT_EQ(fault_name_set(fault_bit_t(288), text.data(), 3), nullptr);
    // Filling the table again undoes the renaming.
    fault_names_init();
    EXPECT_EQ(name(2), "Loss of Video");
}

TEST(FaultNames, NumberedOnesCountFromOne) {
    EXPECT_EQ(text_of(gpi_alarm_name, 0), "GPI 1");
    EXPECT_EQ(text_of(gpi_alarm_name, 65), "");
    // Numbers passed in start at 0, so 4096 is the last one accepted.
    EXPECT_EQ(text_of(vgpi_alarm_name, 4096), "VGPI 4097");
    EXPECT_EQ(text_of(vgpi_alarm_name, 4097), "");
    EXPECT_EQ(text_of(tally_alarm_name, 9999), "Tally 10000");
}

}  // namespace mv
