// What the card's two cores have in common: the shared window of memory and the four message registers. Each
// core may be a process of its own, which maps the same file of the card's folder. Programs that play a core
// without being a card use a CoreLink alone.
#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <string>

#include "board/processor/device.h"

namespace board {

class CoreLink {
  public:
    static constexpr uint32_t ADDRESS = 0xD0000000, BYTES = 0x06100000;

    enum Start {
        FRESH,  // an empty window, as after power-up
        KEEP,   // the one that is there, for the next program of the same core
        JOIN,   // the same for the other core's
    };
    // Without a folder the window belongs to this process and those that it forks. A window that can't be
    // had stops the program; one that may be missing is asked for with `is_up`.
    CoreLink(const std::string& folder, Start start);
    static bool is_up(const std::string& folder);  // a card runs there

    uint8_t* memory() { return _memory; }
    // The window's file has holes where nobody has written yet. Fills them, unless the disk is full.
    bool has_room(const uint8_t* place, uint32_t bytes) const;

    // The message registers: core 0 receives slots 0 and 2, core 1 slots 1 and 3.
    void message_write(unsigned slot, uint32_t value);  // sets the slot's status bit
    uint32_t message_read(unsigned slot);               // clears it
    uint32_t message_status() const;
    uint32_t message_enabled() const;
    void message_enable(uint32_t slots);

    // A program that plays core 1 may end at any moment. So it notes beside the window which lock words it
    // holds, and the exchange that it is in. Each start of a link gives back the words of processes that have
    // ended. A word that the other core may hold for long is noted only while it is surely this one's.
    void note_held(uint32_t lock);
    void strike_held(uint32_t lock);
    void free_left_locks();
    std::atomic<uint32_t>& exchange() const;

    // All answers come through one message register, so the programs of core 1 take turns. A fresh window
    // begins anew: whoever still talks to the old one holds nobody up.
    bool take_turn();  // false while another program has it
    void end_turn();

    // Any of these calls, by any process, is a change. Waits until there was one since `seen` was read.
    uint32_t changes() const;
    void wait_for_change(uint32_t seen, uint32_t microseconds) const;
    std::function<void()> on_change;  // called for this object's own changes
    bool joined() const;              // another process has come

  private:
    struct Registers;
    void changed();
    uint64_t held_by_us(uint32_t lock) const;

    const int _file;   // -1 without a folder
    int _process = 0;  // asked for once: killed programs mostly end in a system call
    uint8_t* _memory;
    Registers* _registers;
};

CoreLink& core_link();            // the card's own
extern bool core_link_unnoticed;  // this core 1 does not count as `joined`

// Shared with the file, or with forks when that is -1, and far from all else: a wild 32-bit offset is seen.
uint8_t* lonely_memory(size_t bytes, int file);
Device& shared_window();
Device& message_registers();
bool message_registers_look();  // true when they have changed; what other processes do is seen here

}  // namespace board
