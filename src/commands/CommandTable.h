#pragma once

#include <initializer_list>
#include <map>

#include "commands/Command.h"

// The commands that a page may call, by name. It may call nothing else.
class CommandTable {
public:
    CommandTable(std::initializer_list<std::span<Command const>> families);

    // Null for a name that is no command.
    Command const* find(std::string_view name) const;

    // The types of all commands and of the records that they take and answer, as the page is compiled against them.
    std::string typescript() const;

private:
    std::map<std::string_view, Command const*> m_commands;
};

// Every command of the program.
CommandTable const& all_commands();

// The families, each in a file of its own.
std::span<Command const> workspace_commands();
std::span<Command const> slot_commands();
std::span<Command const> roster_commands();
std::span<Command const> draw_commands();
std::span<Command const> coordination_commands();
std::span<Command const> reserve_commands();
std::span<Command const> result_commands();
std::span<Command const> exchange_commands();
std::span<Command const> report_commands();
std::span<Command const> backup_commands();
std::span<Command const> account_commands();
std::span<Command const> managed_commands();
std::span<Command const> managed_lan_commands();
std::span<Command const> managed_exchange_commands();
