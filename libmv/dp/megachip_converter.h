// The protocol converter behind a DisplayPort transmitter: which one it is, and the upgrade of its firmware
// from the flash archive. While it is upgraded it answers no AUX request, and nobody else may reset it.
#pragma once
#include "lib/util/types.h"

namespace mv {

class GProbeInterface;

class MegaChipConverter {
  public:
    enum : u32 { TYPE_2800IR, TYPE_PUMA, TYPE_MC2850, TYPE_MC290, TYPE_UNKNOWN };
    enum upgrade_result : u32 { UPGRADED, UPGRADE_FAILED, FILE_REJECTED, NO_TRANSPORT };
    enum isp_result : u32 { ISP_DONE, ISP_STEP_FAILED, ISP_CRC_MISMATCH };

    void read_device_info();
    void detect_device();  // an unknown one keeps the type
    void print_device_info() const;
    u32 type() const { return _type; }
    bool is_mc290() const { return _type == TYPE_MC290; }

    upgrade_result upgrade(u32 type_index);
    // Its flash was erased, and nothing has been verified there since.
    bool get_isp_mode() const { return isp_mode; }
    void set_isp_mode(bool on) { isp_mode = on; }

  protected:
    explicit MegaChipConverter(GProbeInterface& gprobe) : _gprobe(gprobe) {}
    ~MegaChipConverter() = default;
    virtual void reset_hw() = 0;
    virtual bool aux_read(u32 address, u8* buffer, int length) = 0;
    virtual bool acquire_gprobe() = 0;
    virtual void release_gprobe() = 0;
    virtual void sleep_ms(u32 ms) = 0;

    GProbeInterface& _gprobe;

  private:
    isp_result isp_program(u16 expected_crc, u32 type_index);
    bool start_loader();
    bool verify_flash(u16 expected_crc, u32 size);
    void restart();
    void print_version(const char* when) const;

    u32 _type = TYPE_UNKNOWN;
    struct {
        u8 oui[3];
        char device_id[7];
        u8 hw_rev_major, hw_rev_minor, fw_major, fw_minor;
    } _info = {};
    bool isp_mode = false;
};

}  // namespace mv
