/*
 * Drives TAVScaler and the getters of ScalerContainer_t on a test card and compares the register
 * writes they cause, written as bank:address=value. A scaler bound by hand shows how words are
 * spread over registers, an unbound one shows which settings count as a change, and the container
 * shows where its blocks lie. scaler_container_init must run once before a getter is used: without
 * it a getter aborts, and a second call returns -1. Writes and console text are compared in order,
 * so the order of the calls matters.
 */
#include "board/fpga/fpga.h"
#include "lib/scale/tav_scaler_container.h"
#include "sw/tav_dma.h"
#include "tests/support/hardware_test.h"

namespace mv {
namespace {

using Scalers = ScalerContainer_t;
using Request = TAVScaler::SimpleScaleSettings;
using ScalerBinding = HardwareTest;

TEST_F(ScalerBinding, BlocksOfWordsGoToTheirRegisters) {
    run_ready([] {
        dma_init({11, 6, 11, 11});
        static TAVScaler scaler;
        scaler.bind({.bank = 1, .base = 0x1000});
        // The last word needs more than 32 bits, so a 64-bit write that was cut short would show.
        // The arrays and the scaler are static because the lambdas below capture nothing.
        static u64 wide[] = {1, 2, 3, 4, u64(5) << 32};
        static const u32 narrow[] = {1, 2, 3, 4, 5};
        // The last argument differs in meaning: writeRegBlock takes the highest offset, so 2 wraps
        // after three registers, while dmaWriteMVScalerBlock takes the number of registers, so 2
        // wraps after two. writeRegFifo stays on one address.
        expect_writes({
            {[] { scaler.writeRegFifo(8, 2, wide + 3); }, "1:0x1008=4 1:0x1008=0x500000000"},
            {[] { scaler.writeRegBlock(8, 5, narrow, 2); },
             "1:0x1008=1 1:0x1009=2 1:0x100a=3 1:0x1008=4 1:0x1009=5"},
            {[] {
                 scaler.writeRegFifo(8, 0, wide);
                 scaler.writeRegBlock(8, 0, narrow, 1);
             },
             ""},
            {[] { scaler.dmaWriteMVScalerBlock(8, 5, wide, 2); },
             "1:0x1008=1 1:0x1009=2 1:0x1008=3 1:0x1009=4 1:0x1008=0x500000000"},
        });
    });
}

TEST_F(ScalerBinding, KnowsWhenARequestChanges) {
    run_ready([] {
        static TAVScaler scaler;
        const struct {
            Request request;
            bool counts;
        } cases[] = {
            {{.Angle = 2}, false},           {{.MaxIntWidth = 5}, false}, {{.MaxOverlap = 2}, false},
            {{.CropTop = 1}, true},          {{.CropLeft = 1}, true},     {{.CropHeight = 1}, true},
            {{.CropWidth = 1}, true},        {{.InWidth = 8}, true},      {{.InHeight = 8}, true},
            {{.OutWidth = 8}, true},         {{.OutHeight = 8}, true},    {{.InterlacedIn = true}, true},
            {{.InterlacedOut = true}, true}, {{.AspectMode = 4}, true},   {{.AspectNum = 4}, true},
            {{.AspectDen = 3}, true},        {{.Flag4 = true}, true}};
        const Request plain;
        EXPECT_TRUE(scaler.updateLastSimpSettings(9, &plain, false));
        // The request is the same as before; only the last argument differs, and that counts too.
        EXPECT_TRUE(scaler.updateLastSimpSettings(9, &plain, true));
        for (const auto& c : cases) {
            // Each case starts from plain, and going back to plain must count just as the change
            // did.
            EXPECT_EQ(scaler.updateLastSimpSettings(9, &c.request, true), c.counts) << &c - cases;
            EXPECT_EQ(scaler.updateLastSimpSettings(9, &plain, true), c.counts) << &c - cases;
        }
        const TAVScaler::SimpleInputSettings input, offset = {.PrecropOffset = 1}, half = {.PrecropMode = 2};
        EXPECT_TRUE(scaler.updateLastInputSettings(0, &input));
        EXPECT_FALSE(scaler.updateLastInputSettings(0, &offset));
        EXPECT_TRUE(scaler.updateLastInputSettings(0, &half));

        EXPECT_EQ(console(), "");
        // Index 9 was accepted above, so 10 is the first one refused.
        EXPECT_FALSE(scaler.updateLastSimpSettings(10, &plain, false));
        EXPECT_TRUE(printed(" Pipeline index out of bounds!"));
    });
}

TEST_F(ScalerBinding, EachBlockLiesInItsBankAndSlot) {
    run_ready([] {
        EXPECT_EQ(scaler_container_init(), 0);
        expect_writes({
            {[] { Scalers::getInScaler(20)->setVrst(); }, "1:0x38805=0"},
            {[] { Scalers::getOutScaler(5)->setVrst(); }, "1:0x18805=0"},
            {[] { Scalers::getOutScalerRport(5)->setVrst(); }, "0:0x1a805=0"},
            {[] { Scalers::getThumbScaler(1)->setVrst(); }, "1:0x1c005=0"},
        });
        EXPECT_EQ(Scalers::getBankFromOutScalerRports(5), 1u);
        EXPECT_EQ(console(), "");

        // Index 8 gives null and a message, while 16, in the last test, fails an assertion and
        // panics.
        EXPECT_EQ(Scalers::getOutScaler(8), nullptr);
        EXPECT_EQ(scaler_container_init(), -1);
        EXPECT_EQ(lines(), "Bad attempt to access out scalers!\nERROR: Scalers are already initialized!\n");
    });
}

TEST_F(ScalerBinding, NoneIsHandedOutBeforeTheStart) {
    expect_panic("abort", [] {
        make_ready();
        Scalers::getInScaler(0);
    });
    EXPECT_TRUE(printed("Scalers have not been initialized yet!"));
    EXPECT_TRUE(printed("\"_isInit\""));
}

TEST_F(ScalerBinding, OneThatNoCardHasIsAPanic) {
    expect_panic("abort", [] {
        make_ready();
        scaler_container_init();
        Scalers::getOutScaler(16);
    });
    EXPECT_TRUE(printed("index < _maxOutScalers"));
}

}  // namespace
}  // namespace mv
