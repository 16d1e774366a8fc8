/*
 * Tests the needs of a command before its handler runs or describes it. Exec() refuses first, then
 * wraps run() in an undo step if the rules ask for one; Get() sets the general state, and tell()
 * refines it.
 */
#include "vyn/commands/dispatch/command_handler.h"

#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"

static bool mayRun(uint32_t rules) { return !(rules & NeedsChange) || selection::mayChange(); }

/// All but the right to change.
static bool hasNeeded(uint32_t rules)
{
    return (!(rules & NeedsChange) || KVApplication::getInstance()->activePresentation()) && (!(rules & NeedsPage) || selection::slide())
        && (!(rules & NeedsSlides) || !selection::slides().empty())
        && (!(rules & NeedsText) || selection::editedText() || !selection::shapes().isEmpty())
        && (!(rules & NeedsShapes) || !selection::shapes().isEmpty());
}

/// The call that is on its way; handlers that are run by other ones have none of their own.
static CommandCall callFor(ULONG id, OLECMDEXECOPT option, IDataPump *arguments)
{
    const CommandCall *current = CommandCall::current();
    CommandCall call = current ? *current : CommandCall::here(id);
    call.id = id;
    call.option = option;
    call.arguments = arguments;
    return call;
}

CommandHandler::CommandHandler(const NamedCommands &commands, uint32_t rules)
    : m_rules(rules)
{
    // The remainder keeps the bits below 0x10000, which belong to CommandRule. Changes |
    // NeedsSlides is 0x250000 and leaves 0.
    constexpr uint32_t FirstNeed = NeedsChange;
    for (const NamedCommand &command : commands)
        addCommand(command, rules % FirstNeed, this);
}

HRESULT CommandHandler::Exec(const GUID *, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *)
{
    if (!hasNeeded(m_rules) || !mayRun(m_rules))
        return E_ACCESSDENIED;
    const CommandCall call = callFor(id, option, arguments);
    // Compared with the whole mask, since Changes includes NeedsChange: a handler with NeedsChange
    // alone opens no step here.
    const bool isOneStep = (m_rules & Changes) == Changes;
    return isOneStep ? call.change([&] { return run(call); }) : run(call);
}

HRESULT CommandHandler::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    const bool tells = hasNeeded(m_rules);
    item->setVisible(isOffered(id));
    item->setEnabled(tells);
    if (tells)
        tell(callFor(id, OLECMDEXECOPT_DODEFAULT, nullptr), *item);
    // What nobody may change is still shown.
    if (!mayRun(m_rules))
        item->setEnabled(false);
    return S_OK;
}
