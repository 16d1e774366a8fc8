#pragma once
// The numbers of all commands. Each stands once, with its name and rules, in command_list.inc.
#include <cstdint>

enum CommandId : uint32_t {
#define COMMAND(Number, Name, Asks, Gates) Cmd##Name = Number,
#include "core/layer/command_list.inc"
#undef COMMAND
};

/// What a refresh of a button asks. Other bits are kept for whoever asks a target by itself.
enum CommandAsk : uint32_t { AskVisible = 0x2, AskEnabled = 0x4, AskChecked = 0x8, AskValue = 0x20, AskCaption = 0x100 };

/// Where a command works besides in an open document that may be changed and that nobody is busy with.
enum CommandGate : uint32_t {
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
};

struct CommandInfo {
    uint32_t id;
    const char *name;
    uint32_t asks; ///< CommandAsk
    uint32_t gates; ///< CommandGate
};
/// Null for unknown numbers.
const CommandInfo *commandInfo(uint32_t id);
inline bool commandMay(uint32_t id, CommandGate gate)
{
    const CommandInfo *info = commandInfo(id);
    return info && info->gates & gate;
}

struct CommandList {
    const CommandInfo *begin() const { return first; }
    const CommandInfo *end() const { return last; }
    const CommandInfo *first, *last;
};
/// In the order in which they are registered.
CommandList allCommands();
