// What scripts see of a presentation.
#include "core/api/enums.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/extra_colors.h"
#include "vyn/application/collections/fonts.h"
#include "vyn/application/collections/page_setup.h"
#include "vyn/application/collections/properties.h"
#include "vyn/application/collections/slide_show_settings.h"
#include "vyn/application/collections/tags.h"
#include "vyn/application/presentation/output/print_options.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/automation/slides/sections.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/controls/view_options.h"

using oldapi::ZavTriState;

// The model keeps the grid distance in twips while scripts use points, so both accessors convert
// with this.
constexpr float TwipsPerPoint = 20;
constexpr int CommentsFlag = 7; ///< of the document's root record

// Turns a bool into what scripts expect: -1 for true, 0 for false.
static HRESULT answer(ZavTriState *result, bool value)
{
    if (!result)
        return E_INVALIDARG;
    *result = ZavTriState(value ? -1 : 0);
    return S_OK;
}

// ---- Parts of the document ----

HRESULT KVPresentation::get_HeadersFooters(vynoldapi::HeadersFooters **result)
{
    // The first slide stands for the whole presentation. It is null when there are no slides or
    // the document is closed.
    ISlide *first = m_model ? m_model->slides()->item(0) : nullptr;
    return createHeadersFooters(static_cast<vynoldapi::_Presentation *>(this), { PageRef(first) }, result);
}
HRESULT KVPresentation::get_NotesMaster(vynoldapi::_Master **result)
{
    return createMasterObject(static_cast<vynoldapi::_Presentation *>(this), m_model ? m_model->notesMaster() : nullptr, result);
}
HRESULT KVPresentation::get_HandoutMaster(vynoldapi::_Master **result)
{
    return createMasterObject(
        static_cast<vynoldapi::_Presentation *>(this), m_model ? m_model->handoutMaster() : nullptr, result);
}
// Gives the first master only; with several designs, the others are reached through get_Designs.
HRESULT KVPresentation::get_SlideMaster(vynoldapi::_Master **result)
{
    return createMasterObject(
        static_cast<vynoldapi::_Presentation *>(this), m_model ? m_model->designs()->masterItem(0) : nullptr, result);
}
HRESULT KVPresentation::get_Slides(vynoldapi::Slides **result)
{
    return createSlides(this, result);
}
HRESULT KVPresentation::get_PageSetup(vynoldapi::PageSetup **result)
{
    return createChild<KVPageSetup>(this, result);
}
HRESULT KVPresentation::get_SlideShowSettings(vynoldapi::SlideShowSettings **result)
{
    if (!result)
        return E_INVALIDARG;
    // Made without createChild, so there is no check for a model: a closed presentation hands out
    // settings too.
    auto *settings = zbase::KComObject<KVSlideShowSettings>::create();
    settings->init(this);
    *result = settings;
    return S_OK;
}
HRESULT KVPresentation::get_PrintOptions(vynoldapi::PrintOptions **result)
{
    if (!result || !m_model)
        return result ? E_FAIL : E_INVALIDARG;
    // Kept in a member, unlike the objects from createChild, so every caller gets the same options
    // and what one sets the next one finds. attach takes over the reference from create, and the
    // member holds it.
    if (!m_printOptions) {
        m_printOptions.attach(zbase::KComObject<KVPrintOptions>::create());
        m_printOptions->init(this);
    }
    return handOut<vynoldapi::PrintOptions>(m_printOptions.get(), result);
}
HRESULT KVPresentation::get_Designs(vynoldapi::Designs **result)
{
    return createDesigns(this, result);
}
HRESULT KVPresentation::get_Securities(vynoldapi::Securities **result)
{
    return handOut<vynoldapi::Securities>(nullptr, result, E_NOTIMPL);
}
HRESULT KVPresentation::get_CustomXMLParts(IUnknown **result)
{
    return handOut<IUnknown>(nullptr, result, E_NOTIMPL);
}
HRESULT KVPresentation::get_SectionProperties(vynoldapi::SectionProperties **result)
{
    return createChild<KVSectionProperties>(this, result);
}
HRESULT KVPresentation::get_Tags(vynoldapi::Tags **result)
{
    KPresentation *content = coreDocument();
    return createTags(
        this, content, [=](IKTags **out, bool create) { return content->getTags(out, create); }, result);
}
HRESULT KVPresentation::get_Fonts(vynoldapi::Fonts **result)
{
    return createChild<KVFonts>(this, result);
}
HRESULT KVPresentation::ApplyTemplate(BSTR fileName)
{
    // The presentation is passed as null after closing, because the body reads m_model without
    // checking it.
    return apiCall(
        static_cast<vynoldapi::_Presentation *>(this), m_model ? this : nullptr, "Presentation", "ApplyTemplate",
        [&] {
            // The slides are gathered before the template is applied, so the walk by index is over
            // before anything in the document changes. item() ends it with null past the last
            // slide.
            std::vector<ISlide *> slides;
            for (int i = 0; ISlide *slide = m_model->slides()->item(i); ++i)
                slides.push_back(slide);
            return applyTemplate(this, bstrToQString(fileName), slides);
        },
        fileName);
}

HRESULT KVPresentation::HasHiddenSlide(int *out)
{
    if (!out || !m_model)
        return out ? E_FAIL : E_INVALIDARG;
    *out = 0;
    // The condition looks at *out before it fetches a slide, so the search ends at the first
    // hidden one. If the second of five is hidden, items 0 and 1 are read and the loop stops at i
    // = 2.
    for (int i = 0; ISlide *slide = *out ? nullptr : m_model->slides()->item(i); ++i)
        *out = slide->isHidden();
    return S_OK;
}

HRESULT KVPresentation::get_ExtraColors(vynoldapi::ExtraColors **result)
{
    return handOut<vynoldapi::ExtraColors>(m_extraColors.get(), result, S_OK);
}

HRESULT KVPresentation::get_Permission(IUnknown **result)
{
    return handOut<IUnknown>(m_permission.get(), result, E_FAIL);
}

// Serves both kinds of properties. Each call makes a new object, and the caller gets its
// reference.
static HRESULT makeProperties(KVPresentation *presentation, int kind, IUnknown **result)
{
    if (!result || !presentation->coreDocument())
        return result ? E_FAIL : E_INVALIDARG;
    auto *properties = zbase::KComObject<KVDocumentProperties>::create(kind);
    properties->init(presentation);
    *result = properties;
    return S_OK;
}

HRESULT KVPresentation::get_BuiltInDocumentProperties(IUnknown **result)
{
    return makeProperties(this, BuiltinProperties, result);
}

HRESULT KVPresentation::get_CustomDocumentProperties(IUnknown **result)
{
    return makeProperties(this, CustomProperties, result);
}

// ---- The file ----

HRESULT KVPresentation::GetPath(BSTR *out)
{
    // "/home/a.x" has its last slash at 5, which leaves "/home", and left(-1) keeps all of that. A
    // name without a slash gives lastIndexOf -1, so the first left() keeps the whole name and
    // left(0) then empties it: a document without a file has no path.
    if (!out)
        return E_INVALIDARG;
    *out = bstrFrom(m_path.left(m_path.lastIndexOf(QLatin1Char('/'))).left(hasFile() ? -1 : 0));
    return S_OK;
}

// Without a slash lastIndexOf gives -1, so mid(0) returns the whole default name of a document
// that has no file.
HRESULT KVPresentation::GetName(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = bstrFrom(m_path.mid(m_path.lastIndexOf(QLatin1Char('/')) + 1));
    return S_OK;
}

HRESULT KVPresentation::get_FullName(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(m_path);
    return S_OK;
}

HRESULT KVPresentation::get_ReadOnly(ZavTriState *result)
{
    return answer(result, m_readOnly);
}

HRESULT KVPresentation::get_Saved(ZavTriState *result)
{
    return answer(result, m_saved);
}

HRESULT KVPresentation::put_Saved(ZavTriState value)
{
    constexpr int Toggle = -3, Mixed = -2;
    // Toggle reverses the present state and Mixed counts as not saved. Of the rest, 0 is false and
    // anything else true, so both 1 and -1 mean saved.
    setSaved(int(value) == Toggle ? !m_saved : int(value) != Mixed && int(value) != 0);
    return S_OK;
}

// ---- Many calls as one step ----

HRESULT KVPresentation::BeginScriptTransaction()
{
    const HRESULT hr = m_undo.StartTrans(1);
    // Adds 1 only when the transaction really began, so the count equals the ends that scripts
    // still owe.
    m_scriptTransactions += SUCCEEDED(hr);
    return hr;
}

HRESULT KVPresentation::CommitScriptTransaction()
{
    // m_undo serves others than scripts too. Without this check a script with one end too many
    // could close a transaction that it never began.
    if (!m_scriptTransactions)
        return E_UNEXPECTED;
    // Lowered before the commit, whatever that returns. commitScriptTransactions relies on this: a
    // failing commit would otherwise keep its loop running forever.
    --m_scriptTransactions;
    return m_undo.CommitTrans(u"API TRANS", CommitStep, 0);
}

HRESULT KVPresentation::RollbackScriptTransaction()
{
    // The same guard as for committing: a script can take back only what a script began.
    if (!m_scriptTransactions)
        return E_UNEXPECTED;
    --m_scriptTransactions;
    return m_undo.Rollback();
}

void KVPresentation::commitScriptTransactions()
{
    // Nested transactions need one commit each: after two begins without an end, this runs twice.
    while (m_scriptTransactions)
        CommitScriptTransaction();
}

// ---- Settings of the document; each change is one step ----

template <class Change> static HRESULT asStep(IKTransactionTool *tool, const NamedText &name, Change change)
{
    // Declared before the guard, so the text is still there when the guard's destructor runs.
    const QString text = name.text();
    KTransToolGuard step(tool, text);
    const HRESULT hr = change();
    // Any success code completes the step, S_FALSE included, and the caller then sees plain S_OK.
    // After a failure the step stays undone and the code is passed on.
    step.done = SUCCEEDED(hr);
    return SUCCEEDED(hr) ? S_OK : hr;
}

HRESULT KVPresentation::get_GridDistance(float *result)
{
    if (!result || !m_model)
        return E_INVALIDARG;
    // Starts at 0 because the result is written even if the model fails to answer. 200 twips come
    // out as 10 points.
    float twips = 0;
    const HRESULT hr = m_model->getGridDistance(&twips);
    *result = twips / TwipsPerPoint;
    return hr;
}

HRESULT KVPresentation::get_SnapToGrid(ZavTriState *result)
{
    // A setting of the application, not of this document: it needs no model, makes no undo step
    // and is the same for all presentations.
    return answer(result, application()->settings()->number(Setting::SnapToGrid) != 0);
}

HRESULT KVPresentation::put_SnapToGrid(ZavTriState value)
{
    return application()->settings()->SetValue(Setting::SnapToGrid, int(value) != 0);
}

HRESULT KVPresentation::put_GridDistance(float value)
{
    constexpr float Least = 56.693f, Most = 2879.4f; // 0.1 and 5.08 cm
    if (!m_model)
        return E_FAIL;
    // Values out of range are moved to the nearest limit, not refused. 10 points become 200 twips;
    // 1 point would be 20 and is raised to 56.693, so it reads back as about 2.83 points.
    const float twips = qBound(Least, value * TwipsPerPoint, Most);
    return asStep(&m_undo, _zav_TxTransDesc_API, [&] { return m_model->setGridDistance(twips); });
}

HRESULT KVPresentation::get_DisplayComments(ZavTriState *result)
{
    // Comments count as shown when there is no model left to ask.
    return answer(result, !m_model || m_model->getDataFlag(CommentsFlag));
}

HRESULT KVPresentation::put_DisplayComments(ZavTriState value)
{
    static const NamedText name { "vyn_vyncore", "Display Comments", "VY_DisplayComments" };
    if (!m_model)
        return E_FAIL;
    const HRESULT hr = asStep(&m_undo, name, [&] { return m_model->setDataFlag(CommentsFlag, int(value) != 0); });
    // A failure leaves the view option as it was and tells nobody, so the views don't get ahead of
    // the document.
    if (FAILED(hr))
        return hr;
    // Set before the event is fired, so that listeners who read the option on hearing of it find
    // the new value.
    ViewOptions::get().showComments = int(value) != 0;
    m_events.FireEvent(PresentationEvent::ViewOptions, 0);
    return hr;
}

// ---- Characters that may not begin or end a line ----

enum { UsualBreaks = 1, OwnBreaks = 3 };

HRESULT KVPresentation::get_FarEastLineBreakLevel(int32_t *result)
{
    // One own list, before or after, is enough for OwnBreaks. After closing the answer is
    // UsualBreaks.
    if (!result)
        return E_INVALIDARG;
    *result = m_model && (m_model->getNoBreakBefore() || m_model->getNoBreakAfter()) ? OwnBreaks : UsualBreaks;
    return S_OK;
}

HRESULT KVPresentation::put_FarEastLineBreakLevel(int32_t value)
{
    // The level can only be set back to the usual one. Any other value, OwnBreaks included, is
    // accepted and changes nothing: own characters come in through the two setters below.
    if (!m_model || value != UsualBreaks)
        return S_OK;
    return asStep(&m_undo, _zav_TxTransDesc_API, [&] {
        // Null drops the document's own list. Both lists go in one step, and if the first can't be
        // dropped the second isn't tried.
        const HRESULT hr = m_model->setNoBreakBefore(nullptr);
        return SUCCEEDED(hr) ? m_model->setNoBreakAfter(nullptr) : hr;
    });
}

HRESULT KVPresentation::get_NoLineBreakBefore(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    // Null means that the document has no list of its own; then the built-in one is given, which a
    // translation may replace.
    const WCHAR *own = m_model ? m_model->getNoBreakBefore() : nullptr;
    *result = SysAllocString(own
            ? own
            : zrt::kCachedTr("vyn_vyncore",
                "!%),.:;>?]}¢¨°·ˇˉ―‖’”…‰′″›℃∶、。〃〉》」』】〕〗〞︶︺︾﹀﹄﹚﹜﹞！＂％＇），．：；？］｀｜｝～￠",
                "NO_LINE_BREAK_BEFORE"));
    return S_OK;
}

HRESULT KVPresentation::put_NoLineBreakBefore(BSTR value)
{
    if (!m_model)
        return E_FAIL;
    // A null BSTR is an empty string by COM's rules. It is passed on as one, because null would
    // tell the model to drop its own list, as put_FarEastLineBreakLevel does.
    return asStep(&m_undo, _zav_TxTransDesc_API, [&] { return m_model->setNoBreakBefore(value ? value : u""); });
}

HRESULT KVPresentation::get_NoLineBreakAfter(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    // Looked up apart from the list for line beginnings, so one may be the document's own while
    // the other is the built-in one.
    const WCHAR *own = m_model ? m_model->getNoBreakAfter() : nullptr;
    *result = SysAllocString(own
            ? own
            : zrt::kCachedTr("vyn_vyncore", "$([{£¥·‘“〈《「『【〔〖〝﹙﹛﹝＄（．［｛￡￥", "NO_LINE_BREAK_AFTER"));
    return S_OK;
}

HRESULT KVPresentation::put_NoLineBreakAfter(BSTR value)
{
    if (!m_model)
        return E_FAIL;
    // Null is turned into an empty string for the same reason as in put_NoLineBreakBefore. The
    // other list stays as it is.
    return asStep(&m_undo, _zav_TxTransDesc_API, [&] { return m_model->setNoBreakAfter(value ? value : u""); });
}
