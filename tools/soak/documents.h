// Random layouts, windows and themes with every kind of object, driver and key. Most of them make sense; some
// lie off the display, are absurdly large, or ask for more than the pools hold.
#pragma once
#include <vector>

#include "tools/soak/dice.h"

namespace tools {

// An object of JSON, as its members are added.
class Members {
  public:
    Members& raw(const std::string& key, const std::string& json);
    Members& text(const std::string& key, const std::string& value);
    Members& number(const std::string& key, int value) { return raw(key, std::to_string(value)); }
    std::string json() const { return "{" + _text + "}"; }

  private:
    std::string _text;
};

class Documents {
  public:
    // `digests` are those of fonts and pictures, which the card may have or not.
    Documents(Dice& dice, std::vector<std::string> digests) : _dice(dice), _digests(std::move(digests)) {}

    std::string layout();
    std::string window(const std::string& type = "");  // of any type without one
    std::string background();
    std::string theme();
    std::string text();  // for a label or a name

  private:
    struct Place {
        int x, y, width, height;
    };
    Place place_within(int width, int height);
    std::string window(std::string type, const Place& place, unsigned level);
    std::string grid(const std::string& type, int columns, int rows, unsigned level);
    std::string props();
    std::string style(bool with_levels);
    std::string data(const std::string& type);
    std::string trigger();
    std::string colour();
    template <class Element>
    std::string array(unsigned count, Element element);

    Dice& _dice;
    const std::vector<std::string> _digests;
    int _last_id = 0;
};

}  // namespace tools
