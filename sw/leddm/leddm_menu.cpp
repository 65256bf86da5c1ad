/*
 * Builds the menu from static objects that point at one another. Numbers and choices read and
 * change settings through getter and setter objects, which wrap the netcfg, reboot and layout
 * functions, and they are all given the same display object to draw on. Lists of items end with a
 * null pointer.
 */
#include "sw/leddm/leddm_menu.h"

#include "bsp/board_support.h"
#include "sw/app/default_layouts.h"
#include "sw/leddm/panel_display.h"
#include "sw/netcfg.h"
#include "zyk/panic.h"

namespace mv {

static struct final : PanelDisplay {
    void draw(const char* text, u32 offset) override { leddm_show_text(text, offset); }
} display;

// ---- Addresses: four numbers, one after the other

struct AddressItems {
    AddressItems(const char* label, s32 (*get)(u32), s32 (*set)(u32, s32))
        : getter(get),
          setter(set),
          octets{{label, 0, 255, nullptr, &setter, &getter, &display},
                 {label, 0, 255, &octets[0], &setter, &getter, &display},
                 {label, 0, 255, &octets[1], &setter, &getter, &display},
                 {label, 0, 255, &octets[2], &setter, &getter, &display}} {}

    // The items get pointers to these two members and to each other, so an AddressItems must stay
    // where it was built.
    PanelFunctionGetter getter;
    PanelFunctionSetter setter;
    PanelNumberItem octets[4];
};
static AddressItems address("IP", netcfg_get_ip_octet, netcfg_set_ip_octet);
static AddressItems mask("NMSK", netcfg_get_mask_octet, netcfg_set_mask_octet);
static AddressItems gateway("GTWY", netcfg_get_gateway_octet, netcfg_set_gateway_octet);
static AddressItems broadcast("BCST", netcfg_get_bcast_octet, netcfg_set_bcast_octet);

// ---- The other network settings

static constexpr PanelChoice off_on[] = {{0, "OFF"}, {1, "ON"}};
static PanelFunctionGetter get_dhcp([](u32) { return netcfg_get_dhcp(); });
static PanelFunctionSetter set_dhcp([](u32, s32 value) {
    netcfg_set_dhcp(value);
    return 0;
});
static PanelChoiceItem dhcp("DHCP", nullptr, off_on, 2, &set_dhcp, &get_dhcp, &display);

static PanelFunctionAction save_settings(netcfg_save);
static PanelActionItem save("SAVE", &save_settings);
static PanelActionItem leave_net("BACK", nullptr);

// An array's name stands for its first element, so only the first octet of each address is listed;
// the others are tied to it by the pointers to their predecessors.
static PanelMenuItem* const net_items[] = {address.octets, mask.octets, gateway.octets, broadcast.octets,
                                           &dhcp,          &save,       &leave_net,     nullptr};
static PanelSubMenu net("NET", net_items, &display);

// ---- The card

static constexpr PanelChoice no_yes[] = {{0, "NO"}, {1, "YES"}};
// Gives 0 each time, so the item reads back as NO whatever was chosen before.
static PanelFunctionGetter get_no([](u32) { return 0; });
static PanelFunctionSetter reboot_card([](u32, s32 yes) {
    if (yes != 1) return 0;
    // Without an upgrade under way YES ends in panic; during one, board_reset is called instead
    // and the menu goes on.
    if (!upgrade_in_progress) panic("reboot at the card's edge");
    board_reset();  // which refuses and says why
    return 0;
});
static PanelChoiceItem reboot("REBT", nullptr, no_yes, 2, &reboot_card, &get_no, &display);

// Gives the low end of the range 1 to 5, not the layout in use.
static PanelFunctionGetter get_first_layout([](u32) { return 1; });
static PanelFunctionSetter load_layout([](u32, s32 layout) {
    load_default_layout(1, layout);
    return 0;
});
static PanelNumberItem load("LOAD", 1, 5, nullptr, &load_layout, &get_first_layout, &display);

static PanelActionItem leave("BACK", nullptr);

static PanelMenuItem* const items[] = {&net, &reboot, &load, &leave, nullptr};
PanelSubMenu leddm_menu("ROOT", items, &display);

}  // namespace mv
