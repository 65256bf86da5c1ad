// The driver of a JPEG 2000 encoder core. Setters only change memory; `config` works out tiles, rates and
// band weights from them and sends all that to the core, through the registers that a subclass reaches.
#pragma once
#include "lib/util/fraction.h"

namespace mv {

class J2KEncCfg {
  public:
    using fraction = fraction_t<u64>;
    enum : u32 { N_FORMATS = 11, MAX_N_FIELDS = 2 };

    // ---- Settings: false refuses the value and keeps the old one.
    bool set_format(const char* name);
    bool set_appl(u16 pixels);
    bool set_alpf(u32 field, u16 lines);  // 0 in field 1: progressive
    bool set_tlpf(u16 lines);
    bool set_ref_rate(u64 numerator, u64 denominator);
    bool set_latency_mode(const char* name);
    void set_bit_rate(u32 bits_per_second) { _bit_rate = bits_per_second; }
    bool set_weight_set(u32 set);
    bool set_param14_mode(u32 mode);
    bool is_interlaced() const { return alpf[1] != 0; }
    static u32 get_n_formats() { return N_FORMATS; }
    static const char* get_format_name(u32 format);
    static const char* latency_name(u32 mode);  // 0 to 3, the longest first; all others are the shortest

    struct Tiling {
        u8 tiles, n_decomp_levels;  // of a field
        u16 height, last_height[MAX_N_FIELDS];
        fraction real_time_middle_mode_cap = 0;
        u32 latency_ticks;  // of 90 kHz
    };
    const Tiling& calc_tiling();
    void config();

    // ---- The core's registers
    void write_param(u32 unit, u32 parameter, u16 value);
    void write_param_all_units(u32 parameter, u16 value);
    u32 rd_reg_0() { return read_reg(0); }
    u32 rd_reg_4() { return read_reg(4); }
    u32 rd_reg_24() { return read_reg(24); }
    u32 rd_reg_28() { return read_reg(28); }
    u32 rd_reg_256() { return read_reg(256); }
    u32 rd_reg_260() { return read_reg(260); }
    u32 rd_reg_280() { return read_reg(280); }
    u32 rd_reg_284() { return read_reg(284); }
    u32 rd_reg_512() { return read_reg(512); }
    u32 rd_reg_516() { return read_reg(516); }
    u32 rd_reg_536() { return read_reg(536); }
    u32 rd_reg_540() { return read_reg(540); }
    void wr_reg_4_512() { write_reg(4, 512); }
    void wr_reg_260_512() { write_reg(260, 512); }
    void wr_reg_516_512() { write_reg(516, 512); }
    void wr_reg_4_32() { write_reg(4, 32); }
    void wr_reg_516_32() { write_reg(516, 32); }
    void clear_regs_0_512();

  protected:
    J2KEncCfg(u32 core_rate, u8 memory_bits);
    ~J2KEncCfg() = default;
    virtual void write_reg(u32 offset, u32 value) = 0;
    virtual u32 read_reg(u32 offset) = 0;
    virtual void set_latency_ticks(u32 ticks) = 0;
    virtual void set_tiling(u32 tiles, u32 height, u32 last_height0, u32 last_height1) = 0;

  private:
    u32 fields() const { return is_interlaced() ? 2 : 1; }
    u32 cut_into(u32 tiles);
    void send_tiles();
    void send_rates();
    void send_band_weights();

    u16 appl, alpf[MAX_N_FIELDS], tlpf;  // active pixels a line, active lines a field, all lines of a frame
    fraction _rate = 0;
    u32 _latency_mode = 0, _param14 = 0, _weight_set = 0, _bit_rate = 170'000'000;
    u8 _sequence = 0;  // the tag of the next parameter word
    Tiling _tiling = {};
    const u32 _core_rate;
    const u8 MEMIF_MODE;
};

}  // namespace mv
