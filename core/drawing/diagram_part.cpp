/*
 * Sorts the leaves of a group into boxes and the lines, words or pictures beside them, so that a
 * fill or outline for the whole can skip the latter. The two set functions at the end each hand a
 * test to partsWithout, which splits the gathered leaves by it. The tests look at the fill and
 * line a part has, whether it lies in a diagram, and whether its outline is open.
 */
#include "core/drawing/diagram_part.h"

#include "core/base/units.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/format_item.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_range.h"

#include <algorithm>

using namespace drawing;

bool drawing::isDiagramPart(const AbstractShape *shape)
{
    // Starts at the parent, so the shape that hosts a diagram does not count as a part of it,
    // unless it lies in another one.
    for (const AbstractModel *parent = shape->getParent(); parent; parent = parent->getParent()) {
        const auto *host = dynamic_cast<const AbstractShape *>(parent);
        if (host && host->hasSmartArt())
            return true;
    }
    return false;
}

static bool isOpenLine(const AbstractShape *shape)
{
    if (!shape->hasGeometry2D())
        return false;
    const QVector<VertexInfo> outlines = shape->geometry2D().calcVertexInfo({ EmuPerInch, EmuPerInch });
    // One closed outline is enough to make the shape no line; a geometry without outlines counts
    // as open.
    return std::none_of(outlines.begin(), outlines.end(), [](const VertexInfo &outline) { return !outline.types.isEmpty() && outline.types.last() & VertexInfo::Closed; });
}

bool drawing::isDiagramLine(const AbstractShape *shape)
{
    return isDiagramPart(shape) && isOpenLine(shape);
}

namespace {
bool hasFill(AbstractShape *part)
{
    return shownFill(part).type() != FillNone;
}

bool hasLine(AbstractShape *part)
{
    return Imp_Helper::GetLineFormatImp(part)->_getLine(part).fill().type() != FillNone;
}

/// Frames that are empty so far may be filled, unless their diagram has them so.
bool takesFill(AbstractShape *part)
{
    // A hollow rectangle with a visible line passes in a plain group but not in a diagram.
    return hasFill(part) || (!part->isPicture() && !isDiagramPart(part) && hasLine(part) && !isOpenLine(part));
}

bool isBareWord(AbstractShape *part)
{
    return part->hasTextFrame() && !part->isPicture() && !hasFill(part) && !hasLine(part);
}

/// Those without, where others are with.
QSet<AbstractShape *> partsWithout(GroupShape *group, const std::function<bool(AbstractShape *)> &has)
{
    QList<AbstractShape *> parts;
    _gatherShapes(group, GatherLeaves, parts);
    // Parts that pass move to the front; `without` points to the first that fails.
    const auto without = std::partition(parts.begin(), parts.end(), has);
    // A box and two lines give the two lines. Three lines alone give an empty set, so nothing is
    // left out.
    return without == parts.begin() ? QSet<AbstractShape *>() : QSet<AbstractShape *>(without, parts.end());
}
}

QSet<AbstractShape *> drawing::partsWithoutFill(GroupShape *group)
{
    return partsWithout(group, takesFill);
}

QSet<AbstractShape *> drawing::bareWords(GroupShape *group)
{
    // Negated, because partsWithout returns the parts that fail the test.
    return partsWithout(group, [](AbstractShape *part) { return !isBareWord(part); });
}
