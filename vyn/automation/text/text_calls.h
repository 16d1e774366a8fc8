#pragma once
// What all automation objects of texts share.
#include "core/store/trans_guard.h"
#include "core/text/text_target.h"
#include "vyn/api/framework/api_call.h"

// What undo steps of members are called. Empty: by the member itself.
QString textStepName(const char *method);
QString alignmentStepName(int alignment);
QString baselineStepName(int alignment);

/// edit: HRESULT (), inside one undo step. The texts are fitted anew after it.
template <class Edit, class... Arguments>
HRESULT changeText(const TextTarget &text, IKCoreObject *self, ApiMember member, Edit &&edit,
    const Arguments &...arguments)
{
    if (member.step.isEmpty())
        member.step = textStepName(member.method);
    return apiCall(
        self, documentOf(text.owner()), member, [&] { return text.editAndFit(edit); }, arguments...);
}

/// The same under a name for people.
template <class Edit> HRESULT changeTextAs(const TextTarget &text, const WCHAR *name, Edit &&edit)
{
    IKDocument *document = documentOf(text.owner());
    if (!document)
        return E_FAIL;
    KTransToolGuard step(document->GetTextTransactionTool(), name);
    const HRESULT hr = text.editAndFit(edit);
    step.done = SUCCEEDED(hr);
    return hr;
}

/// A new object over these texts with one reference for the caller.
template <class Object, class I> HRESULT createTextObject(IKCoreObject *parent, const TextTarget &text, I **out)
{
    if (!out || !text.isAlive())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, text);
    *out = object;
    return S_OK;
}

/// "The texts differ", as members of text objects answer it.
constexpr float MixedNumber = -2;
constexpr int MixedCode = -2;
