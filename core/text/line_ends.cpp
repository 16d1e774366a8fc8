#include "core/text/line_ends.h"

#include "core/text/text_layout.h"

static bool isEastAsian(QChar c)
{
    constexpr ushort First = 0x2E80;
    return c.unicode() >= First && !c.isHighSurrogate();
}

static bool hangs(QChar c)
{
    return QStringLiteral("、。，．").contains(c);
}

void txKeepLineEnds(QTextLine &line, const QString &text, double width, const TxParaFormat &para)
{
    const int start = line.textStart(), end = start + line.textLength();
    if (end >= text.size() || line.textLength() < 2 || !isEastAsian(text.at(end)) || text.at(end - 1).isSpace())
        return;
    // The usual rules took a character along with the one that may not begin the next line.
    const bool movedAlong = end + 1 < text.size() && !text.at(end + 1).isLetterOrNumber();
    if (movedAlong && (!para.kinsoku || (para.hanging && hangs(text.at(end + 1))))) {
        const int hanging = para.kinsoku ? 1 : 0, wanted = end - start + 1 + hanging;
        line.setNumColumns(wanted);
        const double fitting = line.cursorToX(end + 1);
        if (fitting <= width)
            return line.setNumColumns(wanted, width + line.cursorToX(end + 1 + hanging) - fitting);
        line.setLineWidth(width);
    }
    if (!para.kinsoku)
        return;
    int best = end;
    while (best > start + 1 && (para.notFirst.contains(text.at(best)) || para.notLast.contains(text.at(best - 1))))
        --best;
    if (best != end && best > start + 1)
        line.setNumColumns(best - start, width);
}
