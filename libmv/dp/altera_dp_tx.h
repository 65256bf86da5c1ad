// One DisplayPort transmitter core: the AUX channel to its sink, link training, hot plugs and the attributes
// of the main stream. A subclass reaches the registers. One thread at a time polls or trains; any may call
// the rest.
#pragma once
#include "lib/util/format.h"
#include "lib/util/types.h"

namespace mv {

enum link_status_t : u32 { LINK_QUIET, LINK_TRAINED, LINK_FAILED, LINK_UNPLUGGED, LINK_INTERRUPT };

class AlteraDPTx {
  public:
    // ---- The sink's DPCD, up to 16 bytes at a time. A null buffer means `aux_buf`.
    enum aux_command : u32 { AUX_WRITE = 8, AUX_READ = 9 };
    static constexpr int AUX_MAX_BYTES = 16;
    bool aux_write(u32 address, int length, u8* buffer);
    bool aux_read(u32 address, int length, u8* buffer);
    bool aux_transaction(aux_command cmd, u32 address, u8* buffer, int length);  // for who holds the lock

    // ---- The link
    // Trains at most once. A plugged display without a link is asked again every two seconds, in silence.
    link_status_t poll();
    link_status_t link_train();
    link_status_t retrain();  // as after a plug: a failure resets the hardware, once in 10 s at most
    link_status_t handle_unplug();
    bool read_sink_capabilities();
    bool check_link_status(bool cr_only);
    static u32 check_link_rate(u32 code);

    // ---- The main stream
    void set_video_idle(bool idle);  // true: the idle pattern. Not heeded while the link trains.
    void set_msa_color(u32 bpc, u32 encoding, u32 colorimetry, u32 flag12, u32 flag13);
    void set_msa_htotal(u32 value) { reg_write(HTOTAL, value); }
    void set_msa_vtotal(u32 value) { reg_write(VTOTAL, value); }
    void set_msa_hsync_polarity(u32 value) { reg_write(HSYNC_POLARITY, value); }
    void set_msa_hsync_width(u32 value) { reg_write(HSYNC_WIDTH, value); }
    void set_msa_hstart(u32 value) { reg_write(HSTART, value); }
    void set_msa_vstart(u32 value) { reg_write(VSTART, value); }
    void set_msa_vsync_polarity(u32 value) { reg_write(VSYNC_POLARITY, value); }
    void set_msa_vsync_width(u32 value) { reg_write(VSYNC_WIDTH, value); }
    void set_msa_hwidth(u32 value) { reg_write(HWIDTH, value); }
    void set_msa_vheight(u32 value) { reg_write(VHEIGHT, value); }

    // ---- For the console. What can't be read shows the byte that was read before.
    void dump_registers();
    void dump_receiver_capabilities();
    void dump_downstream_ports();
    void dump_receive_ports();
    void dump_link_status();
    void print_dpcd_revision() { print_capability(0x000); }
    void print_max_link_rate() { print_capability(0x001); }
    void print_max_lane_count() { print_capability(0x002); }
    void print_max_downspread() { print_capability(0x003); }
    void print_receiver_ports() { print_capability(0x004); }
    void print_channel_coding() { print_capability(0x006); }
    void print_dfp_count() { print_capability(0x007); }

    bool std_change_enabled = false;  // poll applies `requested_std`
    u32 current_std = 2, requested_std = 2;
    u8 aux_buf[AUX_MAX_BYTES] = {};
    bool trained = false;  // since the last unplug
    u32 link_rate = 6;     // in 0.27 Gbit/s a lane
    u8 lane_count = 1;

    // clang-format off
    enum reg : u32 {
        CONTROL, STATUS, LANE_DRIVE = 0x10, DRIVE_UPDATE = 0x14,
        MVID = 32, NVID, HTOTAL, VTOTAL, HSYNC_POLARITY, HSYNC_WIDTH, HSTART, VSTART, VSYNC_POLARITY, VSYNC_WIDTH,
        HWIDTH, VHEIGHT, MSA_COLOR = 46,
        AUX_CONTROL = 0x100, AUX_BYTES, AUX_RESET = 0x117,
    };
    // clang-format on

  protected:
    ~AlteraDPTx() = default;
    virtual void reg_write(u32 reg, u32 value) = 0;
    virtual u32 reg_read(u32 reg) = 0;
    virtual void lock() = 0;  // the AUX channel
    virtual void unlock() = 0;
    virtual void reset_hw() = 0;
    virtual void delay_us(u32 us) = 0;
    virtual void apply_standard(u32 std) = 0;

  private:
    static constexpr u32 LANES = 4;
    enum pattern : u32 { VIDEO, TPS1, TPS2, TPS3, IDLE = 7 };

    bool aux_locked(aux_command cmd, u32 address, u8* buffer, int length);
    bool aux_wait_ready();
    bool aux_get_reply(u8* buffer, int length);
    void aux_reset();
    bool write_byte(u32 address, u8 value) { return aux_write(address, 1, &value); }
    bool read_lanes(u32 address, u32& nibbles);

    void send(pattern p);
    bool run_training();
    bool train_step();
    bool apply_drive();
    bool wait_for_drive();
    void change_standard();
    u32 read_status();  // the register tells an event once, so a plug is kept for `poll`

    void print_capability(u32 address);

    template <class... A>
    void report(format_text<A...> text, A... arguments) const;
    link_status_t ended(link_status_t training);
    link_status_t try_again();

    bool _plug_event = false;
    bool _training = false, _trying_again = false, _retry_may_reset = false;
    u64 _next_try_ms = 0;    // 0: the last training has succeeded, or nothing is plugged in
    u64 _next_reset_ms = 0;  // the converter's own reset may look like a new plug
    pattern training_pattern = VIDEO;
    u8 pre_emphasis[LANES] = {}, voltage_swing[LANES] = {};
};

}  // namespace mv
