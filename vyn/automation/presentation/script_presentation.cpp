/*
 * Answers script calls on a presentation: hands out child objects such as slides, masters and
 * tags, reads and changes document settings, and inserts web pages. What it reads and writes
 * stands mainly in the core document, which can be null. Changes to grid, snapping and line breaks
 * run through asStep, which makes each one a transaction that counts as done only on success. The
 * characters barred from line ends are kept as two strings, written together and followed by a new
 * layout of the texts.
 */
#include "vyn/automation/presentation/script_presentation.h"

#include "core/api/custom_xml.h"
#include "core/api/enums.h"
#include "core/base/class_table.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/web_page_medium.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_file.h"
#include "vyn/automation/presentation/custom_xml.h"
#include "vyn/automation/presentation/fonts.h"
#include "vyn/automation/presentation/inspector.h"
#include "vyn/automation/presentation/page_setup.h"
#include "vyn/automation/presentation/properties.h"
#include "vyn/automation/presentation/slide_show_settings.h"
#include "vyn/automation/presentation/tags.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/automation/slides/sections.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/automation/text/findings.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/text/find_text.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/records/hand_out.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"

using oldapi::ZavTriState;

// Scripts get -1 for true, as with VARIANT_BOOL, not 1.
static HRESULT answer(ZavTriState *result, bool value)
{
    if (!result)
        return E_INVALIDARG;
    *result = ZavTriState(value ? -1 : 0);
    return S_OK;
}

// ---- Parts of the document ----

HRESULT ScriptPresentation::get_HeadersFooters(vynoldapi::HeadersFooters **result)
{
    // The first slide speaks for the whole presentation. Without a document or slides the PageRef
    // holds null.
    ISlide *first = coreDocument() ? coreDocument()->slides()->item(0) : nullptr;
    return createHeadersFootersObject(this, { PageRef(first) }, result);
}
HRESULT ScriptPresentation::get_NotesMaster(vynoldapi::_Master **result)
{
    return createMasterObject(this, coreDocument() ? coreDocument()->notesMaster() : nullptr, result);
}
HRESULT ScriptPresentation::get_HandoutMaster(vynoldapi::_Master **result)
{
    return createMasterObject(this, coreDocument() ? coreDocument()->handoutMaster() : nullptr, result);
}
HRESULT ScriptPresentation::get_SlideMaster(vynoldapi::_Master **result)
{
    // With several designs, the master of the first one is the answer.
    return createMasterObject(this, coreDocument() ? coreDocument()->designs()->masterItem(0) : nullptr, result);
}
HRESULT ScriptPresentation::get_Slides(vynoldapi::Slides **result)
{
    return createSlides(this, result);
}
HRESULT ScriptPresentation::get_PageSetup(vynoldapi::PageSetup **result)
{
    return createChild<KVPageSetup>(this, result);
}
HRESULT ScriptPresentation::get_SlideShowSettings(vynoldapi::SlideShowSettings **result)
{
    if (!result)
        return E_INVALIDARG;
    auto *settings = zbase::KComObject<KVSlideShowSettings>::create();
    // init ties the settings to this presentation; it has to run before a script gets the object,
    // because the object reaches the document through it.
    settings->init(this);
    *result = settings;
    return S_OK;
}
HRESULT ScriptPresentation::get_Designs(vynoldapi::Designs **result)
{
    return createDesigns(this, result);
}
HRESULT ScriptPresentation::get_HasVBProject(VARIANT_BOOL *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = coreDocument() && coreDocument()->hasVbaProject() ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}
HRESULT ScriptPresentation::FindText(BSTR text, BOOL matchCase, BOOL wholeWords, BOOL matchWidth, vynoldapi::Findings **result)
{
    // BOOL is an int in which anything but 0 means true, hence the comparisons.
    const KFindTextMatcher what { bstrToQString(text), matchCase != 0, wholeWords != 0, matchWidth != 0 };
    return findTexts(this, coreDocument(), what, result);
}
HRESULT ScriptPresentation::FindMistakes(vynoldapi::Findings **result)
{
    return findMistakes(this, coreDocument(), result);
}
/// The page that commands change; without a window the first one.
static PageRef shownPage(KVPresentation *presentation)
{
    IKWindow *window = presentation->GetActiveDocumentWindow();
    const auto view = zbase::queryInterface<IKVynView>(window ? window->GetActiveView() : nullptr);
    zbase::tv_stdptr<IUnknown> shown;
    if (view)
        view->GetShownSlide(shown.put());
    // Three choices in order: the page shown in the active view, the first slide, the first
    // master. What the view shows may be no ISlideBase; then the query gives null and the search
    // goes on.
    if (const auto page = zbase::queryInterface<ISlideBase>(shown.get()))
        return PageRef(page.get());
    KPresentation *content = presentation->coreDocument();
    ISlideBase *slide = content ? content->slides()->item(0) : nullptr;
    // Without content the slide is null and is passed on as it is, so designs() is asked only of a
    // document that exists.
    return PageRef(slide || !content ? slide : content->designs()->masterItem(0));
}
// The colour scheme belongs to the page shown at the time of the call, and page setup to this
// presentation. DrawUtil comes from the application; every other id goes to the base class.
HRESULT ScriptPresentation::GetDocumentService(const GUID &id, void **out)
{
    if (id == iidOf<vynoldapi::ColorScheme>())
        return createColorScheme(this, { shownPage(this) }, reinterpret_cast<vynoldapi::ColorScheme **>(out));
    if (id == iidOf<vynoldapi::PageSetup>())
        return get_PageSetup(reinterpret_cast<vynoldapi::PageSetup **>(out));
    return id == iidOf<vynoldapi::DrawUtil>() ? application()->queryService(id, out) : KVPresentation::GetDocumentService(id, out);
}
HRESULT ScriptPresentation::Service(BSTR id, IKCoreObject **result)
{
    CLSID wanted {};
    zbase::tv_stdptr<IUnknown> service;
    // The id is a GUID written as text; text that does not parse counts as a bad argument.
    if (!result || FAILED(CLSIDFromString(id, &wanted)))
        return E_INVALIDARG;
    const HRESULT hr = GetDocumentService(wanted, service.putVoid());
    *result = service.query<IKCoreObject>().detach();
    // Tells three outcomes apart: an object, the failure of the service itself, and E_NOINTERFACE
    // when the call succeeded but gave nothing that is an IKCoreObject.
    return *result ? S_OK : FAILED(hr) ? hr : E_NOINTERFACE;
}
HRESULT ScriptPresentation::get_Securities(vynoldapi::Securities **result)
{
    return createInspector(this, result);
}
HRESULT ScriptPresentation::get_CustomXMLParts(IUnknown **result)
{
    // Fetched through a pointer of its own type and then assigned, so the compiler converts it to
    // IUnknown. Casting the pointer to the pointer would skip that conversion. On failure the
    // caller's variable stays as it was.
    oldapi::CustomXMLParts *parts = nullptr;
    const HRESULT hr = result ? createCustomXmlParts(this, &parts) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *result = parts;
    return hr;
}
HRESULT ScriptPresentation::get_SectionProperties(vynoldapi::SectionProperties **result)
{
    return createChild<KVSectionProperties>(this, result);
}
HRESULT ScriptPresentation::get_Tags(vynoldapi::Tags **result)
{
    KPresentation *content = coreDocument();
    // The function copies the document pointer, not a reference to the local variable, so it can
    // still be called after this method has returned.
    return createTags(
        this, content, [=](IKTags **out, bool create) { return content->getTags(out, create); }, result);
}
HRESULT ScriptPresentation::get_Fonts(vynoldapi::Fonts **result)
{
    return createChild<KVFonts>(this, result);
}
HRESULT ScriptPresentation::ApplyTemplate(BSTR fileName)
{
    const TemplateFile file(bstrToQString(fileName));
    // The lambda uses coreDocument() without a test, so it must not run when there is none;
    // apiCall is given null as its second argument in that case.
    return apiCall(
        this, coreDocument() ? this : nullptr,
        { "Presentation", "ApplyTemplate" },
        [&] {
            std::vector<ISlideBase *> slides;
            // item() gives null past the last slide, which ends the loop. The template goes to
            // every slide of the document.
            for (int i = 0; ISlide *slide = coreDocument()->slides()->item(i); ++i)
                slides.push_back(slide);
            return applyTemplate(this, file, kDesignOfFile, slides);
        },
        fileName);
}

// Serves both property getters; kind alone tells the built-in set from the custom one. A null
// result is the caller's mistake, E_INVALIDARG, while a missing document is E_FAIL.
static HRESULT makeProperties(KVPresentation *presentation, int kind, IUnknown **result)
{
    if (!result || !presentation->coreDocument())
        return result ? E_FAIL : E_INVALIDARG;
    auto *properties = zbase::KComObject<KVDocumentProperties>::create(kind);
    properties->init(presentation);
    *result = properties;
    return S_OK;
}

HRESULT ScriptPresentation::get_BuiltInDocumentProperties(IUnknown **result)
{
    return makeProperties(this, BuiltinProperties, result);
}

HRESULT ScriptPresentation::get_CustomDocumentProperties(IUnknown **result)
{
    return makeProperties(this, CustomProperties, result);
}

// ---- The file ----

HRESULT ScriptPresentation::get_FullName(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(fullPath());
    return S_OK;
}

HRESULT ScriptPresentation::get_ReadOnly(ZavTriState *result)
{
    return answer(result, IsReadOnly());
}

HRESULT ScriptPresentation::get_Saved(ZavTriState *result)
{
    return answer(result, isSaved());
}

HRESULT ScriptPresentation::put_Saved(ZavTriState value)
{
    // Toggle turns the present state round, mixed and false clear it, and every other value, such
    // as -1, sets it.
    setSaved(value == oldapi::zavTriStateToggle ? !isSaved() : value != oldapi::zavTriStateMixed && value != oldapi::zavFalse);
    return S_OK;
}

// ---- Settings of the document; each change is one step ----

template <class Change> static HRESULT asStep(IKTransactionTool *tool, const NamedText &name, Change change)
{
    // Declared before the guard, so the text is destroyed after it and stays valid while the guard
    // lives.
    const QString text = name.text();
    KTransToolGuard step(tool, text);
    const HRESULT hr = change();
    // Has to be set before the guard goes out of scope. A failed change leaves the step not done.
    step.done = SUCCEEDED(hr);
    // Other success codes, such as S_FALSE, become S_OK, so callers get one success code or the
    // failure itself.
    return SUCCEEDED(hr) ? S_OK : hr;
}

HRESULT ScriptPresentation::get_GridDistance(float *result)
{
    if (!result || !coreDocument())
        return E_INVALIDARG;
    // The document keeps twips and scripts use points: 720 twips are read as 36.
    float twips = 0;
    const HRESULT hr = coreDocument()->getGridDistance(&twips);
    *result = twips / TwipsPerPoint;
    return hr;
}

HRESULT ScriptPresentation::get_SnapToGrid(ZavTriState *result)
{
    return answer(result, coreDocument() && coreDocument()->getDataFlag(DKPresentationData::SnapsToGrid));
}

HRESULT ScriptPresentation::put_SnapToGrid(ZavTriState value)
{
    if (!coreDocument())
        return E_FAIL;
    // Any value but 0 turns snapping on, whatever the state was before.
    return asStep(&undo(), _zav_TxTransDesc_API, [&] { return coreDocument()->setDataFlag(DKPresentationData::SnapsToGrid, int(value) != 0); });
}

HRESULT ScriptPresentation::put_GridDistance(float value)
{
    constexpr float Least = 56.693f, Most = 2879.4f; // 0.1 and 5.08 cm
    if (!coreDocument())
        return E_FAIL;
    // Values outside the limits are moved to the nearest one, not refused. 1 point is 20 twips and
    // becomes 56.693, 36 points stay 720, and 200 points are 4000 and become 2879.4.
    const float twips = qBound(Least, float(value * TwipsPerPoint), Most);
    return asStep(&undo(), _zav_TxTransDesc_API, [&] { return coreDocument()->setGridDistance(twips); });
}

HRESULT ScriptPresentation::get_DisplayComments(ZavTriState *result)
{
    // Without a document comments count as shown, whereas the grid getter above answers false.
    return answer(result, !coreDocument() || coreDocument()->getDataFlag(DKPresentationData::ShowsComments));
}

HRESULT ScriptPresentation::put_DisplayComments(ZavTriState value)
{
    if (!coreDocument())
        return E_FAIL;
    // One function for both ways below: inside an undo step when the document can be edited, and
    // bare when it cannot.
    const auto show = [&] { return coreDocument()->setDataFlag(DKPresentationData::ShowsComments, int(value) != 0); };
    // Who may only read a presentation chooses what he sees of it, too.
    const HRESULT hr = coreDocument()->canEdit() ? asStep(&undo(), "Display Comments", show) : show();
    if (FAILED(hr))
        return hr;
    // Comes after the flag is stored, so whoever draws in answer to the event reads the new value.
    events().FireEvent(PresentationEvent::Everything, 0); // ink goes from pictures of slides, too
    return hr;
}

// ---- Characters that may not begin or end a line ----

enum { UsualBreaks = 1, OwnBreaks = 3 };

/// All lines are broken anew, also by undo.
static HRESULT layOutTexts(IPresentation *presentation, HRESULT result)
{
    // Hands its argument back, so it can wrap the last call of a change. Nothing is announced for
    // a change that failed.
    if (SUCCEEDED(result))
        announceThemeChange(presentation);
    return result;
}

// The level is not stored but worked out: one own string, before or after, is enough for 3, and
// with neither it is 1.
HRESULT ScriptPresentation::get_FarEastLineBreakLevel(int32_t *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = coreDocument() && (coreDocument()->getNoBreakBefore() || coreDocument()->getNoBreakAfter()) ? OwnBreaks : UsualBreaks;
    return S_OK;
}

// Only the way back to the usual rules changes anything, by removing both own strings. 3 is
// accepted without effect, and other values, such as 2, are refused.
HRESULT ScriptPresentation::put_FarEastLineBreakLevel(int32_t value)
{
    int32_t now = UsualBreaks;
    get_FarEastLineBreakLevel(&now);
    if (value != UsualBreaks)
        return value == OwnBreaks ? S_OK : E_INVALIDARG; // own ones begin when they are given
    // Also catches a missing document, for which the getter answers UsualBreaks. That is why the
    // lambda below can use coreDocument() without a test.
    if (now == value)
        return S_OK;
    return asStep(&undo(), _zav_TxTransDesc_API, [&] {
        // Null removes an own string, and the getters fall back to the built-in list. The second
        // string is tried only if the first went well, so one failure fails the whole step.
        const HRESULT hr = coreDocument()->setNoBreakBefore(nullptr);
        return layOutTexts(coreDocument(), SUCCEEDED(hr) ? coreDocument()->setNoBreakAfter(nullptr) : hr);
    });
}

HRESULT ScriptPresentation::get_NoLineBreakBefore(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    // Null means the document has no rule of its own. Scripts then get the built-in list, so they
    // see characters in either case and cannot tell from here which list it is; the level tells
    // them.
    const WCHAR *own = coreDocument() ? coreDocument()->getNoBreakBefore() : nullptr;
    *result = SysAllocString(own ? own : u"!%),.:;>?]}¢¨°·ˇˉ―‖’”…‰′″›℃∶、。〃〉》」』】〕〗〞︶︺︾﹀﹄﹚﹜﹞！＂％＇），．：；？］｀｜｝～￠");
    return S_OK;
}

HRESULT ScriptPresentation::get_NoLineBreakAfter(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    const WCHAR *own = coreDocument() ? coreDocument()->getNoBreakAfter() : nullptr;
    *result = SysAllocString(own ? own : u"$([{£¥·‘“〈《「『【〔〖〝﹙﹛﹝＄（．［｛￡￥");
    return S_OK;
}

/// Both together: files know no rules that are half our own.
static HRESULT setLineBreaks(ScriptPresentation *presentation, const QString &before, const QString &after)
{
    // Compared with the rules in force, built-in ones included. Writing back what a getter gave
    // thus makes no undo step and does not turn the built-in rules into own ones.
    zbase::tv_bstr oldBefore, oldAfter;
    presentation->get_NoLineBreakBefore(oldBefore.put());
    presentation->get_NoLineBreakAfter(oldAfter.put());
    if (before == oldBefore.toQString() && after == oldAfter.toQString())
        return S_OK;
    IPresentation *const document = presentation->coreDocument();
    return asStep(&presentation->undo(), _zav_TxTransDesc_API, [&] {
        // Both strings are stored even if one of them is unchanged. A document with built-in rules
        // that gets a new string for before also keeps the built-in list for after as its own from
        // then on.
        const HRESULT hr = document->setNoBreakBefore(wstr(before));
        return layOutTexts(document, SUCCEEDED(hr) ? document->setNoBreakAfter(wstr(after)) : hr);
    });
}

HRESULT ScriptPresentation::put_NoLineBreakBefore(BSTR value)
{
    // The script gives one half only; the other is read as it stands, own or built-in, and written
    // along with it.
    zbase::tv_bstr after;
    get_NoLineBreakAfter(after.put());
    return coreDocument() ? setLineBreaks(this, bstrToQString(value), after.toQString()) : E_FAIL;
}

HRESULT ScriptPresentation::put_NoLineBreakAfter(BSTR value)
{
    zbase::tv_bstr before;
    get_NoLineBreakBefore(before.put());
    // The document is tested here because setLineBreaks uses it without asking.
    return coreDocument() ? setLineBreaks(this, before.toQString(), bstrToQString(value)) : E_FAIL;
}

// ---- For modules and add-ins ----

drawing::AbstractShape *ScriptPresentation::InsertWebPage(const WCHAR *url)
{
    const QUrl address = webPageOfLink(QLatin1String("webpage://") + toQString(url));
    // The web page goes to the presentation and view active in the application, which need not be
    // this presentation. The undo step below belongs to that one, too.
    KVPresentation *shown = application() ? application()->activePresentation() : nullptr;
    IKView *active = shown ? application()->activeView() : nullptr;
    const auto view = zbase::queryInterface<IKVynView>(active);
    zbase::tv_stdptr<IUnknown> on;
    if (address.isEmpty() || !view || FAILED(view->GetShownSlide(on.put())))
        return nullptr;
    auto page = zbase::queryInterface<ISlideBase>(on.get());
    const auto slide = zbase::queryInterface<ISlide>(on.get());
    // In the notes view the page shown is a slide, while people work on its notes, so the notes
    // page takes the shape. A slide without one takes it itself.
    if (slide && view->GetKind() == NotesPageView && slide->getNotesPage())
        page = slide->getNotesPage();
    zbase::tv_stdptr<vynoldapi::Shape> added;
    {
        KTransToolGuard guard(&shown->undo(), "Insert Movie from File");
        // The order matters: a shape can be selected only once it is inserted. If either fails,
        // done stays false and the caller gets null. The block closes the step before the core
        // shape is looked up.
        guard.done = page && SUCCEEDED(insertWebPage(shown, page.get(), address, {}, added.put())) && SUCCEEDED(added->Select(KVariant(true)));
        if (!guard.done)
            return nullptr;
    }
    return getCoreShapeOfApiShape(added.get());
}
