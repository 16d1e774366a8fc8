/*
 * Rewrites the targets of links inside markup that was kept as raw parts. The work happens on one
 * bundle of parts, which is rebuilt as a copy and swapped in at the end. The shape overload runs
 * this once for the shape's own parts and once for its chart's, storing a bundle back only when it
 * changed.
 */
#include "vyn/model/shapes/kept_links.h"

#include "core/base/link_address.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/click_names.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/markup/seen_links.h"

#include <algorithm>

KeptLinks KeptLinks::between(const drawing::LinkFolder &from, drawing::LinkFolder &to)
{
    // A source without a path counts as the same place, so its links stay as they are.
    const bool isElsewhere = !from.path().isEmpty() && from.path() != to.path();
    return { [&from, &to, isElsewhere](const QString &link) { return isElsewhere ? drawing::linkElsewhere(link, from, to) : link; }, [](const auto &) { return true; }, true,
        [&from, &to](const QString &link) { return from.isOfStrangers() ? link : drawing::nameForKeptClick(link, to); } };
}

bool KeptLinks::changeIn(zav::RawParts &kept) const
{
    if (std::none_of(kept.parts().begin(), kept.parts().end(), [](const zav::RawParts::Part &part) { return part.isLink; }))
        return false;
    // This may drop whole parts, so the result can be shorter than what came in even when no
    // target is rewritten.
    const zav::RawParts staying = losesServers ? dml::withoutUnseenServers(kept) : kept;
    zav::RawParts changed;
    for (zav::RawParts::Part part : staying.parts()) {
        const bool isClicked = part.name.endsWith(QLatin1String("/hyperlink"));
        if (part.isLink && (isClicked ? bool(changeClick) : isMeant(part))) {
            const QString target = QString::fromUtf8(part.bytes->read()), now = changedTarget(target, part.name, isClicked ? changeClick : change);
            if (now != target)
                part.bytes = zbase::byteSource(now.toUtf8());
        }
        changed.append(part);
    }
    // The exchange hands back the old parts, so this compares before with after and also notices
    // dropped parts.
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
