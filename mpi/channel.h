// Channels to the other core: a pair of regions, one for each direction, and a message register that says
// which region has news. Callbacks run in the message interrupt's thread and must not block for long.
#pragma once
#include "mpi/mpi.h"

namespace mv {

struct Mpi_channel {
    char m_send_name[32];
    char m_recv_name[32];
    s32 m_send_handle;  // negative: not open
    s32 m_recv_handle;
    u32 m_send_length;  // both 0: the record is free
    u32 m_recv_length;
    Mpi_mutex m_lock;  // held while bytes go into or out of a region
    u32 m_msg_slot;    // message register that tells the other core
    u32 m_channel_no;
    int (*m_callback)(Mpi_channel* channel);  // when the other core has written
    void* m_user_data;
    void* m_user_data2;
    Mpi_channel* m_next;
};
using mpi_channel_callback = int (*)(Mpi_channel* channel);

constexpr u32 MPI_CHANNELS = 100, MESSAGE_SLOTS = 4;

// Null when the number is in use or a region can't be had. Messages may arrive before these calls return:
// what the callback needs is handed over as `user`. Channels of the second kind have message registers of
// their own.
Mpi_channel* mpi_create_channel(u32 number, u32 size, mpi_channel_callback callback);
Mpi_channel* mpi_create_channel_user(u32 number, u32 size, mpi_channel_callback callback, void* user);
Mpi_channel* mpi_create_channel2(u32 number, u32 size, mpi_channel_callback callback);
Mpi_channel* mpi_create_channel2_user(u32 number, u32 size, mpi_channel_callback callback, void* user,
                                      void* user2);
int mpi_destroy_channel(Mpi_channel* channel);
int mpi_destroy_channel2(Mpi_channel* channel);
void mpi_channel_table_clear();

// Returns the bytes sent, or less than 0. Waits up to 50 ms for the
// other core to take the last message, together with all other senders.
int mpi_shm_send_with_lock(Mpi_channel* channel, const void* data, u32 length);
int mpi_channel_send(Mpi_channel* channel, const void* data, u32 length);  // refuses what is too long
// The same for a service, which is named in its assertions (`function`) and messages.
int mpi_send_checked(const char* sender, const char* function, Mpi_channel* pchannel, const void* data,
                     u32 length);
// What is too long is reported in the sender's name.
bool mpi_message_fits(const char* sender, const Mpi_channel* channel, u32 length);

// ---- The default channel, for texts: what arrives is printed.
extern Mpi_channel s_mpi_default_channel;
int mpi_default_channel_init();
int mpi_shm_interrupt_get(void* buffer, u32 size);
int mpi_default_channel_print();  // takes what has arrived; returns its length
int mpi_shm_interrupt_send(const void* data, u32 length);
int shm_send_text(const char* text);
int mpi_shm_send_message(const char* text);

// ---- The message registers
int message_write(u32 slot, u32 value);
int message_read(u32 slot);
u32 message_status();
int utils_init();  // from now on messages are received
void message_int_init(u32 slot);
int message_int_reg(Mpi_channel* channel);
int message_int_unreg(Mpi_channel* channel);
int message2_int_reg(Mpi_channel* channel);
int message2_int_unreg(Mpi_channel* channel);

}  // namespace mv
