/*
 * Lets the fill, line, effects, 3-D looks and text box of shapes be read and changed in one common
 * way. A target holds a range, gathers its shapes anew at each visit and wraps them one by one in
 * an item that lives for that one call; the visitor ends the walk by answering false. One kind of
 * target stops at the selected frames, the other goes on into diagrams and into content with
 * formats of its own. An item passes each request to the shape's ink, to its vector picture or to
 * the shape's own properties.
 */
#include "core/drawing/format_item.h"

#include "core/base/ptr.h"
#include "core/base/units.h"
#include "core/drawing/diagram_part.h"
#include "core/drawing/effect_format_imp.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/gradients.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/ink.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/svg.h"
#include "core/layer/change_hints.h"

using namespace drawing;
using zbase::tv_stdptr;

namespace {

// An opacity of 1 leaves the colour as it is, with whatever alpha it already carries. An empty
// colour gives a default Fill, not a solid one without a colour.
Fill translucent(Color color, double opacity)
{
    if (!color.isEmpty() && opacity != 1)
        color.setOpacity(opacity);
    return color.isEmpty() ? Fill() : Fill(color);
}

// Vector pictures and ink have paints of their own, which people mean when they colour them.

Fill fillOf(const Svg &svg)
{
    if (!svg.hasFillColor() && !svg.hasGradientStopList() && !svg.hasFillType())
        return {};
    // A hidden fill keeps its colour and opacity, so that showFill() has something to bring back.
    if (svg.getFillType() == FillNone)
        return hiddenFill(translucent(svg.getFillColor(), svg.getFillOpacity()));
    // Whatever is neither none nor a gradient is read as a plain colour, also when a colour is set
    // without a type.
    if (svg.getFillType() != FillGradient)
        return translucent(svg.getFillColor(), svg.getFillOpacity());
    Fill fill(FillGradient);
    fill.setStops(svg.getGradientStopList());
    fill.setShadeType(svg.getGradientShadeType());
    fill.setLinearAngle(svg.getLinearAngle());
    fill.setTileRectangle(svg.getTileRectangle());
    fill.setFocusRectangle(svg.getFocusRectangle());
    return fill;
}

// For FillNone just the type is written. Colour and opacity stay in the picture, where fillOf()
// finds them again for the hidden fill.
void setFill(Svg &svg, const Fill &fill)
{
    svg.setFillType(fill.type());
    if (fill.type() == FillSolid) {
        svg.setFillColor(fill.color());
        svg.setFillOpacity(fill.color().opacity());
    } else if (fill.type() == FillGradient) {
        svg.setGradientStopList(fill.stops());
        svg.setGradientShadeType(fill.shadeType());
        svg.setLinearAngle(fill.linearAngle());
        svg.setTileRectangle(fill.tileRectangle());
        svg.setFocusRectangle(fill.focusRectangle());
    }
}

// A picture holds its width in points, an Outline in EMU: 1.5 points become 19050. What the
// picture doesn't say stays unset in the line.
Outline strokeOf(const Svg &svg)
{
    Outline line;
    if (svg.hasStrokeWidth())
        line.setWidth(svg.getStrokeWidth() * EmuPerPoint);
    if (svg.hasStrokeColor())
        line.setFill(translucent(svg.getStrokeColor(), svg.getStrokeOpacity()));
    return line;
}

// Writes what the line really has. Without a width, or without a solid fill that has a colour,
// that part of the picture's stroke stays as it was.
void setStroke(Svg &svg, const Outline &line)
{
    if (line.hasWidth())
        svg.setStrokeWidth(line.width() / EmuPerPoint);
    if (line.fill().type() == FillSolid && !line.fill().color().isEmpty()) {
        svg.setStrokeColor(line.fill().color());
        svg.setStrokeOpacity(line.fill().color().opacity());
    }
}

// The ink's transparency is used as an opacity here, and setStroke() stores an opacity there. The
// two must keep to the same meaning, or ink would change its look when a line is read and set
// again.
Outline strokeOf(const ink::Ink &ink)
{
    Outline line;
    line.setWidth(ink.getLineWidthBy(ink::Point) * EmuPerPoint);
    line.setFill(translucent(ink.color(), ink.getTransparency()));
    return line;
}

void setStroke(ink::Ink &ink, const Outline &line)
{
    ink.setLineWidth(line.width() / EmuPerPoint, ink::Point);
    if (line.fill().type() == FillSolid) {
        Color color = line.fill().color();
        ink.setTransparency(color.opacity());
        // The opacity has just gone into the transparency of the ink. Left in the colour as well,
        // it would be kept twice. It must be read before this line takes it away.
        color.removeTransform(Color::Alpha);
        ink.setColor(color);
    }
}

// The item for a whole shape. Ink and vector pictures are asked first, as their paints are what
// shows; other shapes go through the format helpers. It borrows the shape, so it must not outlive
// the visit.
class ShapeItem final : public FormatItem {
public:
    /// takesFill, takesLine: not the words beside the boxes of a group or diagram that is coloured as a whole.
    explicit ShapeItem(AbstractShape *shape, bool takesFill = true, bool takesLine = true)
        : m_shape(shape)
        , m_takesFill(takesFill)
        , m_takesLine(takesLine)
    {
    }

    Fill fill() override
    {
        if (m_shape->hasSvg())
            return fillOf(m_shape->svg());
        // A group without a fill looks like its first member.
        const auto *group = dynamic_cast<const GroupShape *>(m_shape);
        // The first member may itself be a group without a fill, so this goes down until it meets
        // a fill, a shape that is no group or an empty group.
        if (group && group->fill().isNull() && group->childCount())
            return ShapeItem(group->childAt(0)).fill();
        return m_shape->isBackgroundFillUsed() ? Fill(FillBackground) : fills()->_getFill(m_shape);
    }
    bool setFill(const Fill &fill) override
    {
        // Types that a picture can't hold, such as the background, go on to the fill of the shape
        // around it.
        if (m_shape->hasSvg() && (fill.type() == FillNone || fill.type() == FillSolid || fill.type() == FillGradient)) {
            ::setFill(m_shape->mutableSvg(), fill);
            return changed(ChangeHint::Fill);
        }
        // Answers true though nothing is done, so that changeAll() doesn't count a passed-over
        // part as a refusal. Taking a fill away is still let through.
        if (fill.type() != FillNone && (!m_takesFill || isDiagramLine(m_shape)))
            return true;
        useBackground(fill.type() == FillBackground);
        return SUCCEEDED(fills()->_setFill(m_shape, fill));
    }
    bool showFill(bool show) override
    {
        if (show && m_shape->isBackgroundFillUsed())
            return true;
        if (m_shape->hasSvg()) {
            const Fill now = fill();
            // A null fill counts as neither shown nor hidden, so it is written in both cases.
            // Otherwise a picture that already is as asked stays untouched.
            const bool isSo = !now.isNull() && show == (now.type() != FillNone);
            return isSo || setFill(show ? revealedFill(now, Fill(Color(Color::Accent1))) : hiddenFill(now));
        }
        if (show && (!m_takesFill || isDiagramLine(m_shape)))
            return true;
        // With the flag still on, fill() would go on answering the background after the fill was
        // hidden. When showing, the flag is already off, as the first test has returned otherwise.
        useBackground(false);
        return SUCCEEDED(fills()->_setFillVisible(m_shape, show));
    }
    Outline line() override
    {
        return m_shape->hasInk() ? strokeOf(m_shape->ink())
            : m_shape->hasSvg()  ? strokeOf(m_shape->svg())
                                 : lines()->_getLine(m_shape);
    }
    // Ink and pictures inherit no line, so their own line is the one that shows.
    Outline ownLine() override { return m_shape->hasInk() || m_shape->hasSvg() ? line() : lines()->_lineSelf(m_shape); }
    bool setLine(const Outline &line) override
    {
        if (m_shape->hasInk() || m_shape->hasSvg()) {
            m_shape->hasInk() ? setStroke(m_shape->mutableInk(), line) : setStroke(m_shape->mutableSvg(), line);
            return changed(ChangeHint::Outline);
        }
        // Bare words get no line, but a line of type none still reaches them. True again means
        // passed over, not refused.
        if (!m_takesLine && line.fill().type() != FillNone)
            return true;
        if (!line.isNull())
            return SUCCEEDED(lines()->_setLine(m_shape, line));
        // A null line takes the shape's own outline away, so that what it inherits shows again.
        m_shape->removeOutline();
        return changed(ChangeHint::Outline);
    }
    bool showLine(bool show) override { return SUCCEEDED(lines()->_put_Visible(m_shape, show)); }
    EffectList effects() override { return getShapeEffectListImp(m_shape)->_getEffects(m_shape); }
    bool setEffects(const EffectList &effects) override
    {
        effects.isNull() ? m_shape->removeEffects() : m_shape->setEffects(effects);
        return changed(ChangeHint::Effects);
    }
    Shape3D shape3D() override { return getThreeDFormatImp(m_shape)->_getShape3D(m_shape); }
    bool setShape3D(const Shape3D &shape) override
    {
        shape.isNull() ? m_shape->removeShape3D() : m_shape->setShape3D(shape);
        return changed(ChangeHint::ThreeD);
    }
    Scene3D scene() override
    {
        AbstractShape *owner = sceneOwner();
        return getThreeDFormatImp(owner)->_getScene3D(owner);
    }
    bool setScene(const Scene3D &scene) override
    {
        AbstractShape *owner = sceneOwner();
        scene.isNull() ? owner->removeScene3D() : owner->setScene3D(scene);
        // Announced by the owner of the scene, which may be a group above this shape; changed()
        // would announce it for the shape alone.
        owner->notifyModelChanged(ChangeHint::ThreeD);
        // sceneOwner() stops at the nearest scene, so a member that kept its own would not turn
        // with the group.
        removeMembersScenes(owner);
        return true;
    }
    AbstractTextFrameProperty *textBox(bool make) override
    {
        return make ? m_shape->makeTextFrameProperty() : m_shape->textFrameProperty();
    }
    bool setStyle(const ShapeStyle &style) override
    {
        const bool isLine = isDiagramLine(m_shape);
        // Words beside the boxes and parts without a fill are passed over as done. Lines of a
        // diagram go on, though they take no fill, because the style gives them their outline.
        if (!m_takesLine || (!m_takesFill && !isLine && isDiagramPart(m_shape)))
            return true; // its letters are for its fill
        m_shape->setStyle(style);
        // What the shape says itself would hide the style.
        const Outline ends = arrowHeadsOf(m_shape->outlineProp());
        // A line of a diagram gets an explicit "no fill". With its fill just removed, the one from
        // the style would show.
        isLine ? m_shape->setFill(Fill::No) : m_shape->removeFill();
        // This takes the arrow heads away too, so they were copied into ends before, and go back
        // on alone afterwards. Width and colour then come from the style.
        m_shape->removeOutline();
        if (!ends.isNull())
            m_shape->setOutline(ends);
        m_shape->removeEffects();
        return changed(ChangeHint::Fill | ChangeHint::Outline | ChangeHint::Effects | ChangeHint::Text);
    }
    AbstractShape *shape() override { return m_shape; }
    QSizeF room() override { return seenPlace(*m_shape).size(); }
    AbstractShape *host() override { return m_shape; }

private:
    /// What stands in the scene of its group turns with it.
    AbstractShape *sceneOwner() const
    {
        // Climbs to the nearest shape that has a scene. A box without one, in a plain group inside
        // a group with a scene, gives the outer group. A box with its own scene gives itself, and
        // so does one that finds none on the way up.
        AbstractShape *at = m_shape;
        while (!at->hasScene3D() && at->isChildShape())
            at = at->parentGroup();
        return at->hasScene3D() && at->isGroupShape() ? at : m_shape;
    }
    // Goes through nested groups at any depth. For a shape that is no group the cast gives null
    // and the loop doesn't start.
    static void removeMembersScenes(AbstractShape *shape)
    {
        const auto *group = dynamic_cast<const GroupShape *>(shape);
        for (int i = 0; group && i < group->childCount(); ++i) {
            AbstractShape *member = group->childAt(i);
            if (member->hasScene3D()) {
                member->removeScene3D();
                member->notifyModelChanged(ChangeHint::ThreeD);
            }
            removeMembersScenes(member);
        }
    }
    KFillFormat_Imp *fills() { return Imp_Helper::GetFillFormatImp(m_shape); }
    KLineFormat_Imp *lines() { return Imp_Helper::GetLineFormatImp(m_shape); }
    /// A flag of its own, as in files.
    void useBackground(bool use)
    {
        if (m_shape->isBackgroundFillUsed() != use)
            m_shape->setBackgroundFillUsed(use);
    }
    // Answers true so that setters can announce and return in one step.
    bool changed(unsigned hint)
    {
        m_shape->notifyModelChanged(hint);
        return true;
    }

    AbstractShape *m_shape;
    const bool m_takesFill, m_takesLine;
};

// Visits the selected shapes themselves and never looks inside them, so the reach makes no
// difference here.
class FramesTarget final : public FormatTarget {
public:
    explicit FramesTarget(IKShapeRange *range)
        : m_range(range)
    {
    }
    bool read(FormatReach, const Visit &visit) override
    {
        QList<AbstractShape *> shapes;
        _gatherShapes(m_range.get(), GatherAsSelected, shapes);
        bool isThere = false;
        for (AbstractShape *shape : qAsConst(shapes)) {
            // The range may still hold shapes that were deleted meanwhile. If no other is left,
            // the answer is false.
            if (shape->isFree())
                continue;
            isThere = true;
            ShapeItem item(shape);
            if (!visit(item))
                break;
        }
        return isThere;
    }
    AbstractModel *owner() override
    {
        // The cast makes the lambda return the base pointer, from which firstOf() takes the type
        // of its result. Without a living shape that stays null.
        return firstOf(this, FormatReach::AsSelected, [](FormatItem &item) { return static_cast<AbstractModel *>(item.shape()); });
    }
    IKShapeRange *shapes() override { return m_range.get(); }

private:
    const tv_stdptr<IKShapeRange> m_range;
};

// Finds the shapes for a reach, then lets the visitor see either the shape or the formats inside
// its content. Reading and changing share walk(), so both meet the same things in the same order.
class ShapesTarget final : public FormatTarget {
public:
    ShapesTarget(IKShapeRange *range, FormatsFor who)
        : m_range(range)
        , m_who(who)
    {
    }

    bool read(FormatReach reach, const Visit &visit) override { return walk(reach, visit, &FormatTarget::read, {}, {}); }
    bool change(FormatReach reach, const Visit &visit) override
    {
        // Which parts take no fill or line matters to changes alone; reading passes empty sets and
        // sees them all.
        return walk(reach, visit, &FormatTarget::change, inGroups(partsWithoutFill), inGroups(bareWords));
    }
    // Asks the shapes and not walk(), so a table that walk() would pass over still names an owner.
    AbstractModel *owner() override
    {
        for (AbstractShape *shape : shapesAt(FormatReach::AsSelected)) {
            if (!shape->isFree())
                return shape;
        }
        return nullptr;
    }
    IKShapeRange *shapes() override { return m_range.get(); }

private:
    // Diagrams are replaced by their leaves for every reach. For Owners, groups without a fill
    // then give way to their members.
    QList<AbstractShape *> shapesAt(FormatReach reach) const
    {
        QList<AbstractShape *> selected, shapes, owners;
        _gatherShapes(m_range.get(), reach == FormatReach::Members ? GatherLeaves : GatherAsSelected, selected);
        for (AbstractShape *shape : qAsConst(selected)) {
            // Files keep the looks of a diagram's boxes, none of the whole.
            if (auto *diagram = shape->hasSmartArt() ? dynamic_cast<GroupShape *>(shape) : nullptr)
                _gatherShapes(diagram, GatherLeaves, shapes);
            else
                shapes.append(shape);
        }
        if (reach != FormatReach::Owners)
            return shapes;
        for (AbstractShape *shape : qAsConst(shapes))
            addOwners(shape, owners);
        return owners;
    }
    QSet<AbstractShape *> inGroups(QSet<AbstractShape *> (*partsOf)(GroupShape *)) const
    {
        QList<AbstractShape *> selected;
        QSet<AbstractShape *> parts;
        // Gathered as selected whatever the reach is: leaves alone wouldn't show which group or
        // diagram they belong to.
        _gatherShapes(m_range.get(), GatherAsSelected, selected);
        for (AbstractShape *shape : qAsConst(selected)) {
            if (auto *group = dynamic_cast<GroupShape *>(shape))
                parts.unite(partsOf(group));
        }
        return parts;
    }
    // A group without a fill holding A and a filled group B gives A and B; the members of B are
    // left out, as B has the fill. An empty group without a fill adds nothing.
    static void addOwners(AbstractShape *shape, QList<AbstractShape *> &owners)
    {
        const auto *group = dynamic_cast<const GroupShape *>(shape);
        if (!group || !group->fill().isNull())
            owners.append(shape);
        for (int i = 0; group && group->fill().isNull() && i < group->childCount(); ++i)
            addOwners(group->childAt(i), owners);
    }
    // Null when the content has no formats of its own, and also when it says that nothing in it
    // can be changed.
    FormatTargetPtr formatsInside(const AbstractShape *shape) const
    {
        auto *content = dynamic_cast<IFormattedContent *>(shape->getGraphicData());
        return content ? content->formats(m_who) : nullptr;
    }
    // way is read or change, and is called on the targets inside as well, so that a change stays a
    // change all the way down.
    bool walk(FormatReach reach, const Visit &visit, bool (FormatTarget::*way)(FormatReach, const Visit &), const QSet<AbstractShape *> &withoutFill,
        const QSet<AbstractShape *> &withoutLine)
    {
        const QList<AbstractShape *> shapes = shapesAt(reach);
        // Form controls are formatted only when nothing else is selected.
        const bool ordinary = std::any_of(
            shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return !shape->isControlShape(); });
        const bool onlyTables = std::all_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->hasTable(); });
        // Scripts get none of several tables, as they always did.
        const bool takesTables = shapes.size() == 1 || (onlyTables && m_who == FormatsFor::User);
        bool isThere = false, goesOn = true;
        // A target inside answers whether it had anything to visit, not whether the visitor has
        // seen enough. So that is noted here, and ends the outer loop too.
        const Visit visitInside = [&](FormatItem &item) { return goesOn = visit(item); };
        for (AbstractShape *shape : shapes) {
            if (shape->isFree())
                continue;
            isThere = true;
            if (const FormatTargetPtr inside = shape->hasTable() && !takesTables ? nullptr : formatsInside(shape)) {
                if (!(inside.get()->*way)(reach, visitInside))
                    return false;
            } else if (!shape->hasGraphicData() && !shape->isSlicerShape() && !(ordinary && shape->isControlShape())
                && (!shape->isWebExtensionHostShape() || shape->isWebExtensionOsrHostShape())) {
                ShapeItem item(shape, !withoutFill.contains(shape), !withoutLine.contains(shape));
                goesOn = visit(item);
            }
            if (!goesOn)
                return true;
        }
        // When tables were all there was and they are not taken, the caller hears that there was
        // nothing to visit.
        return isThere && (!onlyTables || takesTables);
    }

    const tv_stdptr<IKShapeRange> m_range;
    const FormatsFor m_who;
};

}

// Without a host there is no theme to ask, and a default interpreter is returned.
SchemeColorInterpreter FormatItem::colors()
{
    return host() ? host()->colorScheme() : SchemeColorInterpreter();
}

// An end of type EndNone isn't copied at all. So a line without arrow heads gives an untouched
// Outline, which setStyle() recognises by isNull().
Outline arrowHeadsOf(const Outline &line)
{
    Outline heads;
    if (line.headEndType() != EndNone) {
        heads.setHeadEnd(line.headEndType());
        heads.setHeadEndLength(line.headEndLength());
        heads.setHeadEndWidth(line.headEndWidth());
    }
    if (line.tailEndType() != EndNone) {
        heads.setTailEnd(line.tailEndType());
        heads.setTailEndLength(line.tailEndLength());
        heads.setTailEndWidth(line.tailEndWidth());
    }
    return heads;
}

// Takes the same way as ShapeItem, so pictures, groups without a fill and the background are
// treated alike for all who ask.
Fill shownFill(AbstractShape *shape)
{
    return ShapeItem(shape).fill();
}

FormatTargetPtr formatTargetOfFrames(IKShapeRange *range)
{
    return std::make_shared<FramesTarget>(range);
}

FormatTargetPtr formatTargetOf(IKShapeRange *range, FormatsFor who)
{
    return std::make_shared<ShapesTarget>(range, who);
}
