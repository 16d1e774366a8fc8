/*
 * Answers what is selected in one document window, changes it, and tells listeners. Queries follow
 * the chain of active layers from the document's selection down, using the window's selection key,
 * so the answers come from the layers at the time of asking. Changes come back through
 * selectionChanged, which gathers them in m_pending and either queues one call or leaves the
 * telling to the end of the open batch. tellPending then empties m_pending and fires. init must
 * come before any other use, and _OnDestroy cuts the ties to window, document and listeners.
 */
#include "vyn/application/windows/document/selection.h"

#include "core/drawing/group_shape.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_tree.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "core/layer/layer_types.h"
#include "core/layer/view.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/panes/show_pane.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/view/controls/outline_document_control.h"

#include <algorithm>

using zbase::tv_stdptr;

namespace {

enum Command : unsigned { CommandCut = CmdCut, CommandCopy = CmdCopy, CommandClearContents = CmdClearContents };

template <class I>
std::vector<I *> facesOf(std::vector<SlideLayer *> slides)
{
    std::sort(slides.begin(), slides.end(), [](const SlideLayer *a, const SlideLayer *b) { return a->getIndex() < b->getIndex(); });
    std::vector<I *> faces;
    for (SlideLayer *slide : slides) {
        if (I *face = dynamic_cast<I *>(slide->getSlide()))
            faces.push_back(face);
    }
    return faces;
}

// Hands out an object with a reference that the caller must release. Null is no error here:
// S_FALSE passes SUCCEEDED, so callers have to look at the pointer as well.
template <class I>
HRESULT give(I *object, I **out)
{
    *out = object;
    if (!object)
        return S_FALSE;
    object->AddRef();
    return S_OK;
}

/// Who reads or speaks in the window is at this slide, whichever was selected before. Null without a show there.
tv_stdptr<ISlide> slideOfShow(KVDocumentWindow *window)
{
    auto *pane = dynamic_cast<KPodiumShowPane *>(shownPane(window));
    tv_stdptr<IUnknown> shown;
    if (!pane || !pane->hasShow() || FAILED(pane->GetShownSlide(shown.put())))
        return nullptr;
    const auto slide = shown.query<ISlide>();
    // A show pane can present another document, whose slide would be wrong for this window's
    // selection. Then the callers go on with the ordinary selection.
    return slide && slide->getPresentation() == window->documentLayer()->getPresentation() ? slide : nullptr;
}

}

void KVSelection::init(KVDocumentWindow *window)
{
    m_window = window;
    // Must exist before the document can report changes: without it selectionChanged remembers a
    // change but queues nothing.
    m_later = std::make_unique<QObject>();
    _Create(window->GetApplication(), static_cast<vynoldapi::DocumentWindow *>(window));
    if (VynDocumentLayer *document = window->documentLayer())
        document->setSelectionListener(window->GetSelectionKey(), this);
}

void KVSelection::_OnDestroy()
{
    // Goes first, because Qt drops the queued calls of a destroyed receiver. Otherwise the lambda
    // from selectionChanged could still run on this object after its end.
    m_later.reset();
    // Needs m_window for the key, so the document is told before the pointer is cleared.
    if (VynDocumentLayer *document = m_window ? m_window->documentLayer() : nullptr)
        document->setSelectionListener(m_window->GetSelectionKey(), nullptr);
    m_window = nullptr;
    // The list is emptied before the first Release. A listener that calls Unadvise while it goes
    // away finds nothing and gets E_INVALIDARG, and the loop runs on undisturbed over its own
    // copy.
    for (const Listener &entry : std::exchange(m_listeners, {})) {
        if (entry.held)
            entry.listener->Release();
    }
}

VynDocumentSelection *KVSelection::documentSelection() const
{
    return m_window ? m_window->documentSelection() : nullptr;
}

IKDocument *KVSelection::document() const
{
    return m_window ? m_window->GetPresentation() : nullptr;
}

int KVSelection::selectionKey() const
{
    return m_window->GetSelectionKey();
}

AbstractLayer *KVSelection::innermostLayer() const
{
    // The text of an outline stands in no tree of the document.
    const KVPane *pane = m_window->activePane();
    const auto *outline = pane ? dynamic_cast<VynOutlineDocumentControl *>(pane->documentControl()) : nullptr;
    if (outline && outline->textVisual()->isTextEditState())
        return outline->textFrame();
    AbstractSelection *selection = documentSelection();
    AbstractLayer *layer = nullptr;
    // Each selection names its active layer, and that layer's selection under this window's key
    // names the next. The walk ends at a layer without a selection or without an active layer
    // below it. Asking with NoCreate keeps a mere question from adding selections to the document.
    // The result is null when the document has no active layer at all.
    while (AbstractLayer *next = selection ? selection->getActiveSubLayer() : nullptr) {
        layer = next;
        selection = layer->getSelectionNoCreate(m_window->GetSelectionKey());
    }
    return layer;
}

// ---- What is selected ----

int KVSelection::GetSelectionType()
{
    // Decided by the innermost layer first: a text frame counts as text even if just a caret
    // stands in it.
    AbstractLayer *layer = innermostLayer();
    if (!layer)
        return NothingSelected;
    AbstractSelection *selection = layer->getSelectionNoCreate(m_window->GetSelectionKey());
    switch (layer->getLayerType()) {
    case LayerType::TextFrame:
    case LayerType::SmartArtTextFrame:
    case LayerType::ChartTextFrame:
        return TextSelected;
    case LayerType::Table:
        // A table in which no cell is selected counts as a selected shape.
        return selection && selection->getSelectModelCount() ? CellsSelected : ShapesSelected;
    default:
        if (selection && selection->getSelectModelCount())
            return ShapesSelected;
        // With nothing selected on the innermost layer, the slides themselves are the selection.
        // While a show of this presentation runs, GetSelectedSlides returns its slide, so the
        // answer is then SlidesSelected.
        return GetSelectedSlides().empty() && GetSelectedMasters().empty() ? NothingSelected : SlidesSelected;
    }
}

HRESULT KVSelection::get_Type(int32_t *result)
{
    *result = GetSelectionType();
    return S_OK;
}

int KVSelection::GetContainerKind()
{
    VynDocumentSelection *selection = documentSelection();
    if (!selection)
        return NoContainer;
    if (selection->isSlideContainerActive(CategorySlide))
        return SlideContainerShown;
    return selection->getDisplayedGeneralMaster() ? MasterContainerShown : NoContainer;
}

HRESULT KVSelection::GetDisplayedSlide(ISlide **out)
{
    // The slide of a running show comes before the one that the document's selection displays.
    // GetDisplayedMaster has no such exception.
    if (const tv_stdptr<ISlide> slide = slideOfShow(m_window))
        return give(slide.get(), out);
    VynDocumentSelection *selection = documentSelection();
    return give(selection ? selection->getDisplayedSlide() : nullptr, out);
}

HRESULT KVSelection::GetDisplayedMaster(IMasterBase **out)
{
    VynDocumentSelection *selection = documentSelection();
    return give(selection ? selection->getDisplayedGeneralMaster() : nullptr, out);
}

std::vector<ISlide *> KVSelection::GetSelectedSlides()
{
    if (const tv_stdptr<ISlide> slide = slideOfShow(m_window))
        return { slide.get() };
    VynDocumentSelection *selection = documentSelection();
    // The active container may hold masters instead. Then no slide counts as selected, even if
    // some were selected before the switch.
    if (!selection || !selection->isSlideContainerActive(CategorySlide))
        return {};
    return facesOf<ISlide>(selection->getActiveSlideContainerSelection()->getSelectedSlides());
}

std::vector<IMasterBase *> KVSelection::GetSelectedMasters()
{
    VynDocumentSelection *selection = documentSelection();
    SlideContainerSelection *active = selection ? selection->getActiveSlideContainerSelection() : nullptr;
    // The container's category isn't checked here. The cast in facesOf sorts out whatever is no
    // master, so the list is empty when the active container holds nothing of that kind.
    return active ? facesOf<IMasterBase>(active->getSelectedSlides()) : std::vector<IMasterBase *>();
}

HRESULT KVSelection::HasSelection(VARIANT_BOOL *out)
{
    *out = GetSelectionType() == NothingSelected ? VARIANT_FALSE : VARIANT_TRUE;
    return S_OK;
}

HRESULT KVSelection::GetFlag(int *out)
{
    *out = GetSelectionType();
    return S_OK;
}

HRESULT KVSelection::HasChildShapeRange(VARIANT_BOOL *out)
{
    AbstractLayer *layer = innermostLayer();
    AbstractSelection *selection = layer ? layer->getSelectionNoCreate(m_window->GetSelectionKey()) : nullptr;
    // The first selected model speaks for the whole selection: the answer is true when its direct
    // parent is a group. With nothing selected it is false, still with S_OK.
    AbstractModel *first = selection && selection->getSelectModelCount() ? selection->getSelectModel(0) : nullptr;
    AbstractModel *parent = first ? first->getParent() : nullptr;
    *out = parent && parent->getModelType() == ModelType::GroupShape ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

// Walks the same chain as innermostLayer but looks at each layer on the way, since the shapes may
// be selected further out than the text being edited.
QList<drawing::AbstractShape *> KVSelection::selectedShapes() const
{
    QList<drawing::AbstractShape *> shapes;
    AbstractSelection *selection = documentSelection();
    while (AbstractLayer *layer = selection ? selection->getActiveSubLayer() : nullptr) {
        selection = layer->getSelectionNoCreate(m_window->GetSelectionKey());
        const auto *selected = dynamic_cast<drawing::ShapeTreeSelection *>(selection);
        if (selected && selected->getSelectedShapeCount()) {
            // A deeper tree with selected shapes replaces what an outer one gave. If the outer
            // tree has one group selected and the inner one two of its members, the list ends with
            // those two.
            shapes.clear();
            for (int i = 0; i < selected->getSelectedShapeCount(); ++i)
                shapes.append(selected->getSelectedShape(i));
        }
        AbstractModel *parent = layer->getModel() ? layer->getModel()->getParent() : nullptr;
        auto *owner = dynamic_cast<drawing::AbstractShape *>(parent);
        // Taken when no selected shape has turned up so far, as for a text whose shape isn't
        // itself in a selection. A tree further in can still replace it.
        if (owner && shapes.isEmpty())
            shapes.append(owner);
    }
    return shapes;
}

// ---- Selecting ----

HRESULT KVSelection::SelectSlide(ISlide *slide, int add)
{
    VynDocumentSelection *selection = documentSelection();
    if (!selection || !slide)
        return E_FAIL;
    // Clearing, appending and displaying each may report a change. The batch holds these back
    // until the method returns, so listeners see the finished state. Batches nest, so callers may
    // have opened one already.
    const KSelectionBatch batch(this);
    if (!add)
        selection->clearSelectedSlideRange();
    // The caller gets the result of appending. The slide is displayed in either case.
    const HRESULT result = selection->appendSlide(slide);
    selection->setDisplayedSlide(slide, 0);
    return result;
}

HRESULT KVSelection::SelectMaster(IMasterBase *master, int add)
{
    VynDocumentSelection *selection = documentSelection();
    if (!selection || !master)
        return E_FAIL;
    const KSelectionBatch batch(this);
    if (!add)
        selection->clearSelectedGeneralMasterRange();
    const HRESULT result = selection->appendGeneralMaster(master);
    selection->setDisplayedGeneralMaster(master, 0);
    return result;
}

void KVSelection::ClearSlideRange()
{
    if (VynDocumentSelection *selection = documentSelection())
        selection->clearSelectedSlideRange();
}

void KVSelection::ClearMasterRange()
{
    if (VynDocumentSelection *selection = documentSelection())
        selection->clearSelectedGeneralMasterRange();
}

void KVSelection::showPageMaster(int category)
{
    VynDocumentSelection *selection = documentSelection();
    // The first page of the category is looked up before the container is switched, so a document
    // without such a master keeps its view.
    SlideLayer *master = selection ? m_window->documentLayer()->getSlide(category, 0) : nullptr;
    if (!master)
        return;
    const KSelectionBatch batch(this);
    selection->activeSlideContainer(category);
    // Selected like a slide: only then do commands reach what is on it.
    master->getSelection(selection->getSelectionId())->selectModel(master, ReplaceSelection);
}

void KVSelection::showSlides(int index)
{
    VynDocumentSelection *selection = documentSelection();
    VynDocumentLayer *document = m_window ? m_window->documentLayer() : nullptr;
    if (!selection || !document)
        return;
    const KSelectionBatch batch(this);
    if (!selection->isSlideContainerActive(CategorySlide))
        selection->activeSlideContainer(CategorySlide);
    // Turns the number from 1 into an index from 0: 3 gives index 2, while 0 and negative numbers
    // give the first slide.
    SlideLayer *slide = document->getSlide(CategorySlide, qMax(0, index - 1));
    // Asked after the container has been activated, which may already have brought back a
    // displayed slide. That one then wins over the index.
    if (slide && !selection->getDisplayedSlide())
        SelectSlide(dynamic_cast<ISlide *>(slide->getSlide()), 0);
}

HRESULT KVSelection::Unselect()
{
    // Stops at the outermost shape tree selection and clears that one, not the innermost. If the
    // chain ends before any tree, the last selection reached is cleared, which can be that of the
    // slides. Having nothing to clear is still S_OK.
    AbstractSelection *selection = documentSelection();
    // Whoever is in a text or a cell leaves its shape, too.
    while (selection && !dynamic_cast<drawing::ShapeTreeSelection *>(selection)) {
        AbstractLayer *next = selection->getActiveSubLayer();
        if (!next)
            break;
        selection = next->getSelectionNoCreate(m_window->GetSelectionKey());
    }
    if (selection)
        selection->clearSelection();
    return S_OK;
}

HRESULT KVSelection::run(unsigned command)
{
    // Cut, Copy and Delete all take this way through the window's commands, and fail with E_FAIL
    // once the window is gone.
    return m_window ? m_window->runCommand(command) : E_FAIL;
}

HRESULT KVSelection::Cut()
{
    return run(CommandCut);
}

HRESULT KVSelection::Copy()
{
    return run(CommandCopy);
}

HRESULT KVSelection::Delete()
{
    return run(CommandClearContents);
}

IMVCSelectionData *KVSelection::snapshot() const
{
    VynDocumentSelection *selection = documentSelection();
    return selection ? selection->createDocumentSelectionData() : nullptr;
}

void KVSelection::restore(const IMVCSelectionData *snapshot)
{
    const KSelectionBatch batch(this);
    // Works on a clone, so the caller's const snapshot can be used again for a later restore. A
    // null snapshot or a missing window leaves the selection as it is.
    const std::unique_ptr<IMVCSelectionData> copy { snapshot && m_window ? snapshot->clone() : nullptr };
    if (!copy)
        return;
    copy->restoreSelection(m_window->GetSelectionKey());
    // Who was writing goes on at the caret. The next letter would replace all of a text that is only selected.
    KVPane *pane = m_window->activePane();
    // Asked after the first restore, for only now does the innermost layer show whether the
    // snapshot ended in a text.
    auto *frame = dynamic_cast<drawing::AbstractTextFrame *>(innermostLayer());
    // Notes pages show a picture of their slide, in which nobody writes.
    const drawing::ShapeTreeControl *shown = pane ? pane->GetShownShapeTreeControl() : nullptr;
    // Editing is entered only if the text lies in the tree that the active pane shows. Otherwise
    // it stays merely selected.
    const bool isHere = frame && shown && shown->getShapeTree() && shown->getShapeTree()->isAncestorOf(frame);
    auto *text = isHere ? dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(pane->context())) : nullptr;
    if (!text || text->isTextEditState())
        return;
    text->enterTextEditState();
    // Restored a second time, so that the caret ends where the snapshot had it, whatever entering
    // the edit state did to it.
    copy->restoreSelection(m_window->GetSelectionKey());
}

// ---- Telling ----

HRESULT KVSelection::Advise(ISelectionEvent *listener, int hold)
{
    if (!listener)
        return E_INVALIDARG;
    for (const Listener &known : m_listeners) {
        // A known listener keeps its first registration. The hold of the second call is ignored
        // and no further reference is taken, so one Unadvise is enough.
        if (known.listener == listener)
            return S_FALSE;
    }
    if (hold)
        listener->AddRef();
    // Without hold the list keeps a bare pointer, and the listener must call Unadvise before it
    // goes away.
    m_listeners.push_back({ listener, hold != 0 });
    return S_OK;
}

HRESULT KVSelection::Unadvise(ISelectionEvent *listener)
{
    for (auto entry = m_listeners.begin(); entry != m_listeners.end(); ++entry) {
        if (entry->listener != listener)
            continue;
        // Read before erase, which makes the iterator invalid. Release follows last, since it may
        // destroy the listener and lead back into this list, which is then already in order.
        const bool held = entry->held;
        m_listeners.erase(entry);
        if (held)
            listener->Release();
        return S_OK;
    }
    return E_INVALIDARG;
}

void KVSelection::selectionChanged(AbstractLayer *layer)
{
    const int type = layer->getLayerType();
    const bool text =
        type == LayerType::TextFrame || type == LayerType::SmartArtTextFrame || type == LayerType::ChartTextFrame;
    // Relies on the order Nothing, OnlyText, Anything: the widest change wins. A text change
    // followed by a shape change gives Anything, and another text change leaves it there.
    m_pending = qMax(m_pending, text ? OnlyText : Anything);
    // One click changes several layers; who listens wants to see the result.
    if (m_batches || m_posted || !m_later)
        return;
    m_posted = true;
    QMetaObject::invokeMethod(
        m_later.get(),
        [this] {
            // Cleared before telling, so that a change made by a listener can queue a call of its
            // own.
            m_posted = false;
            tellPending();
        },
        Qt::QueuedConnection);
}

void KVSelection::EndBatch()
{
    // Tells at once, not through the event loop, when the outermost batch ends. Each call needs
    // its BeginBatch, or the count goes below zero and telling stays blocked.
    if (!--m_batches)
        tellPending();
}

void KVSelection::tellPending()
{
    // A queued call can arrive while a batch is open. m_pending is kept then, and EndBatch
    // delivers it.
    if (m_batches)
        return;
    // Emptied before firing, so changes made by listeners are gathered anew. A queued call that
    // comes after a batch has told finds Nothing and stays silent.
    const Pending pending = std::exchange(m_pending, Nothing);
    if (pending != Nothing)
        FireSelectionChanged(pending == OnlyText);
}

void KVSelection::FireSelectionChanged(unsigned flags)
{
    // A listener may drop the last outside reference to this object. This one keeps it alive until
    // the notification below has gone out.
    const zbase::tv_stdptr<KVSelection> alive(this);
    // Iterates over a copy, since listeners may register or leave during the calls. The latest
    // registered hears first, and those added meanwhile wait for the next change.
    const std::vector<Listener> listeners = m_listeners;
    for (auto entry = listeners.rbegin(); entry != listeners.rend(); ++entry) {
        // Those that hear first may end others.
        const auto isSame = [entry](const Listener &known) { return known.listener == entry->listener; };
        // The copy may hold pointers to listeners that have left and been destroyed, so each is
        // looked up in the current list before it is touched. The smart pointer then holds it
        // during its call.
        if (std::any_of(m_listeners.begin(), m_listeners.end(), isSame))
            tv_stdptr<ISelectionEvent>(entry->listener)->OnSelectionChanged(this, flags);
    }
    zavNotify notify(NotifySelectionChanged, static_cast<vynoldapi::Selection *>(this));
    FireCoreNotify(&notify);
}
