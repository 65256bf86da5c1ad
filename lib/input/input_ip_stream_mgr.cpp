#include <assert.h>

#include "lib/input/input_ip.h"
#include "lib/util/number.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/data_ports.h"
#include "sw/sdi/reference/tav_reference.h"
#include "zyk/kprintf.h"

namespace mv {

static bool valid(bool is, const char* otherwise) {
    if (!is) puts(otherwise);
    return is;
}
static bool valid_stream(u32 stream) { return valid(stream < MAX_VID_INPUTS, "Invalid stream ID"); }
static bool valid_port(u32 port) { return valid(port < MAX_ENET_DATA_PORT, "Invalid Data Port(enet)"); }
static bool valid_udp_port(u32 udp_port, u32 stream) {
    if (udp_port > 0xFFFF) kprintf("Invalid Port Number on stream %d\n", stream);
    return udp_port <= 0xFFFF;
}

// ---- Flows

struct Endpoint {
    u32 addr, udp_port;
    bool operator==(const Endpoint&) const = default;
};

// The video, audio or ancillary flows of all streams. Who owns a receiver follows from their settings.
template <u32 PER_STREAM, void (*program)(u32 flow, u32 port, u32 addr, u32 udp_port)>
class FlowFamily {
  public:
    struct Flow {
        bool enabled;
        Endpoint source;
    };
    const Flow& operator()(u32 flow, u32 port) const { return _flows[flow][port]; }

    void setSource(u32 flow, u32 port, bool enabled, Endpoint source) {
        Flow& f = _flows[flow][port];
        if (f.enabled == enabled && f.source == source) return;
        program(flow, port, enabled ? source.addr : 0, enabled ? source.udp_port : 0);
        f = {enabled, source};
    }
    void setAddr(u32 stream, u32 group, u32 port, u32 addr) {
        if (!exists(stream, group, port)) return;
        const u32 flow = stream * PER_STREAM + group;
        setSource(flow, port, _flows[flow][port].enabled, {addr, _flows[flow][port].source.udp_port});
    }
    void setUdpPort(u32 stream, u32 group, u32 port, u32 udp_port) {
        if (!exists(stream, group, port) || !valid_udp_port(udp_port, stream)) return;
        const u32 flow = stream * PER_STREAM + group;
        setSource(flow, port, _flows[flow][port].enabled, {_flows[flow][port].source.addr, udp_port});
    }
    void setEnable(u32 stream, u32 port, bool enabled) {
        for (u32 flow = stream * PER_STREAM; flow < (stream + 1) * PER_STREAM; ++flow)
            setSource(flow, port, enabled, _flows[flow][port].source);
    }
    void init(u32 stream) {
        for (u32 flow = stream * PER_STREAM; flow < (stream + 1) * PER_STREAM; ++flow)
            for (Flow& f : _flows[flow]) f.enabled = false;
    }

    int findOwner(u32 flow, u32 port) const {
        const int first = firstLike(flow, port);
        return first == int(flow) ? -1 : first;
    }
    u32 owner(u32 flow, u32 port) const {  // itself while no flow like it is enabled
        const int first = _flows[flow][port].enabled ? firstLike(flow, port) : -1;
        return first < 0 ? flow : u32(first);
    }

    static bool exists(u32 stream, u32 group, u32 port) {
        return valid_stream(stream) && valid_port(port) && valid(group < PER_STREAM, "Invalid Group ID");
    }

  private:
    int firstLike(u32 flow, u32 port) const {
        const u32 group = hw_xge_streams_per_group() * PER_STREAM, first = flow / group * group;
        for (u32 t = first; t < min(first + group, u32(std::size(_flows))); ++t)
            if (_flows[t][port].enabled && _flows[t][port].source == _flows[flow][port].source) return int(t);
        return -1;
    }

    Flow _flows[MAX_VID_INPUTS * PER_STREAM][MAX_ENET_DATA_PORT];
};

static void program_audio(u32 flow, u32 port, u32 addr, u32 udp_port) {
    hw_set_xge_aud_strm_src(flow / MAX_AUD_GRP_PER_INPUT, flow % MAX_AUD_GRP_PER_INPUT, port, addr, udp_port);
}
static FlowFamily<1, hw_set_xge_vid_strm_src> video;
static FlowFamily<MAX_AUD_GRP_PER_INPUT, program_audio> audio;
static FlowFamily<1, hw_set_xge_anc_strm_src> ancillary;

void input_ip_vid_set_source(u32 flow, u32 port, bool enabled, u32 addr, u32 udp_port) {
    if (video.exists(flow, 0, port) && valid_udp_port(udp_port, flow))
        video.setSource(flow, port, enabled, {addr, udp_port});
}
int input_ip_vid_find_owner(u32 flow, u32 port) { return video.findOwner(flow, port); }
int input_ip_aud_find_owner(u32 flow, u32 port) { return audio.findOwner(flow, port); }
int input_ip_anc_find_owner(u32 flow, u32 port) { return ancillary.findOwner(flow, port); }

// ---- Streams

static struct { u32 port_request, port_active; } streams[MAX_VID_INPUTS];

void input_ip_stream_init(u32 stream) {
    if (!valid_stream(stream)) return;
    streams[stream] = {.port_request = 0, .port_active = 1};  // so that the first selection is written
    video.init(stream);
    audio.init(stream);
    ancillary.init(stream);
}

void input_ip_stream_set_enable(u32 stream, bool enable) {
    if (!valid_stream(stream)) return;
    for (u32 port = 0; port < MAX_ENET_DATA_PORT; ++port) {
        video.setEnable(stream, port, enable);
        audio.setEnable(stream, port, enable);
        ancillary.setEnable(stream, port, enable);
    }
}

void input_ip_stream_set_addr(u32 stream, u32 port, u32 addr) { video.setAddr(stream, 0, port, addr); }
void input_ip_stream_set_audio_addr(u32 stream, u32 group, u32 port, u32 addr) {
    audio.setAddr(stream, group, port, addr);
}
void input_ip_stream_set_anc_addr(u32 stream, u32 port, u32 addr) {
    ancillary.setAddr(stream, 0, port, addr);
}
void input_ip_stream_set_udp_port(u32 stream, u32 port, u32 udp) { video.setUdpPort(stream, 0, port, udp); }
void input_ip_stream_set_audio_udp_port(u32 stream, u32 group, u32 port, u32 udp) {
    audio.setUdpPort(stream, group, port, udp);
}
void input_ip_stream_set_anc_udp_port(u32 stream, u32 port, u32 udp) {
    ancillary.setUdpPort(stream, 0, port, udp);
}

bool input_ip_stream_get_enable(u32 stream) { return valid_stream(stream) && video(stream, 0).enabled; }
u32 input_ip_stream_get_addr(u32 stream, u32 port) {
    return video.exists(stream, 0, port) ? video(stream, port).source.addr : 0;
}
u32 input_ip_stream_get_udp_port(u32 stream, u32 port) {
    return video.exists(stream, 0, port) ? video(stream, port).source.udp_port : 0;
}
u32 input_ip_stream_get_active_addr(u32 stream) {
    return valid_stream(stream) ? video(stream, streams[stream].port_active).source.addr : 0;
}

// ---- Rates

static void assert_exists(u32 strm, u32 grp, u32 enet) {
    assert(enet < MAX_ENET_DATA_PORT);
    assert(strm < MAX_VID_INPUTS);
    assert(grp < MAX_AUD_GRP_PER_INPUT);
}

int input_ip_mgr_get_xge_strm_rx_rate(u32 strm, u32 enet) {
    assert_exists(strm, 0, enet);
    return hw_get_xge_strm_rx_rate(video.owner(strm, enet), strm, enet);
}
int input_ip_mgr_get_xge_vid_strm_rx_rate(u32 strm, u32 enet) {
    assert_exists(strm, 0, enet);
    return hw_get_xge_vid_strm_rx_rate(video.owner(strm, enet), enet);
}
int input_ip_mgr_get_xge_aud_strm_rx_rate(u32 strm, u32 grp, u32 enet) {
    assert_exists(strm, grp, enet);
    const u32 owner = audio.owner(strm * MAX_AUD_GRP_PER_INPUT + grp, enet);
    return hw_get_xge_aud_strm_rx_rate(owner / MAX_AUD_GRP_PER_INPUT, owner % MAX_AUD_GRP_PER_INPUT, enet);
}
int input_ip_mgr_get_xge_anc_strm_rx_rate(u32 strm, u32 enet) {
    assert_exists(strm, 0, enet);
    return hw_get_xge_anc_strm_rx_rate(ancillary.owner(strm, enet), enet);
}

// ---- The choice of a data port

void input_ip_stream_set_port_select(u32 stream, u32 option) {
    if (valid_stream(stream) && valid(option <= MAX_ENET_DATA_PORT, "Invalid data port select option"))
        streams[stream].port_request = option ? option - 1 : ENET_AUTO;
}
u32 input_ip_stream_get_port_select(u32 stream) {
    return valid_stream(stream) ? streams[stream].port_active : 0;
}

u32 input_ip_select_by_rate(u32 current, u32 rate0, u32 rate1) {
    const u32 best = max(rate0, rate1);
    return (current ? rate1 : rate0) >= best - best / 10 ? current : !current;
}

void input_ip_mgr_update_data_port() {
    for (u32 stream = 0; stream < MAX_VID_INPUTS; ++stream) {
        auto& [port_request, port_active] = streams[stream];
        u32 enet_select = port_request;
        if (enet_select == ENET_AUTO)
            enet_select =
                input_ip_select_by_rate(port_active, u32(input_ip_mgr_get_xge_strm_rx_rate(stream, 0)),
                                        u32(input_ip_mgr_get_xge_strm_rx_rate(stream, 1)));
        assert(enet_select < ENET_AUTO);
        if (enet_select == port_active) continue;
        port_active = enet_select;
        hw_set_input_data_port(stream, enet_select);
    }
}

// ---- The data ports' own addresses

static Endpoint data_ports[MAX_ENET_DATA_PORT];

static void set_data_port(u32 port, Endpoint own) {
    data_ports[port] = own;
    hw_set_xge_port_udp(port, own.addr, own.udp_port);
}

void input_data_port_set_addr(u32 port, u32 ipv4_address) {
    if (valid_port(port)) set_data_port(port, {ipv4_address, data_ports[port].udp_port});
}
u32 input_data_port_get_addr(u32 port) { return valid_port(port) ? data_ports[port].addr : 0; }
void input_data_port_set_udp_port(u32 port, u32 udp_port) {
    if (valid_port(port) && valid_udp_port(udp_port, tav_reference().streamNumber()))
        set_data_port(port, {data_ports[port].addr, udp_port});
}

void input_gmp_sfp_select(u32 port) {
    if (valid(port < 2, "Invalid GMP SFP Port selection")) hw_set_gmp_sfp_port(port);
}

}  // namespace mv
