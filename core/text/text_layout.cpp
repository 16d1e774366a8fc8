/*
 * Breaks the text of a stream into lines, stacks these in columns and answers where a position is
 * drawn and which position a point hits. layOut reads one source per paragraph, takes over earlier
 * layouts with an equal source and lets arrange place the lines in a new ZavRenderCache. After
 * mere edits layOutChanged reads less, and the full way follows when it gives up. Questions to the
 * cache find the paragraph by its start, then convert between stream and displayed positions,
 * which differ where fields show their text, and then look for the line.
 */
#include "core/text/text_layout.h"

#include "core/text/fonts.h"
#include "core/text/math_face.h"
#include "core/text/text_stream.h"

#include <cmath>

// ----------------------------------------------------------------------------------------------------------- TxLayout

double TxLayout::lineWidth() const
{
    // The gaps go off first, then the columns share the rest: 1000 wide with three columns and a
    // gap of 50 gives 300. Wide gaps still leave 20. A width of 0 or less passes unchanged and
    // means unbroken lines.
    return columns > 1 && width > 0 ? qMax(20.0, (width - (columns - 1) * columnGap) / columns) : width;
}

namespace {

/// Finds paragraphs of an earlier layout. After an edit those before it keep their place from the start, those behind it
/// from the end.
class Earlier {
public:
    // The shift is the old count less the new one. With 10 paragraphs before and 11 now it is -1,
    // so the present paragraph 8 is looked for at 8 and then at 7.
    Earlier(const ZavRenderCache *cache, size_t count)
        : m_cache(cache)
        , m_shift(cache ? int(cache->paragraphs().size()) - int(count) : 0)
    {
    }
    template <class Same>
    std::shared_ptr<const TxParagraph> find(int index, Same &&same) const
    {
        if (!m_cache)
            return nullptr;
        for (const int at : { index, index + m_shift }) {
            if (at < 0 || at >= int(m_cache->paragraphs().size()))
                continue;
            const auto &layout = m_cache->paragraphs()[size_t(at)].layout;
            if (same(layout->source()))
                return layout;
            if (!m_shift)
                break;
        }
        return nullptr;
    }

private:
    const ZavRenderCache *m_cache;
    int m_shift;
};

}

/// A text as it was stored when it was laid out, and what all its paragraphs had in common.
struct TxStoredText {
    TxData data;
    uint32_t styles = txStyleChanges();
    QString familyInstead = TxFonts::familyInstead();
    drawing::IThemeAgent *theme;
    double width, fontScale, reduction;
    TxUpright upright;

    bool looksLike(const TxStoredText &o) const
    {
        // The data isn't compared here, as SharedParagraphs does that piece by piece. A difference
        // in these values may touch every paragraph and rules out the quick way.
        return styles == o.styles && familyInstead == o.familyInstead && theme == o.theme && width == o.width
            && fontScale == o.fontScale && reduction == o.reduction && upright == o.upright;
    }
};

namespace {

/// Finds the paragraphs at the start and at the end that two versions of a text share.
class SharedParagraphs {
public:
    SharedParagraphs(const TxData &a, const TxData &b)
        : m_a(a)
        , m_b(b)
    {
        // Counts from the front, then from the back, but no paragraph twice. From A B C to A X B C
        // before is 1 and behind is 2; from A A to A A A before is 2 and nothing is left for
        // behind.
        const int most = qMin(a.paras.size(), b.paras.size());
        for (Place place; before < most && isShared(place, 1); ++before) { }
        for (Place place; behind < most - before && isShared(place, -1); ++behind) { }
    }
    int before = 0, behind = 0;

private:
    struct Place {
        int paras = 0, spans = 0, letters = 0; ///< passed so far
    };
    template <class Items> static auto &itemAt(const Items &items, int passed, int step)
    {
        return items.at(step > 0 ? passed : items.size() - 1 - passed);
    }
    bool isShared(Place &place, int step) const
    {
        const TxPara &a = itemAt(m_a.paras, place.paras, step), &b = itemAt(m_b.paras, place.paras, step);
        // Properties are compared by address, so equal ones in two objects count as changed; that
        // costs another reading of the paragraph.
        if (a.length != b.length || a.pap.get() != b.pap.get())
            return false;
        for (int left = a.length; left > 0; ++place.spans) {
            const TxSpan &x = itemAt(m_a.spans, place.spans, step), &y = itemAt(m_b.spans, place.spans, step);
            if (x.length != y.length || x.chp.get() != y.chp.get())
                return false;
            left -= x.length;
        }
        const auto letters = [&](const QString &text) {
            // From the back a paragraph begins its own length before what was passed: in 20
            // letters with 6 passed, one of 5 letters begins at 9.
            return text.constData() + (step > 0 ? place.letters : text.size() - place.letters - a.length);
        };
        if (!std::equal(letters(m_a.text), letters(m_a.text) + a.length, letters(m_b.text)))
            return false;
        place.letters += a.length;
        ++place.paras;
        return true;
    }

    const TxData &m_a, &m_b;
};

}

std::shared_ptr<const TxStoredText> TxLayout::storedText(ITextStream *stream) const
{
    const auto *text = dynamic_cast<KTextStreamBase *>(stream);
    // Null closes the quick way for this layout and for the next one built on it. Unbroken lines
    // are left out because they are aligned within the widest of them, so one edit can move all
    // the others.
    if (!text || shown || width <= 0 || !text->data().fields.isEmpty() || (math && math->hasMath()))
        return nullptr;
    auto stored = std::make_shared<TxStoredText>();
    stored->data = text->data();
    stored->theme = theme;
    // Region height and the number of columns aren't kept, since arrange places all lines anew in
    // any case.
    stored->width = lineWidth();
    stored->fontScale = fontScale;
    stored->reduction = reduction;
    stored->upright = upright;
    return stored;
}

std::shared_ptr<ZavRenderCache> TxLayout::layOut(ITextStream *stream, const ZavRenderCache *cache) const
{
    const auto stored = storedText(stream);
    TxSourceReader reader(stream, theme, fontScale, upright);
    reader.setMath(math, lineWidth());
    std::shared_ptr<ZavRenderCache> made;
    if (isOnlyEdited && stored && cache && cache->m_stored && stored->looksLike(*cache->m_stored))
        made = layOutChanged(reader, *stored, *cache);
    if (!made) {
        std::vector<TxParaSource> sources;
        // layOutChanged may have read some paragraphs before it gave up, so the reader goes back
        // to the start.
        reader.goTo(0, 0);
        for (TxParaSource source; reader.next(source);)
            sources.push_back(std::move(source));
        made = layOutParagraphs(std::move(sources), cache);
    }
    made->m_stored = stored;
    return made;
}

/// Reads only paragraphs that were edited. Null when others look different, too.
std::shared_ptr<ZavRenderCache> TxLayout::layOutChanged(
    TxSourceReader &reader, const TxStoredText &now, const ZavRenderCache &earlier) const
{
    const SharedParagraphs shared(earlier.m_stored->data, now.data);
    const int count = now.data.paras.size(), shift = int(earlier.m_paragraphs.size()) - count;
    std::vector<std::shared_ptr<const TxParagraph>> paragraphs;
    paragraphs.reserve(size_t(count));
    bool isTried = false;
    for (int i = 0; i < count; ++i) {
        const bool isShared = i < shared.before || i >= count - shared.behind;
        const int old = i < shared.before ? i : i + shift;
        // Edited paragraphs are looked up, too: their content may turn out equal in spite of new
        // property objects, and then the old layout stays.
        const auto known = old >= 0 && old < int(earlier.m_paragraphs.size()) ? earlier.m_paragraphs[size_t(old)].layout : nullptr;
        // skip() moves the reader on and must not run before one shared paragraph was read and
        // compared in full. When it refuses, the paragraph is read after all.
        if (isShared && isTried && reader.skip(known->source())) {
            paragraphs.push_back(known);
            continue;
        }
        TxParaSource source;
        if (!reader.next(source))
            return nullptr;
        source.width = lineWidth();
        source.reduction = reduction;
        // Taken over from the old layout, because the work of the paragraphs isn't summed up here.
        source.isUnbroken = known && known->source().isUnbroken;
        const bool isSame = known && source.isEqual(known->source());
        // The first one tells whether fonts of the theme are still the same.
        if (isShared && !isTried && !isSame)
            return nullptr;
        isTried |= isShared;
        paragraphs.push_back(isSame ? known : std::make_shared<const TxParagraph>(std::move(source)));
    }
    return arrange(std::move(paragraphs));
}

std::shared_ptr<ZavRenderCache> TxLayout::layOutParagraphs(
    std::vector<TxParaSource> sources, const ZavRenderCache *cache) const
{
    for (TxParaSource &source : sources) {
        source.width = lineWidth();
        source.reduction = reduction;
    }
    const Earlier earlier(cache, sources.size());

    if (width <= 0) {
        // Lines are aligned within the widest of them, which must be known first.
        double widest = regionWidth;
        // Broken lines don't tell how wide they would be.
        const Earlier unbroken(cache && cache->m_width <= 0 ? cache : nullptr, sources.size());
        for (size_t i = 0; i < sources.size(); ++i) {
            // The old width came from the widest paragraph of that time and must not make equal
            // text look changed. So it is taken over for the comparison and set back to 0 for
            // measuring.
            auto known = unbroken.find(int(i), [&](const TxParaSource &old) {
                sources[i].width = old.width;
                return sources[i].isEqual(old);
            });
            sources[i].width = 0;
            // When the widest is 1200.3, every source gets a width of 1203 below.
            widest = qMax(widest, known ? known->naturalWidth() : TxParagraph(sources[i]).naturalWidth());
        }
        // Rounding must not push the last word of the widest line into the next one.
        for (TxParaSource &source : sources)
            source.width = std::ceil(widest) + 2;
    }

    // Bounds the time for a huge text: once the paragraphs so far exceed this work, the following
    // ones are laid out with isUnbroken.
    constexpr int64_t MostWork = TxParagraph::MostLines;
    std::vector<std::shared_ptr<const TxParagraph>> paragraphs;
    paragraphs.reserve(sources.size());
    int64_t work = 0;
    for (size_t i = 0; i < sources.size(); ++i) {
        sources[i].isUnbroken = work > MostWork;
        auto known = earlier.find(int(i), [&](const TxParaSource &old) { return sources[i].isEqual(old); });
        paragraphs.push_back(known ? known : std::make_shared<const TxParagraph>(std::move(sources[i])));
        // Reused layouts count like new ones, so the same text reaches the limit at the same
        // paragraph with or without a cache.
        work += paragraphs.back()->work();
    }
    return arrange(std::move(paragraphs));
}

std::shared_ptr<ZavRenderCache> TxLayout::layOutText(const QString &text, ITextStream *stream) const
{
    TxParaSource source;
    TxSourceReader reader(stream, theme, fontScale, upright);
    if (!reader.next(source))
        return nullptr;
    // Only the first paragraph of the stream is read, as a pattern for the format; its text gives
    // way to the given one. A stream without paragraphs gave null above.
    TxSourceReader::replaceText(source, text, upright);
    return arrange({ paragraph(std::move(source)) });
}

std::shared_ptr<const TxParagraph> TxLayout::paragraph(TxParaSource source) const
{
    source.width = lineWidth();
    source.reduction = reduction;
    return std::make_shared<const TxParagraph>(std::move(source));
}

std::shared_ptr<ZavRenderCache> TxLayout::arrange(std::vector<std::shared_ptr<const TxParagraph>> paragraphs) const
{
    auto cache = std::make_shared<ZavRenderCache>();
    // Unbroken lines are all aligned within the widest.
    const double columnWidth = width > 0 || paragraphs.empty() ? lineWidth() : paragraphs.front()->source().width;
    cache->m_math = math;
    cache->m_shown = shown;
    cache->m_width = lineWidth();
    cache->m_scale = fontScale;
    double y = 0, lowest = 0, left = 0, right = 0;
    int column = 0, stream = 0, display = 0;
    // Reads column by reference and so follows the column breaks below. Right to left, three
    // columns 300 wide with gaps of 50 begin at 700, 350 and 0.
    auto columnX = [&] { return (columnsRightToLeft ? columns - 1 - column : column) * (columnWidth + columnGap); };
    bool any = false;

    for (size_t i = 0; i < paragraphs.size(); ++i) {
        const auto &layout = paragraphs[i];
        ZavRenderCache::Paragraph para;
        para.layout = layout;
        para.spaceBefore = i || outerSpacing ? layout->spaceBefore() : 0;
        para.spaceAfter = i + 1 < paragraphs.size() || outerSpacing ? layout->spaceAfter() : 0;
        para.firstLine = int(cache->m_lines.size());
        para.streamStart = stream;
        para.displayStart = display;
        para.displayLength = layout->source().text.size() + 1;
        para.top = y;
        y += para.spaceBefore;
        for (size_t l = 0; l < layout->lines().size(); ++l) {
            const TxParagraph::Line &box = layout->lines()[l];
            // Letters of scaled slides are rounded: no line leaves its column for that.
            const double spare = 1 + box.height / 50;
            // The last column takes whatever is left, and a line too high for the region stays at
            // the top of its column instead of wandering through all of them. At a height of 500
            // spare is 11, so in a region of 2000 a line that ends at 2011 stays.
            if (column + 1 < columns && regionHeight > 0 && y + box.height > regionHeight + spare && y > 0) {
                ++column;
                // Space before the paragraph is dropped at the top of a new column.
                y = 0;
                if (l == 0)
                    para.top = 0;
            }
            cache->m_lines.push_back({ int(i), int(l), columnX(), y, column });
            const double x = columnX() + box.x;
            left = any ? qMin(left, x) : x;
            right = any ? qMax(right, x + box.width) : x + box.width;
            any = true;
            y += box.height;
            lowest = qMax(lowest, y);
        }
        // A bullet may stand left of the line boxes and would be missing from the bounds.
        if (layout->source().bullet.exists() && !layout->source().bullet.isWaiting)
            left = qMin(left, columnX() + layout->bulletX());
        para.x = columnX();
        y += para.spaceAfter;
        stream += layout->streamLength();
        display += para.displayLength;
        cache->m_naturalWidth = qMax(cache->m_naturalWidth, layout->naturalWidth());
        cache->m_paragraphs.push_back(std::move(para));
    }
    if (width <= 0)
        cache->m_naturalWidth += column * (columnWidth + columnGap);
    // After a column break y may be less than lowest, so the greater one is taken when the last
    // space after counts.
    cache->m_bounds = QRectF(left, 0, right - left, outerSpacing ? qMax(lowest, y) : lowest);
    if (linesReversed) {
        // Mirrors the lines in the height of the text: three of 300 at 0, 300 and 600 go to 600,
        // 300 and 0. This comes last, since stacking and column breaks need tops that grow
        // downwards.
        for (ZavRenderCache::Line &line : cache->m_lines)
            line.top = lowest - line.top - cache->m_paragraphs[size_t(line.paragraph)].layout->lines()[size_t(line.index)].height;
    }
    return cache;
}

// ----------------------------------------------------------------------------------------------------- ZavRenderCache

const TxParagraph::Line &ZavRenderCache::lineBox(int line) const
{
    const Line &at = m_lines.at(size_t(line));
    return m_paragraphs[size_t(at.paragraph)].layout->lines()[size_t(at.index)];
}

int ZavRenderCache::paragraphAt(int position) const
{
    // Finds the last paragraph that starts at or before the position. With starts 0, 6 and 10,
    // position 5 gives 0, 6 gives 1 and one behind the end gives 2. An empty cache gives 0 as
    // well, so whoever uses it as an index needs paragraphs.
    const auto behind = std::upper_bound(m_paragraphs.begin(), m_paragraphs.end(), position,
        [](int pos, const Paragraph &para) { return pos < para.streamStart; });
    return qMax(0, int(behind - m_paragraphs.begin()) - 1);
}

/// Where words come that are added before a line's first or behind its last one, also when these run the other way.
static double edgeOf(const TxParagraph &paragraph, int line, int place, bool isEnd)
{
    const TxParagraph::Line &box = paragraph.lines()[size_t(line)];
    const bool isLeft = isEnd == paragraph.source().para.rightToLeft;
    const double caret = paragraph.xOf(line, place), edge = isLeft ? box.x : box.x + box.width;
    constexpr double Rounding = 20; // of all letters in a line
    return paragraph.isBidirectional() && (isLeft ? caret - edge : edge - caret) > Rounding ? edge : caret;
}

/// Behind the last word of a line: the blank or break that ends it stays behind the caret.
static int endOfWords(const TxParagraph &paragraph, const TxParagraph::Line &box)
{
    const QString &text = paragraph.source().text;
    const int end = box.start + box.length;
    // The last line counts the paragraph mark, which text doesn't hold; its end may be one past
    // text.size() and is tested before text.at(). A line "ab " that goes on in the next one gives
    // 2, an empty paragraph 0.
    return end > text.size() || text.at(end - 1).isSpace() ? end - 1 : end;
}

HRESULT ZavRenderCache::locate(int position, int flags, TxLocation &out, bool isDisplay) const
{
    if (m_paragraphs.empty() || position < 0)
        return IndexPastEnd;
    int index;
    int local; // in the paragraph, as displayed
    if (isDisplay) {
        const auto behind = std::upper_bound(m_paragraphs.begin(), m_paragraphs.end(), position,
            [](int pos, const Paragraph &para) { return pos < para.displayStart; });
        index = qMax(0, int(behind - m_paragraphs.begin()) - 1);
        local = position - m_paragraphs[size_t(index)].displayStart;
    } else {
        index = paragraphAt(position);
        const Paragraph &para = m_paragraphs[size_t(index)];
        local = para.layout->toDisplay(position - para.streamStart);
        // The position right behind the text still has a place, further ones fail. Displayed
        // positions are cut to their paragraph instead.
        if (index + 1 == int(m_paragraphs.size()) && position > para.streamStart + para.layout->streamLength())
            return IndexPastEnd;
    }
    const Paragraph &para = m_paragraphs[size_t(index)];
    local = qMin(local, para.displayLength);

    const auto &boxes = para.layout->lines();
    // The first line is the answer when no other fits, so the search starts at the second. Where
    // lines begin at 0 and 10, position 10 is the start of the second, or with Leading the end of
    // the first.
    const auto behind = std::partition_point(boxes.begin() + 1, boxes.end(),
        [&](const TxParagraph::Line &box) { return flags & Leading ? box.start < local : box.start <= local; });
    const int line = int(behind - boxes.begin()) - 1;
    const Line &at = m_lines[size_t(para.firstLine + line)];
    out.paragraph = index;
    out.line = para.firstLine + line;
    out.lineTop = at.top;
    out.lineHeight = boxes[size_t(line)].height;
    out.x = at.x + para.layout->xOf(line, local);
    out.offsetInLine = local - boxes[size_t(line)].start;
    out.display = para.displayStart + local;
    return S_OK;
}

HRESULT ZavRenderCache::hit(QPointF point, TxPointHit &hit, TxLocation *location, int divisor) const
{
    if (m_lines.empty())
        return E_FAIL;
    // The column first, then the line that the point lies in or next to.
    int column = 0;
    for (const Line &line : m_lines) {
        if (point.x() >= line.x)
            column = line.column;
    }
    int index = -1;
    double nearest = 0;
    for (int i = 0; i < int(m_lines.size()); ++i) {
        const Line &line = m_lines[size_t(i)];
        // Negative within a line, so the line that holds the point wins over its neighbours: for
        // one from 300 to 600, a point at 400 gives -100 and one at 650 gives 50.
        const double away = qMax(line.top - point.y(), point.y() - line.top - lineBox(i).height);
        if (line.column == column && (index < 0 || away < nearest)) {
            index = i;
            nearest = away;
        }
    }
    const Line &line = m_lines[size_t(index)];
    const Paragraph &para = m_paragraphs[size_t(line.paragraph)];
    const TxParagraph::Line &box = lineBox(index);
    const double x = point.x() - line.x;
    const bool toLeft = para.layout->source().para.rightToLeft;
    const double aim = divisor == 1 ? 0 : box.height / 12; // who points at the edge touches the letter there
    const bool isLeft = x < box.x + aim, isRight = x > box.x + box.width - aim;
    int local = para.layout->posAt(line.index, x, divisor != 1);
    // Beyond its edges the line is meant. The word that is seen there may stand elsewhere in it.
    if (para.layout->isBidirectional() && (isLeft || isRight))
        local = isLeft == toLeft ? endOfWords(*para.layout, box) : box.start;

    bool inside = false;
    hit.position = para.streamStart + para.layout->toStream(local, &inside);
    hit.x = line.x + para.layout->xOf(line.index, local);
    hit.flags = inside ? TxPointHit::InsideField : 0;
    // The end of a broken line and the start of the next can be the same position; the flag tells
    // that the end was meant.
    if (local > box.start && (toLeft ? isLeft : isRight))
        hit.flags |= TxPointHit::BehindLine;
    TxMathPlace math;
    if (para.layout->source().hasMath
        && mathAt(line.paragraph, para.layout->posAt(line.index, x, false), math)) {
        const MathBox object = math.layout->box(math.line);
        const QRectF place(math.baseline.x(), math.baseline.y() - object.ascent, object.width, object.ascent + object.descent);
        // place lies in the coordinates of the cache, x in those of the column. The equation
        // answers in stream positions, which replace the converted one.
        if (x >= place.left() - line.x && x <= place.right() - line.x) {
            bool after = false;
            hit.position = math.layout->positionAt(point - math.baseline, math.line, &after);
            hit.x = math.baseline.x() + math.layout->caretRect(hit.position).x();
            hit.flags |= TxPointHit::InsideObject;
            hit.objectBox = place.toRect();
        }
    }
    if (local == box.start) {
        hit.flags |= TxPointHit::AtLineStart;
        const double bullet = para.layout->bulletX();
        if (line.index == 0 && para.layout->source().bullet.exists() && !para.layout->source().bullet.isWaiting && x >= bullet
            && x <= bullet + para.layout->bulletWidth())
            hit.flags |= TxPointHit::OnBullet;
    }
    if (location) {
        location->paragraph = line.paragraph;
        location->line = index;
        location->lineTop = line.top;
        location->lineHeight = box.height;
        location->x = hit.x;
        location->offsetInLine = local - box.start;
        location->display = para.displayStart + local;
    }
    return S_OK;
}

QVector<QRectF> ZavRenderCache::rangeRects(const TxBeanGCPRange &range, bool wholeLines) const
{
    QVector<QRectF> rects;
    for (int i = paragraphAt(range.start); i < int(m_paragraphs.size()); ++i) {
        const Paragraph &para = m_paragraphs[size_t(i)];
        if (para.streamStart >= range.end())
            break;
        int from = para.layout->toDisplay(qMax(0, range.start - para.streamStart));
        const int to = para.layout->toDisplay(qMin(range.end() - para.streamStart, para.layout->streamLength()));
        if (para.layout->source().hasMath) {
            addMathRects(rects, i, range);
            // What begins inside an equation goes on behind it.
            const TxBeanGCPRange first = para.layout->storedAt(from);
            if (first.start + para.streamStart < range.start)
                from = para.layout->toDisplay(first.end());
        }
        const auto &boxes = para.layout->lines();
        const auto ends = [](const TxParagraph::Line &box, int position) { return box.start + box.length <= position; };
        for (int l = int(std::lower_bound(boxes.begin(), boxes.end(), from, ends) - boxes.begin()); l < int(boxes.size()); ++l) {
            const TxParagraph::Line &box = boxes[size_t(l)];
            if (box.start >= to)
                break;
            const int start = qMax(from, box.start), end = qMin(to, box.start + box.length);
            if (start >= end)
                continue;
            const Line &line = m_lines[size_t(para.firstLine + l)];
            const bool last = l + 1 == int(boxes.size());
            // The paragraph mark has no letter to measure and is kept out here; wholeLines gives
            // it room further down.
            const int textEnd = box.start + box.length - (last ? 1 : 0);
            auto add = [&](double a, double b) {
                rects.append(QRectF(line.x + qMin(a, b), line.top, qAbs(b - a), box.height));
            };
            if (para.layout->isBidirectional()) {
                // Neighbours in the text may lie apart in the line, and letters that are joined share their room.
                std::vector<std::pair<double, double>> spans;
                for (int pos = start; pos < qMin(end, textEnd);) {
                    const int next = qMax(qMin(para.layout->nextCluster(pos), textEnd), pos + 1);
                    const double x1 = para.layout->xOf(l, pos), behind = para.layout->xOf(l, next);
                    double x2 = para.layout->xOf(l, pos, true);
                    // Signs of Indic scripts may have several glyphs; Qt ends them with the first.
                    if (next > pos + 1 && behind > x2 && x2 > x1 && behind - x2 < 1.5 * box.height)
                        x2 = behind;
                    spans.emplace_back(qMin(x1, x2), qMax(x1, x2));
                    pos = next;
                }
                std::sort(spans.begin(), spans.end());
                // Joins sorted spans that overlap or lie at most 1 apart: 0 to 100, 100.5 to 180
                // and 400 to 450 become two rectangles. right keeps the greatest end, because a
                // span may lie within an earlier one.
                for (size_t from = 0, at = 0; at < spans.size(); from = at) {
                    double right = spans[from].second;
                    while (++at < spans.size() && spans[at].first <= right + 1)
                        right = qMax(right, spans[at].second);
                    add(spans[from].first, right);
                }
            } else if (start < textEnd) {
                add(para.layout->xOf(l, start), para.layout->xOf(l, qMin(end, textEnd)));
            }
            if (wholeLines && last && end > textEnd) {
                // A selected mark shows as a little room behind the text.
                const double edge = edgeOf(*para.layout, l, textEnd, true), room = para.layout->source().formats.first().size / 4;
                add(edge, para.layout->source().para.rightToLeft ? edge - room : edge + room);
            }
        }
    }
    return rects;
}

int ZavRenderCache::lineAt(int position, bool endOfLine) const
{
    TxMathPlace math;
    if (mathAround(position, math))
        return math.textLine;
    TxLocation at;
    // A position that can't be located counts as the last line, or as -1 when there are no lines.
    return SUCCEEDED(locate(position, endOfLine ? Leading : 0, at)) ? at.line : int(m_lines.size()) - 1;
}

QRectF ZavRenderCache::caret(int position, bool endOfLine) const
{
    TxMathPlace math;
    if (mathAround(position, math))
        return math.layout->caretRect(position).translated(math.baseline);
    TxLocation at;
    if (FAILED(locate(position, endOfLine ? Leading : 0, at)))
        return QRectF();
    const Line &line = m_lines[size_t(at.line)];
    const Paragraph &para = m_paragraphs[size_t(at.paragraph)];
    const int local = at.display - para.displayStart;
    // What is typed there goes on beside the last letter: only who comes to write there is led to the line's end.
    const bool isEnd = endOfLine && local >= endOfWords(*para.layout, lineBox(at.line));
    // At both ends of the line edgeOf decides, which in mixed text may lead to the edge; between
    // them the caret stays at its letter.
    const double x = isEnd || !at.offsetInLine ? line.x + edgeOf(*para.layout, line.index, local, isEnd) : at.x;
    return QRectF(x, at.lineTop, 0, at.lineHeight);
}

int ZavRenderCache::lineStart(int line) const
{
    const Paragraph &para = m_paragraphs[size_t(m_lines.at(size_t(line)).paragraph)];
    return para.streamStart + para.layout->toStream(lineBox(line).start);
}

int ZavRenderCache::lineEnd(int line) const
{
    const Line &at = m_lines.at(size_t(line));
    const Paragraph &para = m_paragraphs[size_t(at.paragraph)];
    const TxParagraph::Line &box = lineBox(line);
    int end = box.start + box.length;
    // The paragraph mark and a line break stay behind the end. The first test also guards
    // text.at(), as the mark isn't part of text. A line from 0 to 10 that breaks between words
    // gives 10, the start of the next line as well, so its caret needs endOfLine.
    if (at.index + 1 == int(para.layout->lines().size())
        || para.layout->source().text.at(end - 1) == QChar(QChar::LineSeparator))
        --end;
    return para.streamStart + para.layout->toStream(end);
}

int ZavRenderCache::clusterEnd(int position) const
{
    const Paragraph &para = m_paragraphs[size_t(paragraphAt(position))];
    const int local = para.layout->toDisplay(position - para.streamStart);
    TxMathPlace math;
    if (para.layout->source().hasMath && mathAt(int(&para - m_paragraphs.data()), local, math)) {
        // A negative answer means that the equation has no further place, so the step leads out to
        // its end.
        const int next = math.layout->nextPosition(position, MoveDirection::Right);
        return next < 0 ? math.range.end() : next;
    }
    // Behind the last letter the step goes over the paragraph mark: "abc" has a displayLength of
    // 4, so this holds from local 3 on.
    if (local + 1 >= para.displayLength)
        return para.streamStart + para.layout->streamLength();
    // A field is one step, however long it shows.
    return qMax(position + 1, para.streamStart + para.layout->toStream(para.layout->nextCluster(local)));
}

int ZavRenderCache::clusterStart(int position) const
{
    const Paragraph &para = m_paragraphs[size_t(paragraphAt(position))];
    const int local = para.layout->toDisplay(position - para.streamStart);
    if (para.layout->source().hasMath) {
        // Looks at what stands before the position: going back, an equation is entered from
        // behind, where the position itself no longer belongs to it.
        const int before = para.layout->toDisplay(position - 1 - para.streamStart);
        TxMathPlace math;
        if (position > para.streamStart && mathAt(int(&para - m_paragraphs.data()), before, math)) {
            const int next = math.layout->nextPosition(position, MoveDirection::Left);
            return next < 0 ? math.range.start : next;
        }
    }
    // At the start of a paragraph the step leads onto the mark before it; at the start of the text
    // it stays at 0.
    if (local == 0)
        return qMax(0, position - 1);
    // Goes back by at least one, even if the start of the cluster converts to the same stream
    // position.
    return qMin(position - 1, para.streamStart + para.layout->toStream(para.layout->previousCluster(local)));
}
