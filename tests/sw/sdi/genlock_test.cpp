/*
 * Plays the frame-by-frame genlock service against references connected to a simulated card. Each
 * step runs six service calls and compares what they printed and wrote as one string. The service
 * keeps its state between steps, so the expectations within a test depend on the order of the
 * steps before them.
 */
#include "sw/sdi/reference/genlock.h"

#include "board/fpga/spartan.h"
#include "tests/support/hardware_test.h"

namespace mv {

class GenlockTest : public HardwareTest {
  protected:
    enum : u32 { NTSC = 9400, PAL = 11300 };

    // What six frames print and write.
    static std::string pass() {
        // Clearing first limits the result to this pass. The printed text comes before the writes
        // in the result, whatever their order in time was.
        clear_console();
        const std::string written = writes([] {
            for (int i = 0; i < 6; ++i) genlock_service();
        });
        return lines() + written;
    }
    static std::string standard() {
        char text[8];
        genlock_ref_standard_text(text, sizeof text);
        return text;
    }
};

TEST_F(GenlockTest, FindsAReferenceOfTheOutputsRate) {
    run_ready([] {
        tav_reference_init();
        // With nothing connected, the search changes inputs from one pass to the next: word 16 is
        // 2 for one input and 3 for the other.
        EXPECT_EQ(pass(), "S:16=2 S:57=0");
        EXPECT_EQ(pass(), "S:16=3");
        EXPECT_EQ(standard(), "UNKNOWN");

        board::connect_reference(1, NTSC);
        // The reference is on the second input, so one pass goes into switching over and the next
        // one announces it.
        EXPECT_EQ(pass(), "S:16=2");
        EXPECT_EQ(pass(), "Genlock : NTSC present on Ref 2\nS:57=1");
        EXPECT_TRUE(genlock_is_locked() && genlock_ref_present());
        EXPECT_EQ(genlock_ref_select(), 1u);
        EXPECT_EQ(standard(), "NTSC");
        EXPECT_EQ(pass(), "");
        // The forced update writes word 57 again although nothing has changed, and prints nothing.
        genlock_force_update();
        EXPECT_EQ(pass(), "S:57=1");

        board::connect_reference(1, 0);
        EXPECT_EQ(pass(), "Genlock : lost lock\nS:16=3 S:57=0");
        EXPECT_FALSE(genlock_is_locked() || genlock_ref_present());
    });
}

TEST_F(GenlockTest, StaysOffWithAReferenceOfAnotherRate) {
    run_ready([] {
        tav_reference_init();
        board::connect_reference(0, PAL);
        EXPECT_EQ(pass(),
                  "Genlock : PAL present on Ref 1\nGenlock : Disabled. Output rate doesn't match genlock "
                  "rate.\nS:57=0");
        EXPECT_EQ(pass(), "");
        EXPECT_TRUE(genlock_ref_present());
        EXPECT_FALSE(genlock_is_locked());
        // The values on both sides of each limit: 9566 to 12991 reads as PAL, and 9565 and 12992
        // as NTSC.
        for (const u32 measure : {9565, 9566, 12991, 12992}) {
            board::connect_reference(0, measure);
            pass();
            EXPECT_EQ(standard(), measure == 9566 || measure == 12991 ? "PAL" : "NTSC") << measure;
        }
        board::connect_reference(0, PAL);
        pass();
        board::connect_reference(0, 0);
        EXPECT_EQ(pass(), "Genlock : lost lock\nS:16=2 S:57=0");  // and no NTSC is announced
    });
}

TEST_F(GenlockTest, SynchronisesAnOutputAnewOnRequest) {
    run_ready([] {
        board::connect_reference(0, NTSC);
        pass();
        // A request for output 1 acts on register 0x8012 of both banks: 3 in one pass, 1 in the
        // next. The third pass is empty, so the request is used up.
        genlock_resync_request[1] = true;
        EXPECT_EQ(pass(), "Forcing Genlock re-sync on output 1\n0:0x8012=3 1:0x8012=3");
        EXPECT_EQ(pass(), "0:0x8012=1 1:0x8012=1");
        EXPECT_EQ(pass(), "");
    });
}

}  // namespace mv
