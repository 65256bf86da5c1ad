// Makes the fault types of one input: for each fault the class that knows where its settings go on this card.
#pragma once
#include "libvisin/faults/fault_ids.h"
#include "libvisin/faults/fault_type.h"

namespace mv {

namespace visin {
class AudioInput;
class VideoInput;
}  // namespace visin

class FaultTypeFactory : public ArenaObject<FaultTypeFactory> {
  public:
    FaultTypeFactory(visin::VideoInput* video, visin::AudioInput* audio) : _video(video), _audio(audio) {}

    FaultType* create(visin_fault_id_t id, u32 wait, u32 hold, s32 level) const;  // null: the pool is empty
    static AllocOnlyArena* typePool();  // for FaultType::setAllocator; its slots fit all these classes

  private:
    FaultType* createFor(visin_fault_id_t id) const;

    visin::VideoInput* _video;
    visin::AudioInput* _audio;
};

}  // namespace mv
