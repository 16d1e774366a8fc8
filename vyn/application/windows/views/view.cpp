/*
 * Carries out what scripts ask of a window's view by handing it on: zoom goes to the pane shown
 * now, slides to the selection and the document's slides, pasting to the window's commands, and
 * printing to the presentation. init() has to come first. Without a window, also after
 * _OnDestroy(), the calls for type, slides, pasting and printing answer E_FAIL. put_Slide() and
 * GotoSlide() both end in showSlide(), which leaves a master view before it selects.
 */
#include "vyn/application/windows/views/view.h"

#include "core/base/list_place.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/panes/pane.h"

#include <algorithm>

void KVView::init(KVDocumentWindow *window)
{
    // A plain pointer without a reference. _OnDestroy() clears it, and the methods test it for
    // that reason.
    m_window = window;
    _Create(window->GetApplication(), static_cast<vynoldapi::DocumentWindow *>(window));
}

KVPane *KVView::getPane() const
{
    return shownPane(m_window);
}

HRESULT KVView::get_Type(int32_t *result)
{
    return m_window ? m_window->get_ViewType(result) : E_FAIL;
}

// ---- Zoom ----

HRESULT KVView::get_Zoom(int32_t *result)
{
    KVPane *pane = getPane();
    // A null result is reported as E_INVALIDARG even when there is no pane either.
    if (!result || !pane)
        return result ? E_FAIL : E_INVALIDARG;
    // If GetZoom() fails without writing, the caller gets 100 along with the error. Otherwise the
    // value is rounded to a whole percent: 66.7 becomes 67.
    float zoom = 100;
    const HRESULT hr = pane->GetZoom(&zoom);
    *result = qRound(zoom);
    return hr;
}

HRESULT KVView::put_Zoom(int32_t value)
{
    KVPane *pane = getPane();
    return pane ? pane->SetZoomPercent(value) : E_FAIL;
}

HRESULT KVView::get_ZoomToFit(oldapi::ZavTriState *result)
{
    KVPane *pane = getPane();
    int fit = 0;
    const HRESULT hr = pane ? pane->GetFitFlag(&fit) : E_FAIL;
    // On failure the caller's variable stays untouched.
    if (SUCCEEDED(hr))
        *result = triState(fit);
    return hr;
}

HRESULT KVView::put_ZoomToFit(oldapi::ZavTriState value)
{
    // The present state is read first, since toggling starts from it and a mixed value keeps it.
    // If it can't be read, even a plain true or false is not carried out.
    KVPane *pane = getPane();
    int fit = 0;
    const HRESULT hr = pane ? pane->GetFitFlag(&fit) : E_FAIL;
    if (FAILED(hr))
        return hr;
    // Toggle turns 1 into 0 and 0 into 1. Mixed passes the flag on as it was read, and every other
    // value except zavFalse switches the fit on.
    if (value == oldapi::zavTriStateToggle)
        fit = !fit;
    else if (value != oldapi::zavTriStateMixed)
        fit = value != oldapi::zavFalse;
    return pane->SetFit(fit);
}

// ---- Slides and clipboard ----

HRESULT KVView::get_Slide(vynoldapi::_Slide **result)
{
    KVSelection *selection = m_window ? m_window->selection() : nullptr;
    const std::vector<ISlide *> slides = selection ? selection->GetSelectedSlides() : std::vector<ISlide *>();
    const auto own = presentation();
    zbase::tv_stdptr<vynoldapi::Slides> all;
    if (slides.empty() || !own || FAILED(own->get_Slides(all.put())))
        return E_FAIL;
    // The first one in the presentation, whichever was selected first.
    std::vector<int> indexes(slides.size(), -1);
    // Places here count from 0, those of Item() from 1. With the slides at places 4 and 2
    // selected, in that order, the smallest is 2 and Item(3) is returned.
    for (size_t i = 0; i < slides.size(); ++i)
        m_window->documentLayer()->getPresentation()->slides()->indexOf(slides[i], &indexes[i]);
    return all->Item(KVariant(*std::min_element(indexes.begin(), indexes.end()) + 1), result);
}

/// Masters, also those of notes and handouts, don't share their view with slides.
static HRESULT showSlide(KVDocumentWindow *window, ISlide *slide)
{
    IKVynView *pane = window->GetActivePaneCore();
    // Without an active pane only the selection can tell that a master is shown.
    const int kind = pane ? pane->GetKind() : SlideView;
    // The view changes before the slide is selected, so that SelectSlide() works in a view that
    // can show slides.
    if (window->selection()->GetContainerKind() == IKSelectionInfo::MasterContainerShown || kind == HandoutMasterView || kind == NotesMasterView)
        window->showViewType(window->GetLastEditViewType());
    return window->selection()->SelectSlide(slide, 0);
}

HRESULT KVView::put_Slide(vynoldapi::_Slide *value)
{
    // An object that has no ISlide interface ends in E_FAIL, and the window keeps its view.
    const auto slide = zbase::queryInterface<ISlide>(value);
    return slide && m_window && m_window->selection() ? showSlide(m_window, slide.get()) : E_FAIL;
}

HRESULT KVView::GotoSlide(int32_t index)
{
    zbase::tv_stdptr<ISlide> slide;
    if (!m_window || !m_window->selection())
        return E_FAIL;
    // A failure to find the slide goes back to the caller before the view or the selection is
    // touched.
    const HRESULT result = m_window->documentLayer()->getPresentation()->slides()->getItem(listPlace(index), slide.put());
    return FAILED(result) ? result : showSlide(m_window, slide.get());
}

namespace {

enum Command : ULONG { CommandPaste = CmdPaste, CommandPasteSpecial = CmdPasteSpecial };

/// Answers what a dialog would ask the user for.
class Answers : public zbase::KFakeUnknown<IDataPump> {
public:
    // Takes the values over by move; they are constant from then on, so the command can ask for
    // them in any order and more than once.
    explicit Answers(std::map<QString, KVariant> values)
        : m_values(std::move(values))
    {
    }
    HRESULT GetData(const WCHAR *name, VARIANT *value) override
    {
        const auto found = m_values.find(toQString(name));
        // The command gets a copy of its own. An unknown name gives E_INVALIDARG and leaves the
        // value as it was.
        return found == m_values.end() ? E_INVALIDARG : VariantCopy(value, &found->second);
    }

private:
    const std::map<QString, KVariant> m_values;
};

}

HRESULT KVView::Paste()
{
    return m_window ? m_window->runCommand(CommandPaste) : E_FAIL;
}

HRESULT KVView::PasteSpecial(
    int32_t dataType, oldapi::ZavTriState displayAsIcon, BSTR iconFile, int32_t iconIndex, BSTR iconLabel, oldapi::ZavTriState link)
{
    // Mixed and toggle count as off, because a single paste has no earlier state to start from.
    const auto isOn = [](oldapi::ZavTriState state) { return state == oldapi::zavTrue || state == oldapi::zavCTrue; };
    // The object lives on the stack, so it is valid only until runCommand() returns. The names are
    // the keys that GetData() looks up and have to match those that the command asks for.
    Answers answers({ { QStringLiteral("DataType"), KVariant(dataType) }, { QStringLiteral("Link"), KVariant(isOn(link)) },
        { QStringLiteral("DisplayAsIcon"), KVariant(isOn(displayAsIcon)) }, { QStringLiteral("IconFileName"), KVariant(bstrToQString(iconFile)) },
        { QStringLiteral("IconIndex"), KVariant(iconIndex) }, { QStringLiteral("IconLabel"), KVariant(bstrToQString(iconLabel)) } });
    // The icon's file, index and label don't make a paste special by themselves: data type 0 and
    // icon index 3, with link and icon off, end in Paste(). A missing window goes there too and
    // gets E_FAIL.
    return m_window && (dataType || isOn(link) || isOn(displayAsIcon)) ? m_window->runCommand(CommandPasteSpecial, &answers) : Paste();
}

// ---- Printing ----

zbase::tv_stdptr<vynoldapi::_Presentation> KVView::presentation() const
{
    return m_window ? zbase::queryInterface<vynoldapi::_Presentation>(m_window->GetPresentation()) : nullptr;
}

HRESULT KVView::get_PrintOptions(vynoldapi::PrintOptions **result)
{
    const auto own = presentation();
    return own ? own->get_PrintOptions(result) : E_FAIL;
}

HRESULT KVView::PrintOut(int32_t first, int32_t last, BSTR printToFile, int32_t copies, oldapi::ZavTriState collate,
    oldapi::ZavTriState manualDuplex, oldapi::ZavTriState mirror, int32_t paperSource)
{
    const auto own = presentation();
    // Scripts can't set the last five arguments through a view, so they are fixed here.
    return own ? own->PrintOut(first, last, printToFile, copies, collate, manualDuplex, mirror, paperSource, 1, 1, nullptr,
               0, nullptr)
               : E_FAIL;
}

HRESULT KVView::get_DisplaySlideMiniature(oldapi::ZavTriState *)
{
    return E_NOTIMPL;
}

HRESULT KVView::put_DisplaySlideMiniature(oldapi::ZavTriState)
{
    return E_NOTIMPL;
}
