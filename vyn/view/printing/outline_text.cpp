/*
 * Turns text into wrapped lines on paper, measured in twips, and paints them. PlainLines gives all
 * its runs one size, one colour and the theme's minor font, and builds a new TxBlock for each
 * question it answers. OutlineText reads the title and the body paragraphs of a slide once, in its
 * constructor, into parts with an indent and perhaps a sign. Lines are then counted through all
 * parts, so fit can name the line where a page ends and drawOutlineEntry can go on from it on the
 * next page.
 */
#include "vyn/view/printing/outline_text.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/paint/painter_ext.h"
#include "core/text/numbering.h"
#include "core/text/text_frame.h"
#include "core/text/text_format.h"
#include "core/text/text_ids.h"
#include "core/text/text_layout.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/marked_text.h"
#include "vyn/model/text/text_fields.h"

#include <cmath>

static QVector<TxBlock::Run> plainWords(const QString &text)
{
    TxBlock::Run run;
    run.text = text;
    return { run };
}

PlainLines::PlainLines(ISlideBase *page, const QString &text, double points, bool bold, const QColor &ink, bool toLeft)
    : PlainLines(page, plainWords(text), points, bold, ink, toLeft)
{
}

// The page must not be null, but its theme may be: the runs then keep the font they came with.
PlainLines::PlainLines(ISlideBase *page, QVector<TxBlock::Run> words, double points, bool bold, const QColor &ink, bool toLeft)
    : m_words(std::move(words))
    , m_toLeft(toLeft)
{
    drawing::IThemeAgent *theme = page->getThemeAgent();
    const drawing::ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    for (TxBlock::Run &run : m_words) {
        if (fonts && !fonts->minorFont().latinFont().typeface.isEmpty())
            run.font = fonts->minorFont().latinFont().typeface;
        // Line breaks and paragraph marks both become newlines, so a title of several paragraphs
        // still fits into one block.
        run.text.replace(QLatin1Char('\v'), QLatin1Char('\n')).replace(QLatin1Char('\r'), QLatin1Char('\n'));
        run.size = points * TwipsPerPoint;
        // A bold title makes each run bold, while in other lines a run keeps its own mark.
        run.bold = run.bold || bold;
        run.color = ink;
    }
}

TxBlock PlainLines::block(double width) const
{
    return TxBlock(m_words, width, m_toLeft ? TxAlignRight : TxAlignLeft, m_toLeft);
}

double PlainLines::width() const
{
    return block().linesWidth();
}

double PlainLines::height(double width) const
{
    return block(width).size().height();
}

QVector<double> PlainLines::lineTops(double width) const
{
    return block(width).lineTops();
}

void PlainLines::draw(zpt::PainterExt *painter, const QRectF &place) const
{
    // Callers go on in their own coordinates, as drawOutlineEntry does with its frame after the
    // number, so the shift has to end with this scope.
    const zpt::GraphicsStorer state(painter->painter());
    painter->translate(place.topLeft());
    block(place.width()).draw(painter->painter());
}

// ---- The outline

constexpr double TitlePoints = 14, TextPoints = 12, LevelIndent = 360;
// The frame covers 60 to 300 twips after the number column, which leaves 120 before words of level
// 0 begin at 420.
constexpr double SignWidth = 240, SignHeight = 170, SignRoom = 420;
static const QString Bullet = QStringLiteral("\u00B7");

static int firstNumberOf(ISlideBase *slide)
{
    int first = 1;
    slide->getPresentation()->pageSetup()->getFirstSlideNumber(&first);
    return first;
}

static QString slideNumber(ISlideBase *slide, int number)
{
    // A number from 0 up is shown as it is; with -1 the slide's place counts. Index 2 in a
    // presentation that starts at 5 gives 7.
    int index = 0;
    slide->getIndex(&index);
    return QString::number(number >= 0 ? number : firstNumberOf(slide) + index);
}

static double numberWidth(ISlideBase *slide)
{
    int count = 0;
    slide->getPresentation()->slides()->getCount(&count);
    // Zeros stand for the digits of the last slide's number: 120 slides from 1 measure "000". The
    // size is that of m_number, so the words of each slide start in the same column, with 4 points
    // to spare.
    const QString widest(QString::number(firstNumberOf(slide) + count - 1).size(), QLatin1Char('0'));
    return std::ceil(PlainLines(slide, widest, TitlePoints).width()) + 4 * TwipsPerPoint;
}

/// Without what was struck out an outline would say something else, as it would with digits that nobody sees.
static QVector<TxBlock::Run> wordsOf(KTextStreamBase *text, const TxBeanGCPRange &range)
{
    QVector<TxBlock::Run> words;
    for (const MarkedRange &piece : markedRangesOf(text, range)) {
        TxBlock::Run run;
        run.text = plainTextOf(text, piece.range);
        run.bold = piece.marks.bold;
        run.italic = piece.marks.italic;
        run.underline = piece.marks.underline;
        run.position = piece.marks.position;
        if (piece.marks.strike)
            run.finish = [](TxCharFormat &format) { format.strike = 1; };
        // Pieces without text are dropped, since add takes an empty list as a line without words.
        if (!run.text.isEmpty())
            words.append(run);
    }
    return words;
}

void OutlineText::add(ISlideBase *slide, const QVector<TxBlock::Run> &words, bool toLeft, bool isTitle, int level, const QString &sign)
{
    const bool isEmpty = words.isEmpty();
    // An empty line takes the room of a letter.
    const PlainLines lines(slide, isEmpty ? plainWords(QStringLiteral(" ")) : words, isTitle ? TitlePoints : TextPoints, isTitle, m_ink, toLeft);
    std::optional<PlainLines> before;
    // An empty paragraph keeps its room but gets no bullet or number.
    if (!isEmpty && !sign.isEmpty())
        before.emplace(slide, sign, TextPoints, sign == Bullet, m_ink, toLeft);
    // With a number column of 300 twips, level 1 is indented by 300 + 420 + 360 = 1080. That is
    // counted from the side where the line begins.
    m_parts.push_back({ lines, m_numberWidth + SignRoom + level * LevelIndent, before, isEmpty, toLeft });
}

// add reads m_ink and m_numberWidth, so both must be set before the body runs.
OutlineText::OutlineText(ISlideBase *slide, int number, const QColor &ink)
    : m_ink(ink)
    , m_number(slide, slideNumber(slide, number), TitlePoints, false, ink)
    , m_numberWidth(numberWidth(slide))
{
    // Gives null for a shape without text, and for one that isn't seen in shows unless it is a
    // title. Both loops below rely on that to pass over it.
    const auto streamOf = [](VynIndividualShape *shape) {
        // Slides that show only a picture or film have their title above them, or hide it.
        const bool isTold = isTitleType(shape->placeholderType()) || isSeenInShows(shape);
        const drawing::AbstractTextFrame *frame = isTold ? shape->textFrame() : nullptr;
        return frame && frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
    };
    QVector<TxBlock::Run> title;
    bool isTitleToLeft = false;
    for (VynIndividualShape *shape : titlesOf(slide)) {
        KTextStreamBase *stream = streamOf(shape);
        zbase::tv_stdptr<KTextParaBase> first;
        // The first title with words wins; one that yields none leaves the list empty, so the next
        // is tried.
        if (!stream || !title.isEmpty() || FAILED(stream->GetCurTextPara(0, first.put(), nullptr)))
            continue;
        // The last position holds the closing paragraph mark, which would add an empty line.
        title = wordsOf(stream, { 0, stream->GetLength() - 1 });
        isTitleToLeft = txRunsToLeft(first.get());
    }
    add(slide, title, isTitleToLeft, true, 0, {});
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const PlaceholderType type = shape->placeholderType();
        const bool isBody = type == PlaceholderBody || type == PlaceholderSubtitle || type == PlaceholderObject;
        KTextStreamBase *stream = isBody ? streamOf(shape) : nullptr;
        for (int para = 0; stream && para < stream->GetParaCount(); ++para) {
            zbase::tv_stdptr<KTextParaBase> format;
            TxBeanGCPRange range;
            // A paragraph that can't be read ends this shape; those before it stay in the outline.
            if (FAILED(stream->GetCurTextPara(para, format.put(), &range)) || !format)
                break;
            int level = 0, list = TxNoList;
            format->GetOutline(&level);
            format->GetListType(&list, nullptr);
            const ParagraphNumber number = paragraphNumberAt(stream, range.start);
            // One level is added so that top paragraphs stand a step further in than the title.
            // Any list that isn't numbered shows the same bullet.
            add(slide, wordsOf(stream, { range.start, range.length - 1 }), txRunsToLeft(format.get()), false, level + 1,
                list == TxNumberList ? numberText(number.style, number.shown) : list != TxNoList ? Bullet : QString());
        }
    }
}

double OutlineText::width(double most) const
{
    double widest = 0;
    // A line that begins at the right needs the whole width, however short it is.
    for (const Part &part : m_parts)
        widest = std::max(widest, part.toLeft ? most : part.indent + part.lines.width());
    return std::min(widest, most);
}

double OutlineText::height(double width) const
{
    double sum = 0;
    for (const Part &part : m_parts)
        sum += part.lines.height(width - part.indent);
    return sum;
}

const QVector<double> &OutlineText::lineTops(const Part &part, double width)
{
    // The key is the width of the whole entry, not of the part. It starts at -1, which no real
    // width equals, so the first call fills tops.
    if (part.topsAt != width) {
        part.tops = part.lines.lineTops(width - part.indent);
        part.topsAt = width;
    }
    return part.tops;
}

std::pair<int, double> OutlineText::fit(const QSizeF &place, int from) const
{
    double sum = 0;
    int line = 0;
    for (const Part &part : m_parts) {
        const QVector<double> &tops = lineTops(part, place.width());
        // tops has one entry more than there are lines, the bottom of the last: three lines of 280
        // give 0, 280, 560, 840.
        for (int i = 1; i < tops.size(); ++i, ++line) {
            const double height = tops[i] - tops[i - 1];
            if (line > from && sum + height > place.height() + 1)
                return { line, sum };
            if (line >= from)
                sum += height;
        }
    }
    return { End, sum };
}

void OutlineText::drawOutlineEntry(zpt::PainterExt *painter, const QRectF &place, int from) const
{
    // An entry continued from a later line doesn't repeat its number and frame.
    if (!from) {
        m_number.draw(painter, QRectF(place.topLeft(), QSizeF(m_numberWidth, place.height())));
        const zpt::GraphicsStorer state(painter->painter());
        painter->painter()->setPen(QPen(m_ink, 10));
        painter->painter()->setBrush(Qt::NoBrush);
        painter->painter()->drawRect(QRectF(place.left() + m_numberWidth + 60, place.top() + 70, SignWidth, SignHeight));
    }
    double top = place.top();
    int line = 0;
    const int end = fit(place.size(), from).first;
    for (const Part &part : m_parts) {
        const QVector<double> &tops = lineTops(part, place.width());
        const int count = tops.size() - 1, first = qMax(from - line, 0), last = qMin(end - line, count);
        // Must come before the skip, or the parts after a skipped one would count from the wrong
        // line.
        line += count;
        if (first >= last)
            continue;
        const double height = tops[last] - tops[first];
        // Indents and signs are at the right where people begin there.
        const double before = part.toLeft ? m_numberWidth + SignRoom : part.indent;
        // The width loses the full indent in both directions. Where lines begin at the right, the
        // left edge stays at level 0, so the right edge moves in by 360 for each level.
        const QRectF own(place.left() + before, top, place.width() - part.indent, height);
        if (!part.isEmpty) {
            const zpt::GraphicsStorer state(painter->painter());
            // Clipped just where some lines are left out, because the block below paints all of
            // them; a whole part may reach a little over its edges.
            if (height < tops[count])
                painter->painter()->setClipRect(own, Qt::IntersectClip);
            // Moved up so that line first lands at top, with those before it outside the clip.
            part.lines.draw(painter, own.translated(0, -tops[first]));
        }
        // A part continued from the page before has shown its sign there.
        if (part.sign && !first) {
            // At least 80 twips stay between sign and words, as the sign is aligned to the far
            // side of its room. A bullet 60 wide gets 180.
            const double room = qMax(180.0, part.sign->width() + 80);
            part.sign->draw(painter, QRectF(part.toLeft ? own.right() : own.left() - room, top, room, height));
        }
        top += height;
    }
}
