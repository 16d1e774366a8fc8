#pragma once
#include <functional>

#include <QByteArray>

namespace pptxrw {

/// The timing of a slide (p:timing) without the effects of shapes that are gone: other programs refuse slides whose
/// animation names missing shapes, and values that none may have. Null when nothing is left of it.
QByteArray withoutMissingTargets(const QByteArray &timing, const std::function<bool(unsigned shapeId)> &isThere);

}
