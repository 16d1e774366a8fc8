/*
 * Answers yes or no to whether two pages, text styles or themes look alike, where the comparers it
 * builds on return trees of differences. A page counts as its effective background plus its tree
 * of shapes. Both trees are walked in step, with isSameTree and isSameShape calling each other
 * down through nested groups, and the first difference ends the walk. Single looks go through
 * KCmpValue, except where fills, outlines and positions need a test of their own.
 */
#include "vyn/io/compare/same_pages.h"

#include "core/drawing/fill.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/outline.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/text/text_frame.h"
#include "vyn/io/compare/comparers.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>
#include <cmath>

using namespace drawing;

namespace {

/// Both absent, or both there and alike.
template <class Value> bool isSameValue(const Value &first, const Value &second)
{
    // With a null on either side the answer is whether both are null, so KCmpValue is built only
    // from two values that exist.
    return first.isNull() || second.isNull() ? first.isNull() == second.isNull() : !KCmpValue<Value> { first, second }.compare().differs;
}

bool isNear(QPointF first, QPointF second)
{
    // Each axis is tested alone and the limit is exclusive: 126 apart is still near, 127 is not.
    constexpr double Near = 127; // a fifth of a twip
    const QPointF apart = first - second;
    return std::abs(apart.x()) < Near && std::abs(apart.y()) < Near;
}

/// Positions of colours are compared more closely than reports do.
bool hasSameStops(const Fill &first, const Fill &second)
{
    constexpr double Near = 0.001;
    const GradientStops one = first.stops(), other = second.stops();
    // Given both ends, std::equal also fails where the numbers of stops differ. Only positions are
    // compared, in order: 0.5 and 0.5005 match, 0.5 and 0.502 do not.
    return std::equal(one.begin(), one.end(), other.begin(), other.end(),
        [](const GradientStop &a, const GradientStop &b) { return std::abs(a.pos - b.pos) <= Near; });
}

/// No fill, and nothing said about it, look alike.
bool isSameFill(const Fill &first, const Fill &second)
{
    // The FillNone test has to come first, because isSameValue takes a null and a non-null fill
    // for different.
    return (first.type() == FillNone && second.type() == FillNone) || (isSameValue(first, second) && hasSameStops(first, second));
}

bool isSameLine(const Outline &first, const Outline &second)
{
    const bool hasFirst = !first.isNull(), hasSecond = !second.isNull();
    // An outline on one side only still matches if its fill is FillNone, as it then draws no line.
    return hasFirst == hasSecond ? isSameValue(first, second) : (hasFirst ? first : second).fill().type() == FillNone;
}

bool isSamePlaceholder(AbstractShape &first, AbstractShape &second)
{
    // A shape of another class fails the cast and counts as one without a placeholder.
    const auto placeholderOf = [](AbstractShape &shape) {
        auto *own = dynamic_cast<VynIndividualShape *>(&shape);
        return own ? own->placeholder() : nullptr;
    };
    const Placeholder *one = placeholderOf(first), *other = placeholderOf(second);
    return one && other ? one->type() == other->type() && one->direction() == other->direction() && one->size() == other->size() && one->index() == other->index()
                        : !one == !other;
}

bool isSameText(AbstractShape &first, AbstractShape &second)
{
    // What the shape has itself: asking a placeholder would make one for its prompt.
    AbstractTextFrame *one = first.AbstractShape::textFrame(), *other = second.AbstractShape::textFrame();
    return one && other ? !compareText(*one, *other).differs : !one == !other;
}

bool isSameLook(AbstractShape &first, AbstractShape &second)
{
    // Geometry is left out only when both shapes carry graphic data; with one such shape it is
    // still compared.
    const bool hasForms = !first.getGraphicData() || !second.getGraphicData();
    return isNear(first.offset(), second.offset()) && isNear({ first.extents().width(), first.extents().height() }, { second.extents().width(), second.extents().height() })
        && first.rotation().value() == second.rotation().value() && first.horizontalFlipped() == second.horizontalFlipped()
        && first.verticalFlipped() == second.verticalFlipped() && (!hasForms || isSameValue(first.geometry2D(), second.geometry2D()))
        && isSameValue(first.picture(), second.picture()) && first.isBackgroundFillUsed() == second.isBackgroundFillUsed() && isSameFill(first.fill(), second.fill()) && isSameLine(first.outline(), second.outline())
        && isSameValue(first.effects(), second.effects()) && isSameValue(first.scene3D(), second.scene3D()) && isSameValue(first.shape3D(), second.shape3D())
        && isSameValue(first.style(), second.style()) && isSameText(first, second);
}

// Declared ahead because isSameShape and isSameTree call each other.
bool isSameTree(GroupShape &first, GroupShape &second);

bool isSameShape(AbstractShape &first, AbstractShape &second)
{
    auto *group1 = dynamic_cast<GroupShape *>(&first), *group2 = dynamic_cast<GroupShape *>(&second);
    // A group never matches a single shape. Past this test both casts agree, so checking group1 is
    // enough below.
    if (!group1 != !group2 || !isSameLook(first, second))
        return false;
    return group1 ? isSameTree(*group1, *group2) : isSamePlaceholder(first, second);
}

bool isSameTree(GroupShape &first, GroupShape &second)
{
    // Unequal counts keep the loop from starting, so childAt is never asked beyond the end of the
    // shorter tree. Two empty trees are the same.
    bool same = first.childCount() == second.childCount();
    for (int i = 0; same && i < first.childCount(); ++i)
        same = isSameShape(*first.childAt(i), *second.childAt(i));
    return same;
}

}

bool IsSamePageData(ISlideBase *first, ISlideBase *second)
{
    // Both pages must be non-null and have a shape tree. A background may be missing, but then on
    // both sides.
    VynBackground *one = first->getEffectiveBackground(), *other = second->getEffectiveBackground();
    const bool hasSameBackground = one && other
        ? one->isShadeToTitle() == other->isShadeToTitle() && isSameFill(one->fill(), other->fill()) && isSameValue(one->effects(), other->effects())
            && isSameValue(one->style(), other->style())
        : !one == !other;
    return hasSameBackground && isSameTree(*first->getShapeTree(), *second->getShapeTree());
}

bool IsSameTextStyles(IKTextStyles *first, IKTextStyles *second, int type)
{
    return first && second ? !KCmpTextStyle { first, second, type }.compare().differs : !first == !second;
}

bool IsSameTheme(ITheme *first, ITheme *second)
{
    // A null theme and a theme without base styles are treated alike: two of these are the same,
    // one against a full theme is not.
    const ThemeBaseStyles *one = first ? first->baseStyles() : nullptr, *other = second ? second->baseStyles() : nullptr;
    return one && other ? !compareTheme(*one, *other, {}).differs : !one == !other;
}
