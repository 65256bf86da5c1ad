// The loader's command line: it edits one line at a time, with a history, and runs the commands whose title
// is the line's first word.
#pragma once
#include <span>

#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

using Words = std::span<const char* const>;  // of a line; the first is the title

struct Cli_command {
    const char* title;
    int (*execute)(const Cli_command& self, Words words);
    const char* brief = "No brief help available";
    const char* detail = "No detal help available";   // a format, which may name the title
    void (*parameters)(const char* title) = nullptr;  // they end the detail help

    void brief_help() const;
    void detail_help() const;
    void parameter_help() const;
};
std::span<const Cli_command> loader_commands();

class Cli {
  public:
    static constexpr int EXIT = -100;  // the result of a command that ends `run`

    static Cli& instance();
    int run();
    int handle_key();  // waits for one; 0, or the result of the command that it has started
    int dispatch(Words words);

    int add_command(const Cli_command* command);  // -1 when there are 100
    const Cli_command* find_command(const char* title) const;
    int print_detail_help_all() const;
    int print_brief_help_all() const;
    int print_command_list() const;

  private:
    static constexpr u32 LINE_BYTES = 128, HISTORY = 16, MAX_COMMANDS = 100, MAX_WORDS = 65;

    std::span<const Cli_command* const> commands() const { return {_commands, _command_count}; }
    static u32 split_args(char* text, const char** words);
    int enter();
    void append(char c);
    void erase_to(u32 length);
    void follow_arrow();

    bool _prompt_pending = true, _escape_pending = false, _has_own_commands = false;
    u32 _escape_start = 0, _length = 0;
    char _line[LINE_BYTES] = {};
    char _history[HISTORY][LINE_BYTES] = {};  // the latest first
    u32 _history_count = 0, _history_position = 0;
    const Cli_command* _commands[MAX_COMMANDS] = {};
    u32 _command_count = 0;
};

}  // namespace tilo
