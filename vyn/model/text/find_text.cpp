/*
 * Finds words in the texts of a presentation, replaces them, and reads what stands near a place.
 * Matching compares simplified copies of both texts and maps each hit back to a range of the
 * stream. Replacing takes such ranges: replaceText and replaceEach call replaceIn, which cares for
 * links, and that calls replaceWords, which changes as few letters as it can to keep their
 * formats. Names, tips, titles and chart data are no text frames and are handled as plain strings.
 * A range holds only until its text changes, so several hits are replaced from the last to the
 * first.
 */
#include "vyn/model/text/find_text.h"

#include "core/base/link_address.h"
#include "core/base/strings.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/shape_face.h"
#include "core/layer/layer_types.h"
#include "core/layer/visuals_for_now.h"
#include "core/store/long_change.h"
#include "core/text/east_asian.h"
#include "core/text/fonts.h"
#include "core/text/letter_case.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "core/text/word_gaps.h"
#include "core/text/words.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/marked_text.h"

#include <QRegularExpression>

#include <algorithm>
#include <optional>
#include <set>

using drawing::AbstractTextFrame;
using zbase::tv_stdptr;

// ---- In one text ----

/// Web pages and automatic corrections write signs that look like those of keyboards.
static QChar typedSign(QChar sign)
{
    constexpr char16_t IdeographicSpace = 0x3000;
    // The wide East Asian space is left as it is here. matchesIn deals with widths before it calls
    // this.
    if (sign.category() == QChar::Separator_Space && sign != IdeographicSpace)
        return QLatin1Char(' ');
    switch (sign.unicode()) {
    case TxLineBreak: return QLatin1Char(' ');
    case 0x2010:
    case 0x2011: return QLatin1Char('-');
    case 0x2018:
    case 0x2019: return QLatin1Char('\'');
    case 0x201C:
    case 0x201D:
    case 0x201E: return QLatin1Char('"');
    case 0x03BC: return QChar(0x00B5); // the Greek letter looks like the micro sign
    default: return sign;
    }
}

static bool isQuote(QChar sign) { return sign == u'\'' || sign == u'"'; }

static QString withTypedSigns(QString text)
{
    // One sign in, one sign out: matchesIn uses positions in the result as positions in the stored
    // text, so the length must not change.
    std::transform(text.begin(), text.end(), text.begin(), typedSign);
    return text;
}

/// Where words may be parted or run the other way: soft hyphens and the like.
static bool isInvisible(QChar sign)
{
    const auto isIn = [=](char16_t first, char16_t last) { return sign >= first && sign <= last; };
    return sign == u'\u00AD' || sign == u'\u200B' || isIn(0x200E, 0x200F) || isIn(0x202A, 0x202E) || sign == u'\u2060' || isIn(0x2066, 0x2069) || sign == u'\uFEFF';
}

/// Text out of PDFs has one sign for "fi".
static bool isLigature(QChar sign) { return sign >= u'\uFB00' && sign <= u'\uFB06'; }

/// Few texts in Hebrew or Arabic have vowels, and Arabic letters are drawn out to fill a line.
static bool isVowelOrStretch(QChar sign) { return sign == u'\u0640' || (sign.isMark() && sign >= u'\u0591' && sign <= u'\u06ED'); }

/// Some systems write accents as signs of their own, which look the same. places: where each sign stood.
static QString withUsualLetters(const QString &text, bool withInvisible, bool withVowels, std::vector<TxBeanGCPRange> *places)
{
    // Korean syllables come in pieces from there, too.
    const auto isHidden = [=](QChar sign) { return !withInvisible && isInvisible(sign); };
    // Vowels count only when the wanted text has some itself; then they must agree.
    const auto isLeftOut = [=](QChar sign) { return !withVowels && isVowelOrStretch(sign); };
    // What belongs to the sign before it. From U+1160 to U+11FF lie the vowels and final
    // consonants of Korean syllables.
    const auto isPiece = [&](QChar sign) { return sign.isMark() || isLeftOut(sign) || (sign.unicode() >= 0x1160 && sign.unicode() < 0x1200) || isHidden(sign); };
    QString joined;
    joined.reserve(text.size());
    places->reserve(size_t(text.size()));
    for (int start = 0, end = 0; start < text.size(); start = end) {
        end = start + 1;
        // A hidden sign that begins a group gives neither a letter nor a place.
        if (isHidden(text[start]))
            continue;
        // end moves only behind signs that are seen. A hidden one between a letter and its accent
        // is taken in, but one behind them stays outside, so that replacing a match doesn't remove
        // it.
        for (int next = end; next < text.size() && isPiece(text[next]); ++next)
            end = isHidden(text[next]) ? end : next + 1;
        QString sign = text.mid(start, end - start);
        sign.resize(int(std::remove_if(sign.begin(), sign.end(), isHidden) - sign.begin()));
        // Letters alone, too: those with a dot below have a sign of their own in Hindi, which the usual form never uses.
        const auto form = isLigature(text[start]) ? QString::NormalizationForm_KC : QString::NormalizationForm_C;
        // The signs of a group are joined before vowels are removed, so that an accent can still
        // melt into its letter.
        QString usual = sign.normalized(form);
        const QString letter = sign.left(1).normalized(form);
        usual.resize(int(std::remove_if(usual.begin(), usual.end(), isLeftOut) - usual.begin()));
        // joined and places grow together, one range for each sign. A group whose signs are all
        // left out adds nothing to either.
        joined += usual;
        // The letter became longer, not the vowels behind it; in Hebrew some of these come between its signs.
        for (int at = start - (usual.startsWith(letter) ? letter.size() - 1 : 0); int(places->size()) < joined.size(); ++at) {
            const int place = qBound(start, at, end - 1);
            // The last sign of a group reaches to the end of the group. For "e", U+200B and an
            // accent this gives one "é" with the range 0 to 3. The "f" and "i" of a ligature both
            // get the place of the one stored sign.
            places->push_back({ place, int(places->size()) + 1 < joined.size() ? 1 : end - place });
        }
    }
    return joined;
}

std::vector<TxBeanGCPRange> KFindTextMatcher::matchesIn(const QString &whole, const std::function<bool(int)> &isWord) const
{
    std::vector<TxBeanGCPRange> found;
    if (text.isEmpty())
        return found;
    // Who looks for nothing but such signs means these and no others, and who looks for straight quotes wants to be rid of them.
    const bool signsOnly = std::all_of(text.begin(), text.end(), [](QChar sign) { return isInvisible(sign) || typedSign(sign) != sign || isQuote(sign); });
    // Looking for a curly apostrophe alone finds just that sign, while "don’t" also finds the one
    // typed with a straight apostrophe.
    const auto alike = [&](const QString &words) { return signsOnly ? words : withTypedSigns(matchWidth ? words : withUsualWidths(words)); };
    std::vector<TxBeanGCPRange> places, wantedPlaces;
    // As a wanted vowel switches this on, leaving out vowels can't make the wanted text empty. The
    // loop below needs at least one sign to move on.
    const bool withVowels = std::any_of(text.begin(), text.end(), isVowelOrStretch);
    const QString in = withUsualLetters(alike(whole), signsOnly, withVowels, &places), wanted = withUsualLetters(alike(text), signsOnly, withVowels, &wantedPlaces);
    // Chinese and Japanese words stand side by side, without blanks.
    const auto hasNoBlanks = [](QChar letter) { return letter.script() == QChar::Script_Han || letter.script() == QChar::Script_Hiragana; };
    // Positions outside the text are no letters, so words at its beginning and end count as whole.
    const auto isLetter = [&](int at) { return at >= 0 && at < in.size() && (in[at].isLetterOrNumber() || in[at].isMark()) && !hasNoBlanks(in[at]); };
    // So do Thai ones and others, but parts of a word are words there, too: a dictionary tells where one ends.
    const std::vector<int> borders = wholeWords && std::any_of(in.begin(), in.end(), joinsWords) ? wordBordersOf(in) : std::vector<int>();
    // at must have a sign on both sides. A change between a script that joins its words and
    // another one is a border by itself; inside such a script the dictionary decides.
    const auto isBorder = [&](int at) {
        const QChar before = in[at - 1], behind = in[at];
        const bool isLengthened = before.category() == QChar::Letter_Modifier || behind.category() == QChar::Letter_Modifier; // by a sign that several scripts have
        return (joinsWords(before) != joinsWords(behind) && !isLengthened)
            || ((joinsWords(before) || joinsWords(behind)) && std::binary_search(borders.begin(), borders.end(), at));
    };
    // isWord is asked with a position in the stored text. In a formula each variable is a word, so
    // x is found in xy even when only whole words count.
    const auto isWordItself = [&](int at) { return isWord && isWord(places[size_t(at)].start); };
    // isLetter must come first: it is false beyond both ends, which keeps the other tests from
    // reading there.
    const auto isInWord = [&](int at, int beside) { return isLetter(beside) && !isBorder(at) && !isWordItself(at - 1) && !isWordItself(at); };
    // Thai vowels and tones above a consonant belong to its letter.
    const auto isThai = [](QChar letter) { return letter.script() == QChar::Script_Thai; };
    const bool wholeLetters = std::any_of(text.begin(), text.end(), isThai);
    constexpr char16_t SaraAm = 0x0E33; // a vowel with a ring above the consonant
    const auto isInLetter = [&in](int at) { return at < in.size() && (in[at].isMark() || in[at] == SaraAm); };
    // Two neighbours with the same start come from one stored sign. A match must not begin or end
    // between them, or replacing the "f" of a ligature would take its "i" along.
    const auto isInSign = [&](int at) { return at && at < in.size() && places[size_t(at)].start == places[size_t(at) - 1].start; };
    // Lines may end between the words, but their ends are no blanks before or behind.
    const auto isLineEnd = [&](int at) { return whole[places[size_t(at)].start] == QChar(TxLineBreak); };
    // "5" is no word of "3.5", nor "500" of "1.500". Years are words of dates.
    const auto isInNumber = [&](int sign, int digit, int step) {
        // sign is the place just outside the match, digit the outermost one inside, and step leads
        // into the match. For "5" in "3.5" they are 1, 2 and 1: one digit, a point, and a digit
        // before it, so it is no word. In "01.05.2024" the year has four digits, more than a
        // group, and is one.
        const auto isDigit = [&](int at) { return at >= 0 && at < in.size() && in[at].isDigit(); };
        constexpr int LongestGroup = 3;
        int digits = 0;
        while (isDigit(digit + digits * step))
            ++digits;
        // The sign is read from the stored text, since narrow and no-break blanks have become
        // plain ones in the copy. The digit test before it is false when sign lies off either end,
        // so nothing is read there.
        return digits && digits <= LongestGroup && isDigit(sign - step) && QStringLiteral(".,\u00A0\u202F").contains(whole[places[size_t(sign)].start]);
    };
    for (int at = 0;;) {
        at = matchCase ? in.indexOf(wanted, at) : int(std::search(in.begin() + at, in.end(), wanted.begin(), wanted.end(), isSameLetter) - in.begin());
        // The two searches say "nothing" in different ways: indexOf with -1, std::search with the
        // end of the text.
        if (at < 0 || at == in.size())
            return found;
        const int end = at + wanted.size();
        if ((wholeWords && (isInWord(at, at - 1) || isInWord(end, end) || isInNumber(at - 1, at, 1) || isInNumber(end, end - 1, -1))) || (wholeLetters && (isInLetter(at) || isInLetter(end))) || isInSign(at) || isInSign(end) || isLineEnd(at) || isLineEnd(end - 1)) {
            // Only one sign further, as a valid match may overlap the one that was turned down.
            ++at;
            continue;
        }
        // From the start of the first sign to the end of the last one's group, so that accents
        // behind the last letter belong to the match.
        found.push_back({ places[size_t(at)].start, places[size_t(end) - 1].end() - places[size_t(at)].start });
        // Matches don't overlap: "aa" is found once in "aaa".
        at += wanted.size();
    }
}

// ---- All texts ----

static drawing::AbstractShape *shapeOf(const AbstractTextFrame *frame)
{
    // Null when something other than a shape holds the text.
    return dynamic_cast<drawing::AbstractShape *>(frame->getParent());
}

/// The first for which it is true; null when there is none.
using TextTest = std::function<bool(AbstractTextFrame *)>;

// Goes through the tree from parents to children and stops at the first text that passes. Outside
// slides and notes, the text of a placeholder is only a prompt and is passed over, except in
// headers and footers.
static AbstractTextFrame *findText(AbstractModel *model, bool isSlide, const TextTest &isIt)
{
    auto *frame = dynamic_cast<AbstractTextFrame *>(model);
    if (frame && frame->getLayerType() != LayerType::ChartTextFrame) {
        const VynIndividualShape *placeholder = isSlide ? nullptr : asPlaceholder(shapeOf(frame));
        const bool isPrompt = placeholder && !isHeaderFooterType(placeholder->placeholderType());
        if (frame->textstream() && !isPrompt && isIt(frame))
            return frame;
    }
    // Some shapes keep words of their own inside their content; these are asked as well, without
    // the prompt test.
    if (auto *content = dynamic_cast<drawing::IShapeContent *>(model)) {
        for (AbstractTextFrame *words : content->wordTexts()) {
            if (isIt(words))
                return words;
        }
    }
    AbstractTextFrame *found = nullptr;
    for (size_t i = 0; !found && i < model->children().size(); ++i)
        found = findText(model->children()[i], isSlide, isIt);
    return found;
}

// A null page has no texts, so callers may pass notes pages and masters without asking first.
static AbstractTextFrame *findText(ISlideBase *page, const TextTest &isIt)
{
    // The notes hang below their slide.
    return page ? findText(page->getSlideLayer(), page->getCategory() == CategorySlide || page->getCategory() == CategoryNotesPage, isIt) : nullptr;
}

std::vector<AbstractTextFrame *> textsOf(ISlideBase *page, EmptyTexts empty)
{
    std::vector<AbstractTextFrame *> texts;
    // The test says no to each text and so makes the search visit all of them.
    findText(page, [&texts, empty](AbstractTextFrame *frame) {
        if (empty == EmptyTexts::Too || frame->hasText())
            texts.push_back(frame);
        return false;
    });
    return texts;
}

// Slides first, each with its notes, then all masters, then all layouts, and the notes and handout
// masters last. findText and firstTextFrom follow the order of such a list.
std::vector<AbstractTextFrame *> textsOf(IPresentation *presentation)
{
    std::vector<AbstractTextFrame *> texts;
    const auto add = [&texts](ISlideBase *page) {
        const std::vector<AbstractTextFrame *> own = textsOf(page);
        texts.insert(texts.end(), own.begin(), own.end());
    };
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
        add(slide);
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i)
        add(master);
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        for (int k = 0; k < master->followLayoutCount(); ++k)
            add(master->followLayout(k));
    }
    add(presentation->notesMaster());
    add(presentation->handoutMaster());
    return texts;
}

// Compares the streams themselves, not their words: another text with the same letters is no
// footer.
static bool isHeaderOrFooter(ISlideBase *page, const AbstractTextStream *text)
{
    const std::vector<VynIndividualShape *> places = slidePlaceholders(page);
    return std::any_of(places.begin(), places.end(), [text](const VynIndividualShape *place) {
        return isHeaderFooterType(place->placeholderType()) && place->hasTextFrame() && place->textFrame()->textstream() == text;
    });
}

static AbstractTextStream *firstText(ISlideBase *page, const AbstractTextStream *besides)
{
    const AbstractTextFrame *first = findText(page, [besides, page](AbstractTextFrame *frame) {
        AbstractTextStream *text = frame->textstream();
        // The text being written and those without letters, such as a bare number, say nothing.
        // The look through the placeholders comes last, so it is done only for texts that have
        // letters.
        const QString letters = text == besides ? QString() : text->text();
        // A new slide has its footer before anybody wrote there.
        return std::any_of(letters.begin(), letters.end(), [](QChar c) { return c.isLetter(); }) && !isHeaderOrFooter(page, text);
    });
    return first ? first->textstream() : nullptr;
}

// Looks on the page itself first, then backwards. begun is the text that is being written; it is
// left out and may be null.
AbstractTextStream *textBefore(ISlideBase *page, const AbstractTextStream *begun)
{
    ISlides *slides = page->getPresentation()->slides();
    // Those of all pages follow the first slide, or one text would be read in several ways.
    if (begun && slides->item(0) && isHeaderOrFooter(page, begun))
        page = slides->item(0);
    if (AbstractTextStream *found = firstText(page, begun))
        return found;
    AbstractTextStream *found = nullptr;
    int index = 0;
    // A slide looks back over slides only and ends here, even with nothing found. The other pages
    // go back through the list of all pages.
    if (auto *slide = dynamic_cast<ISlide *>(page); slide && SUCCEEDED(slides->indexOf(slide, &index))) {
        constexpr int Farthest = 20; // mostly the next one says something. Each new text of an endless album would look through all.
        // For the slide with index 30, first is 10, so 29 down to 10 are read: twenty slides, the
        // nearest one first. For each, the notes come before the slide.
        for (const int first = std::max(0, index - Farthest); !found && index-- > first;) {
            found = firstText(slides->item(index)->getNotesPage(), begun);
            found = found ? found : firstText(slides->item(index), begun);
        }
        return found;
    }
    const std::vector<ISlideBase *> pages = allPages(page->getPresentation());
    for (auto before = std::find(pages.begin(), pages.end(), page); !found && before != pages.begin();)
        found = firstText(*--before, begun);
    return found;
}

QString asianLettersAround(ISlideBase *page, const AbstractTextStream *besides)
{
    constexpr int Enough = 40;
    QString letters;
    // Collects while it searches, and stops the search once there are enough. A text is added as a
    // whole, so the result may be longer than 40 letters.
    const auto hasEnough = [&](AbstractTextFrame *frame) {
        const QString text = frame->textstream() == besides ? QString() : frame->textstream()->text();
        std::copy_if(text.begin(), text.end(), std::back_inserter(letters), [](QChar c) { return c.isLetter() && TxFonts::scriptOf(c.unicode()) == TxFonts::Asian; });
        return letters.size() >= Enough;
    };
    std::vector<ISlideBase *> pages = allPages(page->getPresentation());
    // With the pages A B C D and C as the own one, the order becomes C B A D. A page that isn't in
    // the list leaves the order as it was.
    if (const auto own = std::find(pages.begin(), pages.end(), page); own != pages.end())
        std::reverse(pages.begin(), own + 1); // it comes first, then those before it
    for (ISlideBase *each : pages) {
        if (findText(each, hasEnough))
            break;
    }
    return letters;
}

// The first text on the page or on one behind it, going round at the end: from C the pages A B C D
// are read as C D A B. Without a page, or when no page has one of the texts, the first of the list
// is returned; an empty list gives null.
AbstractTextFrame *firstTextFrom(const std::vector<AbstractTextFrame *> &texts, ISlideBase *page)
{
    std::vector<ISlideBase *> pages = page ? allPages(page->getPresentation()) : std::vector<ISlideBase *>();
    std::rotate(pages.begin(), std::find(pages.begin(), pages.end(), page), pages.end());
    for (ISlideBase *each : pages) {
        const auto first = std::find_if(texts.begin(), texts.end(), [each](const AbstractTextFrame *text) { return getSlideBase(text) == each; });
        if (first != texts.end())
            return *first;
    }
    return texts.empty() ? nullptr : texts.front();
}

// Turns the codes of symbol fonts into the signs that readers see. The result has one sign for
// each stored one, so positions in it are positions in the stream.
QString seenText(AbstractTextStream *stream, const TxBeanGCPRange &range)
{
    QString text = stream->text(range.start, range.length);
    const int end = range.start + text.size();
    const auto *own = dynamic_cast<const KTextStreamBase *>(stream);
    const auto hasFont = [own](int span) {
        const zav::KPropertyBagRef &format = own->data().spans[span].chp;
        return format.has(Chp::FontLatin) || format.has(Chp::FontSymbol);
    };
    // A quick way out: if none of the spans in the range names a Latin or symbol font itself, the
    // stored letters are what is seen, and the fonts needn't be asked for run by run.
    int span = own ? std::max(0, own->data().spanAt(range.start)) : 0;
    if (own) {
        const int last = own->data().spanAt(end);
        while (span <= last && !hasFont(span))
            ++span;
        if (span > last)
            return text; // as nearly all are
    }
    for (int at = range.start; at < end;) {
        tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange run;
        // A run that doesn't reach beyond the current place would keep the loop here for ever.
        if (FAILED(stream->GetCurTextFont(stream->LocateSpanGCP(at), font.put(), &run)) || run.end() <= at)
            break;
        zbase::tv_bstr latin, other;
        font->GetName(latin.put(), IKTextFont::Latin);
        font->GetName(other.put(), IKTextFont::Other);
        const bool isSymbol = TxFonts::isSymbolFont(latin.toQString());
        const QString name = isSymbol ? latin.toQString() : other.toQString();
        for (; at < std::min(run.end(), end); ++at) {
            const QChar letter = text.at(at - range.start);
            // Symbol fonts keep their signs in this private area. Such a code is translated even
            // when the Latin font is an ordinary one, then by the name of the other font.
            const bool isCode = letter >= QChar(0xF020) && letter <= QChar(0xF0FF);
            const QString seen = isSymbol || isCode ? TxFonts::withoutSymbolFont(name, letter) : QString(letter);
            // A sign that can't be told in one unit becomes the replacement character, since a
            // longer one would move all that follow.
            text[at - range.start] = seen.size() == 1 ? seen.at(0) : QChar(QChar::ReplacementCharacter);
        }
    }
    return text;
}

// As seenText, but with U+FFFC in place of each field, so that a search for words doesn't hit what
// a field shows and replacing can't overwrite it. The length stays the same.
QString findableText(AbstractTextStream *stream, const TxBeanGCPRange &range)
{
    QString text = seenText(stream, range);
    for (int i = 0; i < stream->GetPlaceholderCount(); ++i) {
        int position = 0;
        tv_stdptr<KPlaceholderFilter> field;
        if (SUCCEEDED(stream->GetPlaceholder(i, position, field.put())) && position >= range.start && position < range.start + text.size())
            text[position - range.start] = QChar::ObjectReplacementCharacter;
    }
    return text;
}

/// "H2O" as "H\u2082O", whose digit is lowered by its format: whoever copied it looks for that.
static QString asCopied(AbstractTextStream *stream, QString text)
{
    // The ranges were measured before the first replacement, so each piece must keep its length
    // for the next ones to fit.
    for (const MarkedRange &piece : markedRangesOf(stream, { 0, text.size() })) {
        const TxBeanGCPRange &range = piece.range;
        text.replace(range.start, range.length, positionedSigns(text.mid(range.start, range.length), piece.marks.position));
    }
    return text;
}

std::vector<TxBeanGCPRange> KFindTextMatcher::matchesIn(const AbstractTextFrame *frame) const
{
    const IKOMathTextFace *math = frame->mathFace();
    const auto isVariable = [math](int at) { return math && math->isVariable(at); };
    // Only when the wanted text has raised or lowered signs itself are formatted digits turned
    // into such signs. "H2O" is thus compared with the stored letters, whatever their format.
    const auto isMoved = [](QChar sign) { return sign.decompositionTag() == QChar::Sub || sign.decompositionTag() == QChar::Super; };
    // One less than the length: the final paragraph mark belongs to no match.
    const QString whole = findableText(frame->textstream(), { 0, frame->textstream()->GetLength() - 1 });
    return matchesIn(std::any_of(text.begin(), text.end(), isMoved) ? asCopied(frame->textstream(), whole) : whole, isVariable);
}

KFoundText findText(const std::vector<AbstractTextFrame *> &texts, const KFindTextMatcher &what,
    const AbstractTextFrame *from, int position, bool *wrapped)
{
    // With three texts and a start in the second at position 4, the order is: the second from 4
    // on, the third, the first, the second before 4. A start that isn't in the list means the
    // beginning of the first text.
    const int count = int(texts.size());
    const auto start = std::find(texts.begin(), texts.end(), from);
    const int first = start == texts.end() ? 0 : int(start - texts.begin());
    if (start == texts.end())
        position = 0;
    // The text that it starts in comes again at the end, with what lies before the position.
    for (int i = 0; i <= count && count; ++i) {
        AbstractTextFrame *frame = texts[size_t((first + i) % count)];
        for (const TxBeanGCPRange &match : what.matchesIn(frame)) {
            // In the first round matches before the position wait; in the last round only those
            // are left. wrapped is written only when something is found, and is true from the
            // first text of the list onwards if the search began behind it.
            if ((i == 0 && match.start < position) || (i == count && match.start >= position))
                continue;
            *wrapped = first + i >= count;
            return { frame, match };
        }
    }
    return {};
}

// ---- Replacing ----

static int positionAt(const TextPiece &text, int at) { return int(text.part({ at, 1 }).font()->GetPropA(Chp::Position, nullptr)); }

/// Cents may be raised, or only small.
static std::pair<int, int> placeAt(const TextPiece &text, int at)
{
    // Position and size are compared as a pair, so a difference in either sets cents apart.
    int size = 0;
    text.part({ at, 1 }).font()->GetSize(&size);
    return { positionAt(text, at), size };
}

/// What new letters look like at a place: as the old one, but no symbols.
static tv_stdptr<KTextFontBase> fontForLetters(const TextPiece &text, int place)
{
    if (text.stream()->text(place, 1) == seenText(text.stream(), { place, 1 }))
        return text.part({ place, 1 }).font();
    const TxBeanGCPRange all { 0, text.stream()->GetLength() - 1 };
    const QString stored = text.stream()->text(all.start, all.length), seen = seenText(text.stream(), all);
    const auto isLetter = [&](int at) { return at >= 0 && at < stored.size() && stored[at] == seen[at]; };
    // Goes outwards from the place, one step behind it and one before it each time, to the nearest
    // sign that is seen as it is stored. If the text has nothing but symbols, the old font has to
    // do.
    for (int away = 0; away <= stored.size(); ++away) {
        for (const int at : { place + away, place - away }) {
            if (isLetter(at))
                return text.part({ at, 1 }).font();
        }
    }
    return text.part({ place, 1 }).font();
}

/// 14,⁵⁰ becomes 15,⁹⁰: digits are raised or lowered where they were before, counted from the end. Others stand as the first of their
/// kind in the whole did: no letter of HCl is as low as the digits of H₂SO₄.
static HRESULT replaceRaised(const TextPiece &whole, const TextPiece &old, const QString &text)
{
    const QString before = old.text(), all = whole.text();
    // The shift between old and new places, counted from the end. When "b2" with a lowered 2
    // becomes "cd3", moved is -1: the 3 takes the position of the 2, the d that of the b, and the
    // c, which has no partner, that of the first sign of its kind in the whole.
    const int start = old.start(), first = positionAt(old, start), moved = before.size() - text.size();
    const auto usual = [&](QChar sign) {
        const auto alike = std::find_if(all.begin(), all.end(), [sign](QChar other) { return other.isDigit() == sign.isDigit(); });
        return positionAt(whole, whole.start() + (alike == all.end() ? 0 : int(alike - all.begin())));
    };
    // All positions are read before anything is inserted, because the old letters and their
    // formats are gone afterwards.
    std::vector<int> positions;
    for (int i = 0; i < text.size(); ++i) {
        const int from = i + moved;
        const bool isAlike = from >= 0 && before[from].isDigit() == text[i].isDigit();
        const QChar::Decomposition kind = text[i].decompositionTag();
        // Such a sign is raised or lowered by its own shape, and a format would move it a second
        // time.
        const bool isMoved = kind == QChar::Super || kind == QChar::Sub; // by itself, as in copied ions
        positions.push_back(isMoved ? 0 : isAlike ? positionAt(old, start + from) : usual(text[i]));
    }
    HRESULT hr = old.range()->InsertText(wstr(text), text.size(), fontForLetters(old, start).get());
    for (int i = 0; i < text.size() && SUCCEEDED(hr); ++i) {
        // The new letters come in with one font, so only those that stand elsewhere than the first
        // old one need a change.
        if (positions[size_t(i)] != first)
            hr = TextTarget({ old.part({ start + i, 1 }) }).changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetPropA(Chp::Position, ZVALUE(positions[size_t(i)]), 0); });
    }
    return hr;
}

static bool isOfFigures(QChar sign) { return sign.isDigit() || sign == QLatin1Char('.') || sign == QLatin1Char(','); }

/// Its digits, at least: 10⁶ or 10¹².
static bool isPowerOfTen(const QString &figures)
{
    // Without formats 10⁶ is the text 106, which a price may be as well. keepsCents therefore
    // looks at the raised digits, too.
    static const QRegularExpression power(QStringLiteral("^10[1-9][0-9]?$"));
    return figures.contains(power);
}

/// Whether the new number has raised cents where the old one had: behind a point, or the last two digits. Who replaces 10⁶ by 500, or a price
/// and its note's mark by another price, means no other raised digits.
static bool keepsCents(const TextPiece &old, const QString &wanted)
{
    constexpr int Usual = 2;
    const QString figures = old.text();
    int cents = 0;
    // Counts the signs at the end that look different from the first. The first one equals itself,
    // so at least one is left uncounted.
    while (cents < figures.size() && placeAt(old, old.start() + figures.size() - cents - 1) != placeAt(old, old.start()))
        ++cents;
    const auto hasPoint = [cents](const QString &number) { return number.size() > cents && !number[number.size() - cents - 1].isDigit(); };
    constexpr int Most = 19; // larger powers are rarer than such prices
    const bool isPower = isPowerOfTen(figures) && figures.right(cents).toInt() < Most;
    // With raised 99, 1999 may become 2450 and keep its cents, and 14,50 may become 15,90, but not
    // 20. For 10¹² the answer is no, since 12 is below 19, whereas 1099 with raised 99 counts as a
    // price. If nothing is raised, nothing can be lost, and the answer is yes.
    return !cents || (hasPoint(figures) ? hasPoint(wanted) : cents == Usual && wanted.size() > Usual && !isPower);
}

/// Prices may begin in bold and end in small, raised cents: each figure looks like the one before it, counted from the end.
static HRESULT replaceFigures(const TextPiece &old, const QString &text)
{
    // One less than the shorter number, so that at least one old figure is left to lend its look
    // to the rest. When 1999 becomes 24999, the last three are exchanged one by one, and "24"
    // takes the place of the 1.
    const int length = old.length(), alike = std::min(length, text.size()) - 1;
    HRESULT hr = S_OK;
    for (int i = 1; i <= alike && SUCCEEDED(hr); ++i) {
        // Each step puts one sign in place of another, so positions counted by the old length stay
        // right.
        const int at = old.start() + length - i;
        hr = old.part({ at, 1 }).range()->InsertText(wstr(text.mid(text.size() - i, 1)), 1, old.part({ at, 1 }).font().get());
    }
    const int first = text.size() - alike;
    return FAILED(hr) ? hr : old.part({ old.start(), length - alike }).range()->InsertText(wstr(text.left(first)), first, old.part({ old.start(), 1 }).font().get());
}

static tv_stdptr<IKHyperlink> linkOf(IKActionSettingsImpl *actions, int kind = IKActionSettingsImpl::MouseClick)
{
    // Null at each step that finds nothing: no actions, none of that kind, or one without a link.
    tv_stdptr<IKActionSettingImpl> action;
    tv_stdptr<IKHyperlink> link;
    if (actions && SUCCEEDED(actions->GetItem(kind, action.put())) && action)
        action->GetHyperlink(link.put());
    return link;
}

/// The whole link in which that lies.
static TxBeanGCPRange linkAround(AbstractTextStream *stream, const TxBeanGCPRange &place, tv_stdptr<IKActionSettingsImpl> *actions)
{
    zav::KPropertyBagRef look;
    TxBeanGCPRange range;
    tv_stdptr<IKTxReadIterator> links;
    tv_stdptr<IUnknown> found;
    // The format at the place tells first whether there is a link at all; only then is an iterator
    // made.
    if (SUCCEEDED(stream->GetCurChpx(stream->LocateSpanGCP(place.start), look.put(), nullptr)) && look.value(Chp::Actions)
        && SUCCEEDED(stream->CreateReadIterator(links.put())) && SUCCEEDED(links->MoveTo(place.start)))
        links->GetInteraction(&range, found.put());
    // A match that reaches beyond the link leaves actions unset, and replaceIn then leaves the
    // address alone.
    if (place.start >= range.start && place.end() <= range.end())
        *actions = zbase::queryInterface<IKActionSettingsImpl>(found.get());
    return range;
}

/// Each blank stays what it was: it may keep a number and its unit on one line, or end a line.
static QString withBlanksOf(const QString &old, QString text)
{
    const auto isBlank = [](QChar sign) { return typedSign(sign) == QLatin1Char(' '); };
    // Blanks can be paired only when both texts have the same number of them. This also keeps the
    // search below from running off the end of the old text.
    if (std::count_if(old.begin(), old.end(), isBlank) != std::count_if(text.begin(), text.end(), isBlank))
        return text;
    auto from = old.begin();
    for (QChar &sign : text) {
        if (!isBlank(sign))
            continue;
        from = std::find_if(from, old.end(), isBlank);
        // "5 km" with a no-break blank becomes "6 km" with the same one. A special blank in the
        // new text is meant as it is, but still uses up its partner.
        sign = sign == QLatin1Char(' ') ? *from : sign;
        ++from;
    }
    return text;
}

/// What stands around words, then a word, and so on: it begins and ends with what may be empty.
static QStringList wordsAndSigns(const QString &text)
{
    // Even places hold signs, odd ones words, and the count is odd. "(big) dog" gives "(", "big",
    // ") ", "dog" and an empty piece.
    const auto isBetween = [](QChar sign) {
        constexpr QChar::Category Brackets[] = { QChar::Punctuation_Open, QChar::Punctuation_Close, QChar::Punctuation_InitialQuote, QChar::Punctuation_FinalQuote };
        return typedSign(sign) == QLatin1Char(' ') || isQuote(typedSign(sign)) || std::count(std::begin(Brackets), std::end(Brackets), sign.category());
    };
    QStringList pieces { QString() };
    for (const QChar sign : text) {
        if (isBetween(sign) == (pieces.size() % 2 == 0))
            pieces << QString();
        pieces.last() += sign;
    }
    return pieces.size() % 2 ? pieces : pieces << QString();
}

static HRESULT replaceWords(const KFoundText &found, QString wanted)
{
    AbstractTextStream *stream = found.frame->textstream();
    if (!stream || stream->isEditLocked())
        return E_ACCESSDENIED;
    zbase::tv_stdptr<IKTextRange> range;
    const HRESULT hr = _TxCreateTextRange(stream, found.range, range.put());
    if (FAILED(hr))
        return hr;
    // Letters that stay keep their looks, such as the lowered digit where CaCO3 becomes BaCO3.
    const TextPiece whole(range.get());
    const QString old = seenText(stream, found.range);
    // Letters can be compared one by one only if the seen text covers the whole range; otherwise
    // shorter is 0 and the range is replaced as a whole.
    const int shorter = old.size() == found.range.length ? std::min(old.size(), wanted.size()) : 0;
    // So do blanks, quotes and hyphens, unless such signs are all that changes.
    const bool isExact = withTypedSigns(old) == withTypedSigns(wanted);
    wanted = isExact ? wanted : withBlanksOf(old, wanted);
    // Both ends in one span means one format throughout, and then there are no looks to tell
    // apart.
    const bool isOfOneLook = stream->LocateSpanGCP(whole.start()) == stream->LocateSpanGCP(whole.start() + whole.length() - 1);
    const QStringList before = wordsAndSigns(old);
    QStringList after = wordsAndSigns(wanted);
    // before[1] != old ends the recursion: a single word is its own second piece, and a text of
    // signs alone has just one piece, so neither comes in here again.
    if (shorter && !isOfOneLook && before.size() == after.size() && before.size() > 1 && before[1] != old) {
        // Each word looks like the one that it replaces: the bold one stays bold when its quotes change.
        if (before.first().isEmpty())
            after[1].prepend(std::exchange(after.first(), QString()));
        if (before.last().isEmpty())
            after[after.size() - 2] += std::exchange(after.last(), QString());
        HRESULT done = S_OK;
        // From the last piece to the first, since each replacement moves what stands behind it and
        // at is counted in old positions.
        for (int i = before.size() - 1, at = found.range.end(); i >= 0 && SUCCEEDED(done); --i) {
            at -= before[i].size();
            if (before[i] != after[i] && (isExact || withTypedSigns(before[i]) != after[i]))
                done = replaceWords({ found.frame, { at, before[i].size() } }, after[i]);
        }
        return done;
    }
    // Halves of surrogate pairs never count as the same, so a pair isn't cut apart where the
    // unchanged letters end.
    const auto isSame = [&](int a, int b) { return (old[a] == wanted[b] || (!isExact && typedSign(old[a]) == wanted[b])) && !old[a].isSurrogate(); };
    const QString all = old + wanted;
    const bool isOtherNumber = std::all_of(all.begin(), all.end(), isOfFigures) && !keepsCents(whole, wanted);
    int first = 0, last = 0;
    // Both loops leave at least one letter to change, whose format the new ones can take. For
    // CaCO3 and BaCO3, first stays 0 and last becomes 4, so only the C is replaced.
    while (first < shorter - 1 && isSame(first, first))
        ++first;
    // When the old cents have no counterpart in the new number, its last figures must not keep
    // their raised look, even if they are the same.
    while (!isOtherNumber && last < shorter - first - 1 && isSame(old.size() - last - 1, wanted.size() - last - 1))
        ++last;
    const QString text = wanted.mid(first, wanted.size() - first - last);
    const TextPiece changed = whole.part({ found.range.start + first, found.range.length - first - last });
    // Only an empty wanted text comes here, as the loops above spare a letter otherwise.
    if (text.isEmpty())
        return changed.range()->DeleteText(0);
    if (isOfOneLook || !shorter)
        return changed.range()->InsertText(wstr(text), text.size(), fontForLetters(whole, changed.start()).get());
    const QString both = changed.text() + text;
    if (!std::all_of(both.begin(), both.end(), isOfFigures))
        return replaceRaised(whole, changed, text);
    // From 10⁶ to 10¹² only the 6 is replaced, and "12" takes its raised look. From 10⁶ to 500 the
    // new figures take the look of the first old one. Numbers of the same build are exchanged
    // figure by figure.
    return !isOtherNumber || (changed.length() == text.size() && placeAt(changed, changed.start()) == placeAt(changed, changed.start() + changed.length() - 1))
        ? replaceFigures(changed, text)
        : changed.range()->InsertText(wstr(text), text.size(), whole.part({ isPowerOfTen(old) && isPowerOfTen(wanted) ? changed.start() : whole.start(), 1 }).font().get());
}

/// An address that is shown changes with its words: nobody means to write to the last client.
static HRESULT replaceIn(const KFoundText &found, const QString &wanted)
{
    AbstractTextStream *stream = found.frame->textstream();
    tv_stdptr<IKActionSettingsImpl> actions, fresh;
    // The link and the words that show it are read before the change; afterwards they couldn't be
    // compared with the address.
    TxBeanGCPRange range = stream ? linkAround(stream, found.range, &actions) : TxBeanGCPRange();
    const tv_stdptr<IKHyperlink> link = linkOf(actions.get());
    const QString address = link ? toQString(link->GetAddress()) : QString(), before = link ? stream->text(range.start, range.length) : QString();
    const int length = stream ? stream->GetLength() : 0;
    const HRESULT hr = replaceWords(found, wanted);
    if (FAILED(hr) || address.isEmpty())
        return hr;
    // The link grows or shrinks with its words: with 3 letters replaced by 5 it becomes 2 longer.
    range.length += stream->GetLength() - length;
    const QString changed = addressAfter(address, before, stream->text(range.start, range.length));
    tv_stdptr<IKTextRange> words;
    // The address goes into a copy of the actions, because other texts may share the old ones. If
    // this part can't be done, the words stay replaced and their result is returned.
    if (changed == address || FAILED(actions->Clone(fresh.put())) || FAILED(_TxCreateTextRange(stream, range, words.put())))
        return hr;
    linkOf(fresh.get())->SetAddress(wstr(changed));
    // Set run by run, so that each keeps its own font under the new link.
    return TextTarget({ TextPiece(words.get()) }).changeRuns([&](IKTextFont *font, const TextPiece &) {
        return font->SetHyperlink(reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(fresh.get())));
    });
}

static void fit(AbstractTextFrame *frame)
{
    if (drawing::AbstractTextframeVisual *visual = frame->textVisual())
        visual->autoFit(0);
}

HRESULT replaceText(const KFoundText &found, const QString &text)
{
    AbstractTextStream *stream = found.frame->textstream();
    // replaceIn refuses a frame without a stream, so behind its success the stream can be used
    // without another test.
    const QString before = stream ? stream->text() : QString();
    const HRESULT hr = replaceIn(found, text);
    if (SUCCEEDED(hr)) {
        // The new length follows from how much the whole text grew: 3 letters replaced in a text
        // that went from 10 to 12 make 5. The old words come from the copy made before the change.
        txFollowLetters(stream, { found.range.start, found.range.length + stream->text().size() - before.size() }, before.mid(found.range.start, found.range.length));
        fit(found.frame);
    }
    return hr;
}

static void collectCharts(AbstractModel *model, std::vector<chart::KCTChartLayer *> &out)
{
    if (auto *chart = dynamic_cast<chart::KCTChartLayer *>(model))
        out.push_back(chart);
    for (AbstractModel *child : model->children())
        collectCharts(child, out);
}

static std::vector<chart::KCTChartLayer *> chartsOf(ISlideBase *page)
{
    std::vector<chart::KCTChartLayer *> charts;
    collectCharts(page->getSlideLayer(), charts);
    return charts;
}

static std::vector<ISection *> sectionsOf(IPresentation *presentation)
{
    tv_stdptr<ISections> all;
    std::vector<ISection *> sections;
    for (int i = 0; SUCCEEDED(presentation->getSections(all.put())) && i < all->getCount(); ++i)
        sections.push_back(all->getSection(i));
    return sections;
}

/// Where clicks and the mouse lead on a page; its shapes and texts own them, and some texts share one.
static std::set<IKHyperlink *> linksOf(ISlideBase *page)
{
    // A set, since texts may share a link; changeUnseenTexts must not change the same one twice.
    std::set<IKHyperlink *> links;
    const auto add = [&links](IKActionSettingsImpl *actions) {
        for (const int kind : { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver }) {
            if (const tv_stdptr<IKHyperlink> link = linkOf(actions, kind))
                links.insert(link.get());
        }
    };
    visitShapes(page->getShapeTree(), [&add](drawing::AbstractShape *shape) {
        const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
        tv_stdptr<IKActionSettingsImpl> actions;
        if (data && SUCCEEDED(data->getActionSettings(actions.put())))
            add(actions.get());
    });
    for (const AbstractTextFrame *frame : textsOf(page)) {
        tv_stdptr<IKTxReadIterator> text;
        TxBeanGCPRange piece;
        if (FAILED(frame->textstream()->CreateReadIterator(text.put())))
            continue;
        // Goes on from the end of each piece with the same link. An empty piece would bring the
        // loop back to the same place, so it ends there.
        for (HRESULT hr = text->MoveTo(0); SUCCEEDED(hr); hr = text->MoveTo(piece.end())) {
            tv_stdptr<IUnknown> leads;
            if (FAILED(text->GetInteraction(&piece, leads.put())) || piece.length <= 0)
                break;
            add(zbase::queryInterface<IKActionSettingsImpl>(leads.get()).get());
        }
    }
    return links;
}

std::vector<ISlideBase *> pagesWithUnseenText(IPresentation *presentation, const KFindTextMatcher &what)
{
    std::vector<ISlideBase *> found;
    for (ISlideBase *page : allPages(presentation)) {
        QStringList unseen;
        for (ISection *section : sectionsOf(presentation)) {
            // The name of a section counts for the slide that it begins with. Other pages have
            // numbers as well, so the page must be a slide.
            if (dynamic_cast<ISlide *>(page) && section->getSlideAt(0) == numberOf(page))
                unseen << toQString(section->getName());
        }
        for (const chart::KCTChartLayer *chart : chartsOf(page))
            unseen += chart->dataNames();
        visitShapes(page->getShapeTree(), [&unseen](const drawing::AbstractShape *shape) { unseen << shape->title() << shape->description(); });
        for (IKHyperlink *link : linksOf(page))
            unseen << toQString(link->GetScreenTip());
        if (std::any_of(unseen.begin(), unseen.end(), [&what](const QString &text) { return !what.matchesIn(text).empty(); }))
            found.push_back(page);
    }
    return found;
}

std::vector<ISlideBase *> slidesWithComment(IPresentation *presentation, const KFindTextMatcher &what)
{
    std::vector<ISlideBase *> found;
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        tv_stdptr<IComments> comments;
        slide->getComments(comments.put());
        for (int k = 0; comments && k < comments->Count(); ++k) {
            tv_stdptr<IComment> comment;
            const bool holdsIt = SUCCEEDED(comments->Item(k, comment.put())) && !what.matchesIn(toQString(comment->GetText())).empty();
            // Slides come in order, so a look at the last one found is enough to list each slide
            // once, however many of its comments match.
            if (holdsIt && (found.empty() || found.back() != slide))
                found.push_back(slide);
        }
    }
    return found;
}

std::vector<ISlideBase *> slidesWithShapeName(IPresentation *presentation, const KFindTextMatcher &what)
{
    std::vector<ISlideBase *> found;
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i) {
        bool isNamed = false;
        visitShapes(slide->getShapeTree(), [&](const drawing::AbstractShape *shape) {
            const QString name = shape->nameValue();
            // Names that end in a digit, such as "Rectangle 3", are passed over, and so are empty
            // ones.
            isNamed = isNamed || (!name.isEmpty() && !name.back().isDigit() && !what.matchesIn(name).empty());
        });
        if (isNamed)
            found.push_back(slide);
    }
    return found;
}

static int replaceIn(QString &unseen, const KFindTextMatcher &what, const QString &text)
{
    const std::vector<TxBeanGCPRange> matches = what.matchesIn(unseen);
    // Backwards, so that the ranges of the earlier matches still hold when the new text has
    // another length.
    for (auto match = matches.rbegin(); match != matches.rend(); ++match)
        unseen.replace(match->start, match->length, text);
    return int(matches.size());
}

// change alters the text that it is given and returns how many places it changed. Tips and section
// names are written back only for a number other than 0; titles and descriptions are written each
// time.
int changeUnseenTexts(IPresentation *presentation, const std::function<int(QString &)> &change)
{
    int count = 0;
    std::set<IKHyperlink *> links;
    for (ISlideBase *page : allPages(presentation)) {
        for (chart::KCTChartLayer *chart : chartsOf(page)) {
            // Here the count comes from renameData, not from change, whose own answer is dropped.
            count += chart->renameData([&](QString name) {
                change(name);
                return name;
            });
        }
        // Links of all pages are gathered before the first is changed. Changed page by page, a
        // shared tip would turn "a" into "aa" and then into "aaaa".
        links.merge(linksOf(page));
    }
    for (IKHyperlink *link : links) {
        QString tip = toQString(link->GetScreenTip());
        if (const int found = change(tip)) {
            link->SetScreenTip(wstr(tip));
            count += found;
        }
    }
    visitAllShapes(presentation, [&](drawing::AbstractShape *shape) {
        QString title = shape->title(), description = shape->description();
        count += change(title) + change(description);
        shape->setTitle(title);
        shape->setDescription(description);
    });
    for (ISection *section : sectionsOf(presentation)) {
        QString name = toQString(section->getName());
        if (const int found = change(name)) {
            section->setName(wstr(name));
            count += found;
        }
    }
    return count;
}

// places must be in ascending order and measured before the first change. text is given each range
// as it was then, which still holds because only later parts have changed. A replacement that
// fails isn't counted, and the others go on.
int replaceEach(AbstractTextFrame *frame, const std::vector<TxBeanGCPRange> &places, const std::function<QString(const TxBeanGCPRange &)> &text)
{
    int count = 0;
    // The last one first, so that the others stay where they are.
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
        // Asked before each replacement. -1 means that it was broken off; what has been replaced
        // until then stays, and the frame isn't fitted.
        if (!goOnChanging())
            return -1;
        const BreaksAllowed whole(false);
        count += SUCCEEDED(replaceIn({ frame, *place }, text(*place)));
    }
    // The frame is fitted once for all changes, and not at all when nothing was replaced.
    if (count) {
        const VisualsForNow measured(frame);
        fit(frame);
    }
    return count;
}

int replaceAllTexts(IPresentation *presentation, const KFindTextMatcher &what, const QString &text)
{
    int count = changeUnseenTexts(presentation, [&](QString &unseen) { return replaceIn(unseen, what, text); });
    for (AbstractTextFrame *frame : textsOf(presentation)) {
        // The matches of a frame are gathered before its first change, so new words aren't
        // searched again: replacing "a" by "aa" comes to an end.
        const int found = replaceEach(frame, what.matchesIn(frame), [&text](const TxBeanGCPRange &) { return text; });
        // Broken off: the negative answer is passed on in place of the count, though unseen texts
        // and earlier frames have been changed.
        if (found < 0)
            return found;
        count += found;
    }
    return count;
}
