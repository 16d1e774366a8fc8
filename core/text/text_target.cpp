/*
 * Turns stretches of text into walks over their runs and paragraphs, to read formats or to store
 * changed ones. A target first drops the pieces whose frame is no longer in use, and a piece asks
 * its range anew for its position, so positions follow edits. A read hands formats to a visitor
 * until an answer other than S_OK; a change hands one out and then writes it back. editAndFit
 * wraps such changes, collects the touched frames in a static map that nested edits share, and
 * fits them when the outermost edit is over.
 */
#include "core/text/text_target.h"

#include "core/drawing/shape.h"
#include "core/layer/context.h"
#include "core/layer/visuals_for_now.h"
#include "core/store/long_change.h"
#include "core/text/math_face.h"
#include "core/text/text_ids.h"
#include "core/text/text_selection.h"

#include <QScopedValueRollback>

#include <map>
#include <optional>

using zbase::tv_stdptr;

drawing::AbstractShape *TextPiece::shape() const
{
    AbstractModel *model = m_frame.get();
    while (model && !dynamic_cast<drawing::AbstractShape *>(model))
        model = model->getParent();
    return dynamic_cast<drawing::AbstractShape *>(model);
}

TxBeanGCPRange TextPiece::where() const
{
    int end = 0;
    const int start = m_range->GetPos(&end);
    // The range may report its ends in either order: 9 and 4 give start 4 and length 5.
    return { std::min(start, end), std::abs(end - start) };
}

TxBeanGCPRange TextPiece::visible() const
{
    const TxBeanGCPRange all = where();
    // In a text of length 6, whose last character is the mark, a piece {2, 4} is cut to {2, 3}. A
    // piece that starts behind the mark would get -1, hence the lower bound of 0.
    return { all.start, std::max(0, std::min(all.length, stream()->GetLength() - 1 - all.start)) };
}

QString TextPiece::text() const
{
    const TxBeanGCPRange all = visible();
    return stream()->text(all.start, all.length);
}

tv_stdptr<KTextFontBase> TextPiece::font() const
{
    tv_stdptr<KTextFontBase> font;
    if (FAILED(stream()->GetCurTextFont(stream()->LocateSpanGCP(start()), font.put(), nullptr)) || !font)
        _TxCreateTextFont(nullptr, {}, nullptr, nullptr, 0, font.put());
    return font;
}

TextPiece TextPiece::part(const TxBeanGCPRange &range) const
{
    tv_stdptr<IKTextRange> part;
    _TxCreateTextRange(stream(), range, part.put());
    return TextPiece(part.get());
}

drawing::TextSelection *shownSelection(drawing::AbstractTextFrame *frame)
{
    AbstractContext *view = frame->getActiveContext();
    return view ? dynamic_cast<drawing::TextSelection *>(frame->getSelectionNoCreate(view->getSelDescriptor())) : nullptr;
}

drawing::TextSelection *TextPiece::caret() const
{
    // The piece's own range may be the selection; otherwise the one shown in the active window is
    // asked. It counts only while text is edited, with both its ends at the start of this empty
    // piece.
    auto *selection = dynamic_cast<drawing::TextSelection *>(m_range.get());
    if (!selection)
        selection = shownSelection(frame());
    const bool isHere = selection && selection->InTxEditting() && selection->getRef() == selection->getInsertion()
        && selection->getRef() == start();
    return isHere && !length() ? selection : nullptr;
}

TextPiece wholeText(drawing::AbstractTextFrame *frame)
{
    AbstractTextStream *stream = frame->ensureTextStream();
    tv_stdptr<IKTextRange> all;
    _TxCreateTextRange(stream, { 0, stream->GetLength() - 1 }, all.put());
    return TextPiece(all.get());
}

std::vector<TextPiece> TextTarget::pieces() const
{
    std::vector<TextPiece> alive;
    std::copy_if(m_pieces.begin(), m_pieces.end(), std::back_inserter(alive),
        [](const TextPiece &piece) { return piece.isAlive() && piece.stream(); });
    return alive;
}

TextTarget TextTarget::stored() const
{
    std::vector<TextPiece> stored;
    for (const TextPiece &piece : pieces()) {
        for (const TxPart &part : piece.stream()->partsOf(piece.where())) {
            tv_stdptr<IKTextRange> own;
            // A text that stores these letters itself gives the piece as it is. For a composed
            // one, a part names another text and the range in it; a part for which no range can be
            // made is left out.
            if (part.text == piece.stream())
                stored.push_back(piece);
            else if (SUCCEEDED(_TxCreateTextRange(part.text, part.range, own.put())))
                stored.emplace_back(own.get());
        }
    }
    return TextTarget(std::move(stored));
}

// ---- Characters ----

/// Calls visit(run) for each run of a piece until the first answer but S_OK.
template <class Visit> static HRESULT forEachRun(const TextPiece &piece, const TxBeanGCPRange &all, Visit &&visit)
{
    HRESULT hr = S_OK;
    for (int pos = all.start; pos < all.end() && hr == S_OK;) {
        TxBeanGCPRange run;
        hr = piece.stream()->GetCurTextFont(piece.stream()->LocateSpanGCP(pos), nullptr, &run);
        if (FAILED(hr))
            return hr;
        // The run found at pos may begin before it and end behind the piece. With runs {0, 5} and
        // {5, 7}, a range {3, 5} is visited as {3, 2} and {5, 3}. A run that does not reach beyond
        // pos would keep the loop in place forever, so it is an error.
        const int end = std::min(run.end(), all.end());
        if (end <= pos)
            return E_FAIL;
        hr = visit(piece.part({ pos, end - pos }));
        pos = end;
    }
    return hr;
}

HRESULT TextTarget::readRuns(const FontVisit &visit) const
{
    HRESULT hr = E_FAIL;
    for (const TextPiece &piece : pieces()) {
        const TxBeanGCPRange all = piece.visible();
        if (all.length) {
            hr = forEachRun(piece, all, [&](const TextPiece &run) { return visit(run.font().get(), run); });
        } else {
            // With no characters to look at, the format comes from the caret, or without one from
            // the range; if that gives none, font() supplies it.
            drawing::TextSelection *caret = piece.caret();
            tv_stdptr<KTextFontBase> typed;
            (caret ? static_cast<IKTextRange *>(caret) : piece.range())->GetTextFont(typed.put());
            hr = visit(typed ? typed.get() : piece.font().get(), piece);
        }
        if (hr != S_OK)
            break;
    }
    return hr;
}

/// Where formats go: the last mark belongs to a whole text, as does that of an empty paragraph, so that what is typed
/// there looks the same.
static TextPiece formatted(const TextPiece &piece, AtCaret atCaret)
{
    TxBeanGCPRange all = piece.visible();
    AbstractTextStream *stream = piece.stream();
    // For "ab", two marks and "cd", a caret at 3 has a mark there and one at 2, so the paragraph
    // is empty and all becomes {3, 1}. Position 0 needs no mark before it.
    const bool isEmptyPara = !all.length && stream->GetTextChar(all.start) == TxParagraphMark
        && (!all.start || stream->GetTextChar(all.start - 1) == TxParagraphMark);
    all.length += txIsAll(stream, all) || isEmptyPara;
    if (!all.length && atCaret == AtCaret::Word && piece.caret())
        all = txWordAround(stream, all.start);
    // An empty piece is returned itself, not as a new range, because its range may be the very
    // selection that caret() looks for.
    return all.length ? piece.part(all) : piece;
}

/// empty: only what is set now is stored, else the format that was there with its changes.
/// isWhole: the rest of the text gets it, too, which may make it the format of a level.
static HRESULT storeFont(const TextPiece &piece, const TextTarget::FontVisit &change, bool empty, bool isWhole = false)
{
    drawing::TextSelection *caret = piece.caret();
    if (!piece.length() && !caret)
        return S_FALSE;
    IKTextRange *range = caret ? caret : piece.range();
    tv_stdptr<KTextFontBase> font;
    if (isWhole && !caret) {
        tv_stdptr<IKTextFont> ofRun;
        piece.stream()->GetTextFontByIndex(piece.stream()->LocateSpanGCP(piece.start()), 0, ofRun.put(), nullptr);
        font = dynamic_cast<KTextFontBase *>(ofRun.get());
    } else {
        range->GetTextFont(font.put());
    }
    if (!font)
        return E_FAIL;
    if (empty && !caret) // What was chosen at a caret before goes on.
        font->SetProperty(zav::KPropertyBagRef(getDefaultTextPropTable()).get());
    HRESULT hr = change(font.get(), piece);
    // __SetInsertionProp is asked first and can leave its answer in hr; only when it returns false
    // is the range itself formatted.
    if (hr == S_OK && !__SetInsertionProp(piece.start(), piece.stream(), range, font.get(), &hr, 0))
        hr = range->SetTextFont(font.get(), 0, 0, 0);
    // S_FALSE is 1 and failures are negative, so the minimum with S_OK turns a change that
    // declined into success and keeps errors.
    return std::min<HRESULT>(hr, S_OK);
}

/// Stops at the first failure. S_FALSE when no piece changed.
template <class Change> static HRESULT forEachPiece(const TextTarget &text, Change &&change)
{
    HRESULT all = E_FAIL;
    for (const TextPiece &piece : text.pieces()) {
        if (!goOnChanging())
            return E_ABORT;
        if (!piece.isAlive()) // also brings texts of charts up to date after a break
            continue;
        const BreaksAllowed whole(false); // what follows a change belongs to it
        const HRESULT hr = change(piece);
        if (FAILED(hr))
            return hr;
        // Once one piece has answered S_OK, a later S_FALSE cannot hide it: S_FALSE, S_OK, S_FALSE
        // ends as S_OK.
        all = all == S_OK ? S_OK : hr;
    }
    return all;
}

HRESULT TextTarget::changeFonts(const FontVisit &change, AtCaret atCaret) const
{
    return forEachPiece(*this, [&](const TextPiece &piece) { return storeFont(formatted(piece, atCaret), change, true); });
}

HRESULT TextTarget::changeRuns(const FontVisit &change, AtCaret atCaret) const
{
    return forEachPiece(*this, [&](const TextPiece &piece) {
        TextPiece all = formatted(piece, atCaret);
        if (!all.length())
            return storeFont(all, change, false);
        all = all.part(all.stream()->integralRange(all.where()));
        const ExactRuns exact(all.frame() ? all.frame()->mathFace() : nullptr);
        // Storing formats divides and joins runs.
        std::vector<TextPiece> runs;
        // The runs are gathered before the first one is stored, as the walk in forEachRun depends
        // on the spans it reads. If gathering fails, hr keeps the loop below from storing
        // anything.
        HRESULT hr = forEachRun(all, all.where(), [&](const TextPiece &run) {
            runs.push_back(run);
            return S_OK;
        });
        // Where the sizes differ, each run keeps its own.
        const auto sizeOf = [](const TextPiece &run) { return run.font()->GetPropA(Chp::FontSize, nullptr); };
        const auto first = runs.size() > 1 ? sizeOf(runs.front()) : ZVALUE();
        // Sizes 18 and 18 over the whole text pass isWhole on to storeFont; sizes 18 and 24 do
        // not, and neither does a single run.
        const bool isWhole = runs.size() > 1 && txIsAll(all.stream(), all.where())
            && std::all_of(runs.begin(), runs.end(), [&](const TextPiece &run) { return sizeOf(run) == first; });
        for (size_t i = 0; i < runs.size() && SUCCEEDED(hr); ++i)
            hr = storeFont(runs[i], change, false, isWhole);
        return hr;
    });
}

// ---- Paragraphs ----

template <class Visit> static HRESULT forEachPara(const TextPiece &piece, Visit &&visit)
{
    AbstractTextStream *stream = piece.stream();
    const TxBeanGCPRange all = piece.visible();
    const int notAll = !txIsAll(stream, all), last = txLastParagraph(stream, all);
    HRESULT hr = S_OK;
    // The last index is fixed before the first visit. A negative index from LocateParaGCP ends the
    // loop at once with S_OK.
    for (int i = stream->LocateParaGCP(all.start); hr == S_OK && i >= 0 && i <= last; ++i) {
        tv_stdptr<IKTextPara> para;
        TxBeanGCPRange where;
        hr = stream->GetTextParaByIndex(i, notAll, para.put(), &where);
        if (hr == S_OK)
            hr = visit(dynamic_cast<KTextParaBase *>(para.get()), piece.part(where));
    }
    return hr;
}

HRESULT TextTarget::readParas(const ParaVisit &visit) const
{
    HRESULT hr = E_FAIL;
    for (const TextPiece &piece : pieces()) {
        hr = forEachPara(piece, visit);
        if (hr != S_OK)
            break;
    }
    return hr;
}

HRESULT TextTarget::changeParas(const ParaVisit &change) const
{
    HRESULT hr = E_FAIL;
    for (const TextPiece &piece : pieces()) {
        if (!goOnChanging())
            return E_ABORT;
        if (!piece.isAlive())
            continue;
        const BreaksAllowed whole(false);
        hr = forEachPara(piece, [&](KTextParaBase *para, const TextPiece &where) -> HRESULT {
            const HRESULT changed = change(para, where);
            const TxBeanGCPRange range = where.where();
            // forEachPara stops at S_FALSE, so a declined paragraph must answer S_OK here for the
            // next ones to be reached.
            return changed == S_OK
                ? std::min<HRESULT>(where.stream()->SetTextPara(&range, 1, para, TxMerge, 0, 0), S_OK)
                : std::min<HRESULT>(changed, S_OK);
        });
        if (FAILED(hr))
            break;
    }
    return hr;
}

// ---- Steps ----

/// What edits inside of another edit changed, once for each frame.
static std::map<drawing::AbstractTextFrame *, TextPiece> *s_edited;

HRESULT TextTarget::editAndFit(const std::function<HRESULT()> &edit) const
{
    // The locks are checked before the edit starts, so one locked text refuses the whole edit with
    // nothing changed.
    for (const TextPiece &piece : pieces()) {
        if (piece.stream()->isEditLocked())
            return E_ACCESSDENIED;
    }
    std::map<drawing::AbstractTextFrame *, TextPiece> edited;
    const bool isOutermost = !s_edited;
    // Only the outermost call puts its own map in place. If it edits frame A and a nested call
    // edits B, both land in that map, and the outer call fits A and B. The guard is declared after
    // the map, so the pointer is reset before the map is destroyed.
    const QScopedValueRollback<std::map<drawing::AbstractTextFrame *, TextPiece> *> scope(s_edited, isOutermost ? &edited : s_edited);
    const ChangeBreaks apart([] { // what happens in a break is no part of this
        const QScopedValueRollback<std::map<drawing::AbstractTextFrame *, TextPiece> *> alone(s_edited, nullptr);
        return goOnChanging();
    });
    const HRESULT hr = edit();
    // The pieces are asked for again since the edit may have removed frames. A frame already in
    // the map keeps its first entry, so it is fitted once.
    for (const TextPiece &piece : SUCCEEDED(hr) ? pieces() : std::vector<TextPiece>())
        s_edited->emplace(piece.frame(), piece);
    for (const auto &[frame, piece] : edited) { // empty inside of another edit
        if (!goOnChanging())
            return E_ABORT;
        const BreaksAllowed whole(false);
        if (!piece.isAlive())
            continue;
        std::optional<VisualsForNow> measured;
        if (edited.size() > 1) // a single one may be about to change again
            measured.emplace(frame);
        if (drawing::AbstractTextframeVisual *visual = frame->textVisual())
            visual->autoFit(0);
    }
    return hr;
}
