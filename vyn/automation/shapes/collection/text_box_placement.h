#pragma once
#include <QRectF>

struct IPresentation;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}

/// Where a new box for a title, subtitle or text goes that nobody drew: as the layout suggests, and not onto another one.
/// EMU of the page. The box lies on the slide already. A rectangle with a size keeps it.
QRectF placeOfTypedTextBox(ISlideBase *slide, const drawing::AbstractShape *box, QRectF rect);
/// Letters are as high on every slide as on one of the usual height, in proportion.
void fitLetters(drawing::AbstractShape *box, IPresentation *presentation);
