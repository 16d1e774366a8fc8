#pragma once
// Cameras and scanners may count with other primary colours than screens: taken for those of a screen, they look dull.
#include <QColorSpace>
#include <QImage>

namespace zpt {

/// Whether they are those of a screen, or so near that exact numbers count for more than what nobody sees.
bool areScreenColors(const QColorSpace &colors);

/// colors: those that the pixels were stored with; scaling forgets them.
void toScreenColors(QImage *image, const QColorSpace &colors);

}
