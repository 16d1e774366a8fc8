#pragma once

#include <functional>

class QString;
struct IPresentation;
struct ISlide;
namespace drawing {
class AbstractShape;
}
namespace objtable {
class TableGraphic;
}

/// Shapes with text and tables that are seen, in their order; not the date, the number and what holds pictures.
void visitSlideTexts(ISlide *slide, const std::function<void(const drawing::AbstractShape *)> &text,
    const std::function<void(const objtable::TableGraphic *)> &table);

/// "Slide %1:"
QString slideHeading();
/// What the slides say, each under its number: texts and tables in their order, without dates, numbers and pictures.
QString slidesAsText(IPresentation *presentation);
