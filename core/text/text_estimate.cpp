/*
 * Bounds the height of a text from above by summed letter widths and font metrics, and compares
 * that with the height at hand. txIsSurelyWithin reads one paragraph after another, mostHeight
 * bounds each, and mostLines counts its lines with the widths that widthsOf keeps for each font.
 * What can't be bounded comes back as -1 lines or an infinite height, which carries through the
 * sum and ends in false. Every doubt has to be rounded up, or a text that is too high would pass.
 */
#include "core/text/text_estimate.h"

#include "core/text/fonts.h"
#include "core/text/math_face.h"
#include "core/text/text_layout.h"

#include <QFontMetricsF>
#include <QHash>

#include <array>
#include <cmath>
#include <limits>

namespace {

constexpr int KnownLetters = 0x250; ///< Latin ones: others may join or turn
constexpr double Unknown = std::numeric_limits<double>::infinity();

/// For a size of 1.
using Widths = std::array<float, KnownLetters>;

const Widths &widthsOf(const QString &family, bool bold, bool italic)
{
    // Measured once for each font and kept. The result refers into this table, so take it as good
    // only until the next call; mostLines asks anew for each segment.
    static QHash<QString, Widths> known;
    const QString key = family + QLatin1Char(bold ? 'b' : ' ') + QLatin1Char(italic ? 'i' : ' ');
    auto found = known.find(key);
    if (found == known.end()) {
        // Measured large and scaled down, so that rounding hardly matters: an advance of 556
        // becomes 0.556, or 6.672 at size 12.
        constexpr double Size = 1000;
        const QFontMetricsF metrics(TxFonts::font(family, Size, bold, italic));
        Widths widths {};
        for (int c = ' '; c < KnownLetters; ++c)
            widths[size_t(c)] = float(metrics.horizontalAdvance(QChar(c)) / Size);
        found = known.insert(key, widths);
    }
    return *found;
}

double widthOf(QChar c, const Widths &widths)
{
    constexpr double Em = 1;
    const ushort code = c.unicode();
    const bool isPunctuation = code >= 0x2010 && code <= 0x2026;
    // Control characters such as a tab lie below the blank and are Unknown, so their zeros in the
    // table are never read. Dashes, quotes and the ellipsis count as a full em.
    return code < KnownLetters && code >= ' ' ? double(widths[code]) : isPunctuation ? Em : Unknown;
}

/// As many as there can be: letters that are kerned take less.
int mostLines(const TxParaSource &source, double room)
{
    constexpr double Air = 1.02;
    int lines = 1;
    double line = 0, word = 0, longest = 0;
    const auto endWord = [&](double blank) {
        if (line + word > room && line > 0) {
            ++lines;
            line = 0;
        }
        longest = qMax(longest, word);
        line += word + blank;
        word = 0;
    };
    for (const TxSegment &segment : source.segments) {
        const TxCharFormat &format = source.formats.at(segment.format);
        const Widths &widths = widthsOf(segment.family, format.bold || segment.heavy, format.italic);
        for (int i = segment.start; i < segment.start + segment.length; ++i) {
            const QChar c = source.text.at(i);
            if (c == QChar::LineSeparator) {
                endWord(0);
                ++lines;
                line = 0;
                continue;
            }
            // Negative spacing counts as none, since narrower letters could only lower the number
            // of lines.
            const double width = (widthOf(c, widths) * format.size + qMax(0.0, format.spacing)) * Air;
            if (width >= Unknown)
                return -1;
            if (c == QLatin1Char(' '))
                endWord(width);
            else
                word += width;
        }
    }
    endWord(0);
    return longest > room ? -1 : lines; // a word that is torn may be torn anywhere
}

double mostHeight(const TxParaSource &source)
{
    if (source.hasMath || source.para.rightToLeft || source.para.breakInWord)
        return Unknown;
    double ascent = 0, descent = 0, largest = 0;
    const auto add = [&](const TxCharFormat &format, const QString &family, bool heavy) {
        const TxFontMetrics &metrics = TxFonts::metrics(family, format.bold || heavy, format.italic);
        ascent = qMax(ascent, qMax(metrics.ascent, format.latinAscent) * format.size);
        descent = qMax(descent, qMax(metrics.descent, format.latinDescent) * format.size);
        largest = qMax(largest, format.size);
    };
    for (const TxSegment &segment : source.segments)
        add(source.formats.at(segment.format), segment.family, segment.heavy);
    // Formats that no segment uses count too; they can only raise the bound.
    for (const TxCharFormat &format : source.formats)
        add(format, format.latin, format.latinHeavy);

    const TxParaFormat &para = source.para;
    // One em for each character and one for the gap: a single bullet at size 10 takes 20.
    const double bullet = source.bullet.exists() ? source.formats.at(source.bullet.format).size * (source.bullet.text.size() + 1) : 0;
    // Every line gets the room of the narrowest one. With width 200, left 30, first -20, bullet 20
    // and right 0, start is 10, the text begins at 30 and room is 170.
    const double start = qMax(0.0, para.left + para.first), room = source.width - qMax(para.left, start + qMax(-para.first, bullet)) - para.right;
    const int lines = room > largest ? mostLines(source, room) : -1;
    if (lines < 0)
        return Unknown;
    const int spacing = para.lineSpacing;
    // Either a fixed height or a percentage of the natural one, at least 10: a natural 12 at 150
    // gives 18.
    const double line = TxLineSpacing::isTwips(spacing) ? TxLineSpacing::amount(spacing)
                                                        : qMax(ascent + descent, largest * source.leastHeight) * qMax(0.1, TxLineSpacing::amount(spacing) / 100.0);
    const auto space = [&](int packed) {
        return TxParaSpace::isTwips(packed) ? TxParaSpace::amount(packed) : TxParaSpace::amount(packed) / 100.0 * largest * source.leastHeight;
    };
    return lines * line + space(para.spaceBefore) + space(para.spaceAfter);
}

}

bool txIsSurelyWithin(const TxLayout &layout, ITextStream *text, double height)
{
    constexpr int Long = 2000; // letters; those fill a page anyway
    if (layout.width <= 0 || layout.columns > 1 || layout.upright != TxUpright::None || (layout.math && layout.math->hasMath()) || text->GetLength() > Long)
        return false;
    TxSourceReader reader(text, layout.theme, layout.fontScale, layout.upright);
    double all = 0;
    // Stops as soon as the sum exceeds the height; an infinite paragraph ends it at once.
    for (TxParaSource source; all <= height && reader.next(source);) {
        source.width = layout.width;
        all += mostHeight(source);
    }
    return all <= height;
}
