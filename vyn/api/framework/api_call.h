#pragma once
// The frame around each changing call of an automation object.
#include "core/base/macro_notify.h"
#include "core/layer/document_rights.h"
#include "vyn/api/framework/api_call_record.h"

class AbstractModel;

/// The automation object of the presentation that holds the model. Null when the model was taken out or its document
/// is closed: then whoever stands for the model is dead.
IKDocument *documentOf(const AbstractModel *model);

/// Runs a change as one undo step and tells whoever records macros of it.
///     return apiCall(this, document(), { "Shape", "put_Left" }, [&] { … return S_OK; }, value);
template <class Change, class... Arguments>
HRESULT apiCall(
    IKCoreObject *self, IKDocument *document, const ApiMember &member, Change &&change, const Arguments &...arguments)
{
    if (!document || !mayDo(document, RightEdit))
        return document ? E_ACCESSDENIED : E_FAIL;
    const zavMacroCall<Arguments...> notice(self, member.method, &arguments...);
    HRESULT result = E_FAIL;
    const KApiCallRecord step(document, member, result);
    return result = change();
}
