/*
 * Makes a change in the presentation that a thing belongs to, found by way of its document and not
 * by the active window.
 */
#include "vyn/commands/dispatch/change_in.h"

#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"

static KVPresentation *presentationOf(const AbstractModel *thing)
{
    return dynamic_cast<KVPresentation *>(documentOf(thing));
}

bool mayChange(const AbstractModel *thing)
{
    KVPresentation *presentation = presentationOf(thing);
    if (!presentation || !presentation->coreDocument() || !presentation->coreDocument()->canEdit())
        return false;
    const auto protection = presentation->service<IKPresDocumentProtection>();
    return !protection || !protection->IsReadOnly();
}

HRESULT changeIn(const AbstractModel *thing, const NamedText &name, const std::function<HRESULT()> &edit)
{
    if (!mayChange(thing))
        return E_ACCESSDENIED;
    // mayChange() has already found the presentation, so it can be used here without another test.
    KTransToolGuard step(&presentationOf(thing)->undo(), name);
    const HRESULT result = edit();
    // Only S_OK keeps the step; S_FALSE counts as nothing done.
    step.done = result == S_OK;
    return result;
}
