// The triggers of the general-purpose outputs. A value that is refused is reported and changes nothing.
//     {"latching_mode": true, "exclusive_mode": false,
//      "triggers": [{"gpo": 1, "trig_mode": "or", "faults": [{"trig_grp": "vgpi", "trig_index": 3}]}]}
#include <string_view>

#include "json/json_parser.h"
#include "layout/drivers/fault_trigger.h"
#include "libmv/protocols/gpo_mgr.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {

class SEMGPIOConfig final : public JsonSemantics {
  public:
    SEMGPIOConfig(u32 size, char* messageText) : _messageSize(size), _messageText(messageText) {
        puts("init SEMGPIOConfig ");
        puts("DONE ");
    }

    void onPair(const json_token_t* name, const json_token_t* value, u32 number) override {
        const std::string_view key = name->text, text = value->text;
        if (inArray("triggers")) {
            if (key == "trig_mode") readMode(value->text);
            if (key == "gpo") readIndex(&_gpoNumber, "GPO", number);
        } else if (inArray("faults")) {
            if (key == "trig_grp") readGroup(value->text);
            if (key == "trig_index") readIndex(&_faultIndex, "GPI", number);
        } else {
            if (key == "latching_mode") GPOMgr::latchingMode = text == "true";
            if (key == "exclusive_mode") GPOMgr::exclusiveMode = text == "true";
        }
    }

    void onObjectEnd(const json_context_t*) override {
        if (inArray("triggers")) {
            puts("add gpo reference ");
            GPOMgr::dump(&_entry, _gpoNumber);
            puts("DONE ");
            GPOMgr::clearEntry(&_entry);
            _gpoNumber = 0;
        } else if (inArray("faults")) {
            puts("add fault reference ");
            GPOMgr::addFault(&_entry, _faultIndex, _faultGroup);
            puts("DONE ");
            _faultIndex = 0;
            _faultGroup = TRIGGER_NONE;
        }
    }

  private:
    void readMode(const char* text) {
        const u32 mode = valueOfName(TRIGGER_MODE_NAMES, text, ~0u);
        if (mode == ~0u) return report("Invalid trigger mode (%s)\n", text);
        _entry.mode = mode == TRIGGER_AND ? GPO_MODE_AND : GPO_MODE_OR;
        puts(mode == TRIGGER_AND ? "Set mode to AND " : "Set mode to OR ");
    }

    void readGroup(const char* text) {
        const u32 type = faultTypeFromName(text);
        if (type != TRIGGER_GPI && type != TRIGGER_VGPI)
            return report("Invalid GPI type (%s) referenced \n", text);
        _faultGroup = type == TRIGGER_GPI ? GPO_GROUP_GPI : GPO_GROUP_VGPI;
    }

    void readIndex(u32* index, const char* kind, u32 number) {
        if (number < 1 || number >= GPOMgr::NUM_ENTRIES)
            return report("Invalid %s index (%d) referenced \n", kind, number);
        *index = number;
    }

    template <class... A>
    void report(format_text<A...> format, A... arguments) {
        kprintf(format, arguments...);
        if (_messageText) ksnprintf(_messageText, _messageSize, format, arguments...);
    }

    const u32 _messageSize;
    char* const _messageText;
    u32 _gpoNumber = 0, _faultIndex = 0, _faultGroup = GPO_GROUP_GPI;
    GPOEntry _entry;
};

}  // namespace

int readGpioConfig(EStreamBuf* stream, u32 errorSize, char* errorText) {
    SEMGPIOConfig handler(errorSize, errorText);
    JsonStreamInput input(stream);
    return JsonParser(&input, &handler, errorSize, errorText).parse();
}

}  // namespace mv
