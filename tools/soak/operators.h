// Those who work on the card during a soak, each at a place of their own and all at the same time. What they
// can do are rows; whatever they change they can put back.
#pragma once
#include <map>
#include <set>
#include <span>

#include "tools/soak/dice.h"
#include "tools/talk.h"

namespace tools {

// One action at a time runs at each: a channel to the firmware carries one conversation.
enum Lane { CABLES, SLOT, CONSOLE, CONTROL, AGENT, PACKETS, THUMBNAILS, CLOCK, LANES };

// What the operators have at hand, and what they must remember.
struct Workshop {
    Workshop(Peer& other_core, const std::string& card_folder) : peer(other_core), folder(card_folder) {}
    void take_stock();  // of the fresh card
    void put_back();    // all but the layouts, names and tallies of the file "start"

    Peer& peer;
    const std::string folder;
    uint64_t round_end = 0;  // by the card's clock
    std::string screen;      // what the menus have printed since a line was last typed

    std::vector<std::string> fonts, pictures, digests;  // to be loaded; some of the files are damaged
    std::map<std::string, std::string> first_files;     // by slot; a slot without one was empty
    std::vector<Words> first_requests;                  // that bring back names and outputs

    std::set<std::string> loaded_slots;
    std::set<std::pair<unsigned, unsigned>> changed_variables;  // with their instance
};

struct Action {
    const char* name;
    Lane lane;
    unsigned weight;                       // among those of its lane
    void (*run)(Workshop& w, Dice& dice);  // throws what the card refuses
};
extern const std::span<const Action> ACTIONS;

void walk_menus(Workshop& w, Dice& dice);  // typist.cpp

}  // namespace tools
