// Page states and flash messages of channels 9 and 10 in the pools' control area. No lock guards them.
#include "lib/util/number.h"
#include "mpi/precondition.h"
#include "mpi/shm.h"
#include "zyk/kprintf.h"

namespace mv {

constexpr s32 FIRST_CHANNEL = 9, LAST_CHANNEL = 10;
constexpr u32 PAGES = 128;

static bool valid_channel(const char* function, s32 channel) {
    require(pshm_control_area, "pshm_control_area", function);
    if (channel >= FIRST_CHANNEL && channel <= LAST_CHANNEL) return true;
    kprintf("%s: Invalid channel[%d] \n", function, channel);
    return false;
}

static bool valid_page(const char* function, s32 page) {
    if (u32(page) < PAGES) return true;
    kprintf("%s: Invalid pageId [%d]\n", function, page);
    return false;
}

// Start pages and page counts: a byte for each channel.
static void set(const char* function, runtime_format refusal, u32 field, s32 value, s32 channel) {
    if (!valid_channel(function, channel)) return;
    if (u32(value) >= PAGES)
        kprintf(refusal, function, value, channel);
    else
        pshm_control_area[field + channel - FIRST_CHANNEL] = u8(value);
}
static int get(const char* function, u32 field, s32 channel) {
    return valid_channel(function, channel) ? s8(pshm_control_area[field + channel - FIRST_CHANNEL]) : 0;
}

static u8& page_state(s32 page, s32 channel) {
    return pshm_control_area[m_page_states + PAGES * u32(channel - FIRST_CHANNEL) + u32(page) % PAGES];
}

int mpi_get_page_busy_state(s32 pageId, s32 channel) {
    if (!valid_page(__func__, pageId) || !valid_channel(__func__, channel)) return -1;
    return s8(page_state(pageId, channel));
}

int mpi_update_page_busy_state(s32 pageId, s32 state, s32 channel) {
    if (!valid_channel(__func__, channel) || !valid_page(__func__, pageId)) return -1;
    if (u8(state) > 1) {
        kprintf("%s: Invalid state [%d], pageId[%d], channel[%d]\n", __func__, state, pageId, channel);
        return -1;
    }
    page_state(pageId, channel) = u8(state);
    return 0;
}

int mpi_isRequiredPagesAvailable(s32 startId, s32 count, s32 channel) {
    if (!valid_channel(__func__, channel)) return 0;
    if (u32(startId) >= PAGES) {
        kprintf("%s: Invalid startId [%d] channel[%d]\n", __func__, startId, channel);
        return 0;
    }
    for (s32 i = 0; i < min(count, s32(PAGES)); ++i)
        if (page_state(startId + i, channel) == 1) return 0;
    return 1;
}

void mpi_set_flashmsg_start_page(s32 startPageIdx, s32 channel) {
    set(__func__, {"%s: Invalid startPageIdx [%d] channel[%d]\n"}, m_start_page, startPageIdx, channel);
}
int mpi_get_flashmsg_start_page(s32 channel) { return get(__func__, m_start_page, channel); }

void mpi_set_flashmsg_page_count(s32 pageCount, s32 channel) {
    set(__func__, {"%s: Invalid pageCount [%d] channel[%d]\n"}, m_page_count, pageCount, channel);
}
int mpi_get_flashmsg_page_count(s32 channel) { return get(__func__, m_page_count, channel); }
void mpi_dec_flashmsg_page_count(s32 channel) {
    const int count = get(__func__, m_page_count, channel);
    if (count > 0) set(__func__, {""}, m_page_count, count - 1, channel);
}

void mpi_set_linux_sync_msg(s32 msg, s32 channel) {
    if (valid_channel(__func__, channel)) pshm_control_area[m_sync + channel - FIRST_CHANNEL] = u8(msg);
}
int mpi_get_linux_sync_msg(s32 channel) { return get(__func__, m_sync, channel); }

}  // namespace mv
