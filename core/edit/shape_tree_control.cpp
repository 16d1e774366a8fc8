/*
 * Ties a drawing to what people do with it: tells which shapes and texts are selected, shows their
 * handles, finds what lies under a point and runs the modes that work on one shape. Much of it
 * starts from selectedShapes(), which is read anew at each call. Painting and calcUilDirtyRect()
 * both take their handles from shownHandles() and share m_handleAreas and m_paintedHandles.
 * hitTest() asks the handles of the selection first and the default layer after that. While m_mode
 * is set, the usual handles are neither shown nor hit.
 */
#include "core/edit/shape_tree_control.h"

#include "core/drawing/connector.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/pane_behind.h"
#include "core/edit/selected_formats.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_handles.h"
#include "core/edit/shape_mode.h"
#include "core/layer/context.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_commands.h"
#include "core/text/text_frame_visual.h"
#include "core/text/unchanged_texts.h"

#include <QMimeData>

#include <algorithm>

namespace drawing {

namespace {

/// The control's selection for whoever asks by interface.
class VynShapeTreeKSelection : public zbase::KFakeUnknown<IKSelection> {
public:
    explicit VynShapeTreeKSelection(ShapeTreeControl *control)
        : m_control(control)
    {
    }
    virtual ~VynShapeTreeKSelection() = default;
    HRESULT GetFlag(int *out) override
    {
        if (!out)
            return E_INVALIDARG;
        *out = 1;
        return S_OK;
    }
    HRESULT HasSelection(VARIANT_BOOL *out) override
    {
        *out = m_control->selectedShapes().isEmpty() ? VARIANT_FALSE : VARIANT_TRUE;
        return S_OK;
    }
    HRESULT CancelSelection() override { return m_control->cancelSelection(); }
    // The first shape speaks for the whole selection.
    HRESULT HasChildShapeRange(VARIANT_BOOL *out) override
    {
        const QList<AbstractShape *> shapes = m_control->selectedShapes();
        *out = !shapes.isEmpty() && shapes.first()->isChildShape() ? VARIANT_TRUE : VARIANT_FALSE;
        return S_OK;
    }

private:
    ShapeTreeControl *m_control;
};

bool isEditingText(const ShapeVisual *visual)
{
    const AbstractTextframeVisual *text = visual->textFrameVisual();
    return text && text->isTextEditState();
}

}

static QList<unsigned> idsOf(const QList<AbstractShape *> &shapes)
{
    QList<unsigned> ids;
    for (const AbstractShape *shape : shapes)
        ids.append(shape->id());
    return ids;
}

// Ids are kept and not pointers, so comparing later doesn't touch copies that were deleted
// meanwhile. Without copies the parent is null and areLast() has nothing to match.
void KEquidistancePasteHelper::remember(const QList<AbstractShape *> &copies, const QPointF &from)
{
    m_parent = copies.isEmpty() ? nullptr : copies.first()->getParent();
    m_copies = idsOf(copies);
    m_from = from;
}

// True just for the same shapes in the same order under the same parent. After copies 7 and 8, a
// selection of 8 and 7, or of 7 alone, doesn't match.
bool KEquidistancePasteHelper::areLast(const QList<AbstractShape *> &shapes) const
{
    return !shapes.isEmpty() && shapes.first()->getParent() == m_parent && idsOf(shapes) == m_copies;
}

ShapeTreeControl::ShapeTreeControl(ShapeTree *tree, AbstractContext *context)
    : DefaultLayerControl(tree, context)
    , m_tree(tree)
{
}

ShapeTreeControl::~ShapeTreeControl() = default;

ShapeTreeSelection *ShapeTreeControl::shapeSelection()
{
    return dynamic_cast<ShapeTreeSelection *>(getSelection());
}

// Empty when there is no selection or when it isn't one of shapes, so callers needn't check for
// null.
QList<AbstractShape *> ShapeTreeControl::selectedShapes()
{
    QList<AbstractShape *> shapes;
    const ShapeTreeSelection *selection = shapeSelection();
    for (int i = 0; selection && i < selection->getSelectedShapeCount(); ++i)
        shapes.append(selection->getSelectedShape(i));
    return shapes;
}

// The short way, one text for each kind of alike ones, is for reading while an UnchangedTexts
// lives. A change has to reach each text, so it goes through textsIn().
TextTarget ShapeTreeControl::selectedTexts(bool forChange)
{
    const QList<AbstractShape *> shapes = selectedShapes();
    return !forChange && UnchangedTexts::isAlive() ? m_alikeTexts.oneOfEach(shapes) : textsIn(shapes, forChange);
}

bool ShapeTreeControl::hasSelectedTexts()
{
    return holdText(selectedShapes());
}

ShapeVisual *ShapeTreeControl::visualOf(AbstractShape *shape)
{
    return shape ? dynamic_cast<ShapeVisual *>(shape->getVisual(getContext())) : nullptr;
}

// Leads into a drawing that lies on the content of the only selected shape, when the point falls
// inside that content. The point is mapped to the inner layer first, as the rectangle is in its
// coordinates. Any step that finds nothing leads back to this control, so the answer is not null.
ShapeTreeControl *ShapeTreeControl::drawingAt(const QPointF &point)
{
    const QList<AbstractShape *> shapes = selectedShapes();
    const AbstractModel *content = shapes.size() == 1 ? shapes.first()->getGraphicData() : nullptr;
    AbstractLayerControl *inner = content && content->ownLayer() ? content->ownLayer()->getLayerControl(getContext()) : nullptr;
    auto *drawnOn = dynamic_cast<IDrawnOn *>(inner);
    ShapeTreeControl *drawing = drawnOn && inner->getVisual()->rect().contains(mapPt2DestLayer(inner, point)) ? drawnOn->drawingOnIt() : nullptr;
    return drawing ? drawing : this;
}

// As a factor: 150 percent gives 1.5. Without a viewport, or with a value of 0 or below, it is 1,
// so the result is above zero and may be divided by.
double ShapeTreeControl::zoom()
{
    float percent = 100;
    if (IKViewportService *viewport = getViewPortService())
        viewport->GetZoom(&percent);
    return percent > 0 ? percent / 100 : 1;
}

IKSelection *ShapeTreeControl::getSelectionService()
{
    if (!m_selectionService)
        m_selectionService = std::make_shared<VynShapeTreeKSelection>(this);
    return m_selectionService.get();
}

ShapeTreeApiFactory *ShapeTreeControl::getApiFactory()
{
    return m_tree->getApiFactory();
}

IKDrawingSession *ShapeTreeControl::getDrawingSession()
{
    if (!m_session)
        m_session.attach(createDrawingSession(this));
    return m_session.get();
}

// Made at the first request and kept. createShapeOp() returns a reference, which attach() takes
// over without counting once more; callers get the bare pointer and no reference of their own.
IKShapeOp *ShapeTreeControl::getShapeOp()
{
    if (!m_shapeOp)
        m_shapeOp.attach(createShapeOp(this));
    return m_shapeOp.get();
}

IKShapeFormatBrush *ShapeTreeControl::getShapeFormatBrush()
{
    if (!m_brush)
        m_brush.attach(createShapeFormatBrush(this));
    return m_brush.get();
}

AbstractVisualFactory *ShapeTreeControl::getVisualFactory()
{
    static ShapeTreeFactory factory;
    return &factory;
}

void ShapeTreeControl::leavePasteEquidistance()
{
    if (KEquidistancePasteHelper *helper = getEquidistancePasteHelper())
        helper->leave();
}

HRESULT ShapeTreeControl::cancelSelection()
{
    ShapeTreeSelection *selection = shapeSelection();
    if (!selection)
        return E_FAIL;
    selection->clearSelection();
    return S_OK;
}

// A running mode ends first, even if the new one can't start. None always succeeds; another kind
// needs exactly one selected shape, a control that takes the hook, and the right to edit. Cropping
// needs a picture, points need a shape that is no group, no connector and has no graphic data, and
// what is left becomes rotating.
bool ShapeTreeControl::setShapeMode(ShapeModeKind kind)
{
    if (m_mode)
        m_mode->end();
    const QList<AbstractShape *> shapes = selectedShapes();
    LayerUilControl *uil = getUilControl();
    if (kind == ShapeModeKind::None || shapes.size() != 1 || !uil || !canEdit())
        return kind == ShapeModeKind::None;
    AbstractShape *shape = shapes.first();
    const bool hasPoints = !shape->isGroupShape() && !shape->hasGraphicData() && !shape->isConnector();
    if ((kind == ShapeModeKind::Crop && !(shape->isPicture() && hasPicture(shape))) || (kind == ShapeModeKind::Points && !hasPoints))
        return false;
    m_mode = kind == ShapeModeKind::Crop ? createCropMode(this, shape)
        : kind == ShapeModeKind::Points  ? createPointsMode(this, shape)
                                         : createRotateMode(this, shape);
    m_mode->begin();
    uil->PushHookFilterUil(m_mode.get());
    getVisual()->reportSubDirty(nullptr);
    return true;
}

// A mode that is on its way out already counts as none.
ShapeModeKind ShapeTreeControl::shapeMode() const
{
    return m_mode && !m_mode->isLeaving() ? m_mode->kind() : ShapeModeKind::None;
}

void ShapeTreeControl::endShapeMode(ShapeMode *mode)
{
    // A late call from a mode that was replaced must not end the present one.
    if (m_mode.get() != mode)
        return;
    // Goes at the end of this call, when nobody needs it any more.
    const zbase::tv_stdptr<ShapeMode> last = std::move(m_mode);
    // m_mode has to be empty before the repaint is asked for, since shownHandles() shows nothing
    // while it is set.
    m_mode = {};
    if (LayerUilControl *uil = getUilControl())
        uil->RemoveFilterUil(last.get());
    if (AbstractVisual *visual = getVisual())
        visual->reportSubDirty(nullptr);
}

void ShapeTreeControl::renderForSelectionState(zpt::PainterExt *painter)
{
    int place = 0;
    for (const ShownHandles &shown : shownHandles()) {
        shown.handles.paint(painter, shown.style);
        // Painted before the change was collected.
        if (m_handleAreas.value(place++) != shown.handles.bounds())
            m_paintedHandles |= shown.handles.bounds();
    }
}

QList<ShapeTreeControl::ShownHandles> ShapeTreeControl::shownHandles()
{
    QList<ShownHandles> all;
    // Such work has handles of its own.
    if (m_mode || isBehind(this))
        return all;
    const QList<AbstractShape *> shapes = selectedShapes();
    const double scale = zoom();
    // A selected member shows the group around it, too.
    if (GroupShape *group = shapes.isEmpty() ? nullptr : shapes.first()->parentGroup()) {
        // The tree itself can be the parent and gets no frame. The group comes first in the list,
        // so the handles of its members are painted over it.
        if (const ShapeVisual *visual = group != m_tree ? visualOf(group) : nullptr)
            all.append({ ShapeHandles(visual, scale, false), ShapeHandles::EditingText });
    }
    for (AbstractShape *shape : shapes) {
        const ShapeVisual *visual = visualOf(shape);
        if (visual && !shape->isHidden())
            all.append({ ShapeHandles(visual, scale, shapes.size() == 1),
                isEditingText(visual) ? ShapeHandles::EditingText : ShapeHandles::Handles });
    }
    return all;
}

QRectF ShapeTreeControl::calcUilDirtyRect()
{
    // What was noted while painting since the last call is added once and then forgotten.
    QRectF area = DefaultLayerControl::calcUilDirtyRect() | std::exchange(m_paintedHandles, {});
    QVector<QRectF> now;
    // A mirrored shape may fill the same area with its handles at other places: these follow, as empty areas.
    const auto addPlaces = [&now](const ShapeHandles &handles) {
        for (const QPointF &place : handles.places())
            now.append({ place, QSizeF(0, 0) });
    };
    // Without a selection the new list stays empty, so areas left from the last call differ from
    // it and are painted over.
    if (getSelectionNoCreate()) {
        const QList<ShownHandles> shown = shownHandles();
        for (const ShownHandles &each : shown) {
            now.append(each.handles.bounds());
            addPlaces(each.handles);
        }
        const QList<AbstractShape *> others = shown.isEmpty() ? selectedShapes() : QList<AbstractShape *>();
        for (AbstractShape *shape : others) {
            if (const ShapeVisual *visual = visualOf(shape))
                addPlaces({ visual, zoom(), others.size() == 1 });
        }
    }
    // Old and new areas both count: the old place has to lose its handles and the new one to get
    // them. Places have no size and add nothing to a united QRectF; they only make the lists
    // differ, which brings in the bounds beside them.
    if (now != m_handleAreas) {
        for (const QRectF &changed : now + m_handleAreas)
            area |= changed;
    }
    m_handleAreas = now;
    return area;
}

/// The frame of an empty placeholder is seen, so people take hold of it; its inside is for words.
static ZavHitTest hitDashedFrame(ShapeTreeControl *control, const QPointF &point)
{
    const ShapeTree *tree = control->getShapeTree();
    // From the top down, as the last child lies in front. Where two empty placeholders overlap,
    // the upper one is taken.
    for (int i = tree ? tree->childCount() - 1 : -1; i >= 0; --i) {
        AbstractShape *shape = tree->childAt(i);
        const ShapeVisual *visual = !shape->isPlaceholder() || shape->isHidden() ? nullptr : control->visualOf(shape);
        const AbstractTextframeVisual *text = visual ? visual->textFrameVisual() : nullptr;
        if (text && text->needDrawDashFrame() && ShapeHandles::mayReach(visual, control->zoom(), point) && ShapeHandles(visual, control->zoom(), false).onTextBorder(point))
            return { HitShapeBody, HitShape, static_cast<IKShape *>(shape), control };
    }
    return {};
}

ZavHitTest ShapeTreeControl::hitTestForSelectionState(const QPointF &point)
{
    if (m_mode || isBehind(this))
        return {};
    QList<AbstractShape *> shapes = selectedShapes();
    // Ends of docked connectors lie on handles of the shapes that they follow, which size all.
    std::stable_partition(shapes.begin(), shapes.end(), isDockedConnector);
    // The list is walked from its end, so the docked connectors that the partition put in front
    // are asked last, and a shape's handle wins over the end of a line that lies on it.
    const double scale = zoom();
    for (int i = shapes.size() - 1; i >= 0; --i) {
        const ShapeVisual *visual = visualOf(shapes[i]);
        if (!visual || shapes[i]->isHidden() || (shapes.size() > 1 && !ShapeHandles::mayReach(visual, scale, point)))
            continue;
        const ShapeHandles handles(visual, scale, shapes.size() == 1);
        IKShape *object = shapes[i];
        if (const ShapeHandles::Handle *handle = handles.at(point))
            return { static_cast<unsigned short>(handle->code), HitShape, object, this };
        // A group answers on its border, any other shape on the border of its text. Elsewhere
        // inside, the shape claims nothing here and the search goes on.
        if (shapes[i]->isGroupShape() ? handles.onBorder(point) : handles.onTextBorder(point))
            return { HitShapeBody, HitShape, object, this };
    }
    // The frame around a group, or diagram, of which a part is selected leads back to the whole.
    GroupShape *group = shapes.isEmpty() ? nullptr : shapes.first()->parentGroup();
    const ShapeVisual *around = group && group != m_tree ? visualOf(group) : nullptr;
    if (around) {
        const ShapeHandles handles(around, scale, false);
        const ShapeHandles::Handle *handle = handles.at(point);
        if (handle || handles.onBorder(point))
            return { static_cast<unsigned short>(handle ? handle->code : HitShapeBody), HitShape, static_cast<IKShape *>(group), this };
    }
    ZavHitTest other;
    DefaultLayerControl::hitTest(point.x(), point.y(), 0, &other);
    // A shape or text under the point goes before the dashed frame. The empty answer makes
    // hitTest() ask the default layer, which then reports what it found.
    return other.kind == HitShape || other.kind == HitText ? ZavHitTest() : hitDashedFrame(this, point);
}

void ShapeTreeControl::invalidateHandles(AbstractShape *shape)
{
    const ShapeVisual *visual = visualOf(shape);
    IKViewportService *viewport = getViewPortService();
    if (!visual || !viewport)
        return;
    // Bounds as for a single selected shape. They are rounded outwards to whole twips, so that no
    // part of an edge is left out.
    const QRectF area = ShapeHandles(visual, zoom(), true).bounds();
    const QRect twips = getLayerTransform().mapRect(area).toAlignedRect();
    viewport->Invalidate(&twips, IKViewportService::InvalidatePlain);
}

HRESULT ShapeTreeControl::hitTest(double x, double y, ULONG flags, ZavHitTest *out)
{
    *out = hitTestForSelectionState({ x, y });
    return out->isEmpty() ? DefaultLayerControl::hitTest(x, y, flags, out) : S_OK;
}

HRESULT ShapeTreeControl::translateHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out)
{
    const HRESULT result = DefaultLayerControl::translateHitTest(hit, shift, out);
    // Shift goes before Ctrl when both are held. Handles have other codes and get neither flag
    // here.
    if (hit.kind == HitShape && hit.code == HitShapeBody)
        out->code |= shift & ShiftKey ? HitWithShift : shift & CtrlKey ? HitWithCtrl : 0u;
    return result;
}

void ShapeTreeControl::onSelectionChange(AbstractModel *model)
{
    // Frames and handles come and go.
    if (AbstractVisual *visual = getVisual())
        visual->reportSubDirty(nullptr);
    DefaultLayerControl::onSelectionChange(model);
}

std::unique_ptr<QMimeData> ShapeTreeControl::copySelected()
{
    return nullptr;
}

bool ShapeTreeControl::canDropText(const QMimeData *data)
{
    // Files have their names as text, too.
    return data->hasText() && !data->hasUrls() && canEdit();
}

HRESULT ShapeTreeControl::onDropText(const QPointF &point, const QMimeData *data)
{
    ZavHitTest hit;
    // The default test is called directly, so that handles and frames of selected shapes don't
    // catch what is dropped.
    DefaultLayerControl::hitTest(point.x(), point.y(), 0, &hit);
    AbstractShape *shape = hit.kind == HitShape ? shapeOf(static_cast<IKShape *>(hit.object)) : nullptr;
    const ShapeVisual *visual = visualOf(shape);
    if (!visual)
        return NotHandled;
    // A form from a file may never have had a text.
    KTransToolGuard step(getTransactionTool(), "Paste");
    // The frame is made inside the step, so it belongs to the same undo as the dropped text. The
    // visual of the text is fetched anew below, as there was none before.
    if (!visual->textFrameVisual() && takesText(shape))
        shape->makeTextFrame();
    const AbstractTextframeVisual *text = visual->textFrameVisual();
    AbstractLayerControl *control = text ? text->getLayerControl() : nullptr;
    const HRESULT hr = control ? control->onDropText(mapPt2DestLayer(control, point), data) : NotHandled;
    // Only S_OK marks the step as done; after NotHandled or a failure the guard ends without that
    // mark.
    step.done = hr == S_OK;
    return hr;
}

}
