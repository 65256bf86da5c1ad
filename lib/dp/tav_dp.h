// The card's DisplayPort outputs, each with its transmitter, read port and converter. From dp_init on the
// thread "dptx_hpd" keeps their links trained. An output that the card lacks takes every setting and sends
// nothing.
//     TAVDP::getInstance(output).dp_hdr_metadata_config(HDR_EOTF, 2);
#pragma once
#include "libmv/dp/altera_dp_tx.h"
#include "libmv/dp/hdr_metadata.h"
#include "libmv/dp/megachip_converter.h"
#include "zyk/kmutex.h"

namespace mv {

constexpr u32 NUM_DP_OUT = 4;

// Resets and identifies the converters, and gives every output that raster. It may be called again.
void dp_init(u32 raster);

enum hdr_attribute : u32 {
    HDR_ENABLE,
    HDR_EOTF,
    HDR_DESCRIPTOR_ID,
    HDR_RED,  // x and y of these four, in units of 0.00002
    HDR_GREEN,
    HDR_BLUE,
    HDR_WHITE_POINT,
    HDR_MAX_LUMINANCE,
    HDR_MIN_LUMINANCE,
    HDR_LIGHT_LEVELS,  // of the content, and a frame's average
    HDR_GAMUT,
    HDR_COLOUR_SPACE,  // can only be set
};

class TAVDP final : public AlteraDPTx {
  public:
    static TAVDP& getInstance(u32 output);
    DPReadPortRegIntf& read_port() { return _read_port; }
    MegaChipConverter& converter() { return _converter; }

    // ---- The display update's: a change of the timing stands between the first two.
    void begin_change() { set_video_idle(true); }
    void end_change() { set_video_idle(_video_disabled); }
    void set_raster(u32 raster);
    void update_output_mode() const;  // outputs 3 and 4 show no windows while their video is disabled

    // ---- Attributes; one that does not exist is fatal
    void dp_rport_config(u32 attribute, u32 first, u32 second = 0) {
        _read_port.set_attribute(attribute, first, second);
    }
    u32 get_dp_rport_config(u32 attribute) { return _read_port.get_attribute(attribute); }
    void dp_hdr_metadata_config(u32 attribute, u32 first, u32 second = 0);
    void get_dp_hdr_metadata_config(u32 attribute, u32* first, u32* second) const;
    void update_hdr_infoframe() { _hdr.set_header(); }
    u32 colour_space() const { return _colour_space; }

    // ---- The engineer's
    // With the file for its type. The card can't be reset meanwhile, nor for 5 s after.
    MegaChipConverter::upgrade_result upgrade_converter(u32 type);
    void reset_converter();
    // These three wait for a converter that boots.
    link_status_t train_link();
    void show_link_info();
    void show_device_info();
    void disable_video(bool disabled);
    void select_uart();          // leads the converters' UART to this one
    void author_hdr_metadata();  // starts to send what dp_hdr_metadata_config has set
    void disable_hdr_metadata() { dp_hdr_metadata_config(HDR_ENABLE, 0); }
    void map_audio_channel(u32 dp_channel, u32 audio_channel) {
        _read_port.setAudioChannelMap(dp_channel, audio_channel);
    }

  private:
    struct ReadPort final : DPReadPortRegIntf {
        explicit ReadPort(u32 of) : output(of) {}
        void write64(u32 reg, u32 hi, u32 lo) override;
        u64 read64(u32 reg) override;
        const u32 output;
    };
    struct Converter final : MegaChipConverter {
        explicit Converter(TAVDP& of);
        void reset_hw() override { dp.reset_hw(); }
        bool aux_read(u32 address, u8* buffer, int length) override {
            return dp.aux_read(address, length, buffer);
        }
        bool acquire_gprobe() override;
        void release_gprobe() override;
        void sleep_ms(u32 ms) override;
        TAVDP& dp;
    };

    explicit TAVDP(u32 output) : _output(output) {}
    friend void dp_init(u32 raster);
    static u32 hot_plug_thread(void*);
    link_status_t tend_link(link_status_t (AlteraDPTx::*step)());
    void set_upgrading(bool upgrading);
    void converter_restarts();
    void wait_until_booted() const;
    bool converter_runs();
    void identify_converter();
    void set_colorimetry();

    void reg_write(u32 reg, u32 value) override;
    u32 reg_read(u32 reg) override;
    void lock() override;
    void unlock() override;
    void reset_hw() override;
    void delay_us(u32 us) override;
    void apply_standard(u32) override {}

    const u32 _output;
    ReadPort _read_port{_output};
    HdrMetadata _hdr{_read_port};
    Converter _converter{*this};
    ready_mutex _link_mutex;  // held by who may train the link or reset the converter
    bool _upgrading = false, _video_disabled = false;
    bool _restarted = true;  // the converter has not been identified since
    u64 _boots_until_ms = 0;
    u32 _colour_space = 0;
};

}  // namespace mv
