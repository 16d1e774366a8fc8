// How a pane is made and what it shares with its document.
#include "vyn/application/windows/panes/pane.h"

#include "core/layer/command.h"
#include "core/layer/document.h"
#include "core/layer/root_model.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/ime_composition.h"
#include "vyn/application/windows/panes/show_pane.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/view/controls/outline_document_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/visuals/outline_document_visual.h"

#include <QGuiApplication>
#include <QScreen>

#include <algorithm>

namespace {

// Ties a pane kind to its traits; PaneTraits::of looks a row up by the first member and hands out
// a reference to the second.
struct PaneKind {
    int kind;
    PaneTraits traits;
};
// Add a new kind above the last row. A row put after ImageView would become the one that unlisted
// kinds get. The order of the other rows doesn't matter as long as each kind appears once, since
// the first match wins.
constexpr PaneKind kKinds[] = {
    { ThumbnailsView, { ViewType::Thumbnails, ZoomByWidth, 15, 100, 4 } },
    { SlideView, { ViewType::Slide, OwnOrFittingZoom, 10, 400, 1 } },
    { NotesView, { ViewType::NotesPage, OwnZoom, 10, 400, 1 } },
    { OutlineView, { ViewType::Outline, OwnZoom, 30, 70, 1 } },
    { SorterView, { ViewType::SlideSorter, OwnZoom, 20, 400, 4 } },
    { NotesPageView, { ViewType::NotesPage, OwnOrFittingZoom, 10, 400, 1 } },
    { MasterThumbnailsView, { ViewType::MasterThumbnails, ZoomByWidth, 15, 100, 4 } },
    { MasterView, { ViewType::SlideMaster, OwnOrFittingZoom, 10, 400, 1 } },
    { HandoutMasterView, { ViewType::HandoutMaster, OwnOrFittingZoom, 10, 400, 1 } },
    { NotesMasterView, { ViewType::NotesMaster, OwnOrFittingZoom, 10, 400, 1 } },
    { PrintPreviewView, { ViewType::PrintPreview, OwnOrFittingZoom, 10, 400, 1 } },
    { PresenterShowView, { 51, OwnOrFittingZoom, 10, 400, 1, true } },
    { PresenterSlideView, { 52, OwnOrFittingZoom, 10, 400, 1 } },
    { PresenterNotesView, { 53, OwnZoom, 10, 400, 1 } },
    { PresenterThumbnailsView, { 54, ZoomByWidth, 15, 100, 4 } },
    { PresenterProgressView, { 55, OwnZoom, 100, 100, 1 } },
    { PresenterOutlineView, { 56, OwnZoom, 100, 100, 1 } },
    { ReadingView, { ViewType::Reading, OwnOrFittingZoom, 10, 400, 1, true } },
    { PresenterNextSlideView, { 58, ZoomByWidth, 15, 500, 2 } },
    { ImageView, { ViewType::None, OwnZoom, 100, 100, 1 } }, // last: it stands for all that have no pane
};

// Gives dots per inch for each axis of the primary screen, rounded separately: 95.6 becomes 96.
QPointF resolution()
{
    // Qt returns null here when there is no screen, and both axes then count as 96.
    const QScreen *screen = QGuiApplication::primaryScreen();
    // Whole, as painters count them: half a pixel beside the slide would be seen.
    return screen ? QPointF(qRound(screen->logicalDotsPerInchX()), qRound(screen->logicalDotsPerInchY())) : QPointF(96, 96);
}

}

const PaneTraits &PaneTraits::of(int kind)
{
    // The search stops before the last row, so a miss yields that row and not the end of the
    // table. The result can therefore be dereferenced without a test, and an unlisted kind gets
    // the ImageView traits.
    const PaneKind *last = std::prev(std::end(kKinds));
    return std::find_if(std::begin(kKinds), last, [kind](const PaneKind &own) { return own.kind == kind; })->traits;
}

// On success the caller owns one reference in out. On failure out is left untouched, so the result
// must be checked first.
HRESULT KVPane::create(KVDocumentWindow *window, KVViewPage *page, int kind, KVPane **out)
{
    // The two create calls return unrelated pointer types, so one is cast to give the conditional
    // a common type.
    const auto pane = zbase::adoptPtr<KVPane>(PaneTraits::of(kind).holdsShow
            ? static_cast<KVPane *>(zbase::KComObject<KPodiumShowPane>::create())
            : zbase::KComObject<KVPane>::create());
    const HRESULT result = pane->init(window, page, kind);
    if (FAILED(result)) {
        pane->Destroy();
        return result;
    }
    // The local pointer gives up its reference on return; this one is the caller's.
    pane->AddRef();
    *out = pane.get();
    return S_OK;
}

HRESULT KVPane::init(KVDocumentWindow *window, KVViewPage *page, int kind)
{
    // Must be set before documentLayer is called, which reaches the document through the window.
    m_window = window;
    m_page = page;
    m_kind = kind;
    _Create(window->GetApplication(), static_cast<vynoldapi::DocumentWindow *>(window));
    VynDocumentLayer *document = documentLayer();
    if (!document)
        return E_FAIL;
    // The layout first: kinds without one get no pane.
    const HRESULT result =
        traits().holdsShow ? S_OK : createPane(this, kind, document->getPresentation(), m_agent.put());
    if (FAILED(result))
        return result;
    if (m_agent)
        m_agent->QueryService(iidOf<ICoordService>(), m_coord.putVoid());
    // A layout that offers no coordinate service is refused, while a pane that holds a show has no
    // agent and passes.
    if (m_agent && !m_coord)
        return E_FAIL;
    // Has to come before the agent is set up, because SetDocumentControl below hands over the
    // control made here.
    createControlAndVisual();

    if (m_agent) {
        m_agent->SetDocumentControl(m_control);
        const QPointF dpi = resolution();
        m_agent->SetResolution(dpi.x(), dpi.y());
        applyAppearance();
        m_agent->SetClientSize(m_size.width(), m_size.height(), GetZoomMode() == ZoomByWidth);
    }
    // For a pane that holds a show both pointers are null, so the visual gets no services.
    m_visual->setPaneService(m_agent.get());
    m_visual->setCoordService(m_coord.get());
    GetZoom(&m_lastZoom);
    if (GetZoomMode() == OwnZoom)
        m_agent->SetZoom(m_lastZoom / 100, false);

    m_composition = std::make_unique<KImeComposition>(this);
    // Painting is let through only now that services, zoom and composition are in place.
    // _OnDestroy locks it again.
    m_visual->unlockPaint();
    return S_OK;
}

// Relies on init having found the document. The context comes first because visual and control are
// both built on it, and each is registered with the document under it.
void KVPane::createControlAndVisual()
{
    VynDocumentLayer *document = documentLayer();
    m_context = document->allotContext(m_window->GetSelectionKey(), m_kind);
    const bool isOutline = m_kind == OutlineView;
    m_visual = isOutline ? new OutlineDocumentVisual(this, m_context) : new VynDocumentVisual(this, m_context);
    document->addVisual(m_context, m_visual);
    auto *outline = isOutline ? new VynOutlineDocumentControl(this, document, m_context) : nullptr;
    m_control = isOutline ? static_cast<VynAbstractDocumentControl *>(outline)
                          : new VynDocumentControl(this, document, m_context);
    document->addControl(m_context, m_control);
    m_control->init();
    // The outline control is also kept under its own type, since makeText is called through that
    // pointer, and only after init.
    if (outline)
        outline->makeText();
}

// Defined here, where KImeComposition is a complete type, as the unique_ptr member needs to delete
// it.
KVPane::~KVPane() = default;

// Unhooks in order: painting stops, agent and visual let go of each other's helpers, and only then
// is the view's data destroyed. Each pointer is tested because init can fail halfway, for example
// before there is a visual. A second call finds them null and passes through.
void KVPane::_OnDestroy()
{
    if (m_visual)
        m_visual->lockPaint();
    if (m_agent)
        m_agent->SetDocumentControl(nullptr);
    if (m_visual) {
        m_visual->setPaneService(nullptr);
        m_visual->setCoordService(nullptr);
    }
    // Control, visual and context go with what the document keeps for this view.
    if (VynDocumentLayer *document = m_context ? documentLayer() : nullptr)
        document->destroyDataOfView(m_context);
    // These are plain pointers to objects the document has just destroyed, so they are cleared at
    // once.
    forgetDocumentControl();
    m_agent.reset();
    m_coord.reset();
    // Cleared late, because documentLayer above still needs the window.
    m_window = nullptr;
    m_page = nullptr;
}

void KVPane::forgetDocumentControl()
{
    m_control = nullptr;
    m_visual = nullptr;
    m_context = nullptr;
}

// Null before init and again after _OnDestroy, so callers outside that span must test it.
VynDocumentLayer *KVPane::documentLayer() const
{
    return m_window ? m_window->documentLayer() : nullptr;
}

void KVPane::applyAppearance()
{
    // Every pane has the same quiet grey around its slides until people can choose it.
    if (m_agent)
        m_agent->SetBackgroundColors(0, 0);
}

void KVPane::onViewTypeChange()
{
    // There is no visual until createControlAndVisual has run, nor after forgetDocumentControl.
    if (m_visual)
        m_visual->onViewTypeChange();
}

// The window itself serves as the sections interface. No reference is added, and the result is
// null once the pane is destroyed.
IKSectionsStateInfo *KVPane::sections()
{
    return m_window;
}

drawing::KEquidistancePasteHelper *KVPane::pasteSteps()
{
    return m_window ? m_window->pasteSteps() : nullptr;
}
