/*
 * Plays the transition or effects of the shown page inside the pane of the document window. The
 * four run methods differ in the parts and the timing they give to runPreview, which finds the
 * pane, fills in the parameters and leads the player through prepare, windowReady, showReady and
 * play, creating the window after the first of these. A presentation has at most one preview:
 * endPreview takes it down before a new one, after a failed step, or when the parameters are told
 * that the player has finished.
 */
#include "vyn/application/presentation/show/preview.h"

#include "core/base/notify_records.h"
#include "core/runtime/log.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/show/player_module.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/interaction/animation/effect_marks.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"

using zbase::tv_stdptr;

HRESULT KPrevPlayerPara::setup(KVPresentation *presentation, ISlideBase *page, int parts, const KEzuOperation *timing)
{
    m_document = presentation;
    m_page = page;
    m_parts = parts;
    // A copy, so the caller's operation need not last as long as the preview.
    if (timing)
        m_timing = std::make_unique<KEzuOperation>(*timing);
    m_slide.attach(zbase::KComObject<KShowSlides>::create());
    // A page that is no ISlide leaves this list empty; only m_page then tells what is previewed.
    if (auto *slide = dynamic_cast<ISlide *>(page))
        m_slide->AddSlide(slide);
    return KPlayerCtrlPara::setup(presentation);
}

// Gives the list with the previewed slide in place of the base's, which holds the slides of the
// whole show. It has to come after setup, which creates the list.
HRESULT KPrevPlayerPara::GetShowSlides(IKShowSlides **out)
{
    *out = m_slide.get();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KPrevPlayerPara::QueryObject(const GUID &id, void **out)
{
    // The base would answer with the active window of a real show. The preview has one of its own,
    // known from setWindow on; until then the answer is E_NOINTERFACE.
    if (out && id == iidOf<vynoldapi::SlideShowWindow>())
        return m_window ? m_window->QueryInterface(id, out) : E_NOINTERFACE;
    return KPlayerCtrlPara::QueryObject(id, out);
}

// The slide at index 3 gives the one at 2. Null comes back for the first slide, for one that isn't
// found, as the index then stays -1, and for a page that is no ISlide.
ISlideBase *KPrevPlayerPara::GetPageBefore()
{
    auto *slide = dynamic_cast<ISlide *>(m_page.get());
    int index = -1;
    if (slide)
        slide->getPresentation()->slides()->indexOf(slide, &index);
    return index > 0 ? slide->getPresentation()->slides()->item(index - 1) : nullptr;
}

void KPrevPlayerPara::Finished()
{
    // Another one may have taken its place.
    if (m_window && m_document->previewWindow() == m_window)
        m_document->endPreview();
}

// Turns the rectangle of item 0 from twips into pixels of the pane. It isn't cut to the visible
// part, so a slide that is partly scrolled out keeps its size: in a pane of 800 by 600, one from
// (-100, 50) to (500, 350) is returned whole, while one that begins at x = 900 gives an empty
// rectangle. Empty also stands for a pane that lacks one of the services.
QRect computePanePreviewRect(IKVynView *pane)
{
    const auto info = zbase::queryInterface<IKPaneInfo>(pane);
    IPaneService *agent = info ? info->GetPaneAgent() : nullptr;
    tv_stdptr<ICoordService> coord;
    tv_stdptr<ICoordCore> places;
    QRectF twips;
    if (!agent || FAILED(agent->QueryService(iidOf<ICoordService>(), coord.putVoid()))
        || FAILED(agent->QueryService(iidOf<ICoordCore>(), places.putVoid())) || FAILED(places->GetItemRect(0, &twips)))
        return {};
    QPointF corners[] = { twips.topLeft(), twips.bottomRight() };
    coord->TwipsToDeviceF(corners, 2);
    int width = 0, height = 0;
    pane->GetClientSize(&width, &height);
    const QRect place = QRectF(corners[0], corners[1]).toRect();
    return place.intersects(QRect(0, 0, width, height)) ? place : QRect();
}

// ---- Previews of a presentation ----

HRESULT KVPresentation::runSlidePreview()
{
    return runPreview("Run Slide Preview", IKPreviewPara::Transition | IKPreviewPara::Effects, nullptr);
}

HRESULT KVPresentation::runTransitionPreview()
{
    return runPreview("Run Transition Preview", IKPreviewPara::Transition, nullptr);
}

HRESULT KVPresentation::runAllEffectPreview()
{
    return runPreview("Run All Effect Preview", IKPreviewPara::Effects, nullptr);
}

HRESULT KVPresentation::runEffectPreview(const KEzuOperation &effects)
{
    return runPreview("Run Effect Preview", IKPreviewPara::Effects, &effects);
}

static void hideMarks(bool isPlaying)
{
    KEzuDocService &marks = KEzuDocService::get();
    // The flag has to be set before the repaint, which otherwise would still paint the old state.
    marks.isPlaying = isPlaying;
    marks.repaint();
}

HRESULT KVPresentation::runPreview(const char *name, int parts, const KEzuOperation *timing)
{
    // While the presentation has a show window, nothing is started and a running preview isn't
    // touched. S_FALSE lets callers tell this from a failure.
    if (!m_model || m_showWindows->GetCount())
        return S_FALSE;
    endPreview();
    auto *document = static_cast<KVDocumentWindow *>(m_windows ? m_windows->activeWindow() : nullptr);
    int32_t type = ViewType::None;
    if (document)
        document->get_ViewType(&type);
    // Only the normal and the master view have a pane to play in; -1 stands for the others and
    // ends in E_FAIL below.
    const int kind = type == ViewType::Normal ? int(SlideView) : type == ViewType::SlideMaster ? int(MasterView) : -1;
    KVPane *pane = kind < 0 ? nullptr : document->findPaneByKind(kind);
    const QRect place = pane ? computePanePreviewRect(pane) : QRect();
    tv_stdptr<IUnknown> shown;
    // The pane may be null here, but then the rectangle is empty and the test ends before the pane
    // is used.
    if (place.isEmpty() || FAILED(pane->GetShownSlide(shown.put())))
        return E_FAIL;
    const auto page = zbase::queryInterface<ISlideBase>(shown.get());
    const auto parameters = zbase::adoptPtr<KPrevPlayerPara>(zbase::KComObject<KPrevPlayerPara>::create());
    HRESULT result = page ? parameters->setup(this, page.get(), parts, timing) : E_FAIL;
    if (SUCCEEDED(result))
        result = createPlayerControl(parameters.get(), false, m_previewPlayer.put());
    if (SUCCEEDED(result)) {
        // Reported only once there is a player, since endPreview takes it back only if it finds
        // one. The two calls have to stay paired.
        application()->getExitMonitor().showRunning(true);
        result = m_previewPlayer->prepare();
    }
    if (SUCCEEDED(result))
        result = KVSlideShowWindow::createPreview(this, pane, place, m_previewPlayer.get(), parameters.get(), m_previewWindow.put());
    if (SUCCEEDED(result)) {
        // Set before windowReady, so that from then on QueryObject can hand out the window and
        // Finished can recognize it.
        parameters->setWindow(m_previewWindow.get());
        application()->slideShowWindows()->addItem(m_previewWindow.get());
        result = m_previewPlayer->windowReady();
    }
    if (SUCCEEDED(result))
        result = m_previewPlayer->showReady();
    if (SUCCEEDED(result))
        result = m_previewPlayer->play(IKPlayerControl::NormalPlay);
    // Works after any of the steps: endPreview stops the player and destroys the window only as
    // far as they exist.
    if (FAILED(result)) {
        endPreview();
        return result;
    }
    hideMarks(true);
    QString operation = QLatin1String(name);
    if (kind == MasterView) // "Run Master Preview" and the like
        operation.remove(QLatin1String("Slide ")).replace(QLatin1String("Run"), QLatin1String("Run Master"));
    KxLogger::writeOperation(this, operation);
    zavSlideShowWindowNotify started(NotifyShowStarted, m_previewWindow.get());
    m_previewWindow->FireCoreNotify(&started);
    return S_OK;
}

HRESULT KVPresentation::endPreview()
{
    // Both members are emptied before anything stops. If stop or Destroy leads back here or to
    // Finished, there is nothing left to end a second time, while the local pointers keep both
    // objects until the method returns.
    const tv_stdptr<IKPlayerControl> player = std::exchange(m_previewPlayer, nullptr);
    const tv_stdptr<KVSlideShowWindow> window = std::exchange(m_previewWindow, nullptr);
    if (player)
        player->stop();
    if (window)
        window->Destroy();
    // Without a player the marks weren't hidden and no running show was reported, so there is
    // nothing to take back.
    if (!player)
        return S_FALSE;
    hideMarks(false);
    application()->getExitMonitor().showRunning(false);
    return S_OK;
}

vynoldapi::SlideShowWindow *KVPresentation::previewWindow() const
{
    return m_previewWindow.get();
}
