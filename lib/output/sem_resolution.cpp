#include "lib/output/sem_resolution.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

// clang-format off
static constexpr token_t resolutions[] = {  // with their rasters
    {0, "XGA"},         {1, "SXGA"},             {2, "UXGA"},         {3, "QXGA"},         {4, "WXGA"},
    {5, "720P_60"},     {6, "720P_50"},          {7, "480P"},         {8, "1080I"},        {9, "768x1024"},
    {10, "1366x768"},   {11, "768x1366"},        {12, "576P"},        {13, "1280x1280"},   {14, "2048x768"},
    {15, "1920x1024"},  {16, "1080P_60"},        {17, "1080P_50"},    {18, "BARCO_XGA"},   {19, "BARCO_SXGA"},
    {20, "SXGA_PLUS"},  {21, "WUXGA"},           {22, "SONY_WXGA60"}, {23, "SONY_WXGA50"}, {24, "1080X1920"},
    {25, "1050X1400"},  {26, "BARCO_SXGA_PLUS"}, {27, "1440X1440"},   {28, "720X1280"},    {29, "1400X1366"},
};
// clang-format on

static int raster_of(const char* name) {
    return Semantics::findName(name, resolutions, std::size(resolutions));
}

// ---- The text

bool SemResolution::inResolution() { return depth && !strcmp(currentContext()->type, "Resolution"); }

void SemResolution::contextPush() {
    const u32 outside = depth;
    Semantics::contextPush();
    if (depth == outside || !inResolution()) return (void)puts("Entering invalid context");
    kprintf("Modifiying resolution %s\n", currentContext()->name);
    getProperties(currentContext()->name);
}

void SemResolution::assign() {
    if (!currentContext()) return (void)puts("Trying to assign a value with no context");
    const char* const value = popToken();
    popToken();
    const char* const name = popToken();
    if (!name) return;
    kprintf("ASSIGN %s = %s\n", name, value);
    if (!inResolution()) return (void)puts("Invalid context for assignment");
    setField(name, value);
}

void SemResolution::contextPop() {
    if (inResolution()) {
        kprintf("Committing changes to resolution %s\n", currentContext()->name);
        commitProperties(currentContext()->name);
    } else {
        puts("Leaving invalid context");
    }
    Semantics::contextPop();
}

// ---- The working copy

void SemResolution::getProperties(const char* resolution) {
    const int index = raster_of(resolution);
    if (index < 0)
        return (void)kprintf("Invalid resolution %s, not retrieving current properties\n", resolution);
    kprintf("Getting properties for resolution %s (%d)\n", resolution, index);
    raster_std_get(u32(index), record);
    print();
}

void SemResolution::commitProperties(const char* resolution) {
    const int index = raster_of(resolution);
    if (index < 0)
        return (void)kprintf("Invalid resolution %s, not committing current properties\n", resolution);
    kprintf("Setting properties for resolution %s (%d)\n", resolution, index);
    print();
    raster_std_set(u32(index), record);
}

void SemResolution::setField(const char* name, const char* value) {
    const struct Field {
        const char* name;
        u16* number;
        u32 limit = UINT32_MAX;
        u8* flag = nullptr;
    } fields[] = {
        {"tspl", &record.tspl},
        {"aspl", &record.aspl},
        {"tlpf1", &record.tlpf[0]},
        {"tlpf2", &record.tlpf[1]},
        {"alpf1", &record.alpf[0]},
        {"alpf2", &record.alpf[1]},
        {"hsyncstart", &record.hsync_start},
        {"hsyncstop", &record.hsync_stop},
        {"vsyncstart1", &record.vsync_start[0]},
        {"vsyncstart2", &record.vsync_start[1], NO_FIELD_2},
        {"vsyncstop1", &record.vsync_stop[0]},
        {"vsyncstop2", &record.vsync_stop[1], NO_FIELD_2},
        {"vsynchpos1", &record.vsync_h_pos[0]},
        {"vsynchpos2", &record.vsync_h_pos[1], NO_FIELD_2},
        {.name = "hsyncpolarity", .number = nullptr, .flag = &record.hsync_polarity},
        {.name = "vsyncpolarity", .number = nullptr, .flag = &record.vsync_polarity},
        {.name = "interlaced", .number = nullptr, .flag = &record.interlaced},
    };
    const Field* const field =
        std::ranges::find_if(fields, [name](auto& f) { return !strcmp(f.name, name); });
    if (field == std::end(fields)) return (void)kprintf("Invalid assign %s = %s\n", name, value);

    const u32 number = strtoul(value, nullptr, 10);
    if (number > field->limit)
        kprintf("WARNING: %s %u beyond max of %u - correcting\n", name, number, field->limit);
    if (field->number)
        *field->number = u16(min(number, field->limit));
    else
        *field->flag = number != 0;
    kprintf("Setting %s = %s\n", name, value);
}

void SemResolution::print() const {
    const RasterStd& r = record;
    const auto truth = [](u8 flag) { return flag ? "true" : "false"; };
    kprintf("tspl %u\naspl %u\ntlpf(%u,%u)\nalpf(%u,%u)\n", r.tspl, r.aspl, r.tlpf[0], r.tlpf[1], r.alpf[0],
            r.alpf[1]);
    kprintf("hsync_start %u\nhsync_stop %u\n", r.hsync_start, r.hsync_stop);
    kprintf("vsync_start(%u,%u)\nvsync_stop(%u,%u)\nvsync_h_pos (%u,%u)\n", r.vsync_start[0],
            r.vsync_start[1], r.vsync_stop[0], r.vsync_stop[1], r.vsync_h_pos[0], r.vsync_h_pos[1]);
    kprintf("hsync_polarity %s\nvsync_polarity %s\ninterlaced %s\n", truth(r.hsync_polarity),
            truth(r.vsync_polarity), truth(r.interlaced));
}

}  // namespace mv
