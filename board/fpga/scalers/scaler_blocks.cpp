/*
 * Stands in for the scaler registers of the FPGA banks: writes gather settings and uploads in a
 * Block, and runs file copies of them as pages instead of moving pixels. scaler_take_input stores
 * a frame with its input pipeline under that pipeline's write address. A kick then looks up a page
 * by the reader's read address and files the result under the output scaler's write address, from
 * where scaler_output_page hands it out. Input and output meet only through equal port addresses
 * in one bank's input memory. fpga_scalers has to build a bank's blocks before they can be
 * written, kicked or given a frame.
 */
#include "board/fpga/scalers/scaler_blocks.h"

#include "board/fpga/fpga.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_interrupts.h"
#include "board/fpga/fpga_rules.h"
#include "board/processor/clock.h"

namespace board {
namespace {

using namespace field;

// ---- How they are built

// Slots hold the output scalers, then as many multiplexers, then the thumbnail scaler if there is room.
constexpr uint32_t FIRST_INPUT = 0x38000, INPUT_STRIDE = 0x400;
// Sixteen slots of 0x800 end at 0x20000, below FIRST_INPUT; block_at relies on that order to tell
// slots from inputs.
constexpr uint32_t FIRST_SLOT = 0x18000, SLOT_STRIDE = 0x800, SLOTS = 16;
constexpr uint32_t HAS_THUMBNAIL_SCALER = 280;  // a register of the bank

// Block uses the kind as an index into builds, so both must keep the same order.
enum Kind { INPUT, OUTPUT, MULTIPLEXER, THUMBNAIL };

// The coefficient memory ends with one record of PARAMETER_WORDS for each pipeline, starting at
// first_parameter. An output scaler thus has 4096 + 6 * 8 = 4144 words.
struct Build {
    unsigned pipelines;
    uint32_t ports, stages, page_shifts;
    unsigned write_burst_pixels;
    uint32_t first_parameter;  // among the coefficients
};
// clang-format off
constexpr Build builds[] = {
    {1, 0x020A000B, 0xDD02892C, 0x00110011, BURST_PIXELS,         512},
    {6, 0x020A00DD, 0xDD028F3C, 0x00110012, WINDOW_BURST_PIXELS, 4096},
    {6, 0x020A00DD, 0xDD028F3C, 0x00110012, WINDOW_BURST_PIXELS, 4096},
    {6, 0x020A00DD, 0xDD028F3C, 0x00110011, BURST_PIXELS,        4096},
};
// clang-format on

bool dma_uploads;

// Registers that are not listed read 0.
void show_build(RuleRegisters& bank, uint32_t base, const Build& build) {
    const std::pair<uint32_t, uint32_t> registers[] = {
        {0, 1},  // version
        {1, build.ports},
        {2, 0x00080100},  // widths of the memory
        {3, 0x01000100},  // and of its ports
        {4, LENGTH << 16 | LENGTH},
        {5, 32},  // address bits
        {7, build.stages},
        {8, 0x20402020},               // the largest grid of cells and the largest character
        {11, 128 | dma_uploads << 8},  // characters in a font
        {12, build.page_shifts},
        {13, BURST_PIXELS << 16 | build.write_burst_pixels},
        {15, 0xFCF50808},  // filters: 8 taps, 32 phases, a gain of 8192
        {16, dma_uploads},
    };
    for (const auto& [index, value] : registers) bank.show(base + index, value);
}

// ---- A block

enum Written : uint32_t { CELL = 1, GLYPH_LINE = 3, LIST_LENGTH = 4, KICK = 5, PORTS = 6, COEFFICIENT = 8 };
enum Port : uint64_t { READ_PORT = 1, WRITE_PORT = 2 };
// Pipeline p has its register k at 32 + 32 * p + k. Six pipelines end at 223, clear of the rows
// for transfers, which start at 360.
constexpr uint32_t FIRST_PIPELINE = 32;

// The address of a transfer advances, so each upload register has a row of others that stand for it.
uint32_t without_dma_rows(uint32_t r) {
    // Register 400, for instance, lies in the first row and is treated as CELL. The address inside
    // the block's memory comes from the value written, not from the place in the row.
    constexpr struct {
        uint32_t first, last, stands_for;
    } rows[] = {{360, 487, CELL}, {489, 616, GLYPH_LINE}, {618, 873, COEFFICIENT}};
    for (const auto& row : rows)
        if (r >= row.first && r <= row.last) return row.stands_for;
    return r;
}

// Members are initialised in the order of their declaration: build needs kind, and pipelines needs
// build. The event keeps a pointer to its block, so a block has to stay where it was made;
// fpga_scalers allocates each one and the banks hold only pointers.
struct Block {
    Block(Kind k, unsigned bank_number, unsigned n) : kind(k), bank(bank_number), number(n) {}

    void write(uint32_t r, uint64_t value);
    void upload(std::shared_ptr<OsdMemory> Pipeline::*which, uint32_t address, uint32_t word);
    void upload_coefficient(uint32_t address, uint32_t word);
    void kick();
    void run(unsigned pipeline) const;
    uint32_t base() const {
        return kind == INPUT ? FIRST_INPUT + number * INPUT_STRIDE : FIRST_SLOT + number * SLOT_STRIDE;
    }

    const Kind kind;
    const Build& build = builds[kind];
    const unsigned bank, number;  // of its input or slot
    uint64_t list_length = 0, ports = 0;
    std::vector<Pipeline> pipelines{build.pipelines};
    std::vector<uint32_t> coefficients;
    // Looked at when the event fires, not at the kick, so a change in between still counts.
    bool withholds_interrupt = false;
    Event done{[this] {
        if (!withholds_interrupt) fpga_scaler_interrupt(fpga_registers(bank), number);
    }};
};

struct Bank {
    std::vector<Block*> inputs, slots;
    std::unordered_map<uint32_t, InputPage> input_memory;  // by port address
    std::unordered_map<uint32_t, OutputPage> frame_memory;
};
// The number must be 0 or 1. The banks are made at the first call and not destroyed, so references
// to them last as long as the program.
Bank& bank_of(unsigned number) {
    static auto* const banks = new Bank[2];
    return banks[number];
}

void Block::write(uint32_t r, uint64_t value) {
    // An upload carries its address in the upper half and the word in the lower. The address
    // itself has the pipeline above bit 16: 0x0002000500000041 written to CELL puts 0x41 into cell
    // 5 of pipeline 2.
    const uint32_t address = value >> 32, word = uint32_t(value);
    switch (without_dma_rows(r)) {
        case CELL:
            return upload(&Pipeline::cells, address, word);
        case GLYPH_LINE:
            return upload(&Pipeline::font, address, word);
        case COEFFICIENT:
            return upload_coefficient(address, word);
        case LIST_LENGTH:
            list_length = value;
            return;
        case PORTS:
            ports = value;
            return;
        case KICK:
            return kick();
    }
    // Register 74 gives p = 42 / 32 = 1 and k = 74 % 32 = 10, the read address of pipeline 1. For
    // a register below 32 that has no case above, the subtraction wraps to a huge p, and the write
    // is dropped like one beyond the last pipeline.
    const uint32_t p = (r - FIRST_PIPELINE) / PIPELINE_REGISTERS;
    if (p < pipelines.size()) pipelines[p].registers[r % PIPELINE_REGISTERS] = value;
}

void Block::upload(std::shared_ptr<OsdMemory> Pipeline::*which, uint32_t address, uint32_t word) {
    const uint32_t p = address >> 16, index = address & 0xFFFF;
    if (p >= pipelines.size() || index >= std::tuple_size_v<OsdMemory>) return;
    std::shared_ptr<OsdMemory>& memory = pipelines[p].*which;
    if (!memory) memory = std::make_shared<OsdMemory>();
    // Leaving before the copy below lets repeated uploads of the same characters go on sharing one
    // memory with the pages.
    if ((*memory)[index] == word) return;
    // Somebody else, such as a page, holds this memory too. Writing into it would change captions
    // that were already delivered, so the pipeline moves to a copy of its own.
    if (memory.use_count() > 1) memory = std::make_shared<OsdMemory>(*memory);
    (*memory)[index] = word;
}

void Block::upload_coefficient(uint32_t address, uint32_t word) {
    // The first upload gives the memory its full size, filled with zeros; later calls leave the
    // size as it is.
    coefficients.resize(build.first_parameter + build.pipelines * PARAMETER_WORDS);
    if (address >= coefficients.size()) return;
    coefficients[address] = word;
    if (address < build.first_parameter) return;
    // A parameter is kept twice: above for scaler_uploads, here for the pages. In an output scaler
    // address 4107 gives n = 11, which is parameter 3 of pipeline 1.
    const uint32_t n = address - build.first_parameter;
    pipelines[n / PARAMETER_WORDS].parameters[n % PARAMETER_WORDS] = word;
}

// The pages are complete at once; only the interrupt takes its time.
void Block::kick() {
    // Inputs run when a frame arrives, in scaler_take_input.
    if (kind == INPUT) return;
    // Entry n of the list is in the LISTED field of pipeline n, whichever pipeline it names. With
    // a length of 2 and entries 3 and 1, pipeline 3 runs before pipeline 1. The field can hold up
    // to 31, hence the second check.
    for (unsigned entry = 0; entry < list_length && entry < pipelines.size(); ++entry)
        if (const unsigned p = pipelines[entry][LISTED]; p < pipelines.size()) run(p);
    // A kick while the event is pending adds no second interrupt. The interrupt also comes when
    // the list was empty or a port was off.
    if (kind == OUTPUT && !done.scheduled()) done.in(TICKS_PER_MS);
}

// A multiplexer only reads. The rest is done by its output scaler, in the other bank.
void Block::run(unsigned p) const {
    const FpgaDesign& design = fpga_design();
    // With two banks of four scalers, slot 5 of bank 0 is multiplexer 1 and feeds output scaler 1
    // of bank 1.
    const Block& scaler =
        kind == MULTIPLEXER ? *bank_of(design.banks - 1 - bank).slots[number - design.scalers] : *this;
    if (!(ports & READ_PORT) || !(scaler.ports & WRITE_PORT)) return;

    // Reader and scaler use the same pipeline number, which is in range for both because
    // multiplexers and output scalers have equally many pipelines.
    OutputPage page{{}, pipelines[p], scaler.pipelines[p], scaler.build.write_burst_pixels};
    const auto& input_memory = bank_of(bank).input_memory;
    // The input page is copied, so a later frame at the same address does not alter this output
    // page. If nothing is found there, the page is still filed, without a source.
    if (const auto found = input_memory.find(page.reader[READ_ADDRESS]); found != input_memory.end())
        page.source = found->second;
    // Thumbnails become real bytes in the bank's memory and leave no entry in frame_memory.
    if (kind == THUMBNAIL) return write_page_bytes(page, {fpga_memory(bank).memory(), FPGA_MEMORY_BYTES});
    bank_of(scaler.bank).frame_memory.insert_or_assign(page.scaler[WRITE_ADDRESS], page);
}

// An index that belongs to no block makes at() throw.
Block& block_at(unsigned bank, uint32_t index) {
    if (index >= FIRST_INPUT) return *bank_of(bank).inputs.at((index - FIRST_INPUT) / INPUT_STRIDE);
    return *bank_of(bank).slots.at((index - FIRST_SLOT) / SLOT_STRIDE);
}

void write_block(RuleRegisters& bank, uint32_t index, uint64_t value) {
    Block& block = block_at(bank.number, index);
    block.write(index - block.base(), value);
}

void show_builds(RuleRegisters& registers) {
    const Bank& bank = bank_of(registers.number);
    for (const auto& blocks : {bank.inputs, bank.slots})
        for (const Block* block : blocks) show_build(registers, block->base(), block->build);
}

}  // namespace

// Meant to run once for each bank, since every call appends blocks. A block's number is its
// position: with four scalers, slots 0 to 3 are output scalers, 4 to 7 multiplexers and 8 the
// thumbnail scaler.
void fpga_scalers(RuleRegisters& registers) {
    const FpgaDesign& design = fpga_design();
    if (registers.number >= design.banks) return;
    Bank& bank = bank_of(registers.number);
    const auto add = [&](std::vector<Block*>& blocks, Kind kind, unsigned count) {
        while (count--) blocks.push_back(new Block(kind, registers.number, blocks.size()));
    };
    // Eight scalers and eight multiplexers fill the 16 slots, so only a smaller design has a
    // thumbnail scaler.
    const bool thumbnails = 2 * design.scalers < SLOTS;
    add(bank.inputs, INPUT, design.inputs);
    add(bank.slots, OUTPUT, design.scalers);
    add(bank.slots, MULTIPLEXER, design.scalers);
    add(bank.slots, THUMBNAIL, thumbnails);

    if (registers.number == 0) registers.add({{HAS_THUMBNAIL_SCALER, thumbnails}});
    registers.add_range({FIRST_INPUT, 0, write_block}, bank.inputs.size() * INPUT_STRIDE);
    registers.add_range({FIRST_SLOT, 0, write_block}, bank.slots.size() * SLOT_STRIDE);
    show_builds(registers);
}

void scaler_take_input(unsigned bank, unsigned input, const InputFrame& frame) {
    const Block& block = *bank_of(bank).inputs[input];
    // An input delivers nothing until its write port is on and its list is not empty. It has a
    // single pipeline, so the entry in the list is not consulted.
    if (!(block.ports & WRITE_PORT) || !block.list_length) return;
    bank_of(bank).input_memory[block.pipelines[0][WRITE_ADDRESS]] = {frame, block.pipelines[0]};
}

// The pointer stays good because entries are not erased, but the next run to that address
// overwrites what it points to.
const OutputPage* scaler_output_page(unsigned bank, uint32_t address) {
    const auto& memory = bank_of(bank).frame_memory;
    const auto found = memory.find(address);
    return found == memory.end() ? nullptr : &found->second;
}

// Banks that exist already show their build again; one built later picks up the flag in
// fpga_scalers.
void scalers_offer_dma_uploads() {
    dma_uploads = true;
    for (const unsigned bank : {0, 1})
        if (!bank_of(bank).slots.empty()) show_builds(fpga_registers(bank));
}

void scaler_withhold_interrupt(unsigned bank, unsigned output_scaler, bool withhold) {
    bank_of(bank).slots.at(output_scaler)->withholds_interrupt = withhold;
}

// A memory that was never allocated is given out as zeros, so it compares equal to one that was
// filled with zeros.
ScalerUploads scaler_uploads(unsigned bank, uint32_t first_register) {
    const Block& block = block_at(bank, first_register);
    ScalerUploads uploads{block.coefficients, {}, {}};
    for (const Pipeline& pipeline : block.pipelines) {
        uploads.cells.push_back(pipeline.cells ? *pipeline.cells : OsdMemory{});
        uploads.fonts.push_back(pipeline.font ? *pipeline.font : OsdMemory{});
    }
    return uploads;
}

}  // namespace board
