/*
 * Drives a DisplayPort transmitter: it talks to the display (the sink) over the AUX channel,
 * trains the main link and trains it again when needed. poll turns the hardware status into a
 * plug, an unplug, an interrupt, a change of video standard or a check of the link. Training reads
 * what the sink can do, then steps through patterns that are set on both sides, and the result
 * decides about later tries and resets. Each aux_read or aux_write holds the lock for one
 * transaction only, so others may come between two of them.
 */
#include "libmv/dp/altera_dp_tx.h"

#include "lib/util/lock_scope.h"
#include "lib/util/number.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// Registers of the sink, reached over AUX; reg_read and reg_write address the transmitter's own.
enum dpcd_address : u32 {
    MAX_LINK_RATE = 0x001,
    MAX_LANE_COUNT = 0x002,
    TRAINING_AUX_RD_INTERVAL = 0x00E,
    LINK_BW_SET = 0x100,
    LANE_COUNT_SET = 0x101,
    TRAINING_PATTERN_SET = 0x102,
    TRAINING_LANE0_SET = 0x103,
    LANE0_1_STATUS = 0x202,
    LANE_ALIGN_STATUS = 0x204,
    ADJUST_REQUEST_LANE0_1 = 0x206,
};
// Units of 0.27 Gbit/s for each lane: 10 is 2.7 and 20 is 5.4.
enum : u32 { RATE_1_62 = 6, RATE_2_7 = 10, RATE_5_4 = 20, RATE_8_1 = 30 };

// What a silent retry does isn't told.
template <class... A>
void AlteraDPTx::report(format_text<A...> text, A... arguments) const {
    if (!_trying_again) kprintf(text, arguments...);
}

// ---- The AUX channel

constexpr u32 AUX_REPLIED = 1u << 31, AUX_READY = 1u << 30, AUX_REPLY_LENGTH = 0x1F;
constexpr u32 AUX_POLL_US = 5;

void AlteraDPTx::aux_reset() {
    reg_write(AUX_RESET, 1);
    reg_write(AUX_RESET, 0);
}

bool AlteraDPTx::aux_wait_ready() {
    // 200 polls of 5 us wait for about 1 ms.
    for (u32 polls = 0; polls < 200; ++polls) {
        if (reg_read(AUX_CONTROL) & AUX_READY) return true;
        reg_read(AUX_BYTES);
        delay_us(AUX_POLL_US);
    }
    report("Error: AUX Interface not available! Resetting Interface...\n");
    aux_reset();
    return false;
}

// A sink that keeps putting us off is told of once: a line takes the console longer than all the polls.
bool AlteraDPTx::aux_get_reply(u8* buffer, int length) {
    enum reply : u32 { ACK, NACK, DEFER };
    u32 told = ACK;
    for (u32 polls = 0; polls < 100; ++polls) {
        const u32 control = reg_read(AUX_CONTROL);
        // The length includes the reply command: 17 means 16 bytes of data. Without a reply of any
        // length this is -1, and nothing is copied.
        const int data_bytes = int(control & AUX_REPLY_LENGTH) - 1;
        if (data_bytes > AUX_MAX_BYTES) {
            report("Error: Maximum AUX reply length exceeded!\n");
            return false;
        }
        if (control & AUX_REPLIED) {
            const u32 reply = reg_read(AUX_BYTES) & 3;
            if (reply == ACK) {
                // A shorter answer leaves the rest of the buffer as it was and still succeeds, so
                // callers set their bytes beforehand.
                for (int i = 0; i < min(data_bytes, length); ++i) buffer[i] = u8(reg_read(AUX_BYTES + 1 + i));
                return true;
            }
            if (reply == NACK) {
                report("AUX NACK received, exiting\n");
                return false;
            }
            if (reply != told)
                report("%s\n",
                       reply == DEFER ? "AUX DEFER received, trying again" : "Invalid AUX reply command");
            told = reply;
        }
        delay_us(AUX_POLL_US);
    }
    return false;
}

bool AlteraDPTx::aux_transaction(aux_command cmd, u32 address, u8* buffer, int length) {
    constexpr int ATTEMPTS = 10;
    if (!buffer || length < 0 || length > AUX_MAX_BYTES) {
        puts("AUX payload length is not in supported range.");
        return false;
    }
    // The 20-bit address is split 4, 8 and 8, with the command above its top bits, and the length
    // is sent less one. Address 0x00202 gives 0, 0x02 and 0x02; 16 bytes are sent as 15.
    const u32 header[] = {cmd << 4 | (address >> 16 & 0xF), address >> 8 & 0xFF, address & 0xFF,
                          u32(length - 1)};
    const int outgoing = cmd == AUX_WRITE ? length : 0;
    for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
        if (!aux_wait_ready()) return false;
        u32 sent = 0;
        for (const u32 byte : header) reg_write(AUX_BYTES + sent++, byte);
        for (int i = 0; i < outgoing; ++i) reg_write(AUX_BYTES + sent++, buffer[i]);
        // Comes after the bytes that it counts: 4 for a read, 5 for a write of one byte.
        reg_write(AUX_CONTROL, sent);
        delay_us(AUX_POLL_US);
        // A write expects no data back, so the length passed is 0 then.
        if (aux_get_reply(buffer, length - outgoing)) return true;
        // A NACK leads here as well and is tried again like a missing reply.
        aux_reset();
    }
    report("Error: AUX not responding after %d attempts!!\n", ATTEMPTS);
    return false;
}

bool AlteraDPTx::aux_locked(aux_command cmd, u32 address, u8* buffer, int length) {
    // Held through all attempts; aux_transaction takes no lock itself.
    const LockScope<&AlteraDPTx::lock, &AlteraDPTx::unlock, AlteraDPTx*> channel(this);
    // A null buffer stands for aux_buf: a write sends what it holds, a read leaves the answer
    // there.
    return aux_transaction(cmd, address, buffer ? buffer : aux_buf, length);
}
bool AlteraDPTx::aux_write(u32 address, int length, u8* buffer) {
    return aux_locked(AUX_WRITE, address, buffer, length);
}
bool AlteraDPTx::aux_read(u32 address, int length, u8* buffer) {
    return aux_locked(AUX_READ, address, buffer, length);
}

// Two bytes with a nibble for each lane.
bool AlteraDPTx::read_lanes(u32 address, u32& nibbles) {
    u8 low = 0, high = 0;
    if (!aux_read(address, 1, &low) || !aux_read(address + 1, 1, &high)) return false;
    // Lane 0 is in the lowest nibble: 0x77 and 0x00 become 0x0077, with lanes 0 and 1 set.
    nibbles = u32(high) << 8 | low;
    return true;
}

// ---- The main link

void AlteraDPTx::send(pattern p) {
    // Rate and lane count go along with each pattern, so they must be set first. Rate 20 with 4
    // lanes gives 0xC2880080, plus the pattern.
    reg_write(CONTROL, 0xC0080000 | link_rate << 21 | u32(lane_count) << 5 | p);
}

void AlteraDPTx::set_video_idle(bool idle) {
    // While training runs, its patterns own this register. A request made then is dropped, not
    // kept for later.
    if (!_training) send(idle ? IDLE : VIDEO);
}

void AlteraDPTx::set_msa_color(u32 bpc, u32 encoding, u32 colorimetry, u32 flag12, u32 flag13) {
    // Only flag13 is reduced to one bit. The others aren't masked: flag12 must be 0 or 1, and the
    // rest must fit in four bits each.
    reg_write(MSA_COLOR, u32(flag13 > 0) << 13 | flag12 << 12 | colorimetry << 8 | encoding << 4 | bpc);
}

static bool is_link_rate(u32 code) {
    return code == RATE_1_62 || code == RATE_2_7 || code == RATE_5_4 || code == RATE_8_1;
}

u32 AlteraDPTx::check_link_rate(u32 code) {
    if (is_link_rate(code)) return code;
    kprintf("Error: Unknown DP Link Rate %02X\n", code);
    return RATE_5_4;
}

bool AlteraDPTx::read_sink_capabilities() {
    u8 rate = 0, lanes = 0;
    if (!aux_read(MAX_LINK_RATE, 1, &rate) || !aux_read(MAX_LANE_COUNT, 1, &lanes)) return false;
    rate &= 0x1F;
    // The upper bits are flags of the sink: 0xC4 means four lanes.
    lanes &= 0x1F;
    const bool good_rate = is_link_rate(rate), good_lanes = lanes == 1 || lanes == 2 || lanes == 4;
    if (!good_rate) report("Invalid MAX_LINK_RATE [%02X] read from DP sink\n", rate);
    if (!good_lanes) report("Invalid MAX_LANE_COUNT [%02X] read from DP sink\n", lanes);
    if (!good_rate || !good_lanes) return false;
    // Stored only once both are good, so a failed read leaves the former pair in place.
    link_rate = rate;
    lane_count = lanes;
    return true;
}

bool AlteraDPTx::check_link_status(bool cr_only) {
    constexpr u32 CR_DONE = 1, EQ_DONE = 2, SYMBOL_LOCKED = 4, ALIGN_DONE = 1;
    const u32 wanted = cr_only ? CR_DONE : CR_DONE | EQ_DONE | SYMBOL_LOCKED;
    u32 status;
    if (!read_lanes(LANE0_1_STATUS, status)) return false;
    // Only lanes in use count: 0x0077 passes with two lanes, but fails at lane 2 with four.
    for (u32 lane = 0; lane < lane_count; ++lane, status >>= 4) {
        if ((status & wanted) != wanted) return false;
        u8 align = 0;
        if (!cr_only && !(aux_read(LANE_ALIGN_STATUS, 1, &align) && align & ALIGN_DONE)) return false;
    }
    return true;
}

// ---- Training

bool AlteraDPTx::wait_for_drive() {
    constexpr u32 BUSY = 1u << 31;
    for (u32 waits = 0; reg_read(DRIVE_UPDATE) & BUSY; ++waits) {
        // Gives up after 32 waits of 500 us, which is 16 ms.
        if (waits == 32) return false;
        delay_us(500);
    }
    return true;
}

// Sets the lanes' levels, and tells the sink.
bool AlteraDPTx::apply_drive() {
    constexpr u32 APPLY = 2;
    if (!wait_for_drive()) return false;
    u8 levels[LANES];
    for (u32 lane = 0; lane < LANES; ++lane) {
        // The two sides pack the levels differently: pre-emphasis 2 with swing 1 is 9 here and 17
        // for the sink.
        reg_write(LANE_DRIVE + lane, pre_emphasis[lane] << 2 | voltage_swing[lane]);
        levels[lane] = u8(pre_emphasis[lane] << 3 | voltage_swing[lane]);
    }
    reg_write(DRIVE_UPDATE, APPLY);
    // The sink is told only after the transmitter has finished its update.
    return wait_for_drive() && aux_write(TRAINING_LANE0_SET, LANES, levels);
}

bool AlteraDPTx::train_step() {
    constexpr u32 NO_SCRAMBLING = 0x20;
    const pattern p = training_pattern;
    if (p > TPS3 || lane_count > LANES) {
        report("Invalid link training parameters\n");
        return false;
    }
    // The sink learns which pattern to expect before it is sent. Scrambling is off for the
    // training patterns and on for video.
    if (!write_byte(TRAINING_PATTERN_SET, u8(p == VIDEO ? p : p | NO_SCRAMBLING))) return false;
    send(p);
    u8 interval = 0;
    if (!apply_drive() || !aux_read(TRAINING_AUX_RD_INTERVAL, 1, &interval)) return false;
    // The interval counts in steps of 4 ms: 2 waits 8 ms, and 0 waits the minimum of 1 ms.
    delay_us(max((interval & 0x7F) * 4000, 1000));
    // The first pattern needs clock recovery alone, later ones the whole status; video ends the
    // training and isn't checked.
    if (p == VIDEO || check_link_status(p == TPS1)) return true;

    u32 requests;
    if (!read_lanes(ADJUST_REQUEST_LANE0_1, requests)) return false;
    for (u32 lane = 0; lane < LANES; ++lane, requests >>= 4) {
        // Kept for apply_drive in the next step. A request of 6 means swing 2 and pre-emphasis 1.
        voltage_swing[lane] = requests & 3;
        pre_emphasis[lane] = requests >> 2 & 3;
    }
    return false;
}

bool AlteraDPTx::run_training() {
    constexpr u32 ENHANCED_FRAMING = 0x80, STEPS = 5;
    if (!read_sink_capabilities()) {
        report("Unable to successfully read DP sink device capabilities, exiting link training\n");
        return false;
    }
    const bool announced =
        write_byte(LINK_BW_SET, u8(link_rate)) && write_byte(LANE_COUNT_SET, lane_count | ENHANCED_FRAMING);
    training_pattern = TPS1;
    // Two good steps lead to video, which leaves room for three failures of the first pattern. A
    // failure of the second costs two steps, since it goes back to the first.
    for (u32 step = 0; announced && step < STEPS; ++step) {
        if (!train_step()) {
            training_pattern = TPS1;
        } else if (training_pattern == TPS1) {
            training_pattern = link_rate == RATE_5_4 ? TPS3 : TPS2;
        } else {
            training_pattern = VIDEO;
            // Training counts as done only if the switch to video succeeds on both sides.
            return train_step();
        }
    }
    report("Link Training failed...\n");
    return false;
}

link_status_t AlteraDPTx::link_train() {
    _training = true;
    const bool done = run_training();
    _training = false;
    return done ? LINK_TRAINED : LINK_FAILED;
}

// ---- Hot plugs

link_status_t AlteraDPTx::retrain() {
    if (std_change_enabled) apply_standard(current_std);
    delay_us(2000);
    return ended(link_train());
}

// A failure resets the hardware. Where that doesn't help, or is too soon after the last reset, one later try
// does so too: with more of them a display that wakes up slowly would be reset for ever.
link_status_t AlteraDPTx::ended(link_status_t training) {
    constexpr u32 RETRY_MS = 2000, RESET_MS = 10'000;
    const bool failed = training == LINK_FAILED;
    const u64 now = uptime_ms();
    // 0 means that no try is pending, which poll relies on.
    _next_try_ms = failed ? now + RETRY_MS : 0;
    if (!failed) trained = _retry_may_reset = true;
    // A first failure resets at once and bars the next reset for 10 s. Retries at least 2 s apart
    // only train until then; the first to fail after that resets once more and clears
    // _retry_may_reset, so the ones behind it only train.
    if (failed && now >= _next_reset_ms && (!_trying_again || _retry_may_reset)) {
        _retry_may_reset = !_trying_again;
        _next_reset_ms = now + RESET_MS;
        reset_hw();
    }
    return training;
}

// A display may need long to wake up after its plug.
link_status_t AlteraDPTx::try_again() {
    if (uptime_ms() < _next_try_ms) return LINK_QUIET;
    // Silences report and marks this as a retry for ended, so it must stay set until ended has
    // returned.
    _trying_again = true;
    const link_status_t result = ended(link_train());
    _trying_again = false;
    // The caller has heard of the first failure; later ones stay quiet.
    return result == LINK_FAILED ? LINK_QUIET : result;
}

link_status_t AlteraDPTx::handle_unplug() {
    send(IDLE);
    trained = false;
    // Cancels the pending try, so the next plug goes to retrain and not to try_again.
    _next_try_ms = 0;
    return LINK_UNPLUGGED;
}

void AlteraDPTx::change_standard() {
    kprintf("Changing Video Standard to %u\n", requested_std);
    // The link idles while the standard changes and carries video again afterwards.
    send(IDLE);
    current_std = requested_std;
    apply_standard(current_std);
    send(VIDEO);
}

// The low two bits hold the event and EVENT is their mask; PLUGGED is a bit of its own. Status 5
// is a plug event with a display present.
enum : u32 { NO_EVENT, PLUG_EVENT, PULSE, EVENT = 3, PLUGGED = 4 };

// Only the latest event is told: an interrupt hides the plug before it.
u32 AlteraDPTx::read_status() {
    const u32 status = reg_read(STATUS), event = status & EVENT;
    // Status 6, an interrupt with a display present, counts as a plug as long as the link isn't
    // trained.
    const bool hides_plug = event != NO_EVENT && status & PLUGGED && !trained;
    if (event == PLUG_EVENT || hides_plug) _plug_event = true;
    return status;
}

link_status_t AlteraDPTx::poll() {
    const u32 status = read_status(), event = status & EVENT;
    // Plugs come before all else: the later branches rely on no plug waiting to be handled.
    if (_plug_event) {
        _plug_event = false;
        if (!(status & PLUGGED)) return handle_unplug();
        return _next_try_ms ? try_again() : retrain();  // the converter's own reset may look like a plug
    }
    // An interrupt from the sink is left to the caller.
    if (event != NO_EVENT) return event == PULSE ? LINK_INTERRUPT : LINK_QUIET;
    if (std_change_enabled && requested_std != current_std) {
        change_standard();
        return LINK_QUIET;
    }
    if (_next_try_ms) return status & PLUGGED ? try_again() : LINK_QUIET;
    // A link that was never trained waits for a plug. One that has lost its lock is trained again
    // below, without applying the standard anew as retrain may do.
    if (!trained || check_link_status(false)) return LINK_QUIET;
    return ended(link_train());
}

}  // namespace mv
