/*
 * Holds two records of network settings in memory and lets them be read and edited as dotted text
 * or octet by octet, through a few shared helpers. The setters of record 0 raise a changed flag,
 * without which netcfg_save writes nothing. Record 0 is first filled from the store, and
 * netcfg_fetch can fill it again from the running interface. After a successful save, a registered
 * hook is called.
 */
#include "sw/netcfg.h"

#include "fs/settings/nvcfg.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "net/ifmgr.h"
#include "net/net_config.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"

namespace mv {

static net_settings_t records[2];
static u8 netcfg_changed;  // record 0, since the last save
// Set by a fetch that found an interface, so that netcfg_show doesn't fetch again each time.
static u8 netcfg_fetched;
static void (*netcfg_save_hook)();

void netcfg_init() { net_settings_read(&records[0], enet_port()); }

// ---- Addresses as text

static s32 set_text(u32& address, const char* text) {
    // The flag goes up only when the text could be parsed. The result is 1 either way, so a caller
    // can't tell from it that the text was refused.
    if (inet_aton(text, &address)) netcfg_changed = 1;
    return 1;
}
void netcfg_set_ip_text(const char* text, u32 record) {
    if (record == 0) set_text(records[0].address, text);
    if (record == 1) inet_aton(text, &records[1].address);
}
s32 netcfg_set_mask_text(const char* text) { return set_text(records[0].mask, text); }
s32 netcfg_set_gateway_text(const char* text) { return set_text(records[0].gateway, text); }
s32 netcfg_set_bcast_text(const char* text) { return set_text(records[0].broadcast, text); }

u32 netcfg_get_ip(u32 record) { return record < 2 ? records[record].address : 0; }
void netcfg_format_ip(char* buffer, u32 size, u32 record) {
    // For a record above 1 the buffer is left as it was, not emptied.
    if (record < 2) strrcpy(buffer, inet_ntoa(records[record].address), size);
}
u32 netcfg_format_mask(char* buffer, u32 size) { return strrcpy(buffer, inet_ntoa(records[0].mask), size); }
u32 netcfg_format_gateway(char* buffer, u32 size) {
    return strrcpy(buffer, inet_ntoa(records[0].gateway), size);
}
u32 netcfg_format_bcast(char* buffer, u32 size) {
    return strrcpy(buffer, inet_ntoa(records[0].broadcast), size);
}

// ---- Octet by octet

s32 netcfg_set_octet(u32* address, u32 octet, s32 value) {
    if (octet > 3) return 0;
    set_field(*address, 24 - 8 * octet, 8, u32(value));
    netcfg_changed = 1;
    return 0;
}
s32 netcfg_get_octet(const u32* address, u32 octet) {
    return octet > 3 ? 0 : u8(*address >> (24 - 8 * octet));
}

s32 netcfg_set_ip_octet(u32 i, s32 value) { return netcfg_set_octet(&records[0].address, i, value); }
s32 netcfg_set_mask_octet(u32 i, s32 value) { return netcfg_set_octet(&records[0].mask, i, value); }
s32 netcfg_set_gateway_octet(u32 i, s32 value) { return netcfg_set_octet(&records[0].gateway, i, value); }
s32 netcfg_set_bcast_octet(u32 i, s32 value) { return netcfg_set_octet(&records[0].broadcast, i, value); }
s32 netcfg_get_ip_octet(u32 i) { return netcfg_get_octet(&records[0].address, i); }
s32 netcfg_get_mask_octet(u32 i) { return netcfg_get_octet(&records[0].mask, i); }
s32 netcfg_get_gateway_octet(u32 i) { return netcfg_get_octet(&records[0].gateway, i); }
s32 netcfg_get_bcast_octet(u32 i) { return netcfg_get_octet(&records[0].broadcast, i); }

// ---- The flags word; 2 is kept as 3

void netcfg_set_dhcp(s32 value) {
    // The whole word is replaced, not single bits of it. As 2 is stored as 3, the getter answers 2
    // for both.
    records[0].flags = value == 2 ? 3 : u32(value);
    netcfg_changed = 1;
}
s32 netcfg_get_dhcp() { return records[0].flags == 3 ? 2 : s32(records[0].flags); }

// ---- The interface and the store

s32 netcfg_fetch() {
    // Without a default interface the record and the fetched flag stay as they are, so a later
    // netcfg_show tries again.
    if (!Ifmgr::instance().Get_default()) return 1;
    get_interface_config(&records[0], DEFAULT_UNIT);
    netcfg_fetched = 1;
    return 1;
}

void netcfg_register(u8 /*option*/, void (*after_save)()) {
    netcfg_fetch();
    netcfg_save_hook = after_save;
}

s32 netcfg_show() {
    static constexpr char RULE[] = " ------------------------------------------------ ";
    puts(RULE);
    // A fetch fills record 0, so it is left out while edits wait there to be saved.
    if (!netcfg_fetched && !netcfg_changed) netcfg_fetch();
    u8 mac[6];
    get_hwaddr(mac, sizeof mac, DEFAULT_UNIT);
    kprintf("ENET: %d  MAC: %02x:%02x:%02x:%02x:%02x:%02x\n", enet_port(), mac[0], mac[1], mac[2], mac[3],
            mac[4], mac[5]);
    puts("");
    puts(RULE);
    return 0;
}

s32 netcfg_save() {
    if (!netcfg_changed) {
        puts("No changes, not saving............");
        return 0;
    }
    puts("Saving network information ....... please wait");
    netcfg_changed = 0;  // what changes from here on wants another save
    // The flush runs only when the first call returned 0. If either one fails the flag goes up
    // again, so the save can be repeated without a new edit. The return value is 0 in each case;
    // only the printed text tells them apart.
    if (net_set_config(&records[0]) || nvcfg_flush()) {
        netcfg_changed = 1;
        puts("Saving failed.....");
        return 0;
    }
    puts("Saving complete.....");
    if (netcfg_save_hook) netcfg_save_hook();
    puts("Please restart your system to allow new settings to take effect....");
    return 0;
}

}  // namespace mv
