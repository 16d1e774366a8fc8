/*
 * Turns one model shape into what a layer shows: its look, its place, its painting and its hits.
 * The look is asked from the model each time, with overrides before the shape's own values and the
 * theme entry of its style behind them. Painting runs from visualEvent through paintEvent to
 * SingleVisualRenderer. The text either goes along as a service or is left to its own visual, and
 * m_contentPainted carries that choice back. Setters announce a change, write the model in EMU and
 * finish with placed(), while this side counts in twips. Paths and bounds are cached; bounds stay
 * until clearCacheRect().
 */
#include "core/drawing/shape_visual.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/effect_painter.h"
#include "core/drawing/file_description.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/ink.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/paint/document_structure.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"

#include <QPainter>

#include <cmath>

namespace drawing {

namespace {

/// Lines are hit a few pixels beside them.
constexpr double HitPixels = 8;
constexpr double SiteSpace = 21600;

// Stands in for the paths of a shape without geometry; the item keeps the default fill and stroke
// flags of PainterPathItem.
PathItemList rectangle(const QRectF &rect)
{
    PainterPathItem item;
    item.path.addRect(rect);
    return { item };
}

}

/// The text of a shape, in the shape's coordinates.
class ShapeVisual::TextService : public IDrawingService {
public:
    // The owner holds this service in a unique_ptr, so the plain pointer back is valid for as long
    // as the service lives.
    explicit TextService(const ShapeVisual *owner)
        : m_owner(owner)
    {
    }
    // Expects a painter that is already in the shape's coordinates: the text's transform is
    // combined with the current one. Nothing is restored afterwards, so the caller has to save the
    // painter's state.
    void drawService(QPainter *painter, const KDrawingEnvParam &environment) override
    {
        painter->setTransform(m_owner->textVisual()->transform(), true);
        service()->drawService(painter, environment);
    }
    // For turned text this is the upright rectangle around it, while serviceOutline() maps the
    // exact form.
    QRectF serviceBound() const override
    {
        return m_owner->textVisual()->transform().mapRect(service()->serviceBound());
    }
    QPainterPath serviceOutline() const override
    {
        return m_owner->textVisual()->transform().map(service()->serviceOutline());
    }
    // Must hold before any of the methods above is called, because they use the text visual and
    // its service without testing either.
    bool isUsable() const { return m_owner->textVisual() && service(); }

private:
    // Looked up at each call instead of being stored, so a text visual that has been replaced
    // leaves no dangling pointer here.
    IDrawingService *service() const { return dynamic_cast<IDrawingService *>(m_owner->textVisual()); }
    const ShapeVisual *m_owner;
};

// Null also when the active visual is of another class.
ShapeVisual *AbstractShape::getActiveShapeVisual()
{
    return dynamic_cast<ShapeVisual *>(getActiveVisual());
}

ShapeVisual::ShapeVisual(AbstractContext *context)
    : DefaultVisual(context)
    , m_textService(std::make_unique<TextService>(this))
{
}

// Defined here because TextService is complete only in this file, and unique_ptr needs the
// complete type to delete it.
ShapeVisual::~ShapeVisual() = default;

// The cast is unchecked, so the model of this visual has to be an AbstractShape. A missing model
// gives null, which most callers test for.
AbstractShape *ShapeVisual::coreShape() const
{
    return static_cast<AbstractShape *>(getModel());
}

bool ShapeVisual::isHidden() const
{
    return coreShape() && coreShape()->isHidden();
}

bool ShapeVisual::visible() const
{
    return DefaultVisual::visible() && coreShape() && !isHidden();
}

// ---- What is seen ----

IThemeAgent *ShapeVisual::theme() const
{
    // The theme of the context goes before that of the shape, so the same shape can take other
    // colours in another context.
    IThemeAgent *agent = getContext() ? getContext()->getTheme() : nullptr;
    return agent || !coreShape() ? agent : coreShape()->themeAgent();
}

SchemeColorInterpreter ShapeVisual::colorScheme() const
{
    IThemeAgent *agent = theme();
    return agent ? agent->colorInterpreter() : SchemeColorInterpreter();
}

Geometry2D ShapeVisual::geometry2D() const
{
    return coreShape() ? coreShape()->geometry2D() : Geometry2D();
}

// Null means neither turned nor mirrored; callers test for it instead of getting an identity.
const Transform2D *ShapeVisual::transform2D() const
{
    return coreShape() && coreShape()->hasTransform2D() ? coreShape()->transform2D() : nullptr;
}

double ShapeVisual::rotation() const
{
    // One walk outwards: each group turns, and a mirrored one turns what is in it the other way.
    double all = 0;
    for (const ShapeVisual *visual = this; visual; visual = visual->groupAround()) {
        const Transform2D *place = visual->transform2D();
        if (!place)
            continue;
        // Mirroring in one direction reverses the sense of turning, in both it equals a half turn
        // and keeps it. A shape at 30 degrees in a group that is mirrored once and turned by 10
        // gives -30 + 10 = -20. The shape's own mirroring does not count here.
        if (visual != this && place->horizontalFlipped() != place->verticalFlipped())
            all = -all;
        all += place->rotation().degree();
    }
    return all;
}

bool ShapeVisual::horizontalFlip() const
{
    const Transform2D *place = transform2D();
    const ShapeVisual *group = groupAround();
    // Two mirrorings cancel out: a flipped shape in a flipped group is seen unflipped. The group's
    // call goes on outwards, so nested groups are counted too.
    return (place && place->horizontalFlipped()) != (group && group->horizontalFlip());
}

bool ShapeVisual::verticalFlip() const
{
    const Transform2D *place = transform2D();
    const ShapeVisual *group = groupAround();
    return (place && place->verticalFlipped()) != (group && group->verticalFlip());
}

QRectF ShapeVisual::textRect() const
{
    // The geometry calculates in EMU, so the size goes in as EMU and the last factor brings the
    // result back to twips.
    return geometry2D().textRect(rect().size() * EmuPerTwip, {}, 1 / EmuPerTwip);
}

PathItemList ShapeVisual::getPaths() const
{
    const Geometry2D geometry = geometry2D();
    const QSizeF size = rect().size();
    // Returned before the cache is touched, since there is no geometry data to compare with.
    if (geometry.isNull())
        return rectangle({ QPointF(), size });
    // A changed geometry never keeps its data, since this visual holds on to the old ones.
    if (m_pathsOf.constData() != geometry.constData() || m_pathSize != size) {
        m_paths = geometry.paths(size * EmuPerTwip, {}, 1 / EmuPerTwip);
        m_pathsOf = geometry;
        m_pathSize = size;
    }
    return m_paths;
}

const GroupShapeVisual *ShapeVisual::groupAround() const
{
    return dynamic_cast<const GroupShapeVisual *>(getSupVisual());
}

const ShapeVisual *ShapeVisual::backgroundOfFill() const
{
    const auto *background = dynamic_cast<const ShapeVisual *>(getBackgroundVisual());
    // The background gets null for itself. Without this, fill() and fillArea() would call
    // themselves without end on a background that is filled with the background.
    return background != this ? background : nullptr;
}

// fill() and fillArea() both ask here, so that the colours and the area they are spread over come
// from the same visual.
static bool showsBackground(const AbstractShape *shape)
{
    return shape->isBackgroundFillUsed() || shape->fill().type() == FillBackground;
}

FillFetcher ShapeVisual::fill() const
{
    const AbstractShape *shape = coreShape();
    const SchemeColorInterpreter scheme = colorScheme();
    // An override wins before the model is looked at, so it works even without a shape.
    if (hasFillOverride())
        return { scheme, m_fillOverride };
    if (!shape)
        return {};
    if (showsBackground(shape)) {
        const ShapeVisual *background = backgroundOfFill();
        return background ? background->fill() : FillFetcher(FillNone);
    }
    const Fill own = shape->fill();
    if (own.type() == FillGroup) {
        // A group whose own fill is FillGroup asks the next group out in the same way. Where no
        // group is left, nothing is filled.
        const GroupShapeVisual *group = groupAround();
        return group ? group->fill() : FillFetcher(FillNone);
    }
    // Index 0 stands for no theme fill. A picture fill gets 0 as well, so the theme adds nothing
    // to it.
    const unsigned index = own.type() != FillPicture && shape->hasStyle() ? shape->style().fillIndex().value_or(0) : 0;
    if (!index || !theme())
        return { scheme, own };
    // The theme's fill goes along as a second source. Its placeholder colour is replaced by the
    // one the style names, so one theme entry can serve shapes of different colours.
    return { scheme, own, FillFetcher(scheme.withPhColor(shape->style().fillRefColor()), theme()->fillAt(int(index))) };
}

OutlineFetcher ShapeVisual::outline() const
{
    const AbstractShape *shape = coreShape();
    const SchemeColorInterpreter scheme = colorScheme();
    if (hasOutlineOverride())
        return { scheme, m_outlineOverride };
    if (!shape)
        return {};
    // Works as in fill(), but a line takes nothing from the background or from a group.
    const unsigned index = shape->hasStyle() ? shape->style().lineIndex().value_or(0) : 0;
    if (!index || !theme())
        return { scheme, shape->outline() };
    return { scheme, shape->outline(),
        OutlineFetcher(scheme.withPhColor(shape->style().lineRefColor()), theme()->lineAt(int(index))) };
}

EffectListFeather ShapeVisual::effects() const
{
    const AbstractShape *shape = coreShape();
    if (!shape)
        return {};
    const EffectList own = shape->effects();
    // Effects are one or the other, not merged: any own list that is not null keeps the theme's
    // out entirely.
    const unsigned index = own.isNull() && shape->hasStyle() ? shape->style().effectsIndex().value_or(0) : 0;
    if (!index || !theme())
        return { own, colorScheme() };
    return { theme()->effectAt(int(index)), colorScheme().withPhColor(shape->style().effectsRefColor()) };
}

EffectList ShapeVisual::effectsDataWithFollow() const
{
    return effects().effects();
}

Scene3D ShapeVisual::scene3D() const
{
    const AbstractShape *shape = coreShape();
    if (!shape)
        return {};
    const Scene3D own = shape->scene3D();
    // The effects index is right here and in shape3DProps(): one effect style of a theme holds the
    // effects, the scene and the body together.
    const unsigned index = own.isNull() && shape->hasStyle() ? shape->style().effectsIndex().value_or(0) : 0;
    return index && theme() ? theme()->scene3dAt(int(index)) : own;
}

Shape3D ShapeVisual::shape3DProps() const
{
    const AbstractShape *shape = coreShape();
    if (!shape)
        return {};
    const Shape3D own = shape->shape3D();
    const unsigned index = own.isNull() && shape->hasStyle() ? shape->style().effectsIndex().value_or(0) : 0;
    return index && theme() ? theme()->shape3dAt(int(index)) : own;
}

BlipFillFetcher ShapeVisual::blipFill() const
{
    const AbstractShape *shape = coreShape();
    return shape && shape->hasPictureProp() ? BlipFillFetcher(FillFetcher(colorScheme(), shape->picture()))
                                            : BlipFillFetcher();
}

FillArea ShapeVisual::fillArea() const
{
    FillArea area = DefaultRenderModel::fillArea();
    const AbstractShape *shape = coreShape();
    // An override is spread over the shape itself, just as fill() gives it before it looks at
    // background or group.
    if (!shape || hasFillOverride())
        return area;
    const ShapeVisual *owner = nullptr;
    if (showsBackground(shape))
        owner = backgroundOfFill();
    else if (shape->fill().type() == FillGroup)
        owner = groupAround();
    if (!owner)
        return area;
    area = owner->fillArea();
    // Read from left to right: from the owner to the view, then from the view back into this
    // shape. With the owner at x = 100 and this shape at x = 300, the owner's origin lands at
    // -200, so a gradient of the group runs on across its members.
    area.transform = area.transform * owner->calcTransFromCurrent2View() * calcTransFromCurrent2View().inverted();
    return area;
}

// ---- What it contains ----

AbstractVisual *ShapeVisual::textVisual() const
{
    if (coreShape())
        coreShape()->textFrame(); // prompts of empty placeholders come only when somebody asks
    // Needs a model, which is not tested here. The first text frame among the children is taken,
    // and its visual is the one for this context.
    for (AbstractModel *child : getModel()->children()) {
        if (child->getModelType() == ModelType::TextFrame)
            return child->getVisual(getContext());
    }
    return nullptr;
}

AbstractVisual *ShapeVisual::graphicVisual() const
{
    AbstractModel *content = coreShape() ? coreShape()->getGraphicData() : nullptr;
    return content ? content->getVisual(getContext()) : nullptr;
}

AbstractTextframeVisual *ShapeVisual::textFrameVisual() const
{
    auto *render = getModel() ? dynamic_cast<ITextFrameRender *>(textVisual()) : nullptr;
    return render ? render->getTextFrameVisual() : nullptr;
}

// Decides from the look alone whether the text has to be drawn together with the shape, because 3D
// or an effect must take hold of its letters too.
bool ShapeVisual::_needServiceOfChild(const KDrawingEnvParam &) const
{
    if (has3DRotFlip(scene3D()))
        return true;
    const EffectListFeather effects = this->effects();
    if (!effects.hasVisibleEffect())
        return false;
    // A shape with a body throws the shadow, not its text; mirrors take all there is. Text has no soft edges.
    EffectList list = effects.effects();
    list.removeSoftEdges();
    if (!list.hasVisibleEffect(true))
        return false;
    // A plain shadow on a filled shape leaves the text to its own visual. The same shadow on a
    // shape without fill and picture needs the letters, as they are then part of what throws it.
    return list.hasReflection() || EffectPainter::changesLook(list) || (!fill().isVisible() && !blipFill().isVisible());
}

bool ShapeVisual::needServiceOfChild(const KDrawingEnvParam &environment) const
{
    AbstractVisual *text = getModel() ? textVisual() : nullptr;
    // The order matters: isUsable() comes after the null test and keeps the use of serviceBound()
    // below valid.
    if (!text || !text->visible() || !_needServiceOfChild(environment) || !m_textService->isUsable())
        return false;
    if (environment.share && environment.share(text) == PaintShare::Nothing)
        return false;
    const auto *render = dynamic_cast<const ITextFrameRender *>(text);
    // Text that is being edited stays with its own visual, and empty text is not worth a service.
    return (!render || !render->isRenderTextEditState()) && !m_textService->serviceBound().isEmpty();
}

IDrawingService *ShapeVisual::contentService(const KDrawingEnvParam &environment) const
{
    // The service still belongs to this visual, so the caller must not delete it. Null means that
    // the text paints itself.
    return needServiceOfChild(environment) ? m_textService.get() : nullptr;
}

// ---- Place ----

QRectF ShapeVisual::getAnchorRect() const
{
    const QRectF own = geometry();
    const auto *group = dynamic_cast<const GroupShapeVisual *>(getSupVisual());
    if (!group)
        return own;
    // Only the centre goes through the group's transform; width and height stay those of the
    // unturned shape. With 100 by 50 and a centre that lands at (400, 300), the result starts at
    // (350, 275). It is not the box around a turned shape.
    const QPointF centre = group->calcTransFromCurrent2Layer().map(own.center());
    return { centre - QPointF(own.width(), own.height()) / 2, own.size() };
}

// Second half of a change that notifyModelChanging() opened with the same hint. The geometry is
// marked first, so that whoever reacts to the notice reads the new place; connectors follow last.
// The shape must exist.
void ShapeVisual::placed(unsigned hint)
{
    AbstractShape *shape = coreShape();
    markGeometryDirty();
    shape->notifyModelChanged(hint);
    ShapeTree *tree = shape->shapeTree();
    if (tree && !tree->connectors().empty())
        KConnectHelper2::UpdateAllConnections(shape);
}

void ShapeVisual::setAnchorRect(const QRectF &rect)
{
    AbstractShape *shape = coreShape();
    if (!shape)
        return;
    // Members of a group branch off before the notice, because setChildShapeLayerRect() sends its
    // own pair of notices.
    if (shape->isChildShape()) {
        setChildShapeLayerRect(rect);
        return;
    }
    // Has to come before the first write, while the model still holds the old place.
    shape->notifyModelChanging(ChangeHint::Anchor);
    setShapeOffsetData(rect.topLeft());
    setShapeSizeData(rect.size());
    placed(ChangeHint::Anchor);
}

void ShapeVisual::setAnchorOffset(const QPointF &offset)
{
    AbstractShape *shape = coreShape();
    if (!shape)
        return;
    if (shape->isChildShape()) {
        setChildShapeLayerOffset(offset);
        return;
    }
    shape->notifyModelChanging(ChangeHint::Position);
    setShapeOffsetData(offset);
    placed(ChangeHint::Position);
}

void ShapeVisual::setAnchorSize(const QSizeF &size)
{
    AbstractShape *shape = coreShape();
    if (!shape)
        return;
    if (shape->isChildShape()) {
        setChildShapeLayerSize(size);
        return;
    }
    shape->notifyModelChanging(ChangeHint::Size);
    setShapeSizeData(size);
    placed(ChangeHint::Size);
}

// Writes without any notice; the caller has to put notifyModelChanging() before it and placed()
// after it. The same holds for setShapeSizeData().
void ShapeVisual::setShapeOffsetData(const QPointF &offset)
{
    coreShape()->setOffset(offset * EmuPerTwip);
    markGeometryDirty();
}

void ShapeVisual::setShapeSizeData(const QSizeF &size)
{
    coreShape()->setExtents(size * EmuPerTwip);
    markGeometryDirty();
}

// The way back from getAnchorRect(): takes a rectangle of the layer and stores it in the child
// space of the group. Without a group around, nothing changes.
void ShapeVisual::setChildShapeLayerRect(const QRectF &rect)
{
    AbstractShape *shape = coreShape();
    auto *group = dynamic_cast<GroupShapeVisual *>(getSupVisual());
    const auto *space = group ? static_cast<const GroupShape *>(group->coreShape()) : nullptr;
    if (!space)
        return;
    // Into the group's coordinates, then from the group's size to that of its child space.
    const QPointF centre = group->calcTransFromCurrent2Layer().inverted().map(rect.center());
    const QSizeF seen = group->rect().size(), stored = space->childExtents();
    // EMU of child space for each twip that is seen. A child space 1270000 wide in a group 2000
    // twips wide gives 635; once the group is stretched to 4000, it gives 317.5. A group without
    // width or height would divide by zero, so it gets the plain unit factor.
    const double sx = seen.width() > 0 ? stored.width() / seen.width() : EmuPerTwip;
    const double sy = seen.height() > 0 ? stored.height() / seen.height() : EmuPerTwip;
    const QRectF about(centre - QPointF(rect.width(), rect.height()) / 2, rect.size());
    // The two factors belong to the axes of the group, not to those of a turned shape, hence the
    // rotation goes along.
    const QSizeF size = calcSubShapeGeometry(about, sx, sy, shape->rotation()).size();
    // The centre is the fixed point: it is scaled and shifted by the child offset, and the corner
    // is then derived from it with the new size. With an offset of 10000, a centre at 500 and a
    // factor of 635, the middle is 327500.
    const QPointF middle(space->childOffset().x() + centre.x() * sx, space->childOffset().y() + centre.y() * sy);

    shape->notifyModelChanging(ChangeHint::Anchor);
    shape->setOffset(middle - QPointF(size.width(), size.height()) / 2);
    shape->setExtents(size);
    placed(ChangeHint::Anchor);
    // Comes last, when the member's new place is stored and announced.
    group->updatePosInfo();
}

void ShapeVisual::setChildShapeLayerOffset(const QPointF &offset)
{
    // Passes through the whole rectangle, so a member announces ChangeHint::Anchor even if only
    // its position or size changes.
    setChildShapeLayerRect({ offset, getAnchorRect().size() });
}

void ShapeVisual::setChildShapeLayerSize(const QSizeF &size)
{
    setChildShapeLayerRect({ getAnchorRect().topLeft(), size });
}

// ---- Painting ----

void ShapeVisual::paintEvent(VisualPaintEvent *event)
{
    if (!coreShape())
        return;
    zpt::PainterExt *painter = event->painter();
    // There all words are black: a photo or hatch below them would hide them.
    if (coreShape()->isBackground() && (fill().type() == FillPicture || fill().type() == FillPattern) && zpt::isBlackAndWhite(painter->painter()))
        return;
    zpt::GraphicsStorer state(painter->painter());
    // Replaces the painter's transform instead of adding to it, so the result does not depend on
    // what was painted before.
    painter->setTransform(event->transStack().top());
    // Ink takes the place of fill, line and effects. Leaving here does not set m_contentPainted,
    // so text beside the ink remains with its own visual.
    if (coreShape()->hasInk() && drawInk(painter, 0, rect().size()))
        return;
    const KDrawingEnvParam &environment = event->getDrawEnvParam();
    SingleVisualRenderer(this, event->transStack(), environment).draw(painter);
    // Asked with the same environment that the renderer got, so that both come to the same answer
    // about the text.
    m_contentPainted = needServiceOfChild(environment);
}

HRESULT ShapeVisual::visualEvent(VisualEvent *event)
{
    // A visual that decides against painting itself leaves its text to the text's own visual.
    m_contentPainted = false;
    const HRESULT result = DefaultVisual::visualEvent(event);
    return m_contentPainted ? NotHandled : result;
}

HRESULT ShapeVisual::drawSingleVisualRubber(VisualEvent *event, ShapeVisual *rubber)
{
    auto *paint = dynamic_cast<VisualPaintEvent *>(event);
    if (!paint || !rubber || !paint->getDrawEnvParam().rubber)
        return NotHandled;
    // A group has no look of its own.
    for (AbstractVisual *child : rubber->isGroupVisual() ? rubber->getSubVisuals() : QList<AbstractVisual *>()) {
        auto *member = dynamic_cast<ShapeVisual *>(child);
        // leave() belongs only to an enter() that succeeded; a member that refuses is skipped
        // without it.
        if (!member || paint->enter(member) != S_OK)
            continue;
        member->drawSingleVisualRubber(paint, member);
        paint->leave(member);
    }
    // Returns before the opacity is set: each member has come through here itself and set its own.
    if (rubber->isGroupVisual())
        return S_OK;
    zpt::GraphicsStorer state(event->painter()->painter());
    event->painter()->setOpacity(0.5);
    rubber->paintEvent(paint);
    // Without this test, text that went along with the look would be laid over itself a second
    // time.
    if (!rubber->m_contentPainted)
        rubber->drawTextRubber(paint);
    return S_OK;
}

void ShapeVisual::drawTextRubber(VisualPaintEvent *event)
{
    // Takes in all sub visuals, whatever the name of the variable says, so graphic content is
    // routed here as well.
    for (AbstractVisual *text : getSubVisuals()) {
        if (event->enter(text) != S_OK)
            continue;
        event->routeTo(text);
        event->leave(text);
    }
}

bool ShapeVisual::drawInk(zpt::PainterExt *painter, int, const QSizeF &size) const
{
    if (!coreShape() || !coreShape()->hasInk())
        return false;
    const ink::Ink ink = coreShape()->ink();
    const QSizeF drawn = ink.extents();
    // Stretches the ink from its own extents to the size of the shape. A level stroke has no
    // height to divide by; its coordinates then count as EMU.
    const double sx = drawn.width() > 0 ? size.width() / drawn.width() : 1 / EmuPerTwip;
    const double sy = drawn.height() > 0 ? size.height() / drawn.height() : 1 / EmuPerTwip;
    const QColor color = ink.color().toRgb(colorScheme());
    constexpr double Widest = 100000; // twips; no slide is larger
    const double width = qMin(ink.getLineWidthBy(ink::Emu) / EmuPerTwip, Widest);
    zpt::GraphicsStorer state(painter->painter());
    // A marker shines on dark slides, too.
    constexpr double OfMarker = 0.5, AreaOfStep = 1000, LargestArea = 1e7;
    constexpr int Piece = 3;
    // Device pixels for each unit of length: an enlargement by 2 has the determinant 4 and gives
    // 2. Only the budget below uses it.
    const double scale = std::sqrt(std::fabs(painter->painter()->combinedTransform().determinant()));
    // Multiplied with what the painter has, so the half opacity of a rubber is kept: a full marker
    // then comes to 0.5 * 0.5 = 0.25.
    painter->setOpacity(painter->painter()->opacity() * qBound(0.0, ink.getTransparency(), ink.isHighlighter() ? OfMarker : 1.0));
    QPen pen(color.isValid() ? color : QColor(Qt::black), width, Qt::SolidLine, ink.isHighlighter() ? Qt::FlatCap : Qt::RoundCap, Qt::RoundJoin);
    for (const ink::Trace &trace : ink.traces()) {
        QPolygonF line;
        for (const ink::InkPoint &point : trace)
            line.append({ point.pos.x() * sx, point.pos.y() * sy });
        // With the same width all along, the trace is stroked as one path. Transparent ink then
        // does not darken at its joints, as separate pieces that overlap would.
        const bool even = std::all_of(trace.begin(), trace.end(), [](const auto &p) { return p.pressure == 1; });
        // A line needs two ends, so a single point gets a second one right beside it.
        if (line.size() == 1)
            line.append(line.first() + QPointF(0.1, 0)); // a dot
        if (even) {
            QPainterPath path;
            path.addPolygon(line);
            if (const zpt::EdgesInTime edges(painter->painter(), path); !edges.isTooMuch())
                painter->strokePath(path, pen);
            continue;
        }
        // Each piece has the width that the hand gave it.
        for (int i = 1; i < line.size(); ++i) {
            // The mean of both ends: 0.4 and 0.8 give 0.6 of the width. A dot has two points in
            // the line but one in the trace, so the index must be held back.
            const double pressure = (trace[i - 1].pressure + trace[qMin(i, trace.size() - 1)].pressure) / 2;
            // Even without pressure a tenth of the width remains, so no piece vanishes.
            pen.setWidthF(width * qBound(0.1, pressure, 1.0));
            // The price grows with the painted area in pixels: width 10, length 100 and scale 2
            // make 4000, which costs 3 + 4 = 7. The area is capped before it becomes an integer.
            // When the budget is used up, the ink counts as drawn, so paintEvent() does not start
            // on another look.
            if (!Budget::take(Piece + int64_t(qMin(pen.widthF() * QLineF(line[i - 1], line[i]).length() * scale * scale, LargestArea) / AreaOfStep)))
                return true;
            painter->setPen(pen);
            painter->painter()->drawLine(line[i - 1], line[i]);
        }
    }
    return true;
}

// Sets no transform, so the painter must already be in the rubber's coordinates.
bool ShapeVisual::drawInkRubber(zpt::PainterExt *painter, ShapeVisual *rubber, int inkContext) const
{
    zpt::GraphicsStorer state(painter->painter());
    painter->setOpacity(0.5);
    return rubber && rubber->drawInk(painter, inkContext, rubber->rect().size());
}

void ShapeVisual::drawService(QPainter *painter, const KDrawingEnvParam &environment)
{
    zpt::PainterExt ext(painter);
    renderSelf(&ext, &environment);
}

QPainterPath ShapeVisual::serviceOutline() const
{
    QPainterPath all;
    // Body and line overlap along the edge. With the odd-even rule that strip would become a hole.
    all.setFillRule(Qt::WindingFill);
    const bool filled = fill().isVisible() || blipFill().isVisible();
    const OutlineFetcher line = outline();
    for (const PainterPathItem &item : getPaths()) {
        if (filled && item.fill)
            all.addPath(item.path);
        if (item.stroke && line.isVisible())
            all.addPath(outlineArea(item.path, line));
    }
    return all;
}

// ---- Geometry and hits ----

QTransform ShapeVisual::transformSpecific(int parts) const
{
    const QRectF place = geometry();
    const QPointF half(place.width() / 2, place.height() / 2);
    const Transform2D *own = transform2D();
    QTransform t;
    // Turning belongs to TransformMove: without that part the shape stays in its own rectangle,
    // unturned and at most mirrored.
    if (parts & TransformMove) {
        t.translate(place.center().x(), place.center().y());
        t.rotate(own ? own->rotation().degree() : 0);
    } else {
        t.translate(half.x(), half.y());
    }
    if (own && parts & TransformFlip)
        t.scale(own->horizontalFlipped() ? -1 : 1, own->verticalFlipped() ? -1 : 1);
    // Qt applies the last step first: to the centre, mirror, turn, then move. For 200 by 100 at
    // (50, 20), mirrored horizontally, the corner (0, 0) goes to (-100, -50), to (100, -50) and
    // ends at (250, 20), the right upper corner.
    t.translate(-half.x(), -half.y());
    return t;
}

QRectF ShapeVisual::boundingRectSelf(int flag) const
{
    if (coreShape() && coreShape()->hasInk()) {
        // Points of the ink may lie right on the edge, where half the pen's width reaches beyond
        // it. This result is not cached.
        const double half = coreShape()->ink().getLineWidthBy(ink::Emu) / EmuPerTwip / 2;
        return rect().adjusted(-half, -half, half, half);
    }
    // Bounds with and without the flag differ, so each has its own place in the cache.
    const int which = flag ? 1 : 0;
    if (!m_boundsKnown[which]) {
        auto *self = const_cast<ShapeVisual *>(this);
        m_bounds[which] = SingleVisualRenderer(self, {}).getBoundary(RenderEverything, flag);
        // Text that belongs to the look changes without telling the shape.
        m_boundsKnown[which] = !needServiceOfChild({});
    }
    return m_bounds[which];
}

void ShapeVisual::clearCacheRect()
{
    DefaultVisual::clearCacheRect();
    m_boundsKnown[0] = m_boundsKnown[1] = false;
}

void ShapeVisual::onModelChanged(AbstractModel *model, unsigned hint)
{
    // Comes before the base class passes the change on, so that nobody is given old bounds in the
    // meantime.
    clearCacheRect();
    DefaultVisual::onModelChanged(model, hint);
    // Text depends on the shape around it: on its theme, its fill, and on what both of them follow. Of a new size it
    // hears by its geometry.
    constexpr unsigned matters = ChangeHint::Theme | ChangeHint::Text | ChangeHint::TextLayout | ChangeHint::Fill;
    if (!(hint & matters))
        return;
    for (AbstractVisual *child : existingSubVisuals()) {
        if (child->getModel()->getModelType() == ModelType::TextFrame)
            child->onModelChanged(child->getModel(), hint);
    }
}

zpt::PartInfo ShapeVisual::documentPart() const
{
    const AbstractShape *shape = coreShape();
    if (!shape || shape->isBackground())
        return { zpt::PartKind::Decoration };
    // Tables and charts are not reduced to a figure, even if they have a description.
    const bool saysMore = shape->hasTable() || shape->hasChart(); // by itself
    const bool isDescribed = !saysMore && !shape->description().isEmpty() && !isDescribedByFile(*shape);
    return isDescribed ? zpt::PartInfo { zpt::PartKind::Figure, shape->description() } : zpt::PartInfo();
}

void ShapeVisual::updateChildGeometry(AbstractVisual *child)
{
    // A call without a child goes to the base class as it is.
    if (!child) {
        DefaultVisual::updateChildGeometry(nullptr);
        return;
    }
    const AbstractModel *model = child->getModel();
    // Text gets the text area of the geometry, other content the full size of the shape.
    child->setGeometry(model && model->getModelType() == ModelType::TextFrame ? textRect() : rect());
}

// Tells whether the inside counts as a hit or only the edge. Graphics, media and controls fill
// their place even where the shape has no fill.
bool ShapeVisual::needHitTestGeomerty(const QPointF &) const
{
    const AbstractShape *shape = coreShape();
    return fill().isVisible() || blipFill().isVisible()
        || (shape && (shape->hasGraphicData() || shape->hasMedia() || shape->control()));
}

// Tells whether a hit on the content goes before one on the shape itself; hitTest() asks this.
bool ShapeVisual::needInnerHittest(bool) const
{
    return coreShape() && (coreShape()->isTextBox() || coreShape()->hasGraphicData());
}

double ShapeVisual::hitReach() const
{
    const double scale = std::sqrt(std::fabs(calcTransFromCurrent2Device().determinant()));
    // Eight pixels in the shape's units: 4 at an enlargement of 2. The lower limit avoids a
    // division by zero and keeps the reach at 8000 or less.
    return HitPixels / qMax(scale, 1e-3);
}

ZavHitTest ShapeVisual::hitTestSelf(const QPointF &point, bool)
{
    AbstractShape *shape = coreShape();
    if (!shape)
        return {};
    ZavHitTest hit { HitShapeBody, HitShape, static_cast<IKShape *>(shape), getLayerControl() };
    const double reach = hitReach();
    // People work on what they circled.
    if (shape->hasInk())
        return shape->ink().isNear(point, rect().size(), shape->ink().getLineWidthBy(ink::Emu) / EmuPerTwip / 2 + reach) ? hit : ZavHitTest();
    const bool whole = needHitTestGeomerty(point);
    const OutlineFetcher line = outline();
    for (const PainterPathItem &item : getPaths()) {
        if (whole && (item.fill || !item.stroke) && item.path.contains(point))
            return hit;
        // A shape without fill and line is still found at its edge.
        if (item.stroke && item.path.controlPointRect().adjusted(-reach, -reach, reach, reach).contains(point)
            && isOnOutline(point, item.path, line, reach))
            return hit;
    }
    return {};
}

ZavHitTest ShapeVisual::hitTestInnerLayer(const QPointF &point, bool)
{
    const QList<AbstractVisual *> children = getHittestSubVisuals();
    // From the last child to the first, so that of two overlapping children the later one is
    // found.
    for (int i = children.size() - 1; i >= 0; --i) {
        const QPointF inside = children[i]->mapFromParent(point);
        const ZavHitTest hit = children[i]->hitTest(inside.x(), inside.y());
        if (!hit.isEmpty())
            return hit;
    }
    return {};
}

/// Level and upright lines have no room in them. Letters may stand beside their shape, and contents may have places there that are theirs, such as those that select
/// the rows of a table.
QRectF ShapeVisual::boundingRect4HitTest() const
{
    const double reach = hitReach();
    QRectF all = DefaultVisual::boundingRect4HitTest().adjusted(-reach, -reach, reach, reach);
    for (const AbstractVisual *child : getHittestSubVisuals()) {
        // Graphic content can make the area larger only while the shape is selected; other
        // children do so at any time.
        if (child != graphicVisual() || isSelected())
            all |= child->transform().mapRect(child->boundingRect4HitTest());
    }
    return all;
}

ZavHitTest ShapeVisual::hitTest(double x, double y)
{
    const QPointF point(x, y);
    if (!isNeedHitTest(point))
        return {};
    // The content is asked first in any case, since its answer is needed twice: as the result for
    // text boxes and graphics, and below as a sign that the text was hit.
    const ZavHitTest inner = hitTestInnerLayer(point);
    if (!inner.isEmpty() && needInnerHittest(false))
        return inner;
    ZavHitTest own = hitTestSelf(point);
    // Text is part of its shape, also where the shape has no fill.
    if (own.isEmpty() && !inner.isEmpty())
        own = { HitShapeBody, HitShape, static_cast<IKShape *>(coreShape()), nullptr };
    return repairResult(own);
}

}
