/*
 * Cuts a range of a text into letters or words and lists all pieces before the caller sees the
 * first. The iterator then only walks through the finished list and doesn't ask the stream again.
 */
#include "vyn/model/text/anim_text_iterator.h"

#include "vyn/model/text/text_stream.h"

#include <QTextBoundaryFinder>

namespace {

class KAnimTextIterator final : public zbase::KUnknown<IAnimTextIterator> {
public:
    HRESULT Next() override
    {
        // The index stops at the size of the list, so further calls go on failing.
        if (m_index < units.size())
            ++m_index;
        return m_index < units.size() ? S_OK : E_FAIL;
    }
    HRESULT Current(TxBeanGCPRange *out) override
    {
        if (!out)
            return E_INVALIDARG;
        if (m_index >= units.size())
            return E_FAIL;
        *out = units.at(m_index);
        return S_OK;
    }

    QVector<TxBeanGCPRange> units;

private:
    int m_index = 0;
};

bool isBlank(QChar c)
{
    // Qt counts both marks as spaces, but they must not be merged into the next unit.
    return c.isSpace() && c != QChar(TxParagraphMark) && c != QChar(TxLineBreak);
}

}

HRESULT createAnimTextIterator(KVynTextStream *text, const TxBeanGCPRange &range, IAnimTextIterator::Unit unit,
    bool mergeBlanks, IAnimTextIterator **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *iterator = new KAnimTextIterator;
    *out = iterator;

    const QString &content = text->GetTextBuffer();
    const int end = qMin(range.end(), content.size());
    QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, content);
    const auto unitEnd = [&](int pos) {
        int stop = pos + 1;
        if (unit == IAnimTextIterator::Letters) {
            letters.setPosition(pos);
            stop = letters.toNextBoundary();
        } else if (text->FindSegmentation(pos, 1, &stop, 0) == S_OK && stop == content.size() - 1) {
            ++stop;
        }
        // At least one sign forward, or the loop below would not end; this also catches the -1 of
        // a finder without a further boundary.
        return qBound(pos + 1, stop, end);
    };
    for (int pos = qMax(0, range.start); pos < end;) {
        int stop = unitEnd(pos);
        // By letters, "a b" gives "a" and " b": the ranges 0 to 1 and 1 to 3.
        while (mergeBlanks && stop < end && isBlank(content.at(stop - 1)))
            stop = unitEnd(stop);
        iterator->units.append({ pos, stop - pos });
        pos = stop;
    }
    return S_OK;
}
