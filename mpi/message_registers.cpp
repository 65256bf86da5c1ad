// The four message registers: each carries the handle of a region that has news, and interrupts the core that
// the slot belongs to.
#include "board/door.h"
#include "mpi/channel.h"
#include "mpi/precondition.h"
#include "mpi/region.h"
#include "mpi/shm.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kprintf.h"

namespace mv {

enum : u32 { MESSAGE_REGISTER = 0xE0041400, MESSAGE_ENABLE = 0xE0041500, MESSAGE_STATUS = 0xE0041510 };
enum { MESSAGE_SOURCE = 68, MESSAGE_PRIORITY = 14, PLAIN_PRIORITY = 13 };

static int refuse(const char* operation, u32 slot) {
    kprintf("%s: message slot[%d] too big, should be less than 4\n", operation, slot);
    return -1;
}

int message_write(u32 slot, u32 value) {
    if (slot >= MESSAGE_SLOTS) return refuse("message_write", slot);
    io_write32(MESSAGE_REGISTER + 0x10 * slot, value);
    return 0;
}
int message_read(u32 slot) {
    if (slot >= MESSAGE_SLOTS) return refuse("message_read", slot);
    return int(io_read32(MESSAGE_REGISTER + 0x10 * slot));
}
u32 message_status() { return io_read32(MESSAGE_STATUS); }

// ---- Who listens. The lists change while interrupts are live: a record is complete before it is linked.

struct listeners {
    Mpi_channel* first;

    Mpi_channel** link_to(const Mpi_channel* channel) {
        Mpi_channel** link = &first;
        while (*link && *link != channel) link = &(*link)->m_next;
        return link;
    }
    void add(Mpi_channel* channel) {
        channel->m_next = nullptr;
        *link_to(nullptr) = channel;
    }
    void remove(const Mpi_channel* channel) {
        Mpi_channel** link = link_to(channel);
        if (*link) *link = channel->m_next;
    }
    bool tell(int handle) const {
        for (Mpi_channel* channel = first; channel; channel = channel->m_next) {
            if (channel->m_recv_handle != handle || !channel->m_callback) continue;
            channel->m_callback(channel);
            return true;
        }
        return false;
    }
};
static listeners first_kind, second_kind;

static Mpi_channel* checked(Mpi_channel* channel, const char* function) {
    require(channel, "channel", function);
    require(channel->m_callback || !mpi_this_program->plain, "channel->m_callback", function);
    return channel;
}

int message_int_reg(Mpi_channel* channel) {
    first_kind.add(checked(channel, "int message_int_reg(Mpi_channel*)"));
    return 0;
}
int message_int_unreg(Mpi_channel* channel) {
    first_kind.remove(checked(channel, "int message_int_unreg(Mpi_channel*)"));
    return 0;
}
int message2_int_reg(Mpi_channel* channel) {
    second_kind.add(channel);
    return 0;
}
int message2_int_unreg(Mpi_channel* channel) {
    second_kind.remove(channel);
    return 0;
}

// ---- Interrupts

struct message_slot {
    int vector;
    u32 slot;
};
static message_slot slots[MESSAGE_SLOTS];

static void message_isr(void* slot) {
    const int handle = message_read(static_cast<message_slot*>(slot)->slot);
    if (first_kind.tell(handle)) return;
    puts("No channel registers for this channel");
    char text[1024];
    const int length = mpi_shm_get(handle, text, sizeof text - 1, 0, &shm_pool_lock);
    if (length > 0) {
        text[length] = 0;
        kprintf("received message[%d]:\n\t%s\n", length, text);
    } else {
        puts("No message received");
    }
}

static void message2_isr(void* slot) {
    const int handle = message_read(static_cast<message_slot*>(slot)->slot);
    if (!second_kind.tell(handle)) puts("[message2_isr] No channel registers for this channel");
}

static void install(u32 slot, intr_handler_t handler) {
    const int priority = mpi_this_program->plain ? PLAIN_PRIORITY : MESSAGE_PRIORITY;
    const int vector = intr_establish(MESSAGE_SOURCE + int(slot), priority, handler, &slots[slot]);
    slots[slot] = {vector, slot};
    intr_enable(vector);
    io_write32(MESSAGE_ENABLE, io_read32(MESSAGE_ENABLE) | 1u << slot);
}

void message_int_init(u32 slot) {
    if (slot >= MESSAGE_SLOTS)
        kprintf("message slot[%d] too big, should be less than 4\n", slot);
    else if (slot < 2 || mpi_this_program->plain)
        install(slot, message_isr);
    else if (slot == 2)
        install(slot, message2_isr);
}

int utils_init() {
    kprintf("%s: \n", "utils_init");
    const u32 core = mpi_core();
    puts(core == 0 ? "Running processor core 0" : "Running processor core 1");
    message_int_init(core);
    message_int_init(2);
    return 0;
}

}  // namespace mv
