/*
 * Lays text out again to find how much wider or higher its box would have to be elsewhere. Widths
 * come in as EMU, are measured in twips and go back as EMU. Laying out is bound to the time
 * MomentToFit grants: when that is over, paragraphsOf gives no paragraphs, and missingRoom then
 * asks for no room.
 */
#include "vyn/io/content/text_room.h"

#include "core/base/units.h"
#include "core/text/text_frame.h"
#include "core/text/text_layout.h"
#include "vyn/model/shapes/fit_text.h"

#include <algorithm>
#include <memory>
#include <vector>

using namespace drawing;

namespace {

/// With what stands before it.
double widestLine(const TxParagraph &paragraph)
{
    const TxParaFormat &para = paragraph.source().para;
    double widest = 0;
    // The first line alone has the first indent: with left 360, first -180 and widths of 1000, it
    // ends at 1180, the next one at 1360.
    for (const TxParagraph::Line &line : paragraph.lines())
        widest = std::max(widest, para.left + (line.start ? 0 : para.first) + line.width);
    return widest;
}

bool isWrapped(const std::shared_ptr<const TxParagraph> &paragraph)
{
    // Line breaks in the text make lines of their own: with two breaks three lines are expected,
    // and a fourth shows that the width broke one.
    return int(paragraph->lines().size()) > paragraph->source().text.count(QChar(TxLineBreak)) + 1;
}

/// Null for texts whose lines don't run across their box from side to side.
AbstractTextStream *linesOf(const AbstractTextFrame *text)
{
    const bool runsAcross = !text->isMath() && text->textWrap() != TextWrapEnum::None && text->verticalType() == TextVerticalType::Horizontal;
    return runsAcross ? text->textstream() : nullptr;
}

/// None where that takes longer than a moment.
std::vector<std::shared_ptr<const TxParagraph>> paragraphsOf(const AbstractTextFrame *text, const TxLayout &layout)
{
    TxSourceReader reader(text->textstream(), text->getTheme(), text->fontScale(), TxUpright::None);
    std::vector<std::shared_ptr<const TxParagraph>> paragraphs;
    for (TxParaSource source; reader.next(source) && !MomentToFit::isOver();)
        paragraphs.push_back(layout.paragraph(source));
    // Asked again, since the loop may have ended for lack of time, and half a text would give a
    // wrong measure.
    if (MomentToFit::isOver())
        paragraphs.clear();
    return paragraphs;
}

}

double missingRoom(const AbstractTextFrame *text, double width, double most, double doubt)
{
    constexpr double Step = TwipsPerPoint / 2, Rounding = TwipsPerPoint; // places are rounded, too
    if (!linesOf(text))
        return 0;
    TxLayout layout;
    layout.width = width / EmuPerTwip;
    const double own = layout.width, longest = own + most / EmuPerTwip;
    const auto paragraphs = paragraphsOf(text, layout);
    double needed = own;
    // No line is broken by the width here, so the widest counts, times doubt: in a width of 5000,
    // a line of 4800 with a doubt of 1.1 needs 5280, so 280 more, unless most allows less.
    if (std::none_of(paragraphs.begin(), paragraphs.end(), isWrapped)) { // nobody sees how much room there is
        for (const auto &paragraph : paragraphs)
            needed = std::max(needed, std::min(longest, widestLine(*paragraph) * doubt));
        return (needed - own) * EmuPerTwip;
    }
    for (const auto &paragraph : paragraphs) {
        TxParaSource source = paragraph->source();
        for (TxCharFormat &format : source.formats)
            format.kerning = false;
        // Starts at what earlier paragraphs need and widens by half a point until the text without
        // kerning takes no more lines than before. The extra Step in the limit lets the last try
        // be at longest itself. If none fits, needed stays as it was.
        for (double tried = needed; tried < longest + Step && !MomentToFit::isOver(); tried += Step) {
            layout.width = std::min(tried, longest) - Rounding;
            const auto plain = layout.paragraph(source);
            if (plain->lines().size() > paragraph->lines().size() || widestLine(*plain) > layout.width)
                continue;
            needed = std::min(tried, longest);
            break;
        }
    }
    return (needed - own) * EmuPerTwip;
}

QSizeF missingSpace(const AbstractTextFrame *text, const QSizeF &space)
{
    // Words that are a little smaller elsewhere do no harm, but lose their tabs with it.
    constexpr double OtherFont = 1.02, OtherFontWithTabs = 1.15;
    if (!linesOf(text) || text->column() > 1)
        return { 0, 0 };
    TxLayout layout;
    layout.width = space.width() / EmuPerTwip;
    layout.reduction = text->lineSpaceReduction();
    const auto paragraphs = paragraphsOf(text, layout);
    double widest = 0; // tabs count from the indent there
    for (const auto &paragraph : paragraphs) {
        if (paragraph->source().text.contains(QLatin1Char('\t')))
            widest = std::max(widest, widestLine(*paragraph) + paragraph->source().para.left);
    }
    const double height = layout.arrange(paragraphs)->height() * (widest > 0 ? OtherFontWithTabs : OtherFont);
    const auto followsWidth = [](const auto &one) { return isWrapped(one) || one->source().para.align != TxAlignLeft; };
    // Such text moves with the width of its box, so no more width is asked for. This comes after
    // the height, which still depends on whether widest found tabs.
    if (std::any_of(paragraphs.begin(), paragraphs.end(), followsWidth))
        widest = 0;
    return QSizeF(std::max(0.0, widest * OtherFont * EmuPerTwip - space.width()), std::max(0.0, height * EmuPerTwip - space.height()));
}
