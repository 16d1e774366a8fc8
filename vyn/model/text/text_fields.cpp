/*
 * Works out what fields in slide texts say at the moment they are shown, and turns stretches of
 * text into plain strings. A filter finds the page its run stands on through m_font; those for
 * numbers, dates, headers and footers then ask the presentation's text filter which slide is being
 * shown. shownText() stands on top: it takes equations apart, has the other letters translated by
 * the stream and leaves prompts out.
 */
#include "vyn/model/text/text_fields.h"

#include "core/base/strings.h"
#include "core/maths/math_linear.h"
#include "core/maths/math_tree.h"
#include "core/runtime/texts.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/seen_words.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/find_text.h"

using zbase::tv_stdptr;

/// Null outside of slides.
static ISlideBase *slideOf(IKTextFont *font)
{
    auto *base = dynamic_cast<KTextFontBase *>(font);
    drawing::AbstractTextFrame *frame = base ? base->textFrame() : nullptr;
    return frame ? getSlideBase(frame) : nullptr;
}

/// Of the presentation that the text is in now: fields come along when slides and masters are copied to another one.
static tv_stdptr<IKTextFilter> filterOf(ISlideBase *home, const tv_stdptr<IKTextFilter> &first)
{
    // The filter that the field was made with is only the fallback, for text without a page or a
    // presentation that gives none.
    tv_stdptr<IKTextFilter> own;
    IPresentation *presentation = home ? home->getPresentation() : nullptr;
    return presentation && SUCCEEDED(presentation->getTextFilter(own.put())) && own ? own : first;
}

HRESULT KSlideNumFilter::clone(KPlaceholderFilter **out)
{
    // A null out or filter is turned away in _TxCreateSlideNum(), so nothing is checked here.
    return _TxCreateSlideNum(m_slideId, m_filter.get(), out);
}

HRESULT KSlideNumFilter::getText(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // A slide's own text shows its own number, whoever asks; that of a master shows the slide's that is painted with it.
    ISlideBase *home = slideOf(m_font);
    if (home && !home->isMasterKind())
        RestTextFilter(home);

    const tv_stdptr<IKTextFilter> filter = filterOf(home, m_filter);
    tv_stdptr<ISlideBase> shown;
    int showValues = 0;
    // Has to come after RestTextFilter(), or a slide's own text would get whichever slide was
    // shown last.
    const HRESULT hr = filter->GetSlide(shown.put(), &showValues);
    if (FAILED(hr))
        return hr;
    // A master shown as itself has no number to give. With showValues set, even a master goes on
    // to the number.
    if (!showValues && shown->isMasterKind()) {
        *out = SysAllocString(NamedText("<#>").characters());
        return S_OK;
    }
    int id = m_slideId, number = 0;
    // The stored id counts only if it belongs to a normal slide; then the field is tied to that
    // slide. Any other gives way to the id of the slide that is shown.
    if (slideCategoryOf(id) != CategorySlide)
        shown->getSlideId(&id);
    filter->GetSlideNumber(&number, &id);
    *out = bstrFrom(QString::number(number));
    return S_OK;
}

HRESULT _TxCreateSlideNum(int slideId, IKTextFilter *filter, KPlaceholderFilter **out)
{
    if (!filter || !out)
        return E_INVALIDARG;
    *out = new KSlideNumFilter(slideId, filter);
    return S_OK;
}

int slideCountOf(ISlideBase *page)
{
    // Zero stands both for a page without a presentation and for one without normal slides; the
    // field below fails for both.
    IPresentation *presentation = page ? page->getPresentation() : nullptr;
    return presentation ? presentation->documentLayer()->getSlideCount(CategorySlide) : 0;
}

HRESULT KSlideCountFilter::clone(KPlaceholderFilter **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = new KSlideCountFilter;
    return S_OK;
}

HRESULT KSlideCountFilter::getText(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    // Counts where the text stands, not what is shown, so this field needs no text filter. Zero
    // leaves *out null and fails instead of showing "0".
    const int count = slideCountOf(slideOf(m_font));
    if (count)
        *out = bstrFrom(QString::number(count));
    return count ? S_OK : E_FAIL;
}

// --------------------------------------------------------------------------------------------- date, header and footer

HRESULT KHeaderFooterFilter::clone(KPlaceholderFilter **out)
{
    return createHeaderFooterFilter(m_kind, m_filter.get(), out);
}

/// The name that masters show; null for an unknown kind.
static const WCHAR *fieldName(int kind)
{
    // getText() also uses the null to turn unknown kinds away before it asks for any settings.
    switch (kind) {
    case FieldDateTime:
        return NamedText("<date/time>").characters();
    case FieldHeader:
        return NamedText("<header>").characters();
    case FieldFooter:
        return NamedText("<footer>").characters();
    default:
        return nullptr;
    }
}

static HRESULT todayText(int format, IKTextFont *font, BSTR *out)
{
    tv_stdptr<KPlaceholderFilter> today;
    const HRESULT hr = _TxCreateDateTime(format, 1, today.put());
    if (FAILED(hr))
        return hr;
    // The run's font is handed over before the text is asked for, since the new date field has
    // none of its own.
    today->SetChpx(font);
    return today->getText(out);
}

HRESULT KHeaderFooterFilter::getText(BSTR *out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    tv_stdptr<ISlideBase> shown;
    int showValues = 0;
    if (FAILED(filterOf(slideOf(m_font), m_filter)->GetSlide(shown.put(), &showValues)) || !fieldName(m_kind))
        return E_FAIL;
    if (!showValues && shown->isMasterKind()) {
        *out = SysAllocString(fieldName(m_kind));
        return S_OK;
    }
    // The placeholder that says what the slide shows may hold this very field.
    static bool asking = false;
    tv_stdptr<IHeaderFooter> settings;
    // If GetFooter() reads a placeholder that holds this field, control comes back here. The inner
    // call fails at once with *out null; otherwise the two would call each other without end.
    if (asking || FAILED(shown->getHeadersFooters(settings.put())))
        return E_FAIL;
    // Set only after the returns above, and there is no return before it is cleared. As all these
    // fields share it, leaving it on would silence every one of them.
    asking = true;
    // A kind whose flag is off leaves *out null and ends as a failure below.
    if (m_kind == FieldHeader && settings->GetHeaderFlag())
        settings->GetHeader(out);
    else if (m_kind == FieldFooter && settings->GetFooterFlag())
        settings->GetFooter(out);
    else if (m_kind == FieldDateTime && settings->GetDateFlag())
        settings->GetTodayDateFlag() ? todayText(settings->GetFormatId(), m_font, out) : settings->GetUserDate(out);
    asking = false;
    // An empty text counts as nothing to show: it is freed and reported as a failure. A null *out
    // takes the same way, which both calls allow.
    if (SysStringLen(*out))
        return S_OK;
    SysFreeString(*out);
    *out = nullptr;
    return E_FAIL;
}

HRESULT createHeaderFooterFilter(int kind, IKTextFilter *filter, KPlaceholderFilter **out)
{
    // Only kind 0 is refused here; other unknown kinds get their field and fail in getText().
    if (!kind || !filter || !out)
        return E_INVALIDARG;
    *out = new KHeaderFooterFilter(kind, filter);
    return S_OK;
}

/// Letters that only a symbol font has stay as they are stored.
static QString lettersOf(AbstractTextStream *text, const TxBeanGCPRange &range, SymbolLetters symbols)
{
    QString letters = text->text(range.start, range.length);
    // For AsStored this stays empty, so the loop doesn't run and the stored letters come back.
    const QString seen = symbols == SymbolLetters::AsSeen ? seenText(text, range) : QString();
    for (int i = 0; i < seen.size(); ++i) {
        if (seen[i] != QChar(QChar::ReplacementCharacter))
            letters[i] = seen[i];
    }
    return letters;
}

static QString translated(AbstractTextStream *text, const TxBeanGCPRange &range, SymbolLetters symbols)
{
    zbase::tv_bstr shown;
    const QString letters = lettersOf(text, range, symbols);
    // If the translation fails, the letters go out as they are, so that a field that can't answer
    // doesn't cost the whole stretch.
    return SUCCEEDED(text->TranslateMCText(wstr(letters), range, shown.put())) ? shown.toQString() : letters;
}

static QString withoutPrompts(AbstractTextStream *text, const TxBeanGCPRange &range, SymbolLetters symbols)
{
    // Text is held back from "from" until a prompt turns up, so that what lies between prompts is
    // translated in one piece. For a range 0 to 20 with a prompt at 8 to 12, the loop adds 0 to 8
    // and sets from to 12; the last line adds 12 to 20.
    QString shown;
    TxBeanGCPRange run;
    int from = range.start;
    for (int at = from; at < range.end(); at = run.end()) {
        zav::KPropertyBagRef look;
        // A run that doesn't move on would keep the loop here for ever. What is left is then
        // translated without looking for prompts.
        if (FAILED(text->GetCurChpx(text->LocateSpanGCP(at), look.put(), &run)) || run.end() <= at)
            break;
        if (!look.has(Chp::Math) || !look.has(Chp::FieldType) || look.value(Chp::FieldType) != TxFieldMath)
            continue;
        shown += translated(text, { from, at - from }, symbols);
        // A run may reach past the range; without the limit the last stretch would get a negative
        // length.
        from = qMin(run.end(), range.end());
    }
    return shown + translated(text, { from, range.end() - from }, symbols);
}

QString shownText(AbstractTextStream *text, const TxBeanGCPRange &range, SymbolLetters symbols)
{
    if (!text->text(range.start, range.length).contains(QChar(omath::StartMark)))
        return withoutPrompts(text, range, symbols);
    // What stands beside a fraction tells whether it needs brackets: one and three quarters aren't 13/4.
    constexpr int Beside = 2;
    // For a range from 10 to 15 in a long text, 8 to 17 is parsed. The neighbours only serve as
    // context and are left out again below.
    const int first = qMax(0, range.start - Beside), last = qMin(range.end() + Beside, text->GetLength());
    // Taken from 0 and not from first, so that places in the tree and in sources are places in the
    // text.
    const QString all = text->text(0, last);
    const omath::List tree = omath::parse(all, first, last, [text](int place) {
        zav::KPropertyBagRef look;
        text->GetCurChpx(text->LocateSpanGCP(place), look.put(), nullptr);
        return omath::structureOf(look);
    });
    // For each letter of the line, the place in the text that it comes from.
    QVector<int> sources;
    const QString line = omath::linearText(all, tree, &sources);
    auto *letters = dynamic_cast<KTextStreamBase *>(text);
    QString shown;
    int at = 0;
    for (const omath::Node &node : tree.nodes) {
        // The part of the node inside the range. For a node that lies wholly among the neighbours
        // from isn't below to, so nothing is added, but at still has to pass its letters to stay
        // in step with the line.
        const int begin = at, from = qMax(node.start, range.start), to = qMin(node.end, range.end());
        while (at < line.size() && sources[at] < node.end)
            ++at;
        // Such nodes are taken from the stream and not from the line, so that their fields are
        // translated and prompts dropped. The comparison relies on the order of the node types.
        if (from < to && node.type >= omath::FunctionRun)
            shown += withoutPrompts(text, { from, to - from }, symbols);
        for (int i = begin; i < at && from < to && node.type < omath::FunctionRun; ++i) {
            // A letter that differs from its source was put in by linearText(), such as a bracket,
            // and stays. One that is copied from the text is dropped if it can't be seen there.
            if (line[i] != all[sources[i]] || !letters || unseenIn(letters, { sources[i], 1 }).empty())
                shown += line[i];
        }
    }
    return omath::convertToRomanPlain(shown);
}
