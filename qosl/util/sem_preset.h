// A handler for preset scripts, which describe windows with their parts and data. It writes the script again
// in one fixed form, and at the end of each object it has `message` ready for a hook that sends it.
#pragma once
#include "qosl/semantic.h"
#include "qosl/util/preset_names.h"

namespace mv {

class QoslWriter;

struct preset_message {
    u16 type;
    s16 windowMarker;  // 0 in Root, -1 outside a window
    u16 subCode;       // of the window's part; 0xFFFF when the window has no such part
    u16 subValue;      // the part's number
    u32 unused;
    u32 flag;
    u32 count;  // of the list
    union {
        u32 list[32];
        struct {
            u32 unused[5];
            u32 vgpiMask[10];
            u32 tallyMask;  // 8 bits
        } trigger;
    };
};
static_assert(sizeof(preset_message) == 148);

struct preset_stream {
    s32 streamMarker = -2;
    u32 values[6] = {};
    char texts[2][17] = {};
};

class SemPreset : public Semantics {
  public:
    virtual int init(QoslWriter* writer);  // before each script; returns 0

    // ---- Hooks, in which a subclass sends what the members hold.
    virtual void x_startWindow() {}
    virtual void x_stream() {}  // an audio window begins, or a monitor's stream is complete
    virtual void x_audioStream() {}
    virtual void x_destFollow() {}
    virtual void x_message() {}
    virtual void x_backgroundData(u16, u32, u32) {}  // type, flag and count of the message
    virtual void x_severityData() {}
    virtual void endDataObject();

    void x_startDef() override;
    void x_endDef() override;
    void x_assign(const token_t* name, const token_t* op, const token_t* value) override;
    void x_command(const char* argument) override;

    static int findObjectType(const char* name);  // -1: there is none
    static bool isBackground(const qosl_context_t* c);
    static bool isSeverity(const qosl_context_t* c);
    static bool isFault(const qosl_context_t* c);
    // Numbers or characters from a text value; returns how many were stored.
    int readList(const char* text);  // into the message
    static int readList(const char* text, u32* output, int maximum);

  protected:
    preset_message message;
    preset_stream stream;
    bool inValidContext = false;
    u32 level = 0;             // of the receiver: below 2 it wants triggers as lists, below 3 their tallies
    s32 windowState = -1;      // -1 outside a window
    s32 pendingDataType = -1;  // of the open data or stream object

  private:
    void writeHeader(const char* keyword, bool quoted);
    void startWindow(u32 type);
    void newSubcomponent(u32 type, u32 value);
    void endStream(u32 type);
    void send(u16 type, u32 flag);
    void sendTriggerLists();
    void sendList(u16 type, const u32* mask, u32 bits);

    QoslWriter* _writer = nullptr;
    u32 _started = 0;  // objects whose headers are written
};

}  // namespace mv
