#pragma once
// Tables and charts as plain shapes, for as long as nothing better shows them.
#include "core/markup/xml_reader.h"

namespace opc {
class Package;
}

namespace dml {

/// Markup of a group (p:spTree) with a shape for each cell and a line for each border, looking as the table's style and
/// its cells say. The reader stands on a:tbl; the height is that of the frame, EMU.
QByteArray tableAsShapes(xml::Reader &table, const opc::Package *package, int64_t height);

/// The frame of a chart with its title and the names of its series. The bytes are the chart's own part; the size is EMU.
QByteArray chartAsShapes(const QByteArray &chart, int64_t width, int64_t height);

}
