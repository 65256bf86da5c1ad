// A grid of short texts, which a driver fills. Its look is the theme's alone.
#pragma once
#include "layout/objects/object_font.h"
#include "layout/objects/object_types.h"
#include "layout/objects/short_text.h"

namespace mv {

class TableObj final : public GraphicsNode {
  public:
    static constexpr u32 TYPE = OBJECT_TABLE;
    static constexpr s32 MAX_COLUMNS = 5, MAX_ROWS = 14;
    using Cell = ShortText<16>;

    void reset() override {
        _fontSize = 1;
        clearData();
    }
    void clearData() override;
    u32 getTypeId() const override { return TYPE; }
    const char* getTypeName() const override { return "Table"; }
    bool isOpaque(const Rect& area) const override;
    void onEvent(const LayoutEvent& event) override;
    void update(u32, float) override {}
    void draw(const Rect& clip) override;
    NodeInfo* getProperties() override;
    void dump() const override;

    void setDimensions(s32 columns, s32 rows);  // from 1 up to their limits
    void setFontSize(u32 index);
    // A cell beyond the limits is ignored.
    void setCellChars(u32 column, u32 row, const u32* codes, u32 count);
    void setCellText(u32 column, u32 row, const char* text);
    const Cell& getCell(u32 column, u32 row) const { return _cells[row][column]; }

  private:
    struct Info : NodeInfo {
        u32 fontSize = 0;
        void writeJson(JsonWriter& writer) const override;
    };

    s32 _columns = 1, _rows = 1;
    u32 _fontSize = 1;
    Cell _cells[MAX_ROWS][MAX_COLUMNS];
    ObjectFont _font;
    Info _info;
};

}  // namespace mv
