// Whose records the settings hold. A new one gets a line here, and the build fails if its id is taken. The
// modules that the runtime leaves idle are handed theirs by whoever starts them.
#pragma once
#include <array>
#include <bit>

#include "lib/util/types.h"

namespace mv {

struct nv_ids {
    u16 first, count = 1;
    constexpr operator u16() const { return first; }
    constexpr u16 operator[](u32 n) const { return u16(first + n); }
};

struct nv_records {                  // in the order of their ids
    nv_ids old_network{1};           // net/net_settings.cpp, of cards whose ports had no records of their own
    nv_ids snmp{2};                  // net/net_settings.cpp
    nv_ids aux_serial{7};            // sw/menus/serial_menu.cpp
    nv_ids timecode{23};             // libmv/protocols/time/ltc.cpp
    nv_ids high_level{100, 4};       // sw/app/nv_clear.cpp, which deletes them; nobody stores any
    nv_ids wall{3600};               // libvisout/wall/display_wall_nv.cpp
    nv_ids modes_3d{3650};           // libvisout/wall/display_wall_nv.cpp
    nv_ids router_ack{4000};         // libmv/protocols/serial/routers.cpp
    nv_ids streams{5200};            // sw/sources/stream_description.cpp
    nv_ids ports{6000, 300};         // net/net_settings.cpp
    nv_ids routes{6300, 30};         // net/net_settings.cpp
    nv_ids video_monitor{7000, 36};  // libvisin/video/video_mon_props.cpp, by input
    nv_ids displays_json{9010};      // libvisout/wall/display_wall_nv.cpp
    nv_ids themes{9100, 4};          // layout/rpc/json_rpc_methods.cpp, by display
};
inline constexpr nv_records NV;

static_assert(
    [] {
        u32 free = 1;
        for (const nv_ids ids : std::bit_cast<std::array<nv_ids, sizeof NV / sizeof(nv_ids)>>(NV)) {
            if (ids.first < free) return false;
            free = ids.first + ids.count;
        }
        return free <= 0x10000;
    }(),
    "an id has two owners, or stands out of order");

}  // namespace mv
