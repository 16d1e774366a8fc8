#pragma once
// The base of the program's command handlers: asks for what a command needs, so that the handler only does its work.
#include "core/layer/command.h"
#include "vyn/application/windows/command_route.h"

/// What must be there for a command to work; tested from cheap to dear.
enum CommandNeed : uint32_t {
    NeedsNothing = 0,
    NeedsChange = 0x1, ///< a presentation that may be changed
    NeedsPage = 0x2, ///< a slide, layout, master or notes page is shown
    NeedsSlides = 0x4, ///< selected ones
    NeedsShapes = 0x8,
    NeedsText = 0x10, ///< a text with a caret, or shapes to format the texts of
};

/// One for the process and shared by all windows, so it keeps nothing about a call: all that stands in the call.
///     class KCommand_LockGuides final : public CommandHandler {
///         using CommandHandler::CommandHandler;
///         HRESULT run(const CommandCall &call) override { return lockGuides(call, call.id == CmdLockGuides); }
///     };
class CommandHandler : public KCommandPresentation {
public:
    /// Needs: CommandNeed. Unmet: greyed, and run does nothing. Visible otherwise.
    explicit CommandHandler(uint32_t needs = NeedsNothing)
        : m_needs(needs)
    {
    }
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *) final;
    HRESULT Get(ULONG id, void *in, IKApplication *, ICommandItem *item) final;

protected:
    virtual HRESULT run(const CommandCall &call) = 0;
    /// What needs don't say: checked, value, a caption, or that it is off all the same. Must cost microseconds.
    virtual void tell(const CommandCall &call, ICommandItem &item) { }

private:
    const uint32_t m_needs;
};
