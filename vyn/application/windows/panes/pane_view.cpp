// The pane as the view that widgets, tools and scripts know.
#include "core/base/units.h"
#include "core/edit/shape_tree_control.h"
#include "core/drawing/shape_selection.h"
#include "core/layer/uil_control.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/application/script_objects.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/io/clipboard/paste_formats.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/controls/shape_tree_control.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/panes/pane.h"
#include "vyn/view/visuals/document_visual.h"

#include <QMimeData>
#include <QScreen>
#include <QUrl>

// Answers what widgets, tools and scripts ask of a pane: its size, window, selection and shown
// slide, what may be dropped on it and which services it lends. Much of this is passed on to the
// window, the document control or the agent, with null or a failure as the answer while that one
// is missing. A new size goes to the agent first; then the zoom is read back and, if it changed,
// applied. Drops work on the shape tree of the active slide, and OnDrop asks CanDrop again before
// it changes anything.
void KVPane::SetClientSize(int width, int height)
{
    const QSize size(width, height);
    // Without an agent m_size keeps its old value, so the same size given again later is not taken
    // for a repeat.
    if (size == m_size || !m_agent)
        return;
    m_size = size;
    int fit = 0;
    GetFitFlag(&fit);
    // The last argument says whether the slide has to follow the width: always for ZoomByWidth,
    // for OwnOrFittingZoom only while the fit flag is set. If GetFitFlag leaves fit alone, it
    // counts as 0.
    m_agent->SetClientSize(width, height, GetZoomMode() == ZoomByWidth || (GetZoomMode() == OwnOrFittingZoom && fit));
    float zoom = 100;
    GetZoom(&zoom);
    // The column was given this width: it must not be asked for another one in return.
    if (std::exchange(m_lastZoom, zoom) != zoom)
        applyZoom(zoom, LeaveColumn);
    if (IKThumbnailWindow *column = thumbnailWindow())
        column->SetWidth(width);
    if (LayerUilControl *uil = GetUilControl())
        uil->OnNotify(ClientSizeChanged, 0, 0);
    // Comes last, so that whoever listens finds the new size and zoom in place.
    announce(NotifySize);
}

void KVPane::GetClientSize(int *width, int *height)
{
    if (width)
        *width = m_size.width();
    if (height)
        *height = m_size.height();
}

// Showing the print preview also makes it fit. The zoom that results goes into m_lastZoom, so the
// next SetClientSize compares with it and not with an older one. Other kinds, hiding and failures
// just return what the agent said.
HRESULT KVPane::ShowPane(int show)
{
    if (!m_agent)
        return E_FAIL;
    const HRESULT result = m_agent->SetPaneVisible(show != 0);
    if (m_kind != PrintPreviewView || FAILED(result) || !show)
        return result;
    SetFit(1);
    return GetZoom(&m_lastZoom);
}

IKWindow *KVPane::GetWindow()
{
    return m_window;
}

IKDocument *KVPane::GetPresentation()
{
    return m_window ? m_window->GetPresentation() : nullptr;
}

IKSelection *KVPane::GetSelection()
{
    return m_window ? m_window->selection() : nullptr;
}

HRESULT KVPane::HitTest(int x, int y, ZavHitTest *out)
{
    return m_control ? m_control->hitTest(x, y, 0, out) : E_FAIL;
}

/// At once, on the surface that somebody has lent.
HRESULT KVPane::DrawToHost(ZVALUE, ZVALUE)
{
    const auto canvas = zbase::queryInterface<ICanvas>(GetPrimaryHost());
    zpt::PainterExt *painter = canvas ? canvas->getPainter() : nullptr;
    if (!painter)
        return E_FAIL;
    // The result is kept for later, because the painter has to go back to the canvas even when
    // painting failed.
    const HRESULT result = OnPaint(painter);
    canvas->releasePainter(painter);
    return FAILED(result) ? result : S_OK;
}

LayerUilControl *KVPane::GetUilControl()
{
    return m_control ? m_control->getUilControl() : nullptr;
}

AbstractLayerControl *KVPane::GetDocumentControl()
{
    return m_control;
}

IZAVDropTargetManager *KVPane::GetDropTargetManager()
{
    return m_control ? m_control->getDropTargetManager(true) : nullptr;
}

// ---- Things dropped onto the slide ----

bool KVPane::CanDrop(const QMimeData *data)
{
    // In a list of slides nobody means a place on the one that is shown.
    if (m_kind == ThumbnailsView || m_kind == MasterThumbnailsView)
        return false;
    // Without an active slide, or with shapes that cannot be edited, the format stays None and the
    // last test refuses the drop.
    drawing::ShapeTreeControl *shapes = GetShownShapeTreeControl();
    const PasteFormatKind format = shapes && shapes->canEdit() ? choosePasteFormat(data, m_kind).format : PasteFormatKind::None;
    // File managers offer the path of a folder as text. Browsers bring the picture that they show along with its path.
    const QList<QUrl> urls = data ? data->urls() : QList<QUrl>();
    if (!urls.isEmpty() && urls.first().isLocalFile() && filesIn(data).isEmpty() && !isPicture(format))
        return false;
    return format != PasteFormatKind::None && format != PasteFormatKind::Slides && format != PasteFormatKind::Masters
        && format != PasteFormatKind::Layouts;
}

// Own shapes dragged within the pane are moved, anything else is inserted and then selected. The
// range is written only after an insertion: a move returns S_OK and leaves it as it was, so
// callers must set it to null beforehand.
HRESULT KVPane::OnDrop(const QMimeData *data, const QPoint &twips, IKShapeRange **range)
{
    drawing::ShapeTreeControl *control = GetShownShapeTreeControl();
    auto *page = control ? dynamic_cast<VynShapeTree *>(control->getShapeTree()) : nullptr;
    if (!page || !CanDrop(data))
        return NotHandled;
    QList<drawing::AbstractShape *> added;
    zbase::tv_stdptr<IKShapeRange> made;
    const IKDataTransfer *transfer = m_control->getDataTransfer();
    const bool isShapes = choosePasteFormat(data, m_kind).format == PasteFormatKind::Shapes; // not words of a text
    // Offsets and extents of shapes are in EMU, 635 to a twip: 100 twips on the slide become
    // 63500.
    const QPointF middle = m_control->mapPt2DestLayer(control, twips) * EmuPerTwip;
    if (transfer && transfer->isOwnDrag(data) && isShapes) {
        // They had left, and came back.
        KTransToolGuard step(control->getTransactionTool(), "Drag-and-Drop");
        const QList<drawing::AbstractShape *> shapes = control->selectedShapes();
        QRectF all;
        for (const drawing::AbstractShape *shape : shapes)
            all |= QRectF(shape->offset(), shape->extents());
        // All shapes get the same shift, so their arrangement stays. If together they span 0 to
        // 200, the centre is 100; dropped at 500, a shape at 150 goes to 550 and one at 0 to 400.
        // The centre must be known before the first one moves.
        for (drawing::AbstractShape *shape : shapes)
            shape->setOffset(shape->offset() + middle - all.center());
        step.done = !shapes.isEmpty();
        return S_OK;
    }
    const HRESULT hr = scriptObjects().dropOntoPage(data, page, middle, &added, made.put());
    if (hr != S_OK)
        return hr;
    // The first new shape replaces the selection and the others join it, so that just the new ones
    // are selected. If none were added, the old selection stays.
    for (int i = 0; i < added.size(); ++i)
        control->shapeSelection()->selectModel(added[i], i ? AddToSelection : ReplaceSelection);
    // Hands the reference over to the caller; without a range, made releases it by itself.
    if (range)
        *range = made.detach();
    return S_OK;
}

GlobalFilterMgr *KVPane::GetGlobalFilterMgr()
{
    return GetApplication() ? GetApplication()->getGlobalFilterMgr() : nullptr;
}

IKVynViewPage *KVPane::GetViewPage()
{
    return m_page;
}

HRESULT KVPane::GetOpWorkSpaceAt(int x, int y, IKOpWorkSpace **out)
{
    drawing::ShapeTreeControl *shapes = GetShownShapeTreeControl();
    return shapes ? shapes->getWorkSpace(x, y, out) : E_FAIL;
}

// Dropping, finding a work space and the sweep of empty text boxes all start here, so null must be
// expected whenever no slide is active.
drawing::ShapeTreeControl *KVPane::GetShownShapeTreeControl()
{
    VynSlideControl *slide = m_control ? m_control->getActiveSlideControl() : nullptr;
    return slide ? slide->getShapeTreeControl() : nullptr;
}

// The caller gets a reference of its own and has to release it. On E_FAIL nothing is written to
// out.
HRESULT KVPane::GetShownSlide(IUnknown **out)
{
    VynDocumentSelection *selection = m_window ? m_window->documentSelection() : nullptr;
    SlideLayer *slide = selection ? selection->getSingleDisplayedSlide() : nullptr;
    SlideContainerSelection *container = selection ? selection->getActiveSlideContainerSelection() : nullptr;
    if (!slide && container)
        slide = container->getDisplayedSlide(); // the master of notes or handouts
    if (!slide)
        return E_FAIL;
    *out = slide->getSlide();
    (*out)->AddRef();
    return S_OK;
}

HRESULT KVPane::GetShownSlideObject(IUnknown **out)
{
    const auto make = ViewTools::get().slideObject;
    VynSlideControl *slide = m_control ? m_control->getActiveSlideControl() : nullptr;
    if (!make || !slide)
        return E_FAIL;
    // Starts as null, so a failing make that sets nothing gives the caller null and no stray
    // pointer.
    IKCoreObject *object = nullptr;
    const HRESULT result = make(slide, &object);
    *out = object;
    return result;
}

// Looks for the shown slide among the slides or, if there is none, for the shown master among the
// designs. When neither is found, index stays -1 and the answer is 0.
int KVPane::CanMoveToNeighbour(int direction, int)
{
    KVSelection *selection = m_window ? m_window->selection() : nullptr;
    IPresentation *presentation = selection ? documentLayer()->getPresentation() : nullptr;
    int index = -1, count = 0;
    if (!presentation)
        return 0;
    if (zbase::tv_stdptr<ISlide> slide; selection->GetDisplayedSlide(slide.put()) == S_OK) {
        presentation->slides()->indexOf(slide.get(), &index);
        presentation->slides()->getCount(&count);
    } else if (zbase::tv_stdptr<IMasterBase> master; selection->GetDisplayedMaster(master.put()) == S_OK) {
        presentation->designs()->getCount(&count);
        for (int i = 0; i < count && index < 0; ++i) {
            // Both sides are compared as IMasterBase, since one object can have a different
            // address for each of its interfaces.
            if (static_cast<IMasterBase *>(presentation->designs()->masterItem(i)) == master.get())
                index = i;
        }
    }
    // A direction other than 0 means the next one, 0 the one before. At index 2 of 3 there is no
    // next, as 2 < 2 fails, but there is one before.
    return index >= 0 && (direction ? index < count - 1 : index > 0);
}

// What the pane holds itself comes first, and the agent is asked for the rest. A service whose
// member is still null also falls through to the agent.
HRESULT KVPane::QueryService(const GUID &id, void **out)
{
    *out = nullptr;
    VynDocumentLayer *document = documentLayer();
    if (id == iidOf<IPresentation>() && document)
        return document->getPresentation()->QueryInterface(id, out);
    if (id == iidOf<IKPaneInfo>())
        return QueryInterface(id, out);
    if (id == iidOf<ICoordService>() && m_coord)
        return m_coord->QueryInterface(id, out);
    if (id == iidOf<IPaneService>() && m_agent)
        return m_agent->QueryInterface(id, out);
    return m_agent ? m_agent->QueryService(id, out) : E_NOINTERFACE;
}

// The cast is not checked: it relies on the main view of each page being a KVPane.
KVPane *shownPane(IKVynWindow *window)
{
    IKVynViewPage *page = window ? window->GetActiveViewPage() : nullptr;
    return page ? static_cast<KVPane *>(page->GetMainView()) : nullptr;
}

void KVPane::ActivatePane()
{
    _Active();
    zavNotify notify(NotifyItemActive, static_cast<IKView *>(this));
    FireCoreNotify(&notify);
}

// The pane goes first, then the window, and only then is the active view compared: E_FAIL can come
// although both steps went well. Without a window hr has failed already, so m_window is not
// touched again.
HRESULT KVPane::Activate()
{
    ActivatePane();
    const HRESULT hr = m_window ? m_window->Activate() : E_FAIL;
    // Thumbnails and outline share a place: nobody can work in the one behind.
    return FAILED(hr) || m_window->GetActiveView() == this ? hr : E_FAIL;
}

HRESULT KVPane::get_Active(oldapi::ZavTriState *result)
{
    *result = oldapi::ZavTriState(m_window && m_window->GetActiveView() == this ? VARIANT_TRUE : VARIANT_FALSE);
    return S_OK;
}

HRESULT KVPane::get_ViewType(int32_t *result)
{
    *result = traits().viewType;
    return S_OK;
}
