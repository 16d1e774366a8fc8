#pragma once
// The base of the program's command handlers: names their commands, asks for what these need, and makes their undo step,
// so that the handler only does its work.
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "vyn/application/windows/command_route.h"

/// What must be there for a command to work, tested from cheap to dear. Goes together with CommandRule.
enum CommandNeed : uint32_t {
    NeedsNothing = 0,
    NeedsChange = 0x10000, ///< a presentation that may be changed; in others the button only tells
    NeedsPage = 0x20000, ///< a slide, layout, master or notes page is shown
    NeedsSlides = 0x40000, ///< selected ones
    NeedsShapes = 0x80000,
    NeedsText = 0x100000, ///< a text with a caret, or shapes to format the texts of
    /// All that `run` does is one undo step, called like the command. A failure or S_FALSE leaves neither.
    /// Who asks people first, or selects what came, writes call.change([&] { ... }) around the change alone; what panes and
    /// dialogs do, too, goes through selection::change. Nothing else opens steps here.
    Changes = 0x200000 | NeedsChange,
};

/// A static object, which makes its commands known while the program loads. One for all windows, so it keeps nothing about a
/// call: all that stands in the call.
///     class KCommand_SortSlides final : public CommandHandler {
///         using CommandHandler::CommandHandler;
///         HRESULT run(const CommandCall &) override { return sortByTitle(selection::slides()); }
///     };
///     static KCommand_SortSlides sortSlides({ { "SortSlides", "Sort Slides", "Ctrl+Alt+T" } }, Changes | NeedsSlides);
class CommandHandler : public KCommandPresentation {
public:
    /// Rules: CommandNeed and CommandRule. Without what it needs the command is greyed, and run does nothing.
    explicit CommandHandler(const NamedCommands &commands, uint32_t rules = NeedsNothing);
    explicit CommandHandler(std::initializer_list<NamedCommand> commands, uint32_t rules = NeedsNothing)
        : CommandHandler(NamedCommands(commands), rules)
    {
    }
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *) final;
    HRESULT Get(ULONG id, void *in, IKApplication *, ICommandItem *item) final;

protected:
    virtual HRESULT run(const CommandCall &call) = 0;
    /// What needs don't say: checked, value, a caption, or that it is off all the same. Must cost microseconds.
    virtual void tell(const CommandCall &call, ICommandItem &item) { }

private:
    const uint32_t m_rules;
};
