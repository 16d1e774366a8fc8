#include "core/drawing/diagram_part.h"

#include "core/base/units.h"
#include "core/drawing/format_item.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_range.h"

#include <algorithm>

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

QSet<drawing::AbstractShape *> drawing::partsWithoutFill(GroupShape *group)
{
    QList<AbstractShape *> parts;
    _gatherShapes(group, GatherLeaves, parts);
    const auto bare = std::partition(parts.begin(), parts.end(), [](AbstractShape *part) { return shownFill(part).type() != FillNone; });
    return bare == parts.begin() ? QSet<AbstractShape *>() : QSet<AbstractShape *>(bare, parts.end());
}
