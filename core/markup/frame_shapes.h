#pragma once
// Tables as plain shapes, for as long as nothing better shows them.
#include "core/markup/xml_reader.h"

namespace opc {
class Package;
}

namespace dml {

/// Markup of a group (p:spTree) with a shape for each cell and a line for each border, looking as the table's style and
/// its cells say. The reader stands on a:tbl; the height is that of the frame, EMU.
QByteArray tableAsShapes(xml::Reader &table, const opc::Package *package, int64_t height);

}
