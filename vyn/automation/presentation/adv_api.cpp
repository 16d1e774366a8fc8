/*
 * Serves add-ons that ask the application for objects by number. The root hands out the COM
 * add-ins, one kept object that makes media and opens presentations from them, or the rights
 * object of an open presentation. A rights object turns each question into a notification record,
 * fires it to the registered listeners and reads the answer from the record they may have changed.
 * The right to edit is also stored as a flag in the presentation's protection, which UpdateRights
 * brings up to date.
 */
#include "vyn/automation/presentation/adv_api.h"

#include "core/base/answer.h"
#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/notify_records.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/protection.h"

using zbase::KComObject;
using zbase::tv_stdptr;

// ---- The root ----

void KVAdvApiRoot::init(KVApplication *application)
{
    m_owner = application;
    _Create(application, application);
}

// Kinds run from 1 to 4, so 0 and 5 are refused. Kind 4 is the one that may come without a result
// pointer: it answers S_FALSE and writes nothing.
HRESULT KVAdvApiRoot::GetObject(int32_t kind, IUnknown *target, IUnknown **result)
{
    enum Kind { Application = 1, AddIns, Rights, Nothing };
    if (kind < Application || kind > Nothing || (kind != Nothing && !result))
        return E_INVALIDARG;
    if (kind == Nothing)
        return S_FALSE;
    if (kind == Rights)
        return rightsOf(target, result);
    if (kind == AddIns) {
        // Starts as null, so that a getter that fails without writing still leaves the caller a
        // null result.
        IKCoreObject *addIns = nullptr;
        const HRESULT hr = forScripts(m_owner)->get_ComAddIns(&addIns);
        *result = addIns;
        return hr;
    }
    // Made on the first request and then shared. attach takes over the reference that comes with
    // creation, so no further one is counted here.
    if (!m_application) {
        auto *made = KComObject<KVAdvApplication>::create();
        m_application.attach(made);
        made->init(m_owner);
    }
    // The caller gets a reference of its own; the one in m_application stays with the root.
    m_application->AddRef();
    *result = m_application.get();
    return S_OK;
}

// Finds the open presentation that the target stands for. A null target skips the loop and ends as
// E_INVALIDARG, just like an object that is no open presentation.
HRESULT KVAdvApiRoot::rightsOf(IUnknown *target, IUnknown **result)
{
    KVPresentations *open = m_owner->presentations();
    for (uint32_t i = 0; target && i < open->GetCount(); ++i) {
        KVPresentation *presentation = open->presentationAt(i);
        // One COM object can have different addresses for its interfaces. Only the pointers got by
        // asking for IUnknown tell identity, so both sides are asked before they are compared.
        if (zbase::queryInterface<IUnknown>(target) != zbase::queryInterface<IUnknown>(open->GetItem(i)))
            continue;
        // The presentation keeps its rights object, so a second request finds the same one, with
        // the listeners that registered on it before.
        if (!presentation->rightsObject()) {
            const auto made = zbase::adoptPtr(KComObject<KVAdvRightAPI>::create());
            made->init(presentation);
            presentation->setRightsObject(made.get());
        }
        return presentation->rightsObject()->QueryInterface(iidOf<oldapi::AdvRight>(), reinterpret_cast<void **>(result));
    }
    return E_INVALIDARG;
}

// ---- Media ----

void KVAdvApplication::init(KVApplication *application)
{
    m_owner = application;
    _Create(application, application);
}

HRESULT KVAdvApplication::create(uint32_t kind, const VARIANT &source, IUnknown **result)
{
    tv_stdptr<IKFilterMedium> medium;
    // A missing result pointer is caught before a medium is made, which would have nowhere to go.
    const HRESULT hr = result ? _zav_CreateFilterMedium(medium.put(), m_owner, static_cast<IKCoreObject *>(this), kind, source, 0)
                              : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *result = medium.detach();
    return hr;
}

HRESULT KVAdvApplication::CreateStreamMedium(VARIANT source, IUnknown **result)
{
    // The variant must hold a plain, non-null VT_UNKNOWN. One that holds VT_DISPATCH or a
    // reference to a pointer is refused.
    return source.vt == VT_UNKNOWN && source.punkVal ? create(MediumStream, source, result) : E_INVALIDARG;
}

HRESULT KVAdvApplication::CreateStorageMedium(VARIANT source, IUnknown **result)
{
    return source.vt == VT_UNKNOWN && source.punkVal ? create(MediumStorage, source, result) : E_INVALIDARG;
}

HRESULT KVAdvApplication::CreateFileMedium(BSTR path, IUnknown **result)
{
    // A missing file is reported as a bad argument before a medium is tried. The path is wrapped
    // in a variant because create takes its source in that form for the three kinds.
    return path && _XIsFileExist(path) ? create(MediumFile, KVariant(bstrToQString(path)), result) : E_INVALIDARG;
}

HRESULT KVAdvApplication::OpenFromMedium(IUnknown *medium, BSTR password, VARIANT_BOOL readOnly, VARIANT_BOOL untitled,
    VARIANT_BOOL withWindow, IUnknown **result)
{
    const auto given = zbase::queryInterface<IKFilterMedium>(medium);
    // Refuses objects that aren't media as well as media that hold nothing, before anything is
    // opened.
    if (!given || !result || given->medium()->kind == MediumNone)
        return E_INVALIDARG;
    VynOpenArgs args;
    args.openPassword = bstrToQString(password);
    args.readOnly = readOnly;
    args.untitled = untitled;
    args.withWindow = withWindow;
    tv_stdptr<KVPresentation> opened;
    const HRESULT hr = m_owner->presentations()->openMedium(given->medium(), args, opened.put());
    // What was opened decides, not hr: the result is written when there is a presentation, and
    // detach hands its reference to the caller. Otherwise the caller's pointer is left as it was.
    if (opened)
        *result = static_cast<IKCoreObject *>(opened.detach());
    return hr;
}

// ---- Rights ----

void KVAdvRightAPI::init(KVPresentation *presentation)
{
    m_presentation = presentation;
    IKCoreObject *parent = presentation;
    _Create(parent->GetApplication(), parent);
}

// Asks a yes or no question. The record is read after the listeners have had it, so with no
// listener the record's initial value is the answer. Comparing with VARIANT_FALSE turns
// VARIANT_TRUE, which is -1, into 1.
HRESULT KVAdvRightAPI::ask(int code, int *allowed)
{
    zavAdvApiEventNotify question(code, this);
    FireCoreNotify(&question);
    if (allowed)
        *allowed = question.allowed != VARIANT_FALSE;
    return S_OK;
}

HRESULT KVAdvRightAPI::FireC13(int *allowed)
{
    zavAdvApiEventNotify question(0xC13, this);
    FireCoreNotify(&question);
    // This question is answered through the number in value, handed on as it stands, and not
    // through allowed as in ask.
    if (allowed)
        *allowed = question.value;
    return S_OK;
}

// Shared by the questions 0xC14 and 0xC15, which carry two arguments. The answer tells whether a
// listener marked the record as handled; 0xC15 passes null and goes without it.
HRESULT KVAdvRightAPI::FireC14(int code, int first, int second, int *answer)
{
    zavAdvApiEventNotify question(code, this);
    question.argumentB = first;
    question.argumentC = second;
    FireCoreNotify(&question);
    if (answer)
        *answer = question.handled != VARIANT_FALSE;
    return S_OK;
}

HRESULT KVAdvRightAPI::FireC14(int first, int second, int *answer)
{
    return FireC14(0xC14, first, second, answer);
}

HRESULT KVAdvRightAPI::FireC17(int argument)
{
    zavAdvApiEventNotify question(0xC17, this);
    question.argumentA = argument;
    FireCoreNotify(&question);
    return S_OK;
}

// Must be called after a listener changes its mind about editing, because the flag keeps the last
// answer until then.
HRESULT KVAdvRightAPI::UpdateRights()
{
    int mayEdit = 0;
    FireC11(&mayEdit);
    if (!m_presentation)
        return S_OK;
    KPresDocProtection &protection = m_presentation->protection();
    // Just the MayEdit bit is replaced. The other rights keep their state whether the answer is
    // yes or no.
    const uint32_t others = protection.flags() & ~KPresDocProtection::MayEdit;
    protection.setFlags(mayEdit ? others | KPresDocProtection::MayEdit : others);
    return S_OK;
}

HRESULT KVAdvRightAPI::SwitchRight(BSTR id, VARIANT_BOOL *result)
{
    // The pointer is null once the object has been torn down, and there is no protection left to
    // ask.
    if (!m_presentation)
        return E_FAIL;
    return answer<VARIANT_BOOL>(result, m_presentation->protection().switchRight(bstrToQString(id)) ? VARIANT_TRUE : VARIANT_FALSE);
}
