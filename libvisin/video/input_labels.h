// The texts and numbers by which the equipment around the card knows an input. What takes an index returns
// 0, or -1 when it is out of range. Texts are terminated only when they are shorter than their place.
#pragma once
#include "lib/util/unicode/ustr.h"
#include "libvisin/input_status.h"

namespace mv::visin {

class InputLabels {
  public:
    static constexpr u32 TEXT_LENGTH = 32, TEXT_SLOTS = 8, PROTOCOL_IDS = 4, TRIGGERS = 3;
    static constexpr u32 SOURCE_IP_STREAM = 8;
    using Text = u_int32[TEXT_LENGTH];

    InputLabels() { ascii_to_ustrn(_name, "Unknown", TEXT_LENGTH); }

    int setTextSlot(u32 n, const Text& text);
    int getTextSlot(u32 n, Text& text) const;
    int setProtocolId(u32 n, u16 id);
    int getProtocolId(u32 n, u16& id) const;
    int setTriggerType(u32 n, u32 type);
    int getTriggerType(u32 n, u32& type) const;
    int setTriggerOverride(u32 n, u32 value);  // 0: none
    void setTrapTagSelect(u32 select);         // 0 or 1
    u32 getTrapTagSelect() const { return _trapTagSelect; }
    void setName(const Text& name, u32 word1, u32 word2);
    const Text& getName() const { return _name; }
    void setFlags(u32 bits, bool on) { _flags = on ? _flags | bits : _flags & ~bits; }
    u32 getFlags() const { return _flags; }

    // Each call lets the packet's text go on through the slots that have one, and a pause.
    void updateStatusPkt(input_status_t& pkt, bool interlaced);

    Text trapTag = {};
    u32 sourceType = 0;
    char ipStreamText[64] = {};  // stands for the slots when the source is an IP stream
    u16 tag = 0xFFFF;
    u8 tallies = 0;
    bool nameChanged = false;  // one of the two words that come with the name has

  private:
    void showNextSlot(u32 mask);

    Text _slots[TEXT_SLOTS] = {}, _name = {};
    u32 _nameWords[2] = {};
    u16 _protocolIds[PROTOCOL_IDS] = {0xFFFF, 0xFFFF, 0xFFFF, 0xFFFF};
    u32 _triggerTypes[TRIGGERS] = {}, _triggerOverrides[TRIGGERS] = {};
    u32 _trapTagSelect = 0, _flags = 0;
    u32 _shownSlot = 0, _shownFields = 0;
};

}  // namespace mv::visin
