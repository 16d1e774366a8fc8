#pragma once
#include "modules/pptreader/shape_options.h"

#include <QSizeF>

namespace ppt {

/// a:prstGeom or a:custGeom. `type` as the file numbers it.
void writeGeometry(Part &part, int type, const VynShapePropDataImpl &options, const QSizeF &size);

}
