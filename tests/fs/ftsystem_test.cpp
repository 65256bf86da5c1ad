/*
 * Checks the memory functions and the flash stream that FreeType is given here. The first two
 * tests call the memory functions directly, and the third loads a real face through them from the
 * flash. Where blocks are given back, the free memory measured at the start has to be there again
 * at the end.
 */
#include "fs/ftsystem.h"

#include FT_MODULE_H

#include <algorithm>
#include <cstring>

#include "board/chips/flash.h"
#include "board/door.h"
#include "fs/flash/flash.h"
#include "tests/support/host.h"
#include "tests/support/storage/power.h"
#include "zyk/memory/pmem.h"

namespace mv {
namespace {

using FtSystem = PowerTest;

TEST_F(FtSystem, BlocksComeZeroedGrowOnlyAndGoBackSpoiled) {
    run([] {
        const u32 memory = pmem_available();
        const auto all = [](const void* block, u32 from, u32 to, u8 value) {
            return std::all_of((const u8*)block + from, (const u8*)block + to,
                               [=](u8 b) { return b == value; });
        };
        // A size of 0 also yields a block of its own, which has to be freed like the others.
        void *const empty = ft_alloc(nullptr, 0), *const first = ft_alloc(nullptr, 5000);
        EXPECT_EQ(to_address(empty) % PAGE_BYTES, 32u);
        EXPECT_NE(empty, first);
        memset(first, 7, 5000);
        // The old size comes before the new one. Shrinking leaves the block in place, and the
        // refused growth in the next call leaves it usable, since its bytes are still copied
        // later.
        EXPECT_EQ(ft_realloc(nullptr, 5000, 10, first), first);
        EXPECT_EQ(ft_realloc(nullptr, 5000, 0x7FFF0000, first), nullptr);
        EXPECT_EQ(ft_alloc(nullptr, -1), nullptr);

        void* const grown = ft_realloc(nullptr, 5000, 9000, first);
        EXPECT_TRUE(all(grown, 0, 5000, 7) && all(grown, 5000, 9000, 0));
        // Growing moved the block and filled the old one with 0xFF. This has to be read before the
        // next ft_alloc, which gets the same place and clears it.
        EXPECT_TRUE(all(first, 0, 5000, 0xFF));
        void* const again = ft_alloc(nullptr, 5000);
        EXPECT_EQ(again, first);
        EXPECT_TRUE(all(again, 0, 5000, 0));
        for (void* block : {empty, grown, again}) ft_free(nullptr, block);
        EXPECT_EQ(pmem_available(), memory);
    });
}

TEST_F(FtSystem, FreeingTwiceStopsTheCard) {
    expect_panic("abort", [] {
        void* const block = ft_alloc(nullptr, 100);
        ft_free(nullptr, block);
        ft_free(nullptr, block);
    });
    EXPECT_TRUE(printed("*(p + 1) == (unsigned)p"));
}

TEST_F(FtSystem, AFaceIsReadFromTheFlashAndLeavesNothingBehind) {
    const std::string font = host("cat /usr/share/fonts/truetype/open-sans/OpenSans-Regular.ttf");
    run([&] {
        bf_init();
        flash_init(0xF0000000, 0x10000000);
        // The font lies bare at the start of the flash, with no archive around it, because the
        // stream reads the flash from offset 0.
        std::ranges::copy(font, board::flash_bytes());

        const u32 memory = pmem_available();
        ft_system_init();
        const FT_Library library = ft_library_new();
        FT_StreamRec stream = {};
        FT_Face face;
        ASSERT_EQ(FT_Stream_Open(&stream, "font"), 0);
        ASSERT_EQ(ft_open_face(library, &stream, &face), 0);
        EXPECT_STREQ(face->family_name, "Open Sans");
        EXPECT_EQ(FT_Set_Pixel_Sizes(face, 0, 100), 0);
        EXPECT_EQ(FT_Load_Char(face, 'H', FT_LOAD_RENDER), 0);
        EXPECT_NEAR(face->glyph->bitmap.rows, 71, 2);
        // The record has to be fetched while the face exists: FT_Done_Library destroys the face
        // but not the memory record, which needs its own call.
        const FT_Memory record = face->memory;
        FT_Done_Library(library);
        FT_Done_Memory(record);
        EXPECT_EQ(pmem_available(), memory);

        EXPECT_EQ(FT_Stream_Open(nullptr, "font"), 40);
        // Every descriptor can be opened here, which shows that the face's stream gave its own
        // back. After that none is left, and opening fails with 1.
        for (int n = 0; n < MAX_BF_FILE; ++n) EXPECT_EQ(FT_Stream_Open(&stream, "font"), 0);
        EXPECT_EQ(FT_Stream_Open(&stream, "font"), 1);
    });
}

}  // namespace
}  // namespace mv
