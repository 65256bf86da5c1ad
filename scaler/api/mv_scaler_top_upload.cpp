// What fills a scaler's memories: the OSD's cells and fonts, and the filters with their parameters.
// An entry is an address and a data word. A wide bus takes both as one word, a narrow one in turn.
#include <assert.h>

#include "scaler/api/mv_scaler_fields.h"
#include "scaler/api/mv_scaler_top.h"

namespace mv {

using namespace MVScalerTopConsts;
using scaler_fields::low_bits;

namespace {

struct Entry {
    u32 address, data;

    // The cast comes first because shifting a 32-bit value by 32 is undefined. Address 0x20005
    // with data 0x41 becomes 0x0002000500000041.
    u64 wide() const { return u64(address) << 32 | data; }
};

struct Memory {
    u32 data_reg;  // a narrow bus writes the address to the register before it
    u32 dma_reg, dma_chunk;
    // Sizes the stack arrays of the block senders, so a count must not exceed it. A full font
    // block of 4096 entries takes 32 KiB on a wide bus and 64 KiB for DMA on a narrow one.
    u32 block_size;  // entries
};
constexpr Memory CELLS{1, 360, 128, OSD_MAX_CELLS};
constexpr Memory FONT{3, 489, 128, OSD_MAX_FONT_WORDS};
constexpr Memory COEFFICIENTS{8, 618, 256, MAX_COEF_BLOCK};

void send_narrow(MVScalerTop& scaler, const Memory& memory, Entry entry) {
    scaler.writeReg(memory.data_reg - 1, entry.address);
    scaler.writeReg(memory.data_reg, entry.data);
}

template <Memory M>
void send_wide_block(MVScalerTop& scaler, bool dma, u32 count, auto entry) {
    assert(count <= M.block_size);
    u64 words[M.block_size];
    for (u32 i = 0; i < count; ++i) words[i] = entry(i).wide();
    if (dma) {
        scaler.dmaWriteMVScalerBlock(M.dma_reg, count, words, M.dma_chunk);
    } else {
        scaler.writeRegFifo(M.data_reg, count, words);
    }
}

template <Memory M>
void send_narrow_block(MVScalerTop& scaler, bool dma, u32 count, auto entry) {
    assert(count <= M.block_size);
    // Generic because the element type differs between DMA and registers. Entry i takes slots 2i
    // and 2i + 1, address before data, so entry 3 lands in 6 and 7.
    auto fill = [&](auto& words) {
        for (u32 i = 0; i < count; ++i) {
            words[2 * i] = entry(i).address;
            words[2 * i + 1] = entry(i).data;
        }
    };
    if (dma) {
        u64 words[2 * M.block_size];  // DMA moves nothing narrower
        fill(words);
        scaler.dmaWriteMVScalerBlock(M.dma_reg, 2 * count, words, M.dma_chunk);
    } else {
        u32 words[2 * M.block_size];
        fill(words);
        // Starts at the address register, as the words begin with an address: for fonts that is
        // register 2. The length counts words, two per entry.
        scaler.writeRegBlock(M.data_reg - 1, 2 * count, words, 1);
    }
}

// The pipeline sits above bit 15, and the mask keeps a large address from spilling into it:
// pipeline 2, address 5 gives 0x20005.
Entry osd_entry(u32 p, u32 address, u32 data) { return {p << 16 | (address & 0xFFFF), data}; }

// clang-format off
void check_not_empty(u32 addr_max) { assert(addr_max>0); }
// clang-format on

auto cell_entries(u32 p, u32 count, const char* codes, const char* colours) {
    check_not_empty(count);
    // The code takes bits 0 to 6 and the colour bits 7 to 9: code 0x41 with colour 5 gives 0x2C1.
    // The masks also drop the sign bits of a negative char.
    return [=](u32 i) { return osd_entry(p, i, (codes[i] & 0x7F) | (colours[i] & 7) << 7); };
}

auto font_entries(u32 p, u32 lines, const u32* data) {
    check_not_empty(lines);
    return [=](u32 i) { return osd_entry(p, i / lines * OSD_MAX_FONT_VSIZE + i % lines, data[i]); };
}

auto coefficient_entries(u32 addr, const s16* luma, const s16* chroma, u32 width) {
    return [=](u32 i) {
        // Chroma lies above luma in one data word: at width 10, chroma 3 and luma 5 make 3077.
        // Both share 32 bits, so width can be at most 16.
        return Entry{addr + i, low_bits(chroma[i], width) << width | low_bits(luma[i], width)};
    };
}

}  // namespace

// ---- Cells

void MVScalerTop::writeOSDCharData(u32 p, u32 addr, u32 data) {
    assert(getInitDone());
    getWideCPUBus() ? writeOSDCharData64(p, addr, data) : writeOSDCharData32(p, addr, data);
}
void MVScalerTop::writeOSDCharData64(u32 p, u32 addr, u32 data) {
    writeReg(CELLS.data_reg, osd_entry(p, addr, data).wide());
}
void MVScalerTop::writeOSDCharData32(u32 p, u32 addr, u32 data) {
    send_narrow(*this, CELLS, osd_entry(p, addr, data));
}

void MVScalerTop::writeOSDCharBlock(u32 p, u32 count, const char* codes, const char* colours) {
    assert(getInitDone());
    getWideCPUBus() ? writeOSDCharBlock64(p, count, codes, colours)
                    : writeOSDCharBlock32(p, count, codes, colours);
}
void MVScalerTop::writeOSDCharBlock64(u32 p, u32 count, const char* codes, const char* colours) {
    send_wide_block<CELLS>(*this, getOSDUploadDma(), count, cell_entries(p, count, codes, colours));
}
void MVScalerTop::writeOSDCharBlock32(u32 p, u32 count, const char* codes, const char* colours) {
    send_narrow_block<CELLS>(*this, getOSDUploadDma(), count, cell_entries(p, count, codes, colours));
}

// ---- Fonts

void MVScalerTop::writeOSDFontData(u32 p, u32 addr, u32 data) {
    assert(getInitDone());
    getWideCPUBus() ? writeOSDFontData64(p, addr, data) : writeOSDFontData32(p, addr, data);
}
void MVScalerTop::writeOSDFontData64(u32 p, u32 addr, u32 data) {
    writeReg(FONT.data_reg, osd_entry(p, addr, data).wide());
}
void MVScalerTop::writeOSDFontData32(u32 p, u32 addr, u32 data) {
    send_narrow(*this, FONT, osd_entry(p, addr, data));
}

void MVScalerTop::writeOSDFontBlock(u32 p, u32 lines, u32 chars, const u32* data) {
    assert(getInitDone());
    getWideCPUBus() ? writeOSDFontBlock64(p, lines, chars, data) : writeOSDFontBlock32(p, lines, chars, data);
}
void MVScalerTop::writeOSDFontBlock64(u32 p, u32 lines, u32 chars, const u32* data) {
    send_wide_block<FONT>(*this, getOSDUploadDma(), chars * lines, font_entries(p, lines, data));
}
void MVScalerTop::writeOSDFontBlock32(u32 p, u32 lines, u32 chars, const u32* data) {
    send_narrow_block<FONT>(*this, getOSDUploadDma(), chars * lines, font_entries(p, lines, data));
}

// ---- Filters

void MVScalerTop::writeCoefBlock(u32 addr, const s16* luma, const s16* chroma, u32 count, u32 width) {
    assert(getInitDone());
    getWideCPUBus() ? writeCoefBlock64(addr, luma, chroma, count, width)
                    : writeCoefBlock32(addr, luma, chroma, count, width);
}
void MVScalerTop::writeCoefBlock64(u32 addr, const s16* luma, const s16* chroma, u32 count, u32 width) {
    // Coefficient blocks go by DMA whatever getOSDUploadDma says.
    send_wide_block<COEFFICIENTS>(*this, true, count, coefficient_entries(addr, luma, chroma, width));
}
void MVScalerTop::writeCoefBlock32(u32 addr, const s16* luma, const s16* chroma, u32 count, u32 width) {
    send_narrow_block<COEFFICIENTS>(*this, true, count, coefficient_entries(addr, luma, chroma, width));
}

void MVScalerTop::writeFilter(u32 addr, const s16* luma, const s16* chroma, u32 count) {
    // This way takes at most MAX_COEF_BLOCK entries, so a longer filter has to be split by the
    // caller. The loop below has no such limit, and a count of 0 writes nothing there.
    if (getDmaUserProgram()) return writeCoefBlock(addr, luma, chroma, count, getFiltCoefWidth());
    const auto entry = coefficient_entries(addr, luma, chroma, getFiltCoefWidth());
    for (u32 i = 0; i < count; ++i) writeReg(COEFFICIENTS.data_reg, entry(i).wide());
}

void MVScalerTop::writeParameter(u32 addr, u32 word) {
    // Even with the DMA program this is a plain register write; only the register changes, 618
    // instead of 8.
    writeReg(getDmaUserProgram() ? COEFFICIENTS.dma_reg : COEFFICIENTS.data_reg, Entry{addr, word}.wide());
}

}  // namespace mv
