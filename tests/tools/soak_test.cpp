#include "tools/soak/soak.h"

#include <filesystem>

#include "board/chips/pci/ata_controller.h"
#include "layout/object_registry.h"
#include "layout/objects/object_types.h"
#include "layout/renderer.h"
#include "libvisout/areas/asid_mgr.h"
#include "sw/sources/source_manager.h"
#include "tests/support/host.h"
#include "tests/support/started_card.h"
#include "zyk/clock.h"
#include "zyk/kthread.h"
#include "zyk/memory/pmem.h"
#include "zyk/panic.h"

namespace mv {
namespace {

TEST(Soak, FindsNothingAndRunsTheSameWayTwice) {
    const std::string soak = build_path("soak") + " 1 4 | sed 's/ in [0-9]* s$//'";
    const std::string folder = new_folder();
    const std::string report =
        host("cd " + folder + "; " + soak + " >a & " + soak + " >b; wait; cmp a b; cat a");
    EXPECT_NE(report.find(" 0 findings"), std::string::npos) << report;
    EXPECT_EQ(report.find("differ"), std::string::npos) << report;
    std::filesystem::remove_all(folder);
}

// A firmware thread does harm while the operators do nothing.
class SoakJudges : public StartedCard {
  protected:
    const tools::SoakReport* report = nullptr;

    void expect_findings(Body harm, std::initializer_list<const char*> expected) {
        report = &tools::soak_begin(card.folder, {.seed = 3, .seconds = 0.000'001});
        tools::soak_ended(end_of([&] {
            start_firmware();
            harm();
            for (;;) sleep_s(100);
        }));
        std::string all;
        for (const std::string& finding : report->findings) all += finding + "\n";
        for (const char* text : expected)
            EXPECT_NE(all.find(text), all.npos) << text << " is not among:\n" << all;
    }
};

TEST_F(SoakJudges, SeeWhatIsLostOrShownWrong) {
    const auto harm = [&] {
        while (!report->rounds) sleep_ms(10);
        int error;
        pmem_alloc(64 << 20, PAGE_BYTES);
        AsidMgr::instance().acquire(
            SourceManager::allocateStream(0, 30, 64, 36, {0, 0, 9, 9}, {0, 0, 64, 36}, false, &error));
        ObjectRegistry::allocFromPool(OBJECT_LABEL);
        setTestOverlay(true);
        board::compact_flash_socket().pull();
    };
    expect_findings(harm, {"free page memory", "streams: 1 and not 0", "areas: 1 and not 0",
                           "objects of type label: 1 and not 0", "output 1 differs", "not mounted"});
}

TEST_F(SoakJudges, SeeThreadsThatWaitForEachOther) {
    static ready_mutex first, second;
    const auto harm = [] {
        static kthread_t other;
        mutex_lock(&first);
        kthread_create(
            &other, "other", 20, [](void*) { return mutex_lock(&second), mutex_lock(&first), 0u; }, nullptr);
        mutex_lock(&second);
    };
    expect_findings(harm, {"\"test\" waits on", "for other"});
}

TEST_F(SoakJudges, SeeAPanic) {
    expect_findings([] { panic("on purpose"); }, {"panic[test]: on purpose", "reset"});
}

}  // namespace
}  // namespace mv
