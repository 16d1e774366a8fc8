#pragma once
// All commands: what is known of each, and who handles it.
#include <cstdint>
#include <deque>
#include <initializer_list>
#include <iterator>
#include <utility>
#include <vector>

class ICommandHandle;

/// Commands whose number files, macros or code know. Others get theirs while the program loads.
enum CommandId : uint32_t {
#define COMMAND(Number, Name, Rules) Cmd##Name = Number,
#define UNHANDLED(Number, Name, Rules, Why) Cmd##Name = Number,
#include "core/layer/command_list.inc"
#include "core/layer/unhandled.inc"
#undef COMMAND
#undef UNHANDLED
};

/// What is special about a command. Others are greyed where they don't work, and work in an open document that may be
/// changed and that nobody is busy with.
enum CommandRule : uint32_t {
    WithoutPane = 0x1, ///< without any document
    OnOtherTab = 0x2, ///< while a tab without a document is shown
    NotInNotes = 0x4, ///< never in the notes below a slide, which are plain text
    WhileDragging = 0x10, ///< while a tool holds the pointer
    WhileBusy = 0x20,
    WhileProtected = 0x40,
    // Never where the document's protection forbids this.
    Copies = 0x80,
    Prints = 0x100,
    RunsMacros = 0x200,
    Saves = 0x400,
    SavesAs = 0x800,
    CopiesInside = 0x2000, ///< of our own formats, which may stay within the document

    Hides = 0x1000, ///< its button vanishes where it makes no sense
};

/// Why no handler takes a command.
enum class WhyUnhandled : uint8_t {
    No, ///< one does
    TakenByShow, ///< a running one, or the reading view
    TakenByTool, ///< editing of points, while it lasts
    DoneByButton, ///< a gallery, box or pane of the same name does the work
    NoSuchObject, ///< form controls, foreign macros
    LeftOpen, ///< known to do nothing
    OnlyName, ///< nothing but the name is known
};

/// A command as its handler names it. Buttons take from here what they don't say themselves.
struct NamedCommand {
    NamedCommand(const char *name, const char *text = nullptr, const char *keys = nullptr)
        : name(name)
        , text(text)
        , keys(keys)
    {
    }
    const char *name; ///< for scripts and buttons, like "LockGuides"
    const char *text; ///< in English, in full: the undo step is called so, too
    const char *keys; ///< "Ctrl+Alt+T"
};

/// All commands of one handler.
class NamedCommands {
public:
    /// { "Cut", "Copy" } or { { "SortSlides", "Sort Slides", "Ctrl+Alt+T" } }
    NamedCommands(std::initializer_list<NamedCommand> commands)
        : m_all(commands)
    {
    }
    /// Those of a table whose rows have an id, and more.
    template <class Table, class = decltype(std::begin(std::declval<const Table &>())->id)>
    NamedCommands(const Table &table, std::initializer_list<NamedCommand> more = {})
        : m_all(more)
    {
        for (const auto &row : table)
            add(row.id);
    }
    void add(uint32_t id);
    std::vector<NamedCommand>::const_iterator begin() const { return m_all.begin(); }
    std::vector<NamedCommand>::const_iterator end() const { return m_all.end(); }

private:
    std::vector<NamedCommand> m_all;
};

struct CommandInfo {
    uint32_t id;
    const char *name;
    uint32_t rules; ///< CommandRule
    // As the handler says them; null without.
    const char *text, *keys;
    ICommandHandle *handler; ///< null for those that panes take, and for unhandled ones
    WhyUnhandled unhandled = WhyUnhandled::No;
};

/// Makes a command known, or says who handles a known one. One without a number gets the next free one, which it has.
uint32_t addCommand(const NamedCommand &command, uint32_t rules, ICommandHandle *handler);

/// Null for unknown numbers and names.
const CommandInfo *commandInfo(uint32_t id);
const CommandInfo *commandInfo(const char *name);
inline bool commandMay(uint32_t id, CommandRule rule)
{
    const CommandInfo *info = commandInfo(id);
    return info && info->rules & rule;
}
const std::deque<CommandInfo> &allCommands();
