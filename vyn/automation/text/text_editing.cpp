/*
 * Changes the characters of texts: it replaces, inserts and deletes, puts in symbols and fields,
 * switches the case of letters and sets or removes closing periods. Functions that take a
 * TextTarget mostly hand an edit to editEach, which runs it on the pieces in turn until one fails.
 * The edit usually calls put(), which changes the stream and measures what came in, and then
 * cover(), which moves the piece's range onto the result for whoever goes on with it. Where one
 * piece needs several edits, they run from its end to its start, so that positions found before
 * stay valid. insertSymbolChar works on a single range and leaves a caret.
 */
#include "vyn/automation/text/text_editing.h"

#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/text/field.h"
#include "core/text/font_info.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/letter_case.h"
#include "core/text/text_ids.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fields.h"

#include <QCache>

using zbase::tv_stdptr;

QString paragraphsOf(BSTR text)
{
    // The pair must go first, else it would become two marks. "a\r\nb\nc" becomes "a\rb\rc".
    return bstrToQString(text)
        .replace(QLatin1String("\r\n"), QLatin1String("\r"))
        .replace(QLatin1Char('\n'), QLatin1Char('\r'));
}

/// edit: HRESULT (const TextPiece &, TxBeanGCPRange *added). Answers what it did to the first piece.
template <class Edit> static HRESULT editEach(const TextTarget &text, TxBeanGCPRange *where, Edit &&edit)
{
    // Remains the answer for a target without pieces.
    HRESULT hr = E_FAIL;
    bool first = true;
    for (const TextPiece &piece : text.pieces()) {
        TxBeanGCPRange added;
        hr = edit(piece, &added);
        // Pieces that were changed before the failure stay changed, and where may already be
        // filled.
        if (FAILED(hr))
            return hr;
        if (first && where)
            *where = added;
        first = false;
    }
    return hr;
}

/// What was chosen at the caret that blinks there, else null: the text around it tells.
static tv_stdptr<KTextFontBase> chosenAt(const TextPiece &place)
{
    tv_stdptr<KTextFontBase> font;
    if (drawing::TextSelection *caret = place.caret()) {
        IKTextFont *around = nullptr;
        caret->GetTextFont(font.put());
        // Names the base class to get the font that the range finds in the text, not the one that
        // the caret itself holds.
        caret->KTextRangeBase::GetTextFont(&around, 0);
        const auto held = zbase::adoptPtr(static_cast<KTextFontBase *>(around));
        // Equal properties mean that nothing was chosen, so the font is dropped and the insertion
        // goes without one.
        if (!font || !held || isEqualPropertyBag(font->GetProperty(), held->GetProperty()))
            font.reset();
    }
    return font;
}

/// Puts a text in place of a range and answers where it stands. It looks like the old one.
static HRESULT put(const TextPiece &piece, const TxBeanGCPRange &range, const QString &text, TxBeanGCPRange *added)
{
    const TxBeanGCPRange old = piece.stream()->integralRange(range); // equations go as a whole
    const TextPiece place = piece.part(old);
    // The growth of the stream tells the length of the new text: replacing 5 of 20 letters by 3
    // leaves 18, and 5 + 18 - 20 is 3. This and the old text must be read before the edit.
    const int before = piece.stream()->GetLength();
    const QString gone = place.text();
    HRESULT hr = S_OK;
    // The font chosen at the caret counts only where nothing is replaced. For a deletion, std::min
    // turns S_FALSE, which is 1, into S_OK and keeps failures, which are negative. An empty text
    // for an empty range does nothing.
    if (!text.isEmpty())
        hr = place.range()->InsertText(wstr(text), text.size(), old.length ? nullptr : chosenAt(place).get());
    else if (old.length)
        hr = std::min<HRESULT>(place.range()->DeleteText(1), S_OK);
    *added = { old.start, old.length + piece.stream()->GetLength() - before };
    if (SUCCEEDED(hr))
        txFollowLetters(piece.stream(), *added, gone);
    return hr;
}

/// A text that is replaced as a whole begins with the formats that it began with: they must survive on its last mark.
static void keepFirstFormats(const TextPiece &piece)
{
    AbstractTextStream *stream = piece.stream();
    const int last = stream->GetLength() - 1;
    const TxBeanGCPRange all = piece.visible(), mark { last, 1 };
    zav::KPropertyBagRef para, run;
    // Applies to ranges from the very start that reach at least up to the last mark. In a stream
    // of 11 the mark is at 10, so lengths of 10 and 11 qualify and 9 does not.
    if (all.start || !all.length || all.length < last || !stream->LocateParaGCP(last))
        return;
    // Both formats are those at position 0 and go to the mark alone; the other characters are
    // about to be replaced.
    stream->GetCurPapx(0, para.put(), nullptr, 0);
    stream->GetCurChpx(0, run.put(), nullptr);
    stream->SetParaProp(mark, para.get(), TxReplace, 0, 0);
    stream->SetTextProp(mark, run.get(), TxReplace, 0, 0, nullptr);
}

/// The range of the piece holds what came in, so that callers can go on with it.
static void cover(const TextPiece &piece, const TxBeanGCPRange &added)
{
    piece.range()->SetPos(added.start, 0);
    piece.range()->SetPos(added.end(), 1);
}

HRESULT setShapeText(drawing::AbstractShape *shape, const QString &text)
{
    zbase::tv_stdptr<IKTextRange> all;
    // The order counts: the frame can be asked for its stream only once it has been made.
    if (!shape || !shape->makeTextFrame() || !shape->textFrame()->ensureTextStream())
        return E_FAIL;
    const HRESULT hr = shape->textFrame()->GetTextRange(all.put());
    // Works on a copy with single line feeds as paragraph marks. Callers should not pass "\r\n",
    // which would give two marks here; paragraphsOf joins them.
    return SUCCEEDED(hr) ? replaceText(TextTarget(all.get()), QString(text).replace(QLatin1Char('\n'), QLatin1Char('\r'))) : hr;
}

HRESULT replaceText(const TextTarget &text, const QString &by)
{
    return editEach(text, nullptr, [&](const TextPiece &piece, TxBeanGCPRange *added) {
        // Must come before put(), after which position 0 no longer has the old formats.
        keepFirstFormats(piece);
        const HRESULT hr = put(piece, piece.visible(), by, added);
        // Also runs after a failure, as put() fills added in either case.
        cover(piece, *added);
        return hr;
    });
}

HRESULT insertBefore(const TextTarget &text, const QString &added, TxBeanGCPRange *where)
{
    return editEach(text, where, [&](const TextPiece &piece, TxBeanGCPRange *range) {
        const TxBeanGCPRange old = piece.visible();
        const HRESULT hr = put(piece, { old.start, 0 }, added, range);
        // The range then holds new and old text, while where tells only the new: 3 letters before
        // 5 at position 10 give a range from 10 to 18.
        cover(piece, { old.start, old.length + range->length });
        return hr;
    });
}

HRESULT insertAfter(const TextTarget &text, const QString &added, TxBeanGCPRange *where)
{
    return editEach(text, where, [&](const TextPiece &piece, TxBeanGCPRange *range) {
        const TxBeanGCPRange old = piece.visible();
        const HRESULT hr = put(piece, { old.end(), 0 }, added, range);
        cover(piece, { old.start, old.length + range->length }); // the next text follows this one
        return hr;
    });
}

HRESULT deleteText(const TextTarget &text)
{
    // An empty text makes put() delete. Going through replaceText keeps the first formats on the
    // last mark here as well.
    return replaceText(text, QString());
}

// ---- Symbols and fields ----

HRESULT insertSymbol(const TextTarget &text, const QString &font, char16_t character, TxBeanGCPRange *where)
{
    const bool isSymbolFont = !font.isEmpty() && TxFonts::isSymbolFont(font);
    constexpr char16_t Codes = 0x100, SymbolArea = 0xF000;
    // Symbol fonts have their signs in the private area from 0xF000, so code 0x41 becomes 0xF041.
    // Codes from 0x100 on and other fonts are taken as they come.
    const QChar shown(isSymbolFont && character < Codes ? char16_t(SymbolArea + character) : character);
    return editEach(text, where, [&](const TextPiece &piece, TxBeanGCPRange *range) -> HRESULT {
        HRESULT hr = put(piece, piece.visible(), QString(shown), range);
        if (FAILED(hr) || font.isEmpty())
            return hr;
        // A target of just the new sign, so that the text around it keeps its font.
        const TextTarget symbol({ piece.part(*range) });
        if (isSymbolFont)
            return IKFontInfo(symbol).SetSymbolFont(font);
        return symbol.changeFonts([&](IKTextFont *format, const TextPiece &) {
            format->SetName(wstr(font), IKTextFont::Asian);
            return format->SetName(wstr(font), IKTextFont::Latin);
        });
    });
}

/// What closes the opened quotation or bracket; null for others.
static QChar partnerOf(uint32_t character)
{
    constexpr uint32_t Opening[] = { 0x2018, 0x201C, 0x3008, 0x300A, 0x3010, 0x3014, 0x3016, 0xFF08, 0xFF5B };
    constexpr uint32_t FullBrace = 0xFF5B;
    if (std::find(std::begin(Opening), std::end(Opening), character) == std::end(Opening))
        return {};
    // In Unicode the closing sign directly follows the opening one, as 0x2019 does 0x2018. Between
    // the full-width braces stands a bar, hence 2 for them.
    return QChar(character + (character == FullBrace ? 2 : 1));
}

/// Dashes and dots are two letters wide among Chinese ones.
static bool isWrittenTwice(uint32_t character, ITextStream *text, int position)
{
    constexpr uint32_t Dash = 0x2014, Dots = 0x2026, FirstEastAsian = 0x2E80;
    // The letter before decides; at the start of the text there is none, and the sign stays
    // single.
    return (character == Dash || character == Dots) && position > 0 && text->GetTextChar(position - 1) >= FirstEastAsian;
}

HRESULT insertSymbolChar(IKTextRange *range, const QString &font, uint32_t character)
{
    const TextPiece place(range);
    const int start = place.start();
    // A character above 0xFFFF takes two units here, which is why text.size() and not 1 is used
    // below.
    QString text = QString::fromUcs4(&character, 1);
    const QChar partner = partnerOf(character);
    if (!partner.isNull())
        text += partner;
    else if (isWrittenTwice(character, place.stream(), start))
        text += text;
    tv_stdptr<IKTextRange> inserted;
    tv_stdptr<IKTextFont> own, before;
    // Kept from before the insertion, to be given back to the caret at the end.
    range->GetTextFont(before.put(), 0);
    HRESULT hr = range->InsertText(wstr(text), text.size(), nullptr);
    bool isOther = false;
    if (SUCCEEDED(hr) && !font.isEmpty() && SUCCEEDED(range->GetRange(start, text.size(), inserted.put()))
        && SUCCEEDED(inserted->GetTextFont(own.put(), 0)) && own) {
        zbase::tv_bstr name;
        own->GetName(name.put(), IKTextFont::Latin);
        // The font is set only if the sign did not already get it from the text around.
        isOther = name.toQString() != font;
        if (isOther) {
            own->SetName(wstr(font), IKTextFont::Latin);
            own->SetName(wstr(font), IKTextFont::Other);
            hr = inserted->SetTextFont(own.get(), 0, 0, 0);
        }
    }
    // Between a pair, else behind all that came in. From position 5, a pair of quotation marks
    // leaves the caret at 6 and a doubled dash at 7.
    const int caret = start + (partner.isNull() ? text.size() : 1);
    if (SUCCEEDED(hr)) {
        range->SetPos(caret, 0);
        range->SetPos(caret, 1);
        if (isOther && before)
            range->SetTextFont(before.get(), 0, 0, 0); // of what is typed next
    }
    return hr;
}

static HRESULT putField(const TextPiece &piece, KPlaceholderFilter *field, TxBeanGCPRange *added)
{
    // A field takes one position in the stream however long the text it shows, hence the fixed
    // length of 1 below.
    const TextPiece place = piece.part(piece.visible());
    *added = { place.start(), 1 };
    const HRESULT hr = place.range()->InsertPlaceholder(field);
    if (SUCCEEDED(hr))
        cover(piece, *added);
    return hr;
}

HRESULT insertDateTime(const TextTarget &text, int format, bool asField, TxBeanGCPRange *where)
{
    if (format < 1 || format > KRtfDateTimeFilter::FormatCount)
        return E_INVALIDARG;
    return editEach(text, where, [&](const TextPiece &piece, TxBeanGCPRange *range) -> HRESULT {
        KPlaceholderFilter *field = nullptr;
        // Callers count the formats from 1, this function from 0.
        HRESULT hr = _TxCreateDateTime(format - 1, asField, &field);
        if (FAILED(hr))
            return hr;
        // Takes over the reference, so that each way out below gives it back.
        const auto holder = zbase::adoptPtr(field);
        if (asField)
            return putField(piece, field, range);
        tv_stdptr<KTextFontBase> font;
        zbase::tv_bstr date;
        // Without asField the field only serves to write the date. It gets the font of the text
        // for that and loses it again before the font goes out of scope.
        piece.range()->GetTextFont(font.put());
        field->SetChpx(font.get());
        hr = field->getText(date.put());
        field->SetChpx(nullptr);
        if (SUCCEEDED(hr))
            hr = put(piece, piece.visible(), date.toQString(), range);
        if (SUCCEEDED(hr))
            cover(piece, *range);
        return hr;
    });
}

HRESULT insertSlideNumber(const TextTarget &text, TxBeanGCPRange *where)
{
    return editEach(text, where, [](const TextPiece &piece, TxBeanGCPRange *range) -> HRESULT {
        // Asked for each piece, as the pieces may be on different pages. A frame without a page or
        // a presentation answers E_FAIL.
        ISlideBase *page = getSlideBase(piece.frame());
        IPresentation *presentation = page ? page->getPresentation() : nullptr;
        tv_stdptr<IKTextFilter> filter;
        KPlaceholderFilter *field = nullptr;
        if (!presentation || FAILED(presentation->getTextFilter(filter.put()))
            || FAILED(_TxCreateSlideNum(0, filter.get(), &field)))
            return E_FAIL;
        const auto holder = zbase::adoptPtr(field);
        return putField(piece, field, range);
    });
}

HRESULT alignAsFirst(drawing::AbstractTextFrame *frame)
{
    const TextTarget text({ wholeText(frame) });
    int alignment = TxAlignLeft;
    // S_FALSE ends the reading after the first paragraph. Without any paragraph the alignment
    // stays left.
    text.readParas([&](KTextParaBase *para, const TextPiece &) {
        para->GetAlignment(&alignment);
        return S_FALSE;
    });
    return text.changeParas([=](KTextParaBase *para, const TextPiece &) { return para->SetAlignment(alignment); });
}

// ---- Letters and periods ----

/// Greek capitals have no accents. Who goes on to small letters finds those of each line again.
class LostAccents {
public:
    void note(const QString &text, const QString &capitals)
    {
        // Both must have the same number of lines, which holds as inCase leaves paragraph marks
        // alone.
        const QStringList before = text.split(QLatin1Char('\r')), after = capitals.split(QLatin1Char('\r'));
        // Each line is a key of its own, so it is found again even if only some lines are changed
        // back. The cache owns the strings and deletes them.
        for (int i = 0; i < after.size(); ++i)
            m_lines.insert(after[i], new QString(before[i]));
    }
    QString restored(const QString &text) const
    {
        QStringList lines = text.split(QLatin1Char('\r'));
        for (QString &line : lines) {
            const QString *before = m_lines.object(line);
            // Letters are matched by place, so a line that changed its length, as "ﬁ" to "FI"
            // does, is left alone. Greek ones come back as capitals with accents: "ΑΘΗΝΑ" becomes
            // "ΑΘΉΝΑ", and inCase then makes the small letters.
            for (int i = 0; before && before->size() == line.size() && i < line.size(); ++i)
                line[i] = line[i].script() == QChar::Script_Greek ? before->at(i).toUpper() : line[i];
        }
        return lines.join(QLatin1Char('\r'));
    }

private:
    // QCache counts each line as 1, so beyond 1000 lines it drops those not used for longest.
    static constexpr int Most = 1000;
    QCache<QString, QString> m_lines { Most }; ///< as they were, by their capitals
};

/// What each letter becomes. languages: of each.
static QStringList inCase(const QString &text, const QVector<int> &languages, LetterCase wanted)
{
    constexpr QChar Sigma(0x3C3), LastSigma(0x3C2); // Greek words end with their own one
    const bool isFirst = wanted == LetterCase::Sentence || wanted == LetterCase::Title;
    // One entry for each character of the text, so that indexes match those of the old one. An
    // entry may be empty or hold several letters.
    QStringList out;
    // starts: the next letter begins a sentence or word. hasEnded: a sentence mark came and no
    // letter or digit since. isOpen: a point came that may or may not have ended a sentence.
    bool starts = true, hasEnded = false, isOpen = false;
    // Accents, soft hyphens and the like are within words.
    const auto isWithin = [](QChar c) { return c.isMark() || c.category() == QChar::Other_Format; };
    // Whether a letter comes next in that direction, past accents and format signs.
    const auto goesOn = [&](int at, int step) {
        do
            at += step;
        while (at >= 0 && at < text.size() && isWithin(text[at]));
        return at >= 0 && at < text.size() && text[at].isLetter();
    };
    for (int i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        // Toggled makes small letters capital and all others small. For Sentence and Title only
        // the letter at a start is capital.
        const bool upper = wanted == LetterCase::Upper || (wanted == LetterCase::Toggled && c.isLower()) || (isFirst && starts);
        const int language = languageOfCapitals(text, i, languages[i]);
        constexpr char16_t SharpS = 0xDF, CapitalSharpS = 0x1E9E; // no SS: small letters would never find back to it
        const QChar capital = wanted == LetterCase::Upper ? shownCapital(text, i, languages[i]) : upperCase(c, language);
        // What is no letter stays, and so does a letter of which it is unclear whether it starts a
        // sentence: the "i" in "z. B. in" keeps its case.
        QChar changed = !c.isLetter() || (isOpen && starts) ? c : !upper ? lowerCase(c, language) : c == QChar(SharpS) ? QChar(CapitalSharpS) : capital;
        if (upper && isFirst && !isOpen && c.toTitleCase() != c.toUpper()) // such as ǆ, which begins a word as ǅ
            changed = c.toTitleCase();
        // A letter before and none after marks the end of a word, so the last sign of "ΟΔΟΣ"
        // becomes ς and not σ.
        if (changed == Sigma && goesOn(i, -1) && !goesOn(i, 1))
            changed = LastSigma;
        constexpr int Dutch = 0x13, Family = 0x3FF;
        // The lower ten bits are the language without its region, so 0x413 and 0x813 are both
        // Dutch. The j follows what became of the i before it: "ijsland" gives "IJsland", while
        // "bij" stays small.
        if (isFirst && i && (languages[i] & Family) == Dutch && c.toLower() == QLatin1Char('j') && text[i - 1].toLower() == QLatin1Char('i')) // "IJsland"
            changed = out.last() == QLatin1String("I") ? QLatin1Char('J') : QLatin1Char('j');
        const QString capitals = QString(c).toUpper();
        const bool isLigature = upper && changed == c && capitals.size() > 1; // "ﬁ" has no capital of its own
        // Such a sign becomes several letters: "FI" for capitals, "Fi" at the start of a sentence
        // or word.
        out.append(!isLigature ? QString(changed) : isFirst ? capitals.left(1) + capitals.mid(1).toLower() : capitals);
        // Accents and format signs leave the three states as they are, so a word goes on behind
        // them.
        if (isWithin(c)) {
            constexpr QChar Dot(0x307);
            if (c == Dot && i && text[i - 1] == QLatin1Char('I') && out[i - 1] != QLatin1String("I")) { // İ of two signs: i has its dot
                out[i - 1] = QStringLiteral("i");
                out[i].clear();
            }
            continue;
        }
        // "O’Neill" and "L’Œuvre" have two capitals, "I’ll" and "Don’t" one.
        const auto isLetter = [&text](int at) { return at >= 0 && at < text.size() && text[at].isLetter(); };
        const bool isApostrophe = c == QLatin1Char('\'') || c == QChar(0x2019), isElided = isLetter(i - 1) && !isLetter(i - 2) && isLetter(i + 1) && isLetter(i + 2) && isLetter(i + 3);
        const bool endsWord = !c.isLetterOrNumber() && (!isApostrophe || isElided);
        // Addresses and abbreviations have points within.
        hasEnded = QStringLiteral(".!?").contains(c) || (hasEnded && endsWord);
        // "z. B. in", "5. května", "M. Dupont": whether a sentence starts there, only its writer knows.
        if (wanted == LetterCase::Sentence && (c.isLetterOrNumber() || c == QLatin1Char('\r')))
            isOpen = false;
        else if (wanted == LetterCase::Sentence && c == QLatin1Char('.') && i)
            isOpen = text[i - 1].isDigit() || (text[i - 1].isLetter() && (i == 1 || !text[i - 2].isLetter()));
        // In "Hi. (yes)" the point sets hasEnded, the blank sets starts, the bracket keeps it, and
        // the y becomes a capital. A digit ends it: in "5 apples" the a stays small.
        starts = wanted == LetterCase::Title ? endsWord
                                             : c == QLatin1Char('\r') || (hasEnded && c.isSpace()) || (starts && !c.isLetterOrNumber());
    }
    return out;
}

HRESULT changeCase(const TextTarget &text, LetterCase wanted)
{
    if (wanted < LetterCase::Sentence || wanted > LetterCase::Toggled)
        return E_INVALIDARG;
    return editEach(text, nullptr, [&](const TextPiece &piece, TxBeanGCPRange *) {
        const QString old = piece.text();
        const int start = piece.start();
        // Filled with 0, which stays for characters that no run covers.
        QVector<int> languages(old.size());
        TextTarget({ piece }).readRuns([&](IKTextFont *font, const TextPiece &run) {
            // Runs may reach beyond the piece, so both ends are cut: for a piece of 8 letters from
            // 10 on, a run of 9 from 5 on fills the indexes 0 to 3.
            for (int i = qMax(0, run.start() - start), end = qMin(old.size(), run.start() + run.length() - start); i < end; ++i)
                languages[i] = font->GetLanguageID();
            return S_OK;
        });
        // Outlives the call, as making capitals and going back from them are two separate calls.
        static LostAccents accents;
        const QStringList changed = inCase(wanted == LetterCase::Upper ? old : accents.restored(old), languages, wanted);
        if (wanted == LetterCase::Upper)
            accents.note(old, changed.join(QString()));
        HRESULT hr = S_OK;
        // Words of one format at a time; the last ones first, so that the others stay where they are.
        const auto isOfWords = [&old](int i) { return old[i].isLetter() || old[i] == QLatin1Char(' '); };
        // Works on the old text and its indexes throughout; what was inserted behind i does not
        // move what is before it.
        for (int i = old.size() - 1; i >= 0 && SUCCEEDED(hr); --i) {
            if (changed[i] == old[i])
                continue;
            const int end = i + 1;
            zav::KPropertyBagRef format;
            TxBeanGCPRange run;
            piece.stream()->GetCurChpx(piece.stream()->LocateSpanGCP(start + i), format.put(), &run);
            // Takes in unchanged letters and blanks before the changed one while they are in the
            // same run. "ab cd" as Title is one edit: "ab c" is replaced by "Ab C".
            while (i > 0 && start + i > run.start && isOfWords(i) && isOfWords(i - 1))
                --i;
            const QString words = QStringList(changed.mid(i, end - i)).join(QString());
            hr = piece.stream()->InsertTextEx(start + i, end - i, wstr(words), words.size(), format.get(), 0);
        }
        // S_OK lets editEach go on to the next piece, which a failure would prevent.
        if (hr == E_ACCESSDENIED && text.pieces().size() > 1) // of several, those that come from a chart's data stay
            return S_OK;
        // The length is that of the new text, as some characters become several or none.
        cover(piece, { start, changed.join(QString()).size() });
        return hr;
    });
}

/// edit: what to put in place of the last characters of a paragraph, told its text without blanks at the end.
template <class Edit> static HRESULT editEnds(const TextTarget &text, Edit &&edit)
{
    return editEach(text, nullptr, [&](const TextPiece &piece, TxBeanGCPRange *) {
        const QString all = piece.text();
        const int start = piece.start(), before = piece.stream()->GetLength();
        HRESULT hr = S_OK;
        // From the last one on, so that the others stay where they are.
        for (int end = all.size(); end >= 0 && SUCCEEDED(hr);) {
            // At 0 nothing can be before, and lastIndexOf would take -1 as the last character. In
            // "One\rTwo " the first round finds the mark at 3 and edits at 7, behind "Two"; the
            // second edits at 3.
            const int mark = end ? all.lastIndexOf(QLatin1Char('\r'), end - 1) : -1;
            int last = end;
            while (last > mark + 1 && all[last - 1].isSpace())
                --last;
            // Paragraphs that are empty or have only blanks are passed over.
            if (last > mark + 1)
                hr = edit(piece, piece.start() + last, all[last - 1]);
            end = mark;
        }
        // The edits do not report their lengths, so the growth of the stream is added to the old
        // size.
        cover(piece, { start, all.size() + piece.stream()->GetLength() - before });
        return hr;
    });
}

HRESULT addPeriods(const TextTarget &text)
{
    return editEnds(text, [](const TextPiece &piece, int end, QChar last) {
        TxBeanGCPRange added;
        // Only after a letter, a digit or a closing bracket; one that ends in "!" or ":" stays as
        // it is. The point goes before any blanks at the end.
        return last.isLetterOrNumber() || last.category() == QChar::Punctuation_Close
            ? put(piece, { end, 0 }, QStringLiteral("."), &added)
            : S_OK;
    });
}

HRESULT removePeriods(const TextTarget &text)
{
    return editEnds(text, [](const TextPiece &piece, int end, QChar last) {
        TxBeanGCPRange removed;
        // end lies behind the last character, so the period is at end - 1. Just one goes:
        // "Wait..." becomes "Wait..".
        return last == QLatin1Char('.') || last == QChar(0x3002) ? put(piece, { end - 1, 1 }, QString(), &removed)
                                                                 : S_OK;
    });
}
