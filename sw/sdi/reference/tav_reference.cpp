#include "sw/sdi/reference/tav_reference.h"

#include "lib/input/input_ip_calls.h"
#include "net/netutil.h"
#include "sw/sdi/reference/genlock_hooks.h"
#include "zyk/kprintf.h"

namespace mv {

void TavReference::init(u32 stream) {
    setMode(0);
    hw_genlock_hook_d(1, _control);
    _stream = stream;
    _averaged = _samples = 0;
    _absent = _stale = ABSENT;
    hw_genlock_hook_h();
}

// ---- What the PLL asks for

void TavReference::captureOff() { hw_genlock_hook_c(0); }
void TavReference::captureOn() { hw_genlock_hook_c(1); }

bool TavReference::sample() {
    if (!hw_genlock_hook_e(_local.base, _local.extension, _reference.base, _reference.extension, _holdover)) {
        if (_absent < ABSENT && ++_absent == ABSENT) hw_genlock_hook_f(0);
        return false;
    }
    if (_absent == ABSENT) reset();
    hw_genlock_hook_f(1);
    _absent = 0;
    return true;
}

void TavReference::resync(pll_time, pll_time) {
    hw_genlock_hook_c(1);
    hw_genlock_hook_m();
    if (timePresent()) hw_genlock_hook_i();
}

void TavReference::applyOutput() {
    hw_genlock_hook_d(1, _control);
    _averaged = (_averaged * 124 + _control) * 8 / 1000;
}

void TavReference::timeMonitor() {
    const u64 time = hw_genlock_hook_j();
    if (time == _time) {
        if (_stale < ABSENT && ++_stale == ABSENT) hw_genlock_hook_g(0);
        return;
    }
    _time = time;
    if (!referencePresent()) return;
    hw_genlock_hook_g(1);
    hw_genlock_hook_k(time);
    if (_stale == ABSENT) hw_genlock_hook_i();
    _stale = 0;
}

// ---- The inputs

void TavReference::restart() {
    reset();
    hw_genlock_hook_n();
    _averaged = MID_SCALE;
}

// False: it had that value.
static bool change(u32& parameter, u32 value) {
    const bool changed = parameter != value;
    parameter = value;
    return changed;
}

void TavReference::selectRef(u32 ref) {
    input_gmp_sfp_select(ref);  // which complains of others than 0 and 1
    if (ref >= INPUTS || !change(_selected, ref)) return;
    hw_genlock_hook_b(_inputs[ref].pid);
    hw_genlock_hook_l(_inputs[ref].byte);
}

int TavReference::setRefPid(u32 ref, u32 pid) {
    if (ref >= INPUTS || pid > 0x1FFF) return -1;
    if (change(_inputs[ref].pid, pid) && ref == _selected) {
        hw_genlock_hook_b(pid);
        restart();
    }
    return 0;
}

void TavReference::setRefAddress(u32 ref, u32 ipv4_address) {
    if (ref >= INPUTS) return;
    const bool changed = change(_inputs[ref].address, ipv4_address);
    input_data_port_set_addr(ref, ipv4_address);
    if (changed && ref == _selected) restart();
}
void TavReference::setRefAddress(u32 ref, const char* text) {
    u32 address;
    inet_aton(text, &address) ? setRefAddress(ref, address) : (void)puts("Invalid IP address");
}
void TavReference::printRefAddress(u32 ref) const { kprintf("%s", inet_ntoa(getRefAddress(ref))); }

int TavReference::setRefUdpPort(u32 ref, u32 port) {
    if (ref >= INPUTS || port > 0xFFFF) return -1;
    const bool changed = change(_inputs[ref].udp_port, port);
    input_data_port_set_udp_port(ref, port);
    if (changed) restart();
    return 0;
}

void TavReference::setRefByte(u32 ref, u32 value) {
    if (ref >= INPUTS || value > 0xFF) return;
    if (change(_inputs[ref].byte, value) && ref == _selected) hw_genlock_hook_l(value);
}

TavReference& tav_reference() {
    static constinit TavReference reference;
    return reference;
}

}  // namespace mv
