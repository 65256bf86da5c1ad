// A display's theme, a page for each kind of object.
#include <span>

#include "layout/layout_theme.h"
#include "lib/util/digests/bytes32.h"
#include "libvisout/scene/layout_calls.h"
#include "sw/menus/engineering/actions.h"
#include "sw/menus/engineering/prompts.h"
#include "zyk/kprintf.h"

namespace mv {
namespace {

// ---- Values

struct Shown {
    // References into the theme that theme_dump looked up, so a Shown is good only while that call
    // runs and is not to be kept by a value printer.
    const LayoutTheme& theme;
    const Style& style;
    // Decides between names and numbers in clock_face, and between the two labels of a line in
    // theme_dump.
    theme_wording_t wording;
};

// Eight hex digits with leading zeros, so a word of 0xFF prints as 000000FF and colours line up
// under each other.
void print(Colour colour) { kprintf("%08X", colour.word); }
void print(s32 number) { kprintf("%d", number); }
void print(u32 number) { kprintf("%d", number); }
// Taken by reference to an array of 32, so the length is part of the type and a bare pointer does
// not match. Two digits a byte make 64 characters, and the 65th is for the terminator.
void print(const u8 (&digest)[32]) {
    char text[65];
    kprintf("%s", hex_encode32(digest, text));
}

// The field is a template argument, not a function argument, so each instance is a plain function
// of one signature whose address fits Line::print_value. The field's type then picks the print
// overload; a field of a new type may need a new overload.
template <auto member>
void of(const Shown& s) {
    print(s.style.*member);
}
// Reads the theme's background and not the chosen style, which for the background page is only a
// filler from style_of.
template <auto member>
void of_background(const Shown& s) {
    print(s.theme.background.*member);
}
// For fields shown from the normal level whatever state was asked for. On the video page the
// border and radius lines therefore follow the state, while the video loss and blink lines stay
// the same for all states.
template <auto member>
void of_all_video(const Shown& s) {
    print(s.theme.video[LEVEL_NORMAL].*member);
}
void blink_type(const Shown& s) { kprintf("%s", blinkTypeName(s.theme.video[LEVEL_NORMAL].blinkType)); }
void peak_hold(const Shown& s) { kprintf("%s", s.theme.peakHold ? "true" : "false"); }
void clock_face(const Shown& s) {
    const u32 face = s.style.clockFace;
    // The bound is checked before the table is indexed, so a face beyond the known names still
    // prints, as its number, for the remote wording too. Other wordings get the number in every
    // case.
    if (s.wording == FOR_REMOTE && face < std::size(CLOCK_FACE_NAMES))
        kprintf("%s", CLOCK_FACE_NAMES[face]);
    else
        print(face);
}

// ---- Pages

struct Line {
    // Padded with spaces to one width within a page, since nothing else aligns the values. A
    // longer label means padding the rest of its table.
    const char* label;
    void (*print_value)(const Shown&);
    // Null means that the label serves both wordings.
    const char* remote_label = nullptr;  // where it differs
};

// clang-format off
constexpr Line background[] = {
    {"colour: ", of_background<&BackgroundStyle::colour>},
    {"mode:   ", of_background<&BackgroundStyle::mode>},
    {"image:  ", of_background<&BackgroundStyle::image>},
};
// The remote labels are one space shorter, 15 characters instead of 16. The last three lines have
// none and print the same for both wordings.
constexpr Line video[] = {
    {"border colour:  ", of<&Style::bdrColour>,    "border colour: "},
    {"border width:   ", of<&Style::bdrWidth>,     "border width:  "},
    {"border shape:   ", of<&Style::bdrShape>,     "border shape:  "},
    {"border elev:    ", of<&Style::bdrElevation>, "border elev:   "},
    {"corner radius:  ", of<&Style::radius>,       "corner radius: "},
    {"vidloss mode:   ", of_all_video<&Style::vidlossMode>},
    {"vidloss colour: ", of_all_video<&Style::vidlossColour>},
    {"blink type:     ", blink_type},
};
constexpr Line rect[] = {
    {"background colour: ", of<&Style::bgColour>},
    {"border colour:     ", of<&Style::bdrColour>},
    {"border width:      ", of<&Style::bdrWidth>},
    {"corner radius:     ", of<&Style::radius>},
    {"border shape:      ", of<&Style::bdrShape>},
    {"border elevation:  ", of<&Style::bdrElevation>},
};
constexpr Line text[] = {
    {"background colour: ", of<&Style::bgColour>},
    {"border colour:     ", of<&Style::bdrColour>},
    {"text colour:       ", of<&Style::textColour>},
    {"border width:      ", of<&Style::bdrWidth>},
    {"radius:            ", of<&Style::radius>},
    {"border shape:      ", of<&Style::bdrShape>},
    {"border elevation:  ", of<&Style::bdrElevation>},
    {"font face:         ", of<&Style::fontFace>},
};
// A one-line page; the name or number is settled in clock_face.
constexpr Line analog_clock[] = {
    {"face: ", clock_face},
};
constexpr Line level_bar[] = {
    {"bg colour ok:   ", of<&Style::okBg>},
    {"bg colour warn: ", of<&Style::warnBg>},
    {"bg colour err:  ", of<&Style::errBg>},
    {"fg colour ok:   ", of<&Style::okFg>},
    {"fg colour warn: ", of<&Style::warnFg>},
    {"fg colour err:  ", of<&Style::errFg>},
    {"text bg colour: ", of<&Style::bgColour>},
    {"text fg colour: ", of<&Style::textColour>},
    {"draw peak:      ", peak_hold},
    {"border width:   ", of<&Style::bdrWidth>},
    {"border shape:   ", of<&Style::bdrShape>},
    {"font face:      ", of<&Style::fontFace>},
    {"lvlbar mode:    ", of<&Style::lvlbarMode>},
    {"num segs:       ", of<&Style::numSegs>},
};
constexpr Line surround_sound[] = {
    {"background colour: ", of<&Style::bgColour>},
    {"border colour:     ", of<&Style::bdrColour>},
    {"bg colour ok:      ", of<&Style::okBg>},
    {"bg colour warn:    ", of<&Style::warnBg>},
    {"bg colour err:     ", of<&Style::errBg>},
    {"fg colour ok:      ", of<&Style::okFg>},
    {"fg colour warn:    ", of<&Style::warnFg>},
    {"fg colour err:     ", of<&Style::errFg>},
    {"sub wuf colour:    ", of<&Style::subWufColour>},
    {"scale colour:      ", of<&Style::scaleColour>},
    {"text colour:       ", of<&Style::textColour>},
    {"border colour:     ", of<&Style::bdrWidth>},
    {"border shape:      ", of<&Style::bdrShape>},
    {"border elevation:  ", of<&Style::bdrElevation>},
    {"window shape:      ", of<&Style::winShape>},
};
constexpr Line table[] = {
    {"background colour: ", of<&Style::bgColour>},
    {"header colour:     ", of<&Style::hdrColour>},
    {"border colour:     ", of<&Style::bdrColour>},
    {"text colour:       ", of<&Style::textColour>},
    {"border width:      ", of<&Style::bdrWidth>},
    {"border shape:      ", of<&Style::bdrShape>},
    {"border elevation:  ", of<&Style::bdrElevation>},
    {"line width:        ", of<&Style::lineWidth>},
    {"window shape:      ", of<&Style::winShape>},
    {"font face:         ", of<&Style::fontFace>},
};

struct Page {
    // The leading spaces centre the title over its rule.
    const char* title;
    // Number of dashes under the title: its length plus its leading spaces once more. "    Video
    // Theme" has 15 characters, 4 of them leading spaces, which makes 19.
    u32 rule;
    // A view of one of the tables above, which live as long as the program.
    std::span<const Line> lines;
};
// Indexed by page number less THEME_BACKGROUND, so the entries must stand in the order of the page
// numbers, without a gap, up to THEME_TABLE.
constexpr Page pages[] = {  // from THEME_BACKGROUND on
    {"    Background",     18, background},
    {"    Video Theme",    19, video},
    {"    Rect Theme",     18, rect},
    {"    Text Label",     18, text},
    {"   Analog Clock",    18, analog_clock},
    {"    Level Bar",      17, level_bar},
    {"    Surround Sound", 22, surround_sound},
    {"        Table",      21, table},
};

// The indices are used unchecked, so theme_dump must have refused bad ones first. Only the text
// page uses type, and only video, rect and text use state; other pages ignore whatever is passed.
const Style& style_of(const LayoutTheme& theme, u32 page, u32 type, u32 state) {
    switch (page) {
        case THEME_VIDEO:          return theme.video[state];
        case THEME_RECT:           return theme.rect[state];
        case THEME_TEXT:           return theme.label[type][state];
        case THEME_ANALOG_CLOCK:   return theme.analogClock;
        case THEME_LEVEL_BAR:      return theme.levelBar;
        case THEME_SURROUND_SOUND: return theme.surSound;
        // Serves the table page, and also the background page, whose lines never look at the
        // style.
        default:                   return theme.table;
    }
}
// clang-format on

bool has_state(u32 page) { return page == THEME_VIDEO || page == THEME_RECT || page == THEME_TEXT; }

}  // namespace

// Prints one page, or refuses. The checks run from page to display to state and type, and all come
// before the theme is fetched or anything is indexed.
s32 theme_dump(u32 number, u32 display, u32 type, u32 state, theme_wording_t wording) {
    // A number outside the pages is passed over without a message and counts as success.
    if (number < THEME_FILE || number > THEME_TABLE) return 0;
    if (display >= MAX_DISPLAYS) return menu_refuse("Invalid display.");
    if (number == THEME_FILE) {
        themeNotImplemented();
        return 0;
    }
    // State and type are tested only for pages that index by them, so a stray value does no harm
    // elsewhere.
    if ((has_state(number) && state >= NUM_ALARM_LEVELS) ||
        (number == THEME_TEXT && type >= NUM_LABEL_CLASSES))
        return menu_refuse("Error: invalid state!");

    const Page& page = pages[number - THEME_BACKGROUND];
    const LayoutTheme& theme = *getLayoutTheme(display);
    const Shown shown = {theme, style_of(theme, number, type, state), wording};
    // The precision cuts the dashes to the page's rule. A rule longer than this literal would
    // print only the literal's length, so the two must grow together.
    kprintf("\n%s\n%.*s\n", page.title, page.rule, "----------------------");
    for (const Line& line : page.lines) {
        kprintf("%s", wording == FOR_REMOTE && line.remote_label ? line.remote_label : line.label);
        line.print_value(shown);
        putchar('\n');
    }
    return 0;
}

s32 theme_prompt(theme_page_t page) {
    const u32 display = prompt_display(page == THEME_FILE ? "Display number" : "Display");
    u32 type = 0, state = 0;
    // An out-of-range display ends the questions early. The call below is still made, so that
    // theme_dump prints the refusal and there is one place for it.
    if (display < MAX_DISPLAYS && page == THEME_TEXT)
        type = menu_prompt_uint("Select type [0:static, 1:umd, 2:digital clock, 3:fault, 4:tally] > ");
    // Skipped after a bad type for the same reason; the state then stays 0 and theme_dump refuses
    // the type.
    if (display < MAX_DISPLAYS && type < NUM_LABEL_CLASSES && has_state(page))
        state = menu_prompt_uint("Select state [0:normal, 1:minor, 2:major, 3:critical] > ");
    return theme_dump(page, display, type, state);
}

void theme_files_dump() {
    // Type and state are fillers, as the file page returns before they are looked at.
    for (u32 display = 0; display < MAX_DISPLAYS; ++display) theme_dump(THEME_FILE, display, 0, 0);
}

}  // namespace mv
