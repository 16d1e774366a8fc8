#pragma once
#include <QImage>

namespace zpt {

/// A TIFF of greys with 16 bits and opacity, which the toolkit's decoder leaves out. Null for all others.
QImage readClearGreys(const QByteArray &tiff);

}
