// Tests of a DisplayPort transmitter and its converter. Each entry first asks which output's.
#include <functional>
#include <iterator>

#include "lib/dp/tav_dp.h"
#include "sw/menus/engineering/engineering_menu.h"
#include "sw/menus/engineering/prompts.h"
#include "zyk/kprintf.h"

namespace mv {

// One whose flash was left erased can't tell what it is.
static u32 converter_type(TAVDP& dp) {
    static constexpr menu_choice types[] = {{MegaChipConverter::TYPE_2800IR, "2800IR"},
                                            {MegaChipConverter::TYPE_PUMA, "PUMA"},
                                            {MegaChipConverter::TYPE_MC2850, "MC2850"},
                                            {MegaChipConverter::TYPE_MC290, "MC290"}};
    if (const u32 known = dp.converter().type(); known != MegaChipConverter::TYPE_UNKNOWN) return known;
    puts("The converter does not tell its type. Which one is it?");
    const s32 choice = menu_select_item(types, std::size(types));
    return choice < 0 ? u32(MegaChipConverter::TYPE_UNKNOWN) : types[choice].value;
}

static void upgrade(TAVDP& dp) {
    const bool done = dp.upgrade_converter(converter_type(dp)) == MegaChipConverter::UPGRADED;
    puts(done ? "Upgrade complete" : "Upgrade failed");
}

static void train(TAVDP& dp) { puts(dp.train_link() == LINK_TRAINED ? "Link trained" : "Link not trained"); }

static void switch_video(TAVDP& dp) { dp.disable_video(menu_prompt_yes_no("Disable?")); }

static void map_audio(TAVDP& dp) {
    constexpr u32 DP_CHANNELS = 8, AUDIO_CHANNELS = 16;
    const u32 dp_channel = menu_prompt_setting("DisplayPort channel (0-7) > ");
    const u32 audio_channel =
        dp_channel < DP_CHANNELS ? menu_prompt_setting("Audio channel (0-15) > ") : NO_NUMBER;
    if (audio_channel < AUDIO_CHANNELS)
        dp.map_audio_channel(dp_channel, audio_channel);
    else
        puts("Invalid Entry");
}

template <auto test>
static s32 on_an_output() {
    u32 output;
    if (!prompt_output(&output)) return -1;
    std::invoke(test, TAVDP::getInstance(output));
    return 0;
}
template <auto test>
constexpr auto ask = run_unless_safe<on_an_output<test>>;

constexpr MenuItem displayport_items[] = {
    {"Upgrade MegaChip Converter", MenuItem::ACTION, ask<upgrade>},
    {"Reset MegaChip Converter", MenuItem::ACTION, ask<&TAVDP::reset_converter>},
    {"Train Link", MenuItem::ACTION, ask<train>},
    {"Show Link Info", MenuItem::ACTION, ask<&TAVDP::show_link_info>},
    {"Show Device Info", MenuItem::ACTION, ask<&TAVDP::show_device_info>},
    {"Enable/Disable Video", MenuItem::ACTION, ask<switch_video>},
    {"UART Select", MenuItem::ACTION, ask<&TAVDP::select_uart>},
    {"Author HDR Metadata", MenuItem::ACTION, ask<&TAVDP::author_hdr_metadata>},
    {"Disable HDR Metadata", MenuItem::ACTION, ask<&TAVDP::disable_hdr_metadata>},
    {"Audio Channel Mapping", MenuItem::ACTION, ask<map_audio>},
};

}  // namespace mv
