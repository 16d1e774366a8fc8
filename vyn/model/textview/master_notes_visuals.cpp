/*
 * Draws and places three kinds of placeholder text: in master views, on a notes page, and in the
 * notes pane below the slide. On a notes page viewHit() leads: it takes the layout from the base
 * class, has an overlong line laid out again with wrapping, then sets the offset that brings the
 * words onto the paper. Two mutable flags, m_isTooLong and m_isPlaced, steer that from within
 * const methods. The pane gives its text out through a proxy and lays it out with a view hit of
 * its own, which treats texts of more than 1000 paragraphs in parts.
 */
#include "vyn/model/textview/master_notes_visuals.h"

#include "core/base/units.h"
#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/runtime/texts.h"
#include "core/text/text_format.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/model/textedit/typing_rules.h"
#include "vyn/model/textview/seen_text_view_hit.h"

#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QScreen>

#include <algorithm>

HRESULT PlaceholderMstVisual::draw(zpt::PainterExt *painter, DrawContent *content)
{
    // The base class draws icons only while there is no text, so this covers the other case and
    // none are drawn twice. It has to come before the base call, or the icons would cover the
    // text.
    if (hasText())
        drawIcons(painter);
    return PlaceholderVisual::draw(painter, content);
}

// --------------------------------------------------------------------------------------------------------- notes pages

QRectF NotesPageTextVisual::paper() const
{
    // The page's rectangle is taken back into this visual's own coordinates. For a turned box that
    // is the upright rectangle around the turned page.
    const AbstractVisual *page = findStableCoordinateVisual();
    return calcTransFromCurrent2AncestorVisual(page).inverted().mapRect(page->rect());
}

QRectF NotesPageTextVisual::getRenderRect() const
{
    QRectF inner = PlaceholderVisual::getRenderRect();
    // On paper 12000 wide a box of 3000 keeps its width, or gets 6000 once its line was found too
    // long. A box of 15000 is narrowed to 12000.
    const double most = paper().width(), least = m_isTooLong ? most / 2 : 0; // that box may be narrower than a figure
    inner.setWidth(std::min(std::max(inner.width(), least), most));
    return inner;
}

/// By which a stretch comes to lie between these ends.
static double wayBetween(double from, double to, double first, double last)
{
    // Between 0 and 100, a stretch from 90 to 130 moves by -30 and one from -20 to 30 by 20. One
    // from 10 to 150 is too long for both ends and moves by -10: its beginning wins and its end
    // sticks out.
    return std::max(first - from, std::min(0., last - to));
}

QPointF NotesPageTextVisual::wayOntoPaper(const ZavRenderCache &text) const
{
    QRectF words = text.bounds();
    if (shape()->placeholderType() == PlaceholderBody)
        words.setHeight(text.lineBox(0).height); // the rest may go on on further pages
    words = renderMatrix().mapRect(words);
    const QRectF paper = this->paper();
    if (!words.intersects(paper)) // people move away what they don't need
        return {};
    return { wayBetween(words.left(), words.right(), paper.left(), paper.right()), wayBetween(words.top(), words.bottom(), paper.top(), paper.bottom()) };
}

KTextViewHitBase *NotesPageTextVisual::viewHit() const
{
    KTextViewHitBase *hit = PlaceholderVisual::viewHit();
    const ZavRenderCache *text = hit && m_isPlaced ? hit->upToDateCache() : nullptr;
    // The flag makes textWarpLine() true, so the repeated call can't come in here again and the
    // recursion ends after one step.
    if (text && !textWarpLine() && !warpedArttext(false) && text->naturalWidth() > paper().width()) {
        m_isTooLong = m_needReRender = true;
        return viewHit();
    }
    if (!text || text->lines().empty())
        return hit;
    // Should anything called below ask for viewHit() again, it gets the bare hit instead of
    // starting another round of placing.
    const QScopedValueRollback<bool> asItsBoxSays(m_isPlaced, false);
    auto *self = const_cast<NotesPageTextVisual *>(this);
    // The offset is cleared first because the way is measured from where the box itself has the
    // text. Otherwise each call would add to the shift of the one before.
    self->setOffset({});
    const QTransform fromArea = areaMatrix();
    // The way is in the visual's coordinates, the offset in those of the text area. With an area
    // turned by 90 degrees, a way of (0, -30) becomes an offset of (-30, 0).
    self->setOffset(fromArea.inverted().map(fromArea.map(QPointF()) + wayOntoPaper(*text)));
    return hit;
}

// --------------------------------------------------------------------------------------------------------------- notes

QMargins VynNotespageTextFrameVisual::notesPageTextGap()
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    const double dotsX = screen ? screen->physicalDotsPerInchX() : 96,
                 dotsY = screen ? screen->physicalDotsPerInchY() : 96;
    // At 96 dots per inch 8 pixels make 120 twips. A screen that reports no usable resolution
    // gives no gap instead of a division by zero.
    const auto twips = [](int pixels, double dots) { return dots > 1 ? qRound(pixels / dots * 1440) : 0; };
    const NotesTextLook &look = NotesTextLook::current();
    return { twips(look.leftGap, dotsX), twips(look.topGap, dotsY), twips(look.leftGap, dotsX), 0 };
}

QMargins VynNotespageTextFrameVisual::textInset() const
{
    return notesPageTextGap() * EmuPerTwip; // EMU
}

ITextStream *VynNotespageTextFrameVisual::getITextStreamForRender() const
{
    AbstractTextStream *text = getTextStream();
    if (!text)
        return nullptr;
    // The proxy is a member that is set anew on each call, so the returned pointer is good for as
    // long as this visual lives and must not be deleted.
    m_text.setText(text);
    m_text.setOnDark(getContext()->getLayoutType() == PresenterNotesView);
    return &m_text;
}

namespace {

// Lays out the notes of the pane. Short texts go straight to KVynTextViewHit, past
// SeenTextViewHit; long ones go through the latter, which gets them from parts().
class KVynNotesPageTextViewHit : public SeenTextViewHit {
public:
    HRESULT _Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache) override
    {
        constexpr int Long = 1000;
        if (!stream || stream->GetParaCount() <= Long) {
            forgetParts();
            return KVynTextViewHit::_Render(stream, rect, cache);
        }
        // Without an earlier layout, or with another look of the first paragraph, parts kept from
        // before are of no use.
        if (!*cache || !looksLike((*cache)->paragraphs().front().layout->source(), stream))
            forgetParts();
        // Set before the base call because parts() writes it into each part.
        m_slideNumber = getCurPageNum();
        return SeenTextViewHit::_Render(stream, rect, cache);
    }

private:
    /// The first paragraph tells whether others have got another style or theme.
    bool looksLike(const TxParaSource &former, ITextStream *stream) const
    {
        TxParaSource now;
        return TxSourceReader(stream, m_render->getTheme(), 1, TxUpright::None).next(now) && now.para.isEqual(former.para)
            && now.formats.first().isEqual(former.formats.first());
    }
    std::vector<Part> parts(ITextStream *stream) override
    {
        constexpr int Together = 100;
        const TxData &data = dynamic_cast<KTextStreamBase *>(m_render->getTextFrame()->textstream())->data();
        std::vector<Part> all;
        const TxSpan *span = data.spans.constData();
        for (int i = 0, at = 0; i < data.paras.size(); at += data.paras[i++].length) {
            const TxPara &paragraph = data.paras[i];
            // A part can end after each 100 paragraphs, but not in front of a list paragraph. If
            // paragraph 100 is in a list, the next chance is paragraph 200, not 101.
            if (all.empty() || ((i - all.back().firstPara) % Together == 0 && !isInList(stream, i)))
                all.push_back({ quintptr(all.size() + 1), 0, m_slideNumber, false, {}, 0, i, data.fieldAt(at) });
            Part &part = all.back();
            part.letters += data.text.midRef(at, paragraph.length);
            part.revision = qHash(paragraph.pap.get(), part.revision);
            // This counts on spans ending where paragraphs end. A span that reached across would
            // shift the formats of all later paragraphs.
            for (int left = paragraph.length; left > 0; left -= span++->length)
                part.revision = qHash(span->chp.get(), part.revision * 31 + uint32_t(span->length));
        }
        for (Part &part : all) {
            // The letters are hashed once the part is complete, on top of the formats, so a change
            // of either gives another revision.
            part.revision = qHash(part.letters, part.revision);
            part.length = part.letters.size();
        }
        m_laidOut = data; // while others are compared with it, nothing else lies where its formats are
        return all;
    }
    /// Whose numbers go on from before.
    static bool isInList(ITextStream *stream, int paragraph)
    {
        zbase::tv_stdptr<KTextParaBase> format;
        return SUCCEEDED(stream->GetCurTextPara(paragraph, format.put(), nullptr))
            && (format->GetPropA(Pap::Level, nullptr, nullptr) || format->GetPropA(Pap::ListType, nullptr, nullptr) == TxNumberList);
    }

    TxData m_laidOut;
};

}

KTextViewHitBase *VynNotespageTextFrameVisual::createTextViewHit(const QRect &region, int flags)
{
    auto *hit = zbase::KComObject<KVynNotesPageTextViewHit>::create();
    unsigned wrap = unsigned(flags);
    hit->Init(this);
    hit->SetTextRegion(region, &wrap, nullptr);
    return hit;
}

HRESULT VynNotespageTextFrameVisual::createTextFilterHelper(IKTextHost *host, IKTextEdit **out)
{
    return createSlideTextEditor<KNotesPageTxFilterHelper>(this, host, out);
}

VynTextFrameVisual::Prompt VynNotespageTextFrameVisual::prompt() const
{
    const bool canEdit = getContext()->getLayoutType() != PresenterNotesView;
    return { NamedText(canEdit ? "Click to add notes" : "No Notes").text() };
}
