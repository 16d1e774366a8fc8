/*
 * Renders in rounds: the text is listed as parts whose paragraphs are kept from the last time or
 * guessed, all of it is arranged, and guessed parts that turn out to lie in view or near the caret
 * are read from the stream, until none is left there. m_known carries the parts from one render to
 * the next in the order of their first paragraphs, which the binary searches need. After each
 * arrangement the scroll offset is corrected, because real paragraphs seldom have exactly the
 * height of the guesses they replace.
 */
#include "vyn/model/textview/seen_text_view_hit.h"

#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"

#include <QGuiApplication>
#include <QPalette>

#include <algorithm>

HRESULT SeenTextViewHit::_Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache)
{
    const TxLayout layout = layoutFor(rect ? *rect : m_region);
    const QRgb color = QGuiApplication::palette().color(QPalette::WindowText).rgba();
    // Taken before m_known is cleared or listed anew, because the old cache only fits the old
    // paragraph numbers.
    const Anchor top = anchor(cache->get());
    if (layout.width != m_width || color != m_color)
        forgetParts();
    m_width = layout.width;
    m_color = color;

    TxSourceReader reader(stream, layout.theme, 1, TxUpright::None);
    reader.setMath(layout.math, layout.width);
    listParts(stream, layout, reader);
    // Reading a part changes heights and may bring other guessed parts into view, so each round
    // looks again. Parts that were read are no longer guessed, so the rounds come to an end.
    for (std::set<size_t> lacking;;) {
        std::vector<Paragraph> all;
        for (const Known &known : m_known)
            all.insert(all.end(), known.paragraphs.begin(), known.paragraphs.end());
        if (all.empty()) {
            TxParaSource nothing;
            reader.next(nothing);
            all.push_back(layout.paragraph(std::move(nothing)));
        }
        *cache = layout.arrange(std::move(all));
        keep(top, **cache);
        lacking = missing(**cache);
        if (lacking.empty())
            return S_OK;
        for (const size_t index : lacking)
            read(m_known[index], layout, reader);
    }
}

void SeenTextViewHit::forgetParts()
{
    m_known.clear();
    for (const bool isTitle : { false, true }) {
        m_guesses[isTitle].clear();
        m_examples[isTitle] = {};
    }
}

// Scrolling or a moved caret can bring guessed parts into reach though the text is unchanged. Then
// the cache is no longer enough.
bool SeenTextViewHit::isReady()
{
    return missing(*m_cache).empty();
}

/// What people have seen of a text stays until it changes.
void SeenTextViewHit::listParts(ITextStream *stream, const TxLayout &layout, TxSourceReader &reader)
{
    const std::vector<Part> all = parts(stream);
    // After a change those before it keep their place from the start, those behind it from the end.
    const int shift = int(m_known.size()) - int(all.size());
    std::vector<Known> now;
    now.reserve(all.size());
    for (size_t i = 0; i < all.size(); ++i) {
        const Part &part = all[i];
        const int end = i + 1 < all.size() ? all[i + 1].firstPara : stream->GetParaCount();
        Known known { part.id, part.revision, part.slide, part.isTitle, false, end - part.firstPara, part.firstPara, part.firstField, {} };
        // If one part was inserted before it, the part now at index 4 is tried at old index 4 and
        // then, with a shift of -1, at 3. Only the same id, revision, slide and kind let it keep
        // its paragraphs.
        for (const int at : { int(i), int(i) + shift }) {
            Known *old = at >= 0 && at < int(m_known.size()) ? &m_known[size_t(at)] : nullptr;
            if (known.paragraphs.empty() && old && old->id == known.id && old->revision == known.revision
                && old->slide == known.slide && old->isTitle == known.isTitle) {
                known.paragraphs = std::move(old->paragraphs);
                known.isGuessed = old->isGuessed;
            }
        }
        // Guesses borrow the formats of a real paragraph, so without an example of its kind this
        // part is read at once.
        if (known.paragraphs.empty() && m_examples[part.isTitle].formats.isEmpty())
            read(known, layout, reader);
        // Goes on until there are as many paragraphs as the part has. Letters "ab", a mark and
        // "cd" with a length of 6 give two guesses of length 3; the last one ends at the length
        // because its mark may be lacking.
        for (int from = 0; int(known.paragraphs.size()) < known.count;) {
            const int mark = part.letters.indexOf(QChar(TxParagraphMark), from), behind = mark < 0 ? part.length : mark + 1;
            known.paragraphs.push_back(guess(part.isTitle, behind - from, layout));
            known.isGuessed = true;
            from = behind;
        }
        now.push_back(std::move(known));
    }
    m_known = std::move(now);
}

void SeenTextViewHit::read(Known &known, const TxLayout &layout, TxSourceReader &reader)
{
    known.paragraphs.clear();
    known.isGuessed = false;
    reader.goTo(known.first, known.firstField);
    for (int i = 0; i < known.count; ++i) {
        TxParaSource source;
        reader.next(source);
        // Copied before the source is moved into the layout below.
        if (m_examples[known.isTitle].formats.isEmpty())
            m_examples[known.isTitle] = source;
        known.paragraphs.push_back(layout.paragraph(std::move(source)));
    }
}

// Paragraphs of one kind and length share a single guess. A letter counts as half the font size
// wide: 100 letters of size 20 in a width of 300 give int(1000 / 300) = 3 breaks, so four lines.
SeenTextViewHit::Paragraph SeenTextViewHit::guess(bool isTitle, int length, const TxLayout &layout)
{
    Paragraph &known = m_guesses[isTitle][length];
    if (!known) {
        TxParaSource source = m_examples[isTitle];
        const double letter = 0.5 * source.formats.first().size;
        source.bullet = {};
        source.hasMath = false;
        const int breaks = int(length * letter / qMax(letter, layout.width));
        TxSourceReader::replaceText(source, QString(breaks, QChar(QChar::LineSeparator)), TxUpright::None);
        source.map = { { length, breaks + 1, true } };
        known = layout.paragraph(std::move(source));
    }
    return known;
}

// Finds the first part that starts behind the paragraph and takes the one before it: with starts
// at 0, 4 and 9, paragraph 5 belongs to index 1. There must be at least one part, or the
// subtraction wraps around.
size_t SeenTextViewHit::holderOf(int paragraph) const
{
    const auto behind = std::upper_bound(
        m_known.begin(), m_known.end(), paragraph, [](int wanted, const Known &known) { return wanted < known.first; });
    return size_t(behind - m_known.begin()) - 1;
}

/// The paragraph at a height.
static int paragraphAt(const ZavRenderCache &text, double y)
{
    const auto &all = text.paragraphs();
    const auto behind = std::upper_bound(
        all.begin(), all.end(), y, [](double wanted, const ZavRenderCache::Paragraph &one) { return wanted < one.top; });
    return qMax(0, int(behind - all.begin()) - 1);
}

std::set<size_t> SeenTextViewHit::missing(const ZavRenderCache &text) const
{
    std::set<size_t> found;
    if (m_known.empty())
        return found;
    const auto add = [&](double top, double bottom) {
        for (size_t i = holderOf(paragraphAt(text, top)), last = holderOf(paragraphAt(text, bottom)); i <= last; ++i) {
            if (m_known[i].isGuessed)
                found.insert(i);
        }
    };
    // The render offset is negative once the text is scrolled down, hence the sign.
    const double page = m_region.height(), top = -m_render->getTextRenderOffset().y();
    add(top, top + page);
    const drawing::TextSelection *selection = m_render->getTextFrameVisual()->getRenderTextSelection();
    TxLocation caret;
    if (selection && SUCCEEDED(text.locate(selection->getInsertion(), 0, caret)))
        add(caret.lineTop - page, caret.lineTop + page);
    return found;
}

/// The first in the view whose height is known, or the one at its top. Whoever is at the start stays there.
SeenTextViewHit::Anchor SeenTextViewHit::anchor(const ZavRenderCache *text) const
{
    const double top = -m_render->getTextRenderOffset().y();
    if (!text || m_known.empty() || top <= 0)
        return {};
    const int first = paragraphAt(*text, top), last = paragraphAt(*text, top + m_region.height());
    int paragraph = first;
    while (paragraph < last && m_known[holderOf(paragraph)].isGuessed)
        ++paragraph;
    const Known *known = &m_known[holderOf(paragraph)];
    if (known->isGuessed) {
        paragraph = first;
        known = &m_known[holderOf(paragraph)];
    }
    // If the view starts at 500 and the paragraph at 480, 20 is remembered, and keep() adds it to
    // the new top of the paragraph.
    return { known->id, paragraph - known->first, top - text->paragraphs()[size_t(paragraph)].top };
}

void SeenTextViewHit::keep(const Anchor &anchor, const ZavRenderCache &text)
{
    const auto known = std::find_if(m_known.begin(), m_known.end(), [&](const Known &one) { return anchor.part && one.id == anchor.part; });
    if (known == m_known.end())
        return;
    // The part may have fewer paragraphs than before; then its last one stands in.
    const int paragraph = known->first + qMin(anchor.paragraph, known->count - 1);
    const double top = qMax(0.0, text.paragraphs()[size_t(paragraph)].top + anchor.below);
    if (qAbs(top + m_render->getTextRenderOffset().y()) > 0.5)
        m_render->setTextRenderOffsetY(-top);
}
