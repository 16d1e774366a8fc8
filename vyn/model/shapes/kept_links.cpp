#include "vyn/model/shapes/kept_links.h"

#include "core/base/link_address.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/shape.h"

#include <algorithm>

bool KeptLinks::changeIn(zav::RawParts &kept) const
{
    const auto isLink = [this](const zav::RawParts::Part &part) {
        return part.isLink && !part.name.endsWith(QLatin1String("/hyperlink")) && isMeant(part);
    };
    if (std::none_of(kept.parts().begin(), kept.parts().end(), isLink))
        return false;
    zav::RawParts changed;
    for (zav::RawParts::Part part : kept.parts()) {
        const QString target = isLink(part) ? QString::fromUtf8(part.bytes->read()) : QString(), now = changedTarget(target, part.name, change);
        if (losesServers && leadsOut(target) && !showsWhereItLeads(part.name))
            continue;
        if (now != target)
            part.bytes = zbase::byteSource(now.toUtf8());
        changed.append(part);
    }
    return std::exchange(kept, changed) != changed;
}

void KeptLinks::changeIn(drawing::AbstractShape *shape) const
{
    chart::KCTChartLayer *chart = chart::chartOf(shape);
    zav::RawParts ofShape = shape->rawParts(), ofChart = chart ? chart->parts() : zav::RawParts();
    if (changeIn(ofShape))
        shape->setRawParts(ofShape);
    if (changeIn(ofChart))
        chart->setParts(ofChart);
}
