// What an output's DisplayPort transmitter talks to: the converter's receiver, plugged in at power-up. Its
// lanes lock only to what the transmitter's registers really send. Tests pull it, change its DPCD and let it
// misbehave.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <vector>

namespace board {

class DpSink {
  public:
    DpSink();

    void plug(bool in);
    void pulse() { _event = 2; }  // its interrupt
    void drop_link() { _recovered = _equalised = false; }
    bool linked() const;      // it is trained, and the training is over
    bool gets_video() const;  // and not the idle pattern

    std::map<uint32_t, uint8_t> dpcd;  // it asks for the drive levels at 0x206
    bool equalises = true;
    std::vector<unsigned> patterns;  // those that it was told to expect
    // Asked each time that the transmitter looks for a reply. The first three are the replies' codes.
    enum Answer { ACK, NACK, DEFER, SILENCE };
    std::function<Answer(uint32_t address)> answer;

    // ---- For the transmitter
    struct Signal {
        unsigned rate, lanes, pattern;
        unsigned swing[4], pre_emphasis[4];
    };
    void receive(const Signal& signal);
    uint32_t take_status();  // the event, which is told once, and the level
    bool plugged() const { return _plugged; }
    uint8_t read(uint32_t address);
    void write(uint32_t address, uint8_t value);

  private:
    uint8_t at(uint32_t address) const;
    bool link_agrees() const;
    bool levels_agree() const;
    void train();

    Signal _signal = {};
    bool _plugged = true, _recovered = false, _equalised = false;
    uint32_t _event = 1;
};

DpSink& dp_sink(unsigned output);

}  // namespace board
