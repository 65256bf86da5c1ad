// How a video input fills its status packet.
#include <cstring>

#include "libvisin/audio/audio_input.h"
#include "libvisin/standards/input_standard.h"
#include "libvisin/video_input.h"
#include "sw/sources/scaler_pkt_handler.h"

namespace mv::visin {

template <class T, u32 N>
static void copy(T (&to)[N], const T (&from)[N]) {
    memcpy(to, from, sizeof to);
}

static void put_xds(const XdsData& xds, input_status_t& pkt) {
    copy(pkt.contentAdvisory, xds.contentAdvisory);
    pkt.programLength = xds.programLength;
    pkt.tsid = xds.tsid;
    copy(pkt.callLetters, xds.callLetters);
    copy(pkt.programId, xds.programId);
    copy(pkt.timeOfDay, xds.timeOfDay);
    pkt.timeOfDay[4] |= xds.timeZone;
    pkt.cgmsA = xds.cgmsA;
    copy(pkt.networkName, xds.networkName);
    copy(pkt.programName, xds.programName);
}

static void put_ancillary(const AncillaryData& data, u32 aspectSource, input_status_t& pkt) {
    copy(pkt.sourceIdText, data.sourceIdText);
    copy(pkt.vitcText, data.vitcText);
    if (aspectSource == ASPECT_SOURCE_AFD)
        pkt.wssAfd[0] = u8(data.afd);
    else
        for (u32 n = 0; n < 3; ++n) pkt.wssAfd[n] = u8(data.wss[n]);
    pkt.videoIndex = u16(data.videoIndex);
    put_xds(data.xds, pkt);
    pkt.clip = data.clip;
}

void VideoInput::buildStatusPkt(input_status_t* pkt) {
    assert(_initialized);
    mutex_guard guard(&_lock);
    copyFaults(pkt);
    _labels.updateStatusPkt(*pkt, _format->interlaced);
    pkt->videoStandard = inputStdGetCode(_videoPresent ? _rasterCode : INPUTSTD_UNKNOWN);
    getAudioInput()->updateStatusPkt(pkt);
    pkt->videoPresent = _videoPresent;
    pkt->link = _link;
    _nielsen.updateStatusPkt(*pkt);
    put_ancillary(_ancillary, _settings.aspectSource, *pkt);
    pkt->input = u16(_input);
    pkt->scalerPktValue = u16(scaler_pkt_get_global());
}

}  // namespace mv::visin
