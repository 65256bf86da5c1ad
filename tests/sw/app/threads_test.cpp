// The threads of a card that has come up. Much of the firmware has no locks and relies on their priorities.
#include <cstring>
#include <map>

#include "tests/support/started_card.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

struct Thread {
    const char* name;
    s32 priority;
    bool interrupt = false;  // its thread starts with each interrupt, and ends with the handler
};
using Threads = std::vector<Thread>;

// clang-format off
const Threads ALWAYS = {
    {"I2C", 13, true}, {"UART1", 14, true}, {"UART2", 14, true}, {"msg0", 14, true}, {"msg2", 14, true},
    {"varid client", 18}, {"rbt shm", 18}, {"preset", 22}, {"leddm", 30}, {"cfg_client", 31},
};
// Come in addition to ALWAYS once the FPGAs are loaded; a card in safe mode has none of them.
const Threads WITH_FPGAS = {
    {"PCIe1-INTD", 5, true},   // the outputs
    {"PCIe2-INTC", 7, true},   // the first bank's inputs
    {"PCIe2-INTA", 12, true},  // the CompactFlash card
    {"DMA1", 11, true}, {"DMA2", 6, true}, {"DMA3", 11, true}, {"DMA4", 11, true},
    {"aud_meter", 12}, {"ivisr_lp", 16}, {"thumb_capt", 17}, {"output_clock", 17}, {"trap shm", 18},
    {"json_rpc_shm", 19}, {"ata_ch", 20}, {"video_manager", 22}, {"fault_status", 23}, {"thumb_shm", 23},
    {"render", 24}, {"prot_shm", 24}, {"font", 25}, {"osd_font", 25}, {"dptx_hpd", 26},
    {"output_capture", 27}, {"card_status", 27}, {"backgrounds", 28}, {"iomedia", 31}, {"late_prints", 31},
};
const Threads SECOND_BANK = {{"PCIe2-INTB", 7, true}};
// clang-format on

struct Card {
    // The thread lists add up: a card must have the threads of all its lists and no more.
    const char* kind;
    unsigned product, dip;
    std::vector<Threads> threads;
};
void PrintTo(const Card& c, std::ostream* out) { *out << c.kind; }
class CardsThreads : public StartedCard, public testing::WithParamInterface<Card> {};

TEST_P(CardsThreads, AreTheseAndNoOthers) {
    card.product = GetParam().product;
    card.dip = GetParam().dip;
    start([] {
        // Starts with all expected threads. Each one found is taken out, so what is left at the
        // end is missing from the card.
        std::map<std::string, Thread> awaited;
        for (const Threads& some : GetParam().threads)
            for (const Thread& thread : some) awaited.emplace(thread.name, thread);
        for (const kthread_t* t = all_threads_head; t; t = t->next) {
            // The thread that runs this body belongs to the test.
            if (t == kthread_self()) continue;
            // A name may fill its array without a terminating zero, so its length is bounded by
            // the array.
            const std::string name(t->name, strnlen(t->name, sizeof t->name));
            // Since extract removes the entry, a second thread of the same name finds none and
            // counts as one too many.
            const auto entry = awaited.extract(name);
            ASSERT_TRUE(entry) << "a thread too many: " << name;
            if (entry.mapped().interrupt && t->state == KTHREAD_ALLOCATED) continue;  // none has come
            EXPECT_EQ(t->prio, entry.mapped().priority) << name;
            // Ready or blocked isn't enough: a thread that has been created but has not had the
            // processor yet still has 0 ticks. Interrupt threads are excused, as they may have
            // ended with their handler.
            const bool lives = t->state == KTHREAD_READY || t->state == KTHREAD_BLOCKED;
            EXPECT_TRUE(entry.mapped().interrupt || (lives && t->run_ticks > 0)) << name << " doesn't run";
        }
        for (const auto& [name, thread] : awaited) ADD_FAILURE() << "no thread " << name;
    });
}
// Product 8 has a second FPGA and so the second bank's interrupt, product 10 has one. DIP value 9
// leads to safe mode, where ALWAYS is the whole list.
INSTANTIATE_TEST_SUITE_P(, CardsThreads,
                         testing::Values(Card{"TwoBanks", 8, 0, {ALWAYS, WITH_FPGAS, SECOND_BANK}},
                                         Card{"OneBank", 10, 0, {ALWAYS, WITH_FPGAS}},
                                         Card{"SafeMode", 5, 9, {ALWAYS}}));

}  // namespace
}  // namespace mv
