// The start of a scaler, and the decoder and the packer over the register map.
#include "scaler/api/mv_scaler_top.h"

#include <assert.h>

#include "scaler/api/mv_scaler_fields.h"
#include "scaler/api/mv_scaler_messages.h"

namespace mv {

using namespace scaler_fields;
using MVScalerTopConsts::MAX_PIPELINES;

// ---- Configuration

void MVScalerTop::init() {
    // A version of 0 counts as no answer. The configuration is then not taken over and
    // `m_initDone` is not set here, so the assertions on it guard the later calls.
    Config config;
    readConfiguration(&config);
    if (scaler_require(config.Version != 0, "Scaler interface not responding!")) setConfiguration(&config);
}

u32 MVScalerTop::read(Member<Config> member) {
    const ConfigField& field = row_of(CONFIG_FIELDS, member);
    const u32 bits = low_bits(u32(readReg(field.reg) >> field.position), field.width);
    // A flag is compared with 1 and takes no bias; a number gets its bias after the cut to its
    // width.
    return member.flag ? bits == 1 : bits + field.bias;
}

void MVScalerTop::readConfiguration(Config* out) {
    for (const ConfigField& field : CONFIG_FIELDS) field.member.set(*out, read(field.member));
}

void MVScalerTop::setConfiguration(const Config* c) {
    m_config = *c;
    // These derived values serve `bitsOf` and the check of pipeline indexes, so they must be
    // renewed whenever `m_config` changes.
    m_maxPipeline = calcMaxPipeline(c);
    m_charWinHBits = ceilLog2(c->MaxCharWinWidth);
    m_charWinVBits = ceilLog2(c->MaxCharWinHeight);
    m_fontHBits = ceilLog2(c->MaxCharWidth);
    m_fontVBits = ceilLog2(c->MaxCharHeight);
    m_pipelineBits = ceilLog2(MAX_PIPELINES);
    m_initDone = true;
}

u32 MVScalerTop::calcMaxPipeline(const Config* c) {
    // The result is the highest index, not a count: 0 for a single pipeline, 1 for now and next, 3
    // for a depth of 4. Having both features is reported and leaves index 0 only.
    if (!c->IncPipeline) return c->IncNowNext ? 1 : 0;
    return scaler_require(!c->IncNowNext, "Invalid Pipeline Configuration!") ? c->PipelineDepth - 1 : 0;
}

u32 MVScalerTop::ceilLog2(u32 v) {
    // Rounds up: 5 and 8 both give 3, while 0 and 1 give 0. The limit of 31 keeps the shift
    // defined.
    u32 n = 0;
    while (n < 31 && 1u << n < v) ++n;
    return n;
}

bool MVScalerTop::isSameConfiguration(const Config* a, const Config* b) {
    // Copying these two members from `b` first takes them out of the comparison.
    Config compared = *a;
    compared.IncOutputFIFO = b->IncOutputFIFO;
    compared.OSDBeforeScale = b->OSDBeforeScale;
    return compared == *b;
}

bool MVScalerTop::getSameConfiguration(const Config* c) const {
    assert(m_initDone);
    return isSameConfiguration(c, &m_config);
}

// ---- Pipelines

bool MVScalerTop::inBounds(u32 p) {
    return scaler_require(p < MAX_PIPELINES, "Pipeline index out of bounds!");
}

bool MVScalerTop::accepts(u32 p) const {
    if (!inBounds(p)) return false;
    // This only warns: an index below `MAX_PIPELINES` is accepted even if the configuration lacks
    // that pipeline.
    if (!isPipelineSupported(p)) scaler_warning("Pipeline index is not supported by configuration!");
    return true;
}

bool MVScalerTop::maySet(u32 p) const {
    assert(getInitDone());
    return accepts(p);
}

bool MVScalerTop::mayCompare(u32 p) const {
    assert(m_initDone);
    return accepts(p);
}

const Shadow& MVScalerTop::shown(u32 p) const {
    // An index out of bounds yields this blank shadow, so callers always get a valid reference.
    static constexpr Shadow ZEROS;
    return inBounds(p) ? m_shadow[p] : ZEROS;
}

u32 MVScalerTop::bitsOf(u32 size) const {
    switch (size) {
        // clang-format off
        case H:           return m_config.HLengthBits;
        case V:           return m_config.VLengthBits;
        case SAMPLE:      return m_config.SampleWidth;
        case TWO_SAMPLES: return 2 * m_config.SampleWidth;
        case VID_IN_H:    return m_config.VidInHLengthBits;
        case CHAR_WIN_H:  return m_charWinHBits;
        case CHAR_WIN_V:  return m_charWinVBits;
        case FONT_H:      return m_fontHBits;
        case FONT_V:      return m_fontVBits;
        // One bit more than an index needs.
        case LIST_ENTRY:  return m_pipelineBits + 1;
        default:          return size;
            // clang-format on
    }
}

u64 MVScalerTop::pack(const Shadow& shadow, u32 k) const {
    u64 value = 0;
    for (const PipelineField& field : PIPELINE_FIELDS) {
        if (field.reg != k) continue;
        const u32 position = bitsOf(field.position);
        // Each value is cut to its width so that it cannot spill into its neighbour. With 12
        // length bits, CropHLeft 0x10 and CropHRight 0x700 make 0x700010. A shift by 64 or more
        // would be undefined, so such a field is left out.
        if (position < 64) value |= u64(low_bits(field.member.get(shadow), bitsOf(field.width))) << position;
    }
    return value;
}

void MVScalerTop::set(u32 p, std::initializer_list<Field> fields, std::initializer_list<u32> values) {
    if (!maySet(p)) return;
    const Field* next = fields.begin();
    // All values reach the shadow before the first write, because `pack` builds whole registers
    // from it. Values pair with fields by order, and there must not be more of them than fields.
    for (u32 value : values) next++->set(m_shadow[p], value);

    u32 written = NO_REGISTER;
    for (const Field& field : fields) {
        const u32 k = row_of(PIPELINE_FIELDS, field).reg;
        // Neighbours in the list that share a register cost one write, so keep them together; the
        // list's order is also the order of the writes.
        if (k != written) writeReg(pipelineReg(p, k), pack(m_shadow[p], k));
        written = k;
    }
}

}  // namespace mv
