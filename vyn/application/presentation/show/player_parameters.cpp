/*
 * Collects what a slide show needs to run: the slides in their order, and options from the
 * presentation's settings and those of the program. setup has to come first, as the slide list,
 * the host and the lookups of objects rest on what it stores; chooseShow may then put a custom
 * show in place of the slides. The player reads the result through the getters and reaches the
 * program's objects through QueryObject.
 */
#include "vyn/application/presentation/show/player_parameters.h"

#include "core/drawing/color.h"
#include "core/drawing/theme_agent.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

HRESULT KShowSlides::AddSlide(ISlide *slide)
{
    m_slides.emplace_back(slide);
    return S_OK;
}

// Adds the slides behind those already in the list, in the order of the show and as often as it
// names them. If it names the ids 256, 300, 257 and 300 was deleted, two slides are added. Name
// and range are set even if none is left; false then tells that the list is empty.
bool KShowSlides::addNamedShow(IPresentation *presentation, INamedSlideShow *show)
{
    int count = 0;
    const WCHAR *name = nullptr;
    if (!show || FAILED(show->GetCount(&count)))
        return false;
    show->GetName(&name);
    for (int i = 0; i < count; ++i) {
        int id = 0;
        tv_stdptr<ISlide> slide;
        // Slides that were deleted since are left out.
        if (SUCCEEDED(show->GetSlideId(i, &id)) && SUCCEEDED(presentation->slides()->getById(id, slide.put())) && slide)
            m_slides.push_back(slide);
    }
    m_name = toQString(name);
    m_range = NamedShow;
    return !m_slides.empty();
}

void KShowSlides::fillShowSlides(IPresentation *presentation, ISlideShowSettings *settings)
{
    m_slides.clear();
    m_name.clear();
    int count = 0, range = AllSlides, first = 0, last = 0;
    presentation->slides()->getCount(&count);
    if (settings) {
        settings->GetRangeType(&range);
        settings->GetStartSlide(&first);
        settings->GetEndSlide(&last);
    }
    // Without settings the range is still AllSlides, so the null pointer isn't used in here. A
    // name that no show has leads on to the code below, which then takes all slides.
    if (range == NamedShow) {
        tv_stdptr<INamedSlideShows> shows;
        tv_stdptr<INamedSlideShow> show;
        const WCHAR *name = nullptr;
        settings->GetSlideShowName(&name);
        if (SUCCEEDED(settings->GetNamedSlideShows(shows.put())) && shows && name)
            shows->FindByName(name, show.put());
        // Also when its slides are gone: nobody wants to show all others then.
        if (show) {
            addNamedShow(presentation, show.get());
            return;
        }
    }
    const bool some = range == SomeSlides && (first || last); // none when all of them were deleted
    m_range = some ? SomeSlides : AllSlides;
    m_name.clear();
    // Settings count slides from 1, item() from 0. Of 10 slides, 3 to 5 takes the items 2 to 4,
    // and 3 to 20 ends with the tenth. An end before the start is ignored: 4 to 2 runs from the
    // fourth to the last. A start of 0 becomes 1.
    for (int i = some ? qMax(1, first) : 1; i <= (some && last >= first ? qMin(last, count) : count); ++i)
        m_slides.emplace_back(presentation->slides()->item(i - 1));
}

// The caller gets a reference of its own and has to release it. With a wrong index nothing is
// written to out, which readSettings relies on for an empty list.
HRESULT KShowSlides::GetSlide(int index, ISlide **out)
{
    if (index < 0 || index >= GetCount() || !out)
        return E_INVALIDARG;
    *out = m_slides[size_t(index)].get();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KShowSlides::RemoveSlide(int index)
{
    if (index < 0 || index >= GetCount())
        return E_INVALIDARG;
    // The slides behind it move up, so their indexes drop by one. Whoever removes several in a
    // loop has to go from the end.
    m_slides.erase(m_slides.begin() + index);
    return S_OK;
}

HRESULT KPlayerCtrlPara::setup(KVPresentation *presentation)
{
    m_presentation = presentation;
    KPresentation *model = presentation->coreDocument();
    if (!model)
        return E_FAIL;
    tv_stdptr<ISlideShowSettings> settings;
    model->getSlideShowSettings(settings.put());
    m_host.attach(zbase::KComObject<KSldShowSessionHost>::create());
    m_host->init(model);
    m_slides.attach(zbase::KComObject<KShowSlides>::create());
    m_slides->fillShowSlides(model, settings.get());
    // Only after the slides are filled in, because the pen color is worked out with the theme of
    // the first one.
    readSettings(settings.get());
    IKSettings *program = presentation->application()->settings();
    // Both 0 and -3 count as off, any other number as on.
    const auto isOn = [program](Setting::Id id) {
        const int value = program->number(id);
        return value != 0 && value != -3;
    };
    m_blackAtEnd = isOn(Setting::SlideShowBlackSlideEnd);
    m_rightClickMenu = isOn(Setting::SlideShowRightClickMemu);
    return S_OK;
}

// The new list is built aside and put in place only on success, so an unknown name or a show
// without remaining slides leaves the old list as it was. It needs nothing but m_presentation,
// which lets GetNamedShow use it on an object that never went through setup.
HRESULT KPlayerCtrlPara::chooseShow(const QString &name)
{
    const auto shows = customShowsOf(m_presentation->coreDocument());
    tv_stdptr<INamedSlideShow> show;
    const auto slides = zbase::adoptPtr(zbase::KComObject<KShowSlides>::create());
    if (!shows || FAILED(shows->FindByName(wstr(name), show.put()))
        || !slides->addNamedShow(m_presentation->coreDocument(), show.get()))
        return E_FAIL;
    m_slides = slides.get();
    return S_OK;
}

void KPlayerCtrlPara::readSettings(ISlideShowSettings *settings)
{
    if (!settings)
        return;
    // Where a getter writes nothing, these values hold: no loop, a speaker, with animation and
    // with narration.
    int loops = 0, type = BySpeaker, animation = 1, noNarration = 0;
    settings->GetLoopUntilStopped(&loops);
    settings->GetAdvanceMode(&m_advanceMode);
    settings->GetShowType(&type);
    settings->GetShowWithAnimation(&animation);
    settings->GetShowWithoutNarration(&noNarration);
    settings->GetRestartTime(&m_restartTime);
    // The player knows just these two types from here. A show in a window runs as one by a
    // speaker, and m_inWindow remembers the difference.
    m_showType = type == AtKiosk ? AtKiosk : BySpeaker;
    m_inWindow = type == ISlideShowSettings::ShowInWindow;
    // Nobody stands by a kiosk to start the show again.
    m_loops = loops || m_showType == AtKiosk;
    m_withoutAnimation = !animation;
    m_withoutNarration = noNarration;
    drawing::Color pen;
    tv_stdptr<ISlide> first;
    // With no slides this fails and leaves the pointer null; the color is then converted without a
    // theme.
    m_slides->GetSlide(0, first.put());
    drawing::IThemeAgent *theme = first ? first->getThemeAgent() : nullptr;
    // Any result but S_OK, even another success code, keeps the pen as it was, which is opaque red
    // at first.
    if (settings->GetPointerColor(&pen) != S_OK || pen.isEmpty())
        return;
    const QColor color = theme ? pen.toRgb(theme->colorInterpreter()) : pen.toRgb();
    if (color.isValid())
        m_penColor = color.rgba();
}

// Each id is answered by the object that owns it. A known id whose object isn't there gives
// E_NOINTERFACE, an unknown one E_FAIL, and out is null in both cases. The view is there only
// after setPane.
HRESULT KPlayerCtrlPara::QueryObject(const GUID &id, void **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    if (id == iidOf<IKView>())
        return m_pane ? m_pane->QueryInterface(id, out) : E_NOINTERFACE;
    if (id == iidOf<vynoldapi::_Application>() || id == iidOf<IKApplication>())
        return m_presentation->application()->QueryInterface(id, out);
    if (id == iidOf<IPresentation>()) {
        KPresentation *model = m_presentation->coreDocument();
        return model ? model->QueryInterface(id, out) : E_NOINTERFACE;
    }
    if (id == iidOf<vynoldapi::SlideShowWindow>()) {
        vynoldapi::SlideShowWindow *window = m_presentation->showWindows()->activeWindow();
        return window ? window->QueryInterface(id, out) : E_NOINTERFACE;
    }
    if (id == iidOf<vynoldapi::DocumentWindow>()) {
        IKWindow *window = m_presentation->GetActiveDocumentWindow();
        return window ? window->QueryInterface(id, out) : E_NOINTERFACE;
    }
    if (id == iidOf<IKSessionHost>())
        return m_host ? m_host->QueryInterface(id, out) : E_NOINTERFACE;
    if (id == iidOf<INamedSlideShows>()) {
        const auto shows = customShowsOf(m_presentation->coreDocument());
        return shows ? shows->QueryInterface(id, out) : E_NOINTERFACE;
    }
    if (id == iidOf<vynoldapi::_Presentation>() || id == iidOf<IKPresentationInfo>() || id == iidOf<IKDocument>()
        || id == iidOf<IPresentationEventHost>())
        return m_presentation->QueryInterface(id, out);
    return E_FAIL;
}

// Hands out the list itself and no copy, so slides that the receiver adds or removes change this
// show. Before setup or chooseShow the result is null, still with S_OK.
HRESULT KPlayerCtrlPara::GetShowSlides(IKShowSlides **out)
{
    *out = m_slides.get();
    if (*out)
        (*out)->AddRef();
    return S_OK;
}

QStringList KPlayerCtrlPara::GetNamedShows()
{
    return customShowNames(m_presentation->coreDocument());
}

// Runs chooseShow on a second object, so that the slides of the current show stay in place. That
// object ends with this method; the list lives on through the reference that GetShowSlides adds.
// On failure nothing is written to out.
HRESULT KPlayerCtrlPara::GetNamedShow(const QString &name, IKShowSlides **out)
{
    const auto other = zbase::adoptPtr(zbase::KComObject<KPlayerCtrlPara>::create());
    other->m_presentation = m_presentation;
    const HRESULT result = other->chooseShow(name);
    return FAILED(result) ? result : other->GetShowSlides(out);
}

QString KPlayerCtrlPara::GetDocumentPath()
{
    return m_presentation->fullPath();
}
