// The other core's side of the firmware's services. Each call is a whole exchange, and throws a refusal in
// the card's own words.
#pragma once
#include <stdexcept>

#include "tools/peer.h"

namespace tools {

std::string big_endian(uint64_t value, unsigned bytes);

// ---- JSON-RPC
enum : uint8_t { RPC_REQUEST = 1, RPC_POLL = 4 };
struct RpcError : std::runtime_error {
    RpcError(int number, const std::string& message) : std::runtime_error(message), code(number) {}
    int code;
};
std::string json_string(const std::string& text);
std::string rpc_request(const std::string& method, const std::string& params = "{}");
void rpc_check(const std::string& reply);
std::string rpc_result(Peer& peer, const std::string& method, const std::string& params = "{}");

// ---- Protocol packets
enum : uint8_t { UMD_PACKET, FILE_PACKET, TIMER_PACKET };
struct PacketReply {
    uint8_t status;
    std::string data;
};
PacketReply packet(Peer& peer, uint8_t type, uint8_t argument, const std::string& data = "");

enum : uint8_t { IMAGE_VIDEO = 0, TSL_3_1 = 3, TSL_4_0 = 5, TSL_5_0 = 7 };  // what a reader speaks
void umd_configure(Peer& peer, uint8_t readers_0_and_1, uint8_t readers_2_and_3);
void umd_send(Peer& peer, uint8_t reader, const std::string& bytes);
enum : uint8_t { RED_LAMP = 1, GREEN_LAMP = 2 };
void umd_light(Peer& peer, uint8_t display, uint8_t lamps);  // by TSL 3.1

std::vector<std::string> file_list(Peer& peer, const std::string& directory);
std::string file_read(Peer& peer, const std::string& name);
void file_write(Peer& peer, const std::string& name, const std::string& content);
bool file_remove(Peer& peer, const std::string& name);
std::string site_command(Peer& peer, const std::string& command, const std::string& parameter = "");

// ---- Fonts and pictures, in slots such as "font_1". A font is read only after `slot_load` has returned.
std::string sha256(const std::string& content);
std::string slot_file(const std::string& slot);
std::string slot_load(Peer& peer, const std::string& slot, const std::string& content);  // returns the digest

// ---- Thumbnails: a BMP file as it arrives, with red and blue swapped. Inputs count from 0.
std::string thumbnail(Peer& peer, uint32_t input, uint32_t width, uint32_t height);

}  // namespace tools
