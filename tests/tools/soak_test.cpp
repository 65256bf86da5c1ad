/*
 * Checks the soak program from two sides: an ordinary run has to end without findings, and harm
 * done on purpose has to be found. The first test runs the built program as it is, twice at the
 * same time, and compares the two outputs. The others run a soak in the test itself, with a
 * firmware thread that loses memory, shows stray video, locks itself up or panics. They then
 * search the findings of its report for the texts that such harm should lead to.
 */
#include "tools/soak/soak.h"

#include <filesystem>

#include "board/chips/pci/ata_controller.h"
#include "board/fpga/outputs/dp_sink.h"
#include "layout/object_registry.h"
#include "layout/objects/object_types.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/windows/video_win_mgr.h"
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
    // sed cuts off the duration at the end of a line, such as " in 12 s", which is the one thing
    // that may change between equal runs.
    const std::string soak = build_path("soak") + " 1 4 | sed 's/ in [0-9]* s$//'";
    const std::string folder = new_folder();
    // cmp has to wait for the run in the background. If the outputs are not the same, it prints a
    // line with "differ", which is searched for below.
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

    // The report is set before the firmware starts, because harm may look at it. The thread then
    // sleeps on, so that what it did stays in place until the soak ends. Each expected text may be
    // anywhere in the findings, and others may be there too.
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

// Input 31 on output 2, without an object, and in a window that is too large for its stream.
void show_stray_video() {
    int error;
    // Outputs and inputs count from 0 here: 1 is output 2, and 30 is input 31.
    const u32 lsid =
        SourceManager::allocateStream(1, 30, 64, 36, {0, 0, 10'000, 10'000}, {0, 0, 64, 36}, false, &error);
    VideoWinMgr& windows = getVideoWinMgr();
    const s32 window = windows.allocWindow();
    windows.setTargetDisplay(window, 1);
    windows.setStreamId(window, AsidMgr::instance().acquire(lsid), 0);
    windows.posWindow(window, 200, 100);
    windows.sizeWindow(window, 96, 72);
    windows.setWindowZOrder(window, 1);
    // Last, when the window has its stream, place and size.
    windows.setWindowVisible(window, true);
}

TEST_F(SoakJudges, SeeWhatIsLostOrShownWrong) {
    // Waits for a finished round before it does anything. Nothing it takes is given back: the
    // stream, its area, the window, the page and the label each have to turn up as a count that is
    // too high or as missing memory.
    const auto harm = [&] {
        while (!report->rounds) sleep_ms(10);
        show_stray_video();
        pmem_alloc_page();
        ObjectRegistry::lock();
        ObjectRegistry::allocFromPool(OBJECT_LABEL);
        ObjectRegistry::unlock();
        board::dp_sink(3).plug(false);
        board::compact_flash_socket().pull();
    };
    expect_findings(
        harm, {"input 31 at 200", "without a window", "with magenta", "output 2 differs", "free page memory",
               "streams: 1 and not 0", "areas: 1 and not 0", "video windows: 1 and not 0",
               "objects of type label: 1 and not 0", "cables with a picture: 3", "not mounted"});
}

TEST_F(SoakJudges, SeeThreadsThatWaitForEachOther) {
    const auto harm = [] {
        // In page memory, where nobody minds their order.
        static kmutex_t* const locks = to_pointer<kmutex_t>(pmem_alloc_page());
        static kmutex_t &first = locks[0], &second = locks[1];
        mutex_init(&first);
        mutex_init(&second);
        static kthread_t other;
        mutex_lock(&first);
        // The knot needs the new thread to get the second lock before this one asks for it. It
        // then waits for the first, which is held here, and this thread waits for the second.
        kthread_create(
            &other, "other", 20,
            [](void*) {
                mutex_lock(&second);
                mutex_lock(&first);
                return 0u;
            },
            nullptr);
        mutex_lock(&second);
    };
    expect_findings(harm, {"\"test\" waits on", "for other"});
}

TEST_F(SoakJudges, SeeAPanic) {
    // This harm does not return: the panic itself and the reset after it are what has to be
    // reported.
    expect_findings([] { panic("on purpose"); }, {"panic[test]: on purpose", "reset"});
}

}  // namespace
}  // namespace mv
