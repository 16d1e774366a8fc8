/*
 * Ties each visual to a model and a context, and answers where it lies, what must be repainted,
 * what is hit and how it is painted. Visuals hold no links to each other: parents and children are
 * found through the model tree, for the same context. A model change first records the old area,
 * then marks the visual and reports up to the root, which invalidates the viewport. Collecting the
 * dirty region later walks down the marked branches and clears the marks. Geometry is made lazily:
 * it is marked dirty here and laid out by the parent when next read.
 */
#include "core/layer/visual.h"

#include "core/base/budget.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/layer.h"
#include "core/layer/layer_control.h"
#include "core/layer/model.h"
#include "core/layer/paint_event.h"
#include "core/layer/paint_turn.h"
#include "core/layer/selection.h"
#include "core/layer/view.h"
#include "core/paint/document_structure.h"
#include "core/paint/painter_ext.h"

// Goes up in the constructor and down in the destructor, for visuals of all classes together.
std::atomic<int> AbstractVisual::s_class_type_counter { 0 };

AbstractVisual::AbstractVisual(AbstractContext *context)
    : m_context(context)
{
    ++s_class_type_counter;
}

AbstractVisual::~AbstractVisual()
{
    --s_class_type_counter;
}

// ---- Links ----

AbstractLayerControl *AbstractVisual::getLayerControl() const
{
    AbstractLayer *layer = m_model ? m_model->getLayer() : nullptr;
    return layer ? layer->getLayerControl(m_context) : nullptr;
}

// The way up goes through the model, so a visual whose model has no parent counts as the root.
AbstractVisual *AbstractVisual::getSupVisual() const
{
    AbstractModel *parent = m_model ? m_model->getParent() : nullptr;
    return parent ? parent->getVisual(m_context) : nullptr;
}

// Asks each child model for its visual in this context and leaves out those that have none to
// give. Order follows the models.
QList<AbstractVisual *> AbstractVisual::getSubVisuals() const
{
    QList<AbstractVisual *> visuals;
    if (!m_model)
        return visuals;
    visuals.reserve(m_model->getChildCount());
    for (AbstractModel *child : m_model->children()) {
        if (AbstractVisual *visual = child->getVisual(m_context))
            visuals.append(visual);
    }
    return visuals;
}

// Only looks through the visuals a model already has. Null means that none was made for this
// descriptor.
static AbstractVisual *madeVisual(const AbstractModel *model, const AbstractContext *context)
{
    const int descriptor = context->getVisualDescriptor();
    for (const AbstractModel::ViewVisual &v : model->visuals()) {
        if (v.descriptor == descriptor)
            return v.visual;
    }
    return nullptr;
}

// For marking and collecting: a child without a visual has shown nothing yet, so there is no
// reason to make one.
QList<AbstractVisual *> AbstractVisual::existingSubVisuals() const
{
    QList<AbstractVisual *> visuals;
    if (!m_model || !m_context)
        return visuals;
    for (const AbstractModel *child : m_model->children()) {
        if (AbstractVisual *visual = madeVisual(child, m_context))
            visuals.append(visual);
    }
    return visuals;
}

bool AbstractVisual::isLayerVisual() const
{
    return m_model && m_model->ownLayer();
}

// Unless a visual on the way answers for itself, this climbs to the root.
AbstractVisual *AbstractVisual::findStableCoordinateVisual() const
{
    AbstractVisual *above = getSupVisual();
    return above ? above->findStableCoordinateVisual() : const_cast<AbstractVisual *>(this);
}

// Climbs like the function above but ends in null at the root, so some visual on the way must name
// itself to give a result.
AbstractVisual *AbstractVisual::getBackgroundVisual() const
{
    const AbstractVisual *above = getSupVisual();
    return above ? above->getBackgroundVisual() : nullptr;
}

AbstractVisual *AbstractVisual::getRefCoordVisual4SpecialFill() const
{
    const AbstractVisual *above = getSupVisual();
    return above ? above->getRefCoordVisual4SpecialFill() : nullptr;
}

// ---- Geometry ----

QRectF AbstractVisual::rect() const
{
    return { QPointF(0, 0), geometry().size() };
}

// Maps from this visual's coordinates to its parent's. The scale, though set last, acts on a point
// first. With a place of 200 x 100 at (100, 50) and a box of 400 x 200, the scale is 0.5 and the
// point (400, 200) lands on (300, 150).
QTransform AbstractVisual::transformSpecific(int parts) const
{
    const QRectF place = geometry();
    QTransform t;
    if (parts & TransformMove)
        t.translate(place.x(), place.y());
    if (parts & TransformScale) {
        // A visual with a box of its own, such as a slide, fills the place it gets.
        const QRectF box = rect();
        // Empty sizes are left out, as they would divide by zero or flatten everything inside.
        if (!place.isEmpty() && !box.isEmpty() && box.size() != place.size())
            t.scale(place.width() / box.width(), place.height() / box.height());
    }
    return t;
}

QRectF AbstractVisual::boundingRectSelf(int) const
{
    return rect();
}

// A null rectangle stands for nothing and must not pull the result towards its corner. One with
// only width or only height, such as a straight line, still counts: (0, 0, 10 x 0) with (0, 5, 10
// x 5) gives (0, 0, 10 x 10).
QRectF united(const QRectF &a, const QRectF &b)
{
    if (a.isNull())
        return b;
    if (b.isNull())
        return a;
    const QPointF topLeft(qMin(a.left(), b.left()), qMin(a.top(), b.top()));
    return { topLeft, QPointF(qMax(a.right(), b.right()), qMax(a.bottom(), b.bottom())) };
}

// In own coordinates. Each visible child's bounds, with all that lies inside it, are mapped
// through the child's transform before they are added.
QRectF AbstractVisual::boundingRect() const
{
    QRectF bounds = boundingRectSelf();
    for (const AbstractVisual *child : getSubVisuals()) {
        if (child->visible())
            bounds = united(bounds, child->transform().mapRect(child->boundingRect()));
    }
    return bounds;
}

// Only the visual's own box, without children, in the coordinates of the control's visual. One
// result is remembered; asking for another control or flag replaces it.
QRectF AbstractVisual::boundingRectInLayer(AbstractLayerControl *control, int flag) const
{
    const bool cached = canCachedBoundInLayer() && !m_noBoundCache;
    // A null control is never served from the cache, because the cleared cache cannot be told from
    // an answer for it.
    if (cached && control && m_layerBound.control == control && m_layerBound.flag == flag)
        return m_layerBound.rect;
    const AbstractVisual *layer = control ? control->getVisual() : nullptr;
    const QRectF bounds = calcTransFromCurrent2AncestorVisual(layer).mapRect(boundingRectSelf(flag));
    if (cached)
        m_layerBound = { control, flag, bounds };
    return bounds;
}

void AbstractVisual::disableCachedBoundInLayer(bool disable)
{
    m_noBoundCache = disable;
}

// Must follow whatever moves or resizes this visual, or boundingRectInLayer() goes on giving the
// old place.
void AbstractVisual::clearCacheRect()
{
    m_layerBound = {};
}

// Null stands for all children that have visuals: the call is repeated for each. For a given child
// nothing is placed here, so a visual that lays out its children has to do it itself.
void AbstractVisual::updateChildGeometry(AbstractVisual *child)
{
    if (child)
        return;
    for (AbstractVisual *each : existingSubVisuals())
        updateChildGeometry(each);
}

// ---- Mapping ----

QPointF AbstractVisual::mapFromParent(const QPointF &point) const
{
    return transform().inverted().map(point);
}

QPointF AbstractVisual::mapToParent(const QPointF &point) const
{
    return transform().map(point);
}

// The ancestor's own transform is left out, so the result is in its coordinates. With null, or a
// visual that is not above this one, the walk takes in the root's transform as well.
QTransform AbstractVisual::calcTransFromCurrent2AncestorVisual(const AbstractVisual *ancestor) const
{
    QTransform t;
    for (const AbstractVisual *v = this; v && v != ancestor; v = v->getSupVisual())
        t *= v->transform();
    return t;
}

// Stops short of the root's own transform; for the root itself this is the identity.
QTransform AbstractVisual::calcTransFromCurrent2Root() const
{
    const AbstractVisual *above = getSupVisual();
    return above ? transform() * above->calcTransFromCurrent2Root() : QTransform();
}

// The layer's visual is left out like the ancestor above, and a visual that is one itself gets the
// identity. The parts let a caller take only the moves or only the scales along the way.
QTransform AbstractVisual::calcTransFromCurrent2Layer(int parts) const
{
    QTransform t;
    for (const AbstractVisual *v = this; v && !v->isLayerVisual(); v = v->getSupVisual())
        t *= v->transformSpecific(parts);
    return t;
}

QTransform AbstractVisual::calcTransFromCurrent2View() const
{
    const AbstractVisual *above = getSupVisual();
    return above ? transform() * above->calcTransFromCurrent2View() : QTransform();
}

// Adds what the mapping to the view leaves out, the root's transform. For the root the first
// factor is the identity, so its transform counts once.
QTransform AbstractVisual::calcTransFromCurrent2Device() const
{
    const AbstractVisual *root = this;
    while (const AbstractVisual *above = root->getSupVisual())
        root = above;
    return calcTransFromCurrent2View() * root->transform();
}

// ---- What must be repainted ----

void AbstractVisual::markGeometryDirty()
{
    m_geometryDirty = true;
    clearCacheRect();
    onGeometryDirty();
    // What lies inside is placed relative to this visual's size.
    for (AbstractVisual *child : existingSubVisuals())
        child->markGeometryDirty();
}

// The bounds changed but not the place, so the children keep their geometry.
void AbstractVisual::markBoundDirty()
{
    clearCacheRect();
    markRedrawDirty(RedrawBound);
}

void AbstractVisual::markRedrawDirty(RedrawHint hint)
{
    onRedrawNotify(hint);
}

// The kind of hint makes no difference here; every one sets the same mark.
void AbstractVisual::onRedrawNotify(RedrawHint)
{
    m_redrawDirty = true;
    reportUp();
}

// The root has nobody above and reports to itself, which leads to the viewport.
void AbstractVisual::reportUp()
{
    if (AbstractVisual *above = getSupVisual())
        above->reportSubDirty(this);
    else
        reportSubDirty(this);
}

void AbstractVisual::reportSubDirty(AbstractVisual *)
{
    // Every report goes all the way: marks below may be older than the last collection.
    if (AbstractVisual *above = getSupVisual()) {
        markSubDirty();
        above->reportSubDirty(this);
        return;
    }
    // On the root the mark also means that the viewport has been told. Further changes before the
    // next collection add marks below but no second request.
    if (m_subDirty)
        return;
    markSubDirty();
    AbstractLayerControl *control = getLayerControl();
    // No rectangle is given: the area is worked out from the marks when the dirty regions are
    // collected.
    if (IKViewportService *viewport = control ? control->getViewPortService() : nullptr)
        viewport->Invalidate(nullptr, IKViewportService::InvalidateDirtyRegions);
}

// The own box is asked for with flag 1 as well, since it may differ from the one boundingRect()
// takes in.
QRectF AbstractVisual::getDirtyRect(RedrawHint) const
{
    return united(boundingRectSelf(1), boundingRect());
}

QRectF AbstractVisual::dirtyInParent()
{
    // Taken before calcDirtyRegion(), which clears it. The former area is already in the parent's
    // coordinates, so only the area inside is mapped.
    const QRectF former = m_formerArea;
    const QRectF inside = calcDirtyRegion();
    return inside.isNull() ? former : united(former, transform().mapRect(inside));
}

// In own coordinates. Reading uses up the marks of this visual and of the dirty children, so the
// caller must repaint what it gets: a second call no longer knows of these changes.
QRectF AbstractVisual::calcDirtyRegion()
{
    QRectF area = m_goneArea;
    if (m_subDirty) {
        for (AbstractVisual *child : existingSubVisuals()) {
            if (child->isDirty())
                area = united(area, child->dirtyInParent());
        }
    }
    // Last: whoever lays out its children only now may find that all of them moved.
    if (m_redrawDirty)
        area = united(area, getDirtyRect(RedrawContent));
    // Tools may have drawn somewhere else than they would now.
    const AbstractLayer *layer = m_model ? m_model->ownLayer() : nullptr;
    if (auto *control = layer ? layer->getLayerControlNoCreate(m_context->getVisualDescriptor()) : nullptr)
        area = united(area, control->calcUilDirtyRect());
    clearDirtySelf();
    return area;
}

// Clears this visual alone; dirty children clear themselves as the collection passes through them.
void AbstractVisual::clearDirtySelf()
{
    m_redrawDirty = m_subDirty = false;
    m_formerArea = m_goneArea = {};
}

void AbstractVisual::clearRedrawCache()
{
    clearDirtySelf();
    clearCacheRect();
}

// ---- Hit tests ----

static ZavHitTest withControl(ZavHitTest result, const AbstractVisual *visual)
{
    // A control set deeper down is kept, so a hit carries the control of the innermost visual that
    // found it. Empty results stay empty.
    if (!result.isEmpty() && !result.control)
        result.control = visual->getLayerControl();
    return result;
}

/// What lies on top of a visual is asked first, then the visual itself.
template <class AskChild, class AskSelf>
static ZavHitTest topmostHit(const AbstractVisual *visual, const QList<AbstractVisual *> &children, const QPointF &point,
    AskChild &&askChild, AskSelf &&askSelf)
{
    // From the last child to the first, since later ones lie above earlier ones. Each gets the
    // point in its own coordinates, and the first hit ends the search.
    for (int i = children.size() - 1; i >= 0; --i) {
        const ZavHitTest result = askChild(children[i], children[i]->mapFromParent(point));
        if (!result.isEmpty())
            return result;
    }
    return withControl(askSelf(), visual);
}

ZavHitTest AbstractVisual::hitTest(double x, double y)
{
    const QPointF point(x, y);
    // Also shuts out the children: one that reaches beyond this visual's hit box is not found
    // there.
    if (!isNeedHitTest(point))
        return {};
    return topmostHit(
        this, getHittestSubVisuals(), point,
        [](AbstractVisual *child, const QPointF &inside) { return child->hitTest(inside.x(), inside.y()); },
        [&] { return hitTestSelf(point); });
}

ZavHitTest AbstractVisual::dragHitTest(double x, double y)
{
    const QPointF point(x, y);
    if (!isNeedHitTest(point))
        return {};
    return topmostHit(
        this, getHittestSubVisuals(), point,
        [](AbstractVisual *child, const QPointF &inside) { return child->dragHitTest(inside.x(), inside.y()); },
        [&] { return dragHitTestSelf(point); });
}

bool AbstractVisual::isNeedHitTest(const QPointF &point) const
{
    if (!visible())
        return false;
    const QRectF box = boundingRect4HitTest();
    // Compared by hand with all edges included. QRectF::contains() refuses every point of a box
    // without width or height, so a flat line could never be hit.
    return point.x() >= box.left() && point.x() <= box.right() && point.y() >= box.top() && point.y() <= box.bottom();
}

// ---- State ----

static AbstractSelection *selectionOf(const AbstractVisual *visual)
{
    AbstractModel *model = visual->getModel();
    AbstractLayer *layer = model ? model->getLayer() : nullptr;
    // Null without model, layer or context; selecting then does nothing and isSelected() is false.
    return layer && visual->getContext() ? layer->getSelection(visual->getContext()->getSelDescriptor()) : nullptr;
}

void AbstractVisual::select(bool add)
{
    if (AbstractSelection *selection = selectionOf(this))
        selection->selectModel(m_model, add ? AddToSelection : ReplaceSelection);
}

void AbstractVisual::deselect()
{
    if (AbstractSelection *selection = selectionOf(this))
        selection->deselectModel(m_model);
}

bool AbstractVisual::isSelected() const
{
    AbstractSelection *selection = selectionOf(this);
    return selection && selection->isSelected(m_model);
}

// ---- Painting ----

/// The part of the device that can change, in the painter's coordinates.
static QPolygonF paintedArea(QPainter *painter)
{
    const QPaintDevice *device = painter->device();
    if (!device)
        return {};
    const QRectF whole(0, 0, device->width(), device->height());
    // From device pixels back to painter coordinates: at a scale of 2, a device of 800 x 600 gives
    // 400 x 300. Under a rotation it is the box around the turned area.
    QRectF area = painter->combinedTransform().inverted().mapRect(whole);
    if (painter->hasClipping())
        area &= painter->clipBoundingRect();
    return area;
}

HRESULT AbstractVisual::paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment)
{
    zpt::GraphicsStorer state(painter->painter());
    // Combined with what the painter already has, so the caller decides where the parent's
    // coordinates lie. renderSelf() does not add this transform; callers that skip paint() must
    // set it.
    painter->setTransform(transform(), true);
    renderSelf(painter, &environment);
    return S_OK;
}

void AbstractVisual::renderSelf(zpt::PainterExt *painter, const KDrawingEnvParam *environment)
{
    zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    VisualPaintEvent event(painter, paintedArea(painter->painter()));
    if (environment)
        event.setDrawEnvParam(*environment);
    // The base of the stack, which paintEvent() reads from the top. Without it the first visual
    // would have no transform to start from.
    event.transStack().push(painter->transform());
    constexpr double TimeForFile = 20;
    // Inside a running turn or a set budget the time is already shared out, so a nested paint
    // joins it instead of starting a turn of its own.
    if (PaintTurn::running() || Budget::isSet())
        event.routeTo(this);
    else // nobody says how long people wait
        PaintTurn(PaintTurn::Endless, environment && environment->output ? TimeForFile : PaintTurn::TimeAtOnce).run([&] { event.routeTo(this); });
}

void AbstractVisual::paintEvent(VisualPaintEvent *event)
{
    zpt::PainterExt *painter = event->painter();
    zpt::GraphicsStorer state(painter->painter());
    // Replaces the painter's transform instead of adding to it, as the stack holds complete ones.
    painter->setTransform(event->transStack().top());
    doPaint(painter, event->getDrawEnvParam());
}

zpt::PartInfo AbstractVisual::documentPart() const
{
    return {};
}

// Only paint events are taken; the cast relies on that type meaning a VisualPaintEvent.
HRESULT AbstractVisual::visualEvent(VisualEvent *event)
{
    if (event->type() != VisualEvent::Paint)
        return NotHandled;
    paintEvent(static_cast<VisualPaintEvent *>(event));
    return S_OK;
}

// ---- Told by the model ----

void AbstractVisual::beforeChangeModel(AbstractModel *, unsigned)
{
    // The first place counts until the dirty area is collected: what was shown lies there.
    if (m_formerArea.isNull() && visible())
        m_formerArea = transform().mapRect(getDirtyRect(RedrawGeometry));
}

void AbstractVisual::onModelChanged(AbstractModel *, unsigned hint)
{
    using namespace ChangeHint;
    // Changes that can move or resize something. Any other leaves the geometry and its children
    // alone and drops only the cached bounds.
    constexpr unsigned placed = Anchor | Rotation | Flip | Geometry | Structure | TextLayout;
    if (hint & placed)
        markGeometryDirty();
    else
        clearCacheRect();
    markRedrawDirty(hint & placed ? RedrawGeometry : RedrawContent);
}

void AbstractVisual::afterChildModelInserted(AbstractModel *model, int)
{
    // Null when the layer shows nothing of it here.
    if (AbstractVisual *child = model->getVisual(m_context)) {
        child->markGeometryDirty();
        child->markRedrawDirty(RedrawGeometry);
    }
}

void AbstractVisual::afterRemoveChildModel(AbstractModel *model, int)
{
    // Looks without making: a model that leaves needs no new visual, and one never made has left
    // nothing on the screen.
    AbstractVisual *child = madeVisual(model, m_context);
    if (!child)
        return;
    // Starts with the place before any uncollected move, because that is where the child is still
    // seen. A hidden child adds no more than this.
    QRectF area = child->m_formerArea;
    if (child->visible())
        area = united(area, child->transform().mapRect(united(child->m_goneArea, child->getDirtyRect(RedrawGeometry))));
    // Kept by the parent, since the removed child is no longer among those asked when the dirty
    // region is collected. Several removals add up.
    m_goneArea = united(m_goneArea, area);
    reportUp();
}

// ---- DefaultVisual ----

QRectF DefaultVisual::geometry() const
{
    // Reading may lay out first, so callers need not care whether the geometry is dirty.
    updateGeometry();
    return m_geometry;
}

// Called with a finished place, so the dirty mark goes even if nothing changed. It asks for no
// repaint and marks no children; markGeometryDirty() and markRedrawDirty() do that.
void DefaultVisual::setGeometry(const QRectF &geometry)
{
    m_geometryDirty = false;
    if (m_geometry == geometry)
        return;
    m_geometry = geometry;
    clearCacheRect();
}

void DefaultVisual::updateGeometry() const
{
    if (!m_geometryDirty)
        return;
    // Cleared first: the parent may read this geometry while it makes the new one.
    m_geometryDirty = false;
    // The parent is expected to answer through setGeometry(). If it does not, or there is none,
    // the last geometry stays in force.
    if (AbstractVisual *above = getSupVisual())
        above->updateChildGeometry(const_cast<DefaultVisual *>(this));
}

ZavHitTest DefaultVisual::repairResult(ZavHitTest result) const
{
    return withControl(result, this);
}
