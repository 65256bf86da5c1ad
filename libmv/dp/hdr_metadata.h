// The static HDR metadata that a read port sends with its video. Each setter writes its register at once, but
// a custom colour only while the custom gamut is chosen. Values are cut to their fields.
#pragma once
#include "libmv/dp/dp_read_port.h"

namespace mv {

class HdrMetadata {
  public:
    // Coordinates in units of 0.00002, or the two light levels.
    struct pair {
        u16 first, second;
    };
    enum colour : u32 { GREEN, BLUE, RED, WHITE, COLOURS };  // primaries 0 to 2, and the white point
    enum gamut : u32 { BT_2020, DCI_P3, CUSTOM };

    explicit HdrMetadata(DPReadPortRegIntf& port) : _port(port) {}

    void set_enable(u32 on);
    void set_header();
    void set_eotf(u32 value);
    void set_descriptor_id(u32 value);
    void set_primary(colour c, u32 x, u32 y);  // whatever the gamut
    void set_custom_primary(colour c, u32 x, u32 y);
    void set_white_point(u32 x, u32 y) { set_primary(WHITE, x, y); }
    void set_custom_white_point(u32 x, u32 y) { set_custom_primary(WHITE, x, y); }
    void set_max_luminance(u32 value);
    void set_min_luminance(u32 value);
    void set_light_levels(u32 max_cll, u32 max_fall);
    void set_gamut_mode(u32 mode);  // one that is no `gamut` is only stored

    bool enabled() const { return _enabled; }
    u32 eotf() const { return _eotf; }
    u32 descriptor_id() const { return _descriptor_id; }
    pair custom_primary(colour c) const { return _custom[c]; }
    u32 max_luminance() const { return _max_luminance; }
    u32 min_luminance() const { return _min_luminance; }
    pair light_levels() const { return _light_levels; }
    u32 gamut_mode() const { return _gamut_mode; }

  private:
    void write_pair(u32 reg, pair p) { _port.write32(reg, p.first | u32(p.second) << 16); }

    DPReadPortRegIntf& _port;
    bool _enabled = false;
    u32 _eotf = 0, _descriptor_id = 0, _gamut_mode = BT_2020;
    u16 _max_luminance = 0, _min_luminance = 0;
    pair _light_levels = {}, _custom[COLOURS] = {};
};

}  // namespace mv
