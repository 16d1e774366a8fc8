#include "core/text/line_ends.h"

#include "core/text/text_layout.h"

#include <algorithm>

static bool isEastAsian(QChar c)
{
    constexpr ushort First = 0x2E80;
    return c.unicode() >= First && !c.isHighSurrogate();
}

static bool hangs(QChar c)
{
    return QStringLiteral("、。，．").contains(c);
}

/// How many letters stand in the line, whatever their width; width: what it is aligned in.
static void setLength(QTextLine &line, int letters, double width)
{
    int columns = letters;
    line.setNumColumns(columns);
    while (line.textLength() > letters && columns > 1) // two dashes may share one sign, which counts once
        line.setNumColumns(--columns);
    line.setNumColumns(columns, qMax(width, line.naturalTextWidth() + 0.05));
}

/// Whether a line of Chinese text may end before the character, which the usual rules forbid beside any quote.
static bool endsAtQuote(const QString &text, int at)
{
    const QChar before = text.at(at - 1), behind = text.at(at);
    if (behind == QChar(0x2018) || behind == QChar(0x201C))
        return isEastAsian(before) && !QStringLiteral("（《〈【「『〔［｛").contains(before);
    return (before == QChar(0x2019) || before == QChar(0x201D)) && isEastAsian(behind)
        && (behind.isLetterOrNumber() || QStringLiteral("（《〈【「『〔［｛").contains(behind));
}

/// Makes the line longer by what fits before or behind a quote. Returns where it ends.
static int fillUpToQuote(QTextLine &line, const QString &text, double width)
{
    const int start = line.textStart(), end = start + line.textLength();
    constexpr int Farthest = 16; // only the next few letters were taken along with a quote
    int best = end;
    for (int at = end + 1; at < qMin(text.size(), end + Farthest) && !text.at(at - 1).isSpace(); ++at) {
        if (!endsAtQuote(text, at))
            continue;
        setLength(line, at - start, width);
        if (line.cursorToX(at) > width)
            break;
        best = at;
    }
    if (best != end)
        setLength(line, best - start, width);
    else if (line.textLength() != end - start)
        line.setLineWidth(width);
    return best;
}

void txKeepLineEnds(QTextLine &line, const QString &text, double width, const TxParaFormat &para)
{
    const int start = line.textStart(), whole = start + line.textLength();
    if (whole >= text.size() || line.textLength() < 1 || text.at(whole - 1) == QChar::LineSeparator)
        return;
    const int end = fillUpToQuote(line, text, width);
    if (end >= text.size() || line.textLength() < 2 || !isEastAsian(text.at(end)) || text.at(end - 1).isSpace())
        return;
    // The usual rules took a character along with the one that may not begin the next line.
    const bool movedAlong = end + 1 < text.size() && !text.at(end + 1).isLetterOrNumber();
    if (movedAlong && (!para.kinsoku || (para.hanging && hangs(text.at(end + 1))))) {
        const int hanging = para.kinsoku ? 1 : 0, wanted = end - start + 1 + hanging;
        setLength(line, wanted, width);
        const double fitting = line.cursorToX(end + 1);
        if (fitting <= width)
            return setLength(line, wanted, width + line.cursorToX(end + 1 + hanging) - fitting);
        line.setLineWidth(width);
    }
    if (!para.kinsoku)
        return;
    int best = end;
    while (best > start + 1 && (para.notFirst.contains(text.at(best)) || para.notLast.contains(text.at(best - 1))))
        --best;
    if (best != end && best > start + 1)
        setLength(line, best - start, width);
}

void txKeepNumber(QTextLine &line, const QString &text, double width)
{
    // Qt knows that numbers stay together, but where a text begins with "8.000" it breaks behind the point.
    const bool isTorn = line.textStart() == 0 && line.textLength() == 2 && text.size() > 2 && text.at(0).isDigit()
        && QStringLiteral(".,:").contains(text.at(1)) && text.at(2).isDigit();
    int letters = 2;
    while (isTorn && letters < text.size() && line.cursorToX(letters) <= width)
        setLength(line, ++letters, width);
    if (isTorn && letters > 2)
        setLength(line, letters - 1, width);
}

void txKeepTabs(QTextLine &line, const QTextLayout &layout, double width)
{
    const QString text = layout.text();
    const int start = line.textStart(), end = start + line.textLength();
    int first = end;
    while (first > start && text.at(first - 1) == QLatin1Char('\t'))
        --first;
    double last = 0;
    for (const QTextOption::Tab &stop : layout.textOption().tabs())
        last = stop.position <= width ? std::max(last, stop.position) : last;
    // The first one can't leave without the word before it. Each question lays out the line anew, so few are asked.
    int at = first + 1, behind = end;
    for (int next = at; at < behind; next = at + (behind - at) / 2) {
        if (line.cursorToX(next) >= last)
            behind = next;
        else
            at = next + 1;
    }
    if (at < end)
        line.setLineWidth(line.cursorToX(at) - 0.5); // a line takes along the tab that leads to its edge
}
