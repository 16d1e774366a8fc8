#pragma once

#include <QString>

#include <functional>
#include <vector>

class KTextStreamBase;
struct IPresentation;
struct ISlide;
struct TxBeanGCPRange;
namespace drawing {
class AbstractShape;
}
namespace objtable {
class TableGraphic;
}

/// Shapes with text and tables that are seen, in their order; not the date, the number and what holds pictures.
void visitSlideTexts(ISlide *slide, const std::function<void(const drawing::AbstractShape *)> &text,
    const std::function<void(const objtable::TableGraphic *)> &table);

/// Words that stand equally high in their line.
struct LevelText {
    QString words;
    int position; ///< positive: raised, negative: lowered
};
/// Fields and equations as people read them, a line feed between lines.
std::vector<LevelText> levelTextsOf(KTextStreamBase *text, const TxBeanGCPRange &range);

/// "Slide %1:"
QString slideHeading();
/// What the slides say, each under its number: texts and tables in their order, without dates, numbers and pictures.
/// Raised and lowered digits are signs of their own, or "10⁶" would be another number.
QString slidesAsText(IPresentation *presentation);
