// Two TCP servers that push the state of the general-purpose inputs, real and virtual, to one client each.
// A new client replaces the old one, and what clients send is dropped. The start-up starts neither.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u16 GPI_PORT = 9673, VGPI_PORT = 9675;
using GpiMessage = u8[8];
using VgpiMessage = u8[512];

void gpic_start(s32 priority);
void gpic_notify();                       // a thread of the server sends one message
void gpi_null_hook(GpiMessage& message);  // this card has no such inputs: zeros

void vgpic_start(s32 priority);
void vgpic_send(const VgpiMessage& message);  // in the caller's thread

}  // namespace mv
