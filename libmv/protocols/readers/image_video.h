// The Image Video protocol: text, and commands of the form "%", a number, a letter. "%1D%SCAM 1%Z" selects
// display 1 and its first line, and writes there. Text and settings wait in an update until a command applies
// it. A reader works as it is constructed, without image_video_init.
#pragma once
#include "libmv/protocols/umd_store.h"

namespace mv {

class ImageVideoReader {
  public:
    static constexpr u32 LONGEST_FIELD = 1000;

    virtual void process_char(char c);
    virtual void set_vgpi_state(u32 vgpi, bool on) = 0;  // from 0

    // Characters that are being collected. There is always room for a terminator.
    struct Field {
        char text[LONGEST_FIELD + 1] = {};
        u32 length = 0;

        bool add(char c) {
            if (length == LONGEST_FIELD) return false;
            text[length++] = c;
            return true;
        }
    };
    enum State : u32 { TEXT, COMMAND, PARAMETER, VGPI };

    // What a start clears.
    struct Parser {
        State state = TEXT;
        Field parameter;  // a command's number, then its data
        u32 data_left = 0;
        char command = 0;
        s32 number = 0;
        s32 display_id = 0;
        u32 vgpi_state = 0;
        Field vgpi_number, vgpi_echo;
        char vgpi_value = 0;
    } parser;

    // How the command V gives a time.
    struct TimeFormat {
        u32 length = 0, type_at = 0;
        u32 field_step = 2;  // from hours to minutes and so on
    } time_format;

    u32 index = 0, protocol = 0;
    bool tilde_mapping = false;  // a dialect, in which a text can be changed in its middle
    UmdUpdate update = {};
    u8 mask[UMD_IDS] = {};

  protected:
    ~ImageVideoReader() = default;
};

// Both also service every record of the store and give it the default character map.
void image_video_init(ImageVideoReader* reader, u32 protocol, u32 index);
void image_video_reset(ImageVideoReader* reader);
// Variant 1 has separators in its times. Tilde mapping goes by the reader's protocol.
void image_video_set_variant(ImageVideoReader* reader, u32 variant);

// ---- The parser's pieces. A `buffer` is a Field's text, and is ended at its length.
int image_video_parse_number(s32* out, char* buffer, u32 length);  // 0: there is none
void parse_char_map_cmd_data(const char* data, u32 length, UmdUpdate* update);
// Slots count from 1.
void image_video_time_cmd(const ImageVideoReader* reader, const char* data, UmdUpdate* update, s32 slot);

void vgpi_process_char(ImageVideoReader* reader, char c);  // "12=1", as many as come before the next "%"
void vgpi_execute(ImageVideoReader* reader, char* buffer, u32 length, char value);
void vgpi_report_bad_command(char* buffer, u32 length);

}  // namespace mv
