#include "libvisin/video/input_labels.h"

#include <cstring>

namespace mv::visin {

template <class T, u32 N>
static int put(T (&places)[N], u32 n, const T& value) {
    if (n >= N) return -1;
    memcpy(&places[n], &value, sizeof value);
    return 0;
}

template <class T, u32 N>
static int get(const T (&places)[N], u32 n, T& value) {
    if (n >= N) return -1;
    memcpy(&value, &places[n], sizeof value);
    return 0;
}

int InputLabels::setTextSlot(u32 n, const Text& text) { return put(_slots, n, text); }
int InputLabels::getTextSlot(u32 n, Text& text) const { return get(_slots, n, text); }
int InputLabels::setProtocolId(u32 n, u16 id) { return put(_protocolIds, n, id); }
int InputLabels::getProtocolId(u32 n, u16& id) const { return get(_protocolIds, n, id); }
int InputLabels::setTriggerType(u32 n, u32 type) { return put(_triggerTypes, n, type); }
int InputLabels::getTriggerType(u32 n, u32& type) const { return get(_triggerTypes, n, type); }

int InputLabels::setTriggerOverride(u32 n, u32 value) {
    constexpr u32 OVERRIDDEN = 1 << 25;
    return put(_triggerOverrides, n, value ? value | OVERRIDDEN : 0);
}

void InputLabels::setTrapTagSelect(u32 select) {
    if (select <= 1) _trapTagSelect = select;
}

void InputLabels::setName(const Text& name, u32 word1, u32 word2) {
    memcpy(_name, name, sizeof _name);
    nameChanged |= word1 != _nameWords[0] || word2 != _nameWords[1];
    _nameWords[0] = word1;
    _nameWords[1] = word2;
}

// The pause counts as a slot behind the last.
void InputLabels::showNextSlot(u32 mask) {
    constexpr u32 FIELDS_EACH = 50;
    const u32 others = (mask | 1 << TEXT_SLOTS) & ~(1 << _shownSlot);
    if (_shownFields <= FIELDS_EACH || !others) return;
    do _shownSlot = (_shownSlot + 1) % (TEXT_SLOTS + 1);
    while (!(others >> _shownSlot & 1));
    _shownFields = 0;
}

void InputLabels::updateStatusPkt(input_status_t& pkt, bool interlaced) {
    constexpr u16 IP_STREAM_SLOT = 16;
    u32 mask = 0;
    for (u32 n = 0; n < TEXT_SLOTS; ++n) mask |= u32(_slots[n][0] != 0) << n;
    pkt.textSlotMask = u16(mask);
    showNextSlot(mask);
    _shownFields += interlaced ? 1 : 2;
    if (sourceType == SOURCE_IP_STREAM) {
        memcpy(pkt.text, ipStreamText, sizeof pkt.text);
        pkt.textSlot = IP_STREAM_SLOT;
    } else if (_shownSlot < TEXT_SLOTS) {
        memcpy(pkt.text, _slots[_shownSlot], sizeof pkt.text);
        pkt.textSlot = u16(_shownSlot);
    }

    u32& tallyWord = pkt.faults.words[FaultSet::TALLY_WORD];
    tallyWord = (tallyWord & ~0xFFu) | tallies;
    memcpy(pkt.protocolIds, _protocolIds, sizeof pkt.protocolIds);
    pkt.tag = tag;
    for (u32 n = 0; n < TRIGGERS; ++n)
        pkt.triggerTypes[n] = _triggerOverrides[n] ? _triggerOverrides[n] - 1 : _triggerTypes[n];
}

}  // namespace mv::visin
