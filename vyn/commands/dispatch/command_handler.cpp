#include "vyn/commands/dispatch/command_handler.h"

#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_base.h"

static bool mayChange()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    return presentation && presentation->coreDocument() && presentation->coreDocument()->canEdit()
        && !isActiveDocumentReadOnly();
}

static bool areMet(uint32_t needs)
{
    return (!(needs & NeedsChange) || mayChange()) && (!(needs & NeedsPage) || selection::slide())
        && (!(needs & NeedsSlides) || !selection::slides().empty())
        && (!(needs & NeedsText) || selection::editedText() || !selection::shapes().isEmpty())
        && (!(needs & NeedsShapes) || !selection::shapes().isEmpty());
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

HRESULT CommandHandler::Exec(const GUID *, ULONG id, OLECMDEXECOPT option, IDataPump *arguments, IKApplication *)
{
    return areMet(m_needs) ? run(callFor(id, option, arguments)) : E_ACCESSDENIED;
}

HRESULT CommandHandler::Get(ULONG id, void *, IKApplication *, ICommandItem *item)
{
    const bool works = areMet(m_needs);
    item->setVisible(true);
    item->setEnabled(works);
    if (works)
        tell(callFor(id, OLECMDEXECOPT_DODEFAULT, nullptr), *item);
    return S_OK;
}
