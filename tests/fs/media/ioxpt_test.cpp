#include "fs/media/ioxpt.h"

#include "tests/support/card_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

TEST_F(CardTest, ARequestIsWaitedForWheneverItCompletes) {
    run([] {
        enum When { AT_START, BEFORE_PREPARE, BEFORE_WAIT, WHILE_WAITING };
        static When when;
        static constexpr ioxpt_bus_ops ops = {[](void*, ioxpt_req* req) {
            if (when == AT_START) ioxpt_complete(req);
            return 0;
        }};
        static ioxpt_bus bus{&ops, nullptr, {}};
        ioxpt_init();
        ASSERT_EQ(ioxpt_attach(&bus, nullptr), 0);
        for (const When w : {AT_START, BEFORE_PREPARE, BEFORE_WAIT, WHILE_WAITING}) {
            when = w;
            static ioxpt_req req;
            ASSERT_EQ(ioxpt_submit(&req), 0);
            if (w == BEFORE_PREPARE) ioxpt_complete(&req);
            ioxpt_wait_prepare(&req);
            if (w == BEFORE_WAIT) ioxpt_complete(&req);
            if (w == WHILE_WAITING)
                start_thread("driver", 10, [] {
                    sleep_ms(5);
                    ioxpt_complete(&req);
                });
            EXPECT_EQ(ioxpt_wait(&req), 0) << w;
        }
    });
}

TEST_F(CardTest, ListenersHearOfEveryDeviceThatComesOrGoes) {
    run([] {
        static ioxpt_bus buses[17];
        ioxpt_init();
        EXPECT_EQ(ioxpt_bus_exists(0), -1);
        for (int i = 0; i < 16; ++i) EXPECT_EQ(ioxpt_attach(&buses[i], nullptr), i);
        EXPECT_EQ(ioxpt_attach(&buses[16], nullptr), -1);

        procure_object heard[2];
        ioxpt_notify listeners[2];
        for (u32 i = 0; i < 2; ++i) {
            procure_object_init(&heard[i], 0);
            listeners[i].event = &heard[i];
            ioxpt_notify_register(&listeners[i]);
        }
        ioxpt_status status;
        ioxpt_unit_attached(&buses[3], 1);
        EXPECT_EQ(ioxpt_unit_status(3, 1, 0, &status), 0);
        EXPECT_TRUE(status.present && status.ready);
        EXPECT_EQ(ioxpt_unit_status(3, 1, 1, &status), 0);
        EXPECT_FALSE(status.present || status.ready);
        ioxpt_unit_detached(&buses[3], 1);
        EXPECT_EQ(ioxpt_unit_status(3, 1, 0, &status), 0);
        EXPECT_FALSE(status.present || status.ready);
        EXPECT_EQ(ioxpt_unit_status(16, 0, 0, &status), -1);
        EXPECT_EQ(heard[0].count, 2);
        EXPECT_EQ(heard[1].count, 2);
    });
}

}  // namespace
}  // namespace mv
