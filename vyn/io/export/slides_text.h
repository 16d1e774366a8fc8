#pragma once

#include "vyn/model/text/marked_text.h"

#include <QString>

#include <functional>

class KTextStreamBase;
class VynIndividualShape;
struct IPresentation;
struct ISlide;
namespace drawing {
class AbstractShape;
}
namespace objtable {
class TableGraphic;
}

/// Under which files for others name the slide: the first with text that nobody has hidden; null without one.
VynIndividualShape *shownTitleOf(ISlide *slide);
/// In one line.
QString shownTitleText(ISlide *slide);
/// Shapes with text and tables that are seen, in their order; not the date, the number and what holds pictures.
void visitSlideTexts(ISlide *slide, const std::function<void(const drawing::AbstractShape *)> &text,
    const std::function<void(const objtable::TableGraphic *)> &table);

struct MarkedText {
    QString words;
    TextMarks marks;
};
/// Fields and equations as people read them, a line feed between lines.
std::vector<MarkedText> markedTextsOf(KTextStreamBase *text, const TxBeanGCPRange &range);

/// "Slide %1:"
QString slideHeading();
/// What all slides say, hidden ones too, each under its number: texts and tables in their order, without dates, numbers and pictures.
/// Raised and lowered digits are signs of their own, or "10⁶" would be another number.
QString slidesAsText(IPresentation *presentation);
