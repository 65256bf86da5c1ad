/*
 * Checks where a table draws its lines, header and texts, and which settings it accepts, cuts or
 * ignores. Dimensions and cells are given as column, then row.
 */
#include "layout/objects/table_obj.h"
#include "tests/layout/objects/object_test.h"

namespace mv {
namespace {

using Tables = ObjectTest;
constexpr Rect PLACE = {20, 10, 302, 121};

TEST_F(Tables, DrawTheirGridAndEachTextInItsCell) {
    run([] {
        set_theme(R"({"table": {"hdr_colour": "00FF0080", "bdr_colour": "FF000080", "bdr_width": 0,
                                "line_width": 3}})");
        TableObj* const table = add<TableObj>(1, PLACE);
        pass();
        EXPECT_EQ(ink(PLACE, Colour::GREEN), Rect{});

        table->setDimensions(3, 1);
        pass();
        // Two lines, 3 wide, at columns 119 and 219: the box runs from 119 to 221.
        EXPECT_EQ(bounds(PLACE, Colour::RED), (Rect{119, 10, 103, 121}));
        table->setDimensions(1, 4);
        pass();
        EXPECT_EQ(bounds(PLACE, Colour::RED), (Rect{20, 39, 302, 63}));
        EXPECT_EQ(bounds(PLACE, Colour::GREEN), (Rect{20, 10, 302, 29}));

        table->setDimensions(3, 4);
        table->setCellText(2, 1, "HH");
        pass();
        const Rect text = ink({222, 42, 100, 27});
        EXPECT_NEAR(text.x + text.w / 2, 270, 1);
        EXPECT_NEAR(text.y + text.h / 2, 55, 2);
        // The cell with column and row swapped stays empty.
        EXPECT_EQ(ink({122, 72, 97, 27}), Rect{});
    });
}

TEST_F(Tables, KeepWithinTheirLimitsAndRestWhileNothingChanges) {
    run([] {
        TableObj* const table = add<TableObj>(1, PLACE);
        // Becomes 1 column and 14 rows, so the later call with 1 and 14 changes nothing. Likewise
        // the text is cut to 16 characters, and the same 16 again are no change. Column 5 and row
        // 14 are just out of range, while cells outside the current dimensions still keep their
        // text.
        table->setDimensions(0, 99);
        table->setFontSize(3);
        table->setCellText(4, 12, "0123456789abcdefghij");
        pass();
        table->setCellText(4, 12, "0123456789abcdef");
        table->setDimensions(1, 14);
        table->setFontSize(3);
        table->setCellText(5, 0, "x");
        table->setCellText(0, 14, "x");
        EXPECT_FALSE(table->dirty);
        EXPECT_EQ(properties(table), R"({"props":{"font_size":3}})");
        EXPECT_EQ(dumped(table), "dim:       [1 14]\nfont size: 3\n");

        LayoutMgr::deleteObject(0, 1);
        // A new table under the old id must not inherit texts.
        EXPECT_EQ(add<TableObj>(1, PLACE)->getCell(4, 12).length, 0u);
    });
}

}  // namespace
}  // namespace mv
