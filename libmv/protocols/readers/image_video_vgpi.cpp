// What follows "%16S": pairs of a VGPI's number and its state.
#include <cstring>
#include <iterator>

#include "lib/util/number.h"
#include "libmv/protocols/readers/image_video.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

enum State : u8 { START, NO_PAIRS, NUMBER, VALUE, COMPLETE, BAD };
enum Action : u8 {
    NONE = 0,
    EXECUTE = 1,
    NEW_NUMBER = 2,
    DIGIT = 4,
    TAKE_VALUE = 8,
    REPORT = 16,
    LEAVE = 32
};
enum Input { ZERO_OR_ONE, OTHER_DIGIT, EQUALS, PERCENT, OTHER, INPUTS };

struct Step {
    State next;
    u8 actions = NONE;
};
constexpr Step FIRST = {NUMBER, NEW_NUMBER | DIGIT}, NEXT_PAIR = {NUMBER, EXECUTE | NEW_NUMBER | DIGIT};
constexpr Step FINISH = {START, EXECUTE | LEAVE}, GIVE_UP = {START, REPORT | LEAVE};

constexpr Step STEPS[][INPUTS] = {
    // clang-format off
    //              0 or 1                  2 to 9           =           %           other
    /* START */    {FIRST,                  FIRST,           {BAD},      {NO_PAIRS}, {BAD}},
    /* NO_PAIRS */ {{BAD},                  {BAD},           {NO_PAIRS}, {NO_PAIRS}, {NO_PAIRS}},
    /* NUMBER */   {{NUMBER, DIGIT},        {NUMBER, DIGIT}, {VALUE},    GIVE_UP,    {BAD}},
    /* VALUE */    {{COMPLETE, TAKE_VALUE}, {BAD},           {BAD},      GIVE_UP,    {BAD}},
    /* COMPLETE */ {NEXT_PAIR,              NEXT_PAIR,       {BAD},      FINISH,     {BAD}},
    /* BAD */      {{BAD},                  {BAD},           {BAD},      GIVE_UP,    {BAD}},
    // clang-format on
};

Input input_of(char c) {
    if (digit_value(c) < 10) return c <= '1' ? ZERO_OR_ONE : OTHER_DIGIT;
    return c == '=' ? EQUALS : c == '%' ? PERCENT : OTHER;
}

}  // namespace

void vgpi_execute(ImageVideoReader* reader, char* buffer, u32 length, char value) {
    s32 number = 0;
    image_video_parse_number(&number, buffer, length);
    reader->set_vgpi_state(u32(number) - 1, value != '0');
}

void vgpi_report_bad_command(char* buffer, u32 length) {
    length = min(length, ImageVideoReader::LONGEST_FIELD);
    buffer[length] = 0;
    kprintf("Bad vgpi command: %s\n", buffer);
    memset(buffer, ' ', length);
}

void vgpi_process_char(ImageVideoReader* reader, char c) {
    ImageVideoReader::Parser& p = reader->parser;
    if (p.vgpi_state >= std::size(STEPS)) {
        kprintf("ERR: vgpi parser got into a bad state %d\n", p.vgpi_state);
        return;
    }
    const Step step = STEPS[p.vgpi_state][input_of(c)];
    p.vgpi_state = step.next;
    if (step.actions & EXECUTE) vgpi_execute(reader, p.vgpi_number.text, p.vgpi_number.length, p.vgpi_value);
    if (step.actions & NEW_NUMBER) p.vgpi_number.length = 0;
    if (step.actions & DIGIT) p.vgpi_number.add(c);
    if (step.actions & TAKE_VALUE) p.vgpi_value = c;
    if (step.actions & REPORT) vgpi_report_bad_command(p.vgpi_echo.text, p.vgpi_echo.length);
    if (step.actions & LEAVE) {
        p.state = ImageVideoReader::COMMAND;  // the "%" begins the next one
        p.parameter.length = 0;
    } else {
        p.vgpi_echo.add(c);
    }
}

}  // namespace mv
