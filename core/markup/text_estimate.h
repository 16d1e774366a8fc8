#pragma once
// About how much room words take, for whoever places shapes by their text long before it is laid out.
#include <QString>

namespace dml {

/// Points, for a common sans-serif font of that size. The widest line counts.
double estimatedWidth(const QString &text, double size, bool bold);
/// Of one line.
inline double estimatedHeight(double size) { return size * 1.2; }

}
