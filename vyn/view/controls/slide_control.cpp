/*
 * Decides, by the layout type of its context, what a slide does with pointer, keys and tools in a
 * pane. Input that reaches the slide goes to the default handling first or is passed to the
 * control of the shape tree, which is looked up anew for each call. Where a pane shows notes, that
 * lookup leads to the tree of the notes page instead of the slide's own. The two notes page
 * controls reuse this and change only which control is active or superior, what a press does and
 * how the tools are set up.
 */
#include "vyn/view/controls/slide_control.h"

#include "core/edit/tools.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/layer/model.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/controls/control_commands.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/shape_tree_control.h"
#include "vyn/view/controls/slide_factories.h"
#include "vyn/view/controls/slide_selection_handler.h"

VynSlideControl::VynSlideControl(SlideLayer *slide, AbstractContext *view)
    : DefaultLayerControl(slide, slide->allotContext(view))
{
}

SlideLayer *VynSlideControl::slideLayer() const
{
    return static_cast<SlideLayer *>(m_layer);
}

int VynSlideControl::viewKind() const
{
    return m_context->getLayoutType();
}

bool VynSlideControl::isEditedIn(int view)
{
    // The range test leans on the order of the view constants: a constant placed between
    // MasterView and NotesMasterView becomes a view for editing as well.
    return view == SlideView || view == NotesPageView || (view >= MasterView && view <= NotesMasterView);
}

bool VynSlideControl::isNotesPage() const
{
    return viewKind() == NotesView || viewKind() == PresenterNotesView;
}

bool VynSlideControl::hasVisualCreated() const
{
    // The outline counts here although isEditedIn refuses it, so an outline pane can have an
    // active sub-layer while layerHitTest finds nothing in it.
    return isEditedIn(viewKind()) || isNotesPage() || viewKind() == OutlineView;
}

AbstractVisualFactory *VynSlideControl::getVisualFactory()
{
    static VynSlideFactory factory;
    return &factory;
}

// ------------------------------------------------------------------------------------------------------------ the tree

VynShapeTreeControl *VynSlideControl::getShapeTreeControl()
{
    // The slide's own tree is the default. Only a control that sits on a slide in a notes view
    // switches to the notes page; a control that sits on the notes page already has the right
    // tree. A slide without a notes page gives null, so every caller has to test the result.
    VynShapeTree *tree = slideLayer()->getShapeTree();
    if (isNotesPage() && slideLayer()->getLayerType() == LayerType::Slide) {
        INotesPage *notes = static_cast<ISlide *>(slideLayer()->getSlide())->getNotesPage();
        tree = notes ? notes->getShapeTree() : nullptr;
    }
    // The cast is unchecked and relies on VynSlideFactory making a VynShapeTreeControl for each
    // shape tree.
    return tree ? static_cast<VynShapeTreeControl *>(tree->getLayerControl(m_context)) : nullptr;
}

QList<AbstractLayerControl *> VynSlideControl::getSubLayerControls()
{
    // Unlike getShapeTreeControl this stays with the layer's own tree, even in a notes view. A
    // missing control gives an empty list, never a list with null in it.
    VynShapeTree *tree = slideLayer()->getShapeTree();
    AbstractLayerControl *control = tree ? tree->getLayerControl(m_context) : nullptr;
    return control ? QList<AbstractLayerControl *> { control } : QList<AbstractLayerControl *>();
}

AbstractLayerControl *VynSlideControl::getActiveSubLayerCtrl()
{
    // In a notes view the active sub-layer is the notes page itself, so the answer is taken one
    // level further down, from the sub-layer active within that page.
    AbstractLayerControl *active = hasVisualCreated() ? DefaultLayerControl::getActiveSubLayerCtrl() : nullptr;
    const bool notes = active && active->getLayer()->getLayerType() == LayerType::NotesPage;
    // A slide pane never edits the notes, a notes pane nothing else.
    if (isNotesPage())
        return notes ? active->getActiveSubLayerCtrl() : nullptr;
    return notes ? nullptr : active;
}

AbstractLayerControl *VynSlideControl::layerHitTest(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    const int view = viewKind();
    if (!isNotesPage() && !isEditedIn(view))
        return nullptr;
    return DefaultLayerControl::layerHitTest(event, shift, point);
}

// -------------------------------------------------------------------------------------------------------------- set-up

HRESULT VynSlideControl::initUilControl()
{
    // Commands are registered in every view, before the early return, so panes without editing
    // have them too. NotesPageView leaves here because its notes page control does its own set-up.
    const HRESULT result = registerSlideControlCommands(commandRegistry());
    if (!isEditedIn(viewKind()) || viewKind() == NotesPageView)
        return result;
    const auto selection = zbase::adoptPtr<KVynSlideSelectionUIL>(zbase::KComObject<KVynSlideSelectionUIL>::create());
    // The handler uses its layer control without testing it, so it must be set before the handler
    // is installed and can receive events.
    selection->setLayerControl(this);
    getUilControl()->SetSelectionUil(selection.get());
    _Dg_RegisterCreateHookFilter(slideLayer()->getSlide()->getDrawingCanvas(), this);
    return result;
}

HRESULT VynSlideControl::getCoreObject(AbstractModel *model, IKCoreObject **out)
{
    // Succeeds only for this slide's own layer, and only once a maker has been put into ViewTools;
    // anything else fails without touching out.
    const auto make = ViewTools::get().slideObject;
    return make && model == slideLayer() ? make(this, out) : E_FAIL;
}

// --------------------------------------------------------------------------------------------------------------- input

bool VynSlideControl::isCapturing(uint32_t tool)
{
    // With no filter manager, or no shared record for the tool, the tool counts as not capturing.
    const GlobalFilterMgr *manager = getGlobalFilterMgr();
    const IFilterShareInfo *info = manager ? manager->getShareInfo(tool) : nullptr;
    return info && info->hasEnterCaptureState();
}

HRESULT VynSlideControl::onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // The default handling always runs first. Only a key that it leaves over is reported as
    // handled, and only while the select tool captures, so that the key goes no further.
    const HRESULT result = DefaultLayerControl::onKeyboard(event, key, shift);
    return result == NotHandled && isCapturing(ShareSelectTool) ? S_OK : result;
}

HRESULT VynSlideControl::subLayerControlsOnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    // The shapes get keys by this path only while the format painter captures; otherwise
    // NotHandled lets the caller go on.
    if (!isCapturing(ShareFormatPainter))
        return NotHandled;
    VynShapeTreeControl *shapes = getShapeTreeControl();
    return shapes ? shapes->getUilControl()->OnKeyboard(event, key, shift) : NotHandled;
}

HRESULT VynSlideControl::subLayerControlsOnWideChar(ULONG character)
{
    VynShapeTreeControl *shapes = isCapturing(ShareFormatPainter) ? getShapeTreeControl() : nullptr;
    return shapes ? shapes->getUilControl()->OnWideChar(character) : NotHandled;
}

// --------------------------------------------------------------------------------------------------------------- notes

HRESULT VynNotespageSlideControl::onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y)
{
    // The body has to exist before the base class handles the press, so that this same press can
    // already land in it. PresenterNotesView and documents that can't be edited leave the page as
    // it is. The cast holds because VynSlideFactory makes this class for notes page layers only.
    if (viewKind() == NotesView && mouseAction(event) == MousePress && canEdit())
        static_cast<INotesPage *>(slideLayer()->getSlide())->ensureNotesBody();
    return DefaultLayerControl::onMouse(event, shift, x, y);
}

AbstractLayerControl *VynNotesPageViewSldControl::getSupLayerControl()
{
    VynDocumentLayer *document = getDocumentLayer(slideLayer());
    return document ? document->getLayerControl(m_context) : nullptr;
}

HRESULT VynNotesPageViewSldControl::initUilControl()
{
    // Repeats the set-up of VynSlideControl, which stops before the selection handler in
    // NotesPageView. The result of registering the commands is dropped; the caller learns only
    // whether the hook filter was registered.
    registerSlideControlCommands(commandRegistry());
    const auto selection = zbase::adoptPtr<KVynSlideSelectionUIL>(zbase::KComObject<KVynSlideSelectionUIL>::create());
    selection->setLayerControl(this);
    getUilControl()->SetSelectionUil(selection.get());
    return _Dg_RegisterCreateHookFilter(slideLayer()->getSlide()->getDrawingCanvas(), this);
}
