// Channel 1: what the other core forwards from control equipment, and its access to the CompactFlash card. A
// packet is a type, an argument, a length (16 bits) and data; the type's handler answers it with a status in
// the argument's place.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct ProtShmPacket {
    static constexpr u32 ZEROS = 256, REPLY_BYTES = 4092;

    u8 argument;
    const u8* data;  // ZEROS follow what has arrived, so texts end there at the latest
    u16 arrived;
    u16 length;  // what it states, as far as that has arrived
    bool print;  // the handler tells on the console what it does

    u8* reply;
    u16 replyLength = 0;

    const char* text(u32 offset = 0) const { return reinterpret_cast<const char*>(data + offset); }
};

class ProtShmHandler {
  public:
    virtual void init() {}
    virtual u8 handle(ProtShmPacket& packet) = 0;  // returns the status; 0 is success

  protected:
    ~ProtShmHandler() = default;
};

void prot_shm_init(int priority);
void prot_shm_register_handler(u8 type, ProtShmHandler* handler);  // five at most
u32 prot_shm_thread_func(void*);
void prot_shm_set_print(bool on);
void prot_shm_set_profile(bool on);

inline u8 umd_reader_protocols[4];  // what the other core has set its UMD readers to

}  // namespace mv
