#include "net/services/error_codes.h"

#include <iterator>

#include "zyk/kprintf.h"

namespace mv {

constexpr ctlerr_row CONTROL_RESULTS[] = {
    {0, "OK", "Success"},
    {1, "Unsupported request"},
    {2, "Display not configured"},
    {3, "Invalid display ID"},
    {4, "Window unavailable", "Unable to create object. All object resources have been exhausted"},
    {5, "Window (Type) unavailable", "Unable to create another object of this type"},
    {6, "Window does not exist"},
    {7, "Invalid Window ID"},
    {8, "Invalid window type"},
    {9, "Window unavailable (hardware)"},
    {10, "Stream allocation failed (bw?)", "Video bandwidth usage exceeds bandwidth threshold"},
    {11, "Hardware communication failure"},
    {12, "Script not found"},
    {13, "Unable to output displays file"},
    {14, "Unable to parse script"},
    {15, "Insufficient bandwidth for stream"},
    {16, "No further actions"},
    {17, "Object not found"},
    {18, "Internal ERROR"},
    {19, "Unable to resolve family:member"},
    {20, "Invalid argument"},
    {21, "Insufficient arguments"},
    {22, "Invalid GPO number"},
    {23, "Invalid object type"},
    {24, "Invalid PPV"},
    {25, "Resource Exhausted (LSIDs)"},
    {26, "Resource Exhausted (Configs)"},
    {27, "Unable to determine route"},
    {28, "Resource Exhausted (Outputs)"},
    {29, "Unsupported stream type for device"},
    {30, "System is locked"},
    {31, "Malformatted request"},
    {32, "Vgpi id out of range"},
    {33, "Value out of range"},
    {34, "Configuration error"},
    {35, "Index out of range"},
    {36, "Card not configured"},
    {37, "ZAQFT in progress"},
    {38, "Card not connected"},
    {39, "Server is busy"},
    {40, "Permission denied"},
};

const ctlerr_row* ctlerr_entry(u32 code) {
    return code < std::size(CONTROL_RESULTS) ? &CONTROL_RESULTS[code] : nullptr;
}

const char* ctlerr_text(u32 code) {
    return ctlerr_entry(code) ? ctlerr_entry(code)->text : "Unknown error code";
}

const char* ctlerr_description(u32 code) {
    const ctlerr_row* const row = ctlerr_entry(code);
    return row && row->description ? row->description : ctlerr_text(code);
}

void ctlerr_print(const char* prefix, u32 code) {
    if (prefix)
        kprintf("%s: %s(%u)\n", prefix, ctlerr_text(code), code);
    else
        kprintf("%s(%u)\n", ctlerr_text(code), code);
}

const char* errno_name(int code) {
    static constexpr const char* NAMES[] = {
        "Success",     "ETIMEOUT",     "ENOBUFS",      "EHOSTUNREACH", "EHOSTDOWN",    "ENETDOWN",
        "ENETUNREACH", "ECONNREFUSED", "ECONNRESET",   "EISCONN",      "ENOTCONN",     "EALREADY",
        "EINVAL",      "EPIPE",        "ECONNABORTED", "EADDRINUSE",   "EADDRNOTAVAI", "EWOULDBLOCK",
        "ENOPROTOOPT", "EMSGSIZE",     "EAFNOSUPPORT", "ENFILE",       "EINPROGRESS"};
    return u32(code) < std::size(NAMES) ? NAMES[code] : "Unknown";
}

}  // namespace mv
