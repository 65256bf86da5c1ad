/*
 * Defines the genlock hooks itself, standing in for a card with reference clock hardware, and
 * checks when the reference code calls them. The hooks append to one string, so both the calls and
 * their order are compared. The samples and the time they return come from one shared structure,
 * which a test sets before each frame. The tests follow a reference from its first samples to its
 * loss and return, then cover changed settings and refused values.
 */
#include "sw/sdi/reference/tav_reference.h"

#include "sw/sdi/reference/genlock.h"
#include "sw/sdi/reference/genlock_hooks.h"
#include "tests/support/hardware_test.h"

namespace mv {

// A card with reference clock hardware: what it is asked to do, and what it answers.
static std::string calls;
static struct {
    u32 local, reference;
    u64 time;
} hardware;

// Each entry ends in a space, which is why the expected texts do too.
static void note(const char* hook, u64 value) { calls += hook + std::to_string(value) + ' '; }

void hw_genlock_hook_a(u32 source) { note("source ", source); }
void hw_genlock_hook_b(u32 pid) { note("pid ", pid); }
void hw_genlock_hook_c(u32) {}
void hw_genlock_hook_d(u32, u32 control) { note("control ", control); }
u32 hw_genlock_hook_e(u32& local, u16& local_ext, u32& reference, u16& reference_ext, u8& holdover) {
    // Both times count on with each call, so that samples of successive frames differ. A reference
    // of 0 becomes 1 here, and the last line then reports that there is no sample.
    local = hardware.local++;
    reference = hardware.reference++;
    local_ext = reference_ext = holdover = 0;
    return hardware.reference > 1;
}
void hw_genlock_hook_f(u32 present) { note("reference ", present); }
void hw_genlock_hook_g(u32 present) { note("has time ", present); }
void hw_genlock_hook_h() { calls += "start "; }
void hw_genlock_hook_i() { calls += "take time "; }
u64 hw_genlock_hook_j() { return hardware.time; }
void hw_genlock_hook_k(u64 time) { note("time ", time); }
void hw_genlock_hook_l(u32 value) { note("byte ", value); }
void hw_genlock_hook_m() { calls += "resync "; }
void hw_genlock_hook_n() { calls += "restart "; }

class TavReferenceTest : public HardwareTest {
  protected:
    static std::string calls_of(const Body& body) {
        calls.clear();
        body();
        return calls;
    }
    static std::string frame(u32 reference = 0, u64 time = 0) {
        // The reference is set anew for each frame, but the local time runs on from the earlier
        // frames, so a test sets hardware.local whenever the two should agree.
        hardware.reference = reference;
        hardware.time = time;
        return calls_of(genlock_service);
    }
};

TEST_F(TavReferenceTest, FollowsSamplesUntilTheyEnd) {
    run_ready([] {
        EXPECT_EQ(calls_of(tav_reference_init), "control 32768 start source 0 ");
        EXPECT_EQ(tav_reference().streamNumber(), 6u);
        EXPECT_EQ(frame(500), "");  // the analog reference is selected
        genlock_set_source(4);
        // Source 4 is refused and leaves the selection as it was.
        EXPECT_EQ(genlock_source(), 0u);
        genlock_set_source(1);

        EXPECT_EQ(frame(), "");
        // Puts the local time level with the reference, so that this frame and the next two have
        // no error and the control stays at 32768.
        hardware.local = 500;
        EXPECT_EQ(frame(500), "reference 1 ");  // sample 0
        EXPECT_TRUE(tav_reference().referencePresent());
        EXPECT_EQ(frame(501, 77), "reference 1 resync has time 1 time 77 take time ");
        EXPECT_EQ(frame(502, 78), "reference 1 control 32768 has time 1 time 78 ");
        // In whole numbers this is 262144 / 1000 = 262, less 32768, giving -32506.
        EXPECT_EQ(tav_reference().controlOffset(), 32768 * 8 / 1000 - 32768);

        // Six frames without a sample are tolerated in silence, and the time stays valid; the
        // seventh reports the loss.
        for (int i = 0; i < 6; ++i) EXPECT_EQ(frame(0, 78), "");
        EXPECT_TRUE(tav_reference().timePresent());
        EXPECT_EQ(frame(0, 78), "reference 0 ");
        EXPECT_FALSE(tav_reference().referencePresent());
        // A changed time has no effect while the reference is lost.
        EXPECT_EQ(frame(0, 79), "");
        hardware.local = 600;
        // The first sample after the loss resynchronises at once and withdraws the time.
        EXPECT_EQ(frame(600, 78), "reference 1 resync take time has time 0 ");
        EXPECT_FALSE(tav_reference().timePresent());
    });
}

TEST_F(TavReferenceTest, StartsAnewWhenItsInputChanges) {
    run_ready([] {
        tav_reference_init();
        TavReference& r = tav_reference();
        // Setting the same PID twice gives one restart, so an unchanged value is ignored.
        EXPECT_EQ(calls_of([&] {
                      r.setRefPid(0, 0x1FFF);
                      r.setRefPid(0, 0x1FFF);
                  }),
                  "pid 8191 restart ");
        EXPECT_EQ(r.controlOffset(), 0);
        EXPECT_EQ(calls_of([&] { r.setRefByte(0, 255); }), "byte 255 ");
        // Reference 1 is not selected, so its PID, byte and address are stored without a call to
        // the hardware. The UDP port below does restart, though it belongs to the same reference.
        EXPECT_EQ(calls_of([&] {
                      r.setRefPid(1, 5);
                      r.setRefByte(1, 6);
                      r.setRefAddress(1, 7);
                  }),
                  "");
        EXPECT_EQ(calls_of([&] { r.setRefUdpPort(1, 0xFFFF); }), "restart ");
        EXPECT_EQ(calls_of([&] { r.setRefAddress(0, "239.1.2.3"); }), "restart ");
        // Selecting reference 1 sends the values stored for it; selecting it again does nothing.
        EXPECT_EQ(calls_of([&] {
                      r.selectRef(1);
                      r.selectRef(1);
                  }),
                  "pid 5 byte 6 ");
        r.printRefAddress(0);
        EXPECT_EQ(lines(), "239.1.2.3");
    });
}

TEST_F(TavReferenceTest, RefusesWhatIsOutOfRange) {
    run_ready([] {
        tav_reference_init();
        TavReference& r = tav_reference();
        // Each value is one past its limit, 0x1FFF for a PID, 0xFFFF for a port and 255 for a
        // byte, or names a third reference where there are two. None of them may reach a hook.
        EXPECT_EQ(calls_of([&] {
                      EXPECT_EQ(r.setRefPid(0, 0x2000), -1);
                      EXPECT_EQ(r.setRefPid(2, 1), -1);
                      EXPECT_EQ(r.setRefUdpPort(0, 0x10000), -1);
                      EXPECT_EQ(r.setRefUdpPort(2, 1), -1);
                      r.setRefByte(0, 256);
                      r.setRefByte(2, 1);
                      r.setRefAddress(2, 1);
                      r.setRefAddress(0, "1.2.3");
                      r.selectRef(2);
                  }),
                  "");
        // ORing the getters shows in one check that nothing was stored; the PID of reference 2,
        // which doesn't exist, also reads as 0.
        EXPECT_EQ(r.getRefPid(0) | r.getRefUdpPort(0) | r.getRefByte(0) | r.getRefAddress(0) | r.getRefPid(2),
                  0u);
        EXPECT_EQ(r.selectedRef(), 0u);
        // The malformed address and the bad selection print a message; the other refusals are
        // silent.
        EXPECT_EQ(lines(), "Invalid IP address\nInvalid GMP SFP Port selection\n");
    });
}

}  // namespace mv
