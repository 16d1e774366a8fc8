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
    for (const AbstractModel *parent = shape->getParent(); parent; parent = parent->getParent()) {
        const auto *host = dynamic_cast<const AbstractShape *>(parent);
        if (host && host->hasSmartArt())
            return true;
    }
    return false;
}

bool drawing::isDiagramLine(const AbstractShape *shape)
{
    if (!shape->hasGeometry2D() || !isDiagramPart(shape))
        return false;
    const QVector<VertexInfo> outlines = shape->geometry2D().calcVertexInfo({ EmuPerInch, EmuPerInch });
    return std::none_of(outlines.begin(), outlines.end(), [](const VertexInfo &outline) { return !outline.types.isEmpty() && outline.types.last() & VertexInfo::Closed; });
}

namespace {
bool hasFill(AbstractShape *part)
{
    return shownFill(part).type() != FillNone;
}

bool isBareWord(AbstractShape *part)
{
    return part->hasTextFrame() && !part->isPicture() && !hasFill(part) && Imp_Helper::GetLineFormatImp(part)->_getLine(part).fill().type() == FillNone;
}

/// Those without, where others are with.
QSet<AbstractShape *> partsWithout(GroupShape *group, const std::function<bool(AbstractShape *)> &has)
{
    QList<AbstractShape *> parts;
    _gatherShapes(group, GatherLeaves, parts);
    const auto without = std::partition(parts.begin(), parts.end(), has);
    return without == parts.begin() ? QSet<AbstractShape *>() : QSet<AbstractShape *>(without, parts.end());
}
}

QSet<AbstractShape *> drawing::partsWithoutFill(GroupShape *group)
{
    return partsWithout(group, hasFill);
}

QSet<AbstractShape *> drawing::bareWords(GroupShape *group)
{
    return partsWithout(group, [](AbstractShape *part) { return !isBareWord(part); });
}
