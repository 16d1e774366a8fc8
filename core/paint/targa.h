#pragma once
// Pictures of scanners, stage and film programs: with a palette, grey or in colours, packed or not.
#include <QImage>

namespace zpt {

/// Null for other files, which only their name tells from these.
QImage readTarga(const QByteArray &bytes);

}
