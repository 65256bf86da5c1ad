// The SNMP agent's side of channels 2 and 7, and the commands of ./talk over it. Indexes count from 0.
#pragma once
#include "tools/talk.h"

namespace tools {

struct VaridReply {
    int result;
    std::string value;
};
VaridReply varid_get(Peer& peer, unsigned id, unsigned instance);
VaridReply varid_set(Peer& peer, unsigned id, unsigned instance, const std::string& value);
std::string alarm_table(Peer& peer, unsigned id);  // a byte for each entry

bool names_object(const std::string& word);  // by its name, or as any number
std::string list_objects(Peer&, const Words& words);
std::string get_object(Peer& peer, const Words& words);
std::string set_object(Peer& peer, const Words& words);
std::string list_alarms(Peer& peer, const Words&);

}  // namespace tools
