// Frames on the console, for whoever looks for a fault.
#include "lib/util/bytes.h"
#include "net/ether/ether.h"
#include "net/ip/ip.h"
#include "net/netutil.h"
#include "zyk/kprintf.h"

namespace mv {

static void print_mac(const char* name, const u8* m) {
    kprintf(" %s=%02x:%02x:%02x:%02x:%02x:%02x", name, m[0], m[1], m[2], m[3], m[4], m[5]);
}

static void print(const char* label, const char* detail, const mbuf* frame, bool with_interface) {
    const u8* const header = mtod(frame);
    const u16 type = load_be16(header + ETHER_TYPE);
    if (type == ETHER_TYPE_ARP) return;
    kprintf("%s %s", label, detail);
    if (with_interface) kprintf(" if@%p", frame->mh_if);
    print_mac("da", header + ETHER_DESTINATION);
    print_mac("sa", header + ETHER_SOURCE);
    kprintf(" %04x", type);
    if (with_interface && type == ETHER_TYPE_IP) {
        const u8* const ip = header + ETHER_HEADER_SIZE;
        kprintf(" s=%s d=%s proto=%u", inet_ntoa(ip_source(ip)), inet_ntoa(ip_destination(ip)),
                ip[IPH_PROTOCOL]);
    }
    putchar('\n');
}

void ether_print(const char* label, const char* detail, const mbuf* frame) {
    print(label, detail, frame, false);
}
void ether_print_if(const char* label, const char* detail, const mbuf* frame) {
    print(label, detail, frame, true);
}

}  // namespace mv
