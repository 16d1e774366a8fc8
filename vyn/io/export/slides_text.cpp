/*
 * Collects what slides say, as plain text or as pieces with their marks. One recursive walk goes
 * down a slide's shape tree and hands text shapes and tables to two callbacks; slidesAsText fills
 * a single string from them, and other callers can bring their own. Titles take another way: they
 * come from titlesOf, and the first that is seen and not blank wins. Lines are joined with bare
 * line feeds until slidesAsText turns them into CR LF as its last step.
 */
#include "vyn/io/export/slides_text.h"

#include "core/maths/math_tree.h"
#include "core/runtime/texts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/tables/model/table_graphic.h"

using drawing::AbstractShape;

namespace {

/// Slides repeat these, or they show no text.
bool saysNothing(const AbstractShape *shape)
{
    // Shapes that are no placeholders always count, and so do placeholders of the types not listed
    // here, such as titles.
    const VynIndividualShape *placeholder = asPlaceholder(shape);
    if (!placeholder)
        return false;
    switch (placeholder->placeholderType()) {
    case PlaceholderDate:
    case PlaceholderSlideNumber:
    case PlaceholderChart:
    case PlaceholderPicture: return true;
    default: return false;
    }
}

QString seenText(const drawing::AbstractTextFrame *frame)
{
    auto *text = frame && frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
    // simplified() turns line breaks and runs of blanks into one blank, so a title of blanks only
    // comes out empty and is passed over by shownTitleOf.
    return text ? plainTextOf(text, { 0, text->GetLength() - 1 }).simplified() : QString();
}

void visit(AbstractShape *shape, const std::function<void(const AbstractShape *)> &text,
    const std::function<void(const objtable::TableGraphic *)> &table)
{
    // Returning here for a hidden group leaves out its children too, whatever their own state.
    if (!isSeenInShows(shape))
        return;
    if (shape->isGroupShape()) {
        const auto *group = static_cast<const drawing::GroupShape *>(shape);
        for (int i = 0; i < group->childCount(); ++i)
            visit(group->childAt(i), text, table);
    } else if (const auto *cells = dynamic_cast<const objtable::TableGraphic *>(shape->getGraphicData())) {
        // A table ends here and never reaches the text callback, even if its shape has a text
        // frame.
        table(cells);
    } else if (!saysNothing(shape) && shape->textFrame()) {
        // The frame exists but may be empty, so callbacks have to ask hasText() themselves.
        text(shape);
    }
}

}

void visitSlideTexts(
    ISlide *slide, const std::function<void(const AbstractShape *)> &text, const std::function<void(const objtable::TableGraphic *)> &table)
{
    if (drawing::GroupShape *shapes = slide->getShapeTree())
        visit(shapes, text, table);
}

VynIndividualShape *shownTitleOf(ISlide *slide)
{
    for (VynIndividualShape *title : titlesOf(slide)) {
        if (isSeenInShows(title) && !seenText(title->textFrame()).isEmpty())
            return title;
    }
    return nullptr;
}

QString shownTitleText(ISlide *slide)
{
    VynIndividualShape *title = shownTitleOf(slide);
    return title ? seenText(title->textFrame()) : QString();
}

std::vector<MarkedText> markedTextsOf(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    std::vector<MarkedText> pieces;
    const QString line = plainTextOf(text, range);
    // The direction is judged once for the whole line and passed to each piece, since a piece of
    // digits alone couldn't tell it. A range of several lines passes false.
    const bool isToLeft = !line.contains(QLatin1Char('\n')) && txHasLettersToLeft(line);
    for (const MarkedRange &piece : markedRangesOf(text, range))
        pieces.push_back({ plainTextOf(text, piece.range, isToLeft), piece.marks });
    return pieces;
}

QString slideHeading()
{
    // The %1 stays in for the caller to fill with arg().
    return NamedText("Slide %1:").text();
}

QString slidesAsText(IPresentation *presentation)
{
    QString text;
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        // Only the first slide finds the text empty; later ones get a blank line before them:
        // "Slide 1:\nHi\n\nSlide 2:\n".
        text += (text.isEmpty() ? QString() : QStringLiteral("\n")) + slideHeading().arg(i + 1) + QLatin1Char('\n');
        visitSlideTexts(
            slide,
            [&text](const AbstractShape *shape) {
                const drawing::AbstractTextFrame *frame = shape->textFrame();
                auto *stream = frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
                // An empty frame still adds its line feed and so leaves a blank line.
                text += (stream ? positionedTextOf(stream, { 0, stream->GetLength() - 1 }) : QString()) + QLatin1Char('\n');
            },
            [&text](const objtable::TableGraphic *table) { text += plainTextOf(table, table->wholeRange()) + QLatin1Char('\n'); });
    }
    // This has to come last and once, as a second pass would make "\r\r\n" of each line end.
    return text.replace(QLatin1Char('\n'), QLatin1String("\r\n"));
}
