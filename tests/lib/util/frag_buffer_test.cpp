/*
 * Puts messages together from numbered fragments and takes them out when complete. The total given
 * with a fragment is the length of the message in bytes, not the number of fragments.
 */
#include "lib/util/containers/frag_buffer.h"

#include <gtest/gtest.h>

#include <string>

namespace mv {
namespace {

struct FragBuffer : testing::Test {
    frag_buffer b;
    u8 storage[10] = {};

    // The buffer is told of 8 bytes, while the storage has 10, so a write past the limit can be
    // seen.
    FragBuffer() { frag_buffer_init(&b, 3, 8, storage); }
    void add(u32 id, u32 index, u32 total, const std::string& data) {
        frag_buffer_add(&b, id, index, total, u32(data.size()), data.data());
    }
    std::string take() {
        u32 length = 0;
        u8* data = nullptr;
        return frag_buffer_take(&b, &length, &data) ? std::string(data, data + length) : "nothing";
    }
};

TEST_F(FragBuffer, GivesACompleteMessageOnce) {
    EXPECT_EQ(take(), "nothing");
    add(5, 0, 6, "ab");
    add(5, 1, 6, "cd");
    EXPECT_EQ(take(), "nothing");
    add(5, 2, 6, "ef");
    EXPECT_EQ(take(), "abcdef");
    EXPECT_EQ(take(), "nothing");
}

TEST_F(FragBuffer, DropsWhatIsOutOfOrder) {
    add(5, 0, 6, "ab");
    add(5, 2, 6, "ef");
    add(5, 1, 6, "cd");
    add(6, 1, 6, "xy");  // of a message that did not begin
    EXPECT_EQ(take(), "nothing");
    // Fragment 2 was dropped when it came before 1, so it has to be sent again. The stray fragment
    // of message 6 did not disturb message 5.
    add(5, 2, 6, "ef");
    EXPECT_EQ(take(), "abcdef");
}

TEST_F(FragBuffer, OlderMessagesAreThoseOfARestartedSender) {
    add(5, 0, 2, "ab");
    // Message 2 is three behind 5 and is ignored. Message 1 is four behind and starts afresh.
    add(2, 0, 2, "cd");
    EXPECT_EQ(take(), "ab");
    add(1, 0, 2, "ef");
    EXPECT_EQ(take(), "ef");
}

TEST_F(FragBuffer, RefusesWhatDoesNotFit) {
    add(1, 0, 9, "123456789");
    EXPECT_EQ(take(), "nothing");
    add(2, 0, 9, "12345");
    // The total of 9 is refused even though each fragment would fit by itself.
    add(2, 1, 9, "6789");
    EXPECT_EQ(take(), "nothing");
    add(3, 0, 8, "12345");
    add(3, 1, 8, "678");
    EXPECT_EQ(take(), "12345678");
    EXPECT_EQ(storage[8], 0);
}

}  // namespace
}  // namespace mv
