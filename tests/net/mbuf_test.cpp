/*
 * Tests the pool of network buffers directly, without starting the network stack, and the Internet
 * checksum by itself. Buffers are filled by holding(), joined to chains, trimmed, copied, dumped
 * and freed, and the tests look at their fields and at the console. The pool has to be set up
 * first, so the buffer tests run inside run_with_pool().
 */
#include "net/mbuf.h"

#include "tests/support/card_test.h"
#include "tests/support/net/frames.h"

namespace mv {
namespace {

class MbufTest : public CardTest {
  protected:
    void run_with_pool(Body body) {
        run([&] {
            EXPECT_EQ(m_get(), nullptr) << "while the stack is idle";
            mbuf_init();
            body();
        });
    }
    // Holds up to 2000 bytes; for more, m_get_packet() returns null.
    static mbuf* holding(const Bytes& bytes) {
        mbuf* const m = m_get_packet(u32(bytes.size()));
        memcpy(mtod(m), bytes.data(), bytes.size());
        return m;
    }
};

TEST_F(MbufTest, ComeBackCleanInTheOrderOfTheirFreeing) {
    run_with_pool([] {
        EXPECT_EQ(m_get_packet(2001), nullptr);
        mbuf *first = holding("a"), *second = holding("b");
        second->m_flags = M_PKTHDR;
        // The two are freed as one chain. Freed buffers join the end of the free list, so the 254
        // untouched ones come out first, then second and first in the order of the chain.
        m_cat(second, first);
        m_freem(second);
        m_freem(nullptr);
        std::vector<mbuf*> all;
        while (mbuf* const m = m_get()) {
            all.push_back(m);
            EXPECT_TRUE(!m->m_next && !m->m_nextpkt && !m->m_len && !m->m_flags);
            // dtom() must find the buffer from its first data byte as well as from its last, at
            // 2015.
            EXPECT_TRUE(dtom(mtod(m)) == m && dtom(mtod(m) + 2015) == m);
        }
        ASSERT_EQ(all.size(), 256u);
        EXPECT_EQ(all[254], second);
        EXPECT_EQ(all[255], first);
    });
}

TEST_F(MbufTest, AreTrimmedAndCopiedWithinTheirLengths) {
    run_with_pool([] {
        // A positive count cuts from the front, a negative one from the back. A count of the whole
        // length or more empties the buffer without moving its start.
        const struct {
            s32 n, moved, left;
        } trims[] = {{3, 3, 2}, {5, 0, 0}, {9, 0, 0}, {-2, 0, 3}, {-10, 0, 0}};
        for (const auto& t : trims) {
            mbuf* const m = holding("abcde");
            const u8* const before = mtod(m);
            m_adj(m, t.n);
            EXPECT_EQ(mtod(m) - before, t.moved) << t.n;
            EXPECT_EQ(m->m_len, t.left) << t.n;
        }

        mbuf* const chain = holding("abc");
        for (const char* more : {"", "de", "fgh"}) m_cat(chain, holding(more));
        for (u32 offset = 0; offset <= 8; ++offset) {
            char copy[8] = {};
            // Asks for four bytes even near the end, where fewer are left: offset 6 gives "gh" and
            // offset 8 nothing. The zeros in copy end the string.
            m_copydata(chain, offset, 4, copy);
            EXPECT_EQ(copy, Bytes("abcdefgh").substr(offset, 4));
        }
    });
}

TEST_F(MbufTest, AreDumped) {
    run_with_pool([] {
        clear_console();
        m_dump("rx", holding(Bytes(32, 'a') + " b\x7F"));
        std::string full = "0000:";
        for (int i = 0; i < 16; ++i) full += " 6161";
        // A full row has 16 groups of five characters. The last row fills 8 of these 80, so 72
        // blanks and the 2 separating ones follow. The space and 0x7F both show as dots.
        EXPECT_EQ(lines().substr(lines().find(", 35 }")),
                  ", 35 }\n" + full + "  " + Bytes(32, 'a') + "\n0020: 2062 7f" + Bytes(74, ' ') + ".b.\n");
        // The dump stops after 256 bytes, with the row at 0x00e0.
        m_dump("long", holding(pattern(300)));
        EXPECT_TRUE(printed("00e0:") && !printed("0100:"));
    });
}

// The result is the folded sum, not its complement. An odd last byte counts as the high half of a
// word: 0x0102 + 0x0300 = 0x0402. The shifts start the data at odd and even addresses.
TEST(Checksum, IsThatOfRfc1071) {
    const std::pair<Bytes, u16> cases[] = {{"", 0},
                                           {"\1\2\3", 0x0402},
                                           {Bytes("\0\1\xF2\3\xF4\xF5\xF6\xF7", 8), 0xDDF2},
                                           {Bytes(2001, '\xFF'), 0xFF00}};
    for (const auto& [bytes, sum] : cases)
        for (const size_t shift : {0, 1, 2})
            EXPECT_EQ(in_cksum((Bytes(shift, 'x') + bytes).data() + shift, u32(bytes.size())), sum);
}

}  // namespace
}  // namespace mv
