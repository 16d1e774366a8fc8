// Groups and whole drawings.
#include "core/base/units.h"
#include "core/drawing/camera.h"
#include "core/drawing/effect_painter.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/relief_painter.h"
#include "core/drawing/shape_visual.h"
#include "core/layer/layer.h"
#include "core/layer/layer_types.h"
#include "core/paint/painter_ext.h"

#include <QHash>

namespace drawing {

namespace {

QHash<int, ShapeTreeFactory::ControlMaker> &controlMakers()
{
    // Made at the first call, so that makers can be registered even while other statics are still
    // being set up.
    static QHash<int, ShapeTreeFactory::ControlMaker> makers;
    return makers;
}

}

// ---- Groups ----

QRectF GroupShapeVisual::calcChildGeometry(const AbstractVisual *child, const QSizeF &size) const
{
    const auto *group = dynamic_cast<const GroupShape *>(getModel());
    const auto *visual = dynamic_cast<const ShapeVisual *>(child);
    const Transform2D *place = visual ? visual->transform2D() : nullptr;
    if (!group || !place)
        return {};
    const QRectF space(group->childOffset(), group->childExtents());
    // From the child space to the size shown: a space 2000 wide in a group 100 wide gives 0.05. A
    // flat space, as around a level line, can't be divided by and falls back to the plain
    // conversion from EMU.
    const double sx = space.width() > 0 ? size.width() / space.width() : 1 / EmuPerTwip;
    const double sy = space.height() > 0 ? size.height() / space.height() : 1 / EmuPerTwip;
    const QRectF stored = place->rect();
    // Only the size is of use here, as the centre of that result is still in the child space. The
    // next line maps the centre: with a space from 500 and a factor of 0.05, 1500 goes to 50.
    const QSizeF shown = calcSubShapeGeometry(stored, sx, sy, place->rotation()).size();
    const QPointF centre((stored.center().x() - space.x()) * sx, (stored.center().y() - space.y()) * sy);
    return { centre - QPointF(shown.width(), shown.height()) / 2, shown };
}

void GroupShapeVisual::updateChildGeometry(AbstractVisual *child)
{
    if (child)
        child->setGeometry(calcChildGeometry(child, geometry().size()));
    else
        DefaultVisual::updateChildGeometry(nullptr);
}

void GroupShapeVisual::updatePosInfo()
{
    auto *group = dynamic_cast<GroupShape *>(getModel());
    if (!group)
        return;
    // From the inside out: the box of an outer group depends on the place that this one has just
    // been given. The climb ends at the first visual above that is no group.
    group->fitToChildren();
    markGeometryDirty();
    if (auto *outer = dynamic_cast<GroupShapeVisual *>(getSupVisual()))
        outer->updatePosInfo();
}

PathItemList GroupShapeVisual::getPaths() const
{
    PainterPathItem item;
    // An area without paint: the path tells where the group is, and the members do the drawing.
    item.fill = item.stroke = false;
    item.path.addRect(rect());
    return { item };
}

void GroupShapeVisual::updateChildInfo(ShapeChangeHint)
{
    // Whatever the hint was, members are told that the change came with others.
    for (AbstractVisual *child : getSubVisuals()) {
        if (auto *shape = dynamic_cast<ShapeVisual *>(child))
            shape->updateChildInfo(ShapeChangeHint::WithOthers);
    }
}

static QRectF boundsOfMembers(const AbstractVisual &group, int flag)
{
    QRectF bounds;
    for (const AbstractVisual *child : group.getSubVisuals()) {
        // Each member answers in its own coordinates, and its transform brings the box into those
        // of the group. Hidden members don't count.
        if (child->visible())
            bounds = united(bounds, child->transform().mapRect(child->boundingRectSelf(flag)));
    }
    return bounds;
}

EffectSource GroupShapeVisual::effectSource(const KDrawingEnvParam &environment) const
{
    EffectSource source;
    source.box = rect();
    source.bounds = boundsOfMembers(*this, 1);
    source.rotation = rotation();
    source.flipH = horizontalFlip();
    source.flipV = verticalFlip();
    // Holds this visual by pointer and the environment by value, so the source must not outlive
    // the visual. Members whose share is Nothing are left out; without a share function all
    // visible ones are painted.
    source.look = [this, environment](QPainter *painter) {
        zpt::PainterExt ext(painter);
        for (AbstractVisual *child : getSubVisuals()) {
            if (child->visible() && !(environment.share && environment.share(child) == PaintShare::Nothing))
                child->paint(&ext, environment);
        }
    };
    return source;
}

/// Members that are painted one by one stand where they stand in the group.
void GroupShapeVisual::onPaintBegin(VisualPaintEvent *event)
{
    const KDrawingEnvParam &environment = event->getDrawEnvParam();
    const QTransform camera = environment.share && environment.share(this) == PaintShare::OnlyWithin ? cameraOfMembers() : QTransform();
    if (camera.isIdentity())
        return;
    // A reference into the stack: the depth is painted with the place as it was, since paintDepth
    // gets the scene itself. Only then is the camera put in front, so that members go through the
    // camera first and the group's place second.
    QTransform &place = event->transStack().top();
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(place);
    paintDepthOfMembers(event->painter()->painter(), environment);
    place = camera * place;
}

void GroupShapeVisual::paintEvent(VisualPaintEvent *event)
{
    // Only diagrams have something behind their shapes.
    if (const FillFetcher ground = coreShape()->hasSmartArt() ? fill() : FillFetcher(); ground.isVisible()) {
        zpt::GraphicsStorer state(event->painter()->painter());
        event->painter()->setTransform(event->transStack().top());
        FillArea area;
        area.rect = rect();
        QPainter *p = event->painter()->painter();
        p->fillRect(rect(), fillBrush(p, ground, area));
    }
    const EffectListFeather effects = this->effects();
    const QTransform camera = cameraOfMembers();
    // Nothing special to do: m_membersPainted stays false, and the members aren't painted here.
    if (!effects.hasVisibleEffect() && camera.isIdentity())
        return;
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setTransform(event->transStack().top());
    QPainter *p = event->painter()->painter();
    if (!camera.isIdentity())
        paintDepthOfMembers(p, event->getDrawEnvParam());
    // Combined with the group's place that was set above, not put in its stead. The depth has to
    // be painted before this, or it would go through the camera twice.
    p->setTransform(camera, true);
    m_membersPainted = true;
    const EffectSource source = effectSource(event->getDrawEnvParam());
    if (!effects.hasVisibleEffect())
        return source.look(p);
    // The order is that of the layers: shadow, glow and reflection lie under the members, the
    // inner shadow on top of them.
    const EffectPainter painter(source, effects);
    painter.paintOuterShadow(p);
    painter.paintGlow(p);
    painter.paintReflection(p);
    painter.paintLook(p);
    if (effects.effects().hasInnerShadow())
        painter.paintInnerShadow(p);
}

/// Their own cameras look straight at them: only that of the group sees their sides.
void GroupShapeVisual::paintDepthOfMembers(QPainter *painter, const KDrawingEnvParam &environment) const
{
    for (const AbstractVisual *child : getSubVisuals()) {
        const auto *member = dynamic_cast<const ShapeVisual *>(child);
        if (!member || !member->visible() || member->shape3DProps().isNull() || (environment.share && environment.share(member) != PaintShare::Whole))
            continue;
        PathItemList items = member->getPaths();
        // Paths go from the member's coordinates to the group's, because all depth is worked out
        // against the group's rectangle and scene.
        for (PainterPathItem &item : items)
            item.path = member->transform().map(item.path);
        paintDepth(painter, items, rect(), member->fill(), member->shape3DProps(), scene3D());
    }
}

QTransform GroupShapeVisual::cameraOfMembers() const
{
    // Without a turn in the scene this is the identity, which the paint methods take as a sign
    // that there is no camera to care for.
    const Scene3D scene = scene3D();
    return has3DRotFlip(scene) ? cameraTransform(scene, rect()) : QTransform();
}

HRESULT GroupShapeVisual::visualEvent(VisualEvent *event)
{
    // Cleared before each event, or an earlier paint would turn the answers to later ones into
    // NotHandled. paintEvent sets it when it has painted the members itself.
    m_membersPainted = false;
    const HRESULT result = ShapeVisual::visualEvent(event);
    return m_membersPainted ? NotHandled : result;
}

QRectF GroupShapeVisual::boundingRectSelf(int flag) const
{
    // Each level asks those below once: groups in groups would ask millions of times.
    const EffectListFeather effects = this->effects();
    const bool hasEffects = flag && effects.hasVisibleEffect();
    // The source already holds the members' bounds, so they are taken from there. Asking twice at
    // each of 20 nested levels would reach the innermost 1,048,576 times.
    const EffectSource source = hasEffects ? effectSource({}) : EffectSource();
    QRectF bounds = hasEffects ? source.bounds : boundsOfMembers(*this, flag);
    if (flag && coreShape()->hasSmartArt() && fill().isVisible())
        bounds = united(bounds, rect());
    if (hasEffects)
        bounds = united(bounds, EffectPainter(source, effects).bounds());
    // Effects are painted through the camera, so their bounds have to go through it too.
    return cameraOfMembers().mapRect(bounds);
}

// ---- Drawings ----

void ShapeTreeVisual::updateChildGeometry(AbstractVisual *child)
{
    if (!child) {
        DefaultVisual::updateChildGeometry(nullptr);
        return;
    }
    const auto *shape = dynamic_cast<const ShapeVisual *>(child);
    const Transform2D *place = shape ? shape->transform2D() : nullptr;
    if (!place) {
        child->setGeometry({});
        return;
    }
    // A drawing has no child space to stretch: places only change from EMU to twips.
    const QRectF rect = place->rect();
    child->setGeometry({ rect.topLeft() / EmuPerTwip, rect.size() / EmuPerTwip });
}

void ShapeTreeVisual::adjustShapeAnchor(AbstractShape *shape, int left, int top, int right, int bottom)
{
    if (auto *visual = shape ? dynamic_cast<ShapeVisual *>(shape->getVisual(getContext())) : nullptr)
        visual->setAnchorRect(QRectF(left, top, right - left, bottom - top));
}

void ShapeTreeFactory::setControlMaker(int layerType, ControlMaker maker)
{
    // A second maker for the same layer type replaces the first.
    controlMakers().insert(layerType, maker);
}

AbstractVisual *ShapeTreeFactory::createNormalVisual(AbstractModel *model, AbstractContext *context)
{
    const auto *shape = dynamic_cast<const AbstractShape *>(model);
    if (!shape)
        return nullptr;
    // Asked before the group test, so a model with a layer of its own becomes a whole drawing even
    // if it calls itself a group.
    if (model->ownLayer())
        return new ShapeTreeVisual(context);
    return shape->isGroupShape() ? new GroupShapeVisual(context) : new ShapeVisual(context);
}

AbstractLayerControl *ShapeTreeFactory::createLayerControl(AbstractLayer *layer, AbstractContext *context)
{
    // A type that nobody registered gives a null maker, and so no control.
    const ControlMaker maker = layer ? controlMakers().value(layer->getLayerType()) : nullptr;
    return maker ? maker(layer, context) : nullptr;
}

}
