#include "core/drawing/diagram_part.h"

#include "core/drawing/shape.h"

bool drawing::isDiagramPart(const AbstractShape *shape)
{
    for (const AbstractModel *parent = shape->getParent(); parent; parent = parent->getParent()) {
        const auto *host = dynamic_cast<const AbstractShape *>(parent);
        if (host && host->hasSmartArt())
            return true;
    }
    return false;
}
