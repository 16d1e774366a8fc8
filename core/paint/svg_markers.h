#pragma once
#include <QByteArray>

namespace zpt {

struct SvgNode;

/// The drawing with its markers, such as the heads of arrows, as groups of shapes behind the lines that name them.
QByteArray drawMarkers(const SvgNode &document);

}
