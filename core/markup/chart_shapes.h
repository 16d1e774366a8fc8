#pragma once
// Charts as plain shapes, for as long as nothing better shows them.
#include <QByteArray>

namespace dml {

/// Markup of a group (p:spTree) that shows the chart as its maker saw it: title, legend, axes, and the values that the
/// chart's own part remembers. The size is EMU.
QByteArray chartAsShapes(const QByteArray &chart, int64_t width, int64_t height);

}
