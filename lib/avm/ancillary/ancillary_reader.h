// Reads what an input's receiver has found beside the picture in one field, and hands each piece to its
// decoder: ancillary packets of eight kinds and, of standard definition, what its lines carry.
#pragma once
#include "lib/avm/ancillary/input_captions.h"
#include "lib/avm/ancillary/payloads.h"

namespace mv {

class AncillaryReader {
  public:
    static void registerPackets();  // with the receivers of all inputs

    explicit AncillaryReader(visin::VideoInput& video) : _video(video) {}
    void readField();
    void videoLost();
    AvmFlags& flags() { return _flags; }

  private:
    struct PacketKind {
        u8 did, sdid;
        void (AncillaryReader::*take)(ByteSpan bytes);
    };
    static const PacketKind KINDS[];

    void readPackets();
    void readSdWords();
    void readTeletextQueue();
    void emptyTeletextQueue();

    void takeCaptions(ByteSpan bytes);
    void takeSubtitles(ByteSpan bytes);
    void takeAfd(ByteSpan bytes);
    void takePayloadId(ByteSpan bytes);
    void takeTimeCodePacket(ByteSpan bytes);
    void takeCues(ByteSpan bytes);
    void takeDolbyMetadata(ByteSpan bytes);
    void takeClip(ByteSpan bytes);
    void takeTimeCode(u64 bits);
    void setVideoIndex(u32 word);
    void dropLapsed();
    void forgetSignal();

    visin::VideoInput& _video;
    AvmFlags _flags;
    InputCaptions _captions{_video, _flags};
    Presence _afd, _payloadId, _timeCode, _sourceId, _clip{SENDER_GONE_MS}, _cueParts;
    Scte104Message _cues;
    std::optional<u8> _lastAfd;  // the first one is no change
    u32 _videoIndex = 0;
};

}  // namespace mv
