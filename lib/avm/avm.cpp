#include "lib/avm/avm.h"

#include <optional>

#include "lib/avm/ancillary/ancillary_reader.h"
#include "lib/util/poll_timer.h"
#include "libvisin/input_objects.h"
#include "sw/sdi/visin_counts.h"

namespace mv {
namespace {

std::optional<AncillaryReader> readers[MAX_VID_INPUTS];

AncillaryReader* reader_of(u32 input) {
    return input < MAX_VID_INPUTS && readers[input] ? &*readers[input] : nullptr;
}

template <class T>
T take(u32 input, std::atomic<T> AvmFlags::*flag) {
    AncillaryReader* reader = reader_of(input);
    return reader ? (reader->flags().*flag).exchange(T{}) : T{};
}

}  // namespace

void avm_init() {
    AncillaryReader::registerPackets();
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input)
        readers[input].emplace(video_input_of(input));
}

void avm_process_frame(u32 input, s32) {
    tick_counter_advance();
    if (AncillaryReader* reader = reader_of(input)) reader->readField();
}

void avm_video_lost(u32 input) {
    if (AncillaryReader* reader = reader_of(input)) reader->videoLost();
}

bool avm_afd_present(u32 input) { return take(input, &AvmFlags::afdSeen); }
bool avm_afd_changed(u32 input) { return take(input, &AvmFlags::afdChanged); }
bool avm_wst_seen(u32 input) { return take(input, &AvmFlags::teletextSeen); }
u32 avm_services_seen(u32 input) { return take(input, &AvmFlags::servicesSeen); }

void wst_decoder_reset(u32 input) {
    if (AncillaryReader* reader = reader_of(input)) reader->flags().otherSignal = true;
}
void wst_apply_page_number(u32 input) {
    if (AncillaryReader* reader = reader_of(input)) reader->flags().restartTeletext = true;
}

void selectDecodeServiceNum(u32 source, u32 service) {
    if (AncillaryReader* reader = reader_of(source)) reader->flags().service = service;
}

}  // namespace mv
