/*
 * Makes the panes and keeps what they have in common. createPane chooses a class by the kind of
 * view, binds the pane to its host and presentation, and hands out an agent in front of it.
 * Binding creates the drawing tool, so it has to come before a document control is set.
 */
#include "vyn/view/panes/pane.h"

#include "core/layer/input.h"
#include "core/layer/view.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/panes/master_panes.h"
#include "vyn/view/panes/normal_pane.h"
#include "vyn/view/panes/notes_panes.h"
#include "vyn/view/panes/outline_pane.h"
#include "vyn/view/panes/pane_agent.h"
#include "vyn/view/panes/print_preview_pane.h"
#include "vyn/view/thumbnails/podium_outline.h"
#include "vyn/view/thumbnails/sorter_pane.h"
#include "vyn/view/thumbnails/thumbnails_column.h"

using zbase::KComObject;

// Defined here because the header only declares KDrawingTool, and the unique_ptr needs the whole
// type to delete it.
KPaneBase::~KPaneBase() = default;

void KPaneBase::bind(IPaneHost *host, IPresentation *presentation)
{
    m_host = host;
    m_presentation = presentation;
    // Last, as the tools are made from m_presentation. A constructor could not do this, since the
    // call must reach the derived class.
    m_slides = CreateDrawingTool();
}

void KPaneBase::SetDocumentControl(VynAbstractDocumentControl *control)
{
    m_documentControl = control;
    // Without a control the tool loses its view as well.
    m_slides->setView(control ? control->getContext() : nullptr);
}

HRESULT KPaneBase::SetFocused(bool focused)
{
    // The new state is stored for every pane, but only one with many small slides is repainted,
    // and only if the state really changed.
    if (std::exchange(m_focused, focused) != focused && IsItemPane())
        invalidate(); // the selection looks different
    return S_OK;
}

HRESULT KPaneBase::GetHitRecord(PaneHit *out)
{
    *out = m_hit;
    return S_OK;
}

void KPaneBase::invalidate(const QRect *device) const
{
    // A null rectangle goes on as it is and means the whole pane. Without a view nothing happens.
    if (IKView *view = m_host->view())
        view->InvalidateRect(device);
}

// The pane comes unbound, and null stands for a kind without one. The presenter's slide and notes
// views share their classes with the ordinary views.
static KPaneBase *makePane(int kind)
{
    switch (kind) {
    case ThumbnailsView: return KComObject<KThumbnailsPane>::create();
    case SlideView:
    case PresenterSlideView: return KComObject<KSlidePane>::create();
    case OutlineView: return KComObject<KRealOutlinePane>::create();
    case SorterView: return KComObject<KSorterPane>::create();
    case NotesView:
    case PresenterNotesView: return KComObject<KNotesPane>::create();
    case NotesPageView: return KComObject<KNotesPagePane>::create();
    case NotesMasterView: return KComObject<KNotesMasterPane>::create();
    case HandoutMasterView: return KComObject<KHandoutMasterPane>::create();
    case MasterThumbnailsView: return KComObject<KMasterThumbpane>::create();
    case MasterView: return KComObject<KMasterPane>::create();
    case PrintPreviewView: return KComObject<KPrintPreviewPane>::create();
    case PresenterThumbnailsView: return KComObject<KPodiumThumbnailsPane>::create();
    case PresenterOutlineView: return KComObject<KPodiumOutlinePane>::create();
    case PresenterNextSlideView: return KComObject<KPodiumNextThumbnailsPane>::create();
    default: return nullptr;
    }
}

HRESULT createPane(IPaneHost *host, int kind, IPresentation *presentation, IPaneService **out)
{
    if (!host || !presentation || !out)
        return E_INVALIDARG;
    *out = nullptr;
    // Holds the pane until the function returns, on failure too.
    const auto pane = zbase::adoptPtr(makePane(kind));
    if (!pane)
        return E_FAIL;
    // Before the agent is made, so that it gets a pane that already has its tool.
    pane->bind(host, presentation);
    *out = KComObject<KPaneAgent>::create(pane.get());
    return S_OK;
}

HRESULT dropPresentationCaches(IPresentation *presentation)
{
    if (!presentation)
        return E_INVALIDARG;
    // Pictures of other open documents stay.
    KPresCache::DelInstance(presentation);
    return S_OK;
}

HRESULT shutdownPaneCaches()
{
    // Takes the pictures of all presentations, including those that were not dropped one by one.
    KPresCache::clearAll();
    return S_OK;
}
