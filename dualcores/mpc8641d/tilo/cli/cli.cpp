#include "dualcores/mpc8641d/tilo/cli/cli.h"

#include <assert.h>

#include <cstring>

#include "dualcores/mpc8641d/tilo/utils.h"
#include "lib/util/number.h"
#include "lib/util/text.h"

namespace tilo {

// ---- Commands and their help

void Cli_command::brief_help() const { puts(brief); }

void Cli_command::detail_help() const {
    kprintf(runtime_format{detail}, title);
    kprintf("\n");
    if (parameters) parameters(title);
}

void Cli_command::parameter_help() const {
    parameters ? parameters(title) : void(kprintf("%s parameters\n", title));
}

Cli& Cli::instance() {
    static constinit Cli cli;
    return cli;
}

int Cli::add_command(const Cli_command* command) {
    if (!command || _command_count == MAX_COMMANDS) return -1;
    assert(command->title);
    _commands[_command_count++] = command;
    return 0;
}

const Cli_command* Cli::find_command(const char* title) const {
    for (const Cli_command* command : commands())
        if (!std::strcmp(command->title, title)) return command;
    return nullptr;
}

int Cli::dispatch(Words words) {
    if (words.empty()) return 0;
    int result = 0;
    for (const Cli_command* command : commands())
        if (!std::strcmp(command->title, words[0])) result = command->execute(*command, words);
    if (find_command(words[0])) return result;
    kprintf("Invalid command: ");
    for (const char* word : words) kprintf("%s ", word);
    kprintf("\n");
    return 0;
}

int Cli::print_detail_help_all() const {
    for (const Cli_command* command : commands()) {
        kprintf("=>%s: %s\n\t", command->title, command->brief);
        command->detail_help();
    }
    return 0;
}

int Cli::print_brief_help_all() const {
    for (const Cli_command* command : commands()) kprintf("=>%s: %s\n", command->title, command->brief);
    return 0;
}

int Cli::print_command_list() const {
    for (const Cli_command* command : commands()) kprintf("=>%s:%s\n\n", command->title, command->brief);
    return 0;
}

// ---- The line

void Cli::append(char c) {
    if (_length == LINE_BYTES - 1) return;
    _line[_length++] = c;
    _line[_length] = 0;
    is_printable(c) ? kprintf("%c", c) : kprintf("^%c", c ^ 64);
}

void Cli::erase_to(u32 length) {
    for (; _length > length; _line[_length] = 0)
        kprintf("%s", is_printable(_line[--_length]) ? "\b \b" : "\b\b  \b\b");
}

void Cli::follow_arrow() {
    const char* sequence = _line + min(_escape_start, _length);
    const bool up = !std::strcmp(sequence, "\x1b[A");
    if (!up && std::strcmp(sequence, "\x1b[B")) return;
    _escape_pending = false;
    erase_to(_escape_start);
    if (up && _history_position == _history_count) return;
    erase_to(0);
    if (up || _history_position) _history_position += up ? 1 : -1;
    if (!_history_position) return;
    for (const char* c = _history[_history_position - 1]; *c; ++c) append(*c);
}

u32 Cli::split_args(char* text, const char** words) {
    u32 count = 0;
    while (*(text += std::strspn(text, " \t")) && count < MAX_WORDS) {
        words[count++] = text;
        text += std::strcspn(text, " \t");
        if (*text) *text++ = 0;
    }
    return count;
}

int Cli::enter() {
    kprintf("\n");
    _prompt_pending = true;
    char copy[LINE_BYTES];
    std::memcpy(copy, _line, sizeof copy);
    const char* words[MAX_WORDS];
    const u32 count = split_args(copy, words);
    if (count) {
        std::memmove(_history + 1, _history, sizeof _history - LINE_BYTES);
        std::memcpy(_history[0], _line, LINE_BYTES);
        _history_count = min(_history_count + 1, HISTORY);
    }
    _line[_length = 0] = 0;
    return dispatch({words, count});
}

int Cli::handle_key() {
    constexpr char ESC = 0x1B, DEL = 0x7F;
    if (_prompt_pending) {
        kprintf("=>");
        _prompt_pending = _escape_pending = false;
        _history_position = 0;
    }
    const char key = uart_getc();
    if (key == '\r') return enter();
    if (key == '\b' || key == DEL) {
        if (_length) erase_to(_length - 1);
    } else if (key != '\n') {
        if (key == ESC) {
            _escape_pending = true;
            _escape_start = _length;
        }
        append(key);
        if (_escape_pending) follow_arrow();
    }
    return 0;
}

int Cli::run() {
    if (!_has_own_commands)
        for (const Cli_command& command : loader_commands()) add_command(&command);
    _has_own_commands = true;
    while (handle_key() != EXIT) {
    }
    puts("===== Exiting CLI ======");
    return EXIT;
}

}  // namespace tilo
