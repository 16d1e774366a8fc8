#pragma once
// Documents hold pictures whole, however people cut them to a form: whoever gets one takes out more than anybody saw.
#include <QByteArray>
#include <QImage>

class QPainterPath;

namespace zpt {

/// One grey, or clear, where the form, counted in pixels, doesn't reach; a small rim stays. The same picture where nothing is to hide.
QImage withoutHiddenParts(const QImage &picture, const QPainterPath &form);

/// The same for a JPEG, whose other parts aren't packed anew. Empty when that can't be.
QByteArray withoutHiddenParts(const QByteArray &jpeg, const QPainterPath &form);

}
