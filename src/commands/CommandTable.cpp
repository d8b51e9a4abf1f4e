/*
 * Joins the command families into one map by name, finds commands in it and writes their
 * TypeScript types.
 */
#include "commands/CommandTable.h"

#include <fmt/format.h>

CommandTable const& all_commands()
{
    static CommandTable const commands {
        workspace_commands(),
        slot_commands(),
        roster_commands(),
        draw_commands(),
        coordination_commands(),
        reserve_commands(),
        result_commands(),
        exchange_commands(),
        report_commands(),
        backup_commands(),
        account_commands(),
        managed_commands(),
        managed_lan_commands(),
        managed_exchange_commands(),
    };
    return commands;
}

CommandTable::CommandTable(std::initializer_list<std::span<Command const>> families)
{
    for (auto family : families) {
        // The map keeps pointers to the rows and views of their names, so the families must live
        // as long as the table. Of two rows with one name, the first stays.
        for (auto const& command : family)
            m_commands.emplace(command.name, &command);
    }
}

Command const* CommandTable::find(std::string_view name) const
{
    auto command = m_commands.find(name);
    return command == m_commands.end() ? nullptr : command->second;
}

std::string CommandTable::typescript() const
{
    json::TypeScript types;
    std::string text = "// Written from the program's commands and records when it is built.\n\nexport interface Commands {\n";
    // Goes by name, whatever the order of the families. Each command adds the records it uses to
    // types, so the declarations can only be written after the loop.
    for (auto const& [name, command] : m_commands)
        text += fmt::format("    {}: {};\n", name, command->typescript(*command, types));
    return text + "}\n\n" + types.declarations();
}
