/*
 * Lays out a few runs of text as a block that can be measured and drawn. The constructor turns
 * runs into paragraphs, with formatOf giving each run its character format, and has them laid out
 * at once. The other methods only read that layout, so a change of text or width needs a new
 * block.
 */
#include "core/text/text_block.h"

#include "core/text/fonts.h"
#include "core/text/text_layout.h"
#include "core/text/text_painter.h"
#include "core/text/text_services.h"

#include <QPainter>

static TxCharFormat formatOf(const TxBlock::Run &run)
{
    TxCharFormat format;
    format.latin = TxFonts::installedFamily(run.font);
    if (format.latin.isEmpty()) {
        format.latin = TxFonts::substitute(run.font);
        // The weight is set apart when the wanted font is heavy by name and its substitute isn't.
        format.latinHeavy = TxFonts::isHeavy(run.font) && !TxFonts::isHeavy(format.latin);
        format.symbolText = TxFonts::isSymbolFont(run.font);
        format.symbolFont = format.symbolText ? run.font : QString();
    }
    format.size = run.size;
    format.bold = run.bold;
    format.italic = run.italic;
    format.takeRoomOf(run.font);
    format.underline = run.underline ? TxUnderlineSingle : TxUnderlineNone;
    format.position = run.position;
    format.color = run.color;
    // This comes last, so that it can override what was set above.
    if (run.finish)
        run.finish(format);
    return format;
}

TxBlock::TxBlock(const QVector<Run> &runs, double width, int alignment, std::optional<bool> toLeft)
    : m_width(width)
{
    std::vector<TxParaSource> paragraphs(1);
    paragraphs.back().para.align = alignment;
    for (const Run &run : runs) {
        const TxCharFormat format = formatOf(run);
        const QStringList lines = run.text.split(QLatin1Char('\n'));
        for (int i = 0; i < lines.size(); ++i) {
            // Line breaks start paragraphs, but the end of a run doesn't: "a\nb" followed by a run
            // "c" gives "a" and "bc".
            if (i) {
                paragraphs.emplace_back();
                paragraphs.back().para.align = alignment;
            }
            // A run's own alignment counts for the paragraph that it begins. A negative one means
            // none, and paragraphs after a line break within the run go back to that of the block.
            if (run.align >= 0 && i == 0 && paragraphs.back().text.isEmpty())
                paragraphs.back().para.align = run.align;
            TxSourceReader::append(paragraphs.back(), format, lines.at(i));
        }
    }
    if (runs.isEmpty())
        TxSourceReader::append(paragraphs.back(), formatOf(Run()), QString());
    // The direction is judged from the text, so this has to wait until all runs are in their
    // paragraphs.
    for (TxParaSource &paragraph : paragraphs)
        paragraph.para.rightToLeft = toLeft ? *toLeft : txIsReadToLeft(paragraph.text);
    TxLayout layout;
    layout.width = width;
    m_layout = layout.layOutParagraphs(std::move(paragraphs), nullptr);
}

QSizeF TxBlock::size() const
{
    const QRectF bounds = m_layout->bounds();
    // Without a positive width the block is as wide as its lines; with one, lines that stick out
    // still widen it.
    return QSizeF(m_width > 0 ? qMax(m_width, bounds.width()) : bounds.width(), bounds.height());
}

double TxBlock::linesWidth() const
{
    return m_layout->bounds().width();
}

QVector<double> TxBlock::lineTops() const
{
    QVector<double> tops;
    for (const ZavRenderCache::Line &line : m_layout->lines())
        tops.append(line.top);
    // The height closes the list, so line i reaches from entry i to entry i + 1, and three lines
    // give four values.
    return tops << m_layout->height();
}

void TxBlock::draw(QPainter *painter) const
{
    painter->save();
    // Without a width the lines may begin away from zero, so they are moved to start at the
    // painter's origin.
    if (m_width <= 0)
        painter->translate(-m_layout->bounds().left(), 0);
    const DrawContent content;
    TxPainter(painter, content).draw(*m_layout);
    painter->restore();
}
